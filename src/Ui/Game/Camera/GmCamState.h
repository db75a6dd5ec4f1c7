// The camera's orbit around the point that it looks at: where it is, where it should be, and how it gets there. The
// modes steer it, and GmCamState keeps it above the ground.
#pragma once

#include <numbers>

#include "Ui/Game/Camera/GmCam.h"

constexpr float kGmPi = std::numbers::pi_v<float>;
constexpr float kGmUnset = kAgInfinity;  // for angles and points: unknown; for timers: never
constexpr float kGmCamFov = 1.3089969f;  // 75°
constexpr float kGmCamUsualRate = 1.5f;  // how fast the orbit approaches its target, per second

float GmAngleOf(Vec2 direction);
float GmAngleWrap(float angle);  // into the range from -pi to pi
constexpr Vec2 GmFlat(const Vec3& v) { return {v.x, v.y}; }

struct GmCamPointSmoother {
    bool IsSet() const { return current.x != kGmUnset; }
    void Jump(const Vec3& point) { current = goal = point; }
    void Approach(const Vec3& point, float seconds, float rate, float mostSpeed = kAgInfinity);
    // Moves to `point` smoothly but fast. If `point` is far from the last one, jumps there.
    void Follow(const Vec3& point, float seconds);
    // Like Follow, but on an arc around `center`.
    void FollowAround(const Vec3& center, const Vec3& point, float seconds);

    Vec3 current = Vec3Splat(kGmUnset), goal = Vec3Splat(kGmUnset);
};

// The pitch that suits a distance: the farther away, the more steeply the camera looks down.
struct GmCamPitchCurve {
    float At(float distance) const;

    float nearPitch = -kGmPi / 8, farPitch = kGmPi / 6;
    float near = 25, far = 750;
};

struct GmCamState {
    struct Orbit {
        float yaw = kGmUnset, pitch = 0.224f, distance = 400;
        float height = 0;  // added to the z of the point that the camera looks at
    };
    struct Limits {
        float least = 25, most = 750;
    };
    // Seconds since the last turn, input, order and so on.
    struct Timers {
        float turn = kGmUnset, input = kGmUnset, order = kGmUnset, interaction = kGmUnset, zoom = kGmUnset;
        float reset = 0;
    };
    enum Ease { kEased, kAtOnce };

    void Reset();  // keeps the distance and the pitch that the player chose
    void Update(float seconds, float rate, const Vec3& point, Vec2 facing);
    void SetView(const GmCamView& view, float seconds, bool isSmoothed);

    void SetYaw(float yaw, Ease ease = kEased);
    void AddYaw(float angle, Ease ease);
    void AddPitch(float angle, Ease ease);
    void AddDistance(float distance, Ease ease);
    float GetSeenYaw() const;  // may be kGmUnset

    // Modes in which the player only watches call Borrow to use the orbit with their own pitch curve. The next mode
    // that the player steers restores the player's view.
    void Borrow(const GmCamPitchCurve& itsCurve, float distance);
    void RestoreView();

    Orbit current = {.pitch = 0}, target, stored;
    Limits limits;
    GmCamPitchCurve curve;
    bool isPitchFree = false;  // the player has chosen the pitch, so `curve` isn't used
    bool isStoredPitchFree = false;
    bool isFreeLook = false, invertsY = false;
    bool ignoresSight = false;   // the eye is moved neither in front of obstacles nor away from ground that is close
    bool staysHigh = false;      // the eye is kept high above the ground, instead of looking down more steeply
    bool ignoresGround = false;  // the eye neither stays high nor looks down more steeply
    bool remembersView = false;  // changes to the view also go into `stored`
    float lastRate = kGmCamUsualRate;
    Timers since;

    GmCamPointSmoother eye, reverseEye, lookAt;
    float fov = kGmCamFov;

    bool isFirstPerson = false;
    float stepsOutward = 0;   // counts quick steps of the wheel, which end the first-person view
    uint32_t flightKeys = 0;  // GmCamFlightKey
    float flightSpeedScale = 1;
};

// Returns `pitch`, or a steeper pitch if the ground would otherwise hide `lookAt` from an eye at this distance.
float GmCamClampPitch(const Vec3& lookAt, Vec2 direction, float pitch, float distance);
Vec3 GmCamClearTerrain(const Vec3& eye, float radius);  // lifts the eye until a ball around it is above the ground
