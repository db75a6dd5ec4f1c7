// The font behind the handle, and the pictures of which text models are made.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrId.h"
#include "Engine/Image/TextBand.h"
#include "Engine/Image/TextEffect.h"

// Consecutive characters with one glyph file, which is read when one of them is needed.
struct GrFontRange {
    enum class State { kLoaded, kFailed, kUnread, kBuiltin };
    State state;
    uint32_t first, end;
    std::u16string name;
    uint32_t lastUse = 0;           // in ms
    std::vector<uint8_t> contents;  // the glyph file; empty for built-in glyphs
    ImgBytes pictures;              // `contents`, or the built-in glyphs
    std::vector<FntGlyph> glyphs;   // the glyphs of the characters from `first` on
    std::unique_ptr<FntHistogram> histogram = {};
    uint32_t inkThreshold = 0;  // the threshold with which the glyphs' profiles were made; 0: no profiles yet
};

class CIGrFont : public HandleObject {
public:
    explicit CIGrFont(const GrFontMetrics& fontMetrics, bool findsThresholds = false);
    ~CIGrFont() override;

    void AddRange(GrFontRange range) { m_ranges.push_back(std::move(range)); }
    void LoadGlyphsFor(std::u16string_view text);  // reads the glyph files that the text needs; call this before Find
    void UnloadUnusedRanges();

    struct Letter {
        const FntGlyph* glyph = nullptr;  // null: drawn as a space
        ImgBytes pictures;
    };
    Letter Find(char16_t code) const;

    const GrFontMetrics metrics;
    const uint32_t glyphSpacing;
    const uint32_t spaceWidth;
    const FntThresholds& CoverageThresholds() const { return m_thresholds; }

private:
    void UpdateGlyphProfiles();

    std::vector<GrFontRange> m_ranges;
    FntThresholds m_thresholds;
    bool m_findsThresholds;
};

CIGrFont& GrFontGet(HGrFont font);

// Lays out a line letter by letter, up to the first NUL. A copy of this object continues from the same letter.
class GrTextLine {
public:
    GrTextLine(const CIGrFont& font, std::u16string_view text, uint32_t flags);

    struct Step {
        CIGrFont::Letter letter;
        uint32_t x;
        bool isUnderlined;  // by a mark in the text (kGrTextMarks)
    };
    bool Next(Step& step);                             // false: the text has ended
    uint32_t LaidOutCount() const { return m_count; }  // in characters
    uint32_t Width() const { return m_width; }

private:
    const CIGrFont* m_font;
    std::u16string_view m_text;
    uint32_t m_flags;
    uint32_t m_count = 0;
    uint32_t m_width = 0;
    bool m_lastWasKerned = true;  // also after a space, or at the start
    FntPen m_pen;
};

// A line of text after drawing: pages, which become textures, and quads that show parts of the pages.
struct GrTextPicture {
    std::vector<ImgPicture> pages;
    ImgSize used;  // how much of the first page holds text
    std::vector<FntBandQuad> quads;
};
GrTextPicture GrTextDraw(CIGrFont& font, std::u16string_view text, float height, Vec2 corner, const GrRect& clip,
                         GrArgb color, uint32_t flags);

uint32_t GrLastFrameEndMs();
void GrFontAgeRanges();      // unloads glyph files that no text has used for five minutes
void GrTextReleaseSheets();  // existing texts keep their textures; new texts get others
