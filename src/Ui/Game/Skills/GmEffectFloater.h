// A picture that moves, grows and fades as its key frames say. After the last key frame, the floater notifies its
// parent, and the picture stays as it is.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

// How a value changes between the previous key frame and this one.
enum class FloaterCurve : int32_t { kHeld, kEven, kSlowStart, kFastStart };
template <class Value>
struct FloaterKey {
    float delay;  // the time since the previous key frame, in seconds
    FloaterCurve curve;
    Value value;
};
struct GmEffectFloaterDef {  // the create parameter points to this record; the floater copies it
    HGrModel model;
    FrRect rect = {0, 0, 1, 1};  // the area that the model covers
    Vec2 scale = {1, 1};
    std::span<const FloaterKey<float>> opacities;
    std::span<const FloaterKey<Vec2>> positions;  // the positions of the picture's middle
    std::span<const FloaterKey<float>> scales;
};
FrameProcedure GmEffectFloaterProc;
constexpr uint32_t kFloaterIsRelative = 0x400;  // a style: places and sizes are fractions of the floater's frame
constexpr uint32_t kFloaterEnded = 6;           // a notification: the last key frame has been reached
