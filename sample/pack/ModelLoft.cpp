#include "sample/pack/ModelLoft.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Net = std::vector<ModelShape::NetVertex>;  // the vertices, ring after ring

Vec3 Unit(const Vec3& v) { return Vec3DivScalar(v, std::max(Vec3Length(v), 1e-9f)); }

Vec3 AxisAt(const ModelLoft& loft, size_t ring) {
    if (loft.axis == ModelLoft::Axis::kUp) return {0, 0, 1};
    if (loft.axis == ModelLoft::Axis::kForward) return {0, -1, 0};  // backwards: a ring's front is then at the top
    // Backwards along the loft, for the same reason.
    const size_t before = ring == 0 ? 0 : ring - 1, after = std::min(ring + 1, loft.rings.size() - 1);
    return Unit(loft.rings[before].center - loft.rings[after].center);
}

// Returns each ring's position along the loft, from 0 to 1.
std::vector<float> PlacesAlong(const ModelLoft& loft) {
    std::vector<float> places = {0};
    for (size_t i = 1; i < loft.rings.size(); ++i) {
        const Vec3 way = loft.rings[i].center - loft.rings[i - 1].center;
        places.push_back(places.back() + std::abs(Vec3Dot(way, AxisAt(loft, i))));
    }
    const float length = std::max(places.back(), 1e-6f);
    for (float& place : places) place /= length;
    return places;
}

// Returns the bones that move a corner of a ring. A ring names the bones on the right. Corners on the left move with
// their twins, and corners in the middle of the body with bones of both sides.
std::vector<uint32_t> BonesAt(float side, std::vector<uint32_t> bones, const std::vector<uint32_t>& twinBones) {
    const bool isInMiddle = std::abs(side) < 0.01f;
    bool takesTwin = !isInMiddle && side < 0;
    for (uint32_t& bone : bones) {
        if (twinBones[bone] == bone) continue;
        if (takesTwin) bone = twinBones[bone];
        if (isInMiddle) takesTwin = !takesTwin;  // every other bone
    }
    return bones;
}

Net MakeNet(const ModelLoft& loft, const std::vector<ModelLoft::Swell>& swells,
            const std::vector<uint32_t>& twinBones) {
    const std::vector<float> along = PlacesAlong(loft);
    // In a loft that leads backwards, the rings are flipped. Otherwise they would be upside down.
    const bool runsBack = loft.axis == ModelLoft::Axis::kBent && AxisAt(loft, 0).y > 0;
    Net net;
    Vec3 axis = AxisAt(loft, 0);
    for (size_t i = 0; i < loft.rings.size(); ++i) {
        const ModelLoft::Ring& ring = loft.rings[i];
        // A loft can turn back inside itself, to form a lining. The lining's rings face the same way as those outside.
        const Vec3 next = AxisAt(loft, i);
        axis = Vec3Dot(next, axis) < 0 ? -next : next;
        const Vec3 aside = std::abs(axis.x) < 0.999f ? Vec3{1, 0, 0} : Vec3{0, 0, -1};  // never along the axis
        const Vec3 front = Unit(Vec3Cross(axis, aside));
        const Vec3 right = Vec3Cross(front, axis);
        for (uint32_t corner = 0; corner < loft.sides; ++corner) {
            const float turn = float(corner) / float(loft.sides);
            const float x = std::sin(turn * 2 * std::numbers::pi_v<float>),
                        y = std::cos(turn * 2 * std::numbers::pi_v<float>);
            Vec3 position = ring.center + right * (x * ring.width);
            const float reach = y > 0 ? ring.front : ring.back;
            position += front * ((runsBack ? -y : y) * reach);
            position += axis * (y * ring.frontRise + float(corner % 2) * ring.jag);
            for (const ModelLoft::Swell& swell : swells) {
                if (!std::ranges::count(ring.bones, swell.bone)) continue;
                const Vec3 way = Vec3{std::abs(position.x), position.y, position.z} - swell.center;
                const float share = std::exp(-Vec3LengthSquared(way) / (swell.radius * swell.radius));
                constexpr float kMiddle = 0.01f;  // corners this close to the body's middle stay there
                const float side = std::abs(position.x) < kMiddle ? 0 : std::copysign(1.0f, position.x);
                position += Vec3{swell.push.x * side, swell.push.y, swell.push.z} * share;
            }
            const float across = loft.textureSpansWidth ? (x + 1) / 2 : 2 * std::min(turn, 1 - turn);
            Vec2 texture = {across, along[i]};
            if (loft.hasTurnedTexture) std::swap(texture.x, texture.y);
            net.push_back({.position = position,
                           .texture = {std::lerp(loft.picturePart.x, loft.picturePart.z, texture.x),
                                       std::lerp(loft.picturePart.y, loft.picturePart.w, texture.y)},
                           .bones = loft.isPair ? ring.bones : BonesAt(x, ring.bones, twinBones)});
        }
    }
    return net;
}

