// Agent.h: the functions for the rest of the program.
#include <algorithm>
#include <cmath>

#include "Client/Agent/AgWorld.h"

namespace {

constexpr float kWorldMargin = 1024;
// For the player's own turns, in radians per second. The server may turn agents more slowly.
constexpr float kSlowestOwnTurn = kAgPi / 100, kFastestOwnTurn = 20 * kAgPi;

AgAgent& Seen(AgentId id) { return AgGetWorld().client[id]; }

}  // namespace

void AgRegister() {
    PropRegisterSlot(kPropAgents, [] { return reinterpret_cast<UserWord>(new AgWorld); });
    PropRegisterSlotDestroy(kPropAgents, [](UserWord world) { delete reinterpret_cast<AgWorld*>(world); });
    AgMsgRegister();
}

void AgSetWorldBounds(Vec4 map) {
    AgWorld& world = AgGetWorld();
    world.bounds = {map.x - kWorldMargin, map.y - kWorldMargin, map.z + kWorldMargin, map.w + kWorldMargin};
    for (AgView* view : {&world.server, &world.client}) {
        view->everybody.Reset(AgMapRectOver(world.bounds));
        view->blockers.Reset(AgMapRectOver(world.bounds));
        for (auto& agent : view->agents)
            if (agent && !agent->IsRemoved()) agent->EnterGrid();
    }
}

bool AgIsInsideWorld(Vec2 point) { return AgGetWorld().Clamp(point) == point; }

void AgRemoveAllAgents(bool notifiesAtOnce) {
    AgWorld& world = AgGetWorld();
    if (notifiesAtOnce) AgWorldAdvance(0);  // delivers what is queued, while the agents still exist
    for (AgView* view : {&world.server, &world.client})
        for (AgentId id = AgentId(view->agents.size()); id--;)
            if (AgAgent* agent = view->Find(id)) agent->MarkRemoved();
    if (notifiesAtOnce) AgWorldAdvance(0);  // delivers the removals
}

void AgWorldAdvance(uint32_t elapsedMs) {
    EdCheck(int32_t(elapsedMs) >= 0);
    AgWorld& world = AgGetWorld();
    uint32_t scaled = world.clockRate.AdvanceAndScale(elapsedMs);
    world.tracks.MoveAgentsAlongTracks();
    world.AdvanceView(world.client, scaled);
}

void AgWorldAdvanceSeconds(float elapsed) {
    AgClockRate& clockRate = AgGetWorld().clockRate;
    double ms = clockRate.fractionMs + double(elapsed) * 1000;
    double wholeMs = std::floor(ms + 0.5);
    clockRate.fractionMs = ms - wholeMs;
    AgWorldAdvance(uint32_t(wholeMs));
}

uint32_t AgGetServerTime() { return AgGetWorld().server.timer.Now(); }

bool AgAgentExists(AgentId id) { return AgGetWorld().client.Find(id); }
AgLocation AgGetAgentLocation(AgentId id) { return Seen(id).Position(); }
Vec2 AgGetAgentPlace(AgentId id) { return Seen(id).Position().Place(); }
Vec2 AgGetAgentFacing(AgentId id) { return Seen(id).FacingAt(Seen(id).Now()); }
Vec2 AgGetAgentVelocity(AgentId id) { return Seen(id).State().velocity; }
uint32_t AgGetAgentAllegiance(AgentId id) { return Seen(id).State().allegiance; }

void AgAgentMoveTo(AgentId id, const AgLocation& goal, float speedFactor, uint32_t facingMode, uint32_t idToReport) {
    EdCheck(AgAgentExists(id) && AgIsInsideWorld(goal.Place()));
    AgGetWorld().tracks.TakeControl(id);
    Seen(id).SetNextMoveStyle({speedFactor, facingMode % kAgFacingModes});
    Seen(id).MoveToGoal(goal, 0, idToReport);
}

void AgAgentFace(AgentId id, Vec2 direction, uint32_t facingMode) {
    EdCheck(AgAgentExists(id) && facingMode < kAgFacingModes);
    AgGetWorld().tracks.TakeControl(id);
    Seen(id).SetFacingByMode(direction, facingMode);
}

void AgAgentTurnTo(AgentId id, uint32_t idToReport, float heading, float rate) {
    EdCheck(AgAgentExists(id) && AgIsHeadingOrInfinite(heading) && rate > 0);
    Seen(id).Turn(heading, std::clamp(rate, kSlowestOwnTurn, kFastestOwnTurn), idToReport);
}

void AgAgentStopMove(AgentId id, uint32_t idToReport) {
    if (!Seen(id).IsRemoved()) Seen(id).StopMove(idToReport);
}

void AgAgentStopTurn(AgentId id, uint32_t idToReport) {
    if (!Seen(id).IsRemoved()) Seen(id).StopTurn(idToReport);
}

void AgAgentRelease(AgentId id) {
    Seen(id);  // fatal if there is no such agent
    AgGetWorld().tracks.ReleaseControl(id);
}
void AgResyncAll() { AgGetWorld().tracks.MoveAllToServer(); }
void AgRequestResync() { AgGetWorld().hasMismatchedPaths = true; }

void AgRegisterAgentKind(AgKind kind, AgKindCreator creator) {
    EdCheck(kind != AgKind::kNone && kind <= AgKind::kLast);
    AgGetWorld().creators[uint32_t(kind)] = creator;
}

AgAgentInfo AgGetAgentInfo(AgentId id) {
    AgWorld& world = AgGetWorld();
    const AgAgent* agent = world.server.FindEvenRemoved(id);
    return agent ? AgAgentInfo{agent->State().kind, world.notify.RecordOf(id)} : AgAgentInfo{};
}
