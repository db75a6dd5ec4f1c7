#include "Engine/Terrain/TrnTex.h"

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Terrain/TrnTerrain.h"

namespace {

using Stage = TrnTexWork::Stage;

// How many rows of cells are done in one step.
constexpr uint32_t kLightRowsPerStep[] = {16, 32, 32, 32};  // by TrnChunk::textureLevel
constexpr uint32_t kBlendRowsPerStep[] = {1, 4, 16, 32};    // by TrnTexWork::cellLevel

void TrnTexShadowStep(TrnTexWork& work, const TrnMap& map, const TrnChunk& chunk) {
    if (!TrnCodecShadowDecode(map.shadows[map.ChunkIndex(chunk.place)].runs, work.shadows)) {
        work.shadows = {};
        LogPrintfW(kLogProblem, u"Shadow decompression failure");
    }
    work.texels = TrnLightTexels(chunk.textureLevel);
    work.row = 0;
    work.stage = Stage::kLight;
}

void TrnTexLightStep(TrnTexWork& work, const TrnMap& map, const TrnChunk& chunk) {
    const uint32_t first = work.row;
    work.row += kLightRowsPerStep[chunk.textureLevel];
    TrnTexLightPass(work.texels, first, work.row, map, chunk.place, work.shadows);
    if (work.row == kTrnChunkCells) work.stage = Stage::kEncodeLight;
}

void EncodeLightStep(TrnTexWork& work, uint16_t shadowColor, const TrnChunk& chunk) {
    work.light = TrnTexLightEncode(work.texels, shadowColor);
    work.stage = chunk.detail == TrnDetail::kHigh ? Stage::kMaterial : Stage::kBlend;
    work.row = 0;
    work.cellLevel = chunk.textureLevel;
}

// Paints the largest levels of the chunk's texture, each from the cells' pictures of the right size.
void TrnTexBlendLoStep(TrnTexWork& work, TrnTextureList textures, const TrnMap& map, const TrnChunk& chunk) {
    constexpr uint32_t kLargestSide = 1024;
    // The finest level of the texture holds the cells' pictures of level `textureLevel`, and so on.
    const uint32_t level = work.cellLevel - chunk.textureLevel, side = kLargestSide >> chunk.textureLevel;
    if (work.row == 0) work.variants = TrnTexVariantSeed(chunk.place);
    if (work.row == 0 && level == 0) work.colors = ImgPicture(kImgDxt1, {side, side});
    const uint32_t first = work.row;
    work.row += kBlendRowsPerStep[work.cellLevel];
    TrnTexBlendLoRows(work.colors.levels[level], work.cellLevel, first, work.row, map, chunk.place, textures,
                      work.variants);
    if (work.row < kTrnChunkCells) return;
    work.row = 0;
    if (++work.cellLevel == kTrnCellLevels) work.stage = Stage::kMips;
}

void MaterialStep(TrnTexState& state, const TrnMap& map, TrnChunk& chunk) {
    chunk.lightTexture.Reset(GrTextureCreate(std::move(state.work.light)));
    chunk.lightLevel = chunk.textureLevel;  // stays when textureLevel changes, until there is a new light texture
    const bool isHigh = chunk.detail == TrnDetail::kHigh;
    Owned<HGrTexture> painting;
    HGrTexture ground;
    if (isHigh) {
        if (!state.atlasTexture)
            state.atlasTexture.Reset(
                GrTextureCreate(TrnTexPaintAtlas(state.atlas, state.textures), kGrTextureHasOwnLevels));
        ground = state.atlasTexture;
    } else {
        painting.Reset(GrTextureCreate(std::move(state.work.colors)));
        ground = painting;
    }
    chunk.pendingMaterial = {Owned(TrnTexMakeMaterial(state, map, chunk, ground)), isHigh};
}

}  // namespace

void TrnTexSetTextures(TrnTexState& state, MapFileList names, size_t groundTypeCount) {
    constexpr size_t kMostTypes = 256;
    for (const std::u16string& name : names.first(std::min(names.size(), kMostTypes)))
        state.textures.push_back(TrnTexFileEntryCreate(name));
    if (names.empty()) state.textures.push_back(TrnTexFileEntryCreateSolid());
    state.atlas = TrnAtlas(state.textures.size());
    for (const TrnTexFileEntry& texture : state.textures) state.averageColors.push_back(texture.averageColor);
    state.averageColors.resize(std::max(groundTypeCount, state.textures.size()), state.textures[0].averageColor);
}

void TrnTexSetLight(TrnTerrain& terrain, const TrnLight& light) {
    terrain.tex.light = light;
    TrnUpdateRefresh(terrain, TrnRefresh::kLightAndTextures);
}

uint16_t TrnTexLimitShadowColor(GrColorBytes color) {
    constexpr float kBrightest = 0.15f * 255;
    const float scale = kBrightest / std::max({kBrightest, float(color.red), float(color.green), float(color.blue)});
    auto narrow = [scale](uint8_t channel, uint32_t most) {
        return (MathRoundUInt(channel * scale) * most + 128) / 255;
    };
    return uint16_t(narrow(color.red, 31) << 11 | narrow(color.green, 63) << 5 | narrow(color.blue, 31));
}

