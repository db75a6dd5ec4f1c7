// Textures and materials of a single colour (GrBuild.h).
#include <algorithm>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

// The smallest texture that every device accepts. All of its levels share one block.
class SolidPicture {
public:
    explicit SolidPicture(GrArgb color) {
        uint32_t alpha = color >> 24;
        if (alpha == 0) {
            m_block[0] = ~uint64_t{0};  // 16 transparent pixels
        } else if (alpha == 255) {
            m_block[0] = ImgDxtEncodeSolidColor(color, true);
        } else {
            m_format = kImgDxt5;
            m_block[0] = ImgDxtEncodeSolidAlpha(alpha);
            m_block[1] = ImgDxtEncodeSolidColor(color, false);  // only DXT1 has a form with three colours
        }
        std::ranges::fill(m_levels, reinterpret_cast<uint8_t*>(m_block));
    }
    SolidPicture(const SolidPicture&) = delete;

    ImgView View() const { return {m_format, {4, 4}, uint32_t(std::size(m_levels)), m_levels}; }

private:
    ImgFormat m_format = kImgDxt1;
    uint64_t m_block[2] = {};
    uint8_t* m_levels[3];  // 4, 2 and 1 pixels wide
};

}  // namespace

HGrTexture GrTextureCreateSolid(GrArgb color) { return GrTextureCreateSolidEx(color, 0); }
HGrTexture GrTextureCreateSolidEx(GrArgb color, uint32_t flags) {
    return GrTextureCreate(SolidPicture(color).View(), flags);
}

HGrTextureCube GrTextureCubeCreateSolid(GrArgb color, uint32_t flags) {
    const SolidPicture picture(color);
    std::array<ImgView, 6> faces;
    faces.fill(picture.View());
    return GrTextureCubeCreate(faces, flags);
}

HGrMaterial GrMaterialCreateFromColor(GrArgb color, uint32_t flags, uint32_t textureFlags) {
    const GrMaterialStage stage = {GrTextureCreateSolidEx(color, textureFlags),
                                   color >> 24 == 255 ? kGrBlendReplace : kGrBlendByAlpha};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, flags);
    HandleClose(stage.texture);
    return material;
}
