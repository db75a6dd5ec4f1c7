// The camera's orbit around the point that it looks at: where it is, where it should be, and how it gets there. The
// modes steer it, and GmCamState keeps it above the ground.
#pragma once

#include <numbers>

#include "Ui/Game/Camera/GmCam.h"

constexpr float kGmPi = std::numbers::pi_v<float>;
constexpr float kGmUnset = kAgInfinity;                    // for angles and points: unknown; for timers: never
constexpr float kGmCamFov = 1.3089969f;                    // 75°
constexpr float kGmCamUsualPitch = 0.224f;                 // 13°, looking down
constexpr float kGmCamUsualRate = 1.5f;                    // how fast the orbit approaches its target, per second
constexpr float kGmCamNearest = 25, kGmCamFarthest = 750;  // usual limits of the distance to the look-at point

float GmAngleOf(Vec2 direction);
float GmAngleWrapToPi(float angle);  // into the range from -pi to pi
constexpr Vec2 GmFlat(const Vec3& v) { return {v.x, v.y}; }

struct GmCamPointSmoother {
    bool IsSet() const { return current.x != kGmUnset; }
    void JumpTo(const Vec3& point) { current = goal = point; }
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
    float nearDistance = kGmCamNearest, farDistance = kGmCamFarthest;
};

struct GmCamState {
    struct Orbit {
        float yaw = kGmUnset, pitch = kGmCamUsualPitch, distance = 400;
        float height = 0;  // added to the z of the point that the camera looks at
    };
    struct DistanceLimits {
        float least = kGmCamNearest, most = kGmCamFarthest;
    };
    // Seconds since the player last turned by keys, moved the camera in any way, gave an order with the mouse, selected
    // an agent with it, or zoomed, and since the last reset.
    struct Timers {
        float turn = kGmUnset, input = kGmUnset, order = kGmUnset, selection = kGmUnset, zoom = kGmUnset;
        float reset = 0;
    };
    enum Ease { kEased, kAtOnce };
    enum GroundRule {
        kLooksDownMore,  // if the ground would hide the look-at point, the camera looks down more steeply
        kStaysHigh,      // the eye is always high above the ground
        kIgnoresGround,
    };

    void Reset();  // keeps the distance and the pitch that the player chose
    // Moves the camera for one rendered frame, so that it looks at `point`. After a reset, it begins by looking along
    // `facing`.
    void Update(float seconds, float rate, const Vec3& point, Vec2 facing);
    // Moves the camera for one rendered frame, towards `view` or, unless `isSmoothed` is true, to it at once.
    void FollowView(const GmCamView& view, float seconds, bool isSmoothed);

    void SetYaw(float yaw, Ease ease = kEased);
    void AddYaw(float angle, Ease ease);
    void AddPitch(float angle, Ease ease);  // also sets isPitchChosen
    void AddDistance(float distance, Ease ease);
    // Returns the direction in which the eye looks now. It follows `current` with a delay. May be kGmUnset.
    float GetSeenYaw() const;

    // Modes in which the player only watches call OverridePlayerView to use the orbit with their own pitch curve. The
    // next mode that the player steers calls RestorePlayerView.
    void OverridePlayerView(const GmCamPitchCurve& itsCurve, float distance);
    void RestorePlayerView();

    Orbit current = {.pitch = 0};  // at first, the camera looks straight ahead, and then tilts
    Orbit target, stored;
    DistanceLimits distanceLimits;
    GmCamPitchCurve curve;
    bool isPitchChosen = false;  // the player has chosen the pitch, so `curve` isn't used
    bool isStoredPitchChosen = false;
    bool isFreeLook = false, invertsY = false;
    GroundRule groundRule = kLooksDownMore;
    bool avoidsObstacles = true;  // moves the eye in front of things that hide the look-at point, and out of hillsides
    bool remembersView = false;   // changes to the view also go into `stored`
    float lastRate = kGmCamUsualRate;
    Timers since;

    GmCamPointSmoother eye, lookAt;
    GmCamPointSmoother reverseEye;  // the eye while the player looks back
    float fov = kGmCamFov;

    bool isFirstPerson = false;
    float stepsOutward = 0;   // counts quick steps of the wheel, which end the first-person view
    uint32_t flightKeys = 0;  // GmCamFlightKey
    float flightSpeedScale = 1;
};

// Returns `pitch`, or a steeper pitch if the ground would otherwise hide `lookAt` from an eye at this distance.
float GmCamPitchToSeeOverGround(const Vec3& lookAt, Vec2 direction, float pitch, float distance);
Vec3 GmCamClearTerrain(const Vec3& eye, float radius);  // lifts the eye until a ball around it is above the ground
