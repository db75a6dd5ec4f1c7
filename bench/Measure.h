// Measures what something costs on a machine that does other things, too.
#pragma once

#include <algorithm>
#include <ctime>
#include <vector>

// The processor time of this thread, in microseconds.
inline double Now() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return 1e6 * double(time.tv_sec) + 1e-3 * double(time.tv_nsec);
}

template <class Action>
double CostOf(Action action) {
    const double start = Now();
    action();
    return Now() - start;
}

// We use the median of several measurements, because other programs can delay a single one for any length of time.
template <class T>
T Median(std::vector<T> values) {
    const auto middle = values.begin() + ptrdiff_t(values.size() / 2);
    std::ranges::nth_element(values, middle);
    return *middle;
}
template <class Action>
double MedianCost(size_t turns, Action action) {
    std::vector<double> costs(turns);
    for (double& cost : costs) cost = CostOf(action);
    return Median(std::move(costs));
}
