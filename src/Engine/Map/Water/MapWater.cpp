// Water.h: the moving surface, and which technique draws it.
#include <cmath>
#include <numbers>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Water/WaterLook.h"
#include "Engine/Services/MsChunk.h"

using enum WaterTechnique;

struct WaterLayer {
    // Everything that is rebuilt when the water changes its look.
    struct Look {
        WaterTechnique technique = kPlain;  // the one in use
        WaterTechnique wanted = kPlain;     // the one that the map asks for, even if the device can't draw it
        float radius = 0;
        WaterTextures textures;
        ImgSize reflectionSize = {0, 0};
        std::vector<Owned<HGrMaterial>> materials;
        Owned<HGrModel> model;  // null: nothing has been built
    } look;

    WaterTextureNames names;
    bool hasFineReflection = true;
    uint32_t refused = 0;       // a bit for each technique that the device can't draw
    GrArgb color = 0xC0C0C0C0;  // what the colour texture is filled with
    float surface = 0;
    bool isVisible = true;

    float phases[3] = {};
    Vec2 patternOffset = {0, 0}, waveOffset = {0, 0};
    float frameClock = 0;
};

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;

uint32_t AlphaOf(GrArgb color) { return color >> 24; }

Vec4 ToVector(GrArgb color) {
    auto part = [color](int shift) { return float(color >> shift & 255) / 255; };
    return {part(16), part(8), part(0), part(24)};
}

void UpdateSwell(WaterLayer& water, float seconds, const WaterParams& params) {
    constexpr struct { float period, weight; } kSwells[] = {{21.96f, 0.75f}, {6.73f, 0.5f}, {2.7f, 0.25f}};
    float sum = 0;
    for (size_t i = 0; i < std::size(kSwells); ++i) {
        water.phases[i] = std::fmod(water.phases[i] + seconds * kTurn / kSwells[i].period, kTurn);
        sum += kSwells[i].weight * std::sin(water.phases[i]);
    }
    // The weights add up to 1.5, so the surface rises and falls by up to 3 * `swell`.
    water.surface = 2 * params.values.swell * sum - params.level;
}

// Builds a disc of rings. They are closer together near the middle, where the viewer is.
HGrGeoset BuildMesh(float radius) {
    constexpr uint16_t kRings = 16, kAround = 24;
    struct Vertex {
        Vec3 position, normal = {0, 0, -1};
    };
    std::vector<Vertex> vertices = {{{0, 0, 0}}};
    for (uint32_t i = 0; i < kRings * kAround; ++i) {  // the last vertex of a ring is where the first one is
        const float out = float(i / kAround) / (kRings - 1), angle = float(i % kAround) / (kAround - 1) * kTurn;
        vertices.push_back({Vec3{std::cos(angle), std::sin(angle), 0} * (out * out * radius)});
    }
    std::vector<uint16_t> indices;
    auto add = [&](int a, int b, int c) { indices.insert(indices.end(), {uint16_t(a), uint16_t(b), uint16_t(c)}); };
    // The first ring has no radius, so these triangles are never seen.
    for (int i = 0; i < kAround; ++i) add(0, (i + 1) % kAround + 1, i + 1);
    for (int ring = 0; ring + 1 < kRings; ++ring)
        for (int a = 1 + ring * kAround; a < (ring + 1) * kAround; ++a) {
            add(a, a + 1, a + kAround + 1);
            add(a, a + kAround + 1, a + kAround);
        }
    return GrGeosetCreate(kGrFvfPosition | kGrFvfNormal, uint32_t(vertices.size()), vertices.data(), indices);
}

WaterTechnique Wanted(const WaterValues& values) {
    if (values.fresnel > 0) return values.glint != 0 ? kGlint : kShader;
    return values.waveStrength > 0 ? kBump : kFrames;
}

bool IsAllowed(const WaterLayer& water, WaterTechnique technique) {
    if (technique >= kFrames && !GrDeviceHasCaps(kGrCapsRenderTargets)) return false;
    if (technique >= kShader && !GrDeviceHasCaps(kGrCapsPixelShaders | kGrCapsVertexShaders)) return false;
    const uint32_t bit = 1u << uint32_t(technique);
    return !(water.refused & bit);
}

// Also switches fine reflections off for good, if there is too little video memory.
ImgSize ChooseReflectionSize(WaterLayer& water) {
    constexpr uint32_t kMemoryForFine = 64 << 20;
    auto setting = [](GrDevSetting which) { return GrDeviceGetSetting(nullptr, which); };
    if (setting(GrDevSetting::kVideoMemory) < kMemoryForFine) water.hasFineReflection = false;
    return WaterReflectionSize({setting(GrDevSetting::kWidth), setting(GrDevSetting::kHeight)},
                               water.hasFineReflection);
}

