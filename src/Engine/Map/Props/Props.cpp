#include <limits>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/Props/PropsLayer.h"

namespace {

constexpr uint32_t kCellUnits = 2 << kPropsVisibilityLevel;  // the width of the visibility cells, in world units
constexpr uint32_t kPropsStatsLayer = 3;                     // only for statistics
constexpr float kDrawDistance = 7 * kMapChunkSize, kMostDrawDistance = 12 * kMapChunkSize;
// The texture slots of a prop's model. Tints and hooks paint on one of the first two.
enum TextureSlot : uint32_t { kFirstPainted = 1, kSecondPainted, kPropTexture, kCubeMap, kScenePicture };

uint32_t s_distanceMultiplier = 1;

Prop& At(PropsLayer& layer, uint32_t number) {
    EdCheck(number < layer.props.size());
    return layer.props[number];
}

// Removes what was painted on the model's second texture, or on its first if it has no second. Then calls `paint` to
// paint that texture again.
template <class Paint>
void Repaint(const Prop& prop, Paint paint) {
    if (!prop.model) return;
    for (uint32_t slot : {kSecondPainted, kFirstPainted}) {
        ModelTextures textures = ModelGetTexture(prop.model, slot);
        Owned own(textures.own), mask(textures.mask);  // closes both handles
        if (!own) continue;
        ModelResetTexture(prop.model, slot);
        return paint(own, slot == kSecondPainted);
    }
}

void ApplyTint(const Prop& prop) {
    Repaint(prop, [&](HGrTexture texture, bool) { GrTextureAdjustColor(texture, *prop.tint); });
}

void ApplyTextureHook(const PropsLayer& layer, const Prop& prop) {
    Repaint(prop, [&](HGrTexture texture, bool isSecond) {
        if (prop.hookValue) layer.hooks.at(prop.hookValue)(texture, prop.hookValue, isSecond);
    });
}

void ApplyDebugMode(const Prop& prop, PropsDebugMode mode, PropsDebugMode before) {
    // What is shown in each PropsDebugMode.
    constexpr struct {
        ModelDebugKind kind;
        uint32_t unless = 0;  // props with one of these PropFlags are left out
    } kShown[] = {
        {ModelDebugKind::kCollision, kPropHasNoCollision},
        {ModelDebugKind::kObstacles, kPropNeverBlocksSight},
        {ModelDebugKind::kCollisionAndObstacles, kPropHasNoCollision | kPropNeverBlocksSight},
        {ModelDebugKind::kLight},
        {ModelDebugKind::kSounds},
        {ModelDebugKind::kNone},
        {ModelDebugKind::kNone},
    };
    if (mode == before) return;
    if (before == PropsDebugMode::kPartCount) ModelSetMaterialMode(prop.model, ModelMaterialMode::kUsual);
    if (mode == PropsDebugMode::kPartCount) ModelSetMaterialMode(prop.model, ModelMaterialMode::kPartCount);
    const auto& shown = kShown[size_t(mode)];
    ModelSetDebugModel(prop.model, prop.placement.flags & shown.unless ? ModelDebugKind::kNone : shown.kind);
}

}  // namespace

PropsLayer::PropsLayer(const Vec4& rect)
    : partition(rect, kCellUnits),
      drawDistance(std::min(float(s_distanceMultiplier) * kDrawDistance, kMostDrawDistance)) {}

PropsLayer* PropsCreate(const Vec4& rect) { return new PropsLayer(rect); }
void PropsDestroy(PropsLayer* layer) { delete layer; }

void PropsSetDistanceMultiplier(uint32_t multiplier) { s_distanceMultiplier = std::max(multiplier, 1u); }
void PropsSetCubeMapSource(PropsLayer& layer, PropsCubeMapSource source) { layer.cubeMapSource = source; }
void PropsSetFading(PropsLayer& layer, bool isOn) { layer.fadesForView = isOn; }

void PropCreateModel(PropsLayer& layer, Prop& prop) {
    const PropPlacement& at = prop.placement;
    Owned texture(prop.textureName ? GrTextureLoad(prop.textureName) : nullptr);
    HGrTexture textures[kModelTextureSlots] = {};
    textures[kPropTexture] = texture;
    if (at.flags & kPropMirrors && layer.cubeMapSource) textures[kCubeMap] = layer.cubeMapSource(at.position);
    if (at.flags & kPropBendsPicture) textures[kScenePicture] = layer.scenePicture;
    uint32_t flags = at.flags & kPropOnlyPointLights ? uint32_t(kModelOnlyPointLights) : 0;
    prop.model.Reset(ModelCreate(at.modelName, at.position, flags, textures));

    ModelPlaySequence(prop.model, prop.sequence, prop.sequenceFlags);
    if (prop.hookValue) {
        prop.tint.reset();
        ApplyTextureHook(layer, prop);
    } else if (prop.tint) {
        ApplyTint(prop);
    }
    if (at.flags & (kPropIsAlwaysVisible | kPropHasNoImpostor))
        ModelSetImpostorDistance(prop.model, std::numeric_limits<float>::infinity());
    ApplyDebugMode(prop, layer.debugMode, PropsDebugMode::kOff);

    prop.file->bounds = ModelGetBounds(prop.model);
    prop.file->staysOpaque = ModelGetFileFlags(prop.model) & kModelFileNeverFades;
    ModelSetPosition(prop.model, at.position, at.forward, at.up);
    if (at.scale != 1) ModelSetScale(prop.model, at.scale);
    if (!(at.flags & kPropIsAlwaysVisible))
        layer.partition.UpdateCircle(&prop, {at.position.x, at.position.y}, prop.file->bounds.radius * at.scale);
    ModelSetLayer(prop.model, kPropsStatsLayer);
}

