// Where characters can walk on a map, and which routes they take.
//
//     PathExpand(sources, delivered, progress, expanded);      // when a delivered map is expanded
//     PathLayer* paths = PathImport(mapId, expanded, progress);
//
//     PathPoint route[32];
//     uint32_t count = PathFindPath(paths, here, there, 10000, route);
//
// The walkable area is cut into trapezoids. The top and the bottom of a trapezoid are level, which here means that they
// run from west to east. Plane 0 is the ground, the others are the walkable parts of props, and portals join the
// planes. A point up to 50 units outside the walkable area counts as a point on the edge of the area. A point that
// isn't finite is never found. The server moves all characters by the same rules. Call these functions only from the
// game thread.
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
// The hint of a result says in which trapezoid the point is; the hint of an argument is ignored.
using PathPoint = MapPathPoint;

// Builds the expanded layer. A delivered map only has seeds, the points from which the walkable ground is found, and
// the checksum of what the server built from the seeds. If the build fails, the reason is logged, `out` is unusable,
// and the result is false.
bool PathExpand(const PathSources& sources, ByteCursor delivered, MsProgress& progress, Array<uint8_t>& out);
void PathWriteDelivered(std::span<const Vec2> seeds, uint32_t checksum, Array<uint8_t>& out);  // only used by tools
std::optional<uint32_t> PathComputeChecksum(const PathSources& sources, std::span<const Vec2> seeds);

PathLayer* PathImport(const MapId& mapId, ByteCursor expanded, MsProgress& progress);  // null: the layer is damaged
PathLayer* PathCreate(const MapId& mapId, std::span<const Vec2> seeds = {});  // a layer where nothing is walkable
void PathDestroy(PathLayer* layer);
bool PathIsCurrent(const PathLayer* layer);                   // false: the paths differ from the server's
void PathSetMissionId(PathLayer* layer, uint32_t missionId);  // the id is only written to the log

// PathFindPath and PathTrace write the corners of a route, and a point wherever the route changes planes. The start
// isn't included. Both return the number of points. `points` needs room for at least one point; points that don't fit
// are dropped. If no route shorter than `costBound` reaches the goal, PathFindPath leads straight towards the goal, as
// far as possible.
uint32_t PathFindPath(PathLayer* layer, const PathPoint& start, const PathPoint& goal, float costBound,
                      std::span<PathPoint> points);
enum class PathTraceMode { kSliding, kStraight };  // kSliding slides along walls, kStraight stops at the first wall
uint32_t PathTrace(PathLayer* layer, const PathPoint& start, Vec2 unitDirection, float distance, PathTraceMode mode,
                   std::span<PathPoint> points);

bool PathCanLocate(PathLayer* layer, const MapPoint& point);
// Returns whether characters can stand exactly at `point`: the place must be walkable, and not inside an obstacle.
bool PathIsPointOnPath(PathLayer* layer, const Vec4& mapRect, const MapPoint& point);

// Obstacles, such as trees, are circles that routes and traces ignore. Returns when a moving disc first touches an
// obstacle. The unit is the time in which the disc moves by `move`. The result is 0 if the disc already overlaps an
// obstacle that it approaches, and infinite if the disc meets no obstacle within `bounds`.
float PathIntersectObstacles(const PathLayer* layer, const Vec4& mapRect, Vec2 start, Vec2 move, float radius,
                             const Vec4& bounds, Circle& obstacle);

// The planes of props. No route leads into a disabled plane, but characters who already stand there can leave.
constexpr uint32_t kPathNoProp = 0xFFFFFFFF;
struct PathProp {
    uint32_t index = kPathNoProp;     // the number of the prop on its map
    uint32_t subPlane = kPathNoProp;  // the number of the plane among those of the prop
    bool operator==(const PathProp&) const = default;
};
PathProp PathGetProp(const PathLayer* layer, uint32_t plane);  // empty for the ground and for unknown planes
// Returns 0 if the prop has no such plane.
uint32_t PathFindPropPlane(const PathLayer* layer, uint32_t propIndex, uint32_t subPlane);
void PathDisablePlane(PathLayer* layer, uint32_t plane);
void PathEnablePlane(PathLayer* layer, uint32_t plane);

// The map in cells that are one world unit wide, row by row from the north. A cell is 0 if the ground is walkable, and
// 1 if it isn't.
struct PathCoverageGrid {
    uint32_t columns, rows;
    std::vector<uint8_t> cells;
};
PathCoverageGrid PathGetCoverageGrid(const PathLayer* layer, const Vec4& mapRect);

// For developers: shows the ground's walls and the obstacles as models in the world.
using PathAltitudeAt = float (*)(Vec2 place);
void PathSetDebugView(PathLayer* layer, bool isOn, GrArgb color, PathAltitudeAt altitudeAt);
void PathAddDebugModel(const PathLayer* layer, std::vector<HGrModel>& drawn);
