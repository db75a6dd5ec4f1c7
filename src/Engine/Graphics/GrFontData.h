// The font behind the handle, and text as pictures: what a text model is made of.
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
    uint32_t lastUse = 0;  // in ms
    std::vector<uint8_t> contents;
    ImgBytes pictures;
    std::vector<FntGlyph> glyphs;  // by their place in the range
    std::unique_ptr<FntHistogram> histogram = {};
    uint32_t profileThreshold = 0;  // that its profiles were made with; 0: none yet
};

class CIGrFont : public HandleObject {
public:
    CIGrFont(const GrFontMetrics& fontMetrics, bool isAnalysed);
    ~CIGrFont() override;

    void AddRange(GrFontRange range) { m_ranges.push_back(std::move(range)); }
    void Prepare(std::u16string_view text);  // reads what its letters need; then they can be found
    void AgeRanges();

    struct Letter {
        const FntGlyph* glyph = nullptr;  // none: it looks like a space
        ImgBytes pictures;
    };
    Letter Find(char16_t code) const;

    const GrFontMetrics metrics;
    const uint32_t glyphSpacing;
    const uint32_t spaceWidth;
    const FntThresholds& Thresholds() const { return m_thresholds; }

private:
    void Analyse();

    std::vector<GrFontRange> m_ranges;
    FntThresholds m_thresholds;
    bool m_isAnalysed;
};

CIGrFont& GrFontGet(HGrFont font);

// Sets a line letter by letter. A copy goes on from where it was made.
class GrTextLine {
public:
    GrTextLine(const CIGrFont& font, std::u16string_view text, uint32_t flags);

    struct Step {
        CIGrFont::Letter letter;
        uint32_t x;
        bool isMarked;
    };
    bool Next(Step& step);                      // false: the text ends
    uint32_t Count() const { return m_count; }  // of characters so far
    uint32_t Width() const { return m_width; }

private:
    const CIGrFont* m_font;
    std::u16string_view m_text;
    uint32_t m_flags;
    uint32_t m_count = 0;
    uint32_t m_width = 0;
    bool m_isAfterMeasured = true;
    FntPen m_pen;
};

// A line of text as it is drawn: pages, each in a texture, and quads that show parts of them.
struct GrTextPicture {
    std::vector<ImgPicture> pages;
    ImgSize used;  // of a page that has only one band
    std::vector<FntQuad> quads;
};
GrTextPicture GrTextDraw(CIGrFont& font, std::u16string_view text, float height, Vec2 corner, const GrRect& clip,
                         GrArgb color, uint32_t flags);

uint32_t GrTextFrameTime();  // the end of the last frame, in ms
void GrFontAgeRanges();      // then forgets letters that no text has used for five minutes
void GrTextFreePages();