// Returns the triangles, and sets the normals at the corners. Two equal rings make a sharp edge.
std::vector<uint32_t> MakeTriangles(const ModelLoft& loft, Net& net) {
    std::vector<uint32_t> indices;
    float outwards = 0;  // how much the triangles face outwards in all; negative: they face inwards
    auto add = [&](uint32_t a, uint32_t b, uint32_t c, const Vec3& inside) {
        const Vec3 normal = Vec3Cross(net[b].position - net[a].position, net[c].position - net[a].position);
        if (Vec3LengthSquared(normal) < 1e-8f) return;
        outwards += Vec3Dot(normal, net[a].position - inside);
        for (uint32_t corner : {a, b, c}) {
            net[corner].normal += normal;
            indices.push_back(corner);
        }
    };
    for (uint32_t first = 0; first + loft.sides < net.size(); first += loft.sides)
        for (uint32_t corner = 0; corner < loft.sides; ++corner) {
            const uint32_t a = first + corner, b = first + (corner + 1) % loft.sides, c = b + loft.sides,
                           d = a + loft.sides;
            const Vec3& inside = loft.rings[first / loft.sides].center;
            // The squares on the left are cut as mirror images of those on the right.
            const bool isRight = corner < loft.sides / 2;
            if (isRight) {
                add(a, b, c, inside);
                add(a, c, d, inside);
            } else {
                add(a, b, d, inside);
                add(b, c, d, inside);
            }
        }
    const bool isInsideOut = outwards < 0;
    for (size_t i = 0; i < loft.rings.size(); ++i) {
        const std::span corners = std::span(net).subspan(i * loft.sides, loft.sides);
        Vec3 sum = {};
        for (const ModelShape::NetVertex& corner : corners) sum += corner.normal;
        const bool sharesNormal = loft.rings[i].width <= 0;  // such as at a tip
        for (ModelShape::NetVertex& corner : corners)
            corner.normal = Unit(sharesNormal ? sum : corner.normal) * (isInsideOut ? -1 : 1);
    }
    if (isInsideOut) std::ranges::reverse(indices);
    return indices;
}

}  // namespace

void ModelAddLoft(ModelShape& shape, const ModelLoft& loft, const std::vector<ModelLoft::Swell>& swells,
                  const std::vector<uint32_t>& twinBones) {
    Net net = MakeNet(loft, swells, twinBones);
    std::vector<uint32_t> indices = MakeTriangles(loft, net);
    shape.AddNet(net, indices);
    if (!loft.isPair) return;
    for (ModelShape::NetVertex& corner : net) {
        corner.position.x = -corner.position.x;
        corner.normal.x = -corner.normal.x;
        for (uint32_t& bone : corner.bones) bone = twinBones[bone];
    }
    std::ranges::reverse(indices);
    shape.AddNet(net, indices);
}
