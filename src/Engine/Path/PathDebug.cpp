// The developers' view of the ground's walls and the obstacles.
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Path/PathData.h"

using namespace IPath;

namespace {

constexpr float kReach = 100;             // how far the shapes reach above the ground, and walls also below it
constexpr size_t kEnoughIndices = 60000;  // for one geoset: its 40,000 vertices still fit 16-bit indices
constexpr uint32_t kObstacleSides = 16;

using Wall = std::pair<Vec2, Vec2>;

std::vector<Wall> PathDebugWalls(const PathPlane& plane) {
    std::vector<Wall> walls;
    for (const PathTrapezoid& trapezoid : plane.trapezoids) {
        for (Side side : {kLeft, kRight}) {
            Wall wall = {trapezoid.Top().Corner(side), trapezoid.Bottom().Corner(side)};
            if (!trapezoid.portals[side] && wall.first != wall.second) walls.push_back(wall);
        }
        for (TopOrBottom end : {kTop, kBottom}) {
            const PathEdge& edge = trapezoid.edges[end];
            auto addWall = [&](float left, float right) {
                if (left < right) walls.push_back({{left, edge.y}, {right, edge.y}});
            };
            float wallStart = edge.left;
            for (const PathTrapezoid* neighbor : edge.neighborsBeyond) {
                if (!neighbor) continue;
                Stretch shared = edge.SharedWith(neighbor->edges[Opposite(end)]);
                addWall(wallStart, shared.left);
                wallStart = shared.right;
            }
            addWall(wallStart, edge.right);
        }
    }
    return walls;
}

std::vector<Owned<HGrGeoset>> MakeGeosets(const PathLayer& layer, PathAltitudeAt altitudeAt) {
    std::vector<Owned<HGrGeoset>> geosets;
    std::vector<Vec3> vertices;
    std::vector<uint16_t> indices;
    auto close = [&] {
        geosets.emplace_back(GrGeosetCreate(kGrFvfPosition, uint32_t(vertices.size()), vertices.data(), indices));
        vertices.clear();
        indices.clear();
    };
    for (auto [a, b] : PathDebugWalls(layer.planes[0])) {
        float atA = altitudeAt(a), atB = altitudeAt(b);
        for (size_t corner : {0, 1, 2, 0, 2, 3}) indices.push_back(uint16_t(vertices.size() + corner));
        vertices.insert(
            vertices.end(),
            {{a.x, a.y, atA + kReach}, {a.x, a.y, atA - kReach}, {b.x, b.y, atB - kReach}, {b.x, b.y, atB + kReach}});
        if (indices.size() > kEnoughIndices) close();
    }
    if (!indices.empty()) close();
    for (auto [center, radius] : layer.obstacles.circles) {
        float ground = altitudeAt(center);
        geosets.emplace_back(GrGeosetCreateCylinder(center, ground - kReach, ground, radius, kObstacleSides));
    }
    return geosets;
}

}  // namespace

void PathSetDebugView(PathLayer* layer, bool isOn, GrArgb color, PathAltitudeAt altitudeAt) {
    if (!isOn) return layer->debugModel.Reset();
    if (layer->planes.empty()) return;
    Owned material(GrMaterialCreateFromColor(color, kGrMaterialTwoSided));
    if (layer->debugModel) return GrModelSetMaterial(layer->debugModel, material);

    std::vector<Owned<HGrGeoset>> geosets = MakeGeosets(*layer, altitudeAt);
    std::vector<GrModelPartDesc> parts;
    for (HGrGeoset geoset : geosets) parts.push_back({geoset, material});
    if (parts.empty()) return;
    layer->debugModel.Reset(GrModelCreate(parts));
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(layer->debugModel, 0);
    GrTransPop(kGrStackWorld);
}

void PathAddDebugModel(const PathLayer* layer, std::vector<HGrModel>& drawn) {
    if (layer->debugModel) drawn.push_back(layer->debugModel);
}
