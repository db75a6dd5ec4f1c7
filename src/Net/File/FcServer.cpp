#include "Net/File/FcServer.h"

#include <algorithm>

namespace {

constexpr uint32_t kGoodLatencyMs = 200;  // a server this fast is chosen without waiting for others
constexpr uint32_t kLatencyGainMs = 50;   // a server must be this much faster to replace the current one

// Whether the list has had its chance: one of its servers is ready, or two have kept us waiting for some time.
bool IsSettled(const FcServerList& list, uint32_t now) {
    constexpr uint32_t kPatienceMs = 3000;
    uint32_t total = 0, waitedFor = 0;
    for (const FcServer* server : list) {
        if (server->latency) return true;
        const uint32_t waitedMs = now - server->lastAttempt;
        ++total;
        if (waitedMs > kPatienceMs && waitedMs < kFcRetryMs) ++waitedFor;  // later, the next attempt is due
    }
    return waitedFor >= std::min(total, 2u);
}

}  // namespace

FcServer* FcServerFindBetter(const FcServerLists& lists, const FcServer* current, uint32_t now) {
    FcServer* best = nullptr;
    for (const FcServerList& list : lists)
        for (FcServer* server : list)
            if (server->latency && (!best || *server->latency < *best->latency)) best = server;
    if (!best || best == current) return nullptr;
    if (*best->latency >= kGoodLatencyMs)
        for (const FcServerList& list : lists)
            if (!IsSettled(list, now)) return nullptr;
    if (current && *current->latency < *best->latency + kLatencyGainMs) return nullptr;
    return best;
}
