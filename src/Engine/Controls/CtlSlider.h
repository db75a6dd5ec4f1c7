// A thumb on a track, with which players choose a number.
#pragma once

#include "Engine/Controls/CtlApi.h"

struct CtlSliderRange {
    int32_t minimum, maximum;
};
FrameProcedure CtlSliderProc;  // create parameter: a CtlSliderRange*, or nothing

enum CtlSliderStyle : uint32_t { kCtlSliderIsVertical = 0x800 };
enum CtlSliderNotify : uint32_t {
    kCtlSliderPressed = 6,
    kCtlSliderChanged = 7,   // by the player. Data: the value
    kCtlSliderReleased = 8,  // the same
};
enum CtlSliderPart : uint32_t { kCtlSliderTrack = 1, kCtlSliderThumb = 2 };  // kinds of kFrPaintPart

constexpr CtlMessage<void(CtlSliderRange)> CtlSliderSetRange{64};  // the thumb stays where it is
constexpr CtlMessage<void(int32_t)> CtlSliderSetValue{65};         // tells nobody
constexpr CtlMessage<int32_t()> CtlSliderGetValue{66};

// What a skin can answer in its place.
struct CtlSliderSize {
    float trackThickness, thumbHeight, thumbWidth;
};
constexpr CtlMessage<CtlSliderSize()> CtlSliderGetSize{67};
