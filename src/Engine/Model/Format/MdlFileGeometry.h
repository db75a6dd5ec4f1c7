// The drawing side of a model file. Many of its records extend a record of the graphics layer, so they can be passed to
// GrCloudCreate and similar functions as they are.
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrCloth.h"
#include "Engine/Graphics/GrEffects.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Model/Format/MdlFileAnim.h"

constexpr uint32_t kMdlNoBone = 0xFFFFFFFF;  // the transform slot of an effect that follows no bone

// Materials. Parts refer to them by number: first come all materials, then all shader materials.
struct MdlStage {
    uint32_t texture = 0;  // index in textureNames; beyond the last: none
    bool isCube = false;
    // If the model has a texture in this slot, it replaces the file's. kModelTextureSlots: no slot.
    uint32_t slot = kModelTextureSlots;
    bool hasMask = false;  // the next texture is the mask of the slot
    uint32_t op = 0;
    uint32_t flags = 0;  // GrStageFlags
    int32_t coordSet = 0;
    uint32_t textureAnim = 0;  // the id of its MdlTextureAnim; 0: none
    uint32_t transform = 0;    // the slot of its transform, once the model is built
    bool operator==(const MdlStage&) const = default;
};
enum MdlMaterialMarks : uint32_t {
    kMdlMaterialReadsColor = 1,       // takes the colours from the vertices, where particles and streaks have theirs
    kMdlMaterialSorts = 2,            // its triangles are sorted from far to near
    kMdlMaterialFollowsSequence = 4,  // its colour follows the sequence, not the models' clock
    kMdlMaterialOnEffect = 8,         // used by particles
};
struct MdlMaterialBase {
    uint32_t createFlags = 0;  // GrMaterialFlags
    uint32_t marks = 0;
    uint32_t colorTrackId = 0;
    uint32_t colorTrack = 0;  // index in colorTracks, counted from 1; set when the model is built
    std::vector<MdlStage> stages;
    bool operator==(const MdlMaterialBase&) const = default;
};
struct MdlMaterial : MdlMaterialBase {
    uint32_t sortOrder = 0;
    uint32_t layering = 0;  // 1 and 2: a shader of the program layers its textures, if the device has shaders
    bool operator==(const MdlMaterial&) const = default;
};

// The kind of track that gives a constant its value.
enum class MdlConstantKind : uint32_t { kVector, kFloat, kColor, kByte };
struct MdlConstant {
    MdlConstantKind kind;
    bool followsSequence;
    uint32_t trackId;
    uint32_t track;     // index among the tracks, counted from 1; set when the model is built
    uint32_t constant;  // from GrMaterialConstGet
    bool operator==(const MdlConstant&) const = default;
};
struct MdlMaterialTransform {  // a texture transform that a material file asks for
    bool takesGeneratedCoords;
    uint32_t textureAnim;
    uint32_t transform;  // as in MdlStage
    bool operator==(const MdlMaterialTransform&) const = default;
};
struct MdlShaderMaterial : MdlMaterialBase {  // its stages have only textures and flags
    uint32_t file = 0;                        // index in materialNames
    uint32_t firstConstant = 0, endConstant = 0;
    std::vector<MdlMaterialTransform> transforms;
    bool operator==(const MdlShaderMaterial&) const = default;
};

// Meshes.
struct MdlSeam {  // a vertex that is welded to those of other files with the same key
    uint32_t vertex;
    uint32_t key[2];
};
struct MdlMesh {
    uint32_t material;
    bool isDetail;  // not drawn from far away
    GrFvf format;
    uint32_t vertexCount;
    std::span<const uint8_t> vertices;
    std::span<const uint16_t> levels[3];  // triangles, from fine to coarse; levels of the same size are identical
    GrGeosetGroups groups;
    std::span<const MdlSeam> seams;  // sorted by vertex
};
struct MdlCollision {
    std::span<const Vec3> vertices;
    std::span<const uint16_t> indices;
};

// Cloth. Like meshes, it refers to transform slots of the model. In files that will be combined, these are bones.
struct MdlClothConstraints {  // as for GrClothSetConstraints
    std::span<const uint16_t> pairs;
    std::span<const float> lengths;
};
struct MdlCloth : GrClothDesc {
    uint32_t material;
    float mass;
    uint32_t iterations;  // 1 to 31
    std::span<const float> boneWeights;
    std::span<const GrClothCollider> colliders;
    MdlClothConstraints constraints;
    // A coarser mesh for cloth that is far away. If coarseCount is 0, there is none.
    uint32_t coarseCount;
    std::span<const uint16_t> coarseIndices;
    MdlClothConstraints coarseConstraints;
    // For each particle that the coarser mesh lacks: the three that it follows, and how much.
    std::span<const float> followWeights;
    std::span<const uint16_t> followedParticles;
};

