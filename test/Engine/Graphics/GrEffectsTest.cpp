#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "Engine/Graphics/GrDyn.h"
#include "Engine/Graphics/GrEffects.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Engine/Graphics/Recorder.h"

namespace {

struct Vertex {
    Vec3 position;
    GrArgb color;
    Vec2 texture;
};
struct Drawn {
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
};

// The world matrix is the identity, and the camera looks along z from far away.
class GrEffects : public RecorderTest {
protected:
    GrEffects() {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.5f, 10000);
        GrTransLoadIdentity(kGrStackView);
        GrTransTranslate(kGrStackView, {0, 0, 1000});
    }

    static Drawn Draw(HGrGeometry handle, uint32_t materialFlags = 0) {
        auto& geometry = GrObject<CIGrDynGeometry>(GrIdType::kDynGeometry, handle);
        Drawn drawn = {std::vector<Vertex>(geometry.GetVertexCount()), std::vector<uint16_t>(geometry.GetIndexCount())};
        if (drawn.vertices.empty()) return drawn;  // devices skip empty geometry, too
        GrMatrix identity;
        GrMatrixIdentity(identity);
        const GrRef<GrViewSnapshot> view = GrTransGetViewSnapshot();
        geometry.OutputVertices({drawn.vertices.data(), geometry.GetFormat(), uint32_t(drawn.vertices.size()),
                                 drawn.indices.data(), uint32_t(drawn.indices.size()), &identity, view.get(),
                                 materialFlags});
        for (const Vertex& vertex : drawn.vertices)
            EXPECT_TRUE(std::isfinite(vertex.position.x + vertex.position.y + vertex.position.z));
        for (uint16_t index : drawn.indices) EXPECT_LT(index, drawn.vertices.size());
        return drawn;
    }
    // Returns the centres of a cloud's particles.
    static std::vector<Vec3> Particles(HGrCloud cloud) {
        const Drawn drawn = Draw(cloud);
        std::vector<Vec3> particles;
        for (size_t i = 0; i < drawn.vertices.size(); i += 4)
            particles.push_back((drawn.vertices[i].position + drawn.vertices[i + 2].position) * 0.5f);
        return particles;
    }
    static void Place(HGrCloud cloud, const Vec3& position) {
        GrTransPush(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, position);
        GrCloudSetInstanceTransform(cloud, 0);
        GrTransPop(kGrStackWorld);
    }
    static constexpr bool kOn[] = {true};
};

TEST_F(GrEffects, ParticlesSpreadAlongTheWayOfTheirEmitter) {
    HGrCloud cloud = GrCloudCreate({.life = {0.3f, 0.3f}, .flags = kGrCloudQuads});
    GrCloudAddEmitter(cloud, {.interval = 0.02f});
    Place(cloud, {0, 0, 0});
    GrCloudUpdate(cloud, 0, kOn);
    Place(cloud, {10, 0, 0});
    EXPECT_TRUE(GrCloudUpdate(cloud, 0.1f, kOn));
    std::vector<Vec3> particles = Particles(cloud);
    ASSERT_GE(particles.size(), 5u);
    for (size_t i = 1; i < particles.size(); ++i) EXPECT_GT(particles[i].x, particles[i - 1].x + 0.5f);
    EXPECT_GE(particles.front().x, 0);
    EXPECT_LE(particles.back().x, 10);

    EXPECT_NEAR(GrCloudGetLife(cloud), 0.3f, 0.02f);
    EXPECT_TRUE(GrCloudUpdate(cloud, 0.1f, kOn));
    EXPECT_FALSE(GrCloudUpdate(cloud, 0.25f, kOn));
    HandleClose(cloud);
}

TEST_F(GrEffects, ParticlesTakeTheirEmittersSpeedAtAnyFrameRate) {
    for (float dt : {0.1f, 0.01f}) {
        HGrCloud cloud = GrCloudCreate({.life = {10, 10}, .flags = kGrCloudQuads});
        GrCloudAddEmitter(cloud, {.interval = 0.1f, .inherited = {1, 1}});
        float x = 0;
        for (int i = 0; i < int(std::lround(1 / dt)); ++i) {
            x += 10 * dt;
            Place(cloud, {x, 0, 0});
            GrCloudUpdate(cloud, dt, kOn);
        }
        const std::vector<Vec3> before = Particles(cloud);
        GrCloudUpdate(cloud, 1, {});
        EXPECT_NEAR(Particles(cloud).back().x - before.back().x, 10, 0.5f) << dt;
        HandleClose(cloud);
    }
}

