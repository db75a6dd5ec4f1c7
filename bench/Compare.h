// Our speed beside another library's on the same data, in turns, so that a busy machine slows both.
#pragma once

#include <benchmark/benchmark.h>

#include <chrono>

// The counter "speed" tells how many times as fast ours is.
template <class Ours, class Theirs>
void Compare(benchmark::State& state, Ours ours, Theirs theirs) {
    using Clock = std::chrono::steady_clock;
    Clock::duration ourTime{}, theirTime{};
    for (auto _ : state) {
        Clock::time_point start = Clock::now();
        ours();
        Clock::time_point middle = Clock::now();
        theirs();
        ourTime += middle - start;
        theirTime += Clock::now() - middle;
    }
    state.counters["speed"] = double(theirTime.count()) / double(ourTime.count());
}
