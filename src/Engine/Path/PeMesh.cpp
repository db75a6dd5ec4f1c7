#include "Engine/Path/PeMesh.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/MsChunk.h"

namespace {

constexpr uint32_t kMark = ByteCursorTag("QmNv");
constexpr size_t kMostCorners = 512;  // a search looks from each corner to every other

PePosition Moved(PePosition position, PePosition by) { return {position.x + by.x, position.y + by.y}; }
double Distance(PePosition a, PePosition b) { return std::hypot(a.x - b.x, a.y - b.y); }
int32_t Sign(int64_t x) { return x > 0 ? 1 : x < 0 ? -1 : 0; }

bool IsOnMap(PePosition position) {
    return std::abs(float(position.x)) <= kMapMaxCoordinate && std::abs(float(position.y)) <= kMapMaxCoordinate;
}

}  // namespace

bool PeMesh::IsMesh(ByteCursor data) { return MsReader(data).U32() == kMark; }

void PeMesh::Write(float floorHeight, std::span<const PeLoop> loops, Array<uint8_t>& bytes) {
    MsWriter out(bytes);
    out.U32(kMark).F32(floorHeight).U32(loops.size());
    for (const PeLoop& loop : loops) out.U32(loop.size()).PutEach(loop);
}

std::optional<PeMesh> PeMesh::Load(ByteCursor data, std::span<const PePosition> agentShape) {
    MsReader in(data);
    PeMesh mesh;
    in.Require(in.U32() == kMark);
    mesh.m_floorHeight = in.F32();
    for (uint32_t loops = in.U32(); loops > 0 && in.Ok(); --loops) {
        PeLoop loop = in.Many<PePosition>(in.U32());
        if (in.Require(loop.size() >= 3 && mesh.m_rim.size() + loop.size() <= kMostCorners &&
                       std::ranges::all_of(loop, IsOnMap)))
            mesh.AddWalls(loop, agentShape);
    }
    return in.Ok() ? std::optional(std::move(mesh)) : std::nullopt;
}

// Moves the walls inwards by the agent's shape (their Minkowski sum), so that only the agent's centre has to be tested.
// Each edge moves by the corner of the shape that reaches farthest onto the floor. In the floor's inner corners, the
// moved edges cross. Around corners that jut into the floor, the shape's own edges join them.
void PeMesh::AddWalls(const PeLoop& loop, std::span<const PePosition> agentShape) {
    auto edgeFrom = [&](size_t i) { return PeEdge{loop[i % loop.size()], loop[(i + 1) % loop.size()]}; };
    auto farthest = [&](PeEdge edge) {
        auto reach = [&](PePosition corner) { return edge.LeftOf(Moved(edge.from, corner)); };
        return size_t(std::ranges::max_element(agentShape, {}, reach) - agentShape.begin());
    };
    for (size_t i = 0; i < loop.size(); ++i) {
        PeEdge edge = edgeFrom(i), next = edgeFrom(i + 1);
        size_t corner = farthest(edge);
        m_rim.push_back(edge);
        m_walls.push_back(edge);
        m_walls.push_back({Moved(edge.from, agentShape[corner]), Moved(edge.to, agentShape[corner])});
        if (edge.LeftOf(next.to) > 0) continue;  // an inner corner of the floor
        for (size_t last = farthest(next);; corner = (corner + 1) % agentShape.size()) {
            PePosition at = Moved(edge.to, agentShape[corner]);
            m_corners.push_back(Moved(at, {Sign(agentShape[corner].x), Sign(agentShape[corner].y)}));
            if (corner == last) break;
            m_walls.push_back({at, Moved(edge.to, agentShape[(corner + 1) % agentShape.size()])});
        }
    }
}

bool PeMesh::Contains(PePosition position) const {
    int turns = 0;  // how often the rim runs round the position
    for (const PeEdge& edge : m_rim) {
        int64_t side = edge.LeftOf(position);
        bool passesUpwards = edge.from.y <= position.y && position.y < edge.to.y;
        bool passesDownwards = edge.to.y <= position.y && position.y < edge.from.y;
        if (passesUpwards && side > 0) ++turns;
        if (passesDownwards && side < 0) --turns;
    }
    return turns > 0;
}

// Walls only stop moves from their left side, so an agent who is too near the rim can still step away from it.
std::optional<PeEdge> PeMesh::FirstCollision(PePosition from, PePosition to) const {
    std::optional<PeEdge> first;
    double earliest = 1;
    PeEdge move = {from, to};
    for (const PeEdge& wall : m_walls) {
        int64_t before = wall.LeftOf(from), after = wall.LeftOf(to);
        bool isWallBesideMove = Sign(move.LeftOf(wall.from)) * Sign(move.LeftOf(wall.to)) > 0;
        if (before < 0 || after >= 0 || isWallBesideMove) continue;
        double t = double(before) / double(before - after);
        if (t < earliest) {
            earliest = t;
            first = wall;
        }
    }
    return first;
}

// An A* search over the corners. Two corners are neighbours if they can see each other.
std::vector<PePosition> PeMesh::FindPath(PePosition from, PePosition to) const {
    struct Stop {
        PePosition position;
        double cost = INFINITY;
        const Stop* before = nullptr;
        bool isClosed = false;
    };
    std::vector<Stop> stops = {{to}, {from, 0}};  // the goal is always the first
    for (PePosition corner : m_corners) stops.push_back({corner});
    auto estimate = [&](const Stop& stop) {
        return stop.isClosed ? INFINITY : stop.cost + Distance(stop.position, to);
    };

    for (;;) {
        Stop& here = *std::ranges::min_element(stops, {}, estimate);
        if (estimate(here) == INFINITY) return {};
        if (&here == &stops.front()) break;
        here.isClosed = true;
        for (Stop& next : stops) {
            double cost = here.cost + Distance(here.position, next.position);
            if (!next.isClosed && cost < next.cost && !FirstCollision(here.position, next.position))
                next = {next.position, cost, &here};
        }
    }
    std::vector<PePosition> path;
    for (const Stop* stop = &stops.front(); stop; stop = stop->before) path.push_back(stop->position);
    std::ranges::reverse(path);
    return path;
}
