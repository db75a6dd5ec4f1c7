#include "Base/rtl/Random.h"

#include <bit>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/PropBase.h"

namespace {

constexpr uint32_t kDefaultW = 0x1F123BB5;
constexpr uint32_t kDefaultZ = 0x159A55E5;

// George Marsaglia's generator: two multiply-with-carry generators side by side.
struct State {
    uint32_t w = kDefaultW;
    uint32_t z = kDefaultZ;
};
constinit thread_local State t_withoutContext;

State& Current() {
    if (!PropContextCurrent()) return t_withoutContext;
    auto* state = reinterpret_cast<State*>(PropGet(kPropRandom));
    EdCheck(state);
    return *state;
}

// 0 is replaced, because only zeros would follow it.
uint32_t Step(uint32_t value, uint32_t factor, uint32_t replacementForZero) {
    value = factor * (value & 0xFFFF) + (value >> 16);
    return value ? value : replacementForZero;
}

constexpr uint32_t kPmDefault = 123459876;      // replaces 0 in a RandomPm
constexpr float kJustBelow1 = 1.0f - 0x1p-24f;  // the largest float below 1

}  // namespace

UserWord RandomCreateState() { return reinterpret_cast<UserWord>(new State); }
void RandomDestroyState(UserWord state) { delete reinterpret_cast<State*>(state); }

void RandomSeedThread(uint32_t a, uint32_t b) { Current() = {a ? a : kDefaultW, b ? b : kDefaultZ}; }

uint32_t RandomGetU32() {
    State& state = Current();
    state.z = Step(state.z, 36969, kDefaultZ);
    state.w = Step(state.w, 18000, kDefaultW);
    return (state.z << 16) + state.w;
}

int32_t RandomRangeInt(int32_t min, int32_t max) {
    EdCheck(max > min);
    return min + int32_t(RandomGetU32() % (uint32_t(max) - uint32_t(min)));
}

// The factor is the largest float below 2^-32, so that the result stays below 1.
float RandomGetFloat() { return float(RandomGetU32()) * std::bit_cast<float>(0x2F7FFFFF); }
float RandomRange(float min, float max) { return min + RandomGetFloat() * (max - min); }

uint32_t RandomGetU15() {
    thread_local uint32_t t_state = 1;  // of a linear congruential generator
    t_state = t_state * 214013 + 2531011;
    return t_state >> 16 & 0x7FFF;
}

void RandomSeed(RandomPm& generator, uint32_t seed) {
    generator.seed = seed ? seed : kPmDefault;
    RandomReset(generator);
}
void RandomReset(RandomPm& generator) { generator.state = generator.seed; }

uint32_t RandomNext(RandomPm& generator) {
    // Differs from Park and Miller's generator, because objects on existing maps were placed with this one.
    const uint32_t state = (48271 * generator.state + generator.state / 44488) & 0x7FFFFFFF;
    return generator.state = state ? state : kPmDefault;
}

float RandomNextFloat(RandomPm& generator) {
    float value = float(RandomNext(generator)) * 0x1p-31f;
    return value < 1.0f ? value : kJustBelow1;  // the highest numbers are rounded up to 1
}

uint32_t RandomNextRange(RandomPm& generator, uint32_t first, uint32_t last) {
    uint32_t count = last - first + 1;  // 0: the full range of 32 bits
    uint32_t value = RandomNext(generator);
    return count ? first + value % count : value;
}