void PropsBindScenePicture(PropsLayer& layer) {
    HGrTexture picture = GrGetRenderTarget(kGrSceneTarget);
    // Compares the textures themselves, because one texture can have several handles.
    auto objectOf = [](HGrTexture texture) { return texture ? texture->object : nullptr; };
    if (objectOf(picture) == objectOf(layer.scenePicture)) return;
    layer.scenePicture.Reset(HandleDuplicate(picture));
    for (const Prop& prop : layer.props)
        if (prop.model && prop.placement.flags & kPropBendsPicture) ModelSetTexture(prop.model, kScenePicture, picture);
}

void PropsCycleDebugMode(PropsLayer& layer) {
    PropsDebugMode before = layer.debugMode;
    layer.debugMode = before == PropsDebugMode::kOff ? PropsDebugMode::kCollision : PropsDebugMode(int(before) + 1);
    for (const Prop& prop : layer.props)
        if (prop.model) ApplyDebugMode(prop, layer.debugMode, before);
}

uint32_t PropsGetCount(const PropsLayer& layer) { return uint32_t(layer.props.size()); }

std::optional<uint32_t> PropsFindById(const PropsLayer& layer, uint32_t id) {
    auto found = layer.numberOfId.find(id);
    return found == layer.numberOfId.end() ? std::nullopt : std::optional(found->second);
}

HModel PropsGetModel(const PropsLayer& layer, uint32_t prop) {
    return prop < layer.props.size() ? layer.props[prop].model.Get() : nullptr;
}

std::u16string PropsGetModelName(const PropsLayer& layer, uint32_t prop) {
    return PropsGetModel(layer, prop) ? layer.props[prop].file->name : u"";
}

void PropsPlaySequence(PropsLayer& layer, uint32_t number, uint32_t sequence, uint32_t flags) {
    Prop& prop = At(layer, number);
    prop.sequence = sequence;
    prop.sequenceFlags = flags;
    if (prop.model) ModelPlaySequence(prop.model, sequence, flags);
}

void PropsResetTexture(PropsLayer& layer, uint32_t number, uint32_t slot) {
    Prop& prop = At(layer, number);
    prop.tint.reset();  // so that the same tint can be set again
    if (prop.model) ModelResetTexture(prop.model, slot);
}

void PropsSetTint(PropsLayer& layer, uint32_t number, const GrColorChange& tint) {
    Prop& prop = At(layer, number);
    const bool hasChanged = Assign(prop.tint, tint);
    if (hasChanged) ApplyTint(prop);
}

void PropsSetTextureHook(PropsLayer& layer, uint32_t number, uint32_t value, PropTextureHook hook) {
    Prop& prop = At(layer, number);
    if (value) layer.hooks.try_emplace(value, hook);
    prop.hookValue = value;
    // The hook's picture replaces the tint. Without a model, PropCreateModel does this later.
    if (prop.model) prop.tint.reset();
    ApplyTextureHook(layer, prop);
}

std::vector<PropPlacement> PropsExportForSight(const PropsLayer& layer) {
    std::vector<PropPlacement> placements;
    for (const Prop& prop : layer.props) placements.push_back(prop.placement);
    return placements;
}

std::span<const uint16_t> PropsGetPathPlaneOwners(const PropsLayer& layer) { return layer.pathTables.planeOwners; }

void PropsAppendPathData(const PropsLayer& layer, std::vector<PathingRecord>& records, std::vector<Vec2>& portalEnds) {
    const PropsPathTables& tables = layer.pathTables;
    for (const PropOutlineRecord& corner : tables.outlines)
        records.push_back({{corner.position.x, corner.position.y},
                           int16_t(corner.plane),
                           uint8_t(corner.flags),
                           int16_t(corner.link),
                           int16_t(corner.linkedPlane)});
    portalEnds.insert(portalEnds.end(), tables.linkEnds.begin(), tables.linkEnds.end());
}
