// The stored forms of a map's zones layer. The names of its models are the layer's list of files: each definition takes
// the next ones, one for each of its entries.
//
//     delivered:  magic, version (1 byte); definitions (each with a name), slots, zones, end
//     expanded:   magic, version (4 bytes); definitions, slots, zones (each with its coverage map's place), coverage,
//     end
//
// In the delivered form, only the slots and the end have a length.
#pragma once

#include "Base/rtl/Types.h"

namespace IZones {

constexpr uint32_t kMagic = 0x59220320;
constexpr uint32_t kVersion = 10;

enum Tag : uint8_t { kTagDefinitions = 1, kTagSlots, kTagZones, kTagCoverage };

constexpr uint32_t kMostCorners = 100;  // a zone with more is left out
constexpr uint32_t kMostEntries = 256;  // of a group
constexpr float kLowestHeightCode = -25000, kHeightPerCode = 0.762939453125f;

// How thickly a group grows, from place to place.
enum class Distribution : uint8_t {
    kRandom,
    kMottled,       // noise at two scales
    kPatches,       // noise; bare where it is highest
    kSmallPatches,  // the same, with more that is bare
    kRows,          // even, and at fixed places
};

// Of an entry. Heights are those of all samples under the plant, against that of its zone; without any of the first
// four they must lie 16 units above it.
enum PlantFlags : uint32_t {
    kPlantAtAnyHeight = 0x1,
    kPlantFloats = 0x40,  // below it, and the plant lies at the zone's height
    kPlantBelow = 0x80,
    kPlantDeepBelow = 0x100,  // by 120

    kPlantNeverBlocks = 0x2,  // paths and sight
    kPlantTilts = 0x4,        // with the ground
    kPlantOnCliffs = 0x8,     // only; it faces away from them
    kPlantOnGentleGround = 0x10,
    kPlantTiltsALittle = 0x20,
    kPlantOnBarrenGround = 0x200,  // too
    kPlantOnLushGround = 0x400,    // only
    kPlantOnlyShrinks = 0x800,
};
// Of a ground's surface word.
enum GroundFlags : int32_t { kGroundIsBarren = 0x2, kGroundIsLush = 0x40 };

constexpr uint32_t kLevels = 5;
constexpr float CellSize(uint32_t level) { return float(96 << level); }
constexpr uint32_t LevelOfSize(float size) {
    uint32_t level = 0;
    while (level + 1 < kLevels && CellSize(level) * 0.1f <= size) ++level;
    return level;
}

}  // namespace IZones
