// The lights that follow the weather: the sun, a copy of it for models that lamps must not light, and a light that
// shines on figures from above, towards the viewer.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Map/Environment/EnvSettings.h"

Vec3 EnvLightDirection(float elevation);
Vec3 EnvFillDirection(const Vec3& viewDirection);

class EnvLight {
public:
    EnvLight(const Vec4& rect, const EnvSettings& settings);

    void Update(const Vec3& viewDirection, const EnvSettings& before, const EnvSettings& now);
    HGrLightZone MakeZoneCurrent(uint32_t kind) const;

private:
    void Apply(const EnvSettings& settings);

    Owned<HGrLightZone> m_fillZone, m_sunZone;
    Owned<HGrLight> m_main, m_fill, m_sunCopy;
};
