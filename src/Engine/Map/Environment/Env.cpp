#include "Engine/Map/Environment/Env.h"

#include <cmath>

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Map/Environment/EnvClouds.h"
#include "Engine/Map/Environment/EnvFireworks.h"
#include "Engine/Map/Environment/EnvLight.h"
#include "Engine/Map/Environment/EnvSky.h"
#include "Engine/Model/Model.h"

namespace {

constexpr uint32_t kCellUnits = 16;  // the width of the partition's cells, in world units

float s_hazeScale = 1;
double s_windClock = 0;  // a float would stand still after a day or two

bool HasDevice() { return PropIsInteractive() && GrDeviceExists(); }

}  // namespace

struct EnvLayer {
    EnvLayer(const Vec4& rect, EnvAreas itsAreas, const EnvGround* ground)
        : areas(std::move(itsAreas)), partition(rect, kCellUnits), current(areas.base) {
        for (EnvTaggedEnv& area : areas.local)
            partition.UpdateCircle(&area, area.center, MathFastSqrt(area.outerReachSq));
        if (!PropIsInteractive()) return;
        light.emplace(rect, current);
        clouds.emplace(rect, areas, ground);
    }

    EnvAreas areas;
    Partition<EnvTaggedEnv, &EnvTaggedEnv::place> partition;
    std::vector<EnvSourceWeight> present;  // the areas that the viewer is in
    EnvSources skySources, cloudSources;

    EnvSettings current;
    bool wasUpdated = false;
    float hazeScale = s_hazeScale;
    Vec3 windDirection = {1, 0, 0};

    // These members draw the weather. They are empty in a context that draws nothing.
    std::optional<EnvLight> light;
    std::optional<EnvClouds> clouds;
    std::optional<EnvSky> sky;  // made by the first update, because it depends on the device
    std::optional<EnvFireworks> fireworks;
    std::optional<EnvSettings> baseBeforeFireworks;
};

namespace {

EnvSettings Blend(EnvLayer& env, Vec2 at) {
    env.present.clear();
    constexpr float kAnySize = 16;  // a rectangle without area would find nothing
    env.partition.VisitNear({at.x, at.y, at.x + kAnySize, at.y + kAnySize}, [&](const EnvTaggedEnv* area) {
        if (std::optional<float> weight = EnvTaggedWeight(*area, at); weight && !area->isTemplate)
            env.present.push_back({int32_t(area - env.areas.local.data()), *weight});
    });
    return EnvBlend(env.areas, env.present, env.skySources, env.cloudSources);
}

// Sends only what has changed to the device. The first update sends everything, because the haze was removed together
// with the previous map.
void SendHaze(const EnvLayer& env, const EnvHazeSettings& haze) {
    const EnvHazeSettings& sent = env.current.haze;
    if (!env.wasUpdated || env.hazeScale != s_hazeScale || haze.color != sent.color || haze.start != sent.start ||
        haze.end != sent.end)
        GrDeviceSetHaze(nullptr, EnvArgb(haze.color), haze.start * s_hazeScale, haze.end * s_hazeScale);
    if (!env.wasUpdated || haze.heightLow != sent.heightLow || haze.heightHigh != sent.heightHigh)
        GrDeviceSetHazeHeight(nullptr, -haze.heightLow, -haze.heightHigh);
}

void UpdateWind(EnvLayer& env, const EnvWindSettings& wind, float seconds) {
    if (env.wasUpdated && wind.gust <= 0 && wind == env.current.wind) return;
    s_windClock += seconds;
    // Gusts turn in a pattern that seems random, because the two waves run at different speeds.
    Vec2 swirl =
        Vec2Normalize({float(std::sin(2.223 * s_windClock)), float(std::sin(3.223 * s_windClock + 0.1243123))});
    float alongGround = std::cos(wind.elevation);
    Vec3 steady = {alongGround * std::cos(wind.azimuth), alongGround * std::sin(wind.azimuth),
                   std::sin(wind.elevation)};
    Vec3 gusty = steady + (Vec3{swirl.x, swirl.y, 0} - steady) * wind.gust;
    env.windDirection = steady;
    ModelSetWind(Vec3Normalize(gusty) * wind.strength);
}

void Show(EnvLayer& env, const EnvSettings& now, float seconds, const Vec3& viewDirection) {
    constexpr uint32_t kNormalGlow = 0;
    PostProcSetMode(kNormalGlow, now.grading.amount);
    PostProcSetTintRest(EnvArgb(now.grading.tint), {now.grading.tintShare, now.grading.ownColors});
    PostProcUpdate(seconds);
    SendHaze(env, now.haze);

    const bool haveCloudSourcesChanged = env.cloudSources.KeepStrongestTwo(),
               haveSkySourcesChanged = env.skySources.KeepStrongestTwo();
    env.clouds->Update(env.cloudSources, haveCloudSourcesChanged, seconds, env.windDirection);
    env.light->Update(viewDirection, env.current, now);
    if (!env.sky) env.sky.emplace(env.areas, now);
    env.sky->Update(env.skySources, haveSkySourcesChanged, seconds, env.current, now);
}

}  // namespace

