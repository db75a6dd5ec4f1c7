#include "test/scene/Effects.h"

#include <cmath>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrCloth.h"
#include "Engine/Graphics/GrEffects.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/scene/Shapes.h"

namespace {

constexpr Vec2 kPole = {3.2f, 6};
constexpr Vec3 kPosts[] = {{-4.3f, 9, -2.4f}, {-1.5f, 10, -3}};

HGrGeoset MakePost(const Vec3& top, float radius) {
    return MakeNet(16, 1, [&](float u, float v) {
        const Vec3 normal = {std::cos(u * 6.2832f), std::sin(u * 6.2832f), 0};
        return NetVertex{{top.x + radius * normal.x, top.y + radius * normal.y, v == 0 ? top.z : 0}, normal, {u, v}};
    });
}

HGrTexture MakeGlow() {
    return GrTextureCreate(Paint({64, 64}, [](uint32_t x, uint32_t y) {
        const float dx = float(x) - 31.5f, dy = float(y) - 31.5f;
        return Shade(0xFFFFFF, std::max(0.0f, 1 - std::sqrt(dx * dx + dy * dy) / 31));
    }));
}

}  // namespace

Effects::Effects(const Vec3& lamp) : m_lamp(lamp) {
    MakeBanner();
    MakeEmbers();
    MakeLightning();
    MakeTrail();
    GrTransLoadIdentity(kGrStackWorld);
    for (HGrModel model : m_models) GrModelSetTransform(model, 0);
}

void Effects::MakeBanner() {
    constexpr uint32_t kHeight = 10, kLength = 18;
    constexpr float kGap = 0.16f, kTop = -4.7f;
    std::vector<float> particles, lengths;
    std::vector<uint16_t> indices, pairs;
    for (uint32_t i = 0; i < kHeight * kLength; ++i) {
        const uint32_t down = i % kHeight, out = i / kHeight;
        particles.insert(particles.end(), {kPole.x + kGap * float(out), kPole.y, kTop + kGap * float(down),
                                           float(out) / (kLength - 1), float(down) / (kHeight - 1)});
        auto tie = [&](uint32_t to, float length) {
            pairs.insert(pairs.end(), {uint16_t(i), uint16_t(to)});
            lengths.push_back(length);
        };
        if (down + 1 < kHeight) tie(i + 1, kGap);
        if (out + 1 < kLength) tie(i + kHeight, kGap);
        if (down + 1 == kHeight || out + 1 == kLength) continue;
        tie(i + kHeight + 1, kGap * 1.41421f);
        for (uint32_t corner : {i, i + 1, i + kHeight, i + kHeight, i + 1, i + kHeight + 1})
            indices.push_back(uint16_t(corner));
    }
    const uint32_t groups[kHeight] = {}, slotCount = 1, slot = 0;
    m_banner = Keep(GrClothCreate({.particleCount = kHeight * kLength,
                                   .particles = particles.data(),
                                   .indices = indices,
                                   .pinnedCount = kHeight,
                                   .particleGroups = groups,
                                   .groups = {{&slotCount, 1}, {&slot, 1}},
                                   .flags = kGrClothTwoSided | kGrClothUnitNormals}));
    GrClothSetConstraints(m_banner, 0, pairs, lengths);

    HGrTexture sign = Keep(GrTextureCreate(Paint({128, 64}, [](uint32_t x, uint32_t y) {
        const float dx = float(x) - 64, dy = float(y) - 31.5f, distance = std::sqrt(dx * dx + dy * dy);
        const bool isRing = std::abs(distance - 18) < 4, isHem = y < 5 || y > 58;
        return Shade(isRing || isHem ? 0xF0DDA0 : 0x2E6B58, 0.9f + 0.1f * Grain(x, y));
    })));
    const GrMaterialStage stage = {.texture = sign, .flags = kLitStage};
    m_bannerModel = Keep(MakeModel(m_banner, Keep(GrMaterialCreate({&stage, 1}))));
    m_models.push_back(m_bannerModel);

    const GrMaterialStage plain = {.texture = Keep(GrTextureCreateSolid(0xFF7A5C3C)), .flags = kLitStage};
    HGrMaterial wood = Keep(GrMaterialCreate({&plain, 1}));
    m_models.push_back(Keep(MakeModel(Keep(MakePost({kPole.x, kPole.y, kTop - 0.2f}, 0.06f)), wood)));
    for (const Vec3& post : kPosts) m_models.push_back(Keep(MakeModel(Keep(MakePost(post, 0.15f)), wood)));
}

