// Debug models: drawn together with a model, they show what is normally invisible.
#include <algorithm>
#include <cmath>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterialSet.h"
#include "Engine/Model/ModelCollision.h"

namespace {

constexpr uint32_t kSides = 30;  // of cylinders
constexpr size_t kMostVertices = 65536;

// Collects triangles. Those that no longer fit into one geoset are left out.
template <class Vertex>
struct Shape {
    void AddFan(std::span<const Vertex> corners) {
        const size_t first = vertices.size();
        if (first + corners.size() > kMostVertices) return;
        vertices.insert(vertices.end(), corners.begin(), corners.end());
        for (size_t i = first + 2; i < vertices.size(); ++i)
            indices.insert(indices.end(), {uint16_t(first), uint16_t(i - 1), uint16_t(i)});
    }
    void AddQuad(const std::array<Vertex, 4>& corners) { AddFan(corners); }
    HGrGeoset Make(GrFvf format = kGrFvfPosition, const GrGeosetGroups& groups = {}) const {
        return indices.empty() ? nullptr
                               : GrGeosetCreate(format, uint32_t(vertices.size()), vertices.data(), indices, groups);
    }

    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
};

// Obstacles.

// How far the point lies behind the plane.
float Depth(const GrPlane& plane, const Vec3& p) { return -(plane.a * p.x + plane.b * p.y + plane.c * p.z + plane.d); }

// Returns the part of a convex polygon that lies behind the plane.
std::vector<Vec3> KeepBehind(const std::vector<Vec3>& polygon, const GrPlane& plane) {
    constexpr float kOn = 1e-8f;
    std::vector<Vec3> inside;
    for (size_t i = 0; i < polygon.size(); ++i) {
        const Vec3 &p = polygon[i], &q = polygon[(i + 1) % polygon.size()];
        const float fp = Depth(plane, p), fq = Depth(plane, q);
        if (fp >= -kOn) inside.push_back(p);
        if ((fp > kOn && fq < -kOn) || (fp < -kOn && fq > kOn)) inside.push_back(p + (q - p) * (fp / (fp - fq)));
    }
    return inside;
}

// Makes a face for each plane: a huge square, cut off by all other planes.
HGrGeoset MakeSolid(std::span<const GrPlane> planes) {
    constexpr float kHuge = 100000;
    struct Vertex {
        Vec3 position, normal;
        Vec2 texture;
    };
    Shape<Vertex> solid;
    for (const GrPlane& plane : planes) {
        const Vec3 normal = {plane.a, plane.b, plane.c}, middle = normal * -plane.d;
        if (!(std::abs(Depth(plane, middle)) < 0.01f)) return nullptr;  // the normal isn't a unit vector
        const bool isLevel = std::abs(normal.z) > 0.95f;
        const Vec3 acrossNormal = isLevel ? Vec3{1, 0, 0} : kModelUp;  // any direction that differs from the normal
        const Vec3 u = MathVec3Normalize(Vec3Cross(acrossNormal, normal));
        const Vec3 v = MathVec3Normalize(Vec3Cross(normal, u));
        std::vector<Vec3> polygon;
        for (Vec2 side : {Vec2{1, -1}, {1, 1}, {-1, 1}, {-1, -1}})
            polygon.push_back(middle + (u * (side.x * kHuge) + v * (side.y * kHuge)));
        for (const GrPlane& other : planes)
            if (&other != &plane) polygon = KeepBehind(polygon, other);
        std::vector<Vertex> corners;
        for (const Vec3& corner : polygon) corners.push_back({corner, normal, {}});
        solid.AddFan(corners);
    }
    return solid.Make(kGrFvfPosition | kGrFvfNormal | kGrFvfTexture0);
}

GrArgb ColorOfObstacle(uint32_t flags) {
    enum : uint32_t { kOnlyInState1 = 1, kOnlyInState2 = 2, kCamera = 4, kSolid = 8 };  // as in SightHullFlags
    if (flags & kOnlyInState1) return 0x6000FF00;
    if (flags & kOnlyInState2) return 0x600000FF;
    if (flags == (kCamera | kSolid)) return 0x60CF6060;
    return flags & kCamera ? 0x60FFFF00 : 0x6000FFFF;
}

// Outlines. Lines that lead onto another plane are drawn lower or narrower.

template <class Action>
void ForEachLine(std::span<const ModelOutlinePoint> points, Action action) {
    for (size_t i = 0; i + 1 < points.size(); ++i) {
        if (points[i].flags & (kModelOutlineAlone | kModelOutlineEnds)) continue;
        action(points[i].position, points[i + 1].position, points[i].link != 0);
    }
}

// Meshes.

struct MeshVertex {
    Vec3 position;
    uint32_t group;
    Vec3 normal, tangent, binormal;
};
std::vector<MeshVertex> VerticesOf(const MdlMesh& mesh) {
    std::vector<MeshVertex> vertices(mesh.vertexCount, {.normal = kModelUp});
    const size_t size = GetFvfVertexSize(mesh.format);
    auto read = [&](uint32_t field, auto MeshVertex::*member) {
        if (!(mesh.format & field)) return;
        const GrFvf fieldsBefore = mesh.format & (field - 1);  // those with lower bits
        const size_t offset = GetFvfVertexSize(fieldsBefore);
        for (size_t i = 0; i < vertices.size(); ++i)
            std::memcpy(&(vertices[i].*member), &mesh.vertices[i * size + offset], sizeof(vertices[i].*member));
    };
    read(kGrFvfPosition, &MeshVertex::position);
    read(kGrFvfBone, &MeshVertex::group);
    read(kGrFvfNormal, &MeshVertex::normal);
    read(kGrFvfTangent, &MeshVertex::tangent);
    read(kGrFvfBinormal, &MeshVertex::binormal);
    return vertices;
}

HGrGeoset MakeNormals(const MdlMesh& mesh) {
    constexpr float kLength = 4;
    struct Vertex {
        Vec3 position;
        uint32_t group;
    };
    Shape<Vertex> lines;
    for (const MeshVertex& vertex : VerticesOf(mesh)) {
        auto add = [&](const Vec3& direction) {
            const Vertex end = {vertex.position + direction * kLength, vertex.group};
            // A triangle without area looks like a line.
            lines.AddFan(std::array{Vertex{vertex.position, vertex.group}, end, end});
        };
        add(vertex.normal);
        if (mesh.format & kGrFvfTangent) add(vertex.tangent);
        if (mesh.format & kGrFvfBinormal) add(vertex.binormal);
    }
    return lines.Make(kGrFvfPosition | kGrFvfBone, mesh.groups);
}

HGrGeoset MakeBoneColors(const MdlMesh& mesh) {
    static constexpr GrArgb kColorsByBoneCount[] = {0xFFFFFFFF, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
    struct Vertex {
        Vec3 position;
        uint32_t group;
        GrArgb color;
    };
    Shape<Vertex> shape = {.indices = {mesh.levels[0].begin(), mesh.levels[0].end()}};
    for (const MeshVertex& vertex : VerticesOf(mesh)) {
        const uint32_t boneCount = mesh.groups.slotCounts[vertex.group];
        shape.vertices.push_back({vertex.position, vertex.group, kColorsByBoneCount[boneCount - 1]});
    }
    return shape.Make(kGrFvfPosition | kGrFvfBone | kGrFvfColor, mesh.groups);
}

class DebugModel {
public:
    explicit DebugModel(CIModel& model) : m_model(model) {}

    HGrModel Make(ModelDebugKind kind) {
        using enum ModelDebugKind;
        if (kind == kCollision || kind == kCollisionAndObstacles) AddCollision();
        if (kind == kObstacles || kind == kCollisionAndObstacles) AddObstacles();
        if (kind == kOutlines) AddOutlines();
        if (kind == kNormals) AddParts(MakeNormals, MdlBuiltIn::kWires);
        // No material is missing here, but kMissing is the only one that shows the colours of vertices.
        if (kind == kBones) AddParts(MakeBoneColors, MdlBuiltIn::kMissing);
        if (kind == kBounds) AddBounds(m_model.anim->bounds[0]);
        if (kind == kBodyBounds) AddBounds(m_model.anim->bounds[1]);
        // A tall pillar marks each model that has lights.
        if (kind == kLight && !m_model.geometry->lights.empty())
            Add(GrGeosetCreateCylinder({}, 5000, -5000, 100, kSides), GrMaterialCreateFromColor(0xA8FFFF00));
        if (kind == kSounds) AddSounds();
        return m_parts.empty() ? nullptr : GrModelCreate(m_parts);
    }

private:
    // Adds a part, and takes ownership of both handles.
    void Add(HGrGeometry geometry, HGrMaterial material, GrArgb color = 0xFFFFFFFF) {
        m_handles.emplace_back(geometry);
        m_handles.emplace_back(material);
        if (geometry) m_parts.push_back({geometry, material, color});
    }
    Owned<HFile> Collision() const { return Owned(ModelOpenCollision(m_model.anim->name.c_str())); }

    void AddObstacles() {
        for (const ModelSightHull& obstacle : ModelFileReadObstacles(Collision()))
            Add(MakeSolid(obstacle.planes), MdlMakeBuiltIn(MdlBuiltIn::kFlat), ColorOfObstacle(obstacle.flags));
    }

    void AddCollision() {
        for (HGrGeoset plane : MdlWalkableGeosets(*m_model.geometry))
            Add(HandleDuplicate(plane), MdlMakeBuiltIn(MdlBuiltIn::kClearBlue));
        Shape<Vec3> tall, low;
        ForEachLine(ModelFileReadExtras(Collision()).outline, [&](const Vec3& a, const Vec3& b, bool isLink) {
            auto addWall = [&](Shape<Vec3>& shape, const Vec3& up, const Vec3& down) {
                shape.AddQuad({a + up, b + up, b + down, a + down});
            };
            if (isLink)
                addWall(low, {0, 0, -25}, {0, 0, 0});
            else
                addWall(tall, {0, 0, -100}, {0, 0, 100});
        });
        Add(tall.Make(), MdlMakeBuiltIn(MdlBuiltIn::kClearRed));
        Add(low.Make(), MdlMakeBuiltIn(MdlBuiltIn::kClearGreen));
    }

    void AddOutlines() {
        const std::vector<ModelOutlinePoint> points = ModelFileReadExtras(Collision()).outline;
        Shape<Vec3> wide, narrow, spots;
        auto addBand = [](Shape<Vec3>& shape, const Vec3& a, const Vec3& b, float halfWidth) {
            const Vec3 side = MathVec3Normalize({a.y - b.y, b.x - a.x, 0}) * halfWidth;
            shape.AddQuad({a + side, b + side, b - side, a - side});
        };
        ForEachLine(points, [&](const Vec3& a, const Vec3& b, bool isLink) {
            if (isLink)
                addBand(narrow, a, b, 5);
            else
                addBand(wide, a, b, 10);
        });
        for (const ModelOutlinePoint& point : points)
            if (point.flags & kModelOutlineAlone)
                addBand(spots, point.position - Vec3{20, 0, 0}, point.position + Vec3{20, 0, 0}, 20);
        Add(wide.Make(), MdlMakeBuiltIn(MdlBuiltIn::kRed));
        Add(narrow.Make(), MdlMakeBuiltIn(MdlBuiltIn::kGreen));
        Add(spots.Make(), MdlMakeBuiltIn(MdlBuiltIn::kWhite));
    }

    // Adds the model's own parts, but with meshes from `makeMesh`.
    void AddParts(HGrGeoset (*makeMesh)(const MdlMesh&), MdlBuiltIn material) {
        if (!m_model.isBuilt) return;
        for (const MdlMesh& mesh : m_model.geometry->meshes) Add(makeMesh(mesh), MdlMakeBuiltIn(material));
        // The parts after the meshes look as usual.
        const std::vector<HGrGeometry> all = MdlPartGeometries(m_model);
        for (auto part = uint32_t(m_parts.size()); part < all.size(); ++part)
            m_parts.push_back({all[part], m_model.opaque->items[MdlPartMaterial(*m_model.geometry, part)].material});
    }

    void AddBounds(const ModelBounds& bounds) {
        // Bounds are heights, but the z axis points down. What reaches below the position is cut off.
        float bottom = -std::max(bounds.bottom, 0.0f), top = -bounds.top;
        if (bounds.top < 0) {  // the model hangs below its position
            bottom = -bounds.top;
            top = 0;
        }
        Add(GrGeosetCreateCylinder({}, bottom, top, bounds.radius, kSides), GrMaterialCreateFromColor(0x80808080));
    }

    void AddSounds() {
        constexpr float kUsualRadius = 1080;
        for (const MdlSoundKey& key : m_model.anim->soundKeys) {
            const Vec3& p = key.offset;
            const float radius = key.radius != 0 ? key.radius : kUsualRadius;
            Add(GrGeosetCreateBox(p - Vec3Splat(5), p + Vec3Splat(5)),
                GrMaterialCreateFromColor(0xA80000FF, kGrMaterialIgnoresHaze | kGrMaterialTwoSided));
            Add(GrGeosetCreateCylinder({p.x, p.y}, p.z, p.z - 50, radius, kSides),
                GrMaterialCreateFromColor(0x7F00FF00, kGrMaterialIgnoresHaze | kGrMaterialKeepsDepth));
        }
    }

    CIModel& m_model;
    std::vector<GrModelPartDesc> m_parts;
    std::vector<Owned<HandleRec*>> m_handles;
};

}  // namespace

void MdlMakeDebugModel(CIModel& model) {
    constexpr uint32_t kDebugTag = 0xD0000000;
    model.debugModel.Reset(DebugModel(model).Make(model.debugKind));
    model.isDirty = true;
    if (model.debugModel) GrModelSetTag(model.debugModel, FileNameGetId(model.anim->name.c_str()) | kDebugTag);
}

bool ModelSetDebugModel(HModel handle, ModelDebugKind kind) {
    CIModel& model = ModelGet(handle);
    model.debugKind = kind;
    MdlMakeDebugModel(model);
    return kind != ModelDebugKind::kNone && kind <= ModelDebugKind::kSounds;
}
