// The part of CtlEditBox that measures, draws and finds positions in the text.

#include <algorithm>
#include <cmath>

#include "Engine/Controls/CtlEditBox.h"
#include "Engine/Frame/FrContent.h"

namespace {

constexpr float kScrollStep = 80;
constexpr float kNoLimit = 1e6f;

// Returns the colour of a part of the box, or 0 if the part isn't drawn.
GrArgb ColorOf(uint32_t kind) {
    switch (kind) {
        case kCtlEditCaret: return 0xFFF0F0F0;
        case kCtlEditMark + 1: return 0x80FA3232;
        case kCtlEditRun + uint32_t(ImeStyle::kInput): return 0x80C8C832;
        case kCtlEditRun + uint32_t(ImeStyle::kTargetConverted): return 0xFF64C864;
        case kCtlEditRun + uint32_t(ImeStyle::kConverted): return 0x8064C864;
        case kCtlEditRun + uint32_t(ImeStyle::kTargetNotConverted): return 0xFF32C8C8;
        case kCtlEditRun + uint32_t(ImeStyle::kError): return 0x80FA3232;
        case kCtlEditRun + uint32_t(ImeStyle::kFixed): return 0x4032C8C8;
        case kCtlEditRun + uint32_t(ImeStyle::kOther): return 0x40C8C832;  // the same kind as kCtlEditMark + 9
        case kCtlEditSelection: return 0x60A096DC;
    }
    return 0;
}

}  // namespace

std::u16string CtlEditBox::ShownTextOrHint() const {
    if (IsHintShown()) return m_hint.Shown();
    return m_style & kCtlEditIsPassword ? std::u16string(m_text.Length(), u'*') : m_text.Get();
}

float CtlEditBox::WidthOf(const std::u16string& shown, uint32_t count) const {
    const std::u16string_view part = std::u16string_view(shown).substr(0, count);
    if (part.empty()) return 0;
    return FrameMeasureText(m_frame, {.text = part, .rect = {0, 0, kNoLimit, kNoLimit}, .flags = kFrTextOneLine}).x;
}

uint32_t CtlEditBox::CountFitting(const std::u16string& line, float width) const {
    uint32_t count = 0;
    if (width > 0 && !line.empty())
        FrameMeasureText(m_frame, {.text = line, .rect = {0, 0, width, kNoLimit}, .flags = kFrTextOneLine},
                         {.count = &count});
    return count;
}

CtlEditBox::Hit CtlEditBox::HitLine(const std::u16string& line, float x) const {
    const uint32_t character = CountFitting(line, x);
    if (character >= line.size()) return {character, character};
    const float left = WidthOf(line, character), right = WidthOf(line, character + 1);
    const bool isNearerToRight = x - left > right - x;
    return {character, isNearerToRight ? character + 1 : character};
}

CtlEditBox::Hit CtlEditBox::HitTest(Vec2 point) const {
    if (IsHintShown()) return {};
    if (point.x > m_size.x) return {m_text.Length(), m_text.Length()};
    return HitLine(ShownTextOrHint(), point.x - m_scroll);
}

CtlEditBox::Highlight CtlEditBox::GetHighlight() const {
    const bool hasCaret = !m_isReadOnly && !m_text.HasSelection();
    if (IsHintShown()) {
        const uint32_t highlighted = FrameHasFocus(m_frame) ? uint32_t(m_hint.Shown().size()) : 0;
        return {.end = highlighted, .hasCaret = hasCaret};
    }
    const uint32_t caret = m_text.Caret();
    Highlight highlight = {.start = m_text.SelectionStart(),
                           .end = m_text.SelectionEnd(),
                           .mustShowStart = caret,
                           .mustShowEnd = caret,
                           .isBlinking = false,
                           .hasCaret = hasCaret};
    if (!m_text.IsComposing()) return highlight;
    if (m_isComposingSyllable) {
        highlight.isBlinking = true;
        highlight.hasCaret = false;
        return highlight;
    }
    // Highlights only the part of the composed text that the input method is converting.
    highlight.start = highlight.end = caret;
    bool isFirst = true;
    for (const ImeRun& run : m_runs) {
        if (run.style != ImeStyle::kTargetConverted && run.style != ImeStyle::kTargetNotConverted) continue;
        if (std::exchange(isFirst, false))
            highlight.start = highlight.mustShowStart = std::min(run.start, m_text.Length());
        highlight.end = highlight.mustShowEnd = std::min(run.end, m_text.Length());
    }
    return highlight;
}

std::vector<CtlEditBox::TextBackground> CtlEditBox::GetMarkAndImeBackgrounds() const {
    std::vector<TextBackground> backgrounds;
    const uint32_t length = m_text.Length(), marked = std::min(uint32_t(m_charMarks.size()), length);
    for (uint32_t start = 0, end; start < marked; start = end) {
        for (end = start + 1; end < marked && m_charMarks[end] == m_charMarks[start];) ++end;
        if (m_charMarks[start]) backgrounds.push_back({kCtlEditMark + m_charMarks[start], start, end});
    }
    for (const ImeRun& run : m_runs)
        backgrounds.push_back(
            {kCtlEditRun + uint32_t(run.style), std::min(run.start, length), std::min(run.end, length)});
    return backgrounds;
}