bool TryTechnique(WaterLayer& water, WaterTechnique technique) {
    WaterLayer::Look& look = water.look;
    if (!IsAllowed(water, technique) || (technique != kPlain && look.reflectionSize.width == 0)) return false;
    look.technique = technique;
    look.textures = WaterMakeTextures(technique, water.names, water.color);
    if (technique != kPlain) {
        constexpr bool kHasAlpha = true;
        const HGrTexture target = GrTextureCreateRenderTarget(look.reflectionSize, kHasAlpha);
        look.textures.reflection.Reset(target);
        GrDevicePreloadTextures(nullptr, {&target, 1});
    }
    look.materials = WaterMakeMaterials(technique, look.textures);
    if (look.materials.empty()) water.refused |= 1u << uint32_t(technique);
    return !look.materials.empty();
}

void SelectTechnique(WaterLayer& water, const WaterParams& params) {
    WaterLayer::Look& look = water.look;
    const WaterTechnique wanted = Wanted(params.values);
    const ImgSize size = ChooseReflectionSize(water);
    if (look.model && look.wanted == wanted && look.radius == params.radius && look.reflectionSize == size) return;

    look = {.wanted = wanted, .radius = params.radius, .reflectionSize = size};
    auto technique = uint32_t(wanted);
    while (!TryTechnique(water, WaterTechnique(technique))) --technique;  // kPlain always works
    const Owned mesh(BuildMesh(params.radius));
    const GrModelPartDesc part = {mesh.Get(), look.materials[0]};
    look.model.Reset(GrModelCreate({&part, 1}));
    constexpr uint32_t kStatsLayer = 7;  // only for statistics
    GrModelSetLayer(look.model, kStatsLayer);
}

// Texture coordinates are made from positions in view space. This transform lays them on the ground.
void LayTextureOnGround(HGrModel model, WaterTransform slot, Vec2 offset, float scale) {
    GrTransLoadIdentity(kGrStackTexture);
    GrTransTranslate(kGrStackTexture, {offset.x, offset.y, 0});
    GrTransScaleUniform(kGrStackTexture, scale);
    GrTransMultiplyInverseView(kGrStackTexture);
    GrModelCaptureTransform(model, slot);
}

// Like LayTextureOnGround, but lays the texture coordinates on the screen. Without an offset, both are 0.5 in the
// middle.
void LayTextureOnScreen(HGrModel model, WaterTransform slot, Vec2 offset, float scale) {
    constexpr bool kIsPerspective = true;
    const Vec2 half = GrTransGetProjectionSlopes();
    GrTransLoadIdentity(kGrStackTexture);
    GrTransMapRect(kGrStackTexture, {-half.x, -half.y, half.x, half.y}, {0, 0, 1, 1}, offset, {scale, scale},
                   kIsPerspective);
    GrModelCaptureTransform(model, slot);
}

// Returns false if the sun's reflection isn't in front of the camera.
bool PlaceGlint(const WaterLayer& water, const Vec3& position, const Vec3& sunlight, float size) {
    // The mirror image of the sun, which is below the surface.
    Vec3 image = position - sunlight * water.look.radius;
    image.z = 2 * water.surface - image.z;
    GrTransTransformPoints(kGrStackView, {&image, 1});
    GrPlane seen = {image.x, image.y, image.z, 1};  // not a plane, but a homogeneous point to project
    GrTransTransformPlanes({&seen, 1});
    if (!(seen.d > 0 && size > 0)) return false;
    const float scale = 1 / (2 * size);
    const Vec2 offset = Vec2{seen.a, seen.b} * (-0.5f * scale / seen.d);  // puts the texture where the image is
    LayTextureOnScreen(water.look.model, kWaterGlint, offset, scale);
    return true;
}

// Wraps the offset, which would otherwise lose its precision in the course of an evening. Textures repeat, so a jump by
// a whole number doesn't show. Offsets wrap at 10 because materials may multiply them by factors such as 2.7.
void Drift(Vec2& offset, Vec2 by) { offset = {std::fmod(offset.x + by.x, 10.0f), std::fmod(offset.y + by.y, 10.0f)}; }

// Here and in Animate, factors such as 0.001f turn the map's scales and speeds into textures per unit and per second.
void AnimateWaves(WaterLayer& water, float seconds, const WaterParams& params) {
    const WaterLayer::Look& look = water.look;
    const WaterValues& values = params.values;
    if (look.technique == kFrames) {
        LayTextureOnGround(look.model, kWaterWaves, {0, 0}, values.waveDensity * 0.001f);
        if (values.waveDensity == 0) return;
        constexpr float kLoopSeconds = 3;
        const auto before = size_t(water.frameClock);
        water.frameClock = std::fmod(water.frameClock + seconds * kWaterFrames / kLoopSeconds, float(kWaterFrames));
        if (const auto frame = size_t(water.frameClock); frame != before)
            GrModelSetPartMaterial(look.model, 0, look.materials[frame]);
        return;
    }
    // The waves and the pattern drift in opposite directions.
    Drift(water.waveOffset, params.wind * (-seconds * values.waveSpeed * 0.02f));
    LayTextureOnGround(look.model, kWaterWaves, water.waveOffset, values.waveDensity * 0.0005f);
    GrTransLoadIdentity(kGrStackBump);
    GrTransScale(kGrStackBump, Vec3Splat(values.waveStrength * 0.04f));  // 0: a calm sea
    // Each technique bends only some of these.
    for (WaterTransform slot : {kWaterPattern, kWaterMirror, kWaterWaves, kWaterGlint})
        GrModelCaptureBumpMatrix(look.model, slot);
}

