// Lines of sight: finds out whether, and where, a solid part of a placed model stands between two points.
//
//     SightBloat(delivered, rect, placedModels, hullsOf, expanded);       // once, when the map is expanded
//     std::unique_ptr<SightLayer> sight = SightImport(expanded);
//     if (SightQuery(*sight, from, to, kSightSolid, fraction)) ...
//
// Each model consists of a few convex hulls. A k-d tree of the map finds the models near a line.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTypes.h"

enum SightHullFlags : uint32_t {
    kSightOnlyInState1 = 0x1,  // blocks only while its model is in state 1 (a gate: open)
    kSightOnlyInState2 = 0x2,  // blocks only while its model is in state 2 (a gate: closed)
    // The two kinds of hulls. A query asks for one kind, or for both.
    kSightCamera = 0x4,
    kSightSolid = 0x8,
};
struct SightHull {
    uint32_t flags;
    std::vector<Vec4> planes;  // the hull is the space where no plane has a value above 0
};
using SightHulls = std::vector<SightHull>;
constexpr uint32_t kSightNoId = 0xFFFFFFFF;

struct SightLayer {
    struct Node {
        uint32_t children[2];  // the half below the split, and the one above it; 0: none
        float split;           // where the node is split: the root on x, its children on y, and so on
        std::vector<uint32_t> blockers;
    };
    struct Blocker {
        uint32_t model;
        Vec4 toModel[3];  // the rows of a matrix
        uint32_t state = 0;
        uint32_t lastQuery = 0;  // the number of the last query that tested this blocker
    };
    std::vector<Node> nodes;
    std::vector<Blocker> blockers;
    std::vector<SightHulls> models;
    std::unordered_map<uint32_t, uint32_t> blockerOfId;
    uint32_t queries = 0;  // how many there have been
};

std::unique_ptr<SightLayer> SightCreate();                     // a layer that blocks nothing
std::unique_ptr<SightLayer> SightImport(ByteCursor expanded);  // null: damaged

// Returns true if something blocks the line, and sets `fraction` to the part of the line before the first obstacle.
// `options` are the kinds of hulls that count (0: kSightSolid). The line may start in a hull and leave it; but with a
// `radius`, such a hull blocks the line at its start.
bool SightQuery(SightLayer& layer, const Vec3& from, const Vec3& to, uint32_t options, float& fraction,
                float radius = 0);
void SightSetBlockerState(SightLayer& layer, uint32_t id, uint32_t state);

struct SightPlacement {
    std::u16string model;
    GrMatrix toWorld;
    uint32_t id = kSightNoId;
};
using SightHullSource = std::function<SightHulls(const char16_t* model)>;  // called once for each model
bool SightBloat(ByteCursor delivered, const Vec4& rect, std::span<const SightPlacement> placements,
                const SightHullSource& hullsOf, Array<uint8_t>& expanded);
