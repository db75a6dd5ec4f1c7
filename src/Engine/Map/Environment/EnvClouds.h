// A low deck of clouds: a disc around the viewer. It drifts with the wind, fades while the viewer is near its height,
// and has holes where hills rise through it.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Map/Environment/Env.h"
#include "Engine/Map/Environment/EnvAreas.h"

// Heights are above z = 0.
uint8_t EnvCloudsAlphaAboveHill(const EnvCloudSettings& clouds, float hillHeight);
uint8_t EnvCloudsAlphaSeenFrom(const EnvCloudSettings& clouds, float eyeHeight, float weight);

class EnvClouds {
public:
    EnvClouds(const Vec4& rect, const EnvAreas& areas, const EnvGround* ground);

    void Update(const EnvSources& sources, bool haveChanged, float seconds, const Vec3& wind);
    void Draw(const EnvSources& sources, const Vec3& eye, std::vector<HGrModel>& models);

private:
    struct HoleTexture {
        float height;
        Owned<HGrTexture> texture;
    };
    struct Deck {
        Owned<HGrModel> model;
        bool hasHoles = false;
    };
    void AddHoleTexture(const EnvCloudSettings& clouds, const EnvGround& ground);
    HGrTexture FindHoleTexture(float height) const;
    Deck CreateDeck(const EnvCloudSettings& clouds);

    Vec4 m_mapRect;
    const EnvAreas& m_areas;
    std::vector<HoleTexture> m_holeTextures;
    Owned<HGrGeoset> m_disc;
    Deck m_decks[2];  // for the two environments between which the clouds fade
    Vec2 m_scroll = {};
};
