#include "Engine/Map/Environment/EnvClouds.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Map/Environment/EnvShapes.h"
#include "Engine/Services/MapSortOrder.h"

namespace {

constexpr float kRadius = 28072, kDiameter = 2 * kRadius;
constexpr size_t kMostHoleTextures = 5;
constexpr GrColorBytes kWhite = {255, 255, 255};

HGrGeoset EnvCloudsBuildDisc() {
    constexpr uint32_t kRings = 7;
    // Ring 0 is as small as the centre, so the triangles between these are empty.
    std::vector<EnvVertex> vertices = {{{}, EnvArgb(kWhite), {}}};
    for (uint32_t ring = 0; ring < kRings; ++ring)
        for (uint32_t i = 0; i < kEnvRingPoints; ++i) {
            float out = float(ring) / (kRings - 1);
            Vec2 way = EnvRingPoint(i) * out;
            vertices.push_back(
                {{way.x * kRadius, way.y * kRadius, 0}, EnvArgb(kWhite, uint8_t((1 - out * out) * 255)), way * 0.5f});
        }
    std::vector<uint16_t> indices;
    for (uint32_t i = 0; i < kEnvRingPoints; ++i)
        for (uint32_t index : {0u, i + 1, (i + 1) % kEnvRingPoints + 1}) indices.push_back(uint16_t(index));
    EnvJoinRings(1, kRings, indices);
    return GrGeosetCreate(kEnvVertexFormat, uint32_t(vertices.size()), vertices.data(), indices);
}

// Returns null if the device can't draw the material.
Owned<HGrMaterial> EnvCloudsCreateMaterial(HGrTexture texture, HGrTexture holes) {
    constexpr uint32_t kTextureInput = kGrInputTextureColor | kGrInputTextureAlpha;
    std::vector<GrDeviceStage> states = {{.texture = texture,
                                          .inputs = kTextureInput | kGrInputLightAlpha,
                                          .colorOp = kGrBlendModulate,
                                          .alphaOp = kGrBlendModulate,
                                          .flags = kGrStageHasTransform,
                                          .transform = 0}};
    if (holes)
        states.push_back({.texture = holes,
                          .inputs = kTextureInput,
                          .colorOp = kGrBlendModulate,
                          .alphaOp = kGrBlendModulate,
                          .flags = kGrStageHasTransform | kGrStageClampU | kGrStageClampV,
                          .transform = 1});
    states.push_back({nullptr, kGrInputTintAlpha, kGrStageKeep, kGrBlendModulate});
    const GrMaterialPass pass = {kGrBlendByAlpha, states};
    Owned material(GrMaterialCreateWithStates({&pass, 1}, kEnvMaterialFlags, kMapSortClouds));
    if (!GrDevicePrepareMaterial(nullptr, material)) material.Reset();
    return material;
}

}  // namespace

uint8_t EnvCloudsAlphaAboveHill(const EnvCloudSettings& clouds, float hillHeight) {
    float fadeRange = 2 * clouds.height * clouds.hillFadeRange, thinFrom = clouds.height - fadeRange;
    if (hillHeight <= thinFrom) return 255;
    return uint8_t((1 - std::fmin((hillHeight - thinFrom) / fadeRange, 1.0f)) * 255);
}

uint8_t EnvCloudsAlphaSeenFrom(const EnvCloudSettings& clouds, float eyeHeight, float weight) {
    constexpr float kFadeHeight = 500;  // the deck fades while the viewer is this close to its height
    float away = std::fmin(std::abs(eyeHeight - clouds.height) * (1 / kFadeHeight), 1.0f);
    return uint8_t(away * away * clouds.opacity * weight * 255);
}

EnvClouds::EnvClouds(const Vec4& rect, const EnvAreas& areas, const EnvGround* ground)
    : m_mapRect(rect), m_areas(areas) {
    if (!ground) return;
    AddHoleTexture(areas.base.clouds, *ground);
    for (const EnvTaggedEnv& area : areas.local)
        if (area.parts & kEnvClouds) AddHoleTexture(area.settings.clouds, *ground);
}

