// Props: the models that a map's author placed, from a barrel to a bridge. A prop gets its model when it is first seen.
//
//     PropsUpdate(props, eye, target, farDistance, visible);   // every frame
//     PropsDraw(props, PropsPass::kMain, seconds, frame, drawn);
//
// A prop's number is its index in the file. Props that the server can refer to also have an id.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/Array.h"
#include "Base/rtl/ByteCursor.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/Model.h"
#include "Engine/Path/PathSources.h"
#include "Engine/Services/MsProgress.h"
#include "Engine/Services/Partition.h"

enum PropFlags : uint8_t {
    kPropHasNoCollision = 0x01,  // players can walk through it, except for its footprint
    kPropIsAlwaysVisible = 0x02,
    kPropKeepsImpostor = 0x04,  // without this flag, props with an id have no impostor
    kPropOnlyPointLights = 0x08,
    kPropHasNoImpostor = 0x10,
    kPropMirrors = 0x20,       // mirrors the nearest cube map
    kPropBendsPicture = 0x40,  // distorts the scene behind it, so it is drawn after the screen effects
    kPropNeverBlocksSight = 0x80,
};

struct PropsLayer;

// PropsBloat returns false and PropsImport null if the data is invalid. PropsBloat reads outlines from the models'
// files.
bool PropsBloat(ByteCursor delivered, MapFileList files, MsProgress& progress, Array<uint8_t>& out);
PropsLayer* PropsImport(const Vec4& rect, ByteCursor expanded, MapFileList files, bool keepPathTables);
PropsLayer* PropsCreate(const Vec4& rect);
void PropsDestroy(PropsLayer* layer);

// With a `multiplier` of 2, props are visible from farther away, in layers made from now on.
void PropsSetDistanceMultiplier(uint32_t multiplier);
using PropsCubeMapSource = HGrTextureCube (*)(const Vec3& point);  // the cube map still belongs to the source
void PropsSetCubeMapSource(PropsLayer& layer, PropsCubeMapSource source);

// Updating and drawing.
constexpr uint32_t kPropsVisibilityLevel = 3;  // the level of the cells in `visible`
void PropsUpdate(PropsLayer& layer, const Vec3& eye, const Vec3& target, float farDistance,
                 const PartitionVisibleBits& visible);
enum class PropsPass { kMain, kReflection };
// Animations advance only in the first pass with the same `frame`. `overlay` gets the props with kPropBendsPicture,
// which are in `drawn`, too.
void PropsDraw(PropsLayer& layer, PropsPass pass, float seconds, uint32_t frame, std::vector<HGrModel>& drawn,
               std::vector<HGrModel>* overlay = nullptr);
void PropsSetFading(PropsLayer& layer, bool isOn);  // whether props fade while they hide the target
void PropsCycleDebugMode(PropsLayer& layer);

// Single props, by their numbers. Changes to a prop that hasn't been seen yet are kept until it is.
uint32_t PropsGetCount(const PropsLayer& layer);
std::optional<uint32_t> PropsFindById(const PropsLayer& layer, uint32_t id);
// Returns a handle that the layer owns. Null: the prop hasn't been seen yet, or there is no such prop.
HModel PropsGetModel(const PropsLayer& layer, uint32_t prop);
std::u16string PropsGetModelName(const PropsLayer& layer, uint32_t prop);  // empty without a model
void PropsPlaySequence(PropsLayer& layer, uint32_t prop, uint32_t sequence, uint32_t flags);
void PropsResetTexture(PropsLayer& layer, uint32_t prop, uint32_t slot);  // removes what was painted, such as a tint
void PropsSetTint(PropsLayer& layer, uint32_t prop, const GrColorChange& tint);
// The hook paints what `value` stands for, such as a side in a match. The first hook for a value is used for all props
// that get this value. If `value` is 0, the prop's hook is removed.
using PropTextureHook = void (*)(HGrTexture texture, uint32_t value, bool isSecondTexture);
void PropsSetTextureHook(PropsLayer& layer, uint32_t prop, uint32_t value, PropTextureHook hook);

// Queries. `distance` says how far to look along the unit vector `direction`; a hit shortens it. The parts of a prop
// are counted from 0.
std::optional<float> PropsQueryAltitude(const PropsLayer& layer, uint32_t prop, uint32_t part, const Vec3& point,
                                        float radius);
bool PropsIntersectCylinder(const PropsLayer& layer, uint32_t prop, const Vec3& origin, const Vec3& direction,
                            float& distance);
bool PropsIntersectModel(const PropsLayer& layer, uint32_t prop, const Vec3& origin, const Vec3& direction,
                         float& distance);  // hits the model as it was last drawn
struct PropsHit {
    uint32_t prop, part;
};
std::optional<PropsHit> PropsIntersectSegment(const PropsLayer& layer, const Vec3& origin, const Vec3& direction,
                                              float& distance);  // hits the walkable parts of visible props

// What sight and paths are made from when a map is expanded. The last two functions need an import with
// `keepPathTables`.
constexpr uint32_t kPropNoId = 0xFFFFFFFF;
struct PropPlacement {
    const char16_t* modelName;  // owned by the layer
    Vec3 position, forward, up;
    float scale;
    uint32_t id = kPropNoId;
    uint32_t flags;
};
std::vector<PropPlacement> PropsExportForSight(const PropsLayer& layer);
std::span<const uint16_t> PropsGetPathPlaneOwners(const PropsLayer& layer);
void PropsAppendPathData(const PropsLayer& layer, std::vector<PathingRecord>& records, std::vector<Vec2>& portalEnds);
