// The lists of dialogs (DnControl.h). Rows can contain further rows, like folders.
#include <algorithm>

#include "Base/rtl/Assign.h"
#include "Platform/Dialog/DnControl.h"

namespace {

constexpr int32_t kRowHeight = 24, kIndent = 18;
constexpr int32_t kInset = 4;      // between the edge of the list and its rows
constexpr int32_t kMarkStart = 6;  // between the edge of a row and its mark, if the row isn't indented

int32_t ShownRows(const DnControl& list) { return (list.place.bottom - list.place.top - 2 * kInset) / kRowHeight; }

// Scrolls no further than it takes to show the row.
void ScrollTo(DnControl& list, int32_t row) {
    list.scroll = std::clamp(list.scroll, std::max(row - ShownRows(list) + 1, 0), row);
}

void Select(DnDialog& dialog, DnControl& list, int32_t row) {
    row = std::clamp(row, 0, int32_t(list.rows.size()) - 1);
    ScrollTo(list, row);
    if (Assign(list.value, row)) dialog.Command(list.id);
}

// Returns the row that contains this one. For the outermost rows, this is the first of them.
int32_t ParentOf(const DnControl& list, int32_t row) {
    int32_t level = list.rows[size_t(row)].level;
    while (row > 0 && list.rows[size_t(row)].level >= level) --row;
    return row;
}

// Opens or closes a row. The wheel may have moved the row out of sight, and without the rows that it contains, the list
// may be too short to stay there.
void ToggleOpenByKey(DnDialog& dialog, DnControl& list, int32_t row) {
    ScrollTo(list, row);
    dialog.ToggleOpen(list.id, row);
}

bool HandleKey(DnDialog& dialog, DnControl& list, int32_t key) {
    const int32_t at = std::max(list.value, 0);  // list.value is negative until a row is selected
    const DnListRow& row = list.rows[size_t(at)];
    switch (key) {
        case kKeyUp: Select(dialog, list, list.value - 1); return true;
        case kKeyDown: Select(dialog, list, list.value + 1); return true;
        case kKeyPageUp: Select(dialog, list, list.value - ShownRows(list)); return true;
        case kKeyPageDown: Select(dialog, list, list.value + ShownRows(list)); return true;
        case kKeyHome: Select(dialog, list, 0); return true;
        case kKeyEnd: Select(dialog, list, int32_t(list.rows.size()) - 1); return true;
        case kKeyLeft:
            if (row.isOpen)
                ToggleOpenByKey(dialog, list, at);
            else
                Select(dialog, list, ParentOf(list, at));
            return true;
        case kKeyRight:
            if (row.hasMore && !row.isOpen) ToggleOpenByKey(dialog, list, at);
            return true;
        default: return false;
    }
}

}  // namespace

bool DnListHandleInput(DnDialog& dialog, DnControl& list, const OsInputRecord& record) {
    if (list.rows.empty()) return false;
    auto count = int32_t(list.rows.size());
    switch (record.kind) {
        case OsInputKind::kKeyDown: return HandleKey(dialog, list, record.value);
        case OsInputKind::kMouseWheel:
            list.scroll =
                std::clamp(list.scroll - record.value / kDnWheelPerLine, 0, std::max(count - ShownRows(list), 0));
            return true;
        case OsInputKind::kMouseDown: {
            int32_t row = list.scroll + (record.y - list.place.top - kInset) / kRowHeight;
            if (record.y < list.place.top + kInset || row >= count) return false;
            // A click on the mark in front of the text, or a double click, opens or closes the row.
            int32_t textStart = list.place.left + kInset + kMarkStart + kIndent * (list.rows[size_t(row)].level + 1);
            int32_t markEnd = textStart - 2;  // a click beside the text is meant for the text
            bool isToggling = record.x < markEnd || (record.flags & kOsInputDoubleClick);
            Select(dialog, list, row);
            if (isToggling && list.rows[size_t(row)].hasMore) dialog.ToggleOpen(list.id, row);
            return true;
        }
        default: return false;
    }
}

void DnListDraw(const DnPainter& painter, const DnControl& list) {
    bool isFocused = list.flags & kDnIsFocused;
    DnPaintFieldBackground(painter, list);
    int32_t end = std::min(list.scroll + ShownRows(list), int32_t(list.rows.size()));
    for (int32_t i = list.scroll; i < end; ++i) {
        const DnListRow& row = list.rows[size_t(i)];
        int32_t top = list.place.top + kInset + (i - list.scroll) * kRowHeight;
        OsRect line{list.place.left + kInset, top, list.place.right - kInset, top + kRowHeight};
        if (i == list.value) DnFillBox(painter, line, isFocused ? kDnSelectionColor : kDnFace);
        line.left += kMarkStart + kIndent * row.level;
        if (row.hasMore) DnPaintText(painter, line, kDnDim, kTextMiddle, row.isOpen ? "\u25BE" : "\u25B8");
        line.left += kIndent;
        DnPaintText(painter, line, kDnBlack, kTextMiddle, row.text);
    }
}
