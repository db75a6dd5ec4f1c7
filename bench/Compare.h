// Our speed beside another library's on the same data, in turns, so that a busy machine slows both.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <vector>

// The counter "speed" tells how many times as fast ours is. Medians: a single turn can be held up for any time.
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
    auto median = [](std::vector<Clock::duration>& times) {
        auto middle = times.begin() + ptrdiff_t(times.size() / 2);
        std::ranges::nth_element(times, middle);
        return double(middle->count());
    };
    state.counters["speed"] = median(theirTimes) / median(ourTimes);
}
