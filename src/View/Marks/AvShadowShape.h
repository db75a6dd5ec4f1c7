// The arithmetic of shadows: how large a figure's picture must be, where the sun sees it from, and how dark it is.
#pragma once

#include "Engine/Map/Map.h"

// A cylinder around a moving figure. It grows at once, with room to spare, and shrinks only after a long while.
class AvShadowExtent {
public:
    static constexpr float kMostRadius = 150, kMostHeight = 200;

    bool Fit(float measuredRadius, float measuredHeight);  // once a frame. True: it has changed
    bool IsEmpty() const { return radius <= 0; }

    float radius = 0, height = 0;

private:
    float m_radiusSeen = 0, m_heightSeen = 0;  // the most since it last changed
    uint32_t m_frames = 0;
};

struct AvShadowCamera {
    GrRect window;
    Vec3 eye, target;
};

// It shines along the x axis. Shadows take it as neither very low nor straight above.
class AvShadowSun {
public:
    static constexpr float kDistance = 12500;

    explicit AvShadowSun(float elevation);
    Vec4 GroundRect(const AvShadowExtent& extent) const;  // around the figure's feet
    AvShadowCamera CameraFor(const AvShadowExtent& extent, const Vec3& feet) const;

private:
    float m_sin, m_cos;
};

float AvShadowStrengthAt(float cameraDistance);
GrArgb AvShadowColor(const MapEnvLight& light, float strength);
