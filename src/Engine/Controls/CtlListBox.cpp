#include "Engine/Controls/CtlListBox.h"

#include <algorithm>

#include "Engine/Controls/CtlScroll.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrLayout.h"

void CtlListBox::SetUp(const CtlListColumns* columns) {
    EdCheck(!(m_style & kCtlListHasHeader) || (columns && !(m_style & kCtlListIsReversed)));
    const uint32_t count = columns ? columns->count : 1;
    EdCheck(count);
    float rest = 1;
    for (uint32_t i = 0; i + 1 < count; ++i) {
        const float width = columns->widths[i];
        EdCheck(width >= 0 && width <= rest + 1e-6f);
        m_columns.push_back(width);
        rest -= width;
    }
    m_columns.push_back(std::max(rest, 0.0f));

    FrameCreate(m_frame, 0, kBar, CtlScrollProc);
    FrameSetLayout(m_frame, kBar, kFrCellInParent | (m_style & kCtlListHasBarLeft ? kFrCellLeft : kFrCellRight));
    FrameSetMouseFlags(m_frame, kFrTakesRight | kFrTakesWheel, 0);
    FrameSubscribe(m_frame, kFrLanguageChanged);
    if (!(m_style & kCtlListHasHeader)) return;
    std::vector<CtlListCellInfo> headers(columns->headers.begin(), columns->headers.end());
    for (CtlListCellInfo& header : headers) header.flags = header.flags.value_or(0) | kCtlListCellDisabled;
    Add({headers});
}

void CtlListBox::OnCreated() const {
    if (FrameProc skin = CtlListGetMetrics(m_frame).barSkin) FrameHandlerPush(GetBar(), skin, 0);
}

void CtlListBox::OnDetached() {
    for (uint32_t row = Count(); row-- > HeaderRowCount();) CtlNotify(m_frame, kCtlListRowDeleted, row);
}

// Rows.

void CtlListBox::Apply(Cell& cell, const CtlListCellInfo& info) {
    if (info.flags) cell.flags = *info.flags;
    if (info.data) cell.data = *info.data;
    if (info.images) cell.images.assign(info.images->begin(), info.images->end());
    if (info.textLook) cell.textLook = info.textLook;
    if (info.userBytes) cell.userBytes.assign(info.userBytes->begin(), info.userBytes->end());
    if (!info.text) return;
    if (!cell.item) cell.item = ++m_lastItem;
    cell.text.Set(m_frame, info.text, cell.item);
}

void CtlListBox::Add(const CtlListNewRow& row) {
    EdCheck(row.cells.size() == m_columns.size());
    const uint32_t place = row.row >= 0 ? std::min(uint32_t(row.row), Count()) : Count();
    EdCheck(m_rows.empty() || place >= HeaderRowCount());  // only the header itself can go first
    Row& added = *m_rows.insert(m_rows.begin() + place, Row(row.cells.size()));
    m_hovered = {};
    if (m_selected >= int32_t(place)) ++m_selected;
    Refresh();
    // A text may arrive immediately, and OnText then looks for its cell. So the row is inserted first.
    for (size_t i = 0; i < row.cells.size(); ++i) Apply(added[i], row.cells[i]);
}

void CtlListBox::Clear() {
    const HFrame frame = m_frame;
    m_selected = -1;
    m_hovered = {};
    while (Count() > HeaderRowCount()) {
        CtlNotify(frame, kCtlListRowDeleted, Count() - 1);
        if (!FrameIsValid(frame)) return;
        if (Count() > HeaderRowCount()) m_rows.pop_back();  // unless the parent has deleted the last row itself
    }
    m_first = 0;
    Refresh();
}

void CtlListBox::Delete(int32_t row) {
    if (row == -1) row = m_selected;
    if (!IsRow(row)) return;
    EdCheck(row >= int32_t(HeaderRowCount()));
    m_hovered = {};
    CtlNotify(m_frame, kCtlListRowDeleted, UserWord(row));
    // The parent may have destroyed the list, or deleted rows itself.
    if (!FrameIsValid(m_frame) || !IsRow(row)) return;
    m_rows.erase(m_rows.begin() + row);
    Refresh();
    ScrollTo(m_first);  // keeps m_first within the shorter list
    if (m_selected > row)
        --m_selected;
    else if (m_selected == row)
        SelectNextAndNotify(row);
}

// Selects the row that has moved to the place of a deleted one. If it is disabled, looks upward first, then downward.
void CtlListBox::SelectNextAndNotify(int32_t deletedRow) {
    m_selected = -1;  // so that Select sees a change, even if the row's number stays the same
    int32_t next = IsRow(deletedRow) && IsSelectable(deletedRow) ? deletedRow : FindSelectable(deletedRow, -1);
    if (next == -1) next = FindSelectable(deletedRow, 1);
    SelectAndNotify(next);
}

