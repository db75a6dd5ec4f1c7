// Converts blocks from one DXT format to another, without decoding them to pixels where that is possible.

#include "Engine/Image/Dxt.h"

namespace {

constexpr uint64_t kAllOpaque = ~uint64_t(0);  // an opaque alpha half, of either kind

uint64_t LoadHalf(const uint8_t* from) { return ImgLoad<uint64_t>(from); }

// Calls visit(pixel) for each transparent pixel of a DXT1 block.
template <class Visit>
void EachTransparent(uint64_t half, Visit visit) {
    if (ImgDxtIsFourColor(half)) return;
    for (int i = 0; i < 16; ++i)
        if ((half >> (32 + 2 * i) & 3) == 3) visit(i);
}

void Dxt1ToDxt3(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 8>(area, [](uint8_t* to, const uint8_t* from) {
        uint64_t alpha = kAllOpaque;
        EachTransparent(LoadHalf(from), [&](int pixel) { alpha &= ~(uint64_t(15) << (4 * pixel)); });
        ImgStore(to, alpha);
        ImgStore(to + 8, LoadHalf(from));
    });
}

void Dxt1ToDxt5(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 8>(area, [](uint8_t* to, const uint8_t* from) {
        uint64_t alpha = kAllOpaque;
        if (!ImgDxtIsFourColor(LoadHalf(from))) {
            DxtPixels pixels;
            pixels.fill(0xFF000000);
            EachTransparent(LoadHalf(from), [&](int pixel) { pixels[pixel] = 0; });
            alpha = ImgDxtEncodeAlpha8(pixels);
        }
        ImgStore(to, alpha);
        ImgStore(to + 8, LoadHalf(from));
    });
}

void Dxt3ToDxt1(const ImgBltArea& area) {
    ImgDxtEachBlock<8, 16>(area, [](uint8_t* to, const uint8_t* from) {
        uint64_t alpha = LoadHalf(from);
        uint64_t color = LoadHalf(from + 8);
        if (alpha == kAllOpaque && ImgDxtIsOpaqueAsDxt1(color)) {
            ImgStore(to, color);
        } else if (alpha == 0) {
            uint64_t first = color & 0xFFFF;
            ImgStore(to, first | first << 16 | kDxtColorThrees << 32);  // with equal colours, index 3 is transparent
        } else {
            DxtPixels pixels;
            ImgDxtDecodeBlock(pixels, from, ImgDxtLayout(kImgDxt3));
            ImgDxtEncodeBlock(to, pixels, ImgDxtLayout(kImgDxt1));
        }
    });
}

void Dxt5ToDxt3(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 16>(area, [](uint8_t* to, const uint8_t* from) {
        DxtPixels pixels = {};
        ImgDxtDecodeAlpha8(pixels, LoadHalf(from));
        ImgStore(to, ImgDxtEncodeAlpha4(pixels));
        ImgStore(to + 8, LoadHalf(from + 8));
    });
}

void DxtLToDxt1(const ImgBltArea& area) {
    ImgDxtEachBlock<8, 16>(area, [](uint8_t* to, const uint8_t* from) {
        constexpr uint64_t kBlack = kDxtColorOnes << 32 | 1;  // all pixels have the second colour, which is 0
        uint64_t brightness = LoadHalf(from);
        uint64_t color = LoadHalf(from + 8);
        if (ImgDxtIsOpaqueAlpha8(brightness) && ImgDxtIsOpaqueAsDxt1(color)) {
            ImgStore(to, color);
        } else if (ImgDxtIsClearAlpha8(brightness)) {
            ImgStore(to, kBlack);
        } else {
            DxtPixels pixels;
            ImgDxtDecodeBlock(pixels, from, ImgDxtLayout(kImgDxtL));
            ImgDxtEncodeBlock(to, pixels, {DxtAlpha::kNone, DxtColor::kPlain});
        }
    });
}

// Copies only the transparency. Blocks that change lose their other colours: all visible pixels get the smaller one of
// the two that the block stores.
void ReplaceAlphaOfDxt1(const ImgBltArea& area) {
    ImgDxtEachBlock<8, 8>(area, [](uint8_t* to, const uint8_t* from) {
        uint64_t source = LoadHalf(from);
        uint64_t target = LoadHalf(to);
        if (ImgDxtIsFourColor(source) && ImgDxtIsFourColor(target)) return;
        if (ImgDxtIsFullyClearAsDxt1(source) && ImgDxtIsFullyClearAsDxt1(target)) return;

        uint64_t indices = 0;
        EachTransparent(source, [&](int pixel) { indices |= uint64_t(3) << (2 * pixel); });
        uint64_t first = target & 0xFFFF;
        uint64_t second = target >> 16 & 0xFFFF;
        ImgStore(to, std::min(first, second) | std::max(first, second) << 16 | indices << 32);
    });
}

void CopyAlphaHalf(const ImgBltArea& area) {
    ImgDxtEachBlock<16, 16>(area, [](uint8_t* to, const uint8_t* from) { MemCopy(to, from, 8); });
}

constexpr ImgBlitterEntry kTranscoders[] = {
    {kImgDxt3, kImgDxt1, 0, Dxt1ToDxt3},
    {kImgDxt5, kImgDxt1, 0, Dxt1ToDxt5},
    {kImgDxt1, kImgDxt3, 0, Dxt3ToDxt1},
    {kImgDxt3, kImgDxt5, 0, Dxt5ToDxt3},
    {kImgDxt1, kImgDxtL, 0, DxtLToDxt1},
    {kImgDxt1, kImgDxt1, kImgBltKeepColor, ReplaceAlphaOfDxt1},
    {kImgDxt3, kImgDxt3, kImgBltKeepColor, CopyAlphaHalf},
    {kImgDxt5, kImgDxt5, kImgBltKeepColor, CopyAlphaHalf},
};

}  // namespace

const std::span<const ImgBlitterEntry> kImgDxtTranscoders = kTranscoders;
