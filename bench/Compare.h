// Our speed beside another library's on the same data, in turns, so that a busy machine slows both.
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>

#include "bench/Measure.h"

// The counter "speed" tells how many times as fast ours is.
template <class Ours, class Theirs>
void Compare(benchmark::State& state, Ours ours, Theirs theirs) {
    using Clock = std::chrono::steady_clock;
    std::vector<Clock::duration> ourTimes, theirTimes;
    for (auto _ : state) {
        Clock::time_point start = Clock::now();
        ours();
        Clock::time_point middle = Clock::now();
        theirs();
        ourTimes.push_back(middle - start);
        theirTimes.push_back(Clock::now() - middle);
    }
    state.counters["speed"] = double(Median(theirTimes).count()) / double(Median(ourTimes).count());
}
