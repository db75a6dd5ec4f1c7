// The functions of Map.h that are called in each frame. The layers follow the camera, and then hand over their models.

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapObject.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

bool s_showsVisibility = false;
bool s_hasHighDetail = false;
int32_t s_reflections = 2;

constexpr bool kWithDecals = true;

enum VisibleSet : uint32_t { kSeen, kMirrored };  // the two sets of PartitionVisibleBits

void UpdateWater(MapObject& map, float seconds, const Vec3& target) {
    const EnvLayer& env = *map.environment;
    const EnvWaterSettings& water = EnvGetCurrent(env).water;
    if (map.waterTextures[0] != water.textures[0]) WaterSetPattern(*map.water, water.textures[0]);
    if (map.waterTextures[1] != water.textures[1]) WaterSetWaves(*map.water, water.textures[1]);
    std::ranges::copy(water.textures, map.waterTextures);

    const EnvLightSettings& light = EnvGetCurrent(env).light;
    auto lit = [&](uint8_t channel) { return uint8_t(MathRoundUInt(float(channel) * light.mainIntensity)); };
    const GrColorBytes sun = {lit(light.mainColor.blue), lit(light.mainColor.green), lit(light.mainColor.red)};
    map.wantsReflection =
        WaterUpdate(*map.water, seconds, target, {.direction = EnvGetLightDirection(env), .color = EnvArgb(sun)},
                    {.level = water.level,
                     .radius = kEnvSkyRadius,
                     .values = std::bit_cast<WaterValues>(water.values),
                     .wind = EnvGetWindDirection(env),
                     .color = std::bit_cast<GrArgb>(water.colors[0]),
                     .patternColor = std::bit_cast<GrArgb>(water.colors[1])});
}

void ShareLight(MapObject& map) {
    const EnvLightSettings& light = EnvGetCurrent(*map.environment).light;
    const Vec3 direction = EnvGetLightDirection(*map.environment);
    TrnTexSetLightConstants(light.mainColor, light.mainIntensity, light.ambientColor, light.ambientIntensity,
                            direction);
    // On bright maps, terrain and models have materials that double the light. The shore has no such materials, so its
    // light is doubled here.
    const float gain = map.params.flags & kMapBrightMaterials ? 2 : 1;
    ShoreSetLight(map.shore, direction, light.mainColor, gain * light.mainIntensity, light.ambientColor,
                  gain * light.ambientIntensity);
}

// Returns where the listener is. If the camera is far away, the listener stays closer to the character.
Vec3 PlaceOfEar(const MapObject& map, const MapView& view, const Vec3& direction) {
    constexpr float kFarthest = 360;
    const bool isNear = Vec3LengthSquared(view.target - view.eye) <= kFarthest * kFarthest;
    return map.isCinematic || isNear ? view.eye : view.target - direction * kFarthest;
}

// Moves the view so that the eye is above the origin. Sky and water are always drawn around the origin, as if they
// moved with the viewer.
MapView MovedToOrigin(MapView view) {
    const Vec3 aside = {view.eye.x, view.eye.y, 0};
    return {view.eye - aside, view.target - aside, view.up};
}

MapView Mirrored(MapView view, float level) {
    view.eye.z = 2 * level - view.eye.z;
    view.target.z = 2 * level - view.target.z;
    return {view.eye, view.target, kModelUp};  // the reflection ignores the camera's roll
}

void MapLookAt(const MapView& view) {
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, view.eye, view.target, view.up);
}

void CollectTerrain(MapObject& map, VisibleSet set, std::vector<HGrModel>& models) {
    constexpr uint32_t kChunkLevel = 4;
    constexpr int32_t kUnitsPerChunk = kTrnChunkCells;  // signed, because the window may begin outside the map
    const PartitionVisibleBits bits = map.vis.GetBits(kChunkLevel);
    TrnCollectModels(*map.terrain,
                     {bits.sets[set], bits.originColumn / kUnitsPerChunk, bits.originRow / kUnitsPerChunk}, models);
}

// Applies the player's preference: the water mirrors nothing, at most the terrain, what the map asks for, or
// everything.
uint32_t WhatIsMirrored(uint32_t wanted) {
    const uint32_t byPreference[] = {0, wanted & kEnvMirrorsTerrain, wanted, kEnvMirrorsAll};
    return byPreference[s_reflections];
}

void DrawSkyAndWater(MapObject& map, std::vector<HGrModel>& models) {
    const size_t first = models.size();
    GrTransPush(kGrStackView);
    MapLookAt(MovedToOrigin(map.view));
    EnvDraw(*map.environment, map.view.eye, models);
    if (map.seesWater) WaterAddToDrawList(*map.water, models);

    const std::span added = std::span(models).subspan(first);
    GrModelBindViewList(added);
    // Puts the new models into the light zone that is current at this moment.
    MapSetEnvLightPass(MapLightPass::kSunOnly);
    GrModelResetLightZone(added);
    MapSetEnvLightPass(MapLightPass::kDefault);
    GrTransPop(kGrStackView);
}

