// What the scene sheet shows.
#pragma once

#include <vector>

#include "test/scene/Effects.h"
#include "test/scene/Keeper.h"

constexpr GrArgb kSceneSky = 0xFF8FA6C4;

// A small place to look at: a turning knot between the sun and a lamp, a mirror ball, their soft shadows on tiles, and
// effects.
class Scene : Keeper {
public:
    explicit Scene(HGrDevice device);

    void Step();  // advances the scene by 1/30 of a second
    // Draws the shadows, and returns the models that are drawn with them.
    std::vector<HGrModel> Models();

private:
    void MakeGround();
    void MakeKnot();
    void MakeBall();
    void MakeShadow();

    void DrawInto(HGrTexture target, std::span<const HGrModel> models);
    void DrawShadow();

    HGrDevice m_device;
    float m_time = 0;
    HGrModel m_ground, m_knot, m_ball;
    Effects m_effects;
    // The shadow: what the sun sees, made soft, and laid over the ground.
    HGrModel m_silhouettes[2], m_softener, m_shadow;
    HGrTexture m_sharpShadow, m_softShadow;
};
