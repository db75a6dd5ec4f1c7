// The world that the game is played in. One map is current, and the game reaches its layers only through these calls.
//
//     MapLoadByName(FileIdToName(file));
//     float z = MapGetAltitude({x, y, plane}, radius);
//
//     Vec3 direction = MapUpdate(eye, target, seconds, up);   // every frame, with the camera on the transform stacks
//     MapDrawPass(figures, seconds);                          // the water's reflection
//     std::optional<GrArgb> clear = MapDraw(models, &overlay, seconds);
//     PostProcManagerRender(models, overlay, clear.has_value(), clear.value_or(0));
//
// The z axis points down: a smaller altitude is higher. All calls need a current map unless their comment says
// otherwise. Without a map, calls that a server's message can trigger only log a line. Only for the game thread. Decals
// on the ground are in MapOverlay.h, the terrain's samples in MapTerrain.h, the developers' switches in MapDebug.h.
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

// Loading. Servers deliver a map in a compact form. When a map is first loaded, it is expanded, and the result is
// stored beside the delivered file in the archive. If a map can't be loaded, a flat stand-in replaces it, so
// MapLoadByName always returns true. The name "(null)" asks for the same flat map, which then doesn't count as a
// stand-in.
bool MapLoadByName(const char16_t* name, MsProgressCallback progress = nullptr, UserWord progressValue = 0);
bool MapIsStandIn();  // true: the map couldn't be loaded
bool MapIsLoaded();
void MapUnload();  // also works without a map; close all overlays first

// For the downloader. These don't need the current map, and don't change it.
bool MapBloatMemory(uint32_t fileId, ByteCursor file, Array<uint8_t>* expanded = nullptr,
                    MsProgressCallback progress = nullptr, UserWord progressValue = 0);
bool MapBloatMemoryTexture(ByteCursor file, Array<uint8_t>& expanded);  // expands a texture of the ground

Vec4 MapGetRect();  // x0, y0, x1, y1
int32_t MapGetMissionId();
void MapSetMissionId(int32_t id);

// What the map's author placed for the game.
MapCamera MapGetPreviewCamera();
uint32_t MapGetMissionPointCount(uint32_t list);  // `list` is 0 to 2; developers can walk to the points of list 1
const MapMissionPoint* MapGetMissionPoint(uint32_t list, uint32_t index);  // null past the end

// Altitudes: the highest ground under a disc. A point outside the map is logged, and replaced by the nearest one
// inside. MapQueryAltitude returns false if there is no ground. It also does so for a point on a prop that is unknown
// or hasn't been seen yet, and then sets `altitude` to the terrain's.
bool MapQueryAltitude(const MapPoint& point, float& altitude, float radius, Vec3* normal = nullptr);
float MapGetAltitude(const MapPoint& point, float radius);
float MapQueryTerrainAltitude(Vec2 place, float radius);  // `place` must be inside the map
Vec3 MapGetTerrainNormal(const MapPoint& point, float radius);
uint32_t MapGetSurfaceCode(const MapPoint& point);  // decides how steps sound
// Lays a line onto the ground. Returns at least two points, which are valid until the next call.
std::span<const Vec3> MapQueryTerrainLine(Vec2 from, Vec2 to);

// Rays, with unit directions. `distance` says how far to look; a hit shortens it.
struct MapHit {
    Vec3 point;
    uint32_t plane;
};
std::optional<MapHit> MapIntersectSegment(const Vec3& start, const Vec3& direction);  // walkable ground within 25000
bool MapIntersectTerrain(const Vec3& start, const Vec3& direction, float& distance);
// Returns the number of the nearest prop that the ray hits. Tests the models as they were last drawn.
std::optional<uint32_t> MapIntersectProps(const Vec3& start, const Vec3& direction, float& distance);

enum MapSightOptions : uint32_t {
    kMapSightCamera = 0x4,  // what blocks the camera's view
    kMapSightSolid = 0x8,   // what characters can't see through; 0 means the same
    kMapSightTerrain = 0x10,
};
// Returns true if something blocks the line of sight. `fraction` then says how much of the line is free.
bool MapQuerySight(const Vec3& from, const Vec3& to, uint32_t options, float& fraction, float radius = 0);
void MapSetSightBlockerState(uint32_t propId, uint32_t state);  // for a gate, 1: open; 2: closed

