// A picture that moves, grows and fades once, following its key frames. At the end it notifies its parent, and stays as
// it is.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

// How a value changes on the way to a key frame.
enum class FloaterCurve : int32_t { kHeld, kEven, kSlowStart, kFastStart };
template <class Value>
struct FloaterKey {
    float delay;  // in seconds, after the previous key frame
    FloaterCurve curve;
    Value value;
};
struct GmEffectFloaterDef {  // the creation parameter points to this; the floater keeps copies
    HGrModel model;
    FrRect rect = {0, 0, 1, 1};  // the area that the model covers
    Vec2 fullSize = {1, 1};      // the picture's size where `scales` is 1
    std::span<const FloaterKey<float>> opacities;
    std::span<const FloaterKey<Vec2>> positions;  // of the picture's middle
    std::span<const FloaterKey<float>> scales;
};
FrameProcedure GmEffectFloaterProc;
constexpr uint32_t kFloaterScalesWithFrame = 0x400;  // a style: places and sizes are fractions of its frame
constexpr uint32_t kFloaterEnded = 6;                // a notification
