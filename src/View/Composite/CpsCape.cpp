// Capes: a coloured background, and over it a pattern, a trim and an emblem, each in its own colour.
#include "Const/ConstColor.h"
#include "Const/ConstComposite.h"
#include "Const/ConstGuild.h"
#include "View/Composite/CpsTex.h"

namespace {

// Brightness, contrast, hue, saturation and value.
constexpr GrColorChange kTrimColors[] = {
    {0.15f, 0.6f, 0, 0, 1},        {0.15f, 1, 0.8f, 0.65f, 1},   {0.15f, 1, 0.6f, 0.9f, 0.4f},
    {0.15f, 0.9f, 0, 0.9f, 0.35f}, {0.15f, 1, 3.8f, 0.8f, 0.5f}, {0.15f, 0.8f, 2.2f, 0.6f, 0.7f},
    {0.15f, 0.5f, 5, 1, 0.2f},     {0.15f, 1, 0.5f, 0.8f, 0.7f}, {0.15f, 0, 0, 0, 0},
    {0.3f, 0.8f, 0, 0, 1},         {0.15f, 1, 5.8f, 0.7f, 0.6f}, {0.3f, 1, 0, 0, 1},
    {0.9f, 1, 2.8f, 0.9f, 1},
};
constexpr float kTeamPatternDarker = 0.25f;
constexpr uint32_t kEmblemWidth = 128;

GrColorChange CapeColor(uint32_t packed) { return ConstColorDecodePair(ConstColorUnpack(packed & 0xFF)); }

// The alpha channel of an ornament (a trim or an emblem) contains two masks. Values in the upper half of its range
// shape the cloth, and values in the lower half say where the ornament's colour goes.
void AddOrnament(HGrTexture target, ImgPoint place, HGrTexture ornament, const GrColorChange& color) {
    const Owned copy(GrTextureDuplicate(ornament));
    GrTextureBltAll(target, place, copy, kImgBltBlend | kImgBltKeepColor);
    GrTextureAdjustColor(copy, color);
    GrTextureUnpack(copy, kImgUnpackLower);
    GrTextureBltAll(target, place, copy, kCpsBltColors);
}

}  // namespace

HGrTexture CpsCreateEmblemTexture(CpsSizeClass size) { return CpsTexCreate(kCpsAtlasCape, size); }

void CpsApplyTexture(HGrTexture texture, CpsSizeClass size, uint32_t team, const GuildCape* cape) {
    EdCheck(team || cape);
    const bool isHalf = size == kCpsHalfSize;
    auto load = [&](uint32_t file) {  // unlike components, capes never use the files at half size
        return CpsTexCacheGet(file, isHalf ? kCpsTexHalfSize | kCpsTexFromOtherSize : 0).texture;
    };

    const ConstCapeShape shape = ConstGuildGetCapeShape(cape ? cape->shape : 0);
    const Owned background = load(shape.background);
    const GrColorChange color = team ? ConstColorGetTeamColors(team) : CapeColor(cape->backgroundColor);
    GrTextureBltAll(texture, {}, background);
    GrTextureAdjustColor(texture, color);
    if (!cape) return;

    if (const uint32_t pattern = ConstGuildGetCapePattern(cape->pattern)) {
        GrColorChange patternColor = team ? color : CapeColor(cape->patternColor);
        if (team) patternColor.brightness -= kTeamPatternDarker;
        const Owned dyed = CpsTexMakeDyeLayer(background, patternColor, load(pattern));
        GrTextureBltAll(texture, {}, dyed, kCpsBltColors);
    }
    // The server chooses the trim. An unknown trim is left out, like an unknown pattern or emblem.
    if (cape->trim && cape->trim <= std::size(kTrimColors))
        AddOrnament(texture, {}, load(shape.trim), kTrimColors[cape->trim - 1]);
    if (const uint32_t emblem = ConstGuildGetCapeEmblem(cape->emblem)) {
        // Two thirds of the way across, in whole sixths of the width.
        const uint32_t middle = ConstCompositeGetRect(kCpsAtlasCape).width / 6 * 4;
        const uint32_t left = middle - kEmblemWidth / 2;
        AddOrnament(texture, {isHalf ? left / 2 : left, 0}, load(emblem), CapeColor(cape->emblemColor));
    }
}
