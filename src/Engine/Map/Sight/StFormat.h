// The sight layer in a map file. The delivered form is only a header. The expanded form also has three records. All
// offsets count from the start of the record to which they point.
#pragma once

#include "Base/rtl/RtlMath.h"

constexpr uint32_t kStMagic = 0x53474854, kStVersion = 2;

// kStTagHulls has for each model:
//
//     count, offsets[count]                        // 32 bits each
//     flags, planeCount, Vec4 planes[planeCount]   // a hull, at each of the offsets
enum StTag : uint8_t {
    kStTagTree,      // StNodeRecord, each followed by the numbers of its blockers; the root comes first
    kStTagBlockers,  // StBlockerRecord
    kStTagHulls,
};
struct StNodeRecord {
    uint32_t childOffsets[2];  // for the two halves; 0: none
    float split;
    uint32_t blockerCount;
};
struct StBlockerRecord {
    uint32_t hullsOffset;  // for the hulls of its model
    Vec4 toModel[3];
    uint32_t id;
};
static_assert(sizeof(StNodeRecord) == 16 && sizeof(StBlockerRecord) == 56);

// Limits the depth of the tree, because no split can ever separate footprints without area that lie at the same place.
constexpr uint32_t kStMaxDepth = 24;
