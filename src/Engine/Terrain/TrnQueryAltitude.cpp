// Altitudes and normals of the ground.

#include "Engine/Terrain/TrnTerrain.h"
#include "Engine/Terrain/TrnTriangles.h"

namespace {

constexpr Vec3 kUp = {0, 0, -1};

bool IsInside(Vec2 point, const Circle& disc) {
    const Vec2 way = point - disc.center;
    return Vec2Dot(way, way) < disc.radius * disc.radius;
}

Circle WithLeastRadius(const Circle& disc) {
    EdCheck(disc.radius >= 0);
    return {disc.center, std::max(disc.radius, 1.0f)};
}

// The triangle of the grid under a point. Outside the terrain, a triangle of the nearest cell.
struct Facet {
    Facet(const TrnMap& map, Vec2 point) {
        auto limit = [](float distance, uint32_t cells) {
            return uint32_t(std::min(std::max(0.0f, distance / kTrnCellSize), float(cells - 1)));
        };
        const Vec2 offset = map.OffsetFromNorthWest(point);
        const uint32_t column = limit(offset.x, map.size.columns), row = limit(offset.y, map.size.rows);
        const Vec2 inside = {offset.x - float(column) * kTrnCellSize, offset.y - float(row) * kTrnCellSize};
        // The second triangle is the first one rotated by 180°, so one formula is enough for both. Factors choose
        // between them, because a branch would often be mispredicted.
        const uint32_t isSecond = inside.x + inside.y > kTrnCellSize, isFirst = 1 - isSecond;
        const float turn = float(isFirst) - float(isSecond), start = kTrnCellSize * float(isSecond);
        const Vec2 way = {start + turn * inside.x, start + turn * inside.y};
        const float corner = map.heights.At(column + isSecond, row + isSecond);
        const Vec2 rise = Vec2{map.heights.At(column + isFirst, row + isSecond) - corner,
                               map.heights.At(column + isSecond, row + isFirst) - corner} *
                          (1 / kTrnCellSize);
        altitude = corner + Vec2Dot(rise, way);
        slope = {turn * rise.x, -turn * rise.y};  // `way` runs south, but y north
        const float toDiagonal = (kTrnCellSize - way.x - way.y) * 0.7071f;
        room = std::min({toDiagonal, way.x, way.y});
    }

    float altitude;
    Vec2 slope;
    float room;  // distance from the point to the triangle's nearest edge; negative outside the triangle
};

// Finds the highest ground under a disc, triangle by triangle.
struct Summit {
    bool Add(const TrnTriangle& triangle) {  // returns false if the disc misses the triangle
        const float onEdges = TrnEdgesSummit(triangle, disc);
        const bool isCut = onEdges < INFINITY;
        if (!isCut && !triangle.Contains(disc.center)) return false;
        altitude = std::min(altitude, onEdges);
        const Vec2 slope = triangle.Slope();
        const Vec2 peak = disc.center - MathVec2Normalize(slope) * disc.radius;  // the uphill end of the disc
        if (!isCut || triangle.Contains(peak))
            altitude = std::min(altitude, triangle.AltitudeAt(disc.center) - disc.radius * Vec2Length(slope));
        if (wantsNormal) normals += TrnUpwardNormal(slope);
        return true;
    }

    void AddCells(const TrnMap& map, const GridRect& cells) {
        cells.ForEach([&](uint32_t column, uint32_t row) {
            // If the disc lies entirely on one side of the diagonal, the triangle on the other side is left out.
            const Vec2 way = disc.center - map.Place(column + 1, row);
            // Both are distances times the square root of 2, which is rounded up for `reach`.
            const float beyond = way.x - way.y, reach = 1.42f * disc.radius;
            const auto [first, second] = TrnCellTriangles(map, column, row);
            if (beyond <= reach) Add(first);
            if (beyond >= -reach) Add(second);
        });
    }

    void AddDrawn(const TrnMap& map, const TrnChunk& chunk) {
        auto enterBox = [&](uint32_t number, const Vec4& rect) {
            const Vec2 corners[] = {{rect.x, rect.y}, {rect.z, rect.y}, {rect.x, rect.w}, {rect.z, rect.w}};
            const bool hasSummit = number < kTrnSplittableBoxes;
            if (hasSummit && std::ranges::all_of(corners, [&](Vec2 at) { return IsInside(at, disc); })) {
                altitude = std::min(altitude, chunk.summits[number]);
                return false;
            }
            return TrnRectsOverlap(rect, TrnRectAround(disc));
        };
        TrnWalkDrawn(map, chunk, enterBox, [&](const TrnTriangle& triangle, bool isSplit) {
            return isSplit ? TrnTouchesDisc(triangle, disc) : Add(triangle);
        });
    }

