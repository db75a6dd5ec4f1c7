#include "Ui/Game/Camera/GmCamState.h"

#include <algorithm>
#include <cmath>

#include "Engine/Map/Map.h"

namespace {

constexpr float kLeap = 500;  // if a point moves at least this far at once, the camera jumps there
constexpr float kFollowRate = 10;
constexpr float kSteepest = 0.9424778f;  // 54°
constexpr float kAboveSea = -20;         // a z coordinate
constexpr float kLeastAboveGround = 100;
constexpr float kMostBelowLookAt = 60;
constexpr float kNearestTested = 55;  // an eye that is closer isn't moved away from obstacles
constexpr float kEyeRadius = 50;

float Share(float seconds, float rate) { return std::clamp(seconds * rate, 0.0f, 1.0f); }
Vec3 Between(const Vec3& from, const Vec3& to, float share) { return from + (to - from) * share; }

struct Polar {
    explicit Polar(const Vec3& v)
        : distance(Vec3Length(v)), yaw(GmAngleOf(GmFlat(v))), pitch(std::atan2(v.z, std::hypot(v.x, v.y))) {}
    Polar(float itsDistance, float itsYaw, float itsPitch) : distance(itsDistance), yaw(itsYaw), pitch(itsPitch) {}
    Vec3 ToVector() const {
        return Vec3{std::cos(pitch) * std::cos(yaw), std::cos(pitch) * std::sin(yaw), std::sin(pitch)} * distance;
    }
    float distance, yaw, pitch;
};

void EaseOrbit(GmCamState& state, float seconds, float rate) {
    // After a mode with another rate, returns to the usual rate gradually.
    if (rate == kGmCamUsualRate) rate = std::lerp(state.lastRate, rate, std::min(seconds, 1.0f));
    state.lastRate = rate;

    GmCamState::Orbit &current = state.current, &target = state.target;
    target.distance = std::clamp(target.distance, state.distanceLimits.least, state.distanceLimits.most);
    if (!state.isPitchChosen) target.pitch = state.curve.At(target.distance);
    using Orbit = GmCamState::Orbit;
    for (float Orbit::*value : {&Orbit::yaw, &Orbit::pitch, &Orbit::distance, &Orbit::height})
        current.*value += (target.*value - current.*value) * Share(seconds, rate);

    // An eye that looks up comes closer, so that it isn't too far below the look-at point.
    if (state.isPitchChosen && current.pitch < 0) {
        const float farthest = kMostBelowLookAt / std::max(-std::sin(current.pitch), 0.001f);
        current.distance = std::max(state.distanceLimits.least, std::min(current.distance, farthest));
    }
}

Vec3 PlaceEye(const GmCamState& state, const Vec3& lookAt, float yaw) {
    float pitch = state.current.pitch;
    if (state.groundRule == GmCamState::kLooksDownMore)
        pitch = GmCamPitchToSeeOverGround(lookAt, {std::cos(yaw), std::sin(yaw)}, pitch, state.current.distance);
    Vec3 eye = lookAt - Polar(state.current.distance, yaw, pitch).ToVector();
    if (state.groundRule == GmCamState::kStaysHigh) {
        const Vec4 map = MapGetRect();  // an eye outside the map uses the ground just inside its edge
        const MapPoint below = {std::clamp(eye.x, map.x + 1, map.z - 1), std::clamp(eye.y, map.y + 1, map.w - 1)};
        eye.z = std::min(eye.z, MapGetAltitude(below, 0) - kLeastAboveGround);
    }
    return eye;
}

}  // namespace

float GmAngleOf(Vec2 direction) { return std::atan2(direction.y, direction.x); }
float GmAngleWrapToPi(float angle) { return std::remainder(angle, 2 * kGmPi); }

void GmCamPointSmoother::Approach(const Vec3& point, float seconds, float rate, float mostSpeed) {
    if (!IsSet()) return JumpTo(point);
    goal = point;
    const float way = Vec3Length(goal - current);
    float share = Share(seconds, rate);
    if (way * share > mostSpeed * seconds) share = mostSpeed * seconds / way;
    current = Between(current, goal, share);
}

void GmCamPointSmoother::Follow(const Vec3& point, float seconds) {
    if (Vec3Length(point - goal) >= kLeap) return JumpTo(point);
    Approach(point, seconds, kFollowRate);
}

void GmCamPointSmoother::FollowAround(const Vec3& center, const Vec3& point, float seconds) {
    if (Vec3Length(point - goal) >= kLeap) return JumpTo(point);
    goal = point;
    const Polar from(current - center), to(goal - center);
    const float share = Share(seconds, kFollowRate);
    const Polar now(std::lerp(from.distance, to.distance, share), from.yaw + GmAngleWrapToPi(to.yaw - from.yaw) * share,
                    std::lerp(from.pitch, to.pitch, share));
    current = center + now.ToVector();
}

