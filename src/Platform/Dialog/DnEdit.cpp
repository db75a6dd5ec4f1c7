// The edit boxes of dialogs (DnControl.h).
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/rtl/StrUnicode.h"
#include "Platform/Dialog/DnControl.h"

namespace {

constexpr int32_t kInsetX = 10, kInsetY = 7;

// The lines of the text in an edit box. Sizes are in pixels.
struct Layout {
    struct Line {  // offsets in the text; `next` is the start of the next line
        size_t start, end, next;
    };

    Layout(const OsWindowOwner& owner, const uint32_t* fonts, const DnControl& edit)
        : font(OsWindowFont(owner, DnFontOf(fonts, edit.textFlags))), text(edit.text) {
        float scale = OsWindowScale(owner);
        width = float(edit.place.right - edit.place.left - 2 * kInsetX) * scale;
        lineHeight = HostFontHeight(font);
        float height = float(edit.place.bottom - edit.place.top - 2 * kInsetY) * scale;
        shownLines = std::max(int32_t(std::round(height)) / lineHeight, 1);
        size_t start = 0;
        if (edit.flags & kDnManyLines) {
            while (start < text.size()) {
                size_t next;
                size_t length = HostFontWrap(font, text.substr(start), width, next);
                lines.push_back({start, start + length, start + next});
                start += next;
            }
        }
        // Adds the only line of a small box, or the empty line at the end of the text.
        if (start < text.size() || text.empty() || text.back() == '\n')
            lines.push_back({start, text.size(), text.size()});
    }

    size_t LineOf(size_t at) const {
        size_t line = 0;
        while (line + 1 < lines.size() && at >= lines[line].next) ++line;
        return line;
    }
    float XOf(size_t at) const {  // at most the width, even if the text goes on beyond the edge
        const Line& line = lines[LineOf(at)];
        return std::min(HostFontMeasure(font, text.substr(line.start, at - line.start)), width);
    }
    size_t At(float x, int32_t line) const {
        const Line& found = lines[size_t(std::clamp(line, 0, int32_t(lines.size()) - 1))];
        return found.start + HostFontFit(font, text.substr(found.start, found.end - found.start), x);
    }
    int32_t LastScroll() const { return std::max(int32_t(lines.size()) - shownLines, 0); }

