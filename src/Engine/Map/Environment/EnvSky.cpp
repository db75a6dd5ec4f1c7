#include "Engine/Map/Environment/EnvSky.h"

#include <algorithm>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexData.h"
#include "Engine/Map/Environment/Env.h"
#include "Engine/Map/Environment/EnvLight.h"
#include "Engine/Map/Environment/EnvShapes.h"
#include "Engine/Services/MapSortOrder.h"

namespace {

// How shaders draw a dome: with the textures of one environment, or with a blend of those of two.
struct DomeShaders {
    uint32_t flags;
    GrBuiltInMaterial files[2];
    uint32_t blendCode, sortOrder;
    const char* vertex;
    const char* pixel[2];
};
// Projects a vertex to the greatest depth there is: its z is its w.
constexpr char kFarthest[] = R"(
    dp4 oPos.x, position, grWorldViewProjT0
    dp4 oPos.y, position, grWorldViewProjT1
    dp4 oPos.zw, position, grWorldViewProjT3)";

constexpr DomeShaders kDome = {kEnvMaterialFlags,
                               {kGrFileSky, kGrFileSkyChange},
                               kGrBlendReplace,
                               kMapSortSky,
                               R"(
    mov oT0, texcoord0
    mov oT2, texcoord0
    add oT1, texcoord0, skyCloudScroll1
    add oT3, texcoord0, skyCloudScroll1
    mad oFog, color.x, skyHazeScale.x, skyHazeScale.y)",
                               {R"(
    tex t0
    tex t1
    mul r0, t0, t0.a
    lrp r0, t1.a, t1, r0)",
                                R"(
    tex t0
    tex t1
    tex t2
    tex t3
    mul r0, t0, t0.a
    mul r1, t2, t2.a
    lrp r0, skyBlendWeights0.a, r0, r1
    mul t1.rgb, t1, t1.a
    mul t3.rgb, t3, t3.a
    lrp r1, skyBlendWeights0.a, t1, t3
    mad r0, r0, 1-r1.a, r1)"}};

constexpr DomeShaders kCloudDome = {kEnvMaterialFlags | kGrMaterialIgnoresHaze | kGrMaterialTestsAlpha,
                                    {kGrFileClouds, kGrFileCloudsChange},
                                    kGrBlendMultiplied,
                                    kMapSortCloudDome,
                                    R"(
    add oT0, texcoord0, skyCloudScroll2
    add oT1, texcoord0, skyCloudScroll2
    mov oD0.xyz, grFogColor
    mad oD0.w, color.x, skyHazeScale.x, skyHazeScale.y)",
                                    {R"(
    tex t0
    lrp r0.rgb, v0.a, t0, v0
    mul r0.rgb, r0, t0.a
    + mov r0.a, t0.a)",
                                     R"(
    tex t0
    tex t1
    mul t0.rgb, t0, t0.a
    mul t1.rgb, t1, t1.a
    lrp r0, skyBlendWeights0.a, t0, t1
    mul r1.rgb, v0, r0.a
    lrp r0.rgb, v0.a, r0, r1)"}};

// Returns null if the device refuses the material.
Owned<HGrMaterial> CreateShaderMaterial(const DomeShaders& dome, size_t sources, std::span<const HGrTexture> textures) {
    const size_t variant = sources - 1;  // 0 for one environment, 1 for a blend of two
    if (!GrDeviceHasCaps(kGrCapsNeedsPrograms))
        return Owned(GrMaterialCreateFromFile(FileIdToName(dome.files[variant]), textures, {}, dome.flags));

    Owned pixel(GrProgramAssemble(GrProgramKind::kPixel, dome.pixel[variant]));
    Owned vertex(GrProgramAssemble(GrProgramKind::kVertex, std::string(kFarthest) + dome.vertex));
    std::vector<GrMaterialStage> stages;
    for (HGrTexture texture : textures) stages.push_back({.texture = texture, .flags = kGrStageClampV});
    const GrMaterialProgramPass pass = {pixel, vertex, dome.blendCode, stages};
    Owned material(GrMaterialCreateFromPrograms({&pass, 1}, dome.flags, dome.sortOrder));
    if (!GrDevicePrepareMaterial(nullptr, material)) material.Reset();
    return material;
}

// `textures` are the sky and the clouds of one or two environments. The first environment is drawn over the second,
// with the model's alpha.
Owned<HGrMaterial> CreatePlainMaterial(std::span<const HGrTexture> textures, bool hasClouds) {
    std::vector<GrMaterialStage> stages;
    const size_t environments = textures.size() / 2;
    for (size_t i = environments; i--;) {
        const HGrTexture sky = textures[2 * i], clouds = textures[2 * i + 1];
        const bool isDrawnOver = i + 1 < environments;
        uint32_t flags = kGrStageClampV;
        if (isDrawnOver) flags |= kGrStageModulates | kGrStageAlphaFromTint;
        stages.push_back({sky, isDrawnOver ? kGrBlendByAlpha : kGrBlendReplace, flags});
        if (hasClouds) stages.push_back({clouds, kGrBlendByAlpha, flags | kGrStageHasTransform});
    }
    return Owned(GrMaterialCreate(stages, kEnvMaterialFlags | kGrMaterialIgnoresHaze, kMapSortSky));
}