void CtlListBox::Move(const CtlListRowMove& move) {
    const auto [from, to] = move;
    EdCheck(IsRow(from) && IsRow(to) && std::min(from, to) >= int32_t(HeaderRowCount()));
    Row moved = std::move(m_rows[uint32_t(from)]);
    m_rows.erase(m_rows.begin() + from);
    m_rows.insert(m_rows.begin() + to, std::move(moved));
    if (m_selected == from)
        m_selected = to;
    else if (m_selected > from && m_selected <= to)
        --m_selected;
    else if (m_selected < from && m_selected >= to)
        ++m_selected;
    m_hovered = {};
    Refresh();
}

void CtlListBox::Set(const CtlListCellChange& change) {
    EdCheck(IsRow(change.spot.row) && uint32_t(change.spot.column) < m_columns.size());
    Refresh();  // first, because the text may arrive while it is applied
    Apply(m_rows[uint32_t(change.spot.row)][uint32_t(change.spot.column)], change.info);
}

void CtlListBox::SetImages(HFrameImageList images) {
    if (m_images) HandleClose(m_images);
    m_images = images ? HandleDuplicate(images) : nullptr;
    FrameContentClear(m_frame);
}

int32_t CtlListBox::Find(const CtlListQuery& query) const {
    const CtlListCellInfo& info = query.info;
    auto beginsWith = [](const auto& all, auto start) {
        return start.size() <= all.size() && std::equal(start.begin(), start.end(), all.begin());
    };
    for (uint32_t row = HeaderRowCount(); row < Count(); ++row) {
        const Cell& cell = At({int32_t(row), query.column});
        // A text counts only once it is decoded.
        if (info.text && !(cell.text.IsReady() && cell.text.Source() == info.text)) continue;
        if (info.flags && *info.flags != cell.flags) continue;
        if (info.data && *info.data != cell.data) continue;
        if (info.images && !beginsWith(cell.images, *info.images)) continue;
        if (info.userBytes && !beginsWith(cell.userBytes, *info.userBytes)) continue;
        if (info.textLook && info.textLook != cell.textLook) continue;
        return int32_t(row);
    }
    return -1;
}

CtlListCell CtlListBox::Get(const CtlListSpot& spot) const {
    const int32_t row = spot.row == -1 ? m_selected : spot.row;
    if (!IsRow(row)) return {};
    const Cell& cell = At({row, spot.column});
    return {row, cell.text.Shown(), cell.flags, cell.data, cell.images, cell.textLook, cell.userBytes};
}

void CtlListBox::OnText(const FrTextReady& ready) {
    for (Row& row : m_rows)
        for (Cell& cell : row)
            if (cell.item == ready.item && cell.text.OnReady(ready)) return Refresh();
}

void CtlListBox::OnLanguage() {
    for (Row& row : m_rows)
        for (Cell& cell : row) cell.text.DecodeAgain(m_frame, cell.item);
    Refresh();
}

// Selection and scrolling.

int32_t CtlListBox::FindSelectable(int32_t from, int32_t step) const {
    for (int32_t row = from + step; IsRow(row); row += step)
        if (IsSelectable(row)) return row;
    return -1;
}

void CtlListBox::Select(int32_t row) {
    if (m_style & kCtlListSelectsNothing) return;
    EdCheck(row == -1 || IsRow(row));
    if (row == m_selected) return;
    m_selected = row != -1 && IsSelectable(row) ? row : -1;
    if (m_selected != -1) {
        // Before the first layout, nothing is known about the rows' heights. Arrange then scrolls to the selection.
        if (m_size.y > 0) ScrollTo(GetWindow().FirstToShow(m_first, uint32_t(m_selected)));
        m_followsSelection = true;  // not earlier: ScrollTo resets it
    }
    FrameContentClear(m_frame);
}

void CtlListBox::SelectAndNotify(int32_t row) {
    if (m_style & kCtlListSelectsNothing) return;
    Select(row);
    CtlNotify(m_frame, kCtlListRowSelected, UserWord(int64_t(m_selected)));
}

void CtlListBox::ScrollTo(int64_t first) {
    m_followsSelection = false;
    const auto wanted = uint32_t(std::clamp<int64_t>(first, 0, GetWindow().LastFirst()));
    if (wanted == m_first) return;
    m_first = wanted;
    FrameContentClear(m_frame);
    UpdateBar();
}

void CtlListBox::UpdateBar() const {
    const HFrame bar = GetBar();
    if (!bar) return;
    const uint32_t last = GetWindow().LastFirst();
    CtlScrollSetRange(bar, {0, std::max(int32_t(Count() - HeaderRowCount()) - 1, 0)});
    CtlScrollSetPage(bar, GetWindow().LastPageRowCount());
    const uint32_t position = m_style & kCtlListIsReversed ? last - std::min(last, m_first) : m_first;
    CtlScrollSetPosition(bar, int32_t(position));
}

