#include "Engine/Graphics/GrFont.h"

#include <cmath>

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrFontData.h"

namespace {

constexpr uint32_t kKey = HandleKey("grfo");
constexpr int32_t kUnusedMs = 300'000;

std::vector<CIGrFont*> s_fonts;

// Whether the outline of a letter decides how close it is set to its neighbours. This is done for Latin letters,
// including accented ones.
bool IsKerned(uint32_t code) {
    return (code >= 'A' && code <= 'Z') || (code >= 'a' && code <= 'z') || (code >= 0xC0 && code <= 0x17F);
}

bool ReadGlyphs(GrFontRange& range) {
    for (uint32_t offset = 0; offset < range.pictures.size();) {
        if (range.glyphs.size() == range.end - range.first) return false;
        FntGlyph& glyph = range.glyphs.emplace_back();
        if (!FntGlyphInit(glyph, range.pictures, offset)) return false;  // moves `offset` to the next glyph
    }
    range.histogram = std::make_unique<FntHistogram>();
    FntHistBuild(*range.histogram, range.pictures);
    return true;
}

void Unload(GrFontRange& range, GrFontRange::State state) {
    range.contents = std::vector<uint8_t>();  // frees the memory, which assigning {} would keep
    range.pictures = {};
    range.glyphs = std::vector<FntGlyph>();
    range.histogram = {};
    range.inkThreshold = 0;
    range.state = state;
}

void Load(GrFontRange& range) {
    range.contents = FileLoad(range.name.c_str());
    range.pictures = range.contents;
    range.state = GrFontRange::State::kLoaded;
    if (!range.contents.empty() && ReadGlyphs(range)) return;
    LogPrintf(kLogProblem, "Failed to load font range 0x%x - 0x%x", range.first, range.end);
    Unload(range, GrFontRange::State::kFailed);
}

auto FindRange(auto& ranges, char16_t code) {
    return std::ranges::find_if(ranges,
                                [=](const GrFontRange& range) { return code >= range.first && code < range.end; });
}

HGrFont Wrap(CIGrFont* font) {
    EdCheck(PropIsInteractive());
    return HandleCreate<HGrFont>(font, "HGrFont", kKey);
}

GrTextExtent MeasureText(CIGrFont& font, std::u16string_view text, float limit, uint32_t flags) {
    font.LoadGlyphsFor(text);
    GrTextLine line(font, text, flags);
    GrTextLine::Step step;
    uint32_t count = 0, width = 0;
    while (line.Next(step)) {
        const bool fits = float(line.Width()) <= limit;
        if (!fits) return {count, float(width)};
        count = line.LaidOutCount();
        width = line.Width();
    }
    return {line.LaidOutCount(), float(width)};  // at the end, Next also counts an underline mark that has no letter
}

}  // namespace

CIGrFont& GrFontGet(HGrFont font) {
    auto* object = HandleGet<CIGrFont>(font, kKey);
    EdCheck(object);
    return *object;
}

CIGrFont::CIGrFont(const GrFontMetrics& fontMetrics, bool findsThresholds)
    : metrics(fontMetrics),
      glyphSpacing((metrics.lineHeight + 23) / 24),  // a 24th, rounded up
      spaceWidth((metrics.lineHeight + 3) / 4),      // a quarter, rounded up
      m_findsThresholds(findsThresholds) {
    EdCheck(metrics.lineHeight > 0 && metrics.lineHeight < kFntPageSide);
    s_fonts.push_back(this);
}
CIGrFont::~CIGrFont() {
    std::erase(s_fonts, this);
    FntColorPurge(true);  // there are tables of colours for this font's thresholds
    if (s_fonts.empty()) GrTextReleaseSheets();
}

void CIGrFont::LoadGlyphsFor(std::u16string_view text) {
    bool hasNewGlyphs = false;
    for (char16_t code : text) {
        auto range = FindRange(m_ranges, code);
        if (range == m_ranges.end()) continue;
        range->lastUse = GrLastFrameEndMs();
        if (range->state == GrFontRange::State::kUnread) Load(*range);
        if (!range->glyphs.empty() && range->inkThreshold == 0) hasNewGlyphs = true;
    }
    if (hasNewGlyphs) UpdateGlyphProfiles();
}

CIGrFont::Letter CIGrFont::Find(char16_t code) const {
    auto range = FindRange(m_ranges, code);
    if (code == u' ' || range == m_ranges.end() || code - range->first >= range->glyphs.size()) return {};
    return {&range->glyphs[code - range->first], range->pictures};
}

