#include "Engine/Controls/CtlEditMultiLine.h"

#include "Engine/Controls/CtlScroll.h"
#include "Engine/Frame/FrLayout.h"

namespace {

constexpr int32_t kBar = 0;
constexpr float kLongText = 1e6f;

}  // namespace

std::u16string CtlEditMultiLine::Layout::Line(uint32_t line) const {
    return shown.substr(lines.Start(line), lines.NextStart(line) - lines.Start(line));
}

FrRect CtlEditMultiLine::Layout::Place(uint32_t line) const {
    const FrRect& rect = rects[line];
    const float scrolled = rects[0].y1 - rects[first].y1;
    return {area.x0, rect.y0 + scrolled, area.x1, rect.y1 + scrolled};
}

void CtlEditMultiLine::OnCreated() {
    const HFrame bar = FrameCreate(m_frame, 0, kBar, CtlEditGetWindows(m_frame).scrollBar);
    if (m_style & kCtlEditHidesScrollBar) FrameShow(bar, false);
    FrameSetLayout(m_frame, kBar, kFrCellInParent | kFrCellRight);
    FrameSetMouseFlags(m_frame, kFrTakesWheel, 0);
    CtlEditBox::OnCreated();
}

CtlEditMultiLine::Layout CtlEditMultiLine::GetLayout() const {
    FrRect area = {std::min(IndicatorRoom(), m_size.x), 0, m_size.x, m_size.y};
    if (const HFrame bar = FrameGetChild(m_frame, kBar); bar && FrameIsVisible(bar)) {
        const float gap = FrameGetFontHeight(m_frame) / 4;
        area.x1 = std::max(area.x0, area.x1 - FrameMeasure(bar, m_size).x - gap);
    }

    std::u16string shown = ShownTextOrHint();
    const auto length = uint32_t(shown.size());
    // The caret can be on an empty last line, too. That line is only measured if it has a letter.
    std::u16string measured = shown;
    if (measured.empty() || measured.back() == u'\n') measured += u'x';
    Array<FrTextLine> found;
    FrameMeasureText(m_frame, {.text = measured, .rect = {area.x0, area.y1 - kLongText, area.x1, area.y1}},
                     {.lines = &found});
    std::vector<uint32_t> starts;
    std::vector<FrRect> rects;
    uint32_t start = 0, page = 0;
    for (const FrTextLine& line : found) {
        starts.push_back(start);
        rects.push_back(line.rect);
        start += line.fullCount;
        if (rects[0].y1 - line.rect.y0 <= m_size.y) ++page;  // the line fits into the box
    }
    CtlEditLines lines(std::move(starts), length, page);
    const uint32_t first = std::min(lines.LineOf(m_firstSeen), lines.LastFirst());
    return {std::move(shown), area, std::move(rects), std::move(lines), first};
}

void CtlEditMultiLine::UpdateBar(const Layout& layout) const {
    const HFrame bar = FrameGetChild(m_frame, kBar);
    if (!bar) return;
    const uint32_t count = layout.lines.Count(), lastFirst = layout.lines.LastFirst();
    if (lastFirst) {  // with a page of 1, the bar can be moved up to lastFirst
        CtlScrollSetRange(bar, {0, int32_t(lastFirst)});
        CtlScrollSetPage(bar, 1);
    } else {  // everything is visible: the page is as long as the range
        CtlScrollSetRange(bar, {0, int32_t(count - 1)});
        CtlScrollSetPage(bar, count);
    }
    CtlScrollSetPosition(bar, int32_t(layout.first));
}

void CtlEditMultiLine::ScrollTo(const Layout& layout, uint32_t first) {
    if (first == layout.first) return;
    m_firstSeen = layout.lines.Start(first);
    CtlRefresh(m_frame);
}

void CtlEditMultiLine::ScrollToCaret() {
    const Layout layout = GetLayout();
    ScrollTo(layout, layout.lines.FirstToShow(layout.first, layout.lines.LineOf(m_text.Caret())));
}

void CtlEditMultiLine::SetText(const char16_t* text) {
    m_firstSeen = 0;
    CtlEditBox::SetText(text);
    Select({0, 0});
}

void CtlEditMultiLine::MoveTo(uint32_t place, float keptX, bool keepsAnchor) {
    m_text.MoveTo(place, keepsAnchor);
    m_keptX = keptX;
    m_keptAt = m_text.Caret();
    ScrollToCaret();
    RefreshAndSendTextToIme();
}

void CtlEditMultiLine::MoveToLine(const Layout& layout, uint32_t line, bool keepsAnchor) {
    const CtlEditLines& lines = layout.lines;
    const uint32_t caret = m_text.Caret(), from = lines.LineOf(caret);
    const float x = caret == m_keptAt ? m_keptX : WidthOf(layout.Line(from), caret - lines.Start(from));
    const uint32_t place = lines.Start(line) + CountFitting(layout.Line(line), x);
    MoveTo(std::min(place, lines.End(line)), x, keepsAnchor);
}

