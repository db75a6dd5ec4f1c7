// The smallest plants are too many to have a model each. So those in a block of cells share one model, with one texture
// atlas, and are lit like the ground under them.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrTypes.h"

namespace IZones {

constexpr int32_t kClusterSide = 4;       // in cells of level 0
constexpr uint32_t kPlantStatsLayer = 8;  // the plants' number in the statistics

struct ModelSlot {  // a model with a place in the atlas
    std::u16string name;
    uint32_t textureSizeClass;  // of its texture in the atlas
    bool isUsed = false;        // a zone uses the model
};

struct ClusterPlant {
    uint32_t atlasSlot;  // as in ModelInfo
    Vec3 position, forward, up;
};

struct Cluster {
    void Draw(uint8_t alphaNow, std::vector<HGrModel>& drawn);  // call this with the camera on the transform stacks

    Owned<HGrModel> model;  // null: nothing grows there
    bool sways = false;
    bool hasGroundLight = false;
    Vec2 center{};
    Vec2 chunkCorner{};  // the south-west corner of the terrain chunk that the light's texture covers
    uint8_t alpha = 255;
};

// Makes the best material that the device supports: from a file, from our own shader programs, or a plain one without
// wind and without the ground's light.
class ClusterMaterials {
public:
    explicit ClusterMaterials(bool isBright) : m_isBright(isBright) {}
    // `cluster.sways` asks for wind, and is cleared if the material can't sway. Also sets `cluster.hasGroundLight`.
    HGrMaterial Make(HGrTexture atlas, HGrTexture groundLight, Cluster& cluster);

private:
    HGrMaterial MakeFromPrograms(HGrTexture atlas, HGrTexture groundLight, bool sways);

    bool m_isBright;
    enum class Programs { kUntried, kWork, kFail } m_programs = Programs::kUntried;
    Owned<HGrMaterialProgram> m_pixelProgram, m_swayProgram;
};

constexpr char kSwayConstant[] = "znAfs";  // the wind's waves: density, strength, 0, phase

class ClusterMaker {
public:
    ClusterMaker(std::span<const ModelSlot> slots, bool isBright);  // loads the models, and builds the atlas
    Cluster Make(std::span<const ClusterPlant> plants, HGrTexture groundLight);  // `groundLight` may be null

private:
    struct ClusterModel {
        Owned<HGrGeoset> geoset;
        Vec3 toAtlas[2]{};  // a matrix from coordinates in its own texture to those in the atlas
        bool sways = false;
    };

    std::vector<ClusterModel> m_models;  // in the order of the slots
    Owned<HGrTexture> m_atlas;
    ClusterMaterials m_materials;
};

}  // namespace IZones
