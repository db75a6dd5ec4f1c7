// The stored forms of a map's zones layer. The layer's list of files has the names of its models: each definition takes
// the next names, one for each of its kinds of plants.
//
//     delivered:  magic, version (1 byte); definitions (each with a name), slots, zones, end
//     expanded:   magic, version (4 bytes); definitions, slots, zones (each with a CoverageMap), coverage, end
//
// In the delivered form, only the records for the slots and the end have a length.
#pragma once

#include "Base/rtl/Types.h"

namespace IZones {

constexpr uint32_t kMagic = 0x59220320;
constexpr uint32_t kVersion = 10;

enum Tag : uint8_t { kTagDefinitions = 1, kTagSlots, kTagZones, kTagCoverage };

constexpr uint32_t kMostCorners = 100;     // a zone with more is left out
constexpr uint32_t kMostPlantKinds = 256;  // per group
// The delivered form has a zone's height as a code of 16 bits.
constexpr float kHeightOfCode0 = -25000, kHeightPerCode = 50000.0f / 65536;

// How a group's density varies from place to place.
enum class Distribution : uint8_t {
    kRandom,
    kMottled,       // noise at two scales
    kPatches,       // noise; bare where it is highest
    kSmallPatches,  // like kPatches, with larger bare areas
    kRows,          // evenly, at fixed places
};

// The flags of a kind of plants. The first four compare the ground under the plant with the height of its zone. Without
// any of these four, the ground has to be at least 16 units above that height.
enum PlantFlags : uint32_t {
    kPlantAtAnyHeight = 0x1,
    kPlantFloats = 0x40,      // at the zone's height, above lower ground
    kPlantBelow = 0x80,       // on ground below the zone's height
    kPlantDeepBelow = 0x100,  // on ground at least 120 units below the zone's height

    kPlantNeverBlocks = 0x2,      // doesn't block paths or sight
    kPlantTilts = 0x4,            // follows the slope of the ground
    kPlantOnCliffs = 0x8,         // grows only on slopes above 60 degrees, and faces away from them
    kPlantOnGentleGround = 0x10,  // grows only on slopes below 30 degrees
    kPlantTiltsALittle = 0x20,
    kPlantOnBarrenGround = 0x200,  // grows on barren ground, too
    kPlantOnLushGround = 0x400,    // grows only on lush ground
    kPlantOnlyShrinks = 0x800,     // random scales are at most 1
};
// Flags in the surface word of the ground.
enum GroundFlags : int32_t { kGroundIsBarren = 0x2, kGroundIsLush = 0x40 };

constexpr uint32_t kLevels = 5;
constexpr float CellSize(uint32_t level) { return float(96 << level); }
// Below the highest level, a plant's radius is less than a tenth of its cell.
constexpr uint32_t LevelOfRadius(float radius) {
    uint32_t level = 0;
    while (level + 1 < kLevels && CellSize(level) * 0.1f <= radius) ++level;
    return level;
}

}  // namespace IZones
