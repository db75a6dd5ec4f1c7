#include "View/Composite/CpsTex.h"

#include <algorithm>
#include <bit>
#include <map>

#include "Base/rtl/Log.h"
#include "Const/ConstComposite.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrImage.h"
#include "View/Composite/CpsData.h"

namespace {

// The key is the file, and whether the texture has half its size. Never destroyed: textures may live to the end of the
// process.
auto& s_cache = *new std::map<std::pair<uint32_t, bool>, CpsTexture>;

HGrTexture Enlarge(uint32_t halfFile) {
    ImgPicture half;
    if (!FileExists(halfFile) || !GrImageLoadFile(FileIdToName(halfFile), half)) return nullptr;
    ImgPicture full(half.format, {half.size.width * 2, half.size.height * 2});
    full.KeepLargestLevels(half.levelCount + 1);
    GrImageScale(full, half);
    GrImageBlt(ImgGetLevel(full, 1, half.levelCount), half);  // from the second level on, the picture is the original
    return GrTextureCreate(std::move(full), kGrTextureIsWritable);
}

// A component's rectangles in an atlas. The component's own texture covers just the box around all of them.
class Regions {
public:
    Regions(const CpsCanvas& canvas, CpsAtlas atlas) {
        if (canvas.component >= kConstComponents) return;
        const uint32_t shift = canvas.size == kCpsHalfSize ? 1 : 0;
        m_rects = ConstCompositeGetRegions(canvas.profession, canvas.sex, atlas, canvas.component);
        for (ConstAtlasRect& r : m_rects) {
            r = {r.x0 >> shift, r.y0 >> shift, r.x1 >> shift, r.y1 >> shift};
            m_box = {std::min(m_box.left, r.x0), std::min(m_box.top, r.y0), std::max(m_box.right, r.x1),
                     std::max(m_box.bottom, r.y1)};
        }
    }
    bool IsEmpty() const { return m_box.left >= m_box.right || m_box.top >= m_box.bottom; }
    ImgSize Size() const { return {m_box.right - m_box.left, m_box.bottom - m_box.top}; }

    void Copy(HGrTexture atlas, HGrTexture texture, uint32_t bltFlags) const {
        for (const ConstAtlasRect& r : m_rects)
            GrTextureBlt(atlas, {r.x0, r.y0}, texture,
                         {r.x0 - m_box.left, r.y0 - m_box.top, r.x1 - m_box.left, r.y1 - m_box.top}, 0, bltFlags);
    }

private:
    std::vector<ConstAtlasRect> m_rects;
    ImgRect m_box = {UINT32_MAX, UINT32_MAX, 0, 0};
};

}  // namespace

CpsAtlases CpsTexAtlasesOf(HModel model) {
    CpsAtlases atlases;
    for (CpsAtlas atlas : {kCpsAtlasSkin, kCpsAtlasClothes}) {
        const ModelTextures textures = ModelGetTexture(model, atlas);
        HandleCloseSafe(textures.mask);
        atlases[atlas].Reset(textures.own);
    }
    return atlases;
}

CpsTexture CpsTexCacheGet(uint32_t file, uint32_t flags) {
    const bool isHalf = flags & kCpsTexHalfSize, fromOtherSize = flags & kCpsTexFromOtherSize,
               mayLack = flags & kCpsTexMayLack;
    const auto [found, isNew] = s_cache.try_emplace({file, isHalf});
    CpsTexture& entry = found->second;
    auto share = [&] { return CpsTexture{Owned(HandleDuplicate(entry.texture.Get())), entry.isPending}; };
    auto load = [=](uint32_t source) {
        Owned texture(GrTextureLoad(FileIdToName(source), kGrTextureIsWritable));
        if (isHalf && fromOtherSize) GrTextureRemoveLevel(texture);
        return texture;
    };
    if (!isNew && !entry.isPending) return share();

    const uint32_t source = isHalf && !fromOtherSize ? CpsDataHalfSizeFile(file) : file;
    if (!FileExists(source)) {
        if (!entry.texture && fromOtherSize && !isHalf) entry.texture.Reset(Enlarge(CpsDataHalfSizeFile(file)));
        if (isNew && !entry.texture) LogPrintf(kLogProblem, "Composite texture file %u missing.", source);
        entry.isPending = true;
        if (entry.texture || mayLack) return share();
        // The caller gets a texture that is filled when the file arrives. It isn't cached, so that nobody else has to
        // wait for it.
        return {load(source)};
    }
    entry = {load(source)};
    return share();
}

void CpsTexCacheClear() { s_cache.clear(); }

HGrTexture CpsTexCreate(CpsAtlas atlas, CpsSizeClass size) {
    const bool isHalf = size == kCpsHalfSize;
    const ImgSize sides = ImgCalcLevelSize(ConstCompositeGetRect(atlas), isHalf ? 1 : 0);
    // The device's settings may ask to leave out the finest level. At half size, that has been done already.
    return GrTextureCreateEmpty(ConstCompositeGetFormat(atlas), sides, 0,
                                kGrTextureIsWritable | (isHalf ? uint32_t(kGrTextureIsFiner) : 0));
}

void CpsTexBlit(const CpsCanvas& canvas, CpsAtlas atlas, HGrTexture texture, uint32_t bltFlags) {
    if (const HGrTexture target = canvas.atlases[atlas]) Regions(canvas, atlas).Copy(target, texture, bltFlags);
}

void CpsTexBlitDyed(const CpsCanvas& canvas, CpsAtlas atlas, HGrTexture texture, uint32_t bltFlags,
                    const GrColorChange& dye, HGrTexture dyeMask) {
    const HGrTexture target = canvas.atlases[atlas];
    if (!target)
        return LogPrintf(kLogProblem, "Composite::ITextureBlit(): ModelGetTexture() with blit id %u failed",
                         uint32_t(atlas));
    const Regions regions(canvas, atlas);
    if (regions.IsEmpty()) return;
    if (!dyeMask) return regions.Copy(target, CpsTexMakeDyeLayer(texture, dye, nullptr), bltFlags);

    // Dyes a copy in the DXT5 format. Only in this format can the mask replace the alpha without changing the colours.
    const uint32_t height = std::bit_ceil(regions.Size().height);
    const ImgSize sides = {std::max(std::bit_ceil(regions.Size().width), height), height};
    const Owned dyed(GrTextureCreateEmpty(kImgDxt5, sides, 0, kGrTextureIsWritable));
    GrTextureBltAll(dyed, {}, texture);
    GrTextureBltAll(dyed, {}, dyeMask, kImgBltKeepColor);
    GrTextureAdjustColor(dyed, dye);  // leaves the alpha as it is
    regions.Copy(target, texture, bltFlags);
    regions.Copy(target, dyed, kCpsBltColors);
}

Owned<HGrTexture> CpsTexMakeDyeLayer(HGrTexture texture, const GrColorChange& dye, HGrTexture mask) {
    Owned copy(GrTextureDuplicate(texture));
    GrTextureAdjustColor(copy, dye);
    if (mask) GrTextureBltAll(copy, {}, mask, kImgBltKeepColor);
    return copy;
}
