#include "Engine/Map/Environment/EnvLight.h"

#include <cmath>

namespace {

constexpr GrColorBytes kWhite = {255, 255, 255};
constexpr float kFillShare = 0.35f;
constexpr uint32_t kLampCellUnits = 32;  // the width of the cells that lamps are sorted into, in world units

}  // namespace

Vec3 EnvLightDirection(float elevation) { return {std::cos(elevation), 0, std::sin(elevation)}; }

// Returns the opposite of `viewDirection`, tilted by 60 degrees so that the light comes from above.
Vec3 EnvFillDirection(const Vec3& viewDirection) {
    constexpr float kCos = 0.5f, kSin = 0.8660254f;
    Vec3 axis = Vec3Normalize({viewDirection.y, -viewDirection.x, 0}), back = -viewDirection;
    return back * kCos - Vec3Cross(axis, back) * kSin;
}

EnvLight::EnvLight(const Vec4& rect, const EnvSettings& settings)
    : m_fillZone(GrLightZoneCreate(0)),
      m_sunZone(GrLightZoneCreate(kGrZoneExclusive)),
      m_main(GrLightCreate(GrLightKind::kDirectional, kWhite, 0)),
      m_fill(GrLightCreateInZone(m_fillZone, GrLightKind::kDirectional, kWhite, 0)),
      m_sunCopy(GrLightCreateInZone(m_sunZone, GrLightKind::kDirectional, kWhite, 0)) {
    Apply(settings);
    GrLightZoneSetGrid(nullptr, rect, kLampCellUnits);
}

void EnvLight::Apply(const EnvSettings& settings) {
    const EnvLightSettings& light = settings.light;
    for (HGrLight sun : {m_main.Get(), m_sunCopy.Get()}) {
        GrLightSetColor(sun, light.mainColor, light.mainIntensity);
        GrLightSetSecondaryColor(sun, light.ambientColor, light.ambientIntensity);
        GrLightSetDirection(sun, EnvLightDirection(settings.lightElevation));
    }
    GrLightSetColor(m_fill, kWhite, light.mainIntensity * kFillShare);
}

void EnvLight::Update(const Vec3& viewDirection, const EnvSettings& before, const EnvSettings& now) {
    if (now.light != before.light || now.lightElevation != before.lightElevation) Apply(now);
    GrLightSetDirection(m_fill, EnvFillDirection(viewDirection));
}

HGrLightZone EnvLight::MakeZoneCurrent(uint32_t kind) const {
    const HGrLightZone zones[] = {nullptr, m_fillZone, m_sunZone};
    EdCheck(kind < std::size(zones));
    if (zones[kind])
        GrLightZoneSetCurrent(zones[kind]);
    else
        GrLightZoneResetCurrent();
    return zones[kind];
}
