// What moves by itself in the scene: a banner in the wind, embers above the lamp, lightning between two posts, and the
// trail of something that flies around.
#pragma once

#include <span>
#include <vector>

#include "Engine/Graphics/GrTypes.h"

class Effects {
public:
    explicit Effects(const Vec3& lamp);
    ~Effects();

    void Step(float seconds);
    std::span<const HGrModel> Models() const { return m_models; }  // they stand in the world as they are

private:
    template <class Handle>
    Handle Keep(Handle handle) {
        m_handles.push_back(handle);
        return handle;
    }
    void MakeBanner();
    void MakeEmbers();
    void MakeLightning();
    void MakeTrail();

    Vec3 m_lamp;
    std::vector<HandleRec*> m_handles;
    std::vector<HGrModel> m_models;
    HGrCloth m_banner;
    HGrModel m_bannerModel;
    HGrCloud m_embers;
    HGrLightning m_lightning;
    HGrStreak m_trail;
    float m_time = 0;
};