float GmCamPitchCurve::At(float distance) const {
    if (distance < nearDistance) return 0;  // first person: look straight ahead, not at the sky
    constexpr float kExponent = 0.35f;      // below 1, so that the pitch changes most at small distances
    const auto bend = [this](float d) { return std::pow(d + 1 - nearDistance, kExponent) - 1; };
    return std::lerp(nearPitch, farPitch, std::min(bend(distance) / bend(farDistance), 1.0f));
}

void GmCamState::Reset() {
    current.yaw = target.yaw = stored.yaw = kGmUnset;
    target.height = 0;
    lastRate = kGmCamUsualRate;
    since.reset = 0;
    isFreeLook = false;
    fov = kGmCamFov;
    eye = reverseEye = lookAt = {};
}

void GmCamState::Update(float seconds, float rate, const Vec3& point, Vec2 facing) {
    if (target.yaw == kGmUnset) target.yaw = GmAngleOf(facing);
    if (current.yaw == kGmUnset) current.yaw = target.yaw;
    if (stored.yaw == kGmUnset) stored.yaw = target.yaw;
    EaseOrbit(*this, seconds, rate);

    Vec3 center = {point.x, point.y, std::min(point.z + current.height, kAboveSea)};
    Vec3 behind = PlaceEye(*this, center, current.yaw), inFront = PlaceEye(*this, center, current.yaw + kGmPi);
    // Lifts both eyes and the look-at point if an eye would be too low over the sea.
    const float lift = std::min({kAboveSea - behind.z, kAboveSea - inFront.z, 0.0f});
    for (Vec3* lifted : {&center, &behind, &inFront}) lifted->z += lift;

    // The reverse view doesn't avoid obstacles.
    if (avoidsObstacles && current.distance > kNearestTested) {
        float freeShare;
        const bool isBlocked = MapQuerySight(center, behind, kMapSightCamera, freeShare);
        if (isBlocked) behind = Between(center, behind, freeShare);
        behind = GmCamClearTerrain(behind, kEyeRadius);
    }

    eye.Follow(behind, seconds);
    reverseEye.Follow(inFront, seconds);
    lookAt.Follow(center, seconds);
    fov = std::lerp(fov, kGmCamFov, Share(seconds, kFollowRate));
    for (float* timer : {&since.turn, &since.input, &since.order, &since.selection, &since.zoom, &since.reset})
        *timer += seconds;
}

void GmCamState::FollowView(const GmCamView& view, float seconds, bool isSmoothed) {
    const Vec3 opposite = {2 * view.lookAt.x - view.eye.x, 2 * view.lookAt.y - view.eye.y, view.eye.z};
    if (isSmoothed) {
        eye.FollowAround(view.lookAt, view.eye, seconds);
        reverseEye.FollowAround(view.lookAt, opposite, seconds);
        lookAt.Follow(view.lookAt, seconds);
    } else {
        eye.JumpTo(view.eye);
        reverseEye.JumpTo(opposite);
        lookAt.JumpTo(view.lookAt);
    }
    fov = std::lerp(fov, view.fov, isSmoothed ? Share(seconds, kFollowRate) : 1);
}

void GmCamState::SetYaw(float yaw, Ease ease) {
    target.yaw = yaw;
    if (remembersView) stored.yaw = yaw;
    if (yaw == kGmUnset) return;
    if (ease == kAtOnce)
        current.yaw = yaw;
    else if (current.yaw != kGmUnset)
        current.yaw = yaw + GmAngleWrapToPi(current.yaw - yaw);  // turns the shorter way
}

void GmCamState::AddYaw(float angle, Ease ease) {
    if (target.yaw != kGmUnset) SetYaw(GmAngleWrapToPi(target.yaw + angle), ease);
}

void GmCamState::AddPitch(float angle, Ease ease) {
    isPitchChosen = true;
    target.pitch = std::clamp(target.pitch + angle, -kSteepest, kSteepest);
    if (remembersView) stored.pitch = target.pitch;
    if (ease == kAtOnce) current.pitch = target.pitch;
}

void GmCamState::AddDistance(float distance, Ease ease) {
    target.distance = std::clamp(target.distance + distance, distanceLimits.least, distanceLimits.most);
    if (remembersView) stored.distance = target.distance;
    if (ease == kAtOnce) current.distance = target.distance;
}

float GmCamState::GetSeenYaw() const {
    return eye.IsSet() ? GmAngleOf(GmFlat(lookAt.current - eye.current)) : kGmUnset;
}

void GmCamState::OverridePlayerView(const GmCamPitchCurve& itsCurve, float distance) {
    curve = itsCurve;
    if (remembersView) isStoredPitchChosen = isPitchChosen;
    isPitchChosen = false;
    remembersView = false;  // from here on, `stored` keeps the player's view
    target.height = 0;
    target.distance = distance;
    SetYaw(GetSeenYaw());
}

void GmCamState::RestorePlayerView() {
    curve = {};
    const bool wasOverridden = !std::exchange(remembersView, true);
    if (wasOverridden) {  // otherwise, `target` still has the player's pitch
        isPitchChosen = isStoredPitchChosen;
        target.pitch = stored.pitch;
    }
    target.height = 0;
    target.distance = stored.distance;  // the last mode's limits may have changed it
    SetYaw(stored.yaw);
}
