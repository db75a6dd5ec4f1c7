// The server's messages about agents. Moves only change the server view. The client view follows it later, along the
// tracks (AgTrack.h).
#include "Base/rtl/Log.h"
#include "Client/Agent/AgWorld.h"
#include "Net/Client/GameMsg.h"

namespace {

using namespace MsgTable;

constexpr uint16_t kTicksStayAway = 11, kTicksAreBack = 12;
using Sends = SendTable<S<kTicksStayAway>, S<kTicksAreBack>>;

constexpr float kSlowestServerTurn = 0.001f;    // radians per second
constexpr uint32_t kLongestTickMs = 3'600'000;  // a limit, because repeating events fire many times in a long tick

// The agent that a message is about, in the server view and in the client view. Both pointers are null if the message
// isn't valid. The destructor tells the owners of agents what has changed.
class Twins {
public:
    explicit Twins(AgentId id, bool areValuesValid = true, const char* handler = __builtin_FUNCTION())
        : server(AgGetWorld().server.Find(id)), client(AgGetWorld().client.Find(id)) {
        if (!GameMsgRequire(server && areValuesValid, handler)) server = client = nullptr;
    }
    ~Twins() { AgGetWorld().notify.DeliverQueued(); }

    void ForBoth(auto change) const {
        if (server) {
            change(*server);
            change(*client);
        }
    }
    // Changes only the server view if the player controls the agent, or was the last to do so.
    void ForBothUnlessLocal(auto change) const {
        if (!server) return;
        change(*server);
        if (!AgGetWorld().tracks.IsOrWasControlled(server->State().id)) change(*client);
    }

