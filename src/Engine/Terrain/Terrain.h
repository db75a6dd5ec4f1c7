// The ground of a map: a grid of heights 96 units apart, cut into chunks of 32 x 32 cells. It returns altitudes, finds
// where lines hit the ground, and is drawn more finely near the viewer.
//
//     TrnTerrainPtr terrain = TrnImport(params, layer, textureNames, progress);
//     TrnQueryAltitude(*terrain, {place, radius}, z);
//
//     TrnUpdateFrame(*terrain, eye, target);            // every frame: does a share of the pending work
//     TrnCollectModels(*terrain, visible, models);
//
// The z axis points down: a smaller altitude is higher. Columns count from the west, rows from the north, where y is
// largest. A cell is two triangles that meet on the diagonal from its north-east to its south-west corner. Only frames,
// geosets and light textures need a graphics device. Use the terrain from one thread at a time.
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

constexpr uint32_t kTrnChunkCells = kTileSide;  // the samples of a chunk are one tile of the grids
constexpr float kTrnChunkSize = kTrnCellSize * kTrnChunkCells;

// The bits of MapParams::flags that concern the terrain, besides kMapBrightMaterials.
enum TrnFlags : uint32_t {
    kTrnHasBasePlane = 0x1,     // a floor at z = 0 covers lower ground; characters stand on it, and lines hit it
    kTrnHasShineTexture = 0x8,  // the first of the layer's files is the normal map of wet ground, not a ground texture
};

// Creating and destroying.
struct TrnTerrain;
void TrnDestroy(TrnTerrain* terrain);
struct TrnDeleter {
    void operator()(TrnTerrain* terrain) const { TrnDestroy(terrain); }
};
using TrnTerrainPtr = std::unique_ptr<TrnTerrain, TrnDeleter>;

TrnTerrainPtr TrnCreate(const MapParams& params);  // level and white, at z = -100
TrnTerrainPtr TrnImport(const MapParams& params, ByteCursor expanded, MapFileList textures, MsProgress& progress);
// Expands a delivered terrain layer into the form that TrnImport reads, and appends it to `expanded`.
bool TrnDataBloatRun(const MapParams& params, ByteCursor delivered, MsProgress& progress, Array<uint8_t>& expanded);
// Expands a ground texture that is used for the first time (TrnTexFile.h).
bool TrnTexFileBloat(ByteCursor picture, Array<uint8_t>& expanded);

// Samples are the corners of the cells. So there is one more column and one more row of samples than of cells.
struct TrnSamplePlace {
    uint32_t column, row;
    bool operator==(const TrnSamplePlace&) const = default;
};
struct TrnSize {
    uint32_t columns, rows;
    bool operator==(const TrnSize&) const = default;
};
Vec4 TrnGetRect(const TrnTerrain& terrain);  // x0, y0, x1, y1
GridRect TrnGetSampleRect(const TrnTerrain& terrain);
enum class TrnCellKind : uint32_t { kChunk, kSample };
Vec2 TrnGetCellSize(TrnCellKind kind);  // the distance between two chunks, or between two samples
bool TrnNearestSample(const TrnTerrain& terrain, Vec2 point, TrnSamplePlace& sample);
// Finds the samples under `rect`, after moving its centre to the nearest sample. The result is extended to multiples of
// `alignment`, a power of two. `span` gets the rectangle's size in samples, even where it reaches beyond the terrain.
// Returns false if there are no samples under it.
bool TrnWorldRectToSamples(const TrnTerrain& terrain, const Vec4& rect, uint32_t alignment, GridRect& samples,
                           TrnSamplePlace* center = nullptr, TrnSize* span = nullptr);

const TiledGrid<float>& TrnGetHeights(const TrnTerrain& terrain);
const TiledGrid<uint8_t>& TrnGetSampleTypes(const TrnTerrain& terrain);  // the type of ground at each sample
TiledGridIter<float> TrnMapCursorInit(const TrnTerrain& terrain, const GridRect& samples);
TiledGridIter<uint8_t> TrnMapByteCursorInit(const TrnTerrain& terrain, const GridRect& samples);  // walks the types
// Copies the heights row by row, without the last column and row, which only repeat their neighbours.
std::vector<float> TrnCopyHeights(const TrnTerrain& terrain, TrnSize& size);

// Properties of the types of ground. Both lists have an entry for every type that occurs in the samples.
constexpr uint32_t kTrnSurfaceCodeMask = 0x3C;  // the sound of footsteps; the other bits concern plants
std::span<const int32_t> TrnGetTypeSurfaces(const TrnTerrain& terrain);
std::span<const uint16_t> TrnGetAverageColors(const TrnTerrain& terrain);  // RGB 565
int32_t TrnGetSampleSurface(const TrnTerrain& terrain, TrnSamplePlace sample);

