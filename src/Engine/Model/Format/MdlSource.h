// The compact form of model files, as content tools write it and the file server hands it out. It has the records of
// the expanded form (MdlFormat.h) but for those here; counts stand before their lists, and not in the headers.
#pragma once

#include <cstddef>

#include "Base/rtl/NameKey.h"
#include "Engine/Model/Format/MdlFormat.h"

constexpr size_t kMdlSourceGeometryHeaderSize = offsetof(MdlGeometryHeader, lights);
constexpr size_t kMdlSourceAnimHeaderSize = offsetof(MdlAnimHeader, bones);

// Among the flags of the animation's header, in the order in which they stand. The sequences follow the cues.
enum MdlAnimSection : uint32_t {
    kMdlLinkPoints = 0x8,
    kMdlBones = 0x10,
    kMdlCues = 0x100,
    kMdlBoneSets = 0x4000,
    kMdlSounds = 0x200,
    kMdlColorTracks = 0x40,
    kMdlTextureAnims = 0x20,
    kMdlFloatTracks = 0x800,
    kMdlByteTracks = 0x2000,
    kMdlVectorTracks = 0x1000,
    kMdlEvents = 0x8000,
    kMdlVisibilityTracks = 0x80,
    kMdlSizeTracks = 0x400,
};

constexpr uint32_t kMdlWideSoundKeys = 0x10000;  // beside their count
template <class Occurrence>
struct [[gnu::packed]] MdlSourceSoundKey {
    int32_t time;
    uint32_t sequence;      // its id,
    Occurrence occurrence;  // and which of those that have it
    uint8_t sound;
    float radius;
    int16_t offset[3];
};
static_assert(sizeof(MdlSourceSoundKey<uint8_t>) == 20);
// What belongs to the whole model names this sequence, and gets this place.
constexpr uint32_t kMdlAmbientSequence = NameKey("perstnt"), kMdlAmbientPlace = 0x10000;

enum MdlSourceMeshFlags : uint32_t {
    kMdlMeshSkipsLevel1 = 0x2,
    kMdlMeshSkipsLevel2 = 0x4,
    kMdlMeshHasTangents = 0x8,
    kMdlMeshHasBinormals = 0x10,
    kMdlMeshIsDetail = 0x20,
};
struct MdlSourceMesh {
    uint32_t flags;
    uint16_t material;
    uint16_t reserved;
    uint32_t indices;
    uint32_t vertices;
    uint32_t textureSets;
    uint32_t groups;
    uint32_t slots;
    uint32_t seams;
};
struct MdlPackedVector {  // of length 1
    uint16_t x;
    uint16_t y;  // its highest bit is the sign of z
};

struct [[gnu::packed]] MdlSourceCloth {
    uint32_t groups;
    uint32_t slots;
    uint32_t material;
    uint8_t flags;
    float mass;
    uint8_t iterations;
    uint8_t bends;
    uint8_t textureSets;
    uint16_t vertices;
    uint32_t indices;
    uint16_t pinned;
    uint8_t colliders;
    uint16_t weights;
};
struct [[gnu::packed]] MdlSourceClothWeight {
    uint16_t vertex;
    uint8_t weight;
};
static_assert(sizeof(MdlSourceMesh) == 32 && sizeof(MdlSourceCloth) == 31);