GrArgb HazeColor(const MapObject& map) { return EnvArgb(EnvGetCurrent(*map.environment).haze.color); }

void Draw(MapObject& map, std::vector<HGrModel>& models, std::vector<HGrModel>* overlay, float seconds,
          bool withDecals) {
    EdCheck(map.updateCount > 0);
    PropsDraw(*map.props, PropsPass::kMain, seconds, map.updateCount, models, overlay);
    ZnDraw(map.zones.get(), ZnPass::kMain, seconds, EnvGetWindStrength(*map.environment), map.updateCount, models);
    if (withDecals) MapOverlaysDraw(map.overlays, seconds, models);  // these have nothing to do with `overlay`
    CollectTerrain(map, kSeen, models);
    if (map.seesWater) ShoreDraw(map.shore, map.vis.GetBits(kShoreVisibilityLevel), models);
    if (s_showsVisibility) map.visDebug.AddBoxes(models);
    PathAddDebugModel(map.path.get(), models);

    GrTransSetOccluders(OccludersCollect(map.occluders, map.view.eye));
    GrModelBindViewList(models);
    if (overlay) GrModelBindViewList(*overlay);
    DrawSkyAndWater(map, models);
    if (s_showsVisibility) map.visDebug.AddOverview(models);
}

void SetHighDetail(bool isOn) {
    const bool hasChanged = Assign(s_hasHighDetail, isOn);
    if (!hasChanged) return;
    EnvSetHazeScale(isOn ? 1.8f : 1);
    const uint32_t multiplier = isOn ? 2 : 1;  // for the distances up to which plants, props and ground are drawn
    ZnSetDetailLevel(multiplier);
    PropsSetDistanceMultiplier(multiplier);
    TrnSetRadiusMultiplier(multiplier);
    TrnLodSetScale(MapIsLoaded() ? MapCurrent().terrain.get() : nullptr, isOn ? 10 : 1);
    // Other code asks for full models, too, so these functions count their calls.
    ModelSetLodBias(isOn);
    ModelSuppressImpostors(isOn);
}

void SetCinematic(MapObject& map, bool isOn) {
    map.isCinematic = isOn;
    TrnSetUpdateBudget(*map.terrain, isOn ? TrnBudget::kCinematic : TrnBudget::kPlay);
    if (!isOn) TrnSetUpdateEnabled(*map.terrain, true);  // the cinematic may have paused this
    PropsSetFading(*map.props, !isOn);
    ZnSetUpdateMode(map.zones.get(), isOn ? ZnCameraMode::kCinematic : ZnCameraMode::kNormal);
    const bool hasMusic = !isOn, hasBackground = true;
    MapSoundEnable(map.sound, hasMusic, hasBackground);
}

}  // namespace

Vec3 MapUpdate(const Vec3& eye, const Vec3& target, float seconds, const Vec3& up) {
    MapObject& map = MapCurrent();
    const MapView view = {eye, target, up};
    const Vec3 direction = eye == target ? kModelForward : MathVec3Normalize(target - eye);
    ++map.updateCount;
    const bool isFirst = map.updateCount == 1;
    const bool seesEverything = std::exchange(map.seesEverythingNext, false);

    MapSoundUpdate(map.sound, {target.x, target.y});
    EnvUpdate(*map.environment, seconds, target, direction);
    UpdateWater(map, seconds, target);
    ShoreUpdate(map.shore, eye, seconds, WaterGetSurface(*map.water));

    const float meanWaterZ = -EnvGetCurrent(*map.environment).water.level;  // WaterGetSurface rises and falls
    const MapVis::Result seen = map.vis.Update(TrnGetHeights(*map.terrain), map.params.rect, eye, meanWaterZ);
    map.seesWater = seen.seesWater;
    if (seesEverything) map.vis.MarkAllVisible();
    // Resets the device, once for each map.
    if (isFirst && GrDeviceExists()) GrDevicePresent(nullptr);

    // If the visible cells had to be found again, this frame has done enough, and the terrain has to wait. After a
    // jump, the plants have to wait, too, until the ground has its light.
    const bool mayTerrainWork = seesEverything || !seen.hasChanged;
    ShareLight(map);
    TrnUpdateFrame(*map.terrain, eye, target, mayTerrainWork);
    PropsUpdate(*map.props, eye, target, EnvGetViewDistance(*map.environment), map.vis.GetBits(kPropsVisibilityLevel));
    if (mayTerrainWork || !ZnIsJump(map.zones.get(), eye))
        ZnUpdate(map.zones.get(), eye, target,
                 {{map.vis.GetBits(0), map.vis.GetBits(1), map.vis.GetBits(2), map.vis.GetBits(3)}});

    SndSetListener(PlaceOfEar(map, view, direction), direction);
    SndUpdate();
    const bool hasMoved = Assign(map.view, view);
    if (hasMoved) map.overlays.hasCameraMoved = true;
    if (s_showsVisibility) map.visDebug.Build(map.vis, *map.terrain, meanWaterZ);
    return direction;
}

