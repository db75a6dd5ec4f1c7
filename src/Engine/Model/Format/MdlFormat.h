// The expanded form of model files, which the program loads. It is a chunk file (Base/rtl/Riff.h). A chunk begins with
// a header, and its lists follow without gaps. All numbers are little-endian. A field with a plural name, such as
// `bones`, is usually the number of these records.
#pragma once

#include "Engine/Graphics/GrEffects.h"

// The streams of a model file in the archive.
enum MdlStream : uint8_t {
    kMdlStreamSource = 0,  // the compact form, as content tools write it
    kMdlStreamUiImpostor = 1,
    kMdlStreamModel = 2,
    kMdlStreamCollision = 11,
    kMdlStreamUiImpostorMask = 12,
};

enum MdlChunk : uint32_t {
    kMdlGeometryChunk = 4000,
    kMdlAnimChunk = 4001,
    // Lists of names: their count, then the names, each with a zero at its end.
    kMdlTextureNamesChunk = 4005,
    kMdlSoundNamesChunk = 4006,
    kMdlMergedNamesChunk = 4008,  // of the files from which it takes sequences
    kMdlMaterialNamesChunk = 4013,
    kMdlModelNamesChunk = 4014,
    kMdlUnusedChunk = 4009,  // nothing reads it
    // Chunks of the collision stream. Each begins with its version.
    kMdlOutlineChunk = 4004,
    kMdlBoundsChunk = 4007,
    kMdlObstaclesChunk = 4011,
    kMdlFlagsChunk = 4012,
    // Chunks of the compact form (MdlSource.h). Lists of names begin with a version there.
    kMdlSourceGeometryChunk = 3000,
    kMdlSourceAnimChunk = 3001,
    kMdlSourceOutlineChunk = 3002,
    kMdlSourceTextureNamesChunk = 3003,
    kMdlSourceSoundNamesChunk = 3004,
    kMdlSourceMergedChunk = 3005,
    kMdlSourceUnusedChunk = 3006,
    kMdlSourceObstaclesChunk = 3007,
    kMdlSourceMaterialNamesChunk = 3008,
    kMdlSourceModelNamesChunk = 3009,
    kMdlUiImageChunk = 4003,  // this and kMdlUiMaskChunk become streams of their own
    kMdlUiMaskChunk = 4010,
};
constexpr uint32_t kMdlVersion = 38;  // of the geometry and the animation chunk
constexpr uint32_t kMdlOutlineVersion = 2, kMdlListVersion = 1;

struct MdlFlagsRecord {
    uint32_t version;
    uint32_t fileFlags;
    uint32_t infoFlags;
};
struct MdlObstacleRecord {
    uint32_t type;  // what it blocks; ModelFileReadObstacles translates it
    uint32_t planes;
};
struct MdlPictureRecord {
    uint32_t version;
    uint32_t reserved;
    uint32_t pictures;  // always 1
    uint32_t offset;    // where the picture's file begins, counted from the start of the chunk
};

struct MdlAnimHeader {
    uint32_t version;
    uint32_t reserved;
    uint32_t flags;
    uint32_t signature;
    uint32_t visibilitySignature;
    uint32_t bounds;
    uint32_t sequences;
    uint32_t infoFlags;
    float impostorDistance;  // 0: depends on the model's size
    uint32_t attachKey;
    float scale;
    uint32_t bones;
    int32_t lastBoneDepth;  // how many levels deep the last bone is. Negative: the model always counts as animated
    uint32_t linkPoints;
    uint32_t visibilityTracks;
    uint16_t cues;
    uint16_t events;
    uint32_t soundKeys;
    uint32_t keyedSounds;
    uint32_t textureAnims;
    uint32_t reserved2;
    uint16_t colorTracks;
    uint16_t boneSets;
    uint8_t sizeTracks;
    uint8_t floatTracks;
    uint8_t byteTracks;
    uint8_t vectorTracks;
};
static_assert(sizeof(MdlAnimHeader) == 88);
enum MdlAnimHeaderFlags : uint32_t {
    kMdlHeaderCombines = 1,
    kMdlHeaderImpostor = 2 | 4,  // one of these bits is enough
};

