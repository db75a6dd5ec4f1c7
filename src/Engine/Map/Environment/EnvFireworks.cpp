#include "Engine/Map/Environment/EnvFireworks.h"

#include <algorithm>

#include "Base/rtl/Random.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Map/Environment/EnvShapes.h"
#include "Engine/Services/MapSortOrder.h"

namespace {

constexpr size_t kMostShots = 19;
constexpr size_t kMostParticles = 0x10000 / 4;  // per list; a particle has four vertices, and indices have 16 bits
constexpr bool kWantsLight = true;
constexpr float kFlightSeconds = 1, kTrailInterval = 1.0f / 40;

constexpr GrColorBytes Rgb(uint8_t red, uint8_t green, uint8_t blue) { return {blue, green, red}; }
constexpr GrColorBytes kPalettes[2][6] = {
    {Rgb(255, 247, 16), Rgb(233, 150, 0), Rgb(255, 211, 0), Rgb(0, 69, 238), Rgb(0, 41, 200), Rgb(0, 158, 247)},
    {Rgb(90, 135, 33), Rgb(230, 255, 7), Rgb(63, 200, 76), Rgb(6, 137, 41), Rgb(131, 185, 44), Rgb(144, 105, 163)},
};

Vec3 RandomSkyPoint() {
    constexpr float kDistance = 14036;                           // half the radius of the low clouds
    float azimuth = RandomRange(-std::numbers::pi_v<float>, 0);  // in the south
    float elevation = RandomRange(0.19634954f, 1.2566371f);      // 11° to 72°
    return Vec3{std::cos(azimuth), std::sin(azimuth), -std::sin(elevation)} * kDistance;
}

Vec3 RandomDirection() {  // the length is random, too
    constexpr float kLeastLength = 0.1f;
    Vec3 way;
    for (float* part : {&way.z, &way.y, &way.x}) *part = float(RandomGetU15()) / 16383.5f - 1;  // from -1 to 1
    return Vec3LengthSquared(way) < kLeastLength * kLeastLength ? Vec3{0, 0, -1} : way;
}

// Returns a unit vector at a right angle to the axis.
Vec3 RandomPerpendicular(const Vec3& axis) {
    Vec3 way = MathVec3Normalize(RandomDirection());
    // Close to the axis, the result would be inexact. One more try is enough: this is rare.
    if (Vec3Dot(way, axis) >= 0.95f) way = MathVec3Normalize(RandomDirection());
    return Vec3Normalize(way - axis * Vec3Dot(way, axis));
}

FireworkParticle Flash(const Vec3& position) {
    return {.position = position, .lifetime = 0.6f, .birthSize = 250, .deathSize = 5000};
}

}  // namespace

void EnvSettingsApplyShowNight(EnvSettings& settings) {
    settings.light = {{118, 116, 105}, 0.2f, {255, 127, 118}, 0.896094f};
    settings.sky.sunSize = 0;
    settings.sky.hazeHeight = 1;
    for (EnvFileName& clouds : settings.sky.clouds) clouds.clear();
    settings.grading.amount = 0.6f;
    settings.haze.color = {};
}

float FireworkParticle::Brightness() const {
    float life = std::clamp(age / lifetime, 0.0f, 1.0f), fadeFrom = fadeIn + hold;
    if (life < fadeIn) return life / fadeIn;
    return life < fadeFrom ? 1 : 1 - (life - fadeFrom) / (1 - fadeFrom);
}

EnvFireworks::EnvFireworks(std::span<const EnvFileName, 4> textures, const EnvFileName& sound, uint32_t paletteKind)
    : m_palette(paletteKind == 0 ? 0 : 1), m_light(GrLightCreate(GrLightKind::kDirectional, {}, 0)) {
    GrLightSetDirection(m_light, {0, 0, 1});
    Owned<HGrMaterial> materials[kLists];
    std::vector<GrModelPartDesc> parts;
    for (size_t list = 0; list < kLists; ++list) {
        constexpr uint32_t kByVertex = kGrStageModulates | kGrStageColorFromLight | kGrStageAlphaFromLight;
        bool isSmoke = list == kTrails;
        Owned texture(GrTextureLoad(textures[list].c_str()));
        const GrMaterialStage stage = {texture, isSmoke ? kGrBlendByAlpha : kGrBlendAddByAlpha,
                                       kByVertex | kGrStageClampU | kGrStageClampV};
        materials[list].Reset(GrMaterialCreate({&stage, 1}, kEnvMaterialFlags | kGrMaterialIgnoresHaze,
                                               isSmoke ? kMapSortSmoke : kMapSortFireworks));
        m_geometry[list].Reset(GrDynasetCreate(kEnvVertexFormat, 0));
        parts.push_back({m_geometry[list], materials[list]});
    }
    m_model.Reset(GrModelCreate(parts));
    EnvPlaceModel(m_model);
    if (!sound.empty()) m_sound.Reset(SndPlay(sound.c_str(), kSndChannelWorld));
}

void EnvFireworks::Update(float seconds, const Vec3& viewDirection) {
    StartShots(seconds);
    for (std::vector<FireworkParticle>& particles : m_particles) Advance(particles, seconds);
    std::erase_if(m_shots, [&](Shot& shot) { return !Fly(shot, seconds); });

    // `right` and `up` lead from the middle of a particle to its edges, so their length is 0.5.
    Vec3 right = Vec3Normalize({viewDirection.y, -viewDirection.x, 0}) * 0.5f, up = Vec3Cross(viewDirection, right);
    for (List list : {kFlashes, kStars, kTrails, kReserve}) Build(list, right, up);
}

