// How a line of text gets onto the screen. Its letters are drawn into bands, slices of at most 256 columns. The bands
// are stacked on pages, which become textures. Finally, a quad for each band puts the line together again.
//
// In text, y points down; on the screen, it points up.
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
    // On the screen:
    Vec2 lowerLeft;
    float height;
    FntRect clip;  // only the part inside is drawn
};

// The visible part of the text, and the size of the buffer in which a band is drawn. Bands also include one column
// beyond either end of the visible part, and neighbouring bands share a column.
struct FntBandLayout {
    ImgRect seen;
    ImgSize buffer;
};
FntBandLayout FntBandLayoutInit(const FntTextPlace& place);

struct FntBand {
    ImgSize buffer;  // the band's size; the last band may be narrower
    int32_t left;    // the band's first column in the text; -1: the column before the text
    int32_t right;   // the column after the band's last one
};
uint32_t FntBandLayoutGetCount(const FntBandLayout& layout);  // how many bands the one line of text is cut into
FntBand FntBandLayoutGetBand(const FntBandLayout& layout, uint32_t band);

struct FntPages {
    uint32_t count;
    ImgSize size;      // all pages but the last have this size
    ImgSize lastSize;  // the last page is as small as possible
    ImgSize Size(uint32_t page) const { return page + 1 == count ? lastSize : size; }
};
struct FntSlot {
    uint32_t page;
    uint32_t top;
};
FntPages FntBandLayoutGetPages(const FntBandLayout& layout);
FntSlot FntBandLayoutGetSlot(const FntBandLayout& layout, uint32_t band);

// The quad for a band: its rectangle on the screen, and the part of the page that it shows, from 0 to 1.
struct FntBandQuad {
    uint32_t page;
    FntRect place;
    FntRect texture;  // whole columns; to draw them, move the left and right sides inwards by half a pixel
};
std::vector<FntBandQuad> FntGeoBuild(const FntBandLayout& layout, const FntTextPlace& place);

// Places the letters of a line one after another, each as close to the ones before it as their ink allows.
class FntPen {
public:
    // Returns where the glyph's first column goes; AdvanceAndGetWidth then adds the glyph. With `mayOverlap`, even a
    // glyph without kerning may overlap the ones before it where there is no ink.
    uint32_t Place(const FntGlyphProfile& profile, uint32_t gapBefore, bool mayOverlap);
    uint32_t AdvanceAndGetWidth(const FntGlyphProfile& profile, uint32_t gapAfter);  // the width of the text so far
    uint32_t PlaceSpace(uint32_t width);  // adds a space, and returns where it starts

private:
    uint32_t m_x = 0;                           // the next letter can't begin before this column
    uint32_t m_edges[kFntKerningStripes] = {};  // how far the ink reaches in each stripe
};
