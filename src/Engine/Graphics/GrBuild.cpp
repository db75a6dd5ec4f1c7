#include "Engine/Graphics/GrBuild.h"

#include <cmath>
#include <numbers>
#include <vector>

#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr GrFvf kFormat = kGrFvfPosition | kGrFvfNormal | kGrFvfTexture0;
struct Vertex {
    Vec3 position;
    Vec3 normal;
    Vec2 texture;
};
constexpr Vec3 kAlongZ = {0, 0, 1}, kAgainstZ = {0, 0, -1};

struct Mesh {
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;

    void AddTriangle(uint32_t a, uint32_t b, uint32_t c) {
        indices.insert(indices.end(), {uint16_t(a), uint16_t(b), uint16_t(c)});
    }
    HGrGeoset MakeGeoset() const {
        return GrGeosetCreate(kFormat, uint32_t(vertices.size()), vertices.data(), indices);
    }
};

HGrModel MakeModel(HGrGeoset geoset, HGrMaterial material) {
    const GrModelPartDesc part = {geoset, material};
    HGrModel model = GrModelCreate({&part, 1});
    HandleClose(geoset);
    return model;
}

// Returns the corners of a regular polygon that approximates the unit circle.
std::vector<Vec2> MakeCircle(uint32_t segments) {
    EdCheck(segments >= 3);
    std::vector<Vec2> circle;
    const float step = 2 * std::numbers::pi_v<float> / float(segments);
    float angle = 0;
    for (uint32_t i = 0; i < segments; ++i, angle += step) circle.push_back({std::cos(angle), std::sin(angle)});
    return circle;
}

}  // namespace

// The texture is cut into three strips: the middle half of its height goes around the box's sides, the quarter above
// covers the end with the lower z, and the quarter below the other end.
HGrGeoset GrGeosetCreateBox(const Vec3& low, const Vec3& high) {
    EdCheck(high.x >= low.x && high.y >= low.y && high.z >= low.z);
    const Vec2 corners[] = {{low.x, low.y}, {high.x, low.y}, {high.x, high.y}, {low.x, high.y}};
    const Vec2 middle = (corners[0] + corners[2]) * 0.5f;
    Mesh mesh;
    auto addCap = [&](float z, const Vec3& normal, float middleV, float v) {
        mesh.vertices.push_back({{middle.x, middle.y, z}, normal, {0, middleV}});
        for (uint32_t i = 0; i < 4; ++i)
            mesh.vertices.push_back({{corners[i].x, corners[i].y, z}, normal, {0.25f * float(i), v}});
    };
    addCap(low.z, kAgainstZ, 0, 0.25f);
    addCap(high.z, kAlongZ, 1, 0.75f);
    // Each cap is a fan of four triangles around its middle, which is vertex 0 or 5.
    mesh.indices = {0, 2, 1, 0, 3, 2, 0, 4, 3, 0, 1, 4, 5, 6, 7, 5, 7, 8, 5, 8, 9, 5, 9, 6};

    const Vec3 normals[] = {{0, -1, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}};
    for (uint32_t side = 0; side < 4; ++side) {
        uint32_t first = uint32_t(mesh.vertices.size());
        for (bool isHighZ : {false, true})
            for (uint32_t i = side; i <= side + 1; ++i)
                mesh.vertices.push_back({{corners[i % 4].x, corners[i % 4].y, isHighZ ? high.z : low.z},
                                         normals[side],
                                         {0.25f * float(i), isHighZ ? 0.75f : 0.25f}});
        mesh.AddTriangle(first, first + 1, first + 2);
        mesh.AddTriangle(first + 2, first + 1, first + 3);
    }
    return mesh.MakeGeoset();
}

HGrGeoset GrGeosetCreateQuad(const GrRect& rect, GrMapping mapping, float z) {
    bool isWhole = mapping == GrMapping::kWhole;
    Mesh mesh;
    for (bool isRight : {false, true})
        for (bool isBottom : {false, true}) {
            const Vec2 whole = {isRight ? 1.0f : 0.0f, isBottom ? 0.0f : 1.0f};
            const Vec2 aroundMiddle = {isRight ? 1.0f : -1.0f, isBottom ? 1.0f : -1.0f};
            mesh.vertices.push_back({{isRight ? rect.right : rect.left, isBottom ? rect.bottom : rect.top, z},
                                     kAgainstZ,
                                     isWhole ? whole : aroundMiddle});
        }
    mesh.indices = {0, 1, 2, 2, 1, 3};
    return mesh.MakeGeoset();
}