void Effects::MakeEmbers() {
    m_embers = Keep(GrCloudCreate(
        {.size = 0.12f, .acceleration = {0.15f, 0, -0.5f}, .drag = 0.2f, .life = {1, 2.2f}, .flags = kGrCloudQuads}));
    GrCloudAddEmitter(m_embers, {.kind = GrEmitterKind::kSphere,
                                 .interval = 0.012f,
                                 .radius = {0, 0.2f},
                                 .velocity = {0, 0, -0.4f},
                                 .scatterSpeed = {0, 0.5f}});
    const GrKey<GrArgb> colors[] = {{0, 0xFFFFE0A0}, {0.5f, 0xFFFF8020}, {1, 0xFF000000}};
    GrCloudSetColorKeys(m_embers, colors);
    const GrMaterialStage stage = {.texture = Keep(MakeGlow()), .op = kGrBlendAdd, .flags = kLitStage};
    m_models.push_back(Keep(MakeModel(m_embers, Keep(GrMaterialCreate({&stage, 1}, kGrMaterialTwoSided)))));
}

void Effects::MakeLightning() {
    m_lightning = Keep(GrLightningCreate({.life = {0.2f, 0.3f},
                                          .reshapeRate = 20,
                                          .points = 24,
                                          .textureLength = 4,
                                          .halfWidth = 0.16f,
                                          .jitter = 0.5f}));
    GrLightningSource source;
    source.position = kPosts[0];
    source.interval = 0.1f;
    GrLightningAddSource(m_lightning, source);
    GrLightningAddTarget(m_lightning, {.position = kPosts[1]});
    const GrKey<GrArgb> colors[] = {{0, 0xFFE0E8FF}, {1, 0xFF4060C0}};
    GrLightningSetColorKeys(m_lightning, colors);
    HGrTexture beam = Keep(GrTextureCreate(Paint({16, 32}, [](uint32_t, uint32_t y) {
        const float middle = 1 - std::abs(float(y) - 15.5f) / 15.5f;
        return Shade(0xFFFFFF, middle * middle);
    })));
    const GrMaterialStage stage = {.texture = beam, .op = kGrBlendAdd, .flags = kLitStage};
    m_models.push_back(Keep(MakeModel(m_lightning, Keep(GrMaterialCreate({&stage, 1}, kGrMaterialTwoSided)))));
}

void Effects::MakeTrail() {
    m_trail = Keep(GrStreakCreate(0));
    GrStreakAddRibbon(m_trail, {.life = 0.9f, .interval = 0.05f});
    GrStreakSetColor(m_trail, 0, 0xFF60FF80);
    const GrMaterialStage stage = {
        .texture = Keep(GrTextureCreateSolid(0xFFFFFFFF)), .op = kGrBlendAddByAlpha, .flags = kLitStage};
    m_models.push_back(Keep(MakeModel(m_trail, Keep(GrMaterialCreate({&stage, 1}, kGrMaterialTwoSided)))));
}

void Effects::Step(float seconds) {
    m_time += seconds;
    const float gust = std::sin(m_time * 2) + 0.6f * std::sin(m_time * 5);
    GrClothUpdate(m_banner, {.model = m_bannerModel,
                             .part = 0,
                             .seconds = seconds,
                             .iterations = 20,
                             .acceleration = {16, -3 + 7 * gust, 6},
                             .mass = 10});
    static constexpr bool kOn[] = {true};
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, m_lamp);
    GrCloudSetInstanceTransform(m_embers, 0);
    GrCloudUpdate(m_embers, seconds, kOn);
    GrLightningStep(m_lightning, 1, seconds, 1);

    const Vec3 way = {std::cos(m_time * 3), std::sin(m_time * 3), 0.25f * std::sin(m_time * 4)};
    const Vec3 middle = {0, 0, -2.6f};
    GrStreakUpdate(m_trail, 0, seconds, {middle + way * 2.7f, {}}, {middle + way * 2.9f, {}});
    GrStreakEndFrame(m_trail);
}
