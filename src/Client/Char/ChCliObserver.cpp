// For observers of a match: finds out which sides are close to the action.
#include <algorithm>

#include "Client/AgentViews.h"
#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

constexpr uint32_t kRankEveryMs = 5000;

std::optional<Vec2> Watched(const ObserverRanking& observer) {
    if (AgAgentExists(observer.agent)) return AgGetAgentPlace(observer.agent);
    if (const MapMarker* marker = ChCliGetMapMarker(observer.marker)) return marker->location.Place();
    return {};
}

bool TakesPart(const CharAgent& character) {
    return OwnerIsPlayer(character.owner) || character.npcFlags & (kCharHenchman | kCharHero) || character.isMinion;
}

// Returns what an agent adds to the score of its side. An agent that the observer watches or has selected decides the
// ranking almost alone.
float Interest(AgentId agent, Vec2 center) {
    constexpr float kClose = 1250, kNear = 2000;
    if (agent == ChCliMap().observer.agent || agent == Views().AvSelectGetExplicitTarget()) return 100;
    const Vec2 away = AgGetAgentPlace(agent) - center;
    const float distanceSquared = Vec2Dot(away, away);
    return distanceSquared <= kClose * kClose ? 1 : distanceSquared <= kNear * kNear ? 0.5f : 0.25f;
}

void OnFollowAgent(AgentId agent, uint32_t selects) {
    ChCliMap().observer.agent = agent;
    ChCliMap().observer.marker = 0;
    Views().AvSetControlledAgent(agent);
    ChCliObserverRank();
    if (selects) Views().AvSelectSetTarget(agent);
}

void OnFollowMarker(uint32_t marker, uint32_t) {
    if (!GameMsgRequire(ChCliGetMapMarker(marker))) return;
    ChCliMap().observer.agent = 0;
    ChCliMap().observer.marker = marker;
    Views().AvFollowMapMarker(marker);
    ChCliObserverRank();
    Views().AvSelectSetTarget(0);  // a marker can't be the target
}

constexpr MsgRecvDef kReceives[] = {
    R<173, OnFollowAgent, Agent, U8>,
    R<174, OnFollowMarker, U32, U8>,
};

}  // namespace

void ChCliObserverRegister() { GameMsgJoin({}, kReceives); }

void ChCliObserverRank() {
    ChCliMapState& map = ChCliMap();
    const std::optional<Vec2> center = Watched(map.observer);
    if (!center) return;  // no more rankings until OnFollowAgent or OnFollowMarker

    ChCliTable<float> scores;  // the score of each side that has players
    for (const auto& [number, player] : map.players)
        if (AgAgentExists(player.agent) && AgGetAgentAllegiance(player.agent))
            scores[AgGetAgentAllegiance(player.agent)] = 0;
    for (const auto& [agent, character] : ChCli().records) {
        if (!AgAgentExists(agent) || !TakesPart(character)) continue;
        if (float* score = ServiceFind(scores, AgGetAgentAllegiance(agent))) *score += Interest(agent, *center);
    }

    std::vector<uint32_t> sides;
    for (const auto& [side, score] : scores) sides.push_back(side);
    std::ranges::sort(sides, [&](uint32_t a, uint32_t b) { return scores[a] > scores[b]; });
    AgTimerScheduleServer(map.observer, AgGetServerTime() + kRankEveryMs);
    FrameBroadcast(kChCliSidesByInterest, sides);
}