// Both effects have 1.25 seconds to catch up with, because a new emitter has a particle due immediately. Of the three
// particles or sections due, the oldest has nearly reached the end of its life.
TEST_F(GrEffects, LeaveOutWhatIsNearlyGoneAfterALongFrame) {
    HGrCloud cloud = GrCloudCreate({.life = {1, 1}, .flags = kGrCloudQuads});
    GrCloudAddEmitter(cloud, {.interval = 0.4f});
    GrCloudUpdate(cloud, 0.85f, kOn);
    EXPECT_EQ(Particles(cloud).size(), 2u);
    HandleClose(cloud);

    HGrStreak streak = GrStreakCreate(0);
    GrStreakAddRibbon(streak, {.life = 1, .interval = 0.4f});
    GrStreakUpdate(streak, 0, 0, {{0, 0, 0}}, {{0, 5, 0}});
    GrStreakUpdate(streak, 0, 1.25f, {{1, 0, 0}}, {{1, 5, 0}});
    EXPECT_EQ(Draw(streak).vertices.size() / 2, 4u);  // with one where the streak began, and one at its edge
    HandleClose(streak);
}

TEST_F(GrEffects, PlanesBounceSlideStopOrKillParticles) {
    const struct {
        GrPlaneResponse response;
        size_t count;
        Vec3 after;  // one second after the particle left (0, 0, 10) with speed (10, 0, -20), without friction
    } cases[] = {{GrPlaneResponse::kBounce, 1, {10, 0, 10}},
                 {GrPlaneResponse::kSlide, 1, {10, 0, 0}},
                 {GrPlaneResponse::kStop, 1, {5, 0, 0}},
                 {GrPlaneResponse::kKill, 0, {}}};
    for (const auto& test : cases) {
        SCOPED_TRACE(int(test.response));
        HGrCloud cloud = GrCloudCreate({.life = {10, 10}, .flags = kGrCloudQuads});
        GrCloudAddEmitter(cloud, {.interval = 100, .velocity = {10, 0, -20}});
        const GrCloudPlane ground = {{0, 0, 1, 0}, test.response, 0};
        GrCloudSetPlanes(cloud, {&ground, 1});
        Place(cloud, {0, 0, 10});
        GrCloudUpdate(cloud, 0, kOn);
        GrCloudUpdate(cloud, 1e-4f, kOn);
        for (int i = 0; i < 4; ++i) GrCloudUpdate(cloud, 0.25f, {});
        const std::vector<Vec3> particles = Particles(cloud);
        ASSERT_EQ(particles.size(), test.count);
        if (test.count) {
            EXPECT_NEAR(particles[0].x, test.after.x, 0.1f);
            EXPECT_NEAR(particles[0].z, test.after.z, 0.1f);
        }
        HandleClose(cloud);
    }
}

TEST_F(GrEffects, ParticlesChangeWithTheirAge) {
    HGrCloud cloud = GrCloudCreate({.life = {2, 2}});
    GrCloudAddEmitter(cloud, {.interval = 100});
    const GrKey<GrArgb> colors[] = {{0, 0xFF000000}, {2, 0xFF0000C8}};
    const GrKey<float> sizes[] = {{0, 10}, {1, 20}, {2, 20}};
    GrCloudSetColorKeys(cloud, colors);
    GrCloudSetSizeKeys(cloud, sizes);
    GrCloudSetTextureFrames(cloud, {.columns = 2, .rows = 2, .first = 0, .count = 4, .perSecond = 4});
    GrCloudUpdate(cloud, 1e-4f, kOn);
    GrCloudUpdate(cloud, 0.5f, {});
    const Drawn drawn = Draw(cloud);
    ASSERT_EQ(drawn.vertices.size(), 4u);
    EXPECT_NEAR(drawn.vertices[0].color & 0xFF, 50, 2);
    EXPECT_NEAR(drawn.vertices[1].position.x - drawn.vertices[0].position.x, 15, 0.5f);
    EXPECT_EQ(drawn.vertices[0].texture, (Vec2{0, 0.5f}));  // the third picture of the animated texture
    EXPECT_EQ(Draw(cloud, 0x2000).vertices[0].color >> 24, 0x7Fu);
    HandleClose(cloud);
}

TEST_F(GrEffects, AreDrawnFromTheFarthestWhenTheMaterialAsks) {
    HGrCloud cloud = GrCloudCreate({.life = {10, 10}, .flags = kGrCloudQuads});
    GrCloudAddEmitter(cloud, {.kind = GrEmitterKind::kSphere, .interval = 0.01f, .radius = {1, 100}});
    GrCloudUpdate(cloud, 1, kOn);
    const Drawn drawn = Draw(cloud, 0x20000);
    ASSERT_GT(drawn.vertices.size(), 300u);
    for (size_t i = 4; i < drawn.vertices.size(); i += 4)
        EXPECT_LE(drawn.vertices[i].position.z, drawn.vertices[i - 4].position.z);
    HandleClose(cloud);
}

