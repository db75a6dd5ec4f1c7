// Compares our speed with another library's on the same data. The two take turns, so that a busy machine slows both.
#pragma once

#include <benchmark/benchmark.h>

#include "bench/Measure.h"

// The counter "speed" is the time of `theirs`, divided by that of `ours`.
template <class Ours, class Theirs>
void Compare(benchmark::State& state, Ours ours, Theirs theirs) {
    std::vector<double> ourCosts, theirCosts;
    for (auto _ : state) {
        ourCosts.push_back(CostOf(ours));
        theirCosts.push_back(CostOf(theirs));
    }
    state.counters["speed"] = Median(theirCosts) / Median(ourCosts);
}
