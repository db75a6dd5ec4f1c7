// The props' chunk of a map file. In the delivered form, a prop takes only a few bytes. In the expanded form it is
// ready to use, and three tables tell the path maps where props block the way and where players can walk on them.
#pragma once

#include <vector>

#include "Engine/Services/MapParams.h"
#include "Engine/Services/MsProgress.h"

constexpr uint32_t kPropsMagic = 0x39583392;
constexpr uint8_t kPropsVersion = 17, kPropsNewestVersion = 18;  // both can be read; the first is written
enum PropsTag : uint8_t {
    kPropsTagProps,
    kPropsTagOutlines,
    kPropsTagPlaneOwners,
    kPropsTagLinks,
    kPropsTagIds,
    kPropsTagTextures = 6,  // there is no 5
};
// The delivered form has a prop's scale as a byte, for scales below 2.
constexpr float kPropLeastScale = 1.0f / 128, kPropScaleStep = (2 - kPropLeastScale) / 256;

struct PropRecord {
    uint16_t file;
    Vec3 position, up, forward;
    float scale;
    float radius;  // 0: unknown
    uint8_t flags;
    std::vector<Vec2> footprint;  // a line that nobody can cross
};

struct PropOutlineRecord {
    Vec3 position;
    uint32_t plane = 0;                  // 0: the ground
    uint32_t flags = 0;                  // PathingFlags
    uint16_t link = 0, linkedPlane = 0;  // link 0: none
};
static_assert(sizeof(PropOutlineRecord) == 24);

struct PropsPathTables {
    std::vector<PropOutlineRecord> outlines;  // those on the ground come first
    std::vector<uint16_t> planeOwners;        // the prop that each plane belongs to; entry 0 is the ground
    std::vector<Vec2> linkEnds;               // two for each link
};

// Builds the path tables, and sets the props' radii. The server numbers planes and links in the same way. Returns false
// if there are too many planes or links, or if a corner lies too far out.
bool PropsCollisionBuild(std::span<PropRecord> props, MapFileList files, MsProgress& progress, PropsPathTables& tables);
