// Paths: where one can walk on a map, and the way there.
//
//     PathExpand(sources, delivered, progress, expanded);      // once, when the map is expanded
//     PathLayer* paths = PathImport(mapId, expanded, progress);
//
//     PathPoint route[32];
//     uint32_t count = PathFindPath(paths, here, there, 10000, route);
//
// The walkable ground is cut into trapezoids, with level tops and bottoms. Plane 0 is the ground, the others are the
// walkable parts of props; portals join them. A point up to 50 units beside the walkable ground counts as on its rim,
// and one that is not finite as nowhere. The server moves everybody by the same rules. For the game thread.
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
using PathPoint = MapPathPoint;  // the hint of a result names its trapezoid; that of an argument is not read

// A map is delivered with no more than the places where the ground is walkable, and a checksum of what the server made
// of them. False: logged, and `out` is of no use.
bool PathExpand(const PathSources& sources, ByteCursor delivered, MsProgress& progress, Array<uint8_t>& out);
void PathWriteDelivered(std::span<const Vec2> seeds, uint32_t checksum, Array<uint8_t>& out);  // for tools
std::optional<uint32_t> PathComputeChecksum(const PathSources& sources, std::span<const Vec2> seeds);

PathLayer* PathImport(const MapId& mapId, ByteCursor expanded, MsProgress& progress);  // null: it is damaged
PathLayer* PathCreate(const MapId& mapId, std::span<const Vec2> seeds = {});           // nothing is walkable
void PathDestroy(PathLayer* layer);
bool PathIsCurrent(const PathLayer* layer);                   // false: the server's paths are not ours
void PathSetMissionId(PathLayer* layer, uint32_t missionId);  // for the log

// These two write the corners of a way, without its start and with a point wherever it changes planes, and answer how
// many. There must be room for one; what doesn't fit is dropped.
// Where no route shorter than `costBound` reaches the goal, the way leads straight towards it, as far as it can.
uint32_t PathFindPath(PathLayer* layer, const PathPoint& start, const PathPoint& goal, float costBound,
                      std::span<PathPoint> points);
enum class PathTraceMode { kSliding, kStraight };  // along the walls that it meets, or up to the first
uint32_t PathTrace(PathLayer* layer, const PathPoint& start, Vec2 unitDirection, float distance, PathTraceMode mode,
                   std::span<PathPoint> points);

bool PathCanLocate(PathLayer* layer, const MapPoint& point);
bool PathIsPointOnPath(PathLayer* layer, const Vec4& mapRect, const MapPoint& point);  // exactly, and in no obstacle

// Obstacles, as trees, are circles that routes and traces know nothing of. When a moving disc first touches one, in
// lengths of `move`: 0 if it overlaps one that it approaches, infinity if it meets none within `bounds`.
float PathIntersectObstacles(const PathLayer* layer, const Vec4& mapRect, Vec2 start, Vec2 move, float radius,
                             const Vec4& bounds, Circle& obstacle);

// The planes of props. No way leads into a disabled plane, but whoever stands on it can leave.
constexpr uint32_t kPathNoProp = 0xFFFFFFFF;
struct PathProp {
    uint32_t index = kPathNoProp;     // among the map's props
    uint32_t subPlane = kPathNoProp;  // among the prop's planes
    bool operator==(const PathProp&) const = default;
};
PathProp PathGetProp(const PathLayer* layer, uint32_t plane);  // none for the ground, and for what is no plane
uint32_t PathFindPropPlane(const PathLayer* layer, uint32_t propIndex, uint32_t subPlane);  // 0: it has no such
void PathDisablePlane(PathLayer* layer, uint32_t plane);
void PathEnablePlane(PathLayer* layer, uint32_t plane);

// The map in cells of one world unit, row by row from the north: 0 where the ground is walkable, else 1.
struct PathCoverageGrid {
    uint32_t columns, rows;
    std::vector<uint8_t> cells;
};
PathCoverageGrid PathGetCoverageGrid(const PathLayer* layer, const Vec4& mapRect);

// For developers: the ground's walls and the obstacles, standing in the world.
using PathAltitudeAt = float (*)(Vec2 place);
void PathSetDebugView(PathLayer* layer, bool isOn, GrArgb color, PathAltitudeAt altitudeAt);
void PathAddDebugModel(const PathLayer* layer, std::vector<HGrModel>& drawn);