struct MdlBoundsRecord {
    uint32_t kind;
    float values[3];  // radius, top, bottom
};
struct MdlLinkRecord {
    uint32_t key;
    Vec3 position;
    uint32_t bone;
    uint32_t visibilityList;
};
struct MdlBoneRecord {  // the keys come after the records of all bones
    Vec3 pivot;
    uint32_t flags;  // MdlBoneFlags; bits 0 to 7 place the bone in the skeleton, 8 to 12 count its link points
};
struct MdlBoneKeys {
    uint16_t translation, rotation, scale;
};
struct MdlVisibilityRecord {
    uint32_t requiredTrack;
    uint32_t keys;
    uint32_t initialState;
};
struct [[gnu::packed]] MdlSequenceRecord {
    uint8_t file;
    uint32_t id;
    int32_t start, end;
    uint8_t firstCue, endCue;
    int32_t loopOffset;
    uint32_t tag;
};
struct MdlBoneSetRecord {
    uint32_t reserved;
    uint32_t sequence;
    uint32_t set;
    uint32_t bones;
};
struct [[gnu::packed]] MdlSoundKeyRecord {
    int32_t time;
    uint32_t sound;
    float radius;
    int16_t offset[3];
};
struct MdlKeyedSoundRecord {
    uint32_t sound;
    uint32_t reserved;
    uint32_t key;
};
struct MdlTextureAnimRecord {  // the keys come after all of these records
    Vec3 pivot;
    uint32_t flags;
    uint32_t id;
};
struct MdlTextureAnimKeys {
    uint16_t translation, scale;
};
struct MdlNamedTrackRecord {
    uint32_t id;
    uint32_t keys;
};
struct MdlEventRecord {  // the times of all events come first
    uint32_t kind;
    uint32_t value;
};
static_assert(sizeof(MdlSequenceRecord) == 23 && sizeof(MdlSoundKeyRecord) == 18);

struct MdlGeometryHeader {
    uint32_t version;
    uint32_t reserved;
    uint32_t sections;  // MdlSection
    uint32_t signature;
    uint32_t visibilitySignature;
    uint32_t reserved2;
    uint8_t materials;
    uint8_t shaderMaterials;
    uint16_t constants;
    uint8_t stages;
    uint8_t shaderStages;
    uint16_t textureTransforms;
    uint32_t stagesHaveSlots;  // not 0: each stage names a slot of the model's own textures
    uint32_t fileFlags;
    float reduction[2];  // how much each coarser level of detail may differ from the mesh
    uint8_t lights;
    uint8_t streaks;
    uint8_t ribbons;
    uint8_t reserved3;
    uint32_t cloudBytes;
    uint32_t clouds;
    uint32_t emitters;
    uint32_t planes;
    uint32_t meshes;
    uint32_t visibilityLists;
    uint16_t collisions;
    uint16_t unusedMeshes;
    uint16_t lightAnims;
    uint16_t lightning;
};
static_assert(sizeof(MdlGeometryHeader) == 84);
// The sections in the order in which they are stored. The materials come after the light animations. All files have
// them, so they need no bit.
enum MdlSection : uint32_t {
    kMdlLights = 0x2,
    kMdlLightAnims = 0x40,
    kMdlClothPieces = 0x20,
    kMdlLightnings = 0x80,
    kMdlMeshes = 0x8,
    kMdlCollisions = 0x10,
    kMdlUnusedMeshes = 0x400,  // lists of triangles that the program doesn't use
    kMdlStreaks = 0x200,
    kMdlVisibilityLists = 0x100,
    kMdlClouds = 0x4,
    kMdlAlwaysGroups = 0x1,  // not a section: vertices store their bone group even if there is only one
};
enum MdlFileFlags : uint32_t {
    kMdlFileIsCluster = 0x1000,
    kMdlFileNeedsIdentity = 0x8000,
    kMdlFileNeedsGeneratedCoords = 0x10000,
};

struct MdlLightRecord {
    uint8_t kind;
    uint8_t color[3];
    float intensity;
    float near, far;
    Vec3 vector;
};
struct MdlLightAnimRecord {
    uint32_t light;  // counted from 1
    uint32_t reserved;
    uint32_t keys[4];  // number of keys for colour, intensity, near and far
};

enum MdlMaterialFileFlags : uint8_t {
    kMdlFileTwoSided = 0x1,
    kMdlFileSorts = 0x2,
    kMdlFileSortsByFarthest = 0x4,
    kMdlFileKeepsDepth = 0x8,
    kMdlFileFollowsSequence = 0x10,
    kMdlFileOnEffect = 0x20,
};
struct [[gnu::packed]] MdlMaterialRecord {
    uint8_t flags;
    uint8_t order;
    uint32_t colorTrack;
    uint8_t layering;
    uint8_t stages;
};
// These functions translate the operations and flags of texture stages, which files write in their own way.
uint32_t MdlStageOp(uint32_t fileOp);
uint32_t MdlStageFlags(uint32_t fileFlags);
// Negative sets of texture coordinates are generated, so vertices don't store them.
constexpr int32_t kMdlLowestCoordSet = -3, kMdlHighestCoordSet = 7;
struct [[gnu::packed]] MdlShaderMaterialRecord {
    uint8_t flags;
    uint8_t file;
    uint32_t colorTrack;
    uint8_t stages;
    uint8_t constants;
    uint8_t textureTransforms;
};
constexpr uint8_t kMdlFileCubeTexture = 0x80;  // a bit in the number of a stage's texture
constexpr uint8_t kMdlFileHasMask = 0x20;      // a bit in the slot of a stage