// Walking. Functions that fill `points` return how many they wrote. If no way shorter than `limit` reaches the goal,
// MapFindPath goes straight in its direction, until a wall or `limit` ends the way.
uint32_t MapFindPath(const MapPathPoint& from, const MapPathPoint& to, float limit, std::span<MapPathPoint> points);
enum class MapTrace : uint32_t { kSliding, kStraight };  // slides along walls, or stops at them
uint32_t MapTracePath(const MapPathPoint& from, Vec2 move, MapTrace mode, std::span<MapPathPoint> points);
// Returns the length of the way, or `max` + 1 if it is longer than `max` or there is none. With `isStraight`, walls
// don't count.
float MapGetPathDistance(const MapPathPoint& a, const MapPathPoint& b, float max, bool isStraight);
bool MapIsPointOnPath(const MapPathPoint& point);     // characters can stand exactly there
bool MapIsPointInPathMap(const MapPathPoint& point);  // characters can stand there or close by
// Returns when a moving disc first touches an obstacle, such as a tree, within `clip`. The unit is the time that it
// takes to move by `move`. Infinite: it touches none.
float MapQueryObstacleHit(Vec2 from, Vec2 move, float radius, const Vec4& clip, Circle& obstacle);
void MapSetPropPathPlane(uint32_t propId, uint32_t subPlane, bool isWalkable);
bool MapIsPathDataInSync();  // false: the server's paths differ

// Props, by the ids that the server uses. These return false if no prop has the id.
bool MapPropPlaySequence(uint32_t propId, uint32_t sequence, uint32_t flags);
bool MapPropSetTint(uint32_t propId, const GrColorChange& tint);
bool MapPropResetTexture(uint32_t propId, uint32_t slot);
// Has `hook` paint the prop's own texture, perhaps much later: when the prop is first seen. `value` 0 removes the hook.
using MapPropTextureHook = void (*)(HGrTexture texture, uint32_t value, bool isSecondTexture);
bool MapPropSetTextureHook(uint32_t propId, uint32_t value, MapPropTextureHook hook);
std::u16string MapGetPropModelName(uint32_t index);  // `index` comes from MapIntersectProps

// Weather, light and water.
// Gives the source area the target's weather, with the next update. `seconds` is ignored.
void MapEnvFade(uint32_t sourceTag, uint32_t targetTag, float seconds);
struct MapFireworks {
    std::u16string textures[4];  // flashes and rings, stars, trails; the fourth is unused
    std::u16string skyTexture;
    std::u16string sound;  // may be empty
    uint32_t kind = 0;     // 0: the first of two palettes; anything else: the second
};
void MapEnvStartFireworks(const MapFireworks& show);
void MapEnvStopFireworks();

struct MapEnvLight {
    GrColorBytes ambientColor;
    float ambientIntensity;
    GrColorBytes mainColor;
    float mainIntensity;
    float lightElevation;  // the sun's height above the western horizon, in radians
};
enum class MapEnvLightOf : uint32_t { kHere, kBase };  // where the viewer is, or by the map's base settings
MapEnvLight MapGetEnvLight(MapEnvLightOf which);
// The lights for what is drawn next. Figures get one more, which shines towards the viewer; sky and water only the sun.
enum class MapLightPass : uint32_t { kDefault, kFigures, kSunOnly };
void MapSetEnvLightPass(MapLightPass pass);

uint32_t MapGetWaterKind();  // 0 to 3; selects the splash and the wake of characters
float MapGetWaterLevel();    // the z of its surface

// Returns a new handle, or null. `slot` 1 is the cube map for figures; other slots are empty. Also works without a map.
HGrTextureCube MapGetCubeMap(uint32_t slot);
HGrTextureCube MapGetCubeMapForPoint(const Vec3& point);  // the nearest; owned by the map

// Updating and drawing.
Vec3 MapUpdate(const Vec3& eye, const Vec3& target, float seconds, const Vec3& up);  // returns the view's direction
void MapDrawPass(std::span<const HGrModel> others, float seconds);                   // renders the water's reflection
// Appends the map's models, and to `overlay` those that also bend the picture behind them. Binds the models of both
// lists to the current view. Returns the colour to clear the picture with, which only a view with water needs.
std::optional<GrArgb> MapDraw(std::vector<HGrModel>& models, std::vector<HGrModel>* overlay, float seconds);
// Renders one picture from another place, with the camera on the transform stacks. `renderTarget` null: the screen.
void MapRenderView(const Vec3& eye, const Vec3& target, const Vec3& up, HGrTexture renderTarget);

// The cells of the ground that were visible in the last update. Each level has cells twice as wide as the one before.
PartitionVisibleBits MapVisGetBitArray(uint32_t level);

// During a cinematic, props don't fade, and the map's music is silent. MapEndCinematic needs no map.
void MapBeginCinematic();
void MapEndCinematic();

// Preferences apply to all maps, and can be used without a map.
enum class MapPref : uint32_t {
    kShowVisibility,  // for developers: 1 shows which cells of the ground count as visible
    kReflections,     // 0 to 3: nothing, the terrain, what the map asks for, everything
    kTerrainDetail,   // 0 to 4
    kHighDetail,      // can be set, but not read
};
int32_t MapGetPref(MapPref pref);
void MapSetPref(MapPref pref, int32_t value);
void MapApplyTerrainPrefs();  // applies changed preferences to the current map, if there is one

// How much work on the terrain each frame may do.
enum class MapTerrainBudget : uint32_t { kPlay, kCinematic, kAll };
void MapSetTerrainBudgetMode(MapTerrainBudget budget);
void MapSetTerrainUpdateFlag(bool isOn);  // false: pauses this work
