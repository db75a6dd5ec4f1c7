// Map.h: the queries, and what the game may change in a map.
#include <cmath>

#include "Base/rtl/Log.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapObject.h"

namespace {

float Distance(const MapPoint& a, const MapPoint& b) { return std::hypot(a.x - b.x, a.y - b.y); }

Vec2 PullInside(const MapPoint& point, const Vec4& rect) {
    if (point.x >= rect.x && point.x <= rect.z && point.y >= rect.y && point.y <= rect.w) return point.Place();
    LogPrintf(kLogProblem, "MapQueryAltitude() invalid params point=(%f,%f,%u) mapRect=(%f,%f,%f,%f)", point.x, point.y,
              point.plane, rect.x, rect.y, rect.z, rect.w);
    constexpr float kMargin = 1;  // the point ends up this far inside
    auto pull = [](float at, float from, float to) { return std::fmin(std::fmax(at, from + kMargin), to - kMargin); };
    return {pull(point.x, rect.x, rect.z), pull(point.y, rect.y, rect.w)};
}

template <class Change>
bool ChangeProp(const char* request, uint32_t id, Change change) {
    MapObject* map = MapFindFor(request);
    std::optional<uint32_t> prop = map ? PropsFindById(*map->props, id) : std::nullopt;
    if (prop) change(*map, *prop);
    return prop.has_value();
}

}  // namespace

MapCamera MapGetPreviewCamera() { return MapCurrent().mission.preview; }

uint32_t MapGetMissionPointCount(uint32_t list) {
    EdCheck(list < kMapMissionLists);
    return uint32_t(MapCurrent().mission.lists[list].size());
}

const MapMissionPoint* MapGetMissionPoint(uint32_t list, uint32_t index) {
    return index < MapGetMissionPointCount(list) ? &MapCurrent().mission.lists[list][index] : nullptr;
}

// Altitudes.

bool MapQueryAltitude(const MapPoint& point, float& altitude, float radius, Vec3* normal) {
    const MapObject& map = MapCurrent();
    if (normal) *normal = kModelUp;
    if (PeIsLoaded(map.pathEngine.get())) return PeQueryAltitude(map.pathEngine.get(), point, altitude);

    const Vec2 place = PullInside(point, map.params.rect);
    const bool isOnTerrain = TrnQueryAltitude(*map.terrain, {place, radius}, altitude, point.plane ? nullptr : normal);
    if (!point.plane) return isOnTerrain;

    const PathPropPlaneId prop = PathGetProp(map.path.get(), point.plane);
    std::optional<float> onProp =
        PropsQueryAltitude(*map.props, prop.index, prop.subPlane, {place.x, place.y, altitude}, radius);
    if (onProp) altitude = std::min(altitude, *onProp);
    return onProp.has_value();
}

float MapGetAltitude(const MapPoint& point, float radius) {
    float altitude = 0;
    MapQueryAltitude(point, altitude, radius);
    return altitude;
}

float MapQueryTerrainAltitude(Vec2 place, float radius) {
    float altitude;
    const bool isOnTerrain = TrnQueryAltitude(*MapCurrent().terrain, {place, radius}, altitude);
    EdCheck(isOnTerrain);
    return altitude;
}

Vec3 MapGetTerrainNormal(const MapPoint& point, float radius) {
    return point.plane ? kModelUp : TrnQueryMeanNormal(*MapCurrent().terrain, {point.Place(), radius});
}

uint32_t MapGetSurfaceCode(const MapPoint& point) {
    constexpr uint32_t kPlainGround = 4;
    // The flags of the model's file say what the prop is made of.
    constexpr struct { uint32_t fileFlag, code; } kPropSurfaces[] = {{0x100, 28}, {0x10, 40}, {0x80, 12}};

    const MapObject& map = MapCurrent();
    if (point.plane) {
        HModel model = PropsGetModel(*map.props, PathGetProp(map.path.get(), point.plane).index);
        for (const auto& [fileFlag, code] : kPropSurfaces)
            if (model && ModelGetFileFlags(model) & fileFlag) return code;
        return 0;
    }
    TrnSamplePlace sample;
    if (!TrnNearestSample(*map.terrain, point.Place(), sample)) return 0;
    uint32_t code = TrnGetSampleSurface(*map.terrain, sample) & kTrnSurfaceCodeMask;
    return code ? code : kPlainGround;
}

std::span<const Vec3> MapQueryTerrainLine(Vec2 from, Vec2 to) {
    static std::vector<Vec3> s_points;
    s_points.clear();
    TrnQueryLine(*MapCurrent().terrain, from, to, s_points);
    return s_points;
}

