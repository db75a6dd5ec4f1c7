// Draws the visible plants. They fade out in the distance, and large ones also while they hide the camera's target.
#include <cmath>
#include <numbers>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Map/Zones/ZnLayer.h"

using namespace IZones;

namespace {

constexpr float kSpeeds[] = {1.0f, 1.01f, 0.99f, 1.005f};  // so that neighbours don't move in step
constexpr uint32_t kFirstLevelBlockingView = 2;
constexpr float kTooLowToBlockView = 36;
constexpr float kSeeThrough = 0.2f;
constexpr float kFadeOutRate = 2, kFadeInRate = 4;  // per second
constexpr float kReturnSeconds = 0.5f;
constexpr float kClusterFadeLength = 768;
constexpr float kTurn = 2 * std::numbers::pi_v<float>;

float EyeDistanceSq(const ZnLayer& layer, Vec2 place) {
    Vec2 away = place - Vec2{layer.eye->x, layer.eye->y};
    return Vec2Dot(away, away);
}
Vec2 PlaceOf(const Instance& plant) { return {plant.position.x, plant.position.y}; }

float FadeByDistance(float distance, float near, float far) {
    return std::clamp((far - distance) / (far - near), 0.0f, 1.0f);
}
uint8_t ToByte(float alpha) { return uint8_t(MathRoundUInt(alpha * 255)); }

bool HidesTarget(const ZnLayer& layer, const Instance& plant, std::span<const HGrModel> itsModels) {
    const ModelInfo& info = *plant.kind->model;
    const bool isTall = info.height > kTooLowToBlockView;
    if (layer.mode == ZnCameraMode::kCinematic || info.staysOpaque || !isTall) return false;
    Vec3 eye = *layer.eye, view = layer.target - eye;
    float enters, leaves, depth = Vec3Length(view);
    // The height also serves as the radius, because few plants are wider than they are high.
    return MathIntersectLineCircle2d({PlaceOf(plant), info.height}, {eye.x, eye.y}, {view.x, view.y}, enters, leaves) &&
           std::ranges::any_of(itsModels, [&](HGrModel model) {
               return GrModelIntersectRay(model, eye, MathVec3Normalize(view), 0, depth);
           });
}

void Fade(const ZnLayer& layer, Instance& plant, float seconds, std::span<const HGrModel> itsModels) {
    float before = plant.alpha, near = plant.group->fadeStart, distanceSq = EyeDistanceSq(layer, PlaceOf(plant));
    if (distanceSq > near * near)
        plant.alpha = FadeByDistance(MathFastSqrt(distanceSq), near, layer.reach.FadeEndDistance(plant.group->level));
    else if (plant.group->level < kFirstLevelBlockingView)
        plant.alpha = 1;
    else
        ZnFadeForView(plant, HidesTarget(layer, plant, itsModels), seconds);
    if (plant.alpha != before) ModelSetAlpha(plant.model, ToByte(plant.alpha));
}

void DrawInstances(ZnLayer& layer, ZnPass pass, float seconds, uint32_t frame, std::vector<HGrModel>& drawn) {
    bool isMain = pass == ZnPass::kMain;
    uint32_t speedIndex = frame;  // begins with another one in each frame, so that no plant is always the fastest
    for (Instance* plant : layer.visible[size_t(pass)].instances) {
        float far = layer.reach.FadeEndDistance(plant->group->level);
        // The reflection also shows plants that are too far away for the main picture.
        if (isMain && !(EyeDistanceSq(layer, PlaceOf(*plant)) < far * far)) continue;
        float step = 0;  // stays 0 if another pass has moved the plant in this frame
        if (Assign(plant->drawnIn, frame)) step = seconds * kSpeeds[++speedIndex % std::size(kSpeeds)];
        size_t first = drawn.size();
        ModelUpdate(plant->model, &drawn, step, isMain ? 0 : uint32_t(kModelKeepLod));
        if (isMain) Fade(layer, *plant, seconds, std::span(drawn).subspan(first));
    }
}

void DrawClusters(ZnLayer& layer, ZnPass pass, std::vector<HGrModel>& drawn) {
    float far = layer.reach.FadeEndDistance(0), near = far - kClusterFadeLength;
    for (Cluster* cluster : layer.visible[size_t(pass)].clusters) {
        float distanceSq = EyeDistanceSq(layer, cluster->center);
        float alpha = distanceSq > far * far      ? 0
                      : distanceSq <= near * near ? 1
                                                  : FadeByDistance(MathFastSqrt(distanceSq), near, far);
        cluster->Draw(ToByte(alpha), drawn);
    }
}

void Sway(ZnLayer& layer, float angle) {
    constexpr float kWaveDensity = 16, kStrength = 0.2f;
    layer.swayPhase = std::fmod(angle + layer.swayPhase, kTurn);
    if (layer.clusterMaker) GrDeviceSetShaderConstant(kSwayConstant, {kWaveDensity, kStrength, 0, layer.swayPhase});
}

}  // namespace

float IZones::ZnInstanceInitialAlpha(const ZnLayer& layer, const Instance& plant) {
    EdCheck(plant.group->level > 0);
    return FadeByDistance(std::sqrt(EyeDistanceSq(layer, PlaceOf(plant))), plant.group->fadeStart,
                          layer.reach.FadeEndDistance(plant.group->level));
}

// The same timer is used for both delays: it runs down before the plant fades, and up before it returns.
void IZones::ZnFadeForView(Instance& plant, bool hidesTarget, float seconds) {
    if (hidesTarget) {
        if (plant.fadeDelay != 0)
            plant.fadeDelay = std::max(0.0f, plant.fadeDelay - seconds);
        else if (plant.alpha > kSeeThrough)
            plant.alpha = std::max(kSeeThrough, plant.alpha - kFadeOutRate * seconds);
    } else if (plant.fadeDelay < kReturnSeconds) {
        plant.fadeDelay = std::min(kReturnSeconds, plant.fadeDelay + seconds);
    } else if (plant.alpha < 1) {
        plant.alpha = std::min(1.0f, plant.alpha + kFadeInRate * seconds);
        if (plant.alpha == 1) plant.fadeDelay = kFadeDelaySeconds;
    }
}

void ZnDraw(ZnLayer* layer, ZnPass pass, float seconds, float windStrength, uint32_t frame,
            std::vector<HGrModel>& drawn) {
    DrawInstances(*layer, pass, seconds, frame, drawn);
    DrawClusters(*layer, pass, drawn);
    if (Assign(layer->swayedIn, frame)) Sway(*layer, seconds * windStrength);
}
