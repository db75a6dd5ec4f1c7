// Windows whose children are stacked (Margins.h). One function, StackChildren, both places and measures them:
//
//     void StackChildren(UiStack& stack) const override {
//         stack.Place(Get(kTitle), kUiFullRow);
//         stack.Gap(kMarginsTop, 4);
//         stack.Place(Get(kList), kMarginsFill);
//     }
#pragma once

#include <optional>

#include "Engine/Frame/Margins.h"
#include "Ui/Kit/UiWindow.h"

// The usual placements. Each leaves the rest of the room to the next children.
constexpr uint32_t kUiFullRow = kMarginsTop | kMarginsFillWidth | kMarginsSubtractHeight;
constexpr uint32_t kUiLeftLine = kMarginsTop | kMarginsLeft | kMarginsSubtractHeight;
constexpr uint32_t kUiCenteredLine = kMarginsTop | kMarginsCenter | kMarginsSubtractHeight;
constexpr uint32_t kUiLastRow = kMarginsBottom | kMarginsFillWidth | kMarginsSubtractHeight;
constexpr uint32_t kUiFromTopLeft = kMarginsTop | kMarginsLeft | kMarginsSubtractWidth;  // leaves the room beside it
constexpr uint32_t kUiFromLeft = kMarginsLeft | kMarginsCenter | kMarginsSubtractWidth;
constexpr uint32_t kUiFromRight = kMarginsRight | kMarginsCenter | kMarginsSubtractWidth;

constexpr uint32_t kUiAllSides = kMarginsLeft | kMarginsRight | kMarginsTop | kMarginsBottom;  // for UiStack::Gap

constexpr MarginsSize UiFixed(float width, float height) {
    return {kMarginsFixedWidth | kMarginsFixedHeight, width, height};
}

// Runs a window's StackChildren() in one of three ways: it places the children, measures them in the room that there
// is, or (ForTightMeasuring) finds the smallest size that holds them.
class UiStack {
public:
    explicit UiStack(const FrArrange& area)
        : UiStack({std::max(area.width, 0.0f), std::max(area.height, 0.0f)}, kPlaces) {}
    explicit UiStack(const FrMeasure& room) : UiStack(room.Available(), kMeasures) {}
    // Measures a window that is just large enough for its children, at any height. If `maxWidth` is 0, the window is as
    // wide as they need.
    static UiStack ForTightMeasuring(float maxWidth) {
        constexpr float kEndless = 10000;
        UiStack stack({maxWidth > 0 ? maxWidth : kEndless, kEndless}, kMeasures);
        stack.m_allRoom = stack.rect;
        return stack;
    }

    // Places or measures a frame. One that is missing or hidden takes no room. While measuring, a frame that would fill
    // the remaining height only takes the height that it asks for.
    FrRect Place(HFrame frame, uint32_t flags, const MarginsSize& size = {}) {
        if (!frame || !FrameIsVisible(frame)) return {};
        if (m_allRoom) return MeasureTightly(frame, flags, size);
        if (m_isMeasuring && flags & kMarginsFillHeight) {
            flags = (flags & ~kMarginsFillHeight) | kMarginsTop;
            // Columns are side by side, so their heights don't add up.
            const bool isColumn = flags & kMarginsSubtractWidth;
            if (!isColumn) flags |= kMarginsSubtractHeight;
        }
        const FrRect place = MarginsMeasureFrame(frame, flags, rect, neededSize, size);
        if (!m_isMeasuring) MarginsPlaceMeasuredFrame(frame, flags, place);
        return place;
    }
    // Places a frame further to the right than the others. Unlike a Gap, this doesn't make the whole stack wider.
    void PlaceIndented(HFrame frame, uint32_t flags, float indent) {
        const float left = rect.x0;
        MarginsInsetRect(kMarginsLeft, rect, indent);
        Place(frame, flags);
        rect.x0 = left;
    }
    // Leaves a gap at this side. Several sides at once are measured only with ForTightMeasuring.
    void Gap(uint32_t side, float amount) {
        MarginsInsetRect(side, rect, amount);
        if (m_allRoom) return Need(Used());
        if (side & (kMarginsLeft | kMarginsRight))
            neededSize.x += amount;
        else
            neededSize.y += amount;
    }

    // Stacks a row: a picture at the upper left, and to its right whatever `beside` stacks. Doesn't work with
    // ForTightMeasuring.
    template <class Function>
    void PlaceBeside(HFrame picture, const MarginsSize& size, float gap, Function beside) {
        UiStack row = *this;
        row.neededSize = {};
        const float height = row.Place(picture, kUiFromTopLeft, size).Height();
        const float start = row.neededSize.x + gap;
        row.Gap(kMarginsLeft, gap);
        row.neededSize = {};  // from here on, only what `beside` stacks
        beside(row);
        neededSize.x = std::max(neededSize.x, start + row.neededSize.x);
        Gap(kMarginsTop, std::max(height, row.neededSize.y));
    }

    bool IsMeasuring() const { return m_isMeasuring; }

    FrRect rect;           // the room that is left
    Vec2 neededSize = {};  // the size that the children need

private:
    static constexpr bool kPlaces = false, kMeasures = true;
    UiStack(Vec2 size, bool isMeasuring) : rect{0, 0, size.x, size.y}, m_isMeasuring(isMeasuring) {}

    FrRect MeasureTightly(HFrame frame, uint32_t flags, const MarginsSize& size) {
        if (flags & kMarginsFillWidth) flags = (flags & ~kMarginsFillWidth) | kMarginsLeft;
        if (flags & kMarginsFillHeight) flags = (flags & ~kMarginsFillHeight) | kMarginsTop;
        const Vec2 used = Used();
        Vec2 own = {};
        const FrRect place = MarginsMeasureFrame(frame, flags, rect, own, size);
        Need(used + own);
        return place;
    }
    Vec2 Used() const { return {m_allRoom->Width() - rect.Width(), m_allRoom->Height() - rect.Height()}; }
    void Need(Vec2 size) { neededSize = {std::max(neededSize.x, size.x), std::max(neededSize.y, size.y)}; }

    bool m_isMeasuring;
    std::optional<FrRect> m_allRoom;  // all the room that there was at first; only ForTightMeasuring sets it
};

enum class UiStackSize { kFills, kFits };  // whether a window fills its room, or fits its children

template <class Window, UiStackSize kSize = UiStackSize::kFills>
class UiStacksChildren : public Window {
protected:
    using Window::Window;
    virtual void StackChildren(UiStack& stack) const = 0;

    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        StackChildren(stack);
    }
    void OnMeasure(const FrMeasure& measure) override {
        UiStack stack = kSize == UiStackSize::kFits ? UiStack::ForTightMeasuring(measure.width) : UiStack(measure);
        StackChildren(stack);
        *measure.wanted = stack.neededSize;
    }
};
using UiStackWindow = UiStacksChildren<UiWindow>;

// The style of stacked children. When one of them wants a different size, its parent stacks them all again.
constexpr uint32_t kUiStacked = kFrArrangedByParent | kFrSizesParent;
