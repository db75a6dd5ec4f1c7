// A picture that moves, grows and fades by keys, once. Then it tells its parent, and stays as it is.
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"

enum class FloaterCurve : int32_t { kHeld, kEven, kSlowStart, kFastStart };  // of the way to a key
template <class Value>
struct FloaterKey {
    float delay;  // after the key before it
    FloaterCurve curve;
    Value value;
};
struct GmEffectFloaterDef {  // the create parameter points to it; the floater keeps copies
    HGrModel model;
    FrRect rect = {0, 0, 1, 1};  // that the model covers
    Vec2 scale = {1, 1};
    std::span<const FloaterKey<float>> opacities;
    std::span<const FloaterKey<Vec2>> positions;  // of its middle
    std::span<const FloaterKey<float>> scales;
};
FrameProcedure GmEffectFloaterProc;
constexpr uint32_t kFloaterIsRelative = 0x400;  // a style: places and sizes are fractions of its frame
constexpr uint32_t kFloaterEnded = 6;
