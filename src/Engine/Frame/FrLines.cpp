#include "Engine/Frame/FrLines.h"

#include <algorithm>
#include <cmath>

namespace {

// The space between lines, in frame units, when the lines are counted and aligned. FrBreakAndPlaceLines places them two
// pixels apart instead.
constexpr float kSpacing = 2;

constexpr bool IsEastAsian(char16_t c) {
    return (c >= 0x3000 && c <= 0x9FAF) || (c >= 0xAC00 && c <= 0xD7A3) || (c >= 0xF900 && c <= 0xFAFF) ||
           (c >= 0xFF00 && c <= 0xFFDC);
}
constexpr bool IsBlank(char16_t c) { return c <= u' '; }

// Characters that may not begin a line, and characters that may not end one.
constexpr std::u16string_view kNotFirst =
    u"!\"%'),.:;?]}"
    u"°·–—’”•‥…‧′″、。〉》」』】〕〞ぁぃぅぇぉっゃゅょゎァィゥェォッャュョヮ・ー！％），．：；？］｝｡､ｰﾞﾟ￠";
constexpr std::u16string_view kNotLast = u"([\\{¥‘’“‵〈《「『【〔〝＄（［｛￡￥￦";
// The sizes change if an editor drops or replaces a character.
static_assert(kNotFirst.size() == 71 && std::ranges::is_sorted(kNotFirst));
static_assert(kNotLast.size() == 23 && std::ranges::is_sorted(kNotLast));

bool CanBreakBefore(std::u16string_view text, size_t at) {
    char16_t next = text[at];
    if (at == 0) return IsBlank(next);
    char16_t last = text[at - 1];
    if (!IsBlank(next) && !IsEastAsian(next) && !IsEastAsian(last)) return false;
    return !std::ranges::binary_search(kNotFirst, next) && !std::ranges::binary_search(kNotLast, last);
}

struct Line {
    uint32_t count;      // how many characters the line shows
    uint32_t fullCount;  // how many characters there are up to the start of the next line
    float width;
};

Line BreakLine(std::u16string_view text, const FrLineFont& font, float width, bool isIndented, bool isOnlyOne) {
    GrTextExtent fitting = font.measure(text, width);
    Line whole = {fitting.count, fitting.count, fitting.width};
    if (isOnlyOne) return whole;

    uint32_t end = fitting.count;
    size_t lineFeed = text.substr(0, end).find(u'\n');
    if (lineFeed != text.npos) {
        end = uint32_t(lineFeed);
    } else if (end == text.size()) {
        return whole;
    } else if (text[end] != u'\n') {
        while (!CanBreakBefore(text, end)) {
            // An indented line may stay empty, because there is more room in the next one.
            if (end == 0) return isIndented ? Line{} : whole;
            --end;
        }
    }
    uint32_t next = end;
    if (IsBlank(text[end])) ++next;  // the blank at which the line breaks isn't shown
    while (end && IsBlank(text[end - 1])) --end;
    return {end, next, end < fitting.count ? font.measure(text.substr(0, end), width).width : fitting.width};
}

// Returns how many lines fit into `height`. The last one counts if there is room for half of it.
uint32_t CountLines(float height, float lineHeight) {
    constexpr uint32_t kMost = 1000;
    constexpr float kUnlimited = kMathMaxRoundUInt;
    if (height > kUnlimited) return kMost;
    return std::max(1u, uint32_t(std::lrint((height + kSpacing) / (lineHeight + kSpacing))));
}

// Breaks the text into as many lines as there is room for. The first line can be indented, to continue another text.
std::vector<Line> BreakLines(const FrText& text, const FrLineFont& font, const FrRect& area, float indent) {
    const float width = std::max(0.0f, area.Width()), height = std::max(0.0f, area.Height());
    const bool isOnlyOne = text.flags & kFrTextOneLine;
    std::vector<Line> lines;
    std::u16string_view rest = text.text;
    const uint32_t most = isOnlyOne ? 1 : CountLines(height, font.height);
    while (lines.size() < most && !rest.empty()) {
        lines.push_back(BreakLine(rest, font, width - indent, indent > 0, isOnlyOne));
        rest.remove_prefix(lines.back().fullCount);
        if (!lines.back().fullCount && indent <= 0) break;  // there isn't room for a single letter
        indent = 0;
    }
    return lines;
}

// Returns the lower edge of the first line.
float BottomOfFirst(uint32_t flags, const FrRect& area, float lineHeight, float lineCount) {
    const float step = lineHeight + kSpacing;
    float y = area.y1 - lineHeight;
    if (flags & kFrTextBottom)
        y = area.y0 + step * (lineCount - 1);
    else if (flags & kFrTextMiddle)
        y = (area.y0 + area.y1 + step * lineCount - kSpacing) / 2 - lineHeight;
    return std::min(y, area.y1);  // if the text is too high, at most one line is above the area
}

}  // namespace

void FrBreakAndPlaceLines(const FrText& text, const FrLineFont& font, const FrTextOutput& output,
                          Array<FrTextLine>& lines) {
    EdCheck(font.height > 0);
    const float step = font.height + 2 * font.pixel;
    FrRect area = text.rect;
    if (output.flow) area.y1 = std::max(area.y1 + output.flow->y, area.y0);
    const std::vector<Line> broken = BreakLines(text, font, area, output.flow ? output.flow->x : 0);
    float y = BottomOfFirst(text.flags, area, font.height, float(broken.size()));

    auto snap = [&](float v) { return std::nearbyint(v / font.pixel) * font.pixel; };
    FrRect bounds = {area.x1, area.y1, area.x0, area.y0};  // inside out, so that the lines can enlarge it
    const char16_t* at = text.text.data();
    for (const Line& line : broken) {
        float x = area.x0;
        if (text.flags & kFrTextRight) x = area.x1 - line.width;
        if (text.flags & kFrTextCenter) x = (area.x0 + area.x1 - line.width) / 2;
        const bool isFirst = &line == &broken[0];
        if (output.flow && isFirst) {
            bounds.x0 = std::min(bounds.x0, x);  // the bounds include the indent
            // Right-aligned lines are moved, too, and leave the area.
            x += text.flags & kFrTextCenter ? output.flow->x / 2 : output.flow->x;
        } else if (output.flow) {
            output.flow->y -= step;
        }
        x = snap(x);
        const float bottom = snap(y);
        if (output.flow) output.flow->x = x + line.width - area.x0;
        const FrRect rect = {x, bottom, x + line.width, bottom + font.height};
        bounds = {std::min(bounds.x0, rect.x0), std::min(bounds.y0, rect.y0), std::max(bounds.x1, rect.x1),
                  std::max(bounds.y1, rect.y1)};
        lines.Add(FrTextLine{at, line.count, line.fullCount, rect});
        at += line.fullCount;
        y -= step;
    }
    if (output.bounds) *output.bounds = bounds;
    if (output.count) *output.count = uint32_t(at - text.text.data());
}
