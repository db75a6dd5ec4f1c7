// Agents: everything that stands or moves in the map, by the number that the server gave it.
//
//     AgSetWorldBounds(mapRect);                   // before the server spawns anybody
//     AgWorldAdvanceSeconds(frameTime);            // every frame
//     if (AgAgentExists(id)) Draw(AgGetAgentLocation(id), AgGetAgentFacing(id));
//
// There are two of each agent. The one of the *server view* does what a message says at once, on a clock that only the
// server's ticks move. Its twin in the *client view* lives on frame time, a little behind, and follows the track that
// the first one leaves: that is the one to be seen, and the one that the queries here tell about. For the player's own
// agent it is the other way round: it goes ahead in the client view, and gives in only when the server plainly differs.
//
// Times are in ms and wrap around; angles are in radians, speeds in units a second. To name an agent that isn't there
// is fatal, but for AgAgentExists and AgGetAgentInfo. For the game thread.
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
void AgRegister();                   // the context slot and the messages; once, before the first context
void AgSetWorldBounds(Vec4 map);     // least x and y, then greatest
bool AgIsInsideWorld(Vec2 point);    // the map and a margin around it
void AgRemoveAllAgents(bool tells);  // false: their owners hear of it with the next notifications

// Time.
void AgWorldAdvance(uint32_t elapsedMs);
void AgWorldAdvanceSeconds(float elapsed);  // keeps what is less than a millisecond for the next frame
uint32_t AgGetServerTime();

// Where an agent is seen.
bool AgAgentExists(AgentId id);
AgLocation AgGetAgentLocation(AgentId id);
Vec2 AgGetAgentPlace(AgentId id);
Vec2 AgGetAgentFacing(AgentId id);
Vec2 AgGetAgentVelocity(AgentId id);
uint32_t AgGetAgentAllegiance(AgentId id);  // the tag of its side: four letters

// Where an agent looks, given the way that it goes. Other numbers, up to 15, leave it looking as it does.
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
    kAgFaceCarried = 9,  // the server moves it against its will: no prediction is measured against that
    kAgFacingModes = 16,
};

// Local control, ahead of the server. A parameter comes back with the notification that ends the move or the turn.
void AgAgentMoveTo(AgentId id, const AgLocation& goal, float speedFactor, uint32_t facingMode, uint32_t parameter);
void AgAgentFace(AgentId id, Vec2 direction, uint32_t facingMode);
void AgAgentTurnTo(AgentId id, uint32_t parameter, float heading, float rate);  // an infinite heading: without end
void AgAgentStopMove(AgentId id, uint32_t parameter);
void AgAgentStopTurn(AgentId id, uint32_t parameter);
void AgAgentRelease(AgentId id);  // it follows the server again
void AgResyncAll();               // everybody is put where the server has them
void AgRequestResync();           // from now on, the server's checks of positions aren't logged

// Kinds. Each has an owner, which keeps a record for each agent of the kind and is told what becomes of it.
enum class AgKind : uint32_t { kNone, kCharacter, kGadget, kPlainGadget, kItem, kActor, kLast = 8 };

enum class AgNotifyCode : uint32_t {
    kCreated,
    kRemoved,     // free the record; the agent is gone when the handler returns
    kAnnounced,   // by the server, with flags as the parameter
    kAllegiance,  // the parameter is the new tag
    kMoveEnded,   // short of its goal
    kArrived,     // `other` is the agent that it walked to, if it touched one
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
using AgKindHandler = void (*)(const AgNotifyRecord& notification);  // runs between updates, never inside one

// Asked before anything is made of a spawn. Without a handler in the answer the spawn is dropped.
struct AgKindEntry {
    AgKindHandler handler;
    void* record;
};
using AgKindCreator = AgKindEntry (*)(AgentId id, uint32_t kindValue, uint32_t allegiance);
void AgRegisterAgentKind(AgKind kind, AgKindCreator creator);  // from the factory of the owner's slot

// Known from the spawn until kRemoved has been handled; else kNone and null.
struct AgAgentInfo {
    AgKind kind;
    void* record;
};
AgAgentInfo AgGetAgentInfo(AgentId id);
