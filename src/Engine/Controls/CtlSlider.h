// Sliders: players move a thumb on a track to choose a number.
#pragma once

#include "Engine/Controls/CtlApi.h"

struct CtlSliderRange {
    int32_t minimum, maximum;
};
FrameProcedure CtlSliderProc;  // creation parameter: a CtlSliderRange*, or nothing

enum CtlSliderStyle : uint32_t { kCtlSliderIsVertical = 0x800 };
enum CtlSliderNotify : uint32_t {
    kCtlSliderPressed = 6,
    kCtlSliderChanged = 7,   // the player has moved the thumb; data: the value
    kCtlSliderReleased = 8,  // data: the value
};
enum CtlSliderPart : uint32_t { kCtlSliderTrack = 1, kCtlSliderThumb = 2 };  // values of FrDrawElement::kind

// Setting the range doesn't move the thumb, so the value may change.
constexpr CtlMessage<void(CtlSliderRange)> CtlSliderSetRange{64};
constexpr CtlMessage<void(int32_t)> CtlSliderSetValue{65};  // doesn't notify the parent
constexpr CtlMessage<int32_t()> CtlSliderGetValue{66};

// Messages that a skin can answer instead of the slider.
struct CtlSliderSize {
    float trackThickness, thumbHeight, thumbWidth;
};
constexpr CtlMessage<CtlSliderSize()> CtlSliderGetSize{67};
