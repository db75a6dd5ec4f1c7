#include "Client/Agent/AgWorld.h"

#include <algorithm>

#include "Base/rtl/Assign.h"

namespace {

constexpr uint32_t kStallMs = 1250;     // the client view slows down after this time without a tick
constexpr uint32_t kSlowDownMs = 2000;  // how long the slowing client view takes to stop
constexpr uint32_t kEvenRate = 32;      // at this rate, the client view keeps up with real time

// How far the client view may be behind the server view before it speeds up, slows down or jumps.
constexpr int32_t kHurryAboveMs = 250, kDawdleBelowMs = -50;
constexpr int32_t kLeapAboveMs = 1000, kLeapBelowMs = -10'000;

}  // namespace

uint32_t AgClockRate::AdvanceAndScale(uint32_t elapsedMs) {
    sinceTickMs = std::min(sinceTickMs + elapsedMs, kStallMs + kSlowDownMs);
    bool isStalled = sinceTickMs >= kStallMs;
    if (Assign(wasStalled, isStalled)) AgSendTicksStalled(isStalled);

    uint32_t rate = kEvenRate;
    if (isStalled)
        rate -= kEvenRate * (sinceTickMs - kStallMs) / kSlowDownMs;
    else if (behindMs > kHurryAboveMs)
        ++rate;
    else if (behindMs < kDawdleBelowMs)
        --rate;
    uint32_t scaled = remainder + elapsedMs * rate;
    remainder = scaled % kEvenRate;
    return scaled / kEvenRate;
}

Vec2 AgWorld::Clamp(Vec2 point) const {
    return {std::clamp(point.x, bounds.x, bounds.z), std::clamp(point.y, bounds.y, bounds.w)};
}

void AgWorld::Create(AgAgentState state, AgOwner owner) {
    ++agentCount;
    tracks.Add(state.id);
    notify.Register(state.id, owner);
    for (AgView* view : {&server, &client}) {
        // Converts the times from the server view's clock, except `stateTime`.
        for (uint32_t* time : {&state.arrivalTime, &state.turnEndTime})
            if (*time) *time = AgNonzeroTime(*time + view->timer.Now() - server.timer.Now());
        if (state.id >= view->agents.size()) view->agents.resize(state.id + 1);
        EdCheck(!view->agents[state.id]);
        view->agents[state.id] = std::make_unique<AgAgent>(*view, state);
        view->agents[state.id]->EnterGrid();
    }
    notify.Post(AgNotifyCode::kCreated, server[state.id]);
}

void AgWorld::Delete(AgentId id) {
    for (AgView* view : {&server, &client}) {
        EdCheck((*view)[id].IsRemoved());
        view->agents[id].reset();
    }
    tracks.Forget(id);
    if (--agentCount) return;
    // The world is empty, for example between two maps. The next tick sets the other values of `clockRate`.
    clockRate.remainder = 0;
    clockRate.wasStalled = false;
}

void AgWorld::AdvanceView(AgView& view, uint32_t ms) {
    view.timer.Advance(ms, [] { AgGetWorld().notify.DeliverQueued(); });
}

void AgWorld::OnServerTick(uint32_t elapsedMs) {
    AdvanceView(server, elapsedMs);
    clockRate.sinceTickMs = 0;
    clockRate.behindMs = int32_t(server.timer.Now() - client.timer.Now());
    // The client's clock can't be set back. If it is far ahead, it is advanced until it wraps around to the right time:
    // by half of its range now, and by the rest at the next tick.
    if (clockRate.behindMs < kLeapBelowMs) clockRate.behindMs = INT32_MAX;
    if (clockRate.behindMs > kLeapAboveMs) {
        const auto leap = uint32_t(clockRate.behindMs);
        clockRate.behindMs = 0;
        AdvanceView(client, leap);
    }
}

void AgWorld::RebaseClocks(uint32_t now) {
    notify.DeliverUntilEmpty();
    clockRate.behindMs = 0;
    clockRate.sinceTickMs = 0;
    client.timer.RebaseClock(now);
    server.timer.RebaseClock(now);
}