    AgAgent *server, *client;
};

bool IsMeasure(float number) { return number >= 0 && IsSane(number); }

bool IsValid(const AgAgentState& agent) {
    auto isUnsetOrAhead = [](uint32_t time) { return !time || !TimeBefore()(time, AgGetServerTime()); };
    bool isMoveValid =
        !agent.arrivalTime || (agent.style.IsValid() && IsSane(agent.velocity) && AgIsInsideWorld(agent.goal.Place()) &&
                               AgIsInsideWorld(agent.destination.Place()));
    return agent.id && AgIsInsideWorld(agent.location.Place()) && IsMeasure(agent.speed) &&
           IsMeasure(agent.radiusForFriends) && agent.radiusForFriends <= agent.radius &&
           isUnsetOrAhead(agent.arrivalTime) && isUnsetOrAhead(agent.turnEndTime) && isMoveValid;
}

void OnTick(uint32_t elapsedMs) {
    AgGetWorld().OnServerTick(elapsedMs);
    AgGetWorld().notify.DeliverQueued();  // what the last handlers have posted
}

void OnSetClock(uint32_t now) { AgGetWorld().RebaseClocks(now); }

// The message about a new agent, with its fields in order.
struct Spawn {
    AgentId id;
    uint32_t kindValue, kind, flags;
    Vec2 point;
    uint32_t plane;
    Vec2 facing;
    uint32_t facingMode;
    float speed, speedFactor, radius;
    uint32_t allegiance;
    float radiusForFriends;
    uint32_t arrivalTime, turnEndTime, stateTime;
    // The remaining fields are only valid if the agent is moving.
    uint32_t detours;
    Vec2 velocity, goal;
    uint32_t goalPlane;
    AgentId target;
    Vec2 destination;
    uint32_t destinationPlane;
};
using Kind = Below<uint32_t(AgKind::kLast) + 1, U8>;
using SpawnFields = Struct<Spawn, Agent, U32, Kind, U8, Point, U16, Sane<Point>, U8, Float, Float, Sane<Float>, U32,
                           Float, U32, U32, U32, U32, Point, Point, U16, Id, Point, U16>;

void OnSpawn(const Spawn& told) {
    AgAgentState agent = {told.id,
                          told.kindValue,
                          AgKind(told.kind),
                          told.flags,
                          AgLocationAt(told.point, told.plane),
                          told.facing,
                          {told.speedFactor, told.facingMode},
                          told.speed,
                          told.radius,
                          told.radiusForFriends,
                          told.allegiance,
                          told.stateTime,
                          told.turnEndTime,
                          told.arrivalTime};
    if (told.arrivalTime) {
        agent.detours = told.detours;
        agent.velocity = told.velocity;
        agent.goal = AgLocationAt(told.goal, told.goalPlane);
        agent.target = told.target;
        agent.destination = AgLocationAt(told.destination, told.destinationPlane);
    }
    AgWorld& world = AgGetWorld();
    world.notify.DeliverUntilEmpty();  // deletes the previous agent with this id, if its owner still has to be notified
    const AgKindCreator create = world.creators[told.kind];
    if (!GameMsgRequire(IsValid(agent) && create && !world.server.FindEvenRemoved(told.id))) return;
    AgOwner owner = create(told.id, told.kindValue, told.allegiance);
    if (!GameMsgRequire(owner.handler)) return;
    world.Create(agent, owner);
    world.notify.DeliverQueued();
}

void OnRemove(AgentId id) {
    Twins(id).ForBoth([](AgAgent& agent) { agent.MarkRemoved(); });
}

void OnAnnounce(AgentId id, uint32_t flags) {
    if (!id) return AgRemoveAllAgents(false);  // 0 stands for all agents: they are gone
    AgWorld& world = AgGetWorld();
    if (const AgAgent* agent = world.server.Find(id)) {
        world.notify.Post(AgNotifyCode::kAnnounced, *agent, agent, flags);
        world.notify.DeliverQueued();
    }
}

void OnCheckPosition(AgentId id, uint32_t checksum) {
    Twins twins(id);
    if (twins.server && twins.server->PositionChecksum() != checksum && !AgGetWorld().hasMismatchedPaths)
        LogPrintf(kLogProblem, "Agent %u position out of sync with server", id);
}

void OnKindValue(AgentId id, uint32_t value) {
    Twins(id).ForBoth([&](AgAgent& agent) { agent.SetKindValue(value); });
}

void OnFace(AgentId id, Vec2 moveDirection, uint32_t facingMode) {
    Twins(id).ForBothUnlessLocal([&](AgAgent& agent) { agent.SetFacingByMode(moveDirection, facingMode); });
}

void OnFlags(AgentId id, uint32_t flags) {
    const AgAgent* known = AgGetWorld().server.Find(id);
    // An agent can't become an obstacle, or stop being one, while it moves.
    bool changesDuringMove = known && known->IsMoving() && (known->State().flags ^ flags) & kAgNeverBlocks;
    Twins(id, !changesDuringMove).ForBoth([&](AgAgent& agent) { agent.SetFlags(flags); });
}

void OnSpeed(AgentId id, float speed) {
    Twins(id, IsMeasure(speed)).ForBoth([&](AgAgent& agent) { agent.SetSpeed(speed); });
}

void OnStop(AgentId id) {
    Twins(id).ForBoth([](AgAgent& agent) { agent.StopMove(); });
}

// Refuses agents without a style. Items and gadgets are spawned without one, so the server has to send it before it
// moves them.
void OnMoveToAgent(AgentId id, Vec2 goal, uint32_t plane, uint32_t idToReport, AgentId target) {
    const AgAgent* known = AgGetWorld().server.Find(id);
    bool canMove = known && known->State().style.IsValid();
    if (Twins twins(id, canMove && AgIsInsideWorld(goal)); twins.server)
        twins.server->MoveToGoal(AgLocationAt(goal, plane), target, idToReport);
}

void OnMove(AgentId id, Vec2 goal, uint32_t plane, uint32_t idToReport) {
    OnMoveToAgent(id, goal, plane, idToReport, 0);
}

void OnMoveStyle(AgentId id, float speedFactor, uint32_t facingMode) {
    AgMoveStyle style = {speedFactor, facingMode};
    if (Twins twins(id, style.IsValid()); twins.server) twins.server->SetNextMoveStyle(style);
}

void OnPlace(AgentId id, Vec2 point, uint32_t plane) {
    Twins twins(id, AgIsInsideWorld(point));
    if (twins.server) AgAgentRelease(id);
    twins.ForBoth([&](AgAgent& agent) { agent.Place(AgLocationAt(point, plane)); });
}

void OnStopTurn(AgentId id) {
    Twins(id).ForBothUnlessLocal([](AgAgent& agent) { agent.StopTurn(); });
}

void OnTurn(AgentId id, float heading, float rate) {
    Twins twins(id, AgIsHeadingOrInfinite(heading) && rate >= kSlowestServerTurn);
    twins.ForBothUnlessLocal([&](AgAgent& agent) { agent.Turn(heading, rate); });
}

void OnAllegiance(AgentId id, uint32_t tag) {
    Twins(id).ForBoth([&](AgAgent& agent) { agent.SetAllegiance(tag); });
}

constexpr MsgRecvDef kReceives[] = {
    R<31, OnTick, Below<kLongestTickMs + 1, U32>>,
    R<32, OnSetClock, U32>,
    R<33, OnSpawn, SpawnFields>,
    R<34, OnRemove, Agent>,
    R<35, OnAnnounce, Agent, U32>,
    R<36, OnCheckPosition, Agent, U32>,
    R<37, OnKindValue, Agent, U32>,
    R<38, OnFace, Agent, Sane<Point>, U8>,
    R<39, OnFlags, Agent, U8>,
    R<40, OnSpeed, Agent, Float>,
    R<41, OnStop, Agent>,
    R<42, OnMove, Agent, Point, U16, U16>,
    R<43, OnMoveToAgent, Agent, Point, U16, U16, Agent>,
    R<44, OnMoveStyle, Agent, Float, U8>,
    R<45, OnPlace, Agent, Point, U16>,
    R<46, OnStopTurn, Agent>,
    R<47, OnTurn, Agent, FloatBits, Sane<FloatBits>>,
    R<48, OnAllegiance, Agent, U32>,
};

}  // namespace

void AgMsgRegister() { GameMsgJoin(Sends::kRows, kReceives); }

void AgSendTicksStalled(bool areStalled) {
    if (areStalled)
        GameMsgSend<Sends, kTicksStayAway>();
    else
        GameMsgSend<Sends, kTicksAreBack>();
}
