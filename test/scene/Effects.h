// What moves by itself in the scene: a banner in the wind, embers above the lamp, lightning between two posts, and the
// trail of something that flies around.
#pragma once

#include <span>
#include <vector>

#include "Engine/Graphics/GrTypes.h"
#include "test/scene/Keeper.h"

class Effects : Keeper {
public:
    explicit Effects(const Vec3& lamp);

    void Step(float seconds);
    std::span<const HGrModel> Models() const { return m_models; }  // in world coordinates

private:
    void MakeBanner();
    void MakeEmbers();
    void MakeLightning();
    void MakeTrail();

    Vec3 m_lamp;
    std::vector<HGrModel> m_models;
    HGrCloth m_banner;
    HGrModel m_bannerModel;
    HGrCloud m_embers;
    HGrLightning m_lightning;
    HGrStreak m_trail;
    float m_time = 0;
};
