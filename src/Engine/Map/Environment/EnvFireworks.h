// A show of fireworks around the viewer: rockets rise and burst into stars, and one burst at a time lights the world.
#pragma once

#include <span>
#include <vector>

#include "Base/rtl/Owned.h"
#include "Engine/Map/Environment/EnvSettings.h"
#include "Engine/Sound/Sound.h"

void EnvSettingsApplyShowNight(EnvSettings& settings);

struct FireworkParticle {
    float Brightness() const;  // 0 to 1

    Vec3 position = {}, velocity = {};
    float lifetime = 2;
    float birthSize = 0, deathSize = 0;
    float fadeIn = 0.1f, hold = 0;  // fractions of the particle's life; then it fades out
    GrColorBytes color = {255, 255, 255};
    uint8_t alpha = 255;
    float age = 0;
    bool carriesLight = false;
};

class EnvFireworks {
public:
    EnvFireworks(std::span<const EnvFileName, 4> textures, const EnvFileName& sound, uint32_t paletteKind);

    void Update(float seconds, const Vec3& viewDirection);
    HGrModel Model() const { return m_model; }

private:
    enum List { kFlashes, kStars, kTrails, kReserve, kLists };  // each has its own texture
    enum class Kind { kFlash, kRingRocket, kBurstRocket };
    struct Shot {
        Kind kind;
        Vec3 end;
        float flightTime = 0, sinceTrail = 0;
    };

    void StartShots(float seconds);
    void Advance(std::vector<FireworkParticle>& particles, float seconds);
    bool Fly(Shot& shot, float seconds);  // false: the shot is over
    void Burst(const Shot& shot);
    void Add(List list, FireworkParticle particle, bool wantsLight = false);
    void Build(List list, const Vec3& right, const Vec3& up);

    uint32_t m_palette;
    float m_timers[3] = {};  // seconds until the next shot of each kind
    std::vector<Shot> m_shots;
    std::vector<FireworkParticle> m_particles[kLists];
    Owned<HGrDynaset> m_geometry[kLists];
    Owned<HGrModel> m_model;
    Owned<HGrLight> m_light;
    bool m_isLightInUse = false;
    Owned<HSound> m_sound;
};
