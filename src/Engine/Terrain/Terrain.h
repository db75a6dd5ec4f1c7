// The ground of a map: a grid of heights 96 units apart, cut into chunks of 32 x 32 cells. It answers how high it is
// and what a line hits, and draws itself the finer the nearer the viewer is.
//
//     TrnTerrainPtr terrain = TrnImport(params, layer, textureNames, progress);
//     TrnQueryAltitude(*terrain, {place, radius}, z);
//
//     TrnUpdateFrame(*terrain, eye, target);            // every frame: a share of the work that is waiting
//     TrnCollectModels(*terrain, visible, models);
//
// The z axis points down: a smaller altitude is higher. Columns count from the west, rows from the north, where y is
// largest. A cell is two triangles that meet on the diagonal from its north-east to its south-west corner. Nothing but
// the frames, the geosets and the light textures needs a graphics device. For one thread at a time.
#pragma once

#include <memory>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Services/MapParams.h"
#include "Engine/Services/MsProgress.h"
#include "Engine/Terrain/TiledGrid.h"

constexpr float kTrnCellSize = 96;
constexpr uint32_t kTrnChunkCells = 32;
constexpr float kTrnChunkSize = kTrnCellSize * kTrnChunkCells;

// What the terrain reads in MapParams::flags, besides kMapBrightMaterials.
enum TrnFlags : uint32_t {
    kTrnHasBasePlane = 0x1,     // nothing lies lower than z = 0: one stands on that plane, and lines hit it
    kTrnHasShineTexture = 0x8,  // the first of the layer's files is not a ground's texture
};

// Life.
struct TrnTerrain;
void TrnDestroy(TrnTerrain* terrain);
struct TrnDeleter {
    void operator()(TrnTerrain* terrain) const { TrnDestroy(terrain); }
};
using TrnTerrainPtr = std::unique_ptr<TrnTerrain, TrnDeleter>;

TrnTerrainPtr TrnCreate(const MapParams& params);  // level and white, at z = -100
TrnTerrainPtr TrnImport(const MapParams& params, ByteCursor bloated, MapFileList textures, MsProgress& progress);
// Appends the form that loads, made from the one that is delivered.
bool TrnDataBloatRun(const MapParams& params, ByteCursor stripped, MsProgress& progress, Array<uint8_t>& bloated);
bool TrnTexFileBloat(ByteCursor picture, Array<uint8_t>& expanded);  // a ground's texture, in the same way

// Samples: one more than there are cells, each way.
struct TrnSample {
    uint32_t column, row;
    bool operator==(const TrnSample&) const = default;
};
struct TrnSize {
    uint32_t columns, rows;
    bool operator==(const TrnSize&) const = default;
};
Vec4 TrnGetRect(const TrnTerrain& terrain);  // x0, y0, x1, y1
GridRect TrnGetSampleRect(const TrnTerrain& terrain);
enum class TrnCellKind : uint32_t { kChunk, kSample };
Vec2 TrnGetCellSize(TrnCellKind kind);
bool TrnNearestSample(const TrnTerrain& terrain, Vec2 point, TrnSample& sample);
// The samples under a rectangle that is first moved to the nearest one. `alignment` is a power of two.
bool TrnWorldRectToSamples(const TrnTerrain& terrain, const Vec4& rect, uint32_t alignment, GridRect& samples,
                           TrnSample* center = nullptr, TrnSize* span = nullptr);

const TiledGrid<float>& TrnGetHeights(const TrnTerrain& terrain);
const TiledGrid<uint8_t>& TrnGetTypes(const TrnTerrain& terrain);  // which ground lies there
TiledGridIter<float> TrnMapCursorInit(const TrnTerrain& terrain, const GridRect& samples);
TiledGridIter<uint8_t> TrnMapByteCursorInit(const TrnTerrain& terrain, const GridRect& samples);  // over the types
// Row by row, without the last column and row: they only repeat their neighbours.
std::vector<float> TrnCopyHeights(const TrnTerrain& terrain, TrnSize& size);

// What each type is like. Both have an entry for every type that the samples name.
constexpr uint32_t kTrnSurfaceCodeMask = 0x3C;  // what steps sound like; the other bits concern plants
std::span<const int32_t> TrnGetTypeSurfaces(const TrnTerrain& terrain);
std::span<const uint16_t> TrnGetAverageColors(const TrnTerrain& terrain);  // RGB 565
int32_t TrnGetSampleSurface(const TrnTerrain& terrain, TrnSample sample);

