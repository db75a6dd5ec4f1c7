// The world that the game is played in. One map is current; the game never touches its layers, it asks here.
//
//     MapLoadByName(FileIdToName(file));
//     float z = MapGetAltitude({x, y, plane}, radius);
//
//     Vec3 direction = MapUpdate(eye, target, seconds, up);   // every frame, with the camera on the transform stacks
//     MapDrawPass(figures, seconds);                          // what the water mirrors
//     std::optional<GrArgb> clear = MapDraw(models, &overlay, seconds);
//     PostProcManagerRender(models, overlay, clear.has_value(), clear.value_or(0));
//
// The z axis points down: a smaller altitude is higher. All calls need a current map unless they say otherwise; those
// that a server's message leads to log a line without one, and change nothing. For the game thread. Decals on the
// ground are in MapOverlay.h, the terrain's samples and the developers' switches in MapTerrain.h and MapDebug.h.
#pragma once

#include <optional>
#include <span>
#include <string>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Map/Layers/MapMission.h"
#include "Engine/Services/MapPoint.h"
#include "Engine/Services/MsProgress.h"
#include "Engine/Services/Partition.h"

// Loading. A map arrives stripped; its first load expands it and keeps that beside it in the archive. A map that can't
// be loaded is replaced by a flat stand-in. The name "(null)" asks for such a plain, which then is no stand-in.
bool MapLoadByName(const char16_t* name, MsProgressCallback progress = nullptr, UserWord progressValue = 0);
bool MapIsStandIn();  // whoever wanted a real one unloads it, and tells the server
bool MapIsLoaded();
void MapUnload();  // also without a map. All overlays must be closed

// For the downloader; no map is needed, and the current one isn't touched.
bool MapBloatMemory(uint32_t fileId, ByteCursor file, Array<uint8_t>* expanded = nullptr,
                    MsProgressCallback progress = nullptr, UserWord progressValue = 0);
bool MapBloatMemoryTexture(ByteCursor file, Array<uint8_t>& expanded);

Vec4 MapGetRect();  // x0, y0, x1, y1
int32_t MapGetMissionId();
void MapSetMissionId(int32_t id);

// What a map's author placed for the game.
MapCamera MapGetPreviewCamera();
uint32_t MapGetMissionPointCount(uint32_t list);
const MapMissionPoint* MapGetMissionPoint(uint32_t list, uint32_t index);  // null past the end

// Altitudes: the highest ground under a disc. A point outside the map is logged, and answered for the nearest inside.
// False: there is none; on a prop that is unknown or wasn't seen yet, `altitude` is the terrain's.
bool MapQueryAltitude(const MapPoint& point, float& altitude, float radius, Vec3* normal = nullptr);
float MapGetAltitude(const MapPoint& point, float radius);
float MapQueryTerrainAltitude(Vec2 place, float radius);  // inside the map only
Vec3 MapGetTerrainNormal(const MapPoint& point, float radius);
uint32_t MapGetSurfaceCode(const MapPoint& point);  // what steps sound like there
// Laid onto the ground; two points at least. They hold until the next call.
std::span<const Vec3> MapQueryTerrainLine(Vec2 from, Vec2 to);

// Rays, with unit directions. A `distance` is how far to look, and is shortened by a hit.
struct MapHit {
    Vec3 point;
    uint32_t plane;
};
std::optional<MapHit> MapIntersectSegment(const Vec3& start, const Vec3& direction);  // with what can be walked on
bool MapIntersectTerrain(const Vec3& start, const Vec3& direction, float& distance);
std::optional<uint32_t> MapIntersectProps(const Vec3& start, const Vec3& direction, float& distance);  // as drawn

// True: something stands between; `fraction` tells where.
enum MapSightOptions : uint32_t {
    kMapSightCamera = 0x4,  // what a camera must not get behind
    kMapSightSolid = 0x8,   // what hides one from another; also chosen by 0
    kMapSightTerrain = 0x10,
};
bool MapQuerySight(const Vec3& from, const Vec3& to, uint32_t options, float& fraction, float radius = 0);
void MapSetSightBlockerState(uint32_t propId, uint32_t state);

