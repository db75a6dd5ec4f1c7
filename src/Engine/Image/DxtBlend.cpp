// Blends pictures onto pictures in DXT formats. Opaque blocks of the source are copied, and transparent ones skipped.
// Only the others are decoded, blended and encoded again.

#include <algorithm>

#include "Engine/Image/Dxt.h"

namespace {

// Blends `over` onto `under` by its alpha. Premultiplied colours have been multiplied by this alpha already.
uint32_t BlendOver(uint32_t over, bool isPremultiplied, uint32_t under) {
    if (!isPremultiplied) return ImgBlend(over, under);
    uint32_t rest = 15 - ImgFifteenths(ImgAlphaOf(over));
    auto add = [rest](uint32_t a, uint32_t b) { return std::min(a + ImgShare(rest, b), 255u); };
    return ImgArgb(std::max(ImgAlphaOf(over), ImgAlphaOf(under)), add(ImgRedOf(over), ImgRedOf(under)),
                   add(ImgGreenOf(over), ImgGreenOf(under)), add(ImgBlueOf(over), ImgBlueOf(under)));
}

// Returns the drawn pixel, but with those parts of the present one that the flags keep.
constexpr uint32_t Keep(uint32_t flags, uint32_t drawn, uint32_t present) {
    uint32_t kept = (flags & kImgBltKeepAlpha ? 0xFF000000 : 0) | (flags & kImgBltKeepColor ? 0xFFFFFF : 0);
    return (drawn & ~kept) | (present & kept);
}

template <ImgFormat kTo, ImgFormat kFrom, uint32_t kFlags>
void DrawPixels(const ImgBltArea& area) {
    using Word = typename ImgPixelCodec<kFrom>::Word;
    static constexpr DxtLayout kLayout = ImgDxtLayout(kTo);
    auto [width, height] = area.size;
    for (uint32_t y = 0; y < height; y += 4)
        for (uint32_t x = 0; x < width; x += 4) {
            uint8_t* block = area.to + y / 4 * area.toPitch + x / 4 * kLayout.BlockBytes();
            DxtPixels pixels;
            ImgDxtDecodeBlock(pixels, block, kLayout);
            for (uint32_t row = 0; row < std::min(height - y, 4u); ++row)
                for (uint32_t column = 0; column < std::min(width - x, 4u); ++column) {
                    const uint8_t* from = area.from + (y + row) * area.fromPitch + (x + column) * sizeof(Word);
                    uint32_t& pixel = pixels[row * 4 + column];
                    const uint32_t over = ImgPixelCodec<kFrom>::Load(ImgLoad<Word>(from));
                    pixel = Keep(kFlags, ImgBlend(over, pixel), pixel);
                }
            ImgDxtEncodeBlock(block, pixels, kLayout);
        }
}

// DXT1 blocks with three colours don't count as opaque, even if no pixel is transparent.
bool IsOpaque(const uint8_t* block, DxtLayout layout) {
    auto half = ImgLoad<uint64_t>(block);
    if (layout.alpha == DxtAlpha::kBit) return ImgDxtIsFourColor(half);
    return layout.alpha == DxtAlpha::kSteps ? half == ~uint64_t(0) : ImgDxtIsOpaqueAlpha8(half);
}

bool IsClear(const uint8_t* block, DxtLayout layout) {
    auto half = ImgLoad<uint64_t>(block);
    if (layout.alpha == DxtAlpha::kBit) return ImgDxtIsFullyClearAsDxt1(half);
    return layout.alpha == DxtAlpha::kSteps ? half == 0 : ImgDxtIsClearAlpha8(half);
}

// Draws an opaque block by copying it. Returns false if the two blocks have to be blended instead.
template <ImgFormat kTo, ImgFormat kFrom, uint32_t kFlags>
bool CopyOpaque(uint8_t* to, const uint8_t* from) {
    static constexpr DxtLayout kToLayout = ImgDxtLayout(kTo);
    static constexpr DxtLayout kFromLayout = ImgDxtLayout(kFrom);
    if (kToLayout.alpha == DxtAlpha::kBit) {
        // Copying the colour half also replaces the target's alpha. If that has to stay, only opaque targets are copied
        // to, and only from formats other than DXT1.
        if (kFlags & kImgBltKeepAlpha && (kFrom == kImgDxt1 || !IsOpaque(to, kToLayout))) return false;
        auto color = ImgLoad<uint64_t>(from + kFromLayout.ColorOffset());
        // Some colours that are opaque in other formats would be transparent in DXT1.
        if (!ImgDxtIsOpaqueAsDxt1(color)) return false;
        ImgStore(to, color);
        return true;
    }
    // The alpha half is first.
    if (!(kFlags & kImgBltKeepAlpha)) MemCopy(to, from, 8);
    if (!(kFlags & kImgBltKeepColor)) MemCopy(to + 8, from + 8, 8);
    return true;
}

template <ImgFormat kTo, ImgFormat kFrom, uint32_t kFlags>
void DrawBlocks(const ImgBltArea& area) {
    static constexpr DxtLayout kToLayout = ImgDxtLayout(kTo);
    static constexpr DxtLayout kFromLayout = ImgDxtLayout(kFrom);
    static constexpr bool kIsPremultiplied = kFromLayout.color == DxtColor::kPremultiplied;
    // Decoding as kPlain leaves premultiplied colours as they are, which is what BlendOver expects.
    static constexpr DxtLayout kStored = {kFromLayout.alpha, DxtColor::kPlain};
    ImgDxtEachBlock<kToLayout.BlockBytes(), kFromLayout.BlockBytes()>(area, [](uint8_t* to, const uint8_t* from) {
        if (IsClear(from, kFromLayout)) return;
        if (IsOpaque(from, kFromLayout) && CopyOpaque<kTo, kFrom, kFlags>(to, from)) return;
        DxtPixels over, pixels;
        ImgDxtDecodeBlock(over, from, kStored);
        ImgDxtDecodeBlock(pixels, to, kToLayout);
        for (int i = 0; i < 16; ++i)
            pixels[i] = Keep(kFlags, BlendOver(over[i], kIsPremultiplied, pixels[i]), pixels[i]);
        ImgDxtEncodeBlock(to, pixels, kToLayout);
    });
}

constexpr uint32_t kDraw = kImgBltBlend;
constexpr uint32_t kDrawColor = kImgBltBlend | kImgBltKeepAlpha;
constexpr uint32_t kDrawAlpha = kImgBltBlend | kImgBltKeepColor;

template <ImgFormat kTo, ImgFormat kFrom, uint32_t kFlags>
constexpr ImgBlitterEntry kDrawsBlocks = {kTo, kFrom, kFlags, DrawBlocks<kTo, kFrom, kFlags>};
template <ImgFormat kTo, ImgFormat kFrom, uint32_t kFlags>
constexpr ImgBlitterEntry kDrawsPixels = {kTo, kFrom, kFlags, DrawPixels<kTo, kFrom, kFlags>};

// Sources in other formats are converted to ARGB 8888 first. That needs a blender from ARGB 8888 to the target with the
// same flags; without one, the picture can't be drawn.
constexpr ImgBlitterEntry kBlenders[] = {
    kDrawsBlocks<kImgDxt1, kImgDxt1, kDraw>,          kDrawsBlocks<kImgDxt1, kImgDxt1, kDrawColor>,
    kDrawsBlocks<kImgDxt2, kImgDxt2, kDraw>,          kDrawsBlocks<kImgDxt2, kImgDxt2, kDrawColor>,
    kDrawsBlocks<kImgDxt3, kImgDxt3, kDraw>,          kDrawsBlocks<kImgDxt3, kImgDxt3, kDrawColor>,
    kDrawsBlocks<kImgDxt4, kImgDxt4, kDraw>,          kDrawsBlocks<kImgDxt4, kImgDxt4, kDrawColor>,
    kDrawsBlocks<kImgDxt5, kImgDxt5, kDraw>,          kDrawsBlocks<kImgDxt5, kImgDxt5, kDrawColor>,
    kDrawsBlocks<kImgDxt5, kImgDxt5, kDrawAlpha>,     kDrawsBlocks<kImgDxt3, kImgDxt2, kDraw>,
    kDrawsBlocks<kImgDxt3, kImgDxt2, kDrawColor>,     kDrawsBlocks<kImgDxt1, kImgDxt2, kDraw>,
    kDrawsBlocks<kImgDxt1, kImgDxt3, kDraw>,          kDrawsBlocks<kImgDxt1, kImgDxt5, kDrawColor>,

    kDrawsPixels<kImgDxt1, kImgArgb8888, kDraw>,      kDrawsPixels<kImgDxt2, kImgArgb8888, kDraw>,
    kDrawsPixels<kImgDxt3, kImgArgb8888, kDraw>,      kDrawsPixels<kImgDxt4, kImgArgb8888, kDraw>,
    kDrawsPixels<kImgDxt5, kImgArgb8888, kDraw>,      kDrawsPixels<kImgDxtA, kImgArgb8888, kDraw>,
    kDrawsPixels<kImgDxtL, kImgArgb8888, kDraw>,      kDrawsPixels<kImgDxt5, kImgArgb4444, kDraw>,
    kDrawsPixels<kImgDxt1, kImgArgb8888, kDrawColor>, kDrawsPixels<kImgDxt2, kImgArgb8888, kDrawColor>,
    kDrawsPixels<kImgDxt3, kImgArgb8888, kDrawColor>, kDrawsPixels<kImgDxt4, kImgArgb8888, kDrawColor>,
    kDrawsPixels<kImgDxt5, kImgArgb8888, kDrawColor>, kDrawsPixels<kImgDxtA, kImgArgb8888, kDrawColor>,
    kDrawsPixels<kImgDxtL, kImgArgb8888, kDrawColor>,
};

}  // namespace

const std::span<const ImgBlitterEntry> kImgDxtBlenders = kBlenders;
