#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <vector>

#include "Engine/Event/EvtQueue.h"

namespace {

using Texts = std::vector<std::string>;

bool Add(EvtQueue& queue, const std::string& text) {
    return EvtQueueAdd(queue, EvtType::kMessage, {text.data(), uint32_t(text.size())});
}

Texts Read(EvtQueue& queue, size_t count = SIZE_MAX) {
    Texts texts;
    EvtQueueIter events(queue);
    for (EvtRecord event; texts.size() < count && events.Next(event);)
        texts.emplace_back(static_cast<const char*>(event.data), event.size);
    return texts;
}

TEST(EvtQueue, GivesBackEverySizeInOrder) {
    EvtQueue queue;
    Texts texts;
    for (int round = 0; round < 3; ++round) {
        for (size_t size : {0, 1, 5, 8, 3000, 8188, 9000, 12, 65535, 0})
            texts.emplace_back(size, char('a' + size % 26));
        for (const std::string& text : texts) EXPECT_TRUE(Add(queue, text));
        EXPECT_EQ(Read(queue), texts);
        EXPECT_TRUE(EvtQueueIsEmpty(queue));
    }
}

TEST(EvtQueue, KeepsUnreadEventsInFrontOfNewerOnes) {
    EvtQueue queue;
    for (const char* text : {"1", "2", "3"}) Add(queue, text);
    {
        EvtQueueIter events(queue);
        EvtRecord event;
        events.Next(event);
        Add(queue, "4");
        events.Next(event);
        events.PutBack();
    }
    EXPECT_EQ(Read(queue, 1), Texts{"2"});
    EXPECT_EQ(Read(queue), (Texts{"3", "4"}));
}

TEST(EvtQueue, EndsWithTheQuitEvent) {
    EvtQueue queue;
    EXPECT_TRUE(EvtQueueAdd(queue, EvtType::kQuit));
    EXPECT_FALSE(Add(queue, "late"));
    EXPECT_EQ(Read(queue).size(), 1u);
    EXPECT_FALSE(Add(queue, "later"));
}

TEST(EvtQueue, LosesNothingFromManyThreads) {
    constexpr uint32_t kThreads = 4;
    constexpr uint32_t kEach = 20'000;
    EvtQueue queue;
    std::vector<std::jthread> threads;
    for (uint32_t thread = 0; thread < kThreads; ++thread)
        threads.emplace_back([&queue, thread] {
            for (uint32_t i = 0; i < kEach; ++i)
                EvtQueueAdd(queue, EvtType::kMessage, {&thread, sizeof thread}, {{&i, sizeof i}});
        });
    uint32_t next[kThreads] = {};
    for (uint32_t total = 0; total < kThreads * kEach;) {
        EvtQueueIter events(queue);
        for (EvtRecord event; events.Next(event); ++total) {
            auto words = static_cast<const uint32_t*>(event.data);
            ASSERT_EQ(words[1], next[words[0]]++);
        }
    }
}

}  // namespace
