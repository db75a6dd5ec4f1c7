// The layout and the drawing of CtlListBox.

#include <algorithm>

#include "Engine/Controls/CtlListBox.h"
#include "Engine/Controls/CtlScroll.h"

namespace {

constexpr float kSeparatorHeight = 3;  // a cell is drawn as a line if it has no text, or until the text arrives
constexpr float kNoLimit = 1e6f;

}  // namespace

void CtlListBox::Refresh() {
    m_window.reset();
    FrameInvalidateLayout(m_frame);
    CtlRefresh(m_frame);
}

// The area of the cells. Its width doesn't include the gaps after the columns.
FrRect CtlListBox::GetArea(const CtlListMetrics& m) const {
    const float x = m.left + (m_style & kCtlListHasBarLeft ? m_barWidth : 0);
    const float width = m_size.x - m.left - m.right - m_barWidth - float(m_columns.size()) * m.columnGap;
    return {x, m.bottom, x + std::max(width, 0.0f), std::max(m_size.y - m.top, m.bottom)};
}

const CtlRowWindow& CtlListBox::GetWindow() const {
    if (m_window) return *m_window;
    const CtlListMetrics metrics = CtlListGetMetrics(m_frame);
    const FrRect area = GetArea(metrics);
    std::vector<float> heights;
    for (int32_t row = 0; row < int32_t(Count()); ++row) {
        float height = 0;
        for (int32_t column = 0; column < int32_t(m_columns.size()); ++column) {
            const float width = area.Width() * m_columns[uint32_t(column)];
            height = std::max(height, MeasureCell({row, column}, {width, area.Height()}).y);
        }
        heights.push_back(height);
    }
    const bool hasHeader = HeaderRowCount() && Count();  // the header isn't there yet while the list is created
    return m_window.emplace(std::move(heights), hasHeader, metrics.rowGap, area.Height());
}

FrRect CtlListBox::GetRect(const CtlListSpot& spot) const {
    const CtlListMetrics metrics = CtlListGetMetrics(m_frame);
    const FrRect area = GetArea(metrics);
    const CtlRowWindow& window = GetWindow();
    const auto row = uint32_t(spot.row), column = uint32_t(spot.column);
    const float start = window.Start(m_first, row), height = window.Height(row);
    const float y = m_style & kCtlListIsReversed ? area.y0 + start : area.y1 - start - height;
    float x = area.x0;
    for (uint32_t i = 0; i < column; ++i) x += m_columns[i] * area.Width() + metrics.columnGap;
    return {x, y, x + m_columns[column] * area.Width(), y + height};
}

CtlListSpot CtlListBox::HitTest(Vec2 place) const {
    const FrRect area = GetArea(CtlListGetMetrics(m_frame));
    const float length = m_style & kCtlListIsReversed ? place.y - area.y0 : area.y1 - place.y;
    const int32_t row = GetWindow().RowAt(m_first, length);
    if (row == -1) return {};
    for (int32_t column = 0; column < int32_t(m_columns.size()); ++column) {
        const FrRect rect = GetRect({row, column});
        if (place.x >= rect.x0 && place.x < rect.x1) return {row, column};
    }
    return {};
}

// The list's size without a bar decides whether it needs one.
void CtlListBox::Arrange(Vec2 size) {
    m_size = size;
    m_barWidth = 0;
    m_window.reset();
    UpdateBar();  // for CtlScrollCanScroll
    if (const HFrame bar = GetBar()) {
        const bool isShown = m_style & kCtlListKeepsBar || CtlScrollCanScroll(bar);
        FrameShow(bar, isShown);
        const float gap = FrameGetFontHeight(m_frame) / 4;  // between the bar and the cells
        if (isShown) m_barWidth = FrameMeasure(bar, size).x + gap;
        m_window.reset();  // in narrower cells, texts may need more lines
    }
    if (m_followsSelection && m_selected != -1) m_first = GetWindow().FirstToShow(m_first, uint32_t(m_selected));
    m_first = std::min(m_first, GetWindow().LastFirst());
    UpdateBar();
    FrameContentClear(m_frame);
}