// Rays.

std::optional<MapHit> MapIntersectSegment(const Vec3& start, const Vec3& direction) {
    const MapObject& map = MapCurrent();
    constexpr float kFarthest = 25000;
    float distance = kFarthest;
    std::optional<PropsHit> prop = PropsIntersectSegment(*map.props, start, direction, distance);
    const bool isGround = TrnIntersectSegment(*map.terrain, start, direction, distance);
    if (!prop && !isGround) return {};
    return MapHit{start + direction * distance,
                  isGround ? 0 : PathFindPropPlane(map.path.get(), prop->prop, prop->part)};  // each part is a plane
}

bool MapIntersectTerrain(const Vec3& start, const Vec3& direction, float& distance) {
    return TrnIntersectSegment(*MapCurrent().terrain, start, direction, distance);
}

std::optional<uint32_t> MapIntersectProps(const Vec3& start, const Vec3& direction, float& distance) {
    const PropsLayer& props = *MapCurrent().props;
    std::optional<uint32_t> nearest;
    for (uint32_t prop = 0, count = PropsGetCount(props); prop < count; ++prop) {
        float toCylinder = distance;
        if (!PropsIntersectCylinder(props, prop, start, direction, toCylinder)) continue;
        if (PropsIntersectModel(props, prop, start, direction, distance)) nearest = prop;
    }
    return nearest;
}

bool MapQuerySight(const Vec3& from, const Vec3& to, uint32_t options, float& fraction, float radius) {
    if (from == to) return false;
    const MapObject& map = MapCurrent();
    const bool isBlocked = SightQuery(*map.sight, from, to, options, fraction, radius);
    float toGround;
    const bool isBlockedByGround =
        options & kMapSightTerrain && TrnIntersectSegmentFraction(*map.terrain, from, to, toGround);
    if (!isBlockedByGround) return isBlocked;
    fraction = isBlocked ? std::min(fraction, toGround) : toGround;
    return true;
}

void MapSetSightBlockerState(uint32_t propId, uint32_t state) {
    if (MapObject* map = MapFindFor(__func__)) SightSetBlockerState(*map->sight, propId, state);
}

// Walking.

uint32_t MapFindPath(const MapPathPoint& from, const MapPathPoint& to, float limit, std::span<MapPathPoint> points) {
    const MapObject& map = MapCurrent();
    if (PeIsLoaded(map.pathEngine.get())) return PeFindPath(map.pathEngine.get(), from, to, points);
    // The straight way ends exactly at the goal, even if nobody can stand there.
    const uint32_t count = PathTryStraightLine(map.path.get(), from, to, points);
    if (count && MapIsPointOnPath(to)) return count;
    return PathFindPath(map.path.get(), from, to, limit, points);
}

uint32_t MapTracePath(const MapPathPoint& from, Vec2 move, MapTrace trace, std::span<MapPathPoint> points) {
    EdCheck(!points.empty());
    const MapObject& map = MapCurrent();
    const PathTraceMode mode = trace == MapTrace::kSliding ? PathTraceMode::kSliding : PathTraceMode::kStraight;
    if (PeIsLoaded(map.pathEngine.get())) return PeTrace(map.pathEngine.get(), from, move, mode, points);
    const float length = std::hypot(move.x, move.y);
    constexpr float kRounding = 0.5f;  // so that the trace doesn't end just before the goal
    if (length > 0) return PathTrace(map.path.get(), from, move * (1 / length), length + kRounding, mode, points);
    points[0] = from;
    return 1;
}

float MapGetPathDistance(const MapPathPoint& a, const MapPathPoint& b, float max, bool isStraight) {
    // Every search begins at the point with the higher plane number, or if both are on one plane, at the point with the
    // greater y, because a search in the other direction can find a way of a different length. The order of the
    // arguments only matters if these are equal, too.
    const bool isSwapped = std::pair(b.plane, b.y) > std::pair(a.plane, a.y);
    const MapPathPoint &first = isSwapped ? b : a, &second = isSwapped ? a : b;
    const float straight = Distance(first, second);
    if (isStraight || (a.plane == b.plane && straight <= 1)) return std::min(straight, max + 1);

    constexpr float kDetour = 500;  // the search measures a route before its corners are cut
    MapPathPoint points[20];
    const uint32_t count = PathFindPath(MapCurrent().path.get(), first, second, max + kDetour, points);
    if (!count) return max + 1;
    float length = Distance(first, points[0]);
    for (uint32_t i = 1; i < count; ++i) length += Distance(points[i - 1], points[i]);
    length += Distance(points[count - 1], second);  // straight on, if the route ends early or has more points
    return std::min(length, max + 1);
}

