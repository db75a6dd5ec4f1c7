// Glyphs, the pictures of letters. A glyph file has the glyphs of consecutive characters, one after another and without
// an index. Each glyph is a run-length-encoded image of 8-bit coverage, and is drawn without being unpacked first.
//
// FntGlyphInit checks a glyph. Call it for all glyphs of a file, one after another, before you use any of them: the
// other functions rely on these checks.
#pragma once

#include "Engine/Image/Image.h"

// Kerning: a line of text is divided into four horizontal stripes. Letters move together until their ink would meet in
// one of the stripes.
constexpr uint32_t kFntKerningStripes = 4;
struct FntGlyphProfile {
    uint32_t start[kFntKerningStripes];  // the first column with ink
    uint32_t width[kFntKerningStripes];  // 0: no ink
    bool isKerned;                       // false: the picture's whole width counts as ink
};

struct FntGlyph {
    uint32_t offset;  // in the file
    uint32_t top;     // the picture's first row in the line
    ImgSize size;
    FntGlyphProfile profile;
};

// Reads the glyph at `offset`, and sets `offset` to the next one. Returns false if the file is broken.
bool FntGlyphInit(FntGlyph& glyph, ImgBytes file, uint32_t& offset);

// Computes the glyph's profile. Pixels with a coverage of at least `threshold` count as ink. Without `isKerned`, the
// glyph counts as ink in its whole width.
void FntGlyphCalcProfile(FntGlyph& glyph, ImgBytes file, uint32_t lineHeight, uint32_t threshold, bool isKerned);

// Draws `part` of a glyph: columns of its picture, and rows of the text line. Where `to` has ink already, the larger
// coverage stays. `to` is the upper left pixel of the part.
void FntGlyphBlit(const FntGlyph& glyph, ImgBytes file, uint8_t* to, size_t pitch, const ImgRect& part);

// How often each coverage occurs in the glyphs of a file. FntHistPeak and FntHistPercentile only look at coverages from
// `first` to `last`.
struct FntHistogram {
    uint32_t counts[256];
};
void FntHistBuild(FntHistogram& histogram, ImgBytes file);
uint32_t FntHistPeak(const FntHistogram& histogram, uint32_t first, uint32_t last);
uint32_t FntHistPercentile(const FntHistogram& histogram, uint32_t first, uint32_t last, uint32_t percent);

// The built-in letters, which need no font file.
struct FntBuiltinGlyphs {
    ImgBytes file;
    uint32_t firstCode;
    uint32_t endCode;
    uint32_t maxWidth;
    uint32_t lineHeight;
};
FntBuiltinGlyphs FntBuiltinGet();
