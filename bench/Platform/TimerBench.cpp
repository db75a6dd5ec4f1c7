// What a timer costs while others wait. "ns" is the time to create, move and destroy a timer. "growth" says how fast
// this time grows with the number of timers, compared with log n, and should stay below 1.

#include <benchmark/benchmark.h>

#include <chrono>
#include <cmath>
#include <vector>

#include "Base/rtl/Random.h"
#include "Platform/ExeTimer.h"

namespace {

int32_t RandomDelay() { return RandomRangeInt(1'000'000, 2'000'000'000); }

ExeTimer* Create() {
    ExeTimer* timer;
    ExeTimerCreate(
        timer, [](UserWord) { return kExeTimerNever; }, RandomDelay(), 0, nullptr);
    return timer;
}

double NanosecondsAmong(uint32_t others) {
    constexpr uint32_t kTimes = 100'000;
    std::vector<ExeTimer*> waiting(others);
    for (ExeTimer*& timer : waiting) timer = Create();
    auto start = std::chrono::steady_clock::now();
    for (uint32_t i = 0; i < kTimes; ++i) {
        // The new timer replaces a random old one, so that the memory of all timers is in use.
        ExeTimer*& timer = waiting[RandomGetU32() % others];
        ExeTimerDestroy(timer);
        timer = Create();
        ExeTimerSetDelay(timer, RandomDelay());
    }
    std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
    for (ExeTimer* timer : waiting) ExeTimerDestroy(timer);
    return time.count() / kTimes;
}

void TimerAmongOthers(benchmark::State& state) {
    auto others = uint32_t(state.range(0));
    double few = 0;
    double many = 0;
    for (auto _ : state) {
        few += NanosecondsAmong(1000);
        many += NanosecondsAmong(others);
    }
    state.counters["ns"] = many / double(state.iterations());
    state.counters["growth"] = many / few * std::log2(1000) / std::log2(others);
}
BENCHMARK(TimerAmongOthers)->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond);

}  // namespace
