// The arithmetic of shadows: how large a silhouette is, from where it is drawn, and how dark the shadow is.
#pragma once

#include "Engine/Map/Map.h"

// A cylinder around a moving figure. It grows at once, with room to spare, and shrinks only after a long while.
class AvShadowExtent {
public:
    static constexpr float kMostRadius = 150, kMostHeight = 200;

    // Call this once per frame. Returns true if the extent has changed.
    bool Fit(float measuredRadius, float measuredHeight);
    bool IsEmpty() const { return radius <= 0; }

    float radius = 0, height = 0;

private:
    float m_radiusSeen = 0, m_heightSeen = 0;  // the maximum since the extent last changed
    uint32_t m_frames = 0;
};

struct AvShadowCamera {
    GrRect window;
    Vec3 eye, target;
};

// The sun shines along the x axis. For shadows, its elevation is limited to the range from 40 to 85 degrees.
class AvShadowSun {
public:
    static constexpr float kDistance = 12500;

    explicit AvShadowSun(float elevation);                // in radians
    Vec4 GroundRect(const AvShadowExtent& extent) const;  // the rectangle that the shadow covers, relative to the feet
    AvShadowCamera CameraFor(const AvShadowExtent& extent, const Vec3& feet) const;

private:
    float m_sin, m_cos;
};

float AvShadowStrengthAt(float cameraDistance);
GrArgb AvShadowDarkening(const MapEnvLight& light, float strength);