    HostFont* font;
    std::string_view text;
    float width;
    int32_t lineHeight, shownLines;
    std::vector<Line> lines;
};

// Returns false for the second to fourth byte of a UTF-8 character.
bool BeginsCharacter(char c) { return (c & 0xC0) != 0x80; }

// Return the place one character before or after `at`.
size_t Before(const std::string& text, size_t at) {
    if (at > 0) --at;
    while (at > 0 && !BeginsCharacter(text[at])) --at;
    return at;
}
size_t After(const std::string& text, size_t at) {
    if (at < text.size()) ++at;
    while (at < text.size() && !BeginsCharacter(text[at])) ++at;
    return at;
}

std::pair<size_t, size_t> SelectionOf(const DnControl& edit) { return std::minmax(edit.caret, edit.anchor); }

// Replaces the selection with `text`, or as much of it as there is room for.
void Insert(DnControl& edit, std::string_view text) {
    if (edit.flags & kDnReadOnly) return;
    auto [start, end] = SelectionOf(edit);
    edit.text.erase(start, end - start);
    edit.caret = edit.anchor = start;
    size_t characters = size_t(std::ranges::count_if(edit.text, BeginsCharacter));
    size_t fitting = 0;  // bytes of `text`
    for (; fitting < text.size(); ++fitting) {
        if (BeginsCharacter(text[fitting])) ++characters;
        if (edit.limit && characters > edit.limit) break;
    }
    text = text.substr(0, fitting);
    edit.text.insert(start, text);
    edit.caret = edit.anchor = start + text.size();
}

void InsertUnit(DnControl& edit, char16_t unit) {
    if (StrStartsPair(unit)) {
        edit.firstHalf = unit;
        return;
    }
    const char16_t units[3] = {std::exchange(edit.firstHalf, 0), unit, 0};
    const char16_t* character = units[0] ? units : units + 1;  // most characters have no first half
    char bytes[4];
    const size_t size = StrWriteCharacter(StrReadCharacter(character), bytes);
    Insert(edit, {bytes, size});
}

std::string Pasted(const DnControl& edit) {
    std::string text = HostClipboardGetText();
    std::erase(text, '\r');
    if (!(edit.flags & kDnManyLines)) std::ranges::replace(text, '\n', ' ');
    return text;
}

// Erases the selection, or if there is none, the text between the caret and `to`.
void Erase(DnControl& edit, size_t to) {
    if (edit.flags & kDnReadOnly) return;
    if (edit.caret == edit.anchor) edit.anchor = to;
    Insert(edit, {});
}

// Handles a key that is pressed together with Ctrl. Returns false if the key has no meaning of its own with Ctrl.
bool EditWithControl(DnControl& edit, int32_t key) {
    auto [start, end] = SelectionOf(edit);
    switch (key) {
        case 'A':
            edit.anchor = 0;
            edit.caret = edit.text.size();
            return true;
        case 'C':
        case 'X':
            if (start < end) HostClipboardSetText(edit.text.substr(start, end - start).c_str());
            if (key == 'X') Insert(edit, {});
            return true;
        case 'V': Insert(edit, Pasted(edit)); return true;
        default: return false;
    }
}

bool EditWithKey(const Layout& layout, DnControl& edit, int32_t key) {
    bool hasManyLines = edit.flags & kDnManyLines;
    auto line = int32_t(layout.LineOf(edit.caret));
    auto move = [&](size_t to) {
        edit.caret = to;
        if (!OsInputIsShiftDown()) edit.anchor = to;
        return true;
    };
    auto moveLines = [&](int32_t count) {
        if (!hasManyLines) return false;
        return move(layout.At(layout.XOf(edit.caret) + 1, line + count));  // 1 makes up for rounding errors
    };
    switch (key) {
        case kKeyBackspace: Erase(edit, Before(edit.text, edit.caret)); return true;
        case kKeyDelete: Erase(edit, After(edit.text, edit.caret)); return true;
        case kKeyEnter:
        case kKeyPadEnter:
            if (!hasManyLines || (edit.flags & kDnReadOnly)) return false;
            Insert(edit, "\n");
            return true;
        case kKeyLeft: return move(Before(edit.text, edit.caret));
        case kKeyRight: return move(After(edit.text, edit.caret));
        case kKeyUp: return moveLines(-1);
        case kKeyDown: return moveLines(1);
        case kKeyPageUp: return moveLines(-layout.shownLines);
        case kKeyPageDown: return moveLines(layout.shownLines);
        case kKeyHome: return move(layout.lines[size_t(line)].start);
        case kKeyEnd: return move(layout.lines[size_t(line)].end);
        case kKeySpace: return true;  // the space itself arrives as a character
        default: return false;
    }
}

size_t AtPointer(const Layout& layout, const OsWindowOwner& owner, const DnControl& edit, const OsInputRecord& record) {
    constexpr float kHalfCharacter = 3;  // roughly, so that the caret goes to the nearer side of a character
    float scale = OsWindowScale(owner);
    float x = float(record.x - edit.place.left - kInsetX) * scale;
    float y = float(record.y - edit.place.top - kInsetY) * scale;
    return layout.At(x + kHalfCharacter * scale, edit.scroll + int32_t(std::floor(y / float(layout.lineHeight))));
}

bool Edit(const OsWindowOwner& owner, const Layout& layout, DnControl& edit, const OsInputRecord& record) {
    switch (record.kind) {
        case OsInputKind::kCharacter:
        case OsInputKind::kImeCharacter: InsertUnit(edit, char16_t(record.value)); return true;
        case OsInputKind::kKeyDown:
            if ((HostInputLastModifiers() & kHostCtrl) && EditWithControl(edit, record.value)) return true;
            // All other keys do the same with Ctrl as without. Otherwise, Ctrl+Left would take the focus away.
            return EditWithKey(layout, edit, record.value);
        case OsInputKind::kMouseDown:
            edit.caret = edit.anchor = AtPointer(layout, owner, edit, record);
            edit.flags |= kDnIsPressed;
            return true;
        case OsInputKind::kMouseMove:
            if (!(edit.flags & kDnIsPressed)) return false;
            edit.caret = AtPointer(layout, owner, edit, record);
            return true;
        default: return false;
    }
}

}  // namespace