// Builds a cylinder with a lid. The grey of a vertex tells the shaders how far it is above the haze at the horizon.
HGrGeoset EnvSkyBuildDome() {
    constexpr struct {
        float height, radius, v;
    } kRings[] = {{0, 1, 1},
                  {0.03125f, 1, 0.96875f},
                  {0.0625f, 1, 0.9375f},
                  {0.125f, 1, 0.875f},
                  {0.25f, 1, 0.75f},
                  {1, 1, 0.25f},
                  {1, 0.5f, 0.125f},
                  {1, 0.25f, 0.0625f},
                  {1, 0.125f, 0.03125f},
                  {1, 0.0625f, 0.015625f},
                  {1, 0, 0.001953125f}};
    std::vector<EnvVertex> vertices;
    for (const auto& [height, radius, v] : kRings)
        for (uint32_t i = 0; i < kEnvRingPoints; ++i) {
            Vec2 way = EnvRingPoint(i) * (kEnvSkyRadius * radius);
            // With 0, the horizon would be hazy even if the weather has no haze.
            uint8_t grey = std::max<uint8_t>(uint8_t((1 - v) * (1 - v) * 255), 1);
            vertices.push_back({{way.x, way.y, -kEnvSkyRadius * height},
                                EnvArgb({grey, grey, grey}),
                                {1 - float(i) / (kEnvRingPoints - 1), v}});
        }
    std::vector<uint16_t> indices;
    EnvJoinRings(0, std::size(kRings), indices);
    return GrGeosetCreate(kEnvVertexFormat, uint32_t(vertices.size()), vertices.data(), indices);
}

HGrGeoset EnvSkyBuildSunQuad(float halfSize, const Vec3& toSun) {
    Vec3 across = Vec3Normalize({toSun.y, -toSun.x, 0}), down = Vec3Normalize(Vec3Cross(toSun, across));
    std::vector<EnvVertex> vertices;
    for (Vec2 coords : {Vec2{0, 0}, {1, 0}, {0, 1}, {1, 1}}) {
        Vec3 corner = across * (2 * coords.x - 1) + down * (1 - 2 * coords.y);
        vertices.push_back({toSun * kEnvSkyRadius + corner * halfSize, 0xFFFFFFFF, coords});
    }
    constexpr uint16_t kIndices[] = {0, 1, 2, 2, 1, 3};
    return GrGeosetCreate(kEnvVertexFormat, 4, vertices.data(), kIndices);
}

// Loads a texture for devices without shaders. It gets only 16 bits per texel, because these devices have little
// memory. Returns null if the file can't be used.
HGrTexture Load16BitTexture(const EnvFileName& name) {
    ImgPicture picture;
    if (!GrImageLoadFile(name.c_str(), picture) || GrTextureFindFault(GrTextureKind::kFlat, picture.size) ||
        !ImgBltIsPossible(kImgRgb565, picture.format))
        return nullptr;
    ImgPicture small(kImgRgb565, picture.size);
    small.KeepLargestLevels(picture.levelCount);
    GrImageBlt(small, picture);
    return GrTextureCreate(std::move(small));
}

}  // namespace

EnvSky::EnvSky(const EnvAreas& areas, const EnvSettings& settings)
    : m_areas(areas),
      m_hasShaders(GrDeviceHasCaps(kGrCapsPixelShaders | kGrCapsVertexShaders)),
      m_placeholder(GrTextureCreateSolid(0)) {
    Owned shape(EnvSkyBuildDome());
    Owned nothing(GrMaterialCreateFromColor(0));
    m_dome = EnvCreateModel(shape, nothing);
    if (m_hasShaders) m_cloudDome = EnvCreateModel(shape, nothing);
    BuildSun(settings);

    LoadTexture(areas.base.sky.texture);
    for (const EnvTaggedEnv& area : areas.local)
        if (area.parts & kEnvSky) LoadTexture(area.settings.sky.texture);
}

HGrTexture EnvSky::LoadTexture(const EnvFileName& name) {
    if (name.empty()) return m_placeholder;
    auto [entry, isNew] = m_textures.try_emplace(name);
    if (isNew) entry->second.Reset(m_hasShaders ? GrTextureLoad(name.c_str()) : Load16BitTexture(name));
    return entry->second ? entry->second : m_placeholder;
}

