// Work on a thread of its own, for when it may never end, as with a service that hangs: nobody has to wait for it.
#pragma once

#include <future>
#include <thread>
#include <utility>

template <class Work>
auto RunAside(Work work) {
    std::packaged_task task(std::move(work));
    auto result = task.get_future();
    std::thread(std::move(task)).detach();
    return result;
}