Vec2 CtlListBox::Measure(Vec2 offered) const {
    const CtlListMetrics m = CtlListGetMetrics(m_frame);
    // This leaves out the gap after the last column, for which GetArea leaves room.
    const Vec2 margins = {m.left + m.right + float(m_columns.size() - 1) * m.columnGap, m.top + m.bottom};
    const Vec2 room = {offered.x - margins.x, (offered.y ? offered.y : kNoLimit) - margins.y};
    Vec2 wanted{};
    for (int32_t row = 0; row < int32_t(Count()); ++row) {
        Vec2 size{};
        for (int32_t column = 0; column < int32_t(m_columns.size()); ++column) {
            const Vec2 cell = MeasureCell({row, column}, {room.x * m_columns[uint32_t(column)], room.y});
            size = {size.x + cell.x, std::max(size.y, cell.y)};
        }
        if (row > int32_t(HeaderRowCount())) size.y += m.rowGap;  // not before the header and the first row below it
        if (wanted.y + size.y > room.y) break;
        wanted = {std::max(wanted.x, size.x), wanted.y + size.y};
    }
    return {wanted.x + margins.x, wanted.y + margins.y};
}

Vec2 CtlListBox::MeasureCell(const CtlListSpot& spot, Vec2 available) const {
    Vec2 wanted{};
    if (m_style & kCtlListDrawnByParent) {
        CtlListCellMeasure measure = {spot, available, &wanted};
        CtlNotify(m_frame, kCtlListMeasuresCell, UserWord(&measure));
        return wanted;
    }
    const Cell& cell = At(spot);
    const std::u16string& text = cell.text.Shown();
    if (text.empty()) return {0, kSeparatorHeight};
    const float line = FrameGetFontHeight(m_frame);
    Vec2 flow = {float(cell.images.size()) * line, 0};
    wanted = FrameMeasureText(m_frame,
                              {.text = text,
                               .rect = {0, 0, available.x, available.y},
                               .flags = cell.flags & kCtlListCellIsOneLine ? uint32_t(kFrTextOneLine) : 0},
                              {.flow = &flow});
    return {wanted.x, std::max(wanted.y, line)};
}

void CtlListBox::Draw(const FrPaint& paint) const {
    if (m_rows.empty()) return;
    const uint32_t header = HeaderRowCount(), end = GetWindow().SeenEnd(m_first);
    for (uint32_t row = 0; row < end; ++row) {
        if (row >= header && row < m_first + header) continue;  // scrolled out of view
        const CtlListSpot start = {int32_t(row), 0};
        if (start.row == m_selected && paint.Wants(kFrLayerFill)) {
            FrRect rect = GetRect(start);
            rect.x1 = GetRect({start.row, int32_t(m_columns.size()) - 1}).x1;
            FrameSendPaint(m_frame, kCtlListPaintSelection, 0, rect, kFrLayerFill);
        }
        if (!paint.Wants(kFrLayerText)) continue;
        for (int32_t column = 0; column < int32_t(m_columns.size()); ++column) {
            const CtlListSpot spot = {int32_t(row), column};
            DrawCell(spot, GetRect(spot));
        }
    }
}

void CtlListBox::DrawCell(const CtlListSpot& spot, const FrRect& rect) const {
    if (m_style & kCtlListDrawnByParent) {
        CtlListCellDrawing drawing = {spot, rect, kFrLayerText};
        CtlNotify(m_frame, kCtlListDrawsCell, UserWord(&drawing));
        return;
    }
    const Cell& cell = At(spot);
    if (cell.text.Shown().empty()) {
        CtlAddSolid(m_frame, {rect.x0, rect.y0 + 1, rect.x1, rect.y0 + 2}, CtlGrey(0), kFrLayerText);
        return;
    }
    const float imageSide = FrameGetFontHeight(m_frame);
    CtlListText text = {{.text = cell.text.Shown(),
                         .rect = rect,
                         .flags = cell.flags & kCtlListCellIsOneLine ? uint32_t(kFrTextOneLine) : 0},
                        float(cell.images.size()) * imageSide};
    if (cell.textLook) {
        text.text.glyphFlags = cell.textLook->glyphFlags;
        DrawText(text, cell.textLook->color);
    } else if (spot.row == m_selected) {
        CtlListDrawSelectedText(m_frame, text);
    } else if (cell.flags & kCtlListCellDisabled) {
        CtlListDrawDisabledText(m_frame, text);
    } else {
        CtlListDrawText(m_frame, text);
    }
    if (!m_images) return;
    float x = rect.x0;
    for (uint32_t index : cell.images) {
        if (x + imageSide > rect.x1) break;
        FrameContentAddImage(m_frame, {x, rect.y1 - imageSide, x + imageSide, rect.y1}, m_images, index, kFrLayerText);
        x += imageSide;
    }
}

void CtlListBox::DrawText(const CtlListText& text, GrArgb color) const {
    FrText colored = text.text;
    if (color) colored.color = color;
    Vec2 flow = {text.indent, 0};
    FrameContentAddText(m_frame, colored, {.flow = &flow});
}
