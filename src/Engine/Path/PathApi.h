// Paths: where characters can walk on a map, and which routes they take.
//
//     PathExpand(sources, delivered, progress, expanded);      // once, when the map is expanded
//     PathLayer* paths = PathImport(mapId, expanded, progress);
//
//     PathPoint route[32];
//     uint32_t count = PathFindPath(paths, here, there, 10000, route);
//
// The walkable area is cut into trapezoids, whose tops and bottoms run from west to east. As on a map, this is called
// horizontal, and a point farther north is higher. Plane 0 is the ground, the others are the walkable parts of props,
// and portals join them. A point up to 50 units outside the walkable area counts as on its edge. A point that isn't
// finite is never found. The server moves all characters by the same rules. Only for the game thread.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTypes.h"
#include "Engine/Path/PathSources.h"
#include "Engine/Services/MapPoint.h"
#include "Engine/Services/MsProgress.h"

namespace IPath {
struct PathLayer;
}
using IPath::PathLayer;
using PathPoint = MapPathPoint;  // results have a hint that names their trapezoid; hints of arguments are ignored

// Builds the expanded layer. A delivered map only has seeds, the points from which the walkable ground is found, and
// the checksum of what the server built from them. If the build fails, it logs why and returns false, and `out` is
// unusable.
bool PathExpand(const PathSources& sources, ByteCursor delivered, MsProgress& progress, Array<uint8_t>& out);
// For tools: writes the layer of a delivered map, and computes the checksum for it. Empty: the build failed.
void PathWriteUnexpandedLayer(std::span<const Vec2> seeds, uint32_t checksum, Array<uint8_t>& out);
std::optional<uint32_t> PathBuildAndComputeChecksum(const PathSources& sources, std::span<const Vec2> seeds);

PathLayer* PathImport(const MapId& mapId, ByteCursor expanded, MsProgress& progress);  // null: the layer is damaged
PathLayer* PathCreate(const MapId& mapId);                                             // nothing is walkable
void PathDestroy(PathLayer* layer);
bool PathIsCurrent(const PathLayer* layer);  // false: the paths differ from the server's
void PathSetLogMissionId(PathLayer* layer, uint32_t missionId);

// PathFindPath, PathTryStraightLine and PathTrace write the corners of a route, without its start, but with a point
// wherever it changes planes. They return the number of points. `points` needs room for at least one; points that don't
// fit are dropped. If no route shorter than `costBound` reaches the goal, PathFindPath leads straight towards it, as
// far as possible.
uint32_t PathFindPath(PathLayer* layer, const PathPoint& start, const PathPoint& goal, float costBound,
                      std::span<PathPoint> points);
// Returns 0 if something is in the way. Otherwise the last point is `goal` itself, even with its hint. Call this before
// PathFindPath, which is slower, and may go round corners that aren't in the way.
uint32_t PathTryStraightLine(PathLayer* layer, const PathPoint& start, const PathPoint& goal,
                             std::span<PathPoint> points);
enum class PathTraceMode { kSliding, kStraight };  // slides along walls, or stops at the first
uint32_t PathTrace(PathLayer* layer, const PathPoint& start, Vec2 unitDirection, float distance, PathTraceMode mode,
                   std::span<PathPoint> points);

bool PathCanLocate(PathLayer* layer, const MapPoint& point);  // false: more than 50 units outside the walkable area
// Whether characters can stand exactly at the point: it is walkable, and not inside an obstacle.
bool PathIsPointOnPath(PathLayer* layer, const Vec4& mapRect, const MapPoint& point);

// Obstacles, such as trees, are circles that routes and traces ignore. Returns when a moving disc first touches one.
// The unit is the time that it takes to move by `move`. 0: the disc already overlaps an obstacle that it approaches.
// Infinity: it meets none within `bounds`.
float PathIntersectObstacles(const PathLayer* layer, const Vec4& mapRect, Vec2 start, Vec2 move, float radius,
                             const Vec4& bounds, Circle& obstacle);

// The planes of props. No route leads into a disabled plane, but characters who stand on it can leave.
constexpr uint32_t kPathNoProp = 0xFFFFFFFF;
struct PathPropPlaneId {
    uint32_t index = kPathNoProp;     // among the map's props
    uint32_t subPlane = kPathNoProp;  // among the prop's planes
    bool operator==(const PathPropPlaneId&) const = default;
};
PathPropPlaneId PathGetProp(const PathLayer* layer, uint32_t plane);  // empty for the ground and for unknown planes
// Returns 0 if the prop has no such plane.
uint32_t PathFindPropPlane(const PathLayer* layer, uint32_t propIndex, uint32_t subPlane);
void PathDisablePlane(PathLayer* layer, uint32_t plane);
void PathEnablePlane(PathLayer* layer, uint32_t plane);

// The cells of the terrain, row by row from the north: 0 where the ground is walkable, 1 where it isn't.
struct PathBlockedGrid {
    uint32_t columns, rows;
    std::vector<uint8_t> cells;
};
PathBlockedGrid PathGetCoverageGrid(const PathLayer* layer, const Vec4& mapRect);

// For developers: shows the ground's walls and the obstacles as models in the world.
using PathAltitudeAt = float (*)(Vec2 place);
void PathSetDebugView(PathLayer* layer, bool isOn, GrArgb color, PathAltitudeAt altitudeAt);
void PathAddDebugModel(const PathLayer* layer, std::vector<HGrModel>& drawn);
