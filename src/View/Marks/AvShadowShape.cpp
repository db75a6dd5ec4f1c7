#include "View/Marks/AvShadowShape.h"

#include <algorithm>
#include <cmath>

#include "View/Marks/AvShadow.h"

bool AvShadowExtent::Fit(float measuredRadius, float measuredHeight) {
    constexpr float kSpare = 10;
    constexpr uint32_t kFramesToShrink = 500;
    const float newRadius = std::min(measuredRadius, kMostRadius), newHeight = std::min(measuredHeight, kMostHeight);
    if (newRadius > radius || newHeight > height) {
        if (newRadius > radius) radius = newRadius + kSpare;
        if (newHeight > height) height = newHeight + kSpare;
    } else {
        m_radiusSeen = std::max(m_radiusSeen, newRadius);
        m_heightSeen = std::max(m_heightSeen, newHeight);
        if (++m_frames < kFramesToShrink) return false;
        radius = m_radiusSeen;
        height = m_heightSeen;
    }
    m_radiusSeen = m_heightSeen = 0;
    m_frames = 0;
    return true;
}

AvShadowSun::AvShadowSun(float elevation) {
    elevation = std::clamp(elevation, 40 * kMathDegree, 85 * kMathDegree);
    m_sin = std::sin(elevation);
    m_cos = std::cos(elevation);
}

Vec4 AvShadowSun::GroundRect(const AvShadowExtent& extent) const {
    return {-extent.radius, -extent.radius, m_cos / m_sin * extent.height + extent.radius, extent.radius};
}

AvShadowCamera AvShadowSun::CameraFor(const AvShadowExtent& extent, const Vec3& feet) const {
    const float halfWidth = m_cos * extent.height / 2 + m_sin * extent.radius;
    const Vec3 middle = {feet.x, feet.y, feet.z - extent.height / 2};
    return {{-halfWidth, -extent.radius, halfWidth, extent.radius}, middle - Vec3{m_cos, 0, m_sin} * kDistance, middle};
}

float AvShadowStrengthAt(float cameraDistance) {
    constexpr float kFadesOver = 500;
    return std::clamp((kAvShadowDistance - cameraDistance) / kFadesOver, 0.0f, 1.0f);
}

GrArgb AvShadowDarkening(const MapEnvLight& light, float strength) {
    const GrColorBytes &sun = light.mainColor, &ambient = light.ambientColor;
    // The luminance of sunlight, with the usual weights of the three colours.
    const float sunShare =
        (0.072169f * sun.blue + 0.71516f * sun.green + 0.212671f * sun.red) * light.mainIntensity / 255;
    // The stronger the sun, the less the ambient light brightens its shadows.
    const float ambientShare = std::clamp(1 - sunShare + light.ambientIntensity, 0.0f, 0.75f);
    auto taken = [&](uint8_t ambientPart) { return MathRoundUInt((255 - ambientPart * ambientShare) * strength); };
    return 0xFF000000 | taken(ambient.red) << 16 | taken(ambient.green) << 8 | taken(ambient.blue);
}
