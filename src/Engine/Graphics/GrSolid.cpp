#include "Engine/Graphics/GrSolid.h"

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

struct SolidBlock {
    ImgFormat format;
    uint64_t words[2];
};
SolidBlock MakeBlock(GrArgb color) {
    const uint32_t alpha = color >> 24;
    if (alpha == 0) return {kImgDxt1, {~uint64_t(0)}};
    if (alpha == 255) return {kImgDxt1, {ImgDxtEncodeSolidColor(color, true)}};
    return {kImgDxt5, {ImgDxtEncodeSolidAlpha(alpha), ImgDxtEncodeSolidColor(color, false)}};
}

}  // namespace

HGrTexture GrTextureCreateSolid(GrArgb color) { return GrTextureCreateSolidEx(color, 0); }

// One block of 4 x 4 pixels serves as each of the three levels.
HGrTexture GrTextureCreateSolidEx(GrArgb color, uint32_t textureFlags) {
    SolidBlock block = MakeBlock(color);
    auto* bytes = reinterpret_cast<uint8_t*>(block.words);
    uint8_t* const levels[] = {bytes, bytes, bytes};
    const ImgView picture = {.format = block.format, .size = {4, 4}, .levelCount = 3, .levels = levels};
    return GrTextureCreate(picture, textureFlags);
}

HGrMaterial GrMaterialCreateFromColor(GrArgb color, uint32_t materialFlags, uint32_t textureFlags) {
    HGrTexture texture = GrTextureCreateSolidEx(color, textureFlags);
    const GrMaterialStage stage = {.texture = texture, .op = color >> 24 == 255 ? 0u : 7u};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, materialFlags);
    HandleClose(texture);
    return material;
}