void MapDrawPass(std::span<const HGrModel> others, float seconds) {
    MapObject& map = MapCurrent();
    if (!map.seesWater || !map.wantsReflection) return;
    const uint32_t mirrored = WhatIsMirrored(EnvGetCurrent(*map.environment).water.flags);
    const MapView view = Mirrored(map.view, WaterGetSurface(*map.water));
    GrTransPush(kGrStackView);
    MapLookAt(view);
    // The centre of the near plane stands for the place of the mirrored camera.
    ModelViewChanged(GrTransUnprojectPoint(GrDepth::kNear, 0, 0), GrTransUnprojectDirection(0, 0));

    std::vector<HGrModel> models;
    if (mirrored & kEnvMirrorsFigures) models.assign(others.begin(), others.end());
    if (mirrored & kEnvMirrorsProps) {
        PropsDraw(*map.props, PropsPass::kReflection, seconds, map.updateCount, models);
        ZnDraw(map.zones.get(), ZnPass::kReflection, seconds, EnvGetWindStrength(*map.environment), map.updateCount,
               models);
    }
    if (mirrored & kEnvMirrorsTerrain) CollectTerrain(map, kMirrored, models);
    // Occluders and clouds are those around the viewer, not around the mirrored camera.
    GrTransSetOccluders(OccludersCollect(map.occluders, map.view.eye));
    GrModelBindViewList(models);

    const size_t firstOfSky = models.size();
    MapLookAt(MovedToOrigin(view));
    EnvDraw(*map.environment, map.view.eye, models);
    GrModelBindViewList(std::span(models).subspan(firstOfSky));
    WaterRenderReflection(*map.water, models);
    GrTransPop(kGrStackView);
}

std::optional<GrArgb> MapDraw(std::vector<HGrModel>& models, std::vector<HGrModel>* overlay, float seconds) {
    MapObject& map = MapCurrent();
    Draw(map, models, overlay, seconds, kWithDecals);
    return map.seesWater ? std::optional(HazeColor(map)) : std::nullopt;
}

void MapRenderView(const Vec3& eye, const Vec3& target, const Vec3& up, HGrTexture renderTarget) {
    MapObject& map = MapCurrent();
    const MapView before = map.view;
    map.seesEverythingNext = true;
    const Vec3 direction = MapUpdate(eye, target, 0, up);

    // Shows all models in full at once, because there is no later frame in which the rest could appear.
    std::vector<HGrModel> models;
    ModelSuppressImpostors(true);
    MdlSuspendReadiness(true);
    MapDrawPass({}, 0);
    ModelViewChanged(eye, direction);
    Draw(map, models, nullptr, 0, !kWithDecals);
    ModelSuppressImpostors(false);
    MdlSuspendReadiness(false);

    if (renderTarget) {
        GrDeviceSetRenderTarget(nullptr, renderTarget);
        GrDeviceClear(nullptr, kGrClearColor | kGrClearDepth, HazeColor(map));
        GrDeviceRenderModels(nullptr, models);
        GrDeviceFlush(nullptr);
        GrDeviceSetRenderTarget(nullptr, nullptr);
    } else {
        PostProcManagerRender(models, {}, map.seesWater, HazeColor(map));
        GrDeviceFlush(nullptr);  // draws the models now, because the next update changes them
    }
    map.seesEverythingNext = true;  // lets the terrain follow at once, although the view jumps back
    MapUpdate(before.eye, before.target, 0, before.up);
}

void MapBeginCinematic() {
    if (MapObject* map = MapFindFor(__func__)) SetCinematic(*map, true);
}

void MapEndCinematic() {
    if (MapObject* map = MapFind()) SetCinematic(*map, false);
}

int32_t MapGetPref(MapPref pref) {
    EdCheck(pref < MapPref::kHighDetail);
    if (pref == MapPref::kShowVisibility) return s_showsVisibility;
    return pref == MapPref::kReflections ? s_reflections : TrnGetPref(TrnPref::kDetail);
}

void MapSetPref(MapPref pref, int32_t value) {
    switch (pref) {
        case MapPref::kShowVisibility: s_showsVisibility = value == 1; break;
        case MapPref::kReflections:
            s_reflections = value;
            TrnSetPref(TrnPref::kReflections, value);
            break;
        case MapPref::kTerrainDetail: TrnSetPref(TrnPref::kDetail, value); break;
        case MapPref::kHighDetail: SetHighDetail(value != 0); break;
    }
}

void MapApplyTerrainPrefs() {
    if (MapObject* map = MapFind()) TrnApplyPrefs(*map->terrain);
}

// MapTerrainBudget has the values of TrnBudget.
void MapSetTerrainBudgetMode(MapTerrainBudget budget) { TrnSetUpdateBudget(*MapCurrent().terrain, TrnBudget(budget)); }
void MapSetTerrainUpdateFlag(bool isOn) { TrnSetUpdateEnabled(*MapCurrent().terrain, isOn); }