void EnvSky::BuildSun(const EnvSettings& settings) {
    const EnvSkySettings& sky = settings.sky;
    if (sky.sunTexture.empty() || sky.sunSize == 0) return m_sun.Reset();
    constexpr float kLargestHalfSize = 25000;
    Owned quad(EnvSkyBuildSunQuad(sky.sunSize * kLargestHalfSize, -EnvLightDirection(settings.lightElevation)));
    Owned texture(GrTextureLoad(sky.sunTexture.c_str()));
    const GrMaterialStage stage = {texture, kGrBlendByAlpha, kGrStageClampU | kGrStageClampV};
    m_sun = EnvCreateModel(
        quad, Owned(GrMaterialCreate({&stage, 1}, kEnvMaterialFlags | kGrMaterialIgnoresHaze, kMapSortSun)));
}

void EnvSky::RebuildMaterials(std::span<const EnvSourceWeight> sources) {
    std::vector<Owned<HGrTexture>> cloudTextures;  // in the end, only the materials keep them loaded
    auto loadClouds = [&](const EnvFileName& name) -> HGrTexture {
        return name.empty() ? m_placeholder : cloudTextures.emplace_back(GrTextureLoad(name.c_str()));
    };
    std::vector<HGrTexture> onDome, onCloudDome;
    bool hasClouds = false;
    m_showsCloudDome = false;
    for (const EnvSourceWeight& source : sources) {
        const EnvSkySettings& sky = m_areas.Of(source.index).sky;
        onDome.insert(onDome.end(), {LoadTexture(sky.texture), loadClouds(sky.clouds[0])});
        onCloudDome.push_back(loadClouds(sky.clouds[1]));
        hasClouds |= !sky.clouds[0].empty();
        m_showsCloudDome |= !sky.clouds[1].empty();
    }

    Owned<HGrMaterial> material;
    if (m_hasShaders) material = CreateShaderMaterial(kDome, sources.size(), onDome);
    if (!material) material = CreatePlainMaterial(onDome, hasClouds);
    GrModelSetMaterial(m_dome, material);
    if (!m_cloudDome) return;
    material = CreateShaderMaterial(kCloudDome, sources.size(), onCloudDome);
    if (material)
        GrModelSetMaterial(m_cloudDome, material);
    else
        m_showsCloudDome = false;
}

void EnvSky::Update(const EnvSources& chosen, bool haveChanged, float seconds, const EnvSettings& before,
                    const EnvSettings& now) {
    if (now.sky.sunSize != before.sky.sunSize || now.sky.sunTexture != before.sky.sunTexture ||
        now.lightElevation != before.lightElevation)
        BuildSun(now);

    std::span<const EnvSourceWeight> sources = chosen.Get();
    if (haveChanged) RebuildMaterials(sources);
    if (sources.size() == 2 && m_hasShaders) {
        GrDeviceSetShaderConstant("skyBlendWeights0", {0, 0, 0, sources[0].weight});
        GrDeviceSetShaderConstant("skyBlendWeights1", {0, 0, 0, sources[1].weight});  // the shaders above don't use it
    } else if (sources.size() == 2) {
        const uint32_t alpha = 255 - uint32_t(sources[1].weight * 255);
        GrModelSetColor(m_dome, alpha * 0x01010101);  // all four channels have this value
    }
    // Until now, the clouds have moved at the speeds of the last update. Speed 1 is 1/32 radian per second.
    for (size_t i = 0; i < std::size(m_phases); ++i) m_phases[i] += before.sky.scrollSpeeds[i] * seconds / 32;
}

void EnvSky::Draw(const EnvSkySettings& sky, std::vector<HGrModel>& models) {
    auto scroll = [&](size_t i) { return std::fmod(m_phases[i] / (2 * std::numbers::pi_v<float>), 1.0f); };
    if (m_hasShaders) {
        constexpr float kNoHaze = 1e8f;
        // The greys of the dome are squares, too.
        const float hazeScale = sky.hazeHeight ? 1 / (sky.hazeHeight * sky.hazeHeight) : kNoHaze;
        GrDeviceSetShaderConstant("skyHazeScale", {hazeScale, -sky.hazeLift, 0, 0});
        GrDeviceSetShaderConstant("skyCloudScroll1", {scroll(0), 0, 0, 0});
        GrDeviceSetShaderConstant("skyCloudScroll2", {scroll(1), 0, 0, 0});
    } else {
        EnvPlaceTexture(m_dome, 0, {1, 1, 1}, {scroll(0), 0});
    }
    models.push_back(m_dome);
    if (m_cloudDome && m_showsCloudDome) {
        constexpr float kLargest = 0.95f;  // keeps the cloud dome smaller than the sky
        EnvPlaceModel(m_cloudDome, {}, (std::min(sky.cloudDomeScale, kLargest) + 1) / 2);
        models.push_back(m_cloudDome);
    }
    if (m_sun) models.push_back(m_sun);
}
