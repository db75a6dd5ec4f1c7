// The smallest plants are too many for a model each. Those of a block of cells are joined into one, with their pictures
// in one atlas, and lit as the ground under them is.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"

namespace IZones {

constexpr int32_t kClusterSide = 4;  // in cells of level 0
constexpr uint32_t kPlantLayer = 8;

struct ModelSlot {
    std::u16string name;
    uint32_t sizeClass;   // of its picture
    bool isUsed = false;  // by any zone
};

struct ClusterPlant {
    uint32_t slot;  // counted from 1
    Vec3 position, forward, up;
};

struct Cluster {
    void Draw(uint8_t alphaNow, std::vector<HGrModel>& drawn);  // for the current view

    Owned<HGrModel> model;  // null: nothing grows there
    bool sways = false;
    bool hasGroundLight = false;
    Vec2 center{};
    Vec2 chunkCorner{};  // the south-west one of the terrain's chunk, which the light's texture covers
    uint8_t alpha = 255;
};

// The best that the device can do: material files, programs of our own, or neither wind nor the ground's light.
class ClusterMaterials {
public:
    explicit ClusterMaterials(bool isBright) : m_isBright(isBright) {}
    // `cluster` tells whether it wants to sway, and learns what it gets.
    HGrMaterial Make(HGrTexture atlas, HGrTexture groundLight, Cluster& cluster);

private:
    HGrMaterial MakeFromPrograms(HGrTexture atlas, HGrTexture groundLight, bool sways);

    bool m_isBright;
    enum class Programs { kUntried, kWork, kFail } m_programs = Programs::kUntried;
    Owned<HGrMaterialProgram> m_pixelProgram, m_swayProgram;
};

constexpr char kSwayConstant[] = "znAfs";  // the length of the wind's waves, their strength, 0, their phase

class ClusterMaker {
public:
    ClusterMaker(std::span<const ModelSlot> slots, bool isBright);  // loads the models, and builds the atlas
    Cluster Make(std::span<const ClusterPlant> plants, HGrTexture groundLight);  // the light may be null

private:
    struct ClusterModel {
        Owned<HGrGeoset> geoset;
        Vec3 textureRows[2]{};  // from its own picture to its place in the atlas
        bool sways = false;
    };

    std::vector<ClusterModel> m_models;  // as the slots
    Owned<HGrTexture> m_atlas;
    ClusterMaterials m_materials;
};

}  // namespace IZones
