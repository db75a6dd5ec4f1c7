#include "Engine/Frame/Margins.h"

#include <algorithm>

#include "Engine/Frame/FrApi.h"

namespace {

// The flags, limits and space along x or y.
struct Direction {
    bool fills, isStart, isEnd;
    bool isFixed, hasMost, hasLeast;
    float limit;
    float start, end;  // the remaining space

    float Room() const { return isFixed ? limit : end - start; }
    bool NeedsMeasure() const { return !isFixed && !fills; }
    float Length(float wanted) const {
        if (fills) return end - start;
        if (isFixed) return limit;
        if (hasMost) return std::min(limit, wanted);
        if (hasLeast) return std::max(limit, wanted);
        return wanted;
    }
    float Place(float length) const {
        if (fills || isStart) return start;
        if (isEnd) return end - length;
        return start + (end - start - length) / 2;
    }
};

void UseUp(float& start, float& end, const Direction& direction, float length) {
    EdCheck(direction.fills || direction.isStart || direction.isEnd);
    if (direction.fills)
        start = end = (start + end) / 2;  // no space is left; frames that follow lie in the middle
    else if (direction.isStart)
        start = std::min(start + length, end);
    else
        end = std::max(end - length, start);
}

}  // namespace

FrRect MarginsMeasureFrame(HFrame frame, uint32_t flags, FrRect& rect, Vec2& extent, const MarginsSize& size) {
    EdCheck(frame && rect.x0 <= rect.x1 && rect.y0 <= rect.y1);
    auto has = [](uint32_t word, uint32_t bit) { return (word & bit) != 0; };
    const Direction x = {.fills = has(flags, kMarginsFillWidth),
                         .isStart = has(flags, kMarginsLeft),
                         .isEnd = has(flags, kMarginsRight),
                         .isFixed = has(size.limits, kMarginsFixedWidth),
                         .hasMost = has(size.limits, kMarginsMaxWidth),
                         .hasLeast = has(size.limits, kMarginsMinWidth),
                         .limit = size.width,
                         .start = rect.x0,
                         .end = rect.x1};
    const Direction y = {.fills = has(flags, kMarginsFillHeight),
                         .isStart = has(flags, kMarginsBottom),
                         .isEnd = has(flags, kMarginsTop),
                         .isFixed = has(size.limits, kMarginsFixedHeight),
                         .hasMost = has(size.limits, kMarginsMaxHeight),
                         .hasLeast = has(size.limits, kMarginsMinHeight),
                         .limit = size.height,
                         .start = rect.y0,
                         .end = rect.y1};
    const bool isCentered = flags & kMarginsCenter;
    if (!x.fills && !x.isStart && !x.isEnd && !isCentered) EdAssert("No horizontal placement flags were specified.");
    if (!y.fills && !y.isStart && !y.isEnd && !isCentered) EdAssert("No vertical placement flags were specified.");

    Vec2 wanted{};
    if (x.NeedsMeasure() || y.NeedsMeasure()) wanted = FrameMeasure(frame, {x.Room(), y.Room()});
    const float width = x.Length(wanted.x), height = y.Length(wanted.y);
    const Vec2 corner = {x.Place(width), y.Place(height)};
    if (flags & kMarginsSubtractWidth) {
        UseUp(rect.x0, rect.x1, x, width);
        extent.x += width;
    } else {
        extent.x = std::max(extent.x, width);
    }
    if (flags & kMarginsSubtractHeight) {
        UseUp(rect.y0, rect.y1, y, height);
        extent.y += height;
    } else {
        extent.y = std::max(extent.y, height);
    }
    return {corner.x, corner.y, corner.x + width, corner.y + height};
}

FrRect MarginsPlaceFrame(HFrame frame, uint32_t flags, FrRect& rect, const MarginsSize& size) {
    Vec2 extent{};
    const FrRect place = MarginsMeasureFrame(frame, flags, rect, extent, size);
    MarginsPlaceMeasuredFrame(frame, flags, place);
    return place;
}

void MarginsPlaceMeasuredFrame(HFrame frame, uint32_t flags, const FrRect& measured) {
    constexpr float kUnseen = 0.01f;
    Vec2 size = {measured.Width(), measured.Height()};
    if (flags & kMarginsFillWidth) size.x = std::max(size.x, kUnseen);
    if (flags & kMarginsFillHeight) size.y = std::max(size.y, kUnseen);
    FrameSetRect(frame, {measured.x0, measured.y0}, size);
}

void MarginsInsetRect(uint32_t flags, FrRect& rect, float amount) {
    EdCheck(flags & (kMarginsBottom | kMarginsLeft | kMarginsRight | kMarginsTop));
    if (flags & kMarginsBottom) rect.y0 = std::min(rect.y0 + amount, rect.y1);
    if (flags & kMarginsLeft) rect.x0 = std::min(rect.x0 + amount, rect.x1);
    if (flags & kMarginsRight) rect.x1 = std::max(rect.x1 - amount, rect.x0);
    if (flags & kMarginsTop) rect.y1 = std::max(rect.y1 - amount, rect.y0);
}

void MarginsInsetRectAccumulate(uint32_t flags, FrRect& rect, float amount, Vec2& extent) {
    const FrRect before = rect;
    MarginsInsetRect(flags, rect, amount);
    extent += Vec2{before.Width() - rect.Width(), before.Height() - rect.Height()};
}
