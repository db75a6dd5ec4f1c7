// An island in the sea, with each material that the world's ground, plants, water and sky are drawn with, and models in
// those that models bring. Its measures are the world's: a field of ground has sides of 96 units.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"
#include "test/scene/Keeper.h"
#include "test/scene/Water.h"

constexpr GrArgb kLandHaze = 0xB9CBDA;

enum class LandGround : uint32_t { kPlain, kShining, kMirroring };
struct LandView {
    Vec3 eye, target;
    LandGround ground = LandGround::kPlain;
    uint8_t alpha = 255;  // of models and plants, which fade in and out
    Vec2 lowHaze = {};    // thickest at the second height; z points down
    bool hasShaders = true;
};

class Land : Keeper {
public:
    explicit Land(HGrDevice device);

    void Step(float seconds);
    // Draws what the water reflects, and gives what is then to be drawn with it.
    std::vector<HGrModel> Models(const LandView& view);

private:
    void MakeLights();
    void MakeSky();
    void MakeGround();
    void MakePlants();
    void MakeModels();
    void MakeImpostors();
    std::vector<HGrModel> Look(const LandView& view);

    HGrDevice m_device;
    float m_time = 0;
    HGrTextureCube m_around;
    HGrTexture m_light;
    std::vector<HGrModel> m_sky, m_ground, m_models;
    HGrModel m_floor, m_plants;
    Water m_water;
};