HGrTexture EnvClouds::FindHoleTexture(float height) const {
    auto found = std::ranges::find(m_holeTextures, height, &HoleTexture::height);
    return found == m_holeTextures.end() ? nullptr : found->texture.Get();
}

void EnvClouds::AddHoleTexture(const EnvCloudSettings& clouds, const EnvGround& ground) {
    if (clouds.texture.empty() || clouds.hillFadeRange == 0 || FindHoleTexture(clouds.height)) return;
    if (m_holeTextures.size() == kMostHoleTextures)
        return LogPrintf(kLogNotice, "Maps can have a maximum of %d cloud alpha textures.", int(kMostHoleTextures));

    const auto [columns, rows] = ground.samples;
    const ImgSize size = {std::bit_ceil(columns) / 2, std::bit_ceil(rows) / 2};
    ImgPicture plain(kImgArgb8888, size), packed(kImgDxt5, size);
    auto* texel = reinterpret_cast<GrArgb*>(plain.levels[0]);
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x) {
            float groundHeight = -ground.z(x * columns / size.width, y * rows / size.height);
            *texel++ = EnvArgb(kWhite, EnvCloudsAlphaAboveHill(clouds, groundHeight));
        }
    GrImageGenerateMipsFast(plain, 1);
    GrImageBlt(packed, plain);
    m_holeTextures.push_back({clouds.height, Owned(GrTextureCreate(std::move(packed)))});
}

EnvClouds::Deck EnvClouds::CreateDeck(const EnvCloudSettings& clouds) {
    if (clouds.texture.empty()) return {};
    if (!m_disc) m_disc.Reset(EnvCloudsBuildDisc());
    Owned texture(GrTextureLoad(clouds.texture.c_str()));
    if (HGrTexture holes = FindHoleTexture(clouds.height))
        if (Owned material = EnvCloudsCreateMaterial(texture, holes))
            return {.model = EnvCreateModel(m_disc, material), .hasHoles = true};
    if (Owned material = EnvCloudsCreateMaterial(texture, nullptr)) return {EnvCreateModel(m_disc, material)};
    return {};
}

void EnvClouds::Update(const EnvSources& sources, bool haveChanged, float seconds, const Vec3& wind) {
    Deck decks[2];  // the old decks keep textures loaded that the new ones may need
    float speed = 0;
    for (size_t i = 0; const auto& [index, weight] : sources.Get()) {
        const EnvCloudSettings& clouds = m_areas.Of(index).clouds;
        if (haveChanged) decks[i++] = CreateDeck(clouds);
        speed += weight * clouds.drift;
    }
    if (haveChanged) std::swap(decks, m_decks);
    constexpr float kFullDrift = 0.01f;  // in diameters of the disc per second
    m_scroll += Vec2{wind.x, wind.y} * (seconds * kFullDrift * speed);
}

void EnvClouds::Draw(const EnvSources& sources, const Vec3& eye, std::vector<HGrModel>& models) {
    for (size_t i = 0; const auto& [index, weight] : sources.Get()) {
        const EnvCloudSettings& clouds = m_areas.Of(index).clouds;
        const Deck& deck = m_decks[i++];
        if (!deck.model) continue;
        uint8_t alpha = EnvCloudsAlphaSeenFrom(clouds, -eye.z, weight);
        if (!alpha) return;  // the second deck isn't drawn, either

        // The disc moves with the viewer, but its textures must stay in place.
        Vec2 moved = Vec2{eye.x / kDiameter, eye.y / kDiameter} + m_scroll;
        EnvPlaceTexture(deck.model, 0, {clouds.tiling, clouds.tiling, 0}, moved * clouds.tiling);
        float width = m_mapRect.z - m_mapRect.x, height = m_mapRect.w - m_mapRect.y;
        if (deck.hasHoles)
            EnvPlaceTexture(deck.model, 1, {kDiameter / width, -kDiameter / height, 0},
                            {(eye.x - m_mapRect.x) / width, 1 - (eye.y - m_mapRect.y) / height});
        GrModelSetPartColor(deck.model, 0, EnvArgb(kWhite, alpha));
        EnvPlaceModel(deck.model, {0, 0, -clouds.height});
        models.push_back(deck.model);
    }
}
