#include "Engine/Path/PeApi.h"

#include <cmath>

#include "Base/rtl/Log.h"
#include "Engine/Path/PathFormat.h"
#include "Engine/Path/PeMesh.h"

struct PeAdapter {
    std::optional<PeMesh> mesh;
};

namespace {

constexpr PePosition kAgentShape[] = {{0, 10}, {10, 3}, {10, -3}, {0, -10}, {-10, -3}, {-10, 3}};

// A move can have fractions. Only the position to which it leads is rounded.
struct Move {
    PePosition From(PePosition start) const {
        return {int32_t(std::lrint(start.x + x)), int32_t(std::lrint(start.y + y))};
    }
    double x, y;
};

std::optional<PePosition> Locate(const PeAdapter* adapter, const MapPoint& point) {
    if (!adapter->mesh || !IPath::IsInWorld(point.Place())) return std::nullopt;
    PePosition position = {MathRoundInt(point.x), MathRoundInt(point.y)};
    return adapter->mesh->Contains(position) ? std::optional(position) : std::nullopt;
}

PathPoint ToPoint(PePosition position) { return {{float(position.x), float(position.y)}}; }

// Returns the step that brings a point back if rounding has put it behind the edge.
PePosition PeNudge(const PeEdge& edge, PePosition point) {
    if (edge.LeftOf(point) >= 0) return {};
    int32_t dx = edge.to.x - edge.from.x, dy = edge.to.y - edge.from.y;
    bool isSteep = std::abs(dx) < std::abs(dy);
    if (isSteep) return {dy <= 0 ? 1 : -1, 0};
    return {0, dx < 0 ? -1 : 1};
}

PePosition PeIntersect(const PeEdge& edge, PePosition start, PePosition target) {
    double edgeX = edge.to.x - edge.from.x, edgeY = edge.to.y - edge.from.y;
    double moveX = target.x - start.x, moveY = target.y - start.y;
    double cross = edgeX * moveY - edgeY * moveX;
    if (cross == 0) return start;
    double onEdge = (moveX * (edge.from.y - start.y) - (edge.from.x - start.x) * moveY) / cross;
    PePosition stop = {int32_t(edge.from.x + edgeX * onEdge), int32_t(edge.from.y + edgeY * onEdge)};
    PePosition nudge = PeNudge(edge, stop);
    return {stop.x + nudge.x, stop.y + nudge.y};
}

Move PeSlide(const PeEdge& edge, PePosition start, Move move) {
    double edgeX = edge.to.x - edge.from.x, edgeY = edge.to.y - edge.from.y;
    double share = (edgeX * move.x + edgeY * move.y) / (edgeY * edgeY + edgeX * edgeX);
    Move slide = {share * edgeX, share * edgeY};
    PePosition nudge = PeNudge(edge, slide.From(start));
    return {slide.x + nudge.x, slide.y + nudge.y};
}

}  // namespace

PeAdapter* PeCreate() { return new PeAdapter; }

PeAdapter* PeImport(ByteCursor payload) {
    if (!PeMesh::IsMesh(payload)) return PeCreate();
    if (std::optional<PeMesh> mesh = PeMesh::Load(payload, kAgentShape)) return new PeAdapter{std::move(mesh)};
    LogPrintfW(kLogProblem, u"Path error (%S): %S", "Mesh", "the navigation mesh is damaged");
    return nullptr;
}

void PeDestroy(PeAdapter* adapter) { delete adapter; }
bool PeIsLoaded(const PeAdapter* adapter) { return adapter->mesh.has_value(); }

bool PeQueryAltitude(const PeAdapter* adapter, const MapPoint& point, float& altitude) {
    bool isOnMesh = Locate(adapter, point).has_value();
    altitude = isOnMesh ? -adapter->mesh->FloorHeight() : 0;
    return isOnMesh;
}

uint32_t PeFindPath(const PeAdapter* adapter, const MapPoint& start, const MapPoint& goal,
                    std::span<PathPoint> points) {
    std::optional<PePosition> from = Locate(adapter, start), to = Locate(adapter, goal);
    if (!from || !to) return 0;
    uint32_t count = 0;
    for (PePosition position : adapter->mesh->FindPath(*from, *to))
        if (count < points.size()) points[count++] = ToPoint(position);
    return count;
}

uint32_t PeTrace(const PeAdapter* adapter, const MapPoint& start, Vec2 way, PathTraceMode mode,
                 std::span<PathPoint> points) {
    if (!IPath::IsInWorld(way)) return 0;
    std::optional<PePosition> position = Locate(adapter, start);
    Move move = {way.x, way.y};
    size_t legs = mode == PathTraceMode::kStraight ? 1 : 2;  // the second leg slides along the first wall
    uint32_t count = 0;
    while (position && count < std::min(legs, points.size())) {
        PePosition target = move.From(*position);
        std::optional<PeEdge> wall = adapter->mesh->FirstCollision(*position, target);
        PePosition stop = wall ? PeIntersect(*wall, *position, target) : target;
        points[count++] = ToPoint(stop);
        if (!wall) break;
        position = Locate(adapter, ToPoint(stop));
        move = PeSlide(*wall, stop, move);
    }
    return count;
}