// Keeps a range in view, or at least its start. The text moves in steps of kScrollStep, and not with every letter.
void CtlEditBox::ScrollTo(const Highlight& highlight, const std::u16string& shown, float textWidth) {
    const float margin = IndicatorRoom();
    if (textWidth <= m_size.x - margin) {
        m_scroll = margin;
        return;
    }
    // The start comes last, because it has to be in view even if the range is too long.
    for (bool isStart : {false, true}) {
        const float x = m_scroll + WidthOf(shown, isStart ? highlight.mustShowStart : highlight.mustShowEnd);
        if (x > m_size.x) {
            m_scroll -= std::ceil((x - m_size.x) / kScrollStep) * kScrollStep;
        } else if (x < margin) {
            // The end may stay just out of view: the start is still further left, and brings the end along.
            const float steps = (margin - x) / kScrollStep;
            m_scroll += kScrollStep * (isStart ? std::ceil(steps) : std::floor(steps));
        }
    }
    m_scroll = std::min(std::max(m_scroll, m_size.x - textWidth), margin);
}

void CtlEditBox::Paint(const FrPaint& paint, uint32_t kind, const FrRect& rect, uint32_t layer, UserWord value) const {
    if (paint.Wants(layer) && rect.Width() > 0 && rect.Height() > 0) FrameSendPaint(m_frame, kind, value, rect, layer);
}

void CtlEditBox::Draw(const FrPaint& paint) {
    m_size = {paint.width, paint.height};
    const std::u16string shown = ShownTextOrHint();
    const Highlight highlight = GetHighlight();
    const float width = WidthOf(shown, uint32_t(shown.size()));
    ScrollTo(highlight, shown, width);
    if (paint.Wants(kFrLayerText) && !shown.empty())
        CtlEditDrawText(m_frame,
                        {.text = shown,
                         .rect = {m_scroll, 0, m_scroll + width + kScrollStep, paint.height},  // any spare room will do
                         .flags = kFrTextMiddle | kFrTextOneLine});

    auto across = [&](uint32_t start, uint32_t end) {
        return FrRect{std::max(0.0f, m_scroll + WidthOf(shown, start)), 0,
                      std::min(paint.width, m_scroll + WidthOf(shown, end)), paint.height};
    };
    if (highlight.start != highlight.end)
        Paint(paint, kCtlEditSelection, across(highlight.start, highlight.end),
              highlight.isBlinking ? uint32_t(kFrLayerCaret) : kLayerSelection);
    const float caret = m_scroll + WidthOf(shown, IsHintShown() ? 0 : m_text.Caret());
    if (highlight.hasCaret) PaintCaret(paint, caret, 0, paint.height);
    DrawIndicator(paint, (paint.height + IndicatorPictureSize()) / 2);
    for (const TextBackground& background : GetMarkAndImeBackgrounds())
        Paint(paint, background.kind, across(background.start, background.end), kFrLayerFill);
    SetImeAnchor({caret, 0});
}

void CtlEditBox::PaintCaret(const FrPaint& paint, float x, float bottom, float top) const {
    const float pixel = FrameGetPixelSize();
    if (x - pixel < 0)
        x += pixel;
    else if (x + pixel > paint.width)
        x -= pixel;
    Paint(paint, kCtlEditCaret, {x - pixel, bottom, x + pixel, top}, kFrLayerCaret);
}

// The picture is about as high as a line. The rest of the width is a gap.
float CtlEditBox::IndicatorRoom() const { return m_ime.language ? 1.2f * FrameGetFontHeight(m_frame) : 0; }
float CtlEditBox::IndicatorPictureSize() const {
    return std::max(FrameGetFontHeight(m_frame), 16 * FrameGetPixelSize());
}
void CtlEditBox::DrawIndicator(const FrPaint& paint, float top) const {
    if (!m_ime.language) return;
    const float size = IndicatorPictureSize();
    Paint(paint, kCtlEditIndicator, {1, top - size, 1 + size, top}, kFrLayerTop, UserWord(&m_ime));
}

void CtlEditBox::DrawElement(const FrDrawElement& part) const {
    if (part.kind == kCtlEditBackground) {
        const FrRect& r = part.rect;
        const bool isActive = FrameHasFocus(m_frame) && !m_isReadOnly;
        return CtlDrawSolid(m_frame, {0, 0, {r.x0 + 1, r.y0 + 1, r.x1 - 1, r.y1 - 1}, part.layer, part.model},
                            CtlGrey(isActive ? 0x55 : 0x46));
    }
    EdCheck(part.kind != kCtlEditMark);  // a mark of 0 isn't drawn
    if (const GrArgb color = ColorOf(part.kind)) CtlDrawSolid(m_frame, part, color);
}

Vec2 CtlEditBox::Measure(Vec2 available) const {
    const std::u16string shown = ShownTextOrHint();
    const float line = FrameGetFontHeight(m_frame);
    if (shown.empty()) return {line, line};
    return FrameMeasureText(m_frame, {.text = shown, .rect = {0, 0, available.x, available.y}});
}