// Input.

// Down selects the next row even in a reversed list, where this row is higher up.
void CtlListBox::OnKey(uint32_t key) {
    int32_t row = m_selected;
    if (key == kKeyDown || key == kKeyRight)
        row = FindSelectable(m_selected, 1);
    else if (key == kKeyUp || key == kKeyLeft)
        row = FindSelectable(m_selected == -1 ? int32_t(Count()) : m_selected, -1);
    // Any other key selects the same row again, which notifies the parent, too.
    SelectAndNotify(row == -1 ? m_selected : row);
}

void CtlListBox::OnBar(const FrNotify& notify) {
    const CtlRowWindow& window = GetWindow();
    const uint32_t end = window.SeenEnd(m_first), start = std::min(end, m_first + HeaderRowCount());
    const int64_t seen = end - start;
    // Scrolling by a page leaves one row of the old page in view.
    const int64_t first = m_first, step = DownDirection(), page = std::max<int64_t>(seen - 1, 1) * step;
    switch (notify.code) {
        case kCtlScrollStepForward: return ScrollTo(first + step);
        case kCtlScrollStepBack: return ScrollTo(first - step);
        case kCtlScrollPageForward: return ScrollTo(first + page);
        case kCtlScrollPageBack: return ScrollTo(first - page);
        case kCtlScrollMoved: {
            const auto position = int32_t(FrameValue(notify.data));
            return ScrollTo(m_style & kCtlListIsReversed ? int64_t(window.LastFirst()) - position : position);
        }
    }
}

void CtlListBox::Notify(uint32_t code, const CtlListSpot& spot, Vec2 place, const FrameMouseMsg* mouse,
                        const FrameDragMsg* drag) const {
    CtlListEvent event = {.spot = spot, .place = FrameMapPoint(m_frame, place, FrameGetParent(m_frame)), .drag = drag};
    if (spot.row != -1) {
        const FrRect rect = GetRect(spot);
        event.data = At({spot.row, drag ? 0 : spot.column}).data;
        event.placeInCell = {place.x - rect.x0, place.y - rect.y0};
        event.cellSize = {rect.Width(), rect.Height()};
    }
    if (mouse) {
        event.heldButtons = mouse->heldButtons;
        event.modifiers = mouse->modifiers;
    }
    CtlNotify(m_frame, code, UserWord(&event));
}

void CtlListBox::OnMouseDown(const FrameMouseMsg& mouse) {
    const Vec2 place = {mouse.x, mouse.y};
    const CtlListSpot spot = HitTest(place);
    if (spot.row == -1 || At(spot).flags & kCtlListCellDisabled) return;
    const HFrame frame = m_frame;
    SelectAndNotify(spot.row);
    if (!FrameIsValid(frame) || !IsRow(spot.row)) return;
    if (mouse.isDoubleClick && mouse.button == kEvtLeftButton)
        Notify(kCtlListDoubleClicked, spot, place, &mouse);
    else if (mouse.heldButtons == kEvtLeftHeld)
        Notify(kCtlListPressed, spot, place, &mouse);
}

void CtlListBox::OnMouseMove(const FrameMouseMsg& mouse) {
    if (mouse.heldButtons) return;
    const Vec2 place = {mouse.x, mouse.y};
    const CtlListSpot spot = HitTest(place);
    const CtlListSpot before = std::exchange(m_hovered, spot);
    if (spot == before) return;
    if (before.row != -1) Notify(kCtlListCellLeft, before, place, &mouse);
    if (FrameIsValid(m_frame) && IsRow(spot.row)) Notify(kCtlListCellEntered, spot, place, &mouse);
}

void CtlListBox::OnMouseLeave() {
    const CtlListSpot before = std::exchange(m_hovered, {});
    if (before.row != -1) Notify(kCtlListCellLeft, before, {});
}

void CtlListBox::OnMouseUp(const FrameMouseMsg& mouse) const {
    if (m_selected == -1 || mouse.button == kEvtMiddleButton) return;
    const CtlListMouseUp mouseUp = {m_selected, {mouse.x, mouse.y}, &mouse};
    if (mouse.button == kEvtLeftButton)
        CtlListRelease(m_frame, mouseUp);
    else
        CtlListReleaseRight(m_frame, mouseUp);
}

void CtlListBox::NotifyMouseUp(uint32_t code, const CtlListMouseUp& mouseUp) const {
    const int32_t row = mouseUp.row == -1 ? m_selected : mouseUp.row;
    if (IsRow(row)) Notify(code, {row, 0}, mouseUp.place, mouseUp.mouse);
}

void CtlListBox::OnDrag(uint32_t code, const FrameDragMsg& drag) const {
    Notify(code, HitTest({drag.x, drag.y}), {drag.x, drag.y}, nullptr, &drag);
}
