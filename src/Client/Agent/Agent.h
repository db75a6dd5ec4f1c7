// Agents: everything that stands or moves on the map, identified by the numbers that the server gives them.
//
//     AgSetWorldBounds(mapRect);                   // before the server spawns anybody
//     AgWorldAdvanceSeconds(seconds);              // every frame
//     if (AgAgentExists(id)) Draw(AgGetAgentLocation(id), AgGetAgentFacing(id));
//
// Each agent exists twice. In the *server view*, it obeys each message at once, on a clock that only the server's ticks
// advance. Its twin in the *client view* runs on frame time, a little behind, and follows the track that the server
// view leaves. The twin is what the player sees, and what the queries here return. For the player's own agent it is the
// other way round: it moves first in the client view, and is corrected only if the server clearly disagrees.
// Times are in ms and wrap around. Angles are in radians, speeds in units per second. Only AgAgentExists and
// AgGetAgentInfo take the id of an agent that doesn't exist; for the other functions, that is a fatal error. Only for
// the game thread.
#pragma once

#include <limits>

#include "Engine/Services/MapPoint.h"

using AgentId = uint32_t;  // 0: nobody

constexpr float kAgInfinity = std::numeric_limits<float>::infinity();

using AgLocation = MapPoint;
constexpr AgLocation kAgNowhere = {kAgInfinity, kAgInfinity, 0};
constexpr bool AgIsSomewhere(const AgLocation& where) { return where.x != kAgInfinity || where.y != kAgInfinity; }
constexpr AgLocation AgLocationAt(Vec2 point, uint32_t plane) { return {point.x, point.y, plane}; }

// The world.
void AgRegister();                            // call this once, before the first context is created
void AgSetWorldBounds(Vec4 map);              // least x and y, then greatest
bool AgIsInsideWorld(Vec2 point);             // the map and a margin around it
void AgRemoveAllAgents(bool notifiesAtOnce);  // false: the owners are notified with the next update

// Time.
void AgWorldAdvance(uint32_t elapsedMs);
void AgWorldAdvanceSeconds(float elapsed);  // keeps the fraction of a millisecond for the next frame
uint32_t AgGetServerTime();

// Agents as the player sees them.
bool AgAgentExists(AgentId id);
AgLocation AgGetAgentLocation(AgentId id);
Vec2 AgGetAgentPlace(AgentId id);  // the location without its plane
Vec2 AgGetAgentFacing(AgentId id);
Vec2 AgGetAgentVelocity(AgentId id);
uint32_t AgGetAgentAllegiance(AgentId id);  // a tag of four letters; agents with the same tag are friends

// Which way an agent moves, as seen from where it looks: with kAgFaceLeft it steps to its left. Other values up to 15
// leave its facing unchanged.
enum AgFacingMode : uint32_t {
    kAgFaceUnchanged = 0,
    kAgFaceForward = 1,
    kAgFaceForwardLeft = 2,
    kAgFaceForwardRight = 3,
    kAgFaceBackward = 4,
    kAgFaceBackwardLeft = 5,
    kAgFaceBackwardRight = 6,
    kAgFaceLeft = 7,
    kAgFaceRight = 8,
    kAgFaceCarried = 9,  // the server moves the agent against the player's will; this isn't a wrong prediction
    kAgFacingModes = 16,
};

// Local control: these calls move the player's own agent before the server does. `idToReport` comes back as the
// parameter of the notification about the end of the move or the turn.
void AgAgentMoveTo(AgentId id, const AgLocation& goal, float speedFactor, uint32_t facingMode, uint32_t idToReport);
void AgAgentFace(AgentId id, Vec2 direction, uint32_t facingMode);
void AgAgentTurnTo(AgentId id, uint32_t idToReport, float heading, float rate);  // infinite `heading`: it keeps turning
void AgAgentStopMove(AgentId id, uint32_t idToReport);
void AgAgentStopTurn(AgentId id, uint32_t idToReport);
void AgAgentRelease(AgentId id);  // the agent follows the server again
void AgResyncAll();               // moves all agents to where the server has them
// Stops logging that positions differ from those of the server. Call this if the map's paths aren't those of the
// server, because positions will then differ, too.
void AgRequestResync();

// Kinds of agents. Each kind has an owner, which keeps a record for each of its agents, and is notified of what happens
// to them. Kinds 6 to 8 have no owner.
enum class AgKind : uint32_t { kNone, kCharacter, kGadget, kPlainGadget, kItem, kActor, kLast = 8 };

enum class AgNotifyCode : uint32_t {
    kCreated,
    kRemoved,     // free the record; the agent is deleted when the handler returns
    kAnnounced,   // the parameter's flags say whether this is the player's own agent, and whether the game begins
    kAllegiance,  // the parameter is the new tag
    kMoveEnded,   // before the agent reached the goal
    kArrived,     // `other`: the agent that the move was aimed at, if touching it ended the move
    kTurnStopped,
    kTurnCompleted,
};
struct AgNotifyRecord {
    AgNotifyCode code;
    AgentId agent;
    AgKind kind;
    void* record;
    AgentId other;
    AgKind otherKind;
    void* otherRecord;
    uint32_t parameter;
};
using AgKindHandler = void (*)(const AgNotifyRecord& notification);  // called between updates, never during one

// What a kind's owner returns when an agent is about to be created. Without a handler, the agent isn't created.
// `kindValue` is meant for the owner: a gadget's is its type.
struct AgOwner {
    AgKindHandler handler;
    void* record;
};
using AgKindCreator = AgOwner (*)(AgentId id, uint32_t kindValue, uint32_t allegiance);
void AgRegisterAgentKind(AgKind kind, AgKindCreator creator);  // call this when the owner's context slot is created

// What an agent is, and its owner's record. Before the agent's spawn, and after kRemoved has been handled, `kind` is
// kNone and `record` is null.
struct AgAgentInfo {
    AgKind kind;
    void* record;
};
AgAgentInfo AgGetAgentInfo(AgentId id);
