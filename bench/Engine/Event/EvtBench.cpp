// What it costs to bring an event from another thread to its handler. "ratio" compares this with a push and a pop on a
// std::deque behind a mutex, and should stay below 3.

#include <benchmark/benchmark.h>

#include <chrono>
#include <deque>
#include <mutex>
#include <optional>
#include <thread>

#include "Engine/Event/EvtContext.h"

namespace {

constexpr uint32_t kCount = 1'000'000;

struct Message {
    uint64_t words[4];
};
uint64_t s_received;

// Another thread sends the messages. This thread receives them until all have arrived.
template <class Put, class Take>
double Seconds(Put put, Take take) {
    auto start = std::chrono::steady_clock::now();
    s_received = 0;
    std::jthread producer([&] {
        for (uint32_t i = 0; i < kCount; ++i) put(Message{{1, i, 0, 0}});
    });
    while (s_received < kCount) take();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double SecondsOfEvents() {
    static EvtContext s_context;
    EvtHandler receive = [](const EvtInfo&, const void* data) {
        s_received += static_cast<const Message*>(static_cast<const EvtMessage*>(data)->Data())->words[0];
    };
    EvtHandlerListAdd(s_context.handlers, EvtType::kMessage, receive, 0);
    double seconds = Seconds([](const Message& message) { EvtPost(&s_context, 1, 2, &message, sizeof message); },
                             [] { EvtDispatchQueued(s_context); });
    EvtHandlerListRemove(s_context.handlers, EvtType::kMessage, receive);
    return seconds;
}

double SecondsOfDeque() {
    std::mutex lock;
    std::deque<Message> messages;
    auto push = [&](const Message& message) {
        std::lock_guard hold(lock);
        messages.push_back(message);
    };
    auto pop = [&] {
        std::lock_guard hold(lock);
        if (messages.empty()) return;
        s_received += messages.front().words[0];
        messages.pop_front();
    };
    return Seconds(push, pop);
}

void EventFromAnotherThread(benchmark::State& state) {
    double events = 0;
    double deque = 0;
    for (auto _ : state) {
        events += SecondsOfEvents();
        deque += SecondsOfDeque();
    }
    state.counters["ns"] = events / double(state.iterations()) / kCount * 1e9;
    state.counters["ratio"] = events / deque;
}
BENCHMARK(EventFromAnotherThread)->Unit(benchmark::kMillisecond)->Iterations(10);

}  // namespace
