// Loads the textures of models, and makes substitutes for them.
#include <cstring>

#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/MdlGraphics.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

constexpr GrArgb kFallbackColors[] = {0xFF300000, 0, 0xFFFFFFFF};  // in the order of MdlFallback
HGrTexture s_fallbacks[std::size(kFallbackColors)];

HGrTexture Load(const ModelFileGeometry& geometry, uint32_t texture, bool isCube, uint32_t flags) {
    const std::u16string path = MdlPathFrom(geometry.name, geometry.textureNames[texture]);
    return isCube ? GrTextureCubeLoad(path.c_str(), flags) : GrTextureLoad(path.c_str(), flags);
}

void LoadStage(CIModel& model, const MdlStage& stage, uint32_t flags) {
    const ModelFileGeometry& geometry = *model.geometry;
    MdlGraphics& graphics = *geometry.graphics;
    if (stage.texture >= geometry.textureNames.size()) return;
    if (stage.slot >= kModelTextureSlots) {
        HGrTexture& texture = graphics.textures[stage.texture];
        if (!texture) texture = Load(geometry, stage.texture, stage.isCube, flags);
        return;
    }
    if (model.textures[stage.slot]) return;  // a model with its own texture doesn't load the mask, either
    MdlGraphics::Slot& slot = graphics.textureSlots[stage.slot];
    // A mask is stored right after the texture to which it belongs.
    if (stage.hasMask && !slot.mask && stage.texture + 1 < geometry.textureNames.size())
        slot.mask = Load(geometry, stage.texture + 1, stage.isCube, 0);
    if (model.createFlags & kModelIgnoresFileTextures) return;
    if (!slot.texture) {
        if (!stage.isCube) flags |= kGrTextureIsWritable;
        if (model.createFlags & kModelIgnoresHaze) flags |= kGrTextureAvoidsDxt1;
        slot.texture = Load(geometry, stage.texture, stage.isCube, flags);
    }
    model.textures[stage.slot] = GrTextureDuplicate(slot.texture);  // a copy that can be painted
}

// Fills a mip level with red (1), green (2) or blue (3 and above). In DXT1, the order of a block's two colours says
// whether it has transparent texels, so the order is kept.
void ColorLevel(const ImgPicture& picture, uint32_t level) {
    static constexpr uint16_t kPairs[][2] = {{0xF800, 0xF000}, {0x07E0, 0x07D0}, {0x001F, 0x001E}};
    const ImgSize size = ImgCalcLevelSize(picture.size, level);
    const bool hasAlpha = picture.format != kImgDxt1;
    const uint16_t* pair = kPairs[std::min(level, 3u) - 1];
    // Levels that are smaller than a block keep their colours.
    for (size_t block = 0; block < size.width * size.height / 16; ++block) {
        // Formats with alpha store 8 bytes of it before the colours of each block.
        uint8_t* at = picture.levels[level] + (hasAlpha ? 16 * block + 8 : 8 * block);
        uint16_t colors[2];
        std::memcpy(colors, at, sizeof colors);
        const bool isSwapped = !hasAlpha && colors[0] <= colors[1];
        std::copy_n(pair, 2, colors);
        if (isSwapped) std::swap(colors[0], colors[1]);
        std::memcpy(at, colors, sizeof colors);
    }
}

// Returns null if the file can't be used, or if the texture isn't compressed.
HGrTexture LoadWithColoredLevels(const std::u16string& path) {
    ImgPicture picture;
    if (!GrImageLoadFile(path.c_str(), picture)) {
        LogPrintf(kLogProblem, "MdlTex: can't load texture '%s'", FileNameForLog(path.c_str()).c_str());
        return nullptr;
    }
    const uint32_t shorter = std::min(picture.size.width, picture.size.height);
    if (!std::has_single_bit(picture.size.width) || !std::has_single_bit(picture.size.height) || shorter < 4) {
        LogPrintf(kLogProblem, "MdlTex: Invalid texture dimensions for '%s'", FileNameForLog(path.c_str()).c_str());
        return nullptr;
    }
    if (picture.format != kImgDxt1 && picture.format != kImgDxt3 && picture.format != kImgDxt5) return nullptr;
    picture.levelCount = std::min(picture.levelCount, MathLog2Floor(shorter) + 1);
    for (uint32_t level = 1; level < picture.levelCount; ++level) ColorLevel(picture, level);
    return GrTextureCreate(std::move(picture), kGrTextureHasOwnLevels);
}

}  // namespace

void MdlLoadTextures(CIModel& model) {
    const ModelFileGeometry& geometry = *model.geometry;
    geometry.graphics->textures.resize(geometry.textureNames.size());
    for (const MdlMaterial& material : geometry.materials)
        for (const MdlStage& stage : material.stages)
            LoadStage(model, stage, material.marks & kMdlMaterialOnEffect ? uint32_t(kGrTextureHasOneLevel) : 0);
    for (const MdlShaderMaterial& material : geometry.shaderMaterials)
        for (const MdlStage& stage : material.stages) LoadStage(model, stage, 0);
}

HGrTexture MdlTextureOf(const CIModel& model, const MdlStage& stage) {
    const std::vector<HGrTexture>& textures = model.geometry->graphics->textures;
    if (stage.texture >= textures.size()) return MdlFallbackTexture(MdlFallback::kMissing);
    if (stage.slot < kModelTextureSlots && model.textures[stage.slot]) return model.textures[stage.slot];
    return textures[stage.texture] ? textures[stage.texture] : MdlFallbackTexture(MdlFallback::kClear);
}

HGrTexture MdlMipLevelTextureOf(const CIModel& model, const MdlStage& stage) {
    const ModelFileGeometry& geometry = *model.geometry;
    std::vector<Owned<HGrTexture>>& textures = geometry.graphics->mipLevelTextures;
    while (textures.size() < geometry.textureNames.size())
        textures.emplace_back(
            LoadWithColoredLevels(MdlPathFrom(geometry.name, geometry.textureNames[textures.size()])));
    if (stage.texture >= textures.size()) return MdlFallbackTexture(MdlFallback::kMissing);
    return textures[stage.texture] ? textures[stage.texture].Get() : MdlFallbackTexture(MdlFallback::kWhite);
}

HGrTexture MdlCreatePlaceholderTexture(uint32_t flags) {
    // A block's two colours, then two bits for each texel, which choose the mean of both.
    static constexpr uint8_t kWhiteBlock[] = {0xFF, 0xFF, 0xFF, 0xFF, 0xAA, 0xAA, 0xAA, 0xAA};
    ImgPicture picture(kImgDxt1, {4, 4});
    for (uint32_t level = 0; level < picture.levelCount; ++level) std::ranges::copy(kWhiteBlock, picture.levels[level]);
    return GrTextureCreate(std::move(picture), flags);
}

HGrTexture MdlFallbackTexture(MdlFallback fallback) {
    HGrTexture& texture = s_fallbacks[uint32_t(fallback)];
    if (!texture) texture = GrTextureCreateSolid(kFallbackColors[uint32_t(fallback)]);
    return texture;
}

void MdlCloseFallbackTextures() {
    for (HGrTexture& texture : s_fallbacks) HandleCloseSafe(std::exchange(texture, nullptr));
}
