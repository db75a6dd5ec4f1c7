// One description of a window's layout that serves both to arrange its children and to measure it.
//
//     void OnArrange(const FrArrange& arrange) override { Lay(arrange); }
//     void OnMeasure(const FrMeasure& measure) override { Lay(measure); }
//     void Lay(UiStack stack) {
//         stack.Put(Get(kTitle), kUiRow);
//         stack.Gap(4);
//         stack.Put(Get(kText), kUiFullRow);
//     }
#pragma once

#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/Margins.h"

constexpr uint32_t kUiRow = kMarginsTop | kMarginsLeft | kMarginsUseHeight;
constexpr uint32_t kUiCenteredRow = kMarginsTop | kMarginsCenter | kMarginsUseHeight;
constexpr uint32_t kUiFullRow = kMarginsTop | kMarginsFillWidth | kMarginsUseHeight;
constexpr uint32_t kUiFullBottomRow = kMarginsBottom | kMarginsFillWidth | kMarginsUseHeight;

class UiStack {
public:
    UiStack(const FrRect& area) : rest(area) {}
    UiStack(const FrArrange& arrange) : rest{0, 0, arrange.width, arrange.height} {}
    UiStack(const FrMeasure& measure) : rest{0, -kEndless, measure.width, 0}, m_extent(measure.wanted) {
        *m_extent = {0, 0};
    }

    // A frame that is missing or hidden takes no room.
    FrRect Put(HFrame frame, uint32_t flags, const MarginsSize& size = {}) {
        if (!frame || !FrameIsVisible(frame)) return {};
        return m_extent ? MarginsMeasureFrame(frame, flags, rest, *m_extent, size)
                        : MarginsPlaceFrame(frame, flags, rest, size);
    }
    void Gap(float amount, uint32_t side = kMarginsTop) {
        m_extent ? MarginsInsetRectAccumulate(side, rest, amount, *m_extent) : MarginsInsetRect(side, rest, amount);
    }

    FrRect rest;

private:
    static constexpr float kEndless = 10000;
    Vec2* m_extent = nullptr;
};
