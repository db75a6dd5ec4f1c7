// The pictures of letters. A glyph file holds those of consecutive characters, end to end and without an index; each is
// an image of 8-bit coverage in runs, which stays packed and is drawn from there.
//
// What a glyph file holds was checked whole before its glyphs are used: FntGlyphInit takes them from it one by one.
#pragma once

#include "Engine/Image/Image.h"

// A line of text has four horizontal stripes. In each, letters stand as close as their ink there allows.
constexpr uint32_t kFntStripes = 4;
struct FntGlyphProfile {
    uint32_t start[kFntStripes];  // the first column with ink
    uint32_t width[kFntStripes];  // 0: no ink
    bool isMeasured;              // false: the picture's whole width counts
};

struct FntGlyph {
    uint32_t offset;  // in the file
    uint32_t top;     // the picture's first row in the line
    ImgSize size;
    FntGlyphProfile profile;
};

// Reads the glyph at `offset`, which moves on to the next one. False: the file is broken.
bool FntGlyphInit(FntGlyph& glyph, ImgBytes file, uint32_t& offset);

// Ink is what has at least the threshold's coverage. Not measured: the profile is flat.
void FntGlyphCalcProfile(FntGlyph& glyph, ImgBytes file, uint32_t lineHeight, uint32_t threshold, bool isMeasured);

// Draws columns of the picture, and rows of the line, over what is there: the larger coverage stays. `to` is where the
// first of these columns and rows goes.
void FntGlyphBlit(const FntGlyph& glyph, ImgBytes file, uint8_t* to, size_t pitch, const ImgRect& part);

// How often each coverage occurs, over the pictures of a file. Both questions concern the values from first to last.
struct FntHistogram {
    uint32_t counts[256];
};
void FntHistBuild(FntHistogram& histogram, ImgBytes file);
uint32_t FntHistPeak(const FntHistogram& histogram, uint32_t first, uint32_t last);
uint32_t FntHistPercentile(const FntHistogram& histogram, uint32_t first, uint32_t last, uint32_t percent);

// The letters that need no file.
struct FntBuiltinGlyphs {
    ImgBytes file;
    uint32_t firstCode;
    uint32_t endCode;
    uint32_t maxWidth;
    uint32_t lineHeight;
};
FntBuiltinGlyphs FntBuiltinGet();
