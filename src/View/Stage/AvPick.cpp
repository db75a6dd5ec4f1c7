// Finds what the mouse points at. Figures are thin, so a cylinder around each is tested first. Their exact shapes count
// only if the ray meets no cylinder.
#include "Engine/Graphics/GrModel.h"
#include "Engine/Map/Map.h"
#include "View/Stage/AvManager.h"

namespace {

constexpr float kLastRankPenalty = 200;  // added to the distance of agents that rank after the others
// How far from a view the mouse may be to hover over it, per unit of distance from the camera. Hovering begins within
// the first margin, and ends outside the second.
constexpr float kHoverBegins = 0.025f, kHoverEnds = 0.125f;
// For exact shapes, the ray is a thin cone.
constexpr float kShapeSpread = 0.01f, kNearestShape = 20;

bool IsHovered(const AvAgentView& view, const AvRay& ray, float length) {
    const Vec2 along = {ray.direction.x, ray.direction.y};
    const Vec2 offset = view.Location().Place() - Vec2{ray.origin.x, ray.origin.y};
    const float squaredLength = Vec2Dot(along, along);
    if (!view.Alpha() || squaredLength == 0) return false;
    const float nearest = Vec2Dot(offset, along) / squaredLength;  // where the ray is nearest to the view
    const float margin = nearest * (view.Has(kAvIsHovered) ? kHoverEnds : kHoverBegins);
    const float above = view.Position().z - (ray.origin.z + nearest * ray.direction.z);
    // Divides by the square of the length, so the steeper the ray, the closer it has to pass.
    const float beside = std::abs(Vec2Cross(along, offset)) / squaredLength;
    return nearest <= length && beside <= view.Radius() + margin && above >= -margin && above <= view.Height() + margin;
}

bool HitsShape(const AvAgentView& view, const AvRay& ray, float& distance) {
    if (!view.Alpha() || !view.Has(kAvIsDrawn)) return false;
    bool isHit = false;
    for (HGrModel model : AvGetDrawnModels(view))
        isHit |= GrModelIntersectRay(model, ray.origin, ray.direction, kShapeSpread, distance);
    return isHit;
}

}  // namespace

AvAgentView* AvPick(uint32_t mask, const AvRay& ray) {
    float length = kAvViewDistance;
    MapIntersectTerrain(ray.origin, ray.direction, length);
    // Skips agents between the camera and the player's character: the player doesn't mean them.
    const AvAgentView* controlled = AvAgentLookup(AvGetControlledAgent());
    constexpr float kUsualNearest = 500;  // while the camera follows no character
    const float nearestCylinder = controlled ? 0.9f * Vec3Length(controlled->Position() - ray.origin) : kUsualNearest;

    struct Best {
        AgentId agent;
        float cost;
    } cylinder = {0, length}, shape = {0, length};
    AvForEachView([&](AvAgentView& view) {
        const std::optional<AvRank> rank = view.frame.isVisible ? view.Filter(mask) : std::nullopt;
        view.SetStateFlag(kAvIsHovered, rank && AvAgentsShown() && IsHovered(view, ray, length));
        if (!rank) return;

        auto offer = [&](Best& best, float distance, float nearest) {
            // At most `length`, so that agents that rank after the others are found if there are no others.
            const float cost = std::min((rank == kAvRanksLast ? kLastRankPenalty : 0) + distance, length);
            if (cost > nearest && cost <= best.cost) best = {view.Id(), cost};
        };
        // `distance` is first the limit, and then the distance of the hit.
        if (float distance = cylinder.cost; view.IntersectRay(ray, distance))
            offer(cylinder, distance, nearestCylinder);
        if (float distance = shape.cost; !cylinder.agent && HitsShape(view, ray, distance))
            offer(shape, distance, kNearestShape);
    });
    return AvAgentLookup(cylinder.agent ? cylinder.agent : shape.agent);
}