void TrnTexSetShineConstants(const TrnTexState& state) {
    const auto [normalScale, height, scale, strength] = state.shine;
    if (strength == 0 || !GrDeviceExists()) return;
    const float repeat = scale != 0 ? 1 / scale : 0;
    GrDeviceSetShaderConstant("trnShinyScale", {repeat, repeat, repeat, repeat});
    GrDeviceSetShaderConstant("trnShinyStrength", {strength, strength, strength, strength});
    // The shader counts in double heights. Without a height, it uses 0.5 to avoid a division by 0.
    GrDeviceSetShaderConstant("trnShinyHeight", {-1 / (2 * (height != 0 ? height : 0.5f)), 0, 0, 0});
    GrDeviceSetShaderConstant("trnNScale", {normalScale, 0, 0, 0});
    GrDeviceSetShaderConstant("trnConst0", {1, 0, 0, 0});
    // Ground shines up to a certain height. The shine fades out between 0.944 and 1.056 times that height, along the
    // smooth curve x * x * (3 - 2 * x). x is (z * trnShinyHeight - 0.472) * 17.857141, where 0.472 is half of 0.944.
    GrDeviceSetShaderConstant("trnShinyStep", {-0.472f, 17.857141f, -2, 3});
}

void TrnTexSetLightConstants(GrColorBytes key, float keyIntensity, GrColorBytes fill, float fillIntensity,
                             const Vec3& direction) {
    auto scaled = [](GrColorBytes color, float intensity) {
        return Vec3{float(color.red), float(color.green), float(color.blue)} * (intensity / 255);
    };
    const Vec3 ambient = scaled(fill, fillIntensity), all = ambient + scaled(key, keyIntensity * direction.z);
    GrDeviceSetShaderConstant("lightAmbient", {ambient.x, ambient.y, ambient.z, 1});
    GrDeviceSetShaderConstant("lightDiffusePlusAmbient",
                              {std::min(all.x, 1.0f), std::min(all.y, 1.0f), std::min(all.z, 1.0f), 1});
}

void TrnTexBeginChunk(TrnTexState& state) { state.work.stage = Stage::kShadows; }

int64_t TrnTexStepCost(const TrnTexState& state, const TrnChunk& chunk) {
    // What a step costs, by TrnTexWork::Stage and texture level.
    constexpr int64_t kCosts[][4] = {{300, 300, 300, 300},     {1000, 1000, 210, 125}, {1000, 601, 151, 38},
                                     {1000, 1000, 1000, 1000}, {265, 265, 265, 265},   {1300, 900, 90, 50}};
    if (state.work.stage == Stage::kMaterial && chunk.detail == TrnDetail::kHigh) return 500;
    return kCosts[size_t(state.work.stage)][chunk.textureLevel];
}

bool TrnTexStep(TrnTexState& state, const TrnMap& map, TrnChunk& chunk) {
    TrnTexWork& work = state.work;
    switch (work.stage) {
        case Stage::kShadows: TrnTexShadowStep(work, map, chunk); break;
        case Stage::kLight: TrnTexLightStep(work, map, chunk); break;
        case Stage::kEncodeLight: EncodeLightStep(work, state.light.shadowColor, chunk); break;
        case Stage::kBlend: TrnTexBlendLoStep(work, state.textures, map, chunk); break;
        case Stage::kMips:
            TrnTexBlendLoMips(work.colors, kTrnCellLevels - chunk.textureLevel);
            work.stage = Stage::kMaterial;
            break;
        case Stage::kMaterial: MaterialStep(state, map, chunk); return true;
    }
    return false;
}

HGrTexture TrnTerrainGetLightTexture(const TrnTerrain& terrain, TrnSamplePlace sample, uint32_t& level) {
    const TrnChunk* chunk = terrain.chunks.Find({sample.column / kTrnChunkCells, sample.row / kTrnChunkCells});
    level = chunk ? chunk->lightLevel : 0;
    return chunk ? HandleDuplicate(chunk->lightTexture.Get()) : nullptr;
}

bool TrnIsPointLit(const TrnTerrain& terrain, Vec2 point) {
    if (!terrain.map.Contains(point)) return false;
    const Vec2 offset = terrain.map.OffsetFromNorthWest(point),
               inChunks = {offset.x / kTrnChunkSize, offset.y / kTrnChunkSize};
    const TrnChunkPlace place = {std::min(uint32_t(inChunks.x), terrain.map.chunks.columns - 1),
                                 std::min(uint32_t(inChunks.y), terrain.map.chunks.rows - 1)};
    uint32_t level;
    const Owned texture(TrnTerrainGetLightTexture(terrain, {place.FirstColumn(), place.FirstRow()}, level));
    const Vec2 inside = {std::min(inChunks.x - float(place.column), 1.0f),
                         std::min(inChunks.y - float(place.row), 1.0f)};
    const uint32_t mip = level > 1 ? 0 : 2 - level;  // the one that is 64 texels wide, or else the finest
    return texture && GrTextureSampleAlpha(texture, inside, mip) == 255;
}

void TrnSetCubeMapSource(TrnTerrain& terrain, TrnCubeMapSource source) { terrain.tex.cubeMapSource = source; }

void TrnSetTextureMode(TrnTerrain& terrain, TrnTextureMode mode) {
    if (mode == terrain.tex.mode) return;
    TrnUpdateFlush(terrain);  // what has begun ends in the old mode
    terrain.tex.mode = mode;
    TrnUpdateRefresh(terrain, TrnRefresh::kTextures);
    TrnUpdateFlush(terrain);  // shows the new mode immediately
}

void TrnSetOverviewTexture(TrnTerrain& terrain, HGrTexture texture) {
    terrain.tex.overview.Reset(HandleDuplicate(texture));
    TrnUpdateRefresh(terrain, TrnRefresh::kTextures);
}
