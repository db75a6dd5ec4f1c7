// The drawing side of a model file. Its records are those of the graphics layer, with what a model adds to them: they
// can be handed to GrGeosetCreate, GrCloudCreate and the like as they are.
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrCloth.h"
#include "Engine/Graphics/GrEffects.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Model/Format/MdlFileAnim.h"

constexpr uint32_t kMdlNoBone = 0xFFFFFFFF;  // as a transform slot: the part stands where the model does

// Materials. A part names its material by a number that counts the materials, then the shader materials.
struct MdlStage {
    uint32_t texture = 0;  // a place in textureNames; beyond the last, the stage has none
    bool isCube = false;
    uint32_t slot = kModelTextureSlots;  // of the model's own texture, which comes before the file's
    bool hasMask = false;                // the slot's mask is the next of the textures
    uint32_t op = 0;
    uint32_t flags = 0;  // GrStageFlags
    int32_t coordSet = 0;
    uint32_t textureAnim = 0;  // the id of its transform; 0: none
    uint32_t transform = 0;    // the slot of its transform, once the model is built
    bool operator==(const MdlStage&) const = default;
};
enum MdlMaterialMarks : uint32_t {
    kMdlMaterialReadsColor = 1,  // of the vertices: effects then carry the colour there
    kMdlMaterialSorts = 2,
    kMdlMaterialFollowsSequence = 4,  // its colour does; else it goes by the model's clock
    kMdlMaterialOnEffect = 8,
};
struct MdlMaterialBase {
    uint32_t createFlags = 0;  // GrMaterialFlags
    uint32_t marks = 0;
    uint32_t colorTrackId = 0;
    uint32_t colorTrack = 0;  // its place in colorTracks, counted from 1, once the model is built
    std::vector<MdlStage> stages;
    bool operator==(const MdlMaterialBase&) const = default;
};
struct MdlMaterial : MdlMaterialBase {
    uint32_t sortOrder = 0;
    uint32_t special = 0;  // 1 and 2: drawn by a shader of the program where there are shaders
    bool operator==(const MdlMaterial&) const = default;
};

enum class MdlConstantKind : uint32_t { kVector, kFloat, kColor, kByte };  // which of the tracks it follows
struct MdlConstant {
    MdlConstantKind kind;
    bool followsSequence;
    uint32_t trackId;
    uint32_t track;     // its place in the tracks, counted from 1, once the model is built
    uint32_t constant;  // of GrMaterialConstGet
    bool operator==(const MdlConstant&) const = default;
};
struct MdlFileTransform {  // of textures, as a material file asks for them
    bool isCentered;
    uint32_t textureAnim;
    uint32_t transform;  // as in MdlStage
    bool operator==(const MdlFileTransform&) const = default;
};
struct MdlShaderMaterial : MdlMaterialBase {  // its stages have no more than textures and flags
    uint32_t file = 0;                        // a place in materialNames
    uint32_t firstConstant = 0, endConstant = 0;
    std::vector<MdlFileTransform> transforms;
    bool operator==(const MdlShaderMaterial&) const = default;
};

// Meshes.
struct MdlSeam {  // a vertex that meets those of other files with the same key
    uint32_t vertex;
    uint32_t key[2];
};
struct MdlMesh {
    uint32_t material;
    bool isDetail;  // not drawn from far away
    GrFvf format;
    uint32_t vertexCount;
    std::span<const uint8_t> vertices;
    std::span<const uint16_t> levels[3];  // triangles, fewer each time. Of the same size: it is the same level
    GrGeosetGroups groups;
    std::span<const MdlSeam> seams;  // by vertex
};
struct MdlCollision {
    std::span<const Vec3> vertices;
    std::span<const uint16_t> indices;
};

// Cloth. Its transforms, like those of meshes, are slots of the model, or bones in files that are to be combined.
struct MdlClothLevel {
    std::span<const uint16_t> pairs;
    std::span<const float> lengths;
};
struct MdlCloth : GrClothDesc {
    uint32_t material;
    float mass;
    uint32_t iterations;  // 1 to 31
    std::span<const float> weights;
    std::span<const GrClothCollider> colliders;
    MdlClothLevel constraints;
    // The coarse level; without particles there is none.
    uint32_t coarseCount;
    std::span<const uint16_t> coarseIndices;
    MdlClothLevel coarseConstraints;
    std::span<const float> blendWeights;
    std::span<const uint16_t> blendTriangles;
};

