// How a line of text gets onto the screen. It is drawn letter by letter into bands, slices of at most 256 columns; the
// bands are stacked on pages, which become textures; and a quad for each band puts the line together again.
//
// Text has its rows from the top down, the screen its heights from the bottom up.
#pragma once

#include <vector>

#include "Base/rtl/RtlMath.h"
#include "Engine/Image/Glyph.h"

constexpr uint32_t kFntPageSide = 256;

struct FntRect {
    float left, top, right, bottom;
};
struct FntTextPlace {
    ImgSize text;  // in pixels of the glyphs
    Vec2 corner;   // on the screen: lower left
    float height;
    FntRect clip;
};

// The part of the text that is seen, with a column more on either side, and how large a band's buffer must be for it.
// Neighbouring bands share a column.
struct FntBandLayout {
    ImgRect seen;
    ImgSize buffer;
};
FntBandLayout FntBandLayoutInit(const FntTextPlace& place);

struct FntBand {
    ImgSize buffer;  // the last one of several may be narrower
    int32_t left;    // columns of the text; the first can lie before it
    int32_t right;
};
uint32_t FntBandLayoutGetCount(const FntBandLayout& layout);
FntBand FntBandLayoutGetBand(const FntBandLayout& layout, uint32_t band);

struct FntPages {
    uint32_t count;
    ImgSize size;      // of all but the last, which is as small as it can be
    ImgSize lastSize;  // of the last
    ImgSize Size(uint32_t page) const { return page + 1 == count ? lastSize : size; }
};
struct FntSlot {
    uint32_t page;
    uint32_t top;
};
FntPages FntBandLayoutGetPages(const FntBandLayout& layout);
FntSlot FntBandLayoutGetSlot(const FntBandLayout& layout, uint32_t band);

// One quad for each band: where it stands on the screen, and which part of its page it shows, from 0 to 1.
struct FntQuad {
    uint32_t page;
    FntRect place;
    FntRect texture;
};
std::vector<FntQuad> FntGeoBuild(const FntBandLayout& layout, const FntTextPlace& place);

// Sets letter after letter, each as close to those before it as their ink allows.
class FntPen {
public:
    // Where the picture's first column goes. `isClose`: also a letter without a measured profile may move under the
    // ink before it.
    uint32_t Place(const FntGlyphProfile& profile, uint32_t gap, bool isClose);
    uint32_t Advance(const FntGlyphProfile& profile, uint32_t gap);  // how far the text reaches now
    uint32_t Skip(uint32_t width);                                   // a space; returns where it starts

private:
    uint32_t m_x = 0;
    uint32_t m_edges[kFntStripes] = {};  // how far the ink reaches in each stripe
};