    bool Answer(const TrnTerrain& terrain, float& result, Vec3* normal) const {
        // The base plane is also there where no ground was found.
        const bool isOnBase = terrain.hasBasePlane && altitude > 0, isFound = altitude < INFINITY;
        result = isOnBase || !isFound ? 0 : altitude;
        if (normal) *normal = isOnBase ? kUp : MathVec3Normalize(normals);
        return isOnBase || isFound;
    }

    Circle disc;
    bool wantsNormal = false;
    float altitude = INFINITY;
    Vec3 normals = {};
};

}  // namespace

float TrnEdgesSummit(const TrnTriangle& triangle, const Circle& disc) {
    float summit = INFINITY;
    for (uint32_t i = 0; i < 3; ++i) {
        const Vec3 &start = triangle.corners[i], &end = triangle.corners[(i + 1) % 3], edge = end - start;
        if (IsInside(TrnFlat(start), disc) && IsInside(TrnFlat(end), disc)) {
            summit = std::min({summit, start.z, end.z});
            continue;
        }
        // Finds where the edge crosses the circle, starting from the edge's nearest point to the centre. In the usual
        // quadratic formula, the squares of a long edge would leave no precision for a small disc.
        // `aside`, `nearest` and `reach` are distances times the edge's length.
        const Vec2 along = TrnFlat(edge), toCenter = disc.center - TrnFlat(start);
        const float square = Vec2Dot(along, along), aside = Vec2Cross(along, toCenter);
        const float within = disc.radius * disc.radius * square - aside * aside;
        if (within < 0) continue;
        const float nearest = Vec2Dot(along, toCenter), reach = std::sqrt(within);
        for (float t : {(nearest - reach) / square, (nearest + reach) / square})
            if (t >= 0 && t <= 1) summit = std::min(summit, start.z + t * edge.z);
    }
    return summit;
}

bool TrnQueryAltitude(const TrnTerrain& terrain, const Circle& disc, float& altitude, Vec3* normal) {
    Summit summit = {WithLeastRadius(disc), normal != nullptr};
    // A shortcut for discs that lie within one triangle, as most small ones do.
    if (const Facet facet(terrain.map, disc.center); facet.room > summit.disc.radius) {
        summit.altitude = facet.altitude - summit.disc.radius * Vec2Length(facet.slope);
        summit.normals = {facet.slope.x, facet.slope.y, -1};
    } else if (GridRect cells; TrnMapCellsUnder(terrain.map, TrnRectAround(summit.disc), cells)) {
        summit.AddCells(terrain.map, cells);
    } else {
        altitude = 0;
        return false;
    }
    return summit.Answer(terrain, altitude, normal);
}

bool TrnQueryAltitudeLod(TrnTerrain& terrain, const Circle& disc, float& altitude) {
    Summit summit = {WithLeastRadius(disc)};
    altitude = 0;
    GridRect cells;
    if (!TrnMapCellsUnder(terrain.map, TrnRectAround(summit.disc), cells)) return false;
    TrnChunksOf(cells).ForEach([&](uint32_t column, uint32_t row) {
        const TrnChunkPlace place = {column, row};
        if (const TrnChunk* chunk = TrnUpdateFlushChunk(terrain, place))
            summit.AddDrawn(terrain.map, *chunk);
        else
            summit.AddCells(terrain.map, cells.Intersection(place.Cells()));
    });
    return summit.Answer(terrain, altitude, nullptr);
}

Vec3 TrnQueryNormal(const TrnTerrain& terrain, Vec2 point) { return TrnUpwardNormal(Facet(terrain.map, point).slope); }

Vec3 TrnQueryMeanNormal(const TrnTerrain& terrain, const Circle& disc) {
    EdCheck(disc.radius >= 0);
    const TrnMap& map = terrain.map;
    // The cells under the disc stand for the samples at their north-western corners. For a small disc there are none.
    GridRect samples;
    if (disc.radius >= kTrnCellSize) TrnMapCellsUnder(map, TrnRectAround(disc), samples);
    // Leaves out samples at the edge, where a neighbour is missing or only repeats the sample.
    samples = samples.Intersection({1, 1, map.size.columns - 1, map.size.rows - 1});
    if (samples.IsEmpty()) return TrnQueryNormal(terrain, disc.center);

    Vec3 sum = {};
    samples.ForEach([&](uint32_t column, uint32_t row) {
        const Vec2 way = map.Place(column, row) - disc.center;
        const float weight = 1 - Vec2Dot(way, way) / (disc.radius * disc.radius);
        if (weight < 0) return;
        const TrnHeightsAround z(map.heights, column, row);
        const Vec2 slope = Vec2{z.east - z.west, z.north - z.south} * (0.5f / kTrnCellSize);
        sum += TrnUpwardNormal(slope) * weight;
    });
    return MathVec3Normalize(sum);
}