bool MapIsPointOnPath(const MapPathPoint& point) {
    return PathIsPointOnPath(MapCurrent().path.get(), MapGetRect(), point);
}

bool MapIsPointInPathMap(const MapPathPoint& point) { return PathCanLocate(MapCurrent().path.get(), point); }

float MapQueryObstacleHit(Vec2 from, Vec2 move, float radius, const Vec4& clip, Circle& obstacle) {
    return PathIntersectObstacles(MapCurrent().path.get(), MapGetRect(), from, move, radius, clip, obstacle);
}

void MapSetPropPathPlane(uint32_t propId, uint32_t subPlane, bool isWalkable) {
    ChangeProp(__func__, propId, [&](MapObject& map, uint32_t prop) {
        // 0 means that the prop has no such plane: plane 0 is the ground, which is never closed.
        const uint32_t plane = PathFindPropPlane(map.path.get(), prop, subPlane);
        if (plane == 0) return;
        if (isWalkable)
            PathEnablePlane(map.path.get(), plane);
        else
            PathDisablePlane(map.path.get(), plane);
    });
}

bool MapIsPathDataInSync() { return PathIsCurrent(MapCurrent().path.get()); }

// Props.

bool MapPropPlaySequence(uint32_t propId, uint32_t sequence, uint32_t flags) {
    return ChangeProp(__func__, propId,
                      [&](MapObject& map, uint32_t prop) { PropsPlaySequence(*map.props, prop, sequence, flags); });
}

bool MapPropSetTint(uint32_t propId, const GrColorChange& tint) {
    return ChangeProp(__func__, propId, [&](MapObject& map, uint32_t prop) { PropsSetTint(*map.props, prop, tint); });
}

bool MapPropResetTexture(uint32_t propId, uint32_t slot) {
    return ChangeProp(__func__, propId,
                      [&](MapObject& map, uint32_t prop) { PropsResetTexture(*map.props, prop, slot); });
}

bool MapPropSetTextureHook(uint32_t propId, uint32_t value, MapPropTextureHook hook) {
    return ChangeProp(__func__, propId,
                      [&](MapObject& map, uint32_t prop) { PropsSetTextureHook(*map.props, prop, value, hook); });
}

std::u16string MapGetPropModelName(uint32_t index) { return PropsGetModelName(*MapCurrent().props, index); }

// Weather, light and water.

void MapEnvFade(uint32_t sourceTag, uint32_t targetTag, float) {
    if (MapObject* map = MapFindFor(__func__)) EnvFade(*map->environment, sourceTag, targetTag);
}

void MapEnvStartFireworks(const MapFireworks& show) {
    if (MapObject* map = MapFindFor(__func__))
        EnvFireworksStart(*map->environment, show.textures, show.skyTexture, show.sound, show.kind);
}

void MapEnvStopFireworks() {
    if (MapObject* map = MapFindFor(__func__)) EnvFireworksStop(*map->environment);
}

MapEnvLight MapGetEnvLight(MapEnvLightOf which) {
    const EnvLayer& environment = *MapCurrent().environment;
    const EnvSettings& settings = which == MapEnvLightOf::kBase ? EnvGetBase(environment) : EnvGetCurrent(environment);
    const EnvLightSettings& light = settings.light;
    return {light.ambientColor, light.ambientIntensity, light.mainColor, light.mainIntensity, settings.lightElevation};
}

// EnvLightGetZone also selects the zone. Its kinds are the values of MapLightPass.
void MapSetEnvLightPass(MapLightPass pass) { EnvLightGetZone(*MapCurrent().environment, uint32_t(pass)); }
uint32_t MapGetWaterKind() { return EnvGetCurrent(*MapCurrent().environment).water.kind; }
float MapGetWaterLevel() { return WaterGetSurface(*MapCurrent().water); }

HGrTextureCube MapGetCubeMap(uint32_t slot) {
    return MapIsLoaded() ? CubeMapGet(MapCurrent().cubeMaps, slot) : nullptr;
}
HGrTextureCube MapGetCubeMapForPoint(const Vec3& point) { return CubeMapGetForPoint(MapCurrent().cubeMaps, point); }

PartitionVisibleBits MapVisGetBitArray(uint32_t level) { return MapCurrent().vis.GetBits(level); }