void CtlEditMultiLine::OnKey(const FrameKeyMsg& key) {
    if (key.modifiers & kEvtAlt) return;
    const bool isCtrl = key.modifiers & kEvtCtrl, isShift = key.modifiers & kEvtShift;
    const Layout layout = GetLayout();
    const CtlEditLines& lines = layout.lines;
    const uint32_t line = lines.LineOf(m_text.Caret()), last = lines.Count() - 1;
    switch (key.code) {
        case kKeyEnter:
        case kKeyPadEnter:
            OnChar(u'\n');
            CtlNotify(m_frame, kCtlEditEnter);
            return;
        case kKeyHome:
            if (isCtrl) break;
            return MoveTo(lines.Start(line), 0, isShift);
        case kKeyEnd:
            if (isCtrl) break;
            return MoveTo(lines.End(line), layout.area.Width(), isShift);  // Up and Down then stay at the ends of lines
        case kKeyDown: return MoveToLine(layout, std::min(line + 1, last), isShift);
        case kKeyUp: return MoveToLine(layout, line ? line - 1 : 0, isShift);
        case kKeyPageDown: {
            const uint32_t next = std::min(layout.first + lines.Page(), last);
            ScrollTo(layout, std::min(next, lines.LastFirst()));
            return MoveTo(lines.Start(next), 0, isShift);
        }
        case kKeyPageUp: {
            const uint32_t previous = lines.FirstAfterScroll(layout.first, -int64_t(lines.Page()));
            ScrollTo(layout, previous);
            return MoveTo(lines.Start(previous), 0, isShift);
        }
    }
    m_keptAt = kNowhere;
    CtlEditBox::OnKey(key);
    if (FrameIsValid(m_frame)) ScrollToCaret();
}

void CtlEditMultiLine::OnMouseDown(const FrameMouseMsg& mouse) {
    m_keptAt = kNowhere;
    CtlEditBox::OnMouseDown(mouse);
}

void CtlEditMultiLine::OnWheel(const FrameMouseMsg& mouse) {
    const Layout layout = GetLayout();
    const bool isTurnedDown = mouse.WheelTurn() < 0;
    ScrollTo(layout, layout.lines.FirstAfterScroll(layout.first, isTurnedDown ? 1 : -1));
}

void CtlEditMultiLine::OnNotify(const FrNotify& notify) {
    if (notify.childId != kBar || notify.code < kFrFirstOwnNotify) return;
    const Layout layout = GetLayout();
    const int64_t first = layout.first, page = layout.lines.Page();
    auto scroll = [&](int64_t lines) { ScrollTo(layout, layout.lines.FirstAfterScroll(layout.first, lines)); };
    switch (notify.code) {
        case kCtlScrollStepForward: return scroll(1);
        case kCtlScrollStepBack: return scroll(-1);
        case kCtlScrollPageForward: return scroll(page);
        case kCtlScrollPageBack: return scroll(-page);
        case kCtlScrollMoved: return scroll(int32_t(FrameValue(notify.data)) - first);
    }
}

CtlEditBox::Hit CtlEditMultiLine::HitTest(Vec2 point) const {
    if (IsHintShown()) return {};
    const Layout layout = GetLayout();
    const CtlEditLines& lines = layout.lines;
    for (uint32_t line = layout.first; line < lines.SeenEnd(layout.first); ++line) {
        if (layout.Place(line).y0 >= point.y) continue;
        const Hit hit = HitLine(layout.Line(line), point.x - layout.area.x0);
        const uint32_t start = lines.Start(line), end = lines.End(line);
        return {std::min(start + hit.character, end), std::min(start + hit.caret, end)};
    }
    return {m_text.Caret(), m_text.Caret()};
}

void CtlEditMultiLine::Draw(const FrPaint& paint) {
    m_size = {paint.width, paint.height};
    const Layout layout = GetLayout();
    const CtlEditLines& lines = layout.lines;
    UpdateBar(layout);
    const uint32_t seenEnd = lines.SeenEnd(layout.first), start = lines.Start(layout.first);
    const std::u16string seen = layout.shown.substr(start, lines.NextStart(seenEnd - 1) - start);
    if (paint.Wants(kFrLayerText) && !seen.empty()) CtlEditDrawText(m_frame, {.text = seen, .rect = layout.area});

    auto xOf = [&](uint32_t line, uint32_t place) {
        return std::min(layout.area.x0 + WidthOf(layout.Line(line), place - lines.Start(line)), layout.area.x1);
    };
    auto paintRange = [&](uint32_t kind, uint32_t from, uint32_t to, uint32_t layer) {
        for (uint32_t line = layout.first; line < seenEnd; ++line) {
            const uint32_t lineFrom = std::max(from, lines.Start(line)), lineTo = std::min(to, lines.NextStart(line));
            if (lineFrom >= lineTo) continue;
            const FrRect place = layout.Place(line);
            Paint(paint, kind, {xOf(line, lineFrom), place.y0, xOf(line, lineTo), place.y1}, layer);
        }
    };
    const Highlight highlight = GetHighlight();
    paintRange(kCtlEditSelection, highlight.start, highlight.end,
               highlight.isBlinking ? uint32_t(kFrLayerCaret) : kLayerSelection);
    const uint32_t caret = IsHintShown() ? 0 : m_text.Caret(), line = lines.LineOf(caret);
    const bool isSeen = line >= layout.first && line < seenEnd;
    const FrRect place = layout.Place(line);
    if (highlight.hasCaret && isSeen) PaintCaret(paint, xOf(line, caret), place.y0, place.y1);
    DrawIndicator(paint, paint.outer.y1);
    for (const TextBackground& background : GetMarkAndImeBackgrounds())
        paintRange(background.kind, background.start, background.end, kFrLayerFill);
    SetImeAnchor({xOf(line, caret), isSeen ? place.y0 : 0});
}
