#include "test/scene/Water.h"

#include <algorithm>
#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/scene/Shapes.h"

namespace {

constexpr float kRadius = 33941;
constexpr Vec2 kWind = {0.8f, 0.6f};

struct Look {
    float waveScale = 8, waveStrength = 1.4f, waveSpeed = 0.6f;
    float patternScale = 6, patternSpeed = 0.6f;
    float reflection = 0.85f, glint = 0.9f, glintSize = 0.3f;
    Vec4 color = {0.05f, 0.20f, 0.24f, 0.72f}, pattern = {0.9f, 1, 1, 0.22f};
};
constexpr Look kLook;

// How much the water reflects, from flat to steep.
HGrTexture MakeFresnelRamp() {
    ImgPicture ramp(kImgA8, {256, 4});
    for (uint32_t level = 0; level < ramp.levelCount; ++level) {
        const ImgSize size = ImgCalcLevelSize(ramp.size, level);
        for (uint32_t i = 0; i < size.width * size.height; ++i)
            ramp.levels[level][i] = uint8_t(255 / std::pow(float(i % size.width) / float(size.width) + 1, 8.0f));
    }
    return GrTextureCreate(std::move(ramp));
}

// The slopes of many waves, which repeat from edge to edge. Small levels leave out what they can't hold.
HGrTexture MakeWaves() {
    ImgPicture waves(kImgVu88, {256, 256});
    for (uint32_t level = 0; level < waves.levelCount; ++level) {
        const uint32_t side = ImgCalcLevelSize(waves.size, level).width;
        for (uint32_t i = 0; i < side * side; ++i) {
            const float x = float(i % side) / float(side), y = float(i / side) / float(side);
            Vec2 slope = {0, 0};
            for (uint32_t wave = 0; wave < 24; ++wave) {
                const float count = 3 + 0.8f * float(wave), way = 0.64f + 4.5f * (Grain(wave, 31) - 0.5f);
                const float across = std::round(count * std::cos(way)), along = std::round(count * std::sin(way));
                if (count > float(side) / 4) break;
                const float steep = 20 * std::cos(6.2831853f * (across * x + along * y + Grain(wave, 32)));
                slope.x += steep * across / count;
                slope.y += steep * along / count;
            }
            auto pack = [](float part) { return uint8_t(int8_t(std::clamp(part, -127.0f, 127.0f))); };
            waves.levels[level][2 * i] = pack(slope.x);
            waves.levels[level][2 * i + 1] = pack(slope.y);
        }
    }
    return GrTextureCreate(std::move(waves));
}

// Foam, in threads.
HGrTexture MakeFoam() {
    return GrTextureCreate(Paint({256, 256}, [](uint32_t x, uint32_t y) {
        constexpr float kTurn = 6.2832f / 256;
        const float u = float(x) * kTurn, v = float(y) * kTurn;
        const float bent = std::sin(3 * u + 1.5f * std::sin(2 * v)) + std::sin(4 * v + 1.5f * std::sin(3 * u + 1));
        const float thread = std::exp(-14 * std::abs(bent));
        return 0xC0D8D8u | uint32_t(255 * thread) << 24;
    }));
}

HGrGeoset MakeDisc() {
    return MakeNet(23, 15, [](float u, float v) {
        const float radius = v * v * kRadius, angle = u * 6.2832f;
        return NetVertex{{std::cos(angle) * radius, std::sin(angle) * radius, 0}, {0, 0, -1}, {}};
    });
}

void SetConstant(HGrDevice device, const char* name, const Vec4& value) {
    GrDeviceSetShaderConstant(device, GrMaterialConstGet(name), value);
}

void CaptureTexture(HGrModel model, uint32_t slot, float scroll, float scale) {
    GrTransLoadIdentity(kGrStackTexture);
    GrTransTranslate(kGrStackTexture, {kWind.x * scroll, kWind.y * scroll, 0});
    GrTransScaleUniform(kGrStackTexture, scale);
    GrTransMultiplyInverseView(kGrStackTexture);
    GrModelCaptureTransform(model, slot);
}

}  // namespace

Water::Water(HGrDevice device, const Vec3& sunlight) : m_device(device), m_sunlight(sunlight) {
    m_reflection = Keep(GrTextureCreateRenderTarget({512, 256}, true));
    const HGrTexture textures[] = {Keep(MakeWaves()), m_reflection, Keep(MakeFresnelRamp()), Keep(MakeFoam())};
    constexpr uint32_t kTransforms[] = {0, 1, 2, 3};
    HGrMaterial material = Keep(GrMaterialCreateFromFile(FileIdToName(kGrFileWater), textures, kTransforms));
    m_model = Keep(MakeModel(Keep(MakeDisc()), material));
}

HGrModel Water::Place(const Vec3& eye) {
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(m_model, 0);
    GrModelBindView(m_model);

    CaptureTexture(m_model, 0, m_time * kLook.patternSpeed * 0.01f, kLook.patternScale * 0.00025f);
    CaptureTexture(m_model, 2, m_time * kLook.waveSpeed * -0.02f, kLook.waveScale * 0.0005f);
    const Vec2 window = GrTransGetProjectionSlopes();
    const GrRect from = {-window.x, -window.y, window.x, window.y}, to = {0, 0, 1, 1};
    GrTransLoadIdentity(kGrStackTexture);
    GrTransMapRect(kGrStackTexture, from, to, {0, 0}, {1, 1}, true);
    GrModelCaptureTransform(m_model, 1);

    // Where the sun's image stands on the screen.
    Vec3 glint = Vec3Sub(eye, Vec3Scale(m_sunlight, kRadius));
    glint.z = -glint.z;
    GrTransTransformPoints(kGrStackView, false, {&glint, 1});
    GrPlane seen = {glint.x, glint.y, glint.z, 1};
    GrTransTransformPlanes({&seen, 1});
    const float scale = 1 / (2 * kLook.glintSize);
    GrTransLoadIdentity(kGrStackTexture);
    GrTransMapRect(kGrStackTexture, from, to, {-0.5f * scale * seen.a / seen.d, -0.5f * scale * seen.b / seen.d},
                   {scale, scale}, true);
    GrModelCaptureTransform(m_model, 3);

    GrTransLoadIdentity(kGrStackBump);
    GrTransScaleUniform(kGrStackBump, kLook.waveStrength * 0.04f);
    for (uint32_t slot : {0, 1, 3}) GrModelCaptureBumpMatrix(m_model, slot);

    const float sun = seen.d > 0 ? kLook.glint : 0;
    SetConstant(m_device, "waterAbsorption", kLook.color);
    SetConstant(m_device, "waterPattern", kLook.pattern);
    SetConstant(m_device, "waterFresnel", {kLook.reflection, kLook.reflection, kLook.reflection, kLook.reflection});
    SetConstant(m_device, "waterSpecularColor", {sun, sun * 0.92f, sun * 0.75f, 1});
    return m_model;
}

void Water::Reflect(std::span<const HGrModel> models) {
    constexpr GrPlane kAboveWater = {0, 0, -1, 1};
    GrDeviceSetRenderTarget(m_device, m_reflection, true);
    GrDeviceSetClipPlanes(m_device, {&kAboveWater, 1});
    GrDeviceClear(m_device, kGrClearDepth, 0);
    GrDeviceRenderModels(m_device, models);
    GrDeviceFlush(m_device);
    GrDeviceSetRenderTarget(m_device, nullptr, true);
    GrDeviceSetClipPlanes(m_device, {});
}
