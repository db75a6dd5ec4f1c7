// The converters behind ImgBltConvert: a function for each pair of formats and each combination of ImgBltFlags. The
// tables below list them.
#pragma once

#include <cstring>
#include <memory>
#include <span>
#include <vector>

#include "Engine/Image/Image.h"

// Marks functions that are compiled in several versions, for different generations of processors. The program chooses a
// version when it starts. All versions give the same results. What these functions call is inlined. With the thread
// sanitizer, there is only one version, because the sanitizer isn't ready when the choice is made.
#if defined(__OPTIMIZE__) && !defined(__clang__) && !defined(__SANITIZE_THREAD__)
#define IMG_FAST __attribute__((flatten, target_clones("arch=x86-64-v4", "avx2", "default")))
#else
#define IMG_FAST
#endif

template <class T>
T ImgLoad(const uint8_t* from) {
    T value;
    std::memcpy(&value, from, sizeof value);
    return value;
}
template <class T>
void ImgStore(uint8_t* to, T value) {
    std::memcpy(to, &value, sizeof value);
}

// The nearest palette entry for each RGB 565 colour, and at the end the entry for transparent pixels.
struct ImgPalMap {
    static constexpr uint32_t kColors = 0x10000, kTransparent = kColors;
    uint8_t entries[kColors + 1];
};
std::unique_ptr<ImgPalMap> ImgPalMapCreate(const uint32_t* palette);

// An area of one level. A pitch is the number of bytes from one row of pixels, or of blocks, to the next. Only
// converters from or to P 8 use the palettes.
struct ImgBltArea {
    uint8_t* to;
    size_t toPitch;
    const uint8_t* from;
    size_t fromPitch;
    ImgSize size;  // in pixels, even if the formats have blocks
    const uint32_t* toPalette = nullptr;
    const ImgPalMap* toMap = nullptr;
    const uint32_t* fromPalette = nullptr;
};
using ImgBlitter = void(const ImgBltArea& area);

struct ImgBlitterEntry {
    ImgFormat to;
    ImgFormat from;
    uint32_t flags;
    ImgBlitter* blit;
};
extern const std::span<const ImgBlitterEntry> kImgCopyBlitters, kImgPixelBlitters, kImgDxtDecoders, kImgDxtEncoders,
    kImgDxtTranscoders, kImgDxtBlenders;

uint32_t ImgCalcPitch(ImgFormat format, uint32_t width);

// The pitch of each level: the image's own, or that of rows without gaps.
struct ImgPitches {
    uint32_t of[kImgMaxLevels];
    explicit ImgPitches(const ImgView& image);
};

// A conversion with one converter, or with two and ARGB 8888 in between.
class ImgConversion {
public:
    ImgConversion(const ImgView& to, const ImgView& from, uint32_t flags);
    void Convert(uint8_t* to, size_t toPitch, const uint8_t* from, size_t fromPitch, ImgSize size);
    ImgBltPath Path() const { return m_first ? kImgBltDetour : kImgBltDirect; }

private:
    ImgBlitter* m_first = nullptr;  // converts to ARGB 8888; null: `m_last` converts directly
    ImgBlitter* m_last = nullptr;
    uint32_t m_toBlockHeight;  // rows of pixels that one pitch covers: 4 in formats with blocks
    uint32_t m_fromBlockHeight;
    const uint32_t* m_toPalette = nullptr;
    const uint32_t* m_fromPalette = nullptr;
    std::unique_ptr<ImgPalMap> m_toMap;
    std::vector<uint32_t> m_strip;  // a few rows of ARGB 8888 between the two converters
};
