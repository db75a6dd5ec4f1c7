// The textures of composites. A player's model has three, its atlases. Each component paints its own small textures on
// its rectangles of the atlases.
#pragma once

#include "Engine/Graphics/GrTexture.h"
#include "View/Composite/Cps.h"

enum CpsAtlas : uint32_t { kCpsAtlasSkin, kCpsAtlasClothes, kCpsAtlasCape };  // also the model's texture slots
constexpr uint32_t kCpsBltColors = kImgBltBlend | kImgBltKeepAlpha;  // blends the colours, and keeps the target's alpha

// Files are loaded once, and kept until the last composite is destroyed.
enum CpsTexFlags : uint32_t {
    kCpsTexHalfSize = 0x1,
    // Makes a texture at half size from the full-size file. At full size, enlarges the half-size file until the
    // texture's own file arrives.
    kCpsTexFromOtherSize = 0x2,
    // CpsTexCacheGet returns null until the file arrives. Without this flag, it returns a texture that is still being
    // loaded, and texture edits that use it delay all later ones.
    kCpsTexMayLack = 0x4,
};
struct CpsTexture {
    Owned<HGrTexture> texture;
    bool isPending = false;  // true: call CpsTexCacheGet again later to get the texture
};
CpsTexture CpsTexCacheGet(uint32_t file, uint32_t flags);
void CpsTexCacheClear();

HGrTexture CpsTexCreate(CpsAtlas atlas, CpsSizeClass size);

// The atlases for skin and clothes, on which components paint. A model may lack either.
using CpsAtlases = std::array<Owned<HGrTexture>, 2>;
CpsAtlases CpsTexAtlasesOf(HModel model);

struct CpsCanvas {  // where a component paints
    const CpsAtlases& atlases;
    uint32_t profession, sex, component;
    CpsSizeClass size;
};
// If the model lacks the atlas, these draw nothing, and CpsTexBlitDyed logs that.
void CpsTexBlit(const CpsCanvas& canvas, CpsAtlas atlas, HGrTexture texture, uint32_t bltFlags);
void CpsTexBlitDyed(const CpsCanvas& canvas, CpsAtlas atlas, HGrTexture texture, uint32_t bltFlags,
                    const GrColorChange& dye, HGrTexture dyeMask);  // without a mask, the whole texture is dyed

// Returns a dyed copy with the mask's alpha, to be drawn over the original with kCpsBltColors.
Owned<HGrTexture> CpsTexMakeDyeLayer(HGrTexture texture, const GrColorChange& dye, HGrTexture mask);
