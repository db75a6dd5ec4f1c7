// The sight layer in a map file: a header and, once it is expanded, three records whose parts name each other by
// offset.
#pragma once

#include "Base/rtl/RtlMath.h"

constexpr uint32_t kStMagic = 0x53474854, kStVersion = 2;

enum StTag : uint8_t {
    kStTagTree,      // StNodeRecord, each followed by the numbers of its blockers; the root is the first
    kStTagBlockers,  // StBlockerRecord
    kStTagHulls,     // for each model a count, so many offsets, and there: flags, a count and so many planes
};
struct StNodeRecord {
    uint32_t children[2];
    float split;
    uint32_t blockerCount;
};
struct StBlockerRecord {
    uint32_t hulls;
    Vec4 toModel[3];
    uint32_t id;
};
static_assert(sizeof(StNodeRecord) == 16 && sizeof(StBlockerRecord) == 56);

// Footprints without area can lie at one place in any number: no split would ever part them.
constexpr uint32_t kStMaxDepth = 24;
