#include <gtest/gtest.h>

#include <atomic>
#include <thread>
#include <vector>

#include "Host/HostThread.h"

namespace {

TEST(HostEvent, FreesOneWaiterForEachTimeItIsSet) {
    HostEvent* event = HostEventCreate(false);
    std::atomic<int> freed = 0;
    std::vector<std::thread> waiters;
    for (int i = 0; i < 3; ++i)
        waiters.emplace_back([&] {
            HostEventWait(event, kHostNoLimit);
            ++freed;
        });
    for (int i = 1; i <= 3; ++i) {
        HostEventSet(event);
        while (freed < i) std::this_thread::yield();
        EXPECT_EQ(freed, i);
    }
    for (std::thread& waiter : waiters) waiter.join();
    EXPECT_FALSE(HostEventWait(event, 1));

    HostEventSet(event);
    HostEventSet(event);
    EXPECT_TRUE(HostEventWait(event, 0));
    EXPECT_FALSE(HostEventWait(event, 0)) << "sets that nobody waited for don't add up";
    HostEventClose(event);
}

}  // namespace
