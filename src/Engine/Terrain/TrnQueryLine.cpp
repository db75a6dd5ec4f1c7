// Lines: where a segment in the air hits the ground, and how a line on the map runs over it.

#include "Engine/Services/GridWalker.h"
#include "Engine/Terrain/TrnTerrain.h"
#include "Engine/Terrain/TrnTriangles.h"

namespace {

constexpr float kLongestRay = 40000;
constexpr float kSeam = 0.02f;      // triangles overlap by up to this many units, so that no line slips between them
constexpr float kSamePoint = 0.1f;  // points that are no farther apart, along x and along y, count as one

bool BeginChunks(GridWalker& walker, const TrnMap& map, Vec2 from, Vec2 to) {
    GridWalkerSetGrid(walker, map.rect, map.chunks.columns, map.chunks.rows);
    return std::isfinite(from.x + from.y + to.x + to.y) && GridWalkerBegin(walker, from, to);
}

struct Segment {
    Vec2 At(float fraction) const { return TrnFlat(start + (end - start) * fraction); }

    // The fraction at which the segment passes down through a plane. `first` and `last` are the heights of its ends
    // above the plane.
    static std::optional<float> Descent(float first, float last) {
        if (!(first >= 0 && last <= 0)) return {};
        return first > last ? first / (first - last) : 0;
    }

    std::optional<float> HitBasePlane(const TrnMap& map) const {
        const std::optional<float> hit = Descent(-start.z, -end.z);
        return hit && map.Contains(At(*hit)) ? hit : std::nullopt;
    }

    std::optional<float> Hit(const TrnTriangle& triangle) const {
        const std::optional<float> hit =
            Descent(triangle.AltitudeAt(TrnFlat(start)) - start.z, triangle.AltitudeAt(TrnFlat(end)) - end.z);
        const float margin = kSeam * kTrnCellSize;  // Contains divides it by the length of the edge: a cell or more
        return hit && triangle.Contains(At(*hit), margin) ? hit : std::nullopt;
    }

    std::optional<float> HitChunk(const TrnMap& map, TrnChunkPlace place) const {
        const auto [minZ, maxZ] = map.bounds[map.ChunkIndex(place)];
        if (std::max(start.z, end.z) < minZ || std::min(start.z, end.z) > maxZ) return {};
        // A line along the northern edge belongs to the chunk, but GridWalker leaves that edge out. So the grid gets
        // one more row in the north.
        Vec4 rect = map.SquareRect(place.FirstColumn(), place.FirstRow(), kTrnChunkCells);
        rect.w += kTrnCellSize;
        GridWalker cells;
        GridWalkerSetGrid(cells, rect, kTrnChunkCells, kTrnChunkCells + 1);
        for (bool isOn = GridWalkerBegin(cells, TrnFlat(start), TrnFlat(end)); isOn; isOn = GridWalkerNext(cells)) {
            if (cells.row == 0) continue;
            for (const TrnTriangle& triangle :
                 TrnCellTriangles(map, place.FirstColumn() + cells.column, place.FirstRow() + cells.row - 1))
                if (const std::optional<float> hit = Hit(triangle)) return hit;
        }
        return {};
    }

    Vec3 start, end;
};

// Collects where a line on the map enters and leaves the triangles that are drawn.
class Tracer {
public:
    Tracer(Vec2 from, Vec2 to) : m_from(from), m_way(to - from) {}