bool DnEditHandleInput(const OsWindowOwner& owner, const uint32_t* fonts, DnControl& edit,
                       const OsInputRecord& record) {
    if (record.kind == OsInputKind::kMouseWheel) {
        edit.scroll =
            std::clamp(edit.scroll - record.value / kDnWheelPerLine, 0, Layout(owner, fonts, edit).LastScroll());
        return true;
    }
    if (!Edit(owner, Layout(owner, fonts, edit), edit, record)) return false;
    Layout layout(owner, fonts, edit);  // again, because the text may have changed
    auto line = int32_t(layout.LineOf(edit.caret));
    // Scrolls no further than it takes to show the caret.
    edit.scroll = std::clamp(edit.scroll, std::max(line - layout.shownLines + 1, 0), line);
    return true;
}

void DnEditDraw(const DnPainter& painter, const DnControl& edit) {
    bool isFocused = edit.flags & kDnIsFocused;
    DnPaintFieldBackground(painter, edit);

    Layout layout(*painter.owner, painter.fonts, edit);
    int32_t left = int32_t(std::lround(float(edit.place.left + kInsetX) * painter.scale));
    int32_t top = int32_t(std::lround(float(edit.place.top + kInsetY) * painter.scale));
    HostRect inside{left, top, int32_t(layout.width) + 1, layout.shownLines * layout.lineHeight};
    auto [selectionStart, selectionEnd] = SelectionOf(edit);
    int32_t end = std::min(edit.scroll + layout.shownLines, int32_t(layout.lines.size()));
    for (int32_t i = edit.scroll; i < end; ++i) {
        const Layout::Line& line = layout.lines[size_t(i)];
        int32_t y = top + (i - edit.scroll) * layout.lineHeight;
        std::string_view text = layout.text.substr(line.start, line.end - line.start);
        size_t from = std::clamp(selectionStart, line.start, line.end),
               to = std::clamp(selectionEnd, line.start, line.end);
        if (isFocused && from < to) {
            float x = HostFontMeasure(layout.font, text.substr(0, from - line.start));
            float width = HostFontMeasure(layout.font, text.substr(from - line.start, to - from));
            HostBlendRect(painter.surface, {left + int32_t(x), y, int32_t(width) + 1, layout.lineHeight},
                          kDnSelectionColor);
        }
        HostFontDraw(layout.font, painter.surface, inside, float(left), y, edit.flags & kDnReadOnly ? kDnDim : kDnBlack,
                     text);
    }
    auto caretLine = int32_t(layout.LineOf(edit.caret));
    if (isFocused && !(edit.flags & kDnReadOnly) && caretLine >= edit.scroll && caretLine < end) {
        int32_t width = std::max(int32_t(painter.scale), 1);
        HostBlendRect(painter.surface,
                      {left + int32_t(layout.XOf(edit.caret)) - width,
                       top + (caretLine - edit.scroll) * layout.lineHeight, width, layout.lineHeight},
                      kDnBlack);
    }
    if (layout.LastScroll() > 0) {  // not all lines fit, so there is a scroll bar
        constexpr float kWidth = 4, kToRight = 3;
        constexpr int32_t kGap = 4;  // between the bar and the top or the bottom of the box
        float track = float(edit.place.bottom - edit.place.top - 2 * kGap), all = float(layout.lines.size());
        float y = float(edit.place.top + kGap) + track * float(edit.scroll) / all;
        float size = track * float(layout.shownLines) / all;
        auto right = float(edit.place.right) - kToRight;
        DnPaintRoundBox(painter, {right - kWidth, y, right, y + size, kWidth / 2}, kDnEdgeColor);
    }
}