// Effects. They sit at link points of the animation side, by their places there. When files are combined, that side has
// none for them yet: then `bone` and `position` tell where.
struct MdlPlace {
    uint32_t linkPoint;
    uint32_t bone;
    Vec3 position;
};
struct MdlCloud : GrCloudDesc {
    uint32_t material;
    uint32_t sizeTrackId;  // 0: one size
    GrCloudFrames frames;  // without columns: the whole texture
    std::span<const GrCloudPlane> planes;
};
struct MdlEmitter : GrEmitterDesc {
    uint32_t cloud;
    uint32_t number;  // in its cloud, when they are added in the order of the table
    MdlPlace place;
};

struct MdlLightningSource : GrLightningSource {
    uint32_t linkPoint;
};
struct MdlLightningTarget : GrLightningTarget {
    uint32_t linkPoint;
};
struct MdlLightning : GrLightningDesc {
    uint32_t material;
    bool goesByParams;       // from the model's effect parameter 1 to 2, not from link point to link point
    bool takesTargetHeight;  // from effect parameter 2, in any case
    std::vector<MdlLightningSource> sources;
    std::vector<MdlLightningTarget> targets;
};

struct MdlRibbon : GrRibbonDesc {
    uint32_t colorTrackId;
    bool followsSequence;    // its colour does
    uint32_t linkPoints[2];  // of its edges
    Vec3 drift[2];           // in the space of the first one's bone
};
struct MdlStreak {
    uint32_t material;
    uint32_t transformSlot;
    std::vector<MdlRibbon> ribbons;
};

struct MdlLight {
    GrLightKind kind;
    GrColorBytes color;
    float intensity;
    float near, far;  // far is 0: without a limit
    Vec3 vector;      // in the space of its bone: the direction of a directional one, else its place
};
struct MdlLightAnim {
    uint32_t light;
    MdlTrack<GrColorBytes> color;
    MdlTrack<float> intensity, near, far;
};

// What a visibility track switches.
enum class MdlElementKind : uint32_t { kMesh, kLight, kCloud, kLinkPoint, kCloth };
struct MdlElement {
    MdlElementKind kind;
    uint32_t index;
    bool operator==(const MdlElement&) const = default;
};

enum MdlGeometryFlags : uint32_t {
    kMdlHasFreeEffects = 0x1,  // an effect hangs on no bone and needs a transform of its own
    kMdlHasEffects = 0x2,
    kMdlNeedsIdentity = 0x4,     // texture transforms besides those of the animation side: one that changes nothing,
    kMdlNeedsCentered = 0x8,     // and one that maps -1 to 1 onto the texture
    kMdlOnlyOwnTextures = 0x10,  // of a combined model: what has none in its slot isn't drawn
    kMdlIsCluster = 0x20,
    kMdlIsLocal = 0x40,  // named by a path
};
struct MdlGraphics;
struct ModelFileGeometry {
    std::u16string name;
    uint32_t flags = 0;
    uint32_t fileFlags = 0;
    uint32_t signature = 0, visibilitySignature = 0;
    uint32_t boneCount = 0;  // transform slots that meshes and effects use

    std::vector<std::u16string> textureNames;  // relative ones lie in the folder of the model file
    std::vector<std::u16string> materialNames;
    std::vector<MdlMaterial> materials;
    std::vector<MdlShaderMaterial> shaderMaterials;
    std::vector<MdlConstant> constants;

    std::vector<MdlMesh> meshes;
    std::vector<MdlCloud> clouds;
    std::vector<MdlEmitter> emitters;  // by link point
    std::vector<MdlCloth> cloth;
    std::vector<MdlLightning> lightning;
    std::vector<MdlStreak> streaks;
    std::vector<MdlLight> lights;
    std::vector<MdlLightAnim> lightAnims;
    std::vector<MdlCollision> collisions;
    std::vector<std::vector<MdlElement>> elementLists;

    bool HasParts() const {
        return !(meshes.empty() && clouds.empty() && cloth.empty() && lightning.empty() && streaks.empty());
    }

    // By their link points, and so they get their numbers.
    void SortEmitters() {
        std::ranges::stable_sort(emitters, {}, [](const MdlEmitter& emitter) { return emitter.place.linkPoint; });
        std::vector<uint32_t> counts(clouds.size());
        for (MdlEmitter& emitter : emitters) emitter.number = counts[emitter.cloud]++;
    }

    MdlMemory memory;  // of all the spans

    std::shared_ptr<MdlGraphics> graphics;  // what models of this file share, once there is one
    std::shared_ptr<std::vector<Owned<HGrGeoset>>> collisionGeosets;  // once something has asked
};