// Walking. Those that fill `points` answer how many they wrote.
uint32_t MapFindPath(const MapPathPoint& from, const MapPathPoint& to, float limit, std::span<MapPathPoint> points);
enum class MapTrace : uint32_t { kSliding, kStraight };  // along a wall, or stopped by it
uint32_t MapTracePath(const MapPathPoint& from, Vec2 move, MapTrace mode, std::span<MapPathPoint> points);
float MapGetPathDistance(const MapPathPoint& a, const MapPathPoint& b, float max, bool isStraight);  // up to max + 1
bool MapIsPointOnPath(const MapPathPoint& point);     // one can stand exactly there
bool MapIsPointInPathMap(const MapPathPoint& point);  // or close by
// After how many times `move` a disc touches a tree or the like within `clip`; infinite when it meets none.
float MapQueryObstacleHit(Vec2 from, Vec2 move, float radius, const Vec4& clip, Circle& obstacle);
void MapSetPropPathPlane(uint32_t propId, uint32_t subPlane, bool isWalkable);
bool MapIsPathDataInSync();  // with the server's

// Props that the server can name by an id. False: none has this one.
bool MapPropPlaySequence(uint32_t propId, uint32_t sequence, uint32_t flags);
bool MapPropSetTint(uint32_t propId, const GrColorChange& tint);
bool MapPropResetTexture(uint32_t propId, uint32_t slot);
// Paints the prop's own texture, perhaps much later: when it is first seen. Value 0 takes the hook away.
using MapPropTextureHook = void (*)(HGrTexture texture, uint32_t value, bool isSecondTexture);
bool MapPropSetTextureHook(uint32_t propId, uint32_t value, MapPropTextureHook hook);
std::u16string MapGetPropModelName(uint32_t index);  // of one that MapIntersectProps found

// The air.
void MapEnvFade(uint32_t sourceTag, uint32_t targetTag, float seconds);  // the first area takes the second's weather
struct MapFireworks {
    std::u16string textures[4];  // flashes and rings, stars, trails, and one in reserve
    std::u16string skyTexture;
    std::u16string sound;  // may be empty
    uint32_t kind = 0;     // chooses the colours
};
void MapEnvStartFireworks(const MapFireworks& show);
void MapEnvStopFireworks();

struct MapEnvLight {
    GrColorBytes ambientColor;
    float ambientIntensity;
    GrColorBytes mainColor;
    float mainIntensity;
    float angle;  // the sun's height, in radians
};
enum class MapEnvLightOf : uint32_t { kHere, kBase };
MapEnvLight MapGetEnvLight(MapEnvLightOf which);
// Chooses the current light zone: figures get a light from the camera's side, sky and water the sun alone.
enum class MapLightPass : uint32_t { kDefault, kFigures, kSunOnly };
void MapSetEnvLightPass(MapLightPass pass);

uint32_t MapGetWaterKind();  // the water's kind, 0 to 3
float MapGetWaterLevel();    // the z of its surface

HGrTextureCube MapGetCubeMap(uint32_t slot);              // a new handle, or null; also without a map
HGrTextureCube MapGetCubeMapForPoint(const Vec3& point);  // the nearest; it stays the map's

// Frames.
Vec3 MapUpdate(const Vec3& eye, const Vec3& target, float seconds, const Vec3& up);  // answers the view's direction
void MapDrawPass(std::span<const HGrModel> others, float seconds);
// Appends the map's models, and binds both lists to the view. A colour: the picture must be cleared with it.
std::optional<GrArgb> MapDraw(std::vector<HGrModel>& models, std::vector<HGrModel>* overlay, float seconds);
// One whole picture from elsewhere, with the camera on the stacks. Null: to the screen.
void MapRenderView(const Vec3& eye, const Vec3& target, const Vec3& up, HGrTexture renderTarget);

// The cells of the ground that the last update found visible, for a partition of this level.
PartitionVisibleBits MapVisGetBitArray(uint32_t level);

// Props don't fade and the music of places is silent. Ending needs no map.
void MapBeginCinematic();
void MapEndCinematic();

// Preferences hold for all maps, and need none.
enum class MapPref : uint32_t {
    kShowVisibility,
    kReflections,    // 0 to 3
    kTerrainDetail,  // 0 to 4
    kHighDetail,     // can only be set
};
int32_t MapGetPref(MapPref pref);
void MapSetPref(MapPref pref, int32_t value);
void MapApplyTerrainPrefs();  // to the map that is loaded already

// How much work on the terrain a frame does.
enum class MapTerrainBudget : uint32_t { kPlay, kCinematic, kAll };
void MapSetTerrainBudgetMode(MapTerrainBudget budget);
void MapSetTerrainUpdateFlag(bool isOn);
