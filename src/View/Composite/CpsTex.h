// The textures of composites. A player's model has three, its atlases, and each component paints its own small textures
// on its rectangles of them.
#pragma once

#include "Engine/Graphics/GrTexture.h"
#include "View/Composite/Cps.h"

enum CpsAtlas : uint32_t { kCpsAtlasSkin, kCpsAtlasClothes, kCpsAtlasCape };  // also the model's texture slots
constexpr uint32_t kCpsBltColors = kImgBltBlend | kImgBltKeepAlpha;           // over what is there, by their alpha

// Files are loaded once, and kept until the last composite goes.
enum CpsTexFlags : uint32_t {
    kCpsTexHalfSize = 0x1,
    kCpsTexFromTwin = 0x2,  // half size: made of the full file. Full size: made of the half one, until the file comes
    kCpsTexMayLack = 0x4,   // null until the file comes: edits that read a missing file hold up all that follow
};
struct CpsTexture {
    Owned<HGrTexture> texture;
    bool isPending = false;  // ask again later
};
CpsTexture CpsTexCacheGet(uint32_t file, uint32_t flags);
void CpsTexCacheClear();

HGrTexture CpsTexCreate(CpsAtlas atlas, CpsSizeClass size);

// Those of skin and clothes, which components paint on. Either may be missing.
using CpsAtlases = std::array<Owned<HGrTexture>, 2>;
CpsAtlases CpsTexAtlasesOf(HModel model);

struct CpsCanvas {  // where a component paints
    const CpsAtlases& atlases;
    uint32_t profession, sex, component;
    CpsSizeClass size;
};
void CpsTexBlit(const CpsCanvas& canvas, CpsAtlas atlas, HGrTexture texture, uint32_t bltFlags);
void CpsTexBlitDyed(const CpsCanvas& canvas, CpsAtlas atlas, HGrTexture texture, uint32_t bltFlags,
                    const GrColorChange& dye, HGrTexture mask);  // without a mask all of it is dyed

// A copy in the dye's colours whose alpha is the mask's: to be drawn over the texture with kCpsBltColors.
Owned<HGrTexture> CpsTexDyedCopy(HGrTexture texture, const GrColorChange& dye, HGrTexture mask);