// Finds the altitude of the highest ground under `disc`, whose radius counts as at least 1. If the disc misses the
// terrain, returns false and sets `altitude` to 0.
bool TrnQueryAltitude(const TrnTerrain& terrain, const Circle& disc, float& altitude, Vec3* normal = nullptr);
// Returns a normal that points upward. Outside the terrain, it is that of the nearest cell.
Vec3 TrnQueryNormal(const TrnTerrain& terrain, Vec2 point);
Vec3 TrnQueryMeanNormal(const TrnTerrain& terrain, const Circle& disc);

// Lines hit the ground only from above. TrnIntersectSegment looks at most 40,000 units far, and shortens `length` to
// the hit.
bool TrnIntersectSegment(const TrnTerrain& terrain, const Vec3& start, const Vec3& unitDirection, float& length);
bool TrnIntersectSegmentFraction(const TrnTerrain& terrain, const Vec3& start, const Vec3& end, float& fraction);

// Queries on the ground as it is drawn. They first do the pending work that they depend on.
bool TrnQueryAltitudeLod(TrnTerrain& terrain, const Circle& disc, float& altitude);
// Appends the line's course along the ground, at least two points. Returns false if the line misses the terrain.
bool TrnQueryLine(TrnTerrain& terrain, Vec2 from, Vec2 to, std::vector<Vec3>& points);

// Collects the triangles under a decal. Returns false if they haven't changed.
using TrnArea = std::array<Vec2, 4>;  // convex, clockwise
bool TrnBuildDiscGeoset(TrnTerrain& terrain, const Circle& disc, GrKeptTriangles& kept);
bool TrnBuildAreaGeoset(TrnTerrain& terrain, const TrnArea& area, GrKeptTriangles& kept);

// Sun and shadow. The alpha of a light texture is 255 minus the light, so TrnIsPointLit returns true in full shadow,
// despite its name.
bool TrnIsPointLit(const TrnTerrain& terrain, Vec2 point);
// Returns a new handle for the light texture of the sample's chunk, which is 256 >> `level` texels wide. Null while the
// chunk has none.
HGrTexture TrnTerrainGetLightTexture(const TrnTerrain& terrain, TrnSamplePlace sample, uint32_t& level);
// Sets the light on all ground and plants. Called in every frame. `key` is the sun, `fill` comes from all sides.
void TrnTexSetLightConstants(GrColorBytes key, float keyIntensity, GrColorBytes fill, float fillIntensity,
                             const Vec3& direction);

// Updates. Without `run`, TrnUpdateFrame only notes where the viewer is. `target` has no effect.
void TrnUpdateFrame(TrnTerrain& terrain, const Vec3& eye, const Vec3& target, bool run = true);
void TrnUpdateFlush(TrnTerrain& terrain);  // does all pending work
enum class TrnBudget : uint32_t { kPlay, kCinematic, kAll };
void TrnSetUpdateBudget(TrnTerrain& terrain, TrnBudget budget);
void TrnSetUpdateEnabled(TrnTerrain& terrain, bool isOn);

// The chunks that can be seen. `rows` has a word for each row of chunks from `firstRow` on, and in it a bit for each
// column from `firstColumn` on. Without any rows, all chunks count as visible.
struct TrnVisibleChunks {
    std::span<const uint32_t> rows;
    int32_t firstColumn = 0, firstRow = 0;
};
// Appends the models of the visible chunks, and returns how many. They belong to the terrain, and are valid until its
// next update or the next query on the drawn ground.
uint32_t TrnCollectModels(TrnTerrain& terrain, const TrnVisibleChunks& visible, std::vector<HGrModel>& models);

// `source` returns the cube map that wet ground mirrors at a point. The cube map still belongs to the source. If
// `source` is null, no ground shines.
using TrnCubeMapSource = HGrTextureCube (*)(const Vec3& point);
void TrnSetCubeMapSource(TrnTerrain& terrain, TrnCubeMapSource source);

// Preferences apply to all terrains. Call TrnApplyPrefs for a terrain that exists already.
enum class TrnPref : uint32_t {
    kReflections = 1,  // 0 to 3; stored, but without effect on terrains
    kDetail = 2,       // 0 to 4
};
int32_t TrnGetPref(TrnPref pref);
void TrnSetPref(TrnPref pref, int32_t value);
void TrnApplyPrefs(TrnTerrain& terrain);
void TrnLodSetScale(TrnTerrain* terrain, float scale);  // draws the ground as finely as if it were `scale` times nearer
void TrnSetRadiusMultiplier(uint32_t multiplier);  // multiplies the radius around the viewer in which ground is built

// For developers.
enum class TrnTextureMode : uint32_t {
    kNormal,
    kOverview,   // the texture from TrnSetOverviewTexture, stretched over the whole terrain
    kShowShine,  // like kWireframe, but only on ground that would shine
    kWireframe,  // draws the edges of the triangles over the ground
    kPlain,      // never shines
};
void TrnSetTextureMode(TrnTerrain& terrain, TrnTextureMode mode);
void TrnSetOverviewTexture(TrnTerrain& terrain, HGrTexture texture);
void TrnToggleChunkOutlines(TrnTerrain& terrain);
