// The compact form of model files, which content tools write and the file server delivers. Its records are those of the
// expanded form (MdlFormat.h), except for the ones below. Counts are stored before their lists, not in the headers.
#pragma once

#include <cstddef>

#include "Base/rtl/NameKey.h"
#include "Engine/Model/Format/MdlFormat.h"

constexpr size_t kMdlSourceGeometryHeaderSize = offsetof(MdlGeometryHeader, lights);
constexpr size_t kMdlSourceAnimHeaderSize = offsetof(MdlAnimHeader, bones);

// The parts of the animation side, in the order in which they are stored. The flags of its header have a bit for each
// part that the file contains. Only the list of sequences has no bit: it always follows the cues.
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

// A flag in the word with the number of sound keys: their `sequenceVariant` has 16 bits instead of 8.
constexpr uint32_t kMdlWideSoundKeys = 0x10000;
template <class Variant>
struct [[gnu::packed]] MdlSourceSoundKey {
    int32_t time;
    uint32_t sequence;        // its id
    Variant sequenceVariant;  // index among the sequences with this id
    uint8_t sound;
    float radius;
    int16_t offset[3];
};
static_assert(sizeof(MdlSourceSoundKey<uint8_t>) == 20);
// Sounds of the whole model have the sequence id kMdlAmbientSequence here, and the sequence index kMdlNoSequenceIndex
// in the expanded form. Files spell the name like this.
constexpr uint32_t kMdlAmbientSequence = NameKey("perstnt"), kMdlNoSequenceIndex = 0x10000;

enum MdlSourceMeshFlags : uint32_t {
    // The mesh isn't simplified for the first or the second coarser level of detail.
    kMdlMeshUnreducedAtLevel1 = 0x2,
    kMdlMeshUnreducedAtLevel2 = 0x4,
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
    uint32_t groups;          // of bones
    uint32_t transformSlots;  // bones in all groups
    uint32_t seams;           // records of the type MdlSeam
};
struct MdlPackedVector {  // a unit vector
    uint16_t x;
    uint16_t y;  // its highest bit is the sign of z
};

struct [[gnu::packed]] MdlSourceCloth {
    uint32_t groups;  // as in MdlSourceMesh
    uint32_t transformSlots;
    uint32_t material;
    uint8_t flags;  // MdlClothFlags
    float mass;
    uint8_t iterations;
    uint8_t resistsBending;
    uint8_t textureSets;
    uint16_t vertices;
    uint32_t indices;
    uint16_t pinned;  // how many vertices are pinned; they come first
    uint8_t colliders;
    uint16_t boneWeights;  // how many MdlSourceClothWeight follow
};
struct [[gnu::packed]] MdlSourceClothWeight {
    uint16_t vertex;
    uint8_t weight;  // 255: the vertex fully follows its bone
};
static_assert(sizeof(MdlSourceMesh) == 32 && sizeof(MdlSourceCloth) == 31);