// Altitudes: the highest ground under a disc, whose radius counts as 1 at least. False and 0: it misses the terrain.
bool TrnQueryAltitude(const TrnTerrain& terrain, const Circle& disc, float& altitude, Vec3* normal = nullptr);
Vec3 TrnQueryNormal(const TrnTerrain& terrain, Vec2 point);  // upward; outside, that of the nearest cell
Vec3 TrnQueryMeanNormal(const TrnTerrain& terrain, const Circle& disc);

// Lines hit the ground only from above. The first looks 40,000 units far at most, and shortens `length` to the hit.
bool TrnIntersectSegment(const TrnTerrain& terrain, const Vec3& start, const Vec3& unitDirection, float& length);
bool TrnIntersectSegmentFraction(const TrnTerrain& terrain, const Vec3& start, const Vec3& end, float& fraction);

// Questions about the ground as it is drawn. They finish the work that it waits for.
bool TrnQueryAltitudeLod(TrnTerrain& terrain, const Circle& disc, float& altitude);
// Appends the line as it lies on the ground, two points at least. False: it misses the terrain.
bool TrnQueryLine(TrnTerrain& terrain, Vec2 from, Vec2 to, std::vector<Vec3>& points);

// The triangles under a decal. False: they are the same as before.
using TrnArea = std::array<Vec2, 4>;  // convex, clockwise
bool TrnBuildDiscGeoset(TrnTerrain& terrain, const Circle& disc, GrGeosetSlot& slot);
bool TrnBuildAreaGeoset(TrnTerrain& terrain, const TrnArea& area, GrGeosetSlot& slot);

// Sun and shadow. A light texture's alpha is 255 minus the light, so true means: the point lies in full shadow.
bool TrnIsPointLit(const TrnTerrain& terrain, Vec2 point);
// A new handle for the texture of the sample's chunk, 256 >> level texels wide; null while it has none.
HGrTexture TrnTerrainGetLightTexture(const TrnTerrain& terrain, TrnSample sample, uint32_t& level);
// For all ground and plants, in every frame.
void TrnTexSetLightConstants(GrColorBytes key, float keyIntensity, GrColorBytes fill, float fillIntensity,
                             const Vec3& direction);

// Frames. Without `run` it only notes where the viewer is.
void TrnUpdateFrame(TrnTerrain& terrain, const Vec3& eye, const Vec3& target, bool run = true);
void TrnUpdateFlush(TrnTerrain& terrain);  // all the work that is waiting
enum class TrnBudget : uint32_t { kPlay, kCinematic, kAll };
void TrnSetUpdateBudget(TrnTerrain& terrain, TrnBudget budget);
void TrnSetUpdateEnabled(TrnTerrain& terrain, bool isOn);

// The chunks that can be seen: a word for each row from `firstRow` on, and in it a bit for each column from
// `firstColumn` on. No rows: all of them.
struct TrnVisibleChunks {
    std::span<const uint32_t> rows;
    int32_t firstColumn = 0, firstRow = 0;
};
// Appends, and tells how many. The models stay the terrain's, until its next update or question about drawn ground.
uint32_t TrnCollectModels(TrnTerrain& terrain, const TrnVisibleChunks& visible, std::vector<HGrModel>& models);

// What wet ground mirrors. The cube map stays its owner's; without one nothing shines.
using TrnCubeMapSource = HGrTextureCube (*)(const Vec3& point);
void TrnSetCubeMapSource(TrnTerrain& terrain, TrnCubeMapSource source);

// Preferences hold for all terrains. Those that exist already must be told.
enum class TrnPref : uint32_t {
    kReflections = 1,  // 0 to 3; only kept here
    kDetail = 2,       // 0 to 4
};
int32_t TrnGetPref(TrnPref pref);
void TrnSetPref(TrnPref pref, int32_t value);
void TrnApplyPrefs(TrnTerrain& terrain);
void TrnLodSetScale(TrnTerrain* terrain, float scale);  // ground is as fine as it would be so many times nearer
void TrnSetRadiusMultiplier(uint32_t multiplier);       // of how far around the viewer it is built

// For developers.
enum class TrnTextureMode : uint32_t {
    kNormal,
    kOverview,   // with the overview texture, which must be set, stretched over all of it
    kShowShine,  // as kSolid where it would shine
    kSolid,      // with the edges of its triangles
    kPlain,      // never shines
};
void TrnSetTextureMode(TrnTerrain& terrain, TrnTextureMode mode);
void TrnSetOverviewTexture(TrnTerrain& terrain, HGrTexture texture);
void TrnToggleChunkOutlines(TrnTerrain& terrain);