// Effects.

// Where an emitter is. In the files of a combined model's pieces, emitters don't have link points yet. MdlCombine makes
// these from `bone` and `position`.
struct MdlPlace {
    uint32_t linkPoint;  // index in ModelFileAnim::linkPoints
    uint32_t bone;
    Vec3 position;
};
struct MdlCloud : GrCloudDesc {
    uint32_t material;
    uint32_t sizeTrackId;  // 0: the size never changes
    GrCloudFrames frames;  // no columns: particles show the whole texture
    std::span<const GrCloudPlane> planes;
};
struct MdlEmitter : GrEmitterDesc {
    uint32_t cloud;
    uint32_t number;  // index among the emitters of its cloud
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
    bool isBetweenParams;    // goes from ModelParam::kFrom to kTo, not between link points
    bool takesTargetHeight;  // all targets are at the height of ModelParam::kTo
    std::vector<MdlLightningSource> sources;
    std::vector<MdlLightningTarget> targets;
};

struct MdlRibbon : GrRibbonDesc {
    uint32_t colorTrackId;
    bool colorFollowsSequence;  // not the models' clock
    uint32_t linkPoints[2];     // at the two ends of the edge that leaves the trail
    Vec3 drift[2];              // velocities at which the trail drifts, in the space of the first link point's bone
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
    float near, far;  // `far` is 0: no limit
    Vec3 vector;      // direction of a directional light, or position of a point light, in the space of its bone
};
struct MdlLightAnim {
    uint32_t light;
    MdlTrack<GrColorBytes> color;
    MdlTrack<float> intensity, near, far;
};

// What a visibility track switches on and off.
enum class MdlSwitchableKind : uint32_t { kMesh, kLight, kCloud, kLinkPoint, kCloth };
struct MdlSwitchable {
    MdlSwitchableKind kind;
    uint32_t index;
    bool operator==(const MdlSwitchable&) const = default;
};

enum MdlGeometryFlags : uint32_t {
    kMdlHasFreeEffects = 0x1,  // some effects follow no bone, and need a transform of their own
    kMdlHasEffects = 0x2,
    kMdlNeedsIdentity = 0x4,         // needs an extra texture transform that changes nothing
    kMdlNeedsGeneratedCoords = 0x8,  // needs an extra texture transform that maps -1 to 1 onto the texture
    kMdlIgnoresFileTextures = 0x10,  // for combined models: parts whose slot is empty aren't drawn
    kMdlIsCluster = 0x20,
    kMdlIsLocal = 0x40,  // the file is named by a path, not by a number
};
struct MdlGraphics;
struct ModelFileGeometry {
    std::u16string name;
    uint32_t flags = 0;      // MdlGeometryFlags
    uint32_t fileFlags = 0;  // MdlFileFlags
    uint32_t signature = 0, visibilitySignature = 0;
    uint32_t slotCount = 0;  // number of transform slots that meshes and effects use

    std::vector<std::u16string> textureNames;  // relative paths start in the folder of the model file
    std::vector<std::u16string> materialNames;
    std::vector<MdlMaterial> materials;
    std::vector<MdlShaderMaterial> shaderMaterials;
    std::vector<MdlConstant> constants;

    std::vector<MdlMesh> meshes;
    std::vector<MdlCloud> clouds;
    std::vector<MdlEmitter> emitters;  // sorted by link point
    std::vector<MdlCloth> cloth;
    std::vector<MdlLightning> lightning;
    std::vector<MdlStreak> streaks;
    std::vector<MdlLight> lights;
    std::vector<MdlLightAnim> lightAnims;
    std::vector<MdlCollision> collisions;
    std::vector<std::vector<MdlSwitchable>> visibilityLists;

    bool HasAnythingToDraw() const {
        return !(meshes.empty() && clouds.empty() && cloth.empty() && lightning.empty() && streaks.empty());
    }

    // Sorts the emitters by link point, and numbers those of each cloud in this order.
    void SortEmittersByLinkPoint() {
        std::ranges::stable_sort(emitters, {}, [](const MdlEmitter& emitter) { return emitter.place.linkPoint; });
        std::vector<uint32_t> counts(clouds.size());
        for (MdlEmitter& emitter : emitters) emitter.number = counts[emitter.cloud]++;
    }

    MdlMemory memory;  // owns what the spans point to

    std::shared_ptr<MdlGraphics> graphics;  // shared by all models of the file; null before the first one
    std::shared_ptr<std::vector<Owned<HGrGeoset>>> walkableGeosets;  // null until they are needed
};
