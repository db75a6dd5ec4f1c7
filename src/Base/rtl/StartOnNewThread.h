// Runs `work` on a separate thread. This is for work that may never end, such as a call to a service that hangs: the
// caller decides how long to wait for the result.
#pragma once

#include <future>
#include <thread>
#include <utility>

template <class Work>
auto StartOnNewThread(Work work) {
    std::packaged_task task(std::move(work));
    auto result = task.get_future();
    std::thread(std::move(task)).detach();
    return result;
}