// Finds the coverages at which the glyphs' soft edges end and their full strokes begin, and computes the profiles of
// new glyphs.
void CIGrFont::UpdateGlyphProfiles() {
    if (m_findsThresholds) {
        uint32_t colorStart = 255, alphaEnd = 0, colorEnd = 0;
        for (const GrFontRange& range : m_ranges) {
            if (range.glyphs.empty()) continue;
            const FntHistogram& h = *range.histogram;
            // The most frequent coverage above the median is that of plain strokes. Soft edges lie below it, highlights
            // above it. The few coverages at the far end of each are left out.
            // `colorStart` is the lowest peak so far, so the order of the ranges has an effect.
            const uint32_t median = FntHistPercentile(h, 1, 254, 50);
            colorStart = std::min(colorStart, FntHistPeak(h, median, 254));
            alphaEnd = std::max(alphaEnd, FntHistPercentile(h, 1, std::max(colorStart - 1, 1u), 90));
            colorEnd = std::max(colorEnd, FntHistPercentile(h, std::min(colorStart + 1, 255u), 255, 95));
        }
        m_thresholds = {.alphaStart = 0,
                        .alphaEnd = uint8_t(alphaEnd),
                        .colorStart = uint8_t(colorStart),
                        .colorEnd = uint8_t(std::max(colorStart, colorEnd))};
    }
    const uint32_t threshold = std::max(m_thresholds.alphaEnd / 2, 1);  // 0 would mean that there are no profiles
    for (GrFontRange& range : m_ranges) {
        if (range.inkThreshold == threshold) continue;
        for (uint32_t i = 0; i < range.glyphs.size(); ++i)
            FntGlyphCalcProfile(range.glyphs[i], range.pictures, metrics.lineHeight, threshold,
                                IsKerned(range.first + i));
        range.inkThreshold = range.glyphs.empty() ? 0 : threshold;
    }
}

void CIGrFont::UnloadUnusedRanges() {
    for (GrFontRange& range : m_ranges)
        if (range.state == GrFontRange::State::kLoaded && int32_t(GrLastFrameEndMs() - range.lastUse) > kUnusedMs)
            Unload(range, GrFontRange::State::kUnread);
}

GrTextLine::GrTextLine(const CIGrFont& font, std::u16string_view text, uint32_t flags)
    : m_font(&font), m_text(text.substr(0, text.find(u'\0'))), m_flags(flags) {}

bool GrTextLine::Next(Step& step) {
    const bool hasMark = m_flags & kGrTextMarks && m_count < m_text.size() && m_text[m_count] == u'_';
    if (hasMark) ++m_count;
    if (m_count == m_text.size()) return false;
    const char16_t code = m_text[m_count++];
    step.isUnderlined = hasMark && code != u'_';  // two underscores show a plain one
    step.letter = m_font->Find(code);

    uint32_t boldness = m_flags & kGrTextBold ? 1 : 0;
    if (const FntGlyph* glyph = step.letter.glyph) {
        const bool isKerned = glyph->profile.isKerned;
        uint32_t gap = isKerned ? m_font->glyphSpacing + boldness : boldness;
        // A letter that isn't kerned leaves no gap behind it. So a kerned one that follows also needs a gap before it.
        const uint32_t gapBefore = isKerned && !m_lastWasKerned ? gap : 0;
        step.x = m_pen.Place(glyph->profile, gapBefore, m_lastWasKerned);
        m_width = m_pen.AdvanceAndGetWidth(glyph->profile, gap);
        m_lastWasKerned = isKerned;
    } else {
        step.x = m_pen.PlaceSpace(m_font->spaceWidth);
        m_width = step.x + m_font->spaceWidth;
        m_lastWasKerned = true;
    }
    return true;
}

HGrFont GrFontCreate(bool findsThresholds, const GrFontMetrics& metrics) {
    return Wrap(new CIGrFont(metrics, findsThresholds));
}

HGrFont GrFontCreateBuiltin() {
    FntBuiltinGlyphs builtin = FntBuiltinGet();
    auto* font = new CIGrFont({builtin.maxWidth, builtin.lineHeight});
    GrFontRange range = {GrFontRange::State::kBuiltin, builtin.firstCode, builtin.endCode, {}};
    range.pictures = builtin.file;
    EdCheck(ReadGlyphs(range));
    font->AddRange(std::move(range));
    return Wrap(font);
}

void GrFontAddRange(HGrFont font, uint32_t first, uint32_t end, const char16_t* glyphFile) {
    GrFontGet(font).AddRange({GrFontRange::State::kUnread, first, end, glyphFile, GrLastFrameEndMs()});
}

GrFontMetrics GrFontGetMetrics(HGrFont font) { return GrFontGet(font).metrics; }

GrTextExtent GrFontMeasureText(HGrFont handle, std::u16string_view text, float maxWidth, float height, uint32_t flags) {
    EdCheck(height > 0);
    CIGrFont& font = GrFontGet(handle);
    const float lineHeight = float(font.metrics.lineHeight);
    // `maxWidth` in pixels of the glyphs, rounded.
    const float limit = std::floor((lineHeight * maxWidth + height / 2) / height);

    // Callers measure a long text again for each of its lines. So this measures only about as much as fits into one
    // line, not all the rest.
    size_t length = text.size();
    const bool isLong = limit < float(length);  // otherwise, `limit` may be too large for size_t
    if (isLong) {
        const size_t guess = size_t(std::max(limit, 0.0f) / 4) + 16;  // letters are usually wider than 4 pixels
        length = std::min(length, guess);
    }
    for (;; length = std::min(2 * length, text.size())) {
        GrTextExtent extent = MeasureText(font, text.substr(0, length), limit, flags);
        // A step takes up to two characters, a mark and its letter. So the text may have been cut where more would fit.
        const bool isCutTooShort = length < text.size() && extent.count + 2 >= length;
        if (isCutTooShort) continue;
        extent.width = height * extent.width / lineHeight;
        return extent;
    }
}

void GrFontAgeRanges() {
    for (CIGrFont* font : s_fonts) font->UnloadUnusedRanges();
}