EnvLayer* EnvCreate(const Vec4& rect) { return new EnvLayer(rect, {}, nullptr); }

EnvLayer* EnvImport(const Vec4& rect, ByteCursor data, MapFileList files, const EnvGround* ground) {
    std::optional<EnvAreas> areas = EnvDataImport(data, files);
    return areas ? new EnvLayer(rect, std::move(*areas), ground) : nullptr;
}

void EnvDestroy(EnvLayer* env) {
    // If this layer was never shown, for example because its map failed to load, the screen still shows the weather of
    // the current map, which has to stay.
    if (env->wasUpdated && HasDevice()) {
        GrDeviceSetHaze(nullptr, 0, 0, 0);
        GrDeviceSetHazeHeight(nullptr, 0, 0);
        PostProcReset();
    }
    delete env;
}

void EnvUpdate(EnvLayer& env, float seconds, const Vec3& position, const Vec3& viewDirection) {
    if (env.fireworks) env.fireworks->Update(seconds, viewDirection);
    EnvSettings now = Blend(env, {position.x, position.y});
    UpdateWind(env, now.wind, seconds);
    if (env.light && HasDevice()) Show(env, now, seconds, viewDirection);
    env.current = std::move(now);
    env.hazeScale = s_hazeScale;
    env.wasUpdated = true;
}

void EnvDraw(EnvLayer& env, const Vec3& eye, std::vector<HGrModel>& models) {
    if (!env.sky) return;
    env.clouds->Draw(env.cloudSources, eye, models);
    env.sky->Draw(env.current.sky, models);
    if (env.fireworks) models.push_back(env.fireworks->Model());
}

const EnvSettings& EnvGetCurrent(const EnvLayer& env) { return env.current; }
const EnvSettings& EnvGetBase(const EnvLayer& env) { return env.areas.base; }
float EnvGetViewDistance(const EnvLayer& env) { return env.current.haze.end * env.hazeScale; }
Vec3 EnvGetLightDirection(const EnvLayer& env) { return EnvLightDirection(env.current.lightElevation); }
Vec2 EnvGetWindDirection(const EnvLayer& env) { return Vec2Normalize({env.windDirection.x, env.windDirection.y}); }
float EnvGetWindStrength(const EnvLayer& env) { return env.current.wind.strength * 0.00125f; }  // at most 1.25

HGrLightZone EnvLightGetZone(const EnvLayer& env, uint32_t kind) {
    return env.light ? env.light->MakeZoneCurrent(kind) : nullptr;
}

void EnvSetHazeScale(float scale) { s_hazeScale = std::max(scale, 0.1f); }

void EnvFade(EnvLayer& env, uint32_t sourceTag, uint32_t targetTag) {
    auto indexOf = [&](uint32_t tag) {
        auto found = env.areas.indexOfTag.find(tag);
        return found == env.areas.indexOfTag.end() ? kEnvBase : found->second;
    };
    if (indexOf(targetTag) == kEnvBase)  // the tag is unknown, or means the base settings, which can't be copied
        return LogPrintf(kLogProblem, "EnvFade() could not find tagged environment %u", targetTag);
    const int32_t source = indexOf(sourceTag);
    EnvSettings& changed =
        source == kEnvBase && env.baseBeforeFireworks ? *env.baseBeforeFireworks : env.areas.Of(source);
    changed = env.areas.Of(indexOf(targetTag));
    env.skySources.Invalidate();
    env.cloudSources.Invalidate();
}

void EnvFireworksStart(EnvLayer& env, std::span<const EnvFileName, 4> textures, const EnvFileName& skyTexture,
                       const EnvFileName& sound, uint32_t paletteKind) {
    if (env.baseBeforeFireworks) return;
    env.baseBeforeFireworks = env.areas.base;
    EnvSettingsApplyShowNight(env.areas.base);
    env.skySources.Invalidate();
    if (PropIsInteractive()) env.fireworks.emplace(textures, sound, paletteKind);
    if (env.sky) env.sky->LoadTexture(skyTexture);  // only loads the texture: the sky keeps its own
}

void EnvFireworksStop(EnvLayer& env) {
    if (!env.baseBeforeFireworks) return;
    env.fireworks.reset();
    env.areas.base = *std::exchange(env.baseBeforeFireworks, {});
    env.skySources.Invalidate();
    env.cloudSources.Invalidate();  // EnvFade may have changed the clouds during the fireworks
}