    void Trace(const TrnMap& map, const TrnChunk& chunk, std::vector<Vec3>& points) const {
        // The memory is reused, because the camera calls this in every frame.
        static std::vector<std::pair<double, Vec3>> s_crossings;
        s_crossings.clear();
        auto enterBox = [&](uint32_t, const Vec4& rect) {
            return !Clip({{rect.x, rect.w}, {rect.z, rect.w}, {rect.z, rect.y}, {rect.x, rect.y}}).IsEmpty();
        };
        TrnWalkDrawn(map, chunk, enterBox, [&](const TrnTriangle& triangle, bool isSplit) {
            const Range inside = Clip({triangle.Start(0), triangle.Start(1), triangle.Start(2)});
            if (inside.IsEmpty()) return false;
            if (isSplit) return true;
            for (double fraction : {inside.first, inside.last}) {
                const Vec2 at = {float(m_from.x + m_way.x * fraction), float(m_from.y + m_way.y * fraction)};
                s_crossings.push_back({fraction, {at.x, at.y, triangle.AltitudeAt(at)}});
            }
            return true;
        });
        std::ranges::sort(s_crossings, {}, &std::pair<double, Vec3>::first);
        for (const auto& [fraction, point] : s_crossings) {
            const Vec3 step = point - points.back();
            if (std::max(std::abs(step.x), std::abs(step.y)) > kSamePoint)
                points.push_back(point);
            else if (points.size() > 1)  // the line's start stays as it is
                points.back() = point;
        }
    }

private:
    struct Range {
        bool IsEmpty() const { return first > last; }
        double first = 0, last = 1;
    };

    // Returns which part of the line lies within or on a convex, clockwise outline.
    Range Clip(std::initializer_list<Vec2> outline) const {
        Range range;
        Vec2 start = *std::rbegin(outline);
        for (Vec2 end : outline) {
            const double edgeX = end.x - start.x, edgeY = end.y - start.y;
            const double outside = edgeX * (double(m_from.y) - start.y) - edgeY * (double(m_from.x) - start.x);
            const double leaving = edgeX * m_way.y - edgeY * m_way.x;
            if (leaving > 0) range.last = std::min(range.last, -outside / leaving);
            if (leaving < 0) range.first = std::max(range.first, -outside / leaving);
            if (leaving == 0 && outside > 0) return {1, 0};  // empty
            start = end;
        }
        return range;
    }

    Vec2 m_from, m_way;
};

}  // namespace

bool TrnIntersectSegmentFraction(const TrnTerrain& terrain, const Vec3& start, const Vec3& end, float& fraction) {
    GridWalker chunks;
    if (!BeginChunks(chunks, terrain.map, TrnFlat(start), TrnFlat(end))) return false;
    const Segment segment = {start, end};
    std::optional<float> hit;
    do hit = segment.HitChunk(terrain.map, {chunks.column, chunks.row});
    while (!hit && GridWalkerNext(chunks));
    const std::optional<float> base = terrain.hasBasePlane ? segment.HitBasePlane(terrain.map) : std::nullopt;
    if (base && (!hit || *base < *hit)) hit = base;
    fraction = hit.value_or(0);
    return hit.has_value();
}

bool TrnIntersectSegment(const TrnTerrain& terrain, const Vec3& start, const Vec3& unitDirection, float& length) {
    const float reach = std::min(length, kLongestRay);
    float fraction;
    if (!TrnIntersectSegmentFraction(terrain, start, start + unitDirection * reach, fraction)) return false;
    length = reach * fraction;
    return true;
}

bool TrnQueryLine(TrnTerrain& terrain, Vec2 from, Vec2 to, std::vector<Vec3>& points) {
    GridWalker chunks;
    const bool isOnTerrain = BeginChunks(chunks, terrain.map, from, to);
    if (isOnTerrain) {
        static std::vector<Vec3> s_line;
        s_line.assign({{chunks.point.x, chunks.point.y, 0}});
        TrnQueryAltitudeLod(terrain, {chunks.point, 0}, s_line[0].z);
        const Tracer tracer(from, to);
        do {
            if (const TrnChunk* chunk = TrnUpdateFlushChunk(terrain, {chunks.column, chunks.row}))
                tracer.Trace(terrain.map, *chunk, s_line);
            // Trace drops points that are too close to the line's start. Even such a short line gets two points.
            if (s_line.size() == 1 && chunks.remaining <= 2 * kSamePoint) s_line.push_back({to.x, to.y, s_line[0].z});
        } while (GridWalkerNext(chunks));
        points.insert(points.end(), s_line.begin(), s_line.end());
    }
    // Callers get at least two points. These replace even a single point that was there before.
    if (points.size() < 2) points = {{from.x, from.y, 0}, {to.x, to.y, 0}};
    return isOnTerrain;
}