// The texture lies around the cylinder like a map around a globe.
HGrGeoset GrGeosetCreateCylinder(Vec2 axis, float bottom, float top, float radius, uint32_t segments) {
    std::vector<Vec2> rim = MakeCircle(segments);
    rim.push_back(rim[0]);  // the first corner again, for the texture's other edge
    const float latitude = std::atan2(std::abs(top - bottom) * 0.5f, radius);  // the angle of the top rim on the globe
    const float rimV = latitude * std::numbers::inv_pi_v<float>;               // counted from the equator
    const float topV = 0.5f + rimV, bottomV = 0.5f - rimV;
    auto at = [&](Vec2 direction, float z) {
        return Vec3{axis.x + radius * direction.x, axis.y + radius * direction.y, z};
    };
    Mesh mesh;
    auto addCap = [&](float z, const Vec3& normal, float middleV, float v) {
        mesh.vertices.push_back({{axis.x, axis.y, z}, normal, {0.5f, middleV}});
        for (uint32_t i = 0; i <= segments; ++i)
            mesh.vertices.push_back({at(rim[i], z), normal, {float(i) / float(segments), v}});
    };
    // These normals stay the same if `top` has the lower z, as it does where z points down.
    addCap(top, kAlongZ, 1, topV);
    addCap(bottom, kAgainstZ, 0, bottomV);
    for (uint32_t i = 0; i <= segments; ++i) {
        const Vec3 normal = {rim[i].x, rim[i].y, 0};
        const float u = float(i) / float(segments);
        mesh.vertices.push_back({at(rim[i], top), normal, {u, topV}});
        mesh.vertices.push_back({at(rim[i], bottom), normal, {u, bottomV}});
    }

    // The first vertices of the bottom cap and of the sides. A cap has a middle and `segments + 1` vertices on its rim.
    const uint32_t bottomCap = segments + 2, sides = 2 * bottomCap;
    for (uint32_t i = 0; i < segments; ++i) mesh.AddTriangle(0, i + 1, i + 2);
    for (uint32_t i = 0; i < segments; ++i) mesh.AddTriangle(bottomCap, bottomCap + i + 2, bottomCap + i + 1);
    for (uint32_t i = sides; i < sides + 2 * segments; i += 2) {
        mesh.AddTriangle(i, i + 1, i + 2);
        mesh.AddTriangle(i + 2, i + 1, i + 3);
    }
    return mesh.MakeGeoset();
}

HGrModel GrModelCreateQuad(const GrRect& rect, GrMapping mapping, float z, HGrMaterial material) {
    return MakeModel(GrGeosetCreateQuad(rect, mapping, z), material);
}
HGrModel GrModelCreateCylinder(Vec2 axis, float bottom, float top, float radius, uint32_t segments,
                               HGrMaterial material) {
    return MakeModel(GrGeosetCreateCylinder(axis, bottom, top, radius, segments), material);
}

HGrModel GrModelCreateDisc(const Vec3& center, uint32_t segments, float radius, GrMapping mapping,
                           HGrMaterial material) {
    bool isWhole = mapping == GrMapping::kWhole;
    Mesh mesh;
    mesh.vertices.push_back({center, kAgainstZ, isWhole ? Vec2{0.5f, 0.5f} : Vec2{}});
    for (Vec2 direction : MakeCircle(segments)) {
        const Vec2 whole = {(direction.x + 1) * 0.5f, 0.5f - direction.y * 0.5f};
        mesh.vertices.push_back({{center.x + radius * direction.x, center.y + radius * direction.y, center.z},
                                 kAgainstZ,
                                 isWhole ? whole : direction});
    }
    for (uint32_t i = 0; i < segments; ++i) mesh.AddTriangle(0, (i + 1) % segments + 1, i + 1);
    return MakeModel(mesh.MakeGeoset(), material);
}