struct [[gnu::packed]] MdlClothRecord {
    uint32_t groups;
    uint32_t transformSlots;
    uint32_t material;
    uint8_t flags;
    float mass;
    uint8_t iterations;
    uint8_t resistsBending;
    uint8_t textureSets;
    uint16_t vertices;
    uint32_t indices;
    uint32_t pinned;
    uint32_t colliders;
    uint16_t boneWeights;  // one for each vertex that isn't pinned; 0: none
    uint16_t constraints;
    uint16_t coarseConstraints;
    uint16_t coarseVertices;
    uint32_t coarseIndices;
};
static_assert(sizeof(MdlMaterialRecord) == 8 && sizeof(MdlShaderMaterialRecord) == 9 && sizeof(MdlClothRecord) == 46);
enum MdlClothFlags : uint8_t {
    kMdlClothTwoSided = 0x1,
    kMdlClothOneLevel = 0x2,   // lacks the coarser mesh
    kMdlClothOwnBones = 0x40,  // all vertices follow bones, not only the pinned ones
};

enum MdlLightningFileFlags : uint32_t { kMdlLightningTakesTargetHeight = 1, kMdlLightningBetweenParams = 2 };
struct MdlLightningRecord {
    uint32_t material;
    uint32_t flags;
    GrRange life;
    float reshapeRate;
    uint32_t points;
    float scrollRate;
    float textureLength;
    float halfWidth;
    float jitter;
    uint32_t sources;
    uint32_t targets;
};
struct MdlLightningTargetRecord {
    uint32_t shape;
    GrRange radius;
    uint32_t linkPoint;
};
struct MdlLightningSourceRecord : MdlLightningTargetRecord {
    float interval;
    uint32_t targetMask;
};
static_assert(sizeof(MdlLightningRecord) == 48 && sizeof(MdlLightningSourceRecord) == 24);

struct MdlMeshRecord {
    uint16_t material;
    uint16_t isDetail;
    uint32_t indices[3];  // for each level of detail; a level that is as large as the one before isn't stored
    uint32_t vertices;
    uint32_t format;  // MdlVertex.h
    uint32_t groups;
    uint32_t transformSlots;
    uint32_t seams;
};
static_assert(sizeof(MdlMeshRecord) == 36);
struct MdlCollisionRecord {
    uint32_t indices;
    uint32_t vertices;
};
struct MdlUnusedMeshRecord {
    uint32_t reserved;
    uint32_t indices;
    uint32_t vertices;
};

struct MdlStreakRecord {
    uint32_t material;
    uint32_t ribbons;
    uint32_t bone;
    uint32_t reserved;
};
constexpr uint32_t kMdlRibbonColorFollowsSequence = 8;
struct MdlRibbonRecord {
    uint32_t flags;  // GrStreakFlags, and kMdlRibbonColorFollowsSequence
    float life;
    float interval;
    uint32_t linkPoint;       // at one end of the edge that leaves the trail
    uint32_t otherLinkPoint;  // at the other end of this edge
    float textureScale;
    uint32_t colorTrack;
    uint32_t reserved[4];
    Vec3 drift[2];  // velocities of the trail at both ends, in the space of the first link point's bone
    uint32_t reserved2[4];
};
static_assert(sizeof(MdlRibbonRecord) == 84);

struct MdlSwitchableRecord {
    uint32_t kind;
    uint32_t index;
};

struct MdlCloudRecord {
    uint32_t flags;
    uint32_t bone;
    uint32_t material;
    float size;
    Vec3 force;
    Vec3 acceleration;
    float drag;
    GrRange life;
    uint32_t sizeTrack;
    GrCloudFrames frames;
    uint32_t reserved;
    uint32_t emitters;
    uint32_t planes;
};
struct MdlPlaceRecord {
    Vec3 position;
    uint32_t bone;
    uint32_t linkPoint;
};
struct MdlEmitterRecord {
    MdlPlaceRecord place;
    uint32_t kind;
    float interval;
    GrRange radius;
    Vec3 velocity;
    GrRange inherited;
    GrRange radialSpeedPerUnit;
    GrRange scatterSpeed;
    GrRange mass;
};
struct MdlPlaneRecord {  // after all of these records comes a GrPlaneResponse for each plane
    GrPlane plane;
    float friction;
};
static_assert(sizeof(MdlCloudRecord) == 88 && sizeof(MdlEmitterRecord) == 80 && sizeof(MdlPlaneRecord) == 20);
