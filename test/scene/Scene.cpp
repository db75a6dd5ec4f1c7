#include "test/scene/Scene.h"

#include <cmath>

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/scene/Shapes.h"

namespace {

constexpr Vec3 kSunlight = {0.45f, 0.55f, 0.70f};
constexpr Vec3 kKnotPlace = {0, 0, -2.6f}, kBallPlace = {3.6f, 1.5f, -1}, kLampPlace = {-2.3f, -0.8f, -1.3f};
constexpr float kShadowWidth = 11;

HGrMaterial MakeBlack() {
    const GrDeviceStage black = {nullptr, kGrInputTintColor | kGrInputTintAlpha, 0, 0};
    const GrMaterialPass pass = {kGrBlendReplace, {&black, 1}};
    return GrMaterialCreateWithStates({&pass, 1}, kGrMaterialTwoSided);
}

void Place(HGrModel model) {
    GrModelSetTransform(model, 0);
    GrModelBindView(model);
}

void PlaceAt(const Vec3& place) {
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, place);
}
void PlaceKnot(float seconds) {
    PlaceAt(kKnotPlace);
    GrTransRotate(kGrStackWorld, kUp, seconds * 0.7f);
    GrTransRotate(kGrStackWorld, {1, 0, 0}, 1.15f);
}

// Looks from the sun at the surroundings of the knot.
void LookFromTheSun() {
    const Vec3 way = MathVec3Normalize(kSunlight), middle = {1.5f, 0.5f, -1.5f};
    constexpr float kHalf = kShadowWidth / 2;
    GrTransLoadIdentity(kGrStackProjection);
    GrTransOrtho(kGrStackProjection, {-kHalf, -kHalf, kHalf, kHalf}, 40);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, middle - way * 20, middle, kUp);
}

// A flat view, whose origin is the lower left corner.
void LookAtScreen(Vec2 size) {
    GrTransLoadIdentity(kGrStackView);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransOrtho(kGrStackProjection, {0, 0, size.x, size.y}, 2);
}

}  // namespace

Scene::Scene(HGrDevice device) : m_device(device), m_effects(kLampPlace) {
    HGrLight sun = Keep(GrLightCreate(GrLightKind::kDirectional, {190, 225, 255}, 0.62f));
    GrLightSetDirection(sun, MathVec3Normalize(kSunlight));
    GrLightSetSecondaryColor(sun, {120, 96, 84}, 0.62f);
    HGrLight lamp = Keep(GrLightCreate(GrLightKind::kPoint, {40, 130, 255}, 0.5f));
    GrLightSetPosition(lamp, kLampPlace);
    GrLightSetRange(lamp, 40, 40);
    GrLightSetSecondaryColor(lamp, {0, 0, 0}, 0);
    MakeGround();
    MakeKnot();
    MakeBall();
    MakeShadow();
}

void Scene::MakeGround() {
    constexpr uint32_t kSide = 256, kTile = 64;
    HGrTexture tiles = Keep(GrTextureCreate(Paint({kSide, kSide}, [](uint32_t x, uint32_t y) {
        const uint32_t inX = x % kTile, inY = y % kTile;
        const bool isGap = inX < 3 || inY < 3, isDark = (x / kTile + y / kTile) % 2;
        const float tone = 0.9f + 0.14f * Grain(x / 2, y / 2) + 0.1f * Grain(x / kTile, y / kTile);
        return Shade(isGap ? 0x5A564E : isDark ? 0x9A8F7C : 0xC4B9A2, tone);
    })));
    const GrMaterialStage stage = {.texture = tiles, .flags = kLitStage | kGrStageAnisotropic};
    HGrMaterial material = Keep(GrMaterialCreate({&stage, 1}));
    HGrGeoset net = Keep(MakeNet(90, 90, [](float u, float v) {
        const float wave = 0.003f * std::sin(u * 300) * std::sin(v * 300);
        return NetVertex{{(u - 0.5f) * 60, (0.5f - v) * 60, wave}, kUp, {u * 12, v * 12}};
    }));
    m_ground = Keep(MakeModel(net, material));
}

void Scene::MakeKnot() {
    HGrTexture weave = Keep(GrTextureCreate(Paint({128, 128}, [](uint32_t x, uint32_t y) {
        const bool isStripe = (x + y) / 16 % 4 == 0;
        const float ridge = 0.85f + 0.2f * std::sin(float(y) * kPi / 8);
        return Shade(isStripe ? 0xE8C468 : 0xA8352A, ridge * (0.92f + 0.12f * Grain(x, y)));
    })));
    const GrMaterialStage stage = {.texture = weave, .flags = kLitStage};
    HGrMaterial material = Keep(GrMaterialCreate({&stage, 1}));
    HGrGeoset tube = Keep(MakeKnotShape());
    m_knot = Keep(MakeModel(tube, material));
    m_silhouettes[0] = Keep(MakeModel(tube, Keep(MakeBlack()), 0xFF000000));
}

