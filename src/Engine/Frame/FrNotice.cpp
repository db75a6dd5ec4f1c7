#include "Engine/Frame/FrNotice.h"

#include <unordered_map>

#include "Engine/Frame/FrMessageScope.h"

namespace {

using Subscription = NoticeListener::Subscription;
using Subscriptions = List<Subscription, &Subscription::ofCode>;
std::unordered_map<uint32_t, Subscriptions> s_subscriptions;  // by code

}  // namespace

// Takes the next subscription from the list only after each call, because a call may end other subscriptions.
void FrameBroadcastCode(uint32_t code, const void* data, void* result) {
    auto found = s_subscriptions.find(code);
    if (found == s_subscriptions.end()) return;
    const FrMessageScope scope;
    Subscriptions& served = found->second;
    Subscriptions waiting;
    waiting.Splice(served.First(), served.Last());
    while (Subscription* subscription = waiting.First()) {
        served.InsertLast(subscription);
        const NoticeListener::Call call = subscription->call;  // a copy: the call may end the subscription
        call(data, result);
    }
}

Subscription* NoticeListener::Find(uint32_t code) const {
    for (Subscription* subscription : m_subscriptions)
        if (subscription->code == code) return subscription;
    return nullptr;
}

void NoticeListener::ListenToCode(uint32_t code, Call call) {
    Subscription* subscription = Find(code);
    if (!subscription) {
        subscription = new Subscription{code};
        m_subscriptions.InsertLast(subscription);
        s_subscriptions[code].InsertLast(subscription);
    }
    subscription->call = std::move(call);
}

void NoticeListener::ForgetCode(uint32_t code) { delete Find(code); }

void NoticeListener::ForgetAll() {
    while (Subscription* subscription = m_subscriptions.First()) delete subscription;
}