TEST_F(GrEffects, StayInTheirLimitsWithAnyNumbers) {
    HGrCloud cloud = GrCloudCreate({.life = {1000, 1000}, .flags = kGrCloudQuads});
    GrCloudAddEmitter(cloud, {.kind = GrEmitterKind::kModelSurface, .interval = 1e-12f});
    GrCloudBindMesh(cloud, 0, nullptr, {});
    Place(cloud, {1, 2, 3});
    for (int i = 0; i < 3; ++i) GrCloudUpdate(cloud, 0.5f, kOn);
    const std::vector<Vec3> particles = Particles(cloud);
    EXPECT_EQ(particles.size(), 16384u);
    EXPECT_NEAR(particles[0].z, 3, 0.01f);
    HandleClose(cloud);

    HGrLightning lightning = GrLightningCreate({.life = {-1, -1}, .points = 0, .textureLength = 0});
    GrLightningSetColorKeys(lightning, std::array<GrKey<GrArgb>, 2>{{{0, 0xFFFFFFFF}, {1, 0}}});
    GrLightningAddTarget(lightning, {});
    GrLightningAddSource(lightning, {{}, 0});
    EXPECT_TRUE(GrLightningStep(lightning, 1, 0.1f, 1));  // the lightning begins and ends at the same place
    EXPECT_NEAR(Draw(lightning).vertices.size() / 4, 10, 1);
    HandleClose(lightning);

    HGrStreak streak = GrStreakCreate(0);
    for (int i = 0; i < 2; ++i) GrStreakAddRibbon(streak, {.life = 1000, .interval = 1e-9f});
    for (int i = 0; i < 3; ++i)
        for (uint32_t ribbon : {0, 1}) GrStreakUpdate(streak, ribbon, 0.1f, {{float(i), 0, 0}}, {{float(i), 1, 0}});
    GrStreakEndFrame(streak);
    EXPECT_EQ(Draw(streak).vertices.size(), 65536u);
    HandleClose(streak);
}

TEST_F(GrEffects, BoltsFollowTheirEnds) {
    HGrLightning lightning = GrLightningCreate({.life = {10, 10}, .points = 5, .jitter = 0.1f});
    GrLightningSource source = {{}, 0.05f, 0b10};
    GrLightningAddSource(lightning, source);
    GrLightningAddTarget(lightning, {.position = {0, 100, 0}});
    EXPECT_FALSE(GrLightningStep(lightning, 1, 0.1f, 1));  // the source doesn't aim at the only target
    GrLightningTarget target = {.position = {100, 0, 0}};
    GrLightningAddTarget(lightning, target);
    EXPECT_TRUE(GrLightningStep(lightning, 1, 0.1f, 3));
    source.position = {0, 0, 7};
    GrLightningSetSource(lightning, 0, source);
    target.position = {100, 50, 0};
    GrLightningSetTarget(lightning, 1, target);
    const Drawn drawn = Draw(lightning);
    ASSERT_EQ(drawn.vertices.size() % 12, 0u);
    EXPECT_EQ(drawn.indices.size(), drawn.vertices.size() / 12 * 30);
    EXPECT_EQ(drawn.vertices[0].position, source.position);
    EXPECT_NEAR(drawn.vertices[11].position.y, 50, 0.01f);
    EXPECT_NEAR(drawn.vertices[11].texture.x, std::sqrt(100 * 100 + 50 * 50 + 7 * 7), 0.1f);
    HandleClose(lightning);
}

TEST_F(GrEffects, StreaksFadeBehindTheirEdge) {
    for (uint32_t flags : {0u, uint32_t(kGrStreakByDistance)}) {
        SCOPED_TRACE(flags);
        HGrStreak streak = GrStreakCreate(0);
        GrStreakAddRibbon(streak, {.flags = flags, .life = 1, .interval = 0.1f});
        float x = 0;
        for (int i = 0; i < 100; ++i) {
            x += 0.03f;  // one unit per second
            GrStreakUpdate(streak, 0, 0.03f, {{x, 0, 0}}, {{x, 5, 0}});
        }
        GrStreakEndFrame(streak);
        const Drawn drawn = Draw(streak);
        const size_t sections = drawn.vertices.size() / 2;
        EXPECT_NEAR(float(sections), 12, 1);
        EXPECT_EQ(drawn.indices.size(), 6 * (sections - 1));
        EXPECT_NEAR(drawn.vertices[2 * sections - 1].position.x, 3, 1e-3f);
        EXPECT_NEAR(drawn.vertices[2 * sections - 1].texture.x, 1, 1e-3f);
        for (size_t i = 2; i < drawn.vertices.size(); i += 2) {
            const Vertex &before = drawn.vertices[i - 2], &after = drawn.vertices[i];
            EXPECT_LE(before.position.x, after.position.x);
            EXPECT_LE(before.color >> 24, after.color >> 24);
            EXPECT_NEAR(after.texture.x - before.texture.x, after.position.x - before.position.x, 0.01f);
        }
        EXPECT_LT(drawn.vertices[0].color >> 24, 30u);
        HandleClose(streak);
    }
}

TEST_F(GrEffects, StreaksAreDrawnOnceTheyHaveALength) {
    HGrStreak streak = GrStreakCreate(0);
    for (int i = 0; i < 2; ++i) GrStreakAddRibbon(streak, {.life = 0.5f, .interval = 0.05f});
    for (size_t vertices : {0, 8}) {
        for (uint32_t ribbon : {0, 1}) {
            const float x = 400 * float(ribbon);
            GrStreakUpdate(streak, ribbon, 1.0f / 60, {{x, 0, 0}}, {{x, 5, 0}});
        }
        EXPECT_EQ(Draw(streak).vertices.size(), vertices);
    }
    HandleClose(streak);
}

}  // namespace