// The ball mirrors a sky of its own.
void Scene::MakeBall() {
    ImgCube faces;
    for (uint32_t face = 0; face < 6; ++face)
        faces[face] = Paint({64, 64}, [face](uint32_t x, uint32_t y) {
            const float height = face == 2 ? 1 : face == 3 ? 0 : 1 - float(y) / 64;
            const uint32_t color = height > 0.5f ? 0xFF7FA4CC : 0xFF7A6F5E;
            const bool isSun = face == 2 && (x - 20) * (x - 20) + (y - 20) * (y - 20) < 40;
            return isSun ? 0xFFFFFFFF : Shade(color, 0.7f + 0.6f * std::abs(height - 0.5f));
        });
    HGrTexture sky = Keep(GrTextureCubeCreate(std::move(faces)));
    const GrDeviceStage stage = {.texture = sky,
                                 .inputs = kGrInputTextureColor,
                                 .colorOp = kGrBlendReplace,
                                 .alphaOp = kGrStageKeep,
                                 .coordSet = -3};  // generated from the reflection
    const GrMaterialPass pass = {kGrBlendReplace, {&stage, 1}};
    HGrGeoset ball = Keep(MakeNet(48, 24, [](float u, float v) {
        const float a = u * 2 * kPi, b = v * kPi;
        const Vec3 normal = {std::cos(a) * std::sin(b), std::sin(a) * std::sin(b), -std::cos(b)};
        return NetVertex{normal, normal, {u, v}};
    }));
    m_ball = Keep(MakeModel(ball, Keep(GrMaterialCreateWithStates({&pass, 1}))));
    m_silhouettes[1] = Keep(MakeModel(ball, Keep(MakeBlack()), 0xFF000000));
}

void Scene::MakeShadow() {
    constexpr bool kHasAlpha = true;
    m_sharpShadow = Keep(GrTextureCreateRenderTarget({512, 512}, kHasAlpha));
    m_softShadow = Keep(GrTextureCreateRenderTarget({256, 256}, kHasAlpha));

    // Softens the sharp picture by adding up copies of it that are shifted a little.
    constexpr uint32_t kCopies = 24;
    const GrDeviceStage copyStage = {.texture = m_sharpShadow,
                                     .inputs = kGrInputTintColor | kGrInputTextureAlpha | kGrInputTintAlpha << 6,
                                     .colorOp = kGrBlendReplace,
                                     .alphaOp = kGrBlendModulate,
                                     .flags = kGrStageClampU | kGrStageClampV};
    const GrMaterialPass pass = {kGrBlendAdd, {&copyStage, 1}};
    HGrGeoset copies = Keep(MakeNet(2 * kCopies - 1, 1, [](float u, float v) {
        const auto column = uint32_t(u * (2 * kCopies - 1) + 0.5f);
        const float angle = float(column / 2) * 2.4f, radius = 0.012f * std::sqrt(float(column / 2) / kCopies);
        const Vec2 corner = {float(column % 2), 1 - v};
        return NetVertex{{corner.x, corner.y, 0.5f},
                         {},
                         {corner.x + radius * std::cos(angle), 1 - corner.y + radius * std::sin(angle)}};
    }));
    m_softener = Keep(MakeModel(copies, Keep(GrMaterialCreateWithStates({&pass, 1})), 0x07000000));

    const GrMaterialStage stage = {
        .texture = m_softShadow, .op = kGrBlendByAlpha, .flags = kGrStageClampU | kGrStageClampV};
    LookFromTheSun();
    HGrGeoset net = Keep(MakeNet(1, 1, [](float u, float v) {
        const Vec3 place = {(u - 0.5f) * 24, (0.5f - v) * 24, 0};
        Vec3 seen = place;
        GrTransTransformPoints(kGrStackView, {&seen, 1});
        return NetVertex{place + kUp * 0.03f, kUp, {0.5f + seen.x / kShadowWidth, 0.5f - seen.y / kShadowWidth}};
    }));
    m_shadow = Keep(MakeModel(net, Keep(GrMaterialCreate({&stage, 1}))));
}

void Scene::DrawInto(HGrTexture target, std::span<const HGrModel> models) {
    GrDeviceSetRenderTarget(m_device, target);
    GrDeviceClear(m_device, kGrClearColor | kGrClearDepth, 0);
    GrDeviceRenderModels(m_device, models);
    GrDeviceFlush(m_device);
    GrDeviceSetRenderTarget(m_device, nullptr);
}

void Scene::DrawShadow() {
    LookFromTheSun();
    PlaceKnot(m_time);
    Place(m_silhouettes[0]);
    PlaceAt(kBallPlace);
    Place(m_silhouettes[1]);
    DrawInto(m_sharpShadow, m_silhouettes);
    PlaceAt({});
    LookAtScreen({1, 1});
    Place(m_softener);
    DrawInto(m_softShadow, {&m_softener, 1});
}

void Scene::Step() {
    constexpr float kSeconds = 1.0f / 30;
    m_time += kSeconds;
    m_effects.Step(kSeconds);
}

std::vector<HGrModel> Scene::Models() {
    GrDeviceSetHaze(m_device, 0, 0, 0);
    DrawShadow();
    GrDeviceSetHaze(m_device, kSceneSky & 0xFFFFFF, 10, 36);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 1.1f, 120);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, {-2.5f, -9, -4.6f}, {0.3f, 0, -1.6f}, kUp);
    PlaceKnot(m_time);
    Place(m_knot);
    PlaceAt({});
    Place(m_ground);
    Place(m_shadow);
    PlaceAt(kBallPlace);
    Place(m_ball);
    GrModelBindViewList(m_effects.Models());
    std::vector<HGrModel> models = {m_ground, m_knot, m_ball, m_shadow};
    models.insert(models.end(), m_effects.Models().begin(), m_effects.Models().end());
    return models;
}
