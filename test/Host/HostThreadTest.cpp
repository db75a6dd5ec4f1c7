#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "Host/HostThread.h"

namespace {

TEST(HostEvent, WakesAllWaitingThreads) {
    HostEvent* event = HostEventCreate();
    std::vector<std::thread> waiters;
    for (int i = 0; i < 3; ++i) waiters.emplace_back([&] { EXPECT_TRUE(HostEventWait(event, kHostNoLimit)); });
    EXPECT_FALSE(HostEventWait(event, 5));
    HostEventSet(event);
    for (std::thread& waiter : waiters) waiter.join();
    EXPECT_TRUE(HostEventWait(event, 0));
    HostEventClose(event);
}

}  // namespace