void Animate(WaterLayer& water, float seconds, const Vec3& position, const WaterLight& light,
             const WaterParams& params) {
    const WaterLayer::Look& look = water.look;
    const WaterValues& values = params.values;
    GrModelSetPartColor(look.model, 0, params.patternColor);
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, {0, 0, water.surface});
    GrModelSetTransform(look.model, 0);
    Drift(water.patternOffset, params.wind * (seconds * values.patternSpeed * 0.01f));
    LayTextureOnGround(look.model, kWaterPattern, water.patternOffset, values.patternDensity * 0.00025f);
    if (look.technique == kPlain) return;

    LayTextureOnScreen(look.model, kWaterMirror, {0, 0}, 1);
    AnimateWaves(water, seconds, params);
    // Avoids an alpha of 0 or 255, which would make this a different kind of material.
    const GrArgb color = std::clamp(AlphaOf(params.color), 1u, 254u) << 24 | (params.color & 0xFFFFFF);
    if (look.textures.color && Assign(water.color, color))
        GrTextureBltAll(look.textures.color, {0, 0}, Owned(GrTextureCreateSolid(color)));
    if (look.technique < kShader) return;

    const bool glints = look.technique == kGlint && PlaceGlint(water, position, light.direction, values.glintSize);
    const Vec4 sun = ToVector(glints ? light.color : 0);
    GrDeviceSetShaderConstant("waterAbsorption", ToVector(color));
    GrDeviceSetShaderConstant("waterPattern", ToVector(params.patternColor));
    GrDeviceSetShaderConstant("waterFresnel", {values.fresnel, values.fresnel, values.fresnel, values.fresnel});
    GrDeviceSetShaderConstant("waterSpecularColor",
                              {sun.x * values.glint, sun.y * values.glint, sun.z * values.glint, 1});
}

// Sets a value. If it changes, the next update builds the water again.
template <class Value, class New>
void Change(WaterLayer& water, Value& value, const New& to) {
    if (value == to) return;
    value = to;
    water.look = {};
}

}  // namespace

WaterPtr WaterCreate() { return WaterPtr(new WaterLayer); }
void WaterDestroy(WaterLayer* water) { delete water; }

WaterPtr WaterImport(ByteCursor data, MapFileList frames) {
    constexpr uint32_t kVersion = 1;
    WaterPtr water = WaterCreate();
    MsReader in(data);
    water->hasFineReflection = data.empty() || (in.U32() == kVersion && in.U8() != 0);
    if (frames.size() >= kWaterFrames && std::ranges::none_of(frames.first(kWaterFrames), &std::u16string::empty))
        water->names.frames.assign(frames.begin(), frames.begin() + kWaterFrames);
    else if (!frames.empty())
        LogPrintf(kLogProblem, "The map's water has fewer than %u frames", kWaterFrames);
    return water;
}

void WaterSetReflectionQuality(WaterLayer& water, bool isHigh) { Change(water, water.hasFineReflection, isHigh); }
void WaterSetPattern(WaterLayer& water, std::u16string_view name) { Change(water, water.names.pattern, name); }
void WaterSetWaves(WaterLayer& water, std::u16string_view name) { Change(water, water.names.waves, name); }

bool WaterUpdate(WaterLayer& water, float seconds, const Vec3& position, const WaterLight& light,
                 const WaterParams& params) {
    UpdateSwell(water, seconds, params);
    SelectTechnique(water, params);
    water.isVisible = AlphaOf(params.color) != 0 || AlphaOf(params.patternColor) != 0;
    if (water.isVisible) {
        GrTransPush(kGrStackWorld);
        Animate(water, seconds, position, light, params);
        GrTransPop(kGrStackWorld);
    }
    const bool isHiddenByPattern = AlphaOf(params.patternColor) == 255;
    return water.look.textures.reflection && AlphaOf(params.color) != 0 && !isHiddenByPattern;
}

float WaterGetSurface(const WaterLayer& water) { return water.surface; }

void WaterAddToDrawList(const WaterLayer& water, std::vector<HGrModel>& models) {
    if (water.isVisible && water.look.model) models.push_back(water.look.model);
}

void WaterRenderReflection(const WaterLayer& water, std::span<const HGrModel> models) {
    if (!water.look.textures.reflection) return;
    const GrPlane aboveWater = {0, 0, -1, water.surface + 1};  // down to 1 unit below the surface
    GrDeviceFlush(nullptr);  // ends the scene, because the render target can't change within a scene
    GrDeviceSetRenderTarget(nullptr, water.look.textures.reflection);
    GrDeviceSetClipPlanes(nullptr, {&aboveWater, 1});
    GrDeviceClear(nullptr, kGrClearDepth, 0);
    GrDeviceRenderModels(nullptr, models);
    GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, nullptr);
    GrDeviceSetClipPlanes(nullptr, {});
}