void EnvFireworks::StartShots(float seconds) {
    // For each Kind, the longest pause before the next shot lies between these two values.
    constexpr struct { float from, to; } kPauses[] = {{5, 1}, {3, 0.25f}, {3, 0.5f}};
    for (size_t kind = 0; kind < std::size(kPauses); ++kind) {
        m_timers[kind] -= seconds;
        if (m_timers[kind] > 0) continue;
        float longest = std::lerp(kPauses[kind].from, kPauses[kind].to, RandomGetFloat());
        m_timers[kind] = RandomGetFloat() * longest;
        if (m_shots.size() < kMostShots) m_shots.push_back({Kind(kind), RandomSkyPoint()});
    }
}

void EnvFireworks::Advance(std::vector<FireworkParticle>& particles, float seconds) {
    for (size_t i = particles.size(); i--;) {
        FireworkParticle& particle = particles[i];
        particle.position += particle.velocity * seconds;
        particle.age += seconds;
        if (particle.age <= particle.lifetime) continue;
        if (particle.carriesLight) {
            GrLightSetColor(m_light, {}, 0);
            m_isLightInUse = false;
        }
        particle = particles.back();
        particles.pop_back();
    }
}

void EnvFireworks::Add(List list, FireworkParticle particle, bool wantsLight) {
    if (m_particles[list].size() == kMostParticles) return;
    particle.carriesLight = wantsLight && !std::exchange(m_isLightInUse, true);
    m_particles[list].push_back(particle);
}

bool EnvFireworks::Fly(Shot& shot, float seconds) {
    if (shot.kind == Kind::kFlash) {
        Add(kFlashes, Flash(shot.end), kWantsLight);
        return false;
    }
    shot.flightTime += seconds;
    shot.sinceTrail += seconds;
    if (shot.sinceTrail > kTrailInterval) {
        shot.sinceTrail = 0;
        Vec3 position = {shot.end.x, shot.end.y, shot.end.z * std::min(shot.flightTime / kFlightSeconds, 1.0f)};
        Add(kTrails, {.position = position, .birthSize = 100, .deathSize = 2000, .hold = 0.4f, .alpha = 48});
    }
    // A rocket that has flown for exactly this time vanishes without a burst.
    if (shot.flightTime > kFlightSeconds) Burst(shot);
    return shot.flightTime < kFlightSeconds;
}

void EnvFireworks::Burst(const Shot& shot) {
    const auto& palette = kPalettes[m_palette];
    FireworkParticle star = {.position = shot.end, .hold = 0.3f, .color = palette[RandomGetU15() % std::size(palette)]};
    auto scatter = [&](List list, uint32_t count, float size, auto velocity) {
        // The final star can't be seen: it stays in the middle, and carries the light of the burst.
        const FireworkParticle unseen = star;
        star.birthSize = 100;
        star.deathSize = size;
        while (--count) {
            star.velocity = velocity();
            Add(list, star);
        }
        Add(list, unseen, kWantsLight);
    };
    if (shot.kind == Kind::kBurstRocket)
        return scatter(kStars, 100, 1000, [] { return Vec3Normalize(RandomDirection()) * 2000; });

    FireworkParticle flash = Flash(shot.end);
    flash.deathSize *= RandomRange(0.8f, 1.5f);
    flash.fadeIn = RandomRange(0.05f, 0.15f);
    flash.hold = RandomRange(0, 0.6f);
    Add(kFlashes, flash);
    float speed = RandomRange(1200, 2500);
    Vec3 axis = MathVec3Normalize(RandomDirection());
    scatter(kFlashes, 60, 500, [&] { return RandomPerpendicular(axis) * speed; });
}

void EnvFireworks::Build(List list, const Vec3& right, const Vec3& up) {
    const std::vector<FireworkParticle>& particles = m_particles[list];
    const auto count = uint32_t(particles.size());
    auto* vertex = static_cast<EnvVertex*>(GrDynasetLockVertices(m_geometry[list], 4 * count));
    Vec3 low = count ? particles[0].position : Vec3{}, high = low;
    for (const FireworkParticle& particle : particles) {
        float size = std::lerp(particle.birthSize, particle.deathSize, particle.age / particle.lifetime);
        float brightness = particle.Brightness();
        GrArgb color = EnvArgb(particle.color, uint8_t(particle.alpha * uint32_t(brightness * 255) / 255));
        for (Vec2 coords : {Vec2{0, 0}, {1, 0}, {1, 1}, {0, 1}}) {
            Vec3 corner = right * (2 * coords.x - 1) + up * (1 - 2 * coords.y);
            Vec3 at = particle.position + corner * size;
            *vertex++ = {at, color, coords};
            low = {std::min(low.x, at.x), std::min(low.y, at.y), std::min(low.z, at.z)};
            high = {std::max(high.x, at.x), std::max(high.y, at.y), std::max(high.z, at.z)};
        }
        if (!particle.carriesLight) continue;
        GrLightSetDirection(m_light, Vec3Normalize(-particle.position));
        GrLightSetColor(m_light, particle.color, 2 * brightness);
    }
    GrDynasetUnlockVertices(m_geometry[list], low, high);

    uint16_t* index = GrDynasetLockIndices(m_geometry[list], 6 * count);
    for (uint32_t first = 0; first < 4 * count; first += 4)
        for (uint32_t corner : {0, 1, 3, 3, 1, 2}) *index++ = uint16_t(first + corner);
    GrDynasetUnlockIndices(m_geometry[list]);
}
