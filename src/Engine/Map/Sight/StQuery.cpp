// Sight.h: the queries.
#include <optional>

#include "Base/rtl/Assign.h"
#include "Engine/Map/Sight/Sight.h"

namespace {

float PlaneAt(const Vec4& plane, const Vec3& point) { return Vec3Dot({plane.x, plane.y, plane.z}, point) + plane.w; }

Vec3 Apply(const Vec4 (&rows)[3], const Vec3& point) {
    return {PlaneAt(rows[0], point), PlaneAt(rows[1], point), PlaneAt(rows[2], point)};
}

// Returns the fraction at which the segment enters the hull, which is grown by `radius`. With a radius, it isn't tested
// where the segment leaves the hull again, so a near miss can count as a hit.
std::optional<float> Enter(const SightHull& hull, const Vec3& from, const Vec3& to, float radius) {
    constexpr float kGap = 1e-8f;   // so that the segment ends just before the surface
    float enters = -1, leaves = 1;  // `enters` stays -1 if the segment enters through no plane
    bool startsOutside = false, endsOutside = false;
    for (const Vec4& plane : hull.planes) {
        // How far the ends of the segment are outside.
        const float a = PlaneAt(plane, from) - radius, b = PlaneAt(plane, to) - radius;
        if (a > 0 && b > 0) return std::nullopt;
        startsOutside |= a > 0;
        endsOutside |= b > 0;
        if (a < 0 && b < 0) continue;
        if (a > b) enters = std::max(enters, (a - kGap) / (a - b));
        if (a < b && radius == 0) leaves = std::min(leaves, (a + kGap) / (a - b));
    }
    if (!startsOutside) return radius > 0 ? std::optional(0.0f) : std::nullopt;
    if (enters >= leaves && endsOutside) return std::nullopt;  // passes by the hull
    if (enters <= -1) return std::nullopt;                     // runs along the surface
    return std::max(enters, 0.0f);
}

struct Query {
    void Test(SightLayer::Blocker& blocker) {
        if (!Assign(blocker.lastQuery, layer.queries)) return;
        const Vec3 a = Apply(blocker.toModel, from), b = Apply(blocker.toModel, to);
        for (const SightHull& hull : layer.models[blocker.model]) {
            if (!(hull.flags & categories)) continue;
            if (hull.flags & kSightOnlyInState1 && blocker.state != 1) continue;
            if (hull.flags & kSightOnlyInState2 && blocker.state != 2) continue;
            if (const std::optional<float> hit = Enter(hull, a, b, radius)) fraction = std::min(fraction, *hit);
        }
    }

    // Tests the blockers near the part of the segment from `p` to `q`. Blockers up to `reach` beside this part count as
    // near. `reach` is 0 in both halves once the part isn't clearly on one side of a node's split, even if it doesn't
    // cross the split. Then `cut` lies beyond the part.
    void Walk(const SightLayer::Node& node, Vec2 p, Vec2 q, bool splitsX, float reach) {
        for (uint32_t blocker : node.blockers) Test(layer.blockers[blocker]);
        enum Side { kBelow, kAbove };
        auto descend = [&](Side side, Vec2 start, Vec2 end, float stillReach) {
            if (node.children[side]) Walk(layer.nodes[node.children[side]], start, end, !splitsX, stillReach);
        };
        // How far `p` and `q` are above the split.
        const float u = (splitsX ? p.x : p.y) - node.split, v = (splitsX ? q.x : q.y) - node.split;
        if (u > reach && v > reach) return descend(kAbove, p, q, reach);
        if (u <= -reach && v <= -reach) return descend(kBelow, p, q, reach);
        if (u == v) {
            descend(kBelow, p, q, 0);
            return descend(kAbove, p, q, 0);
        }
        const Vec2 cut = p + (q - p) * (u / (u - v));
        descend(u > v ? kAbove : kBelow, p, cut, 0);
        descend(u < v ? kAbove : kBelow, cut, q, 0);
    }

    SightLayer& layer;
    Vec3 from, to;
    uint32_t categories;
    float radius;
    float fraction = 1;
};

}  // namespace

bool SightQuery(SightLayer& layer, const Vec3& from, const Vec3& to, uint32_t options, float& fraction, float radius) {
    if (layer.nodes.empty()) return false;
    ++layer.queries;
    const uint32_t categories = (options ? options : kSightSolid) & (kSightCamera | kSightSolid);
    Query query = {layer, from, to, categories, radius};
    constexpr bool kSplitsX = true;  // as the root does
    query.Walk(layer.nodes[0], {from.x, from.y}, {to.x, to.y}, kSplitsX, std::max(radius, 0.0f));
    fraction = query.fraction;
    return fraction < 1;
}

void SightSetBlockerState(SightLayer& layer, uint32_t id, uint32_t state) {
    if (auto found = layer.blockerOfId.find(id); found != layer.blockerOfId.end())
        layer.blockers[found->second].state = state;
}
