// Props.h: altitudes and hit tests.
#include "Engine/Graphics/GrModel.h"
#include "Engine/Map/Props/PropsLayer.h"
#include "Engine/Model/ModelCollision.h"

std::optional<float> PropsQueryAltitude(const PropsLayer& layer, uint32_t prop, uint32_t part, const Vec3& point,
                                        float radius) {
    HModel model = PropsGetModel(layer, prop);
    const uint32_t plane = part + 1;  // models count their planes from 1
    return model ? ModelQueryAltitude(model, point, plane, radius) : std::nullopt;
}

bool PropsIntersectCylinder(const PropsLayer& layer, uint32_t number, const Vec3& origin, const Vec3& direction,
                            float& distance) {
    EdCheck(number < layer.props.size());
    if (distance < 0.1f) return false;  // too short to hit anything
    const PropPlacement& at = layer.props[number].placement;
    const ModelBounds& bounds = layer.props[number].file->bounds;
    const Vec3 way = direction * distance;
    const Vec2 flat = {way.x, way.y};
    float enters, leaves;
    if (!MathIntersectLineCircle2d({{at.position.x, at.position.y}, bounds.radius * at.scale}, {origin.x, origin.y},
                                   flat, enters, leaves))
        return false;

    float entersZ = origin.z + way.z * enters, leavesZ = origin.z + way.z * leaves;
    float top = at.position.z - at.scale * bounds.top, bottom = at.position.z - at.scale * bounds.bottom;
    if (std::max(entersZ, leavesZ) <= top || std::min(entersZ, leavesZ) >= bottom) return false;
    distance = MathFastSqrt(Vec2Dot(flat, flat) * enters * enters);  // measured along the ground
    return true;
}

bool PropsIntersectModel(const PropsLayer& layer, uint32_t number, const Vec3& origin, const Vec3& direction,
                         float& distance) {
    EdCheck(number < layer.props.size());
    bool isHit = false;
    for (HGrModel model : layer.DrawnOf(layer.props[number]))
        isHit |= GrModelIntersectRay(model, origin, direction, 0, distance);
    return isHit;
}

std::optional<PropsHit> PropsIntersectSegment(const PropsLayer& layer, const Vec3& origin, const Vec3& direction,
                                              float& distance) {
    std::optional<PropsHit> nearest;
    for (const Prop* prop : layer.visible[size_t(PropsPass::kMain)]) {
        if (!prop->model) continue;
        const uint32_t plane = ModelIntersectRay(prop->model, origin, direction, 0, distance);  // 0: none is hit
        if (plane) nearest = {uint32_t(prop - layer.props.data()), plane - 1};
    }
    return nearest;
}
