// The record of an agent that is a character. For the player's character, it also does the walking and turning.
#pragma once

#include "Client/Agent/AgTimer.h"
#include "Client/Char/ChCli.h"
#include "Const/ConstEffect.h"
#include "Const/ConstItem.h"

constexpr float kCharTurnRate = 2.0943952f;  // radians per second, at most: 120°

// Walks and turns the player's character ahead of the server.
class CharMover final : AgTimerEntry {
public:
    explicit CharMover(const struct CharAgent& character) : m_character(character) {}

    // MoveDirection and MoveToPoint return false if the character can't move even one step.
    bool MoveDirection(const AgLocation& from, Vec2 direction, Vec2 offset, AgFacingMode facing);
    bool MoveToPoint(const AgLocation& point);
    void CancelMoveAndFollowServer();  // for example because the server leads it to a target
    void Turn(float speedFraction);    // -1 to 1; 0 ends the turn
    void EndKeyTurn();                 // ends a turn by keys, for example after a knock-down
    void SetWantedFacing(Vec2 direction);
    void FollowWantedFacing(bool isOn);
    void ScheduleTurnToWantedFacing();

    void OnCornerReached(uint32_t leg);
    void EndWay();

    Vec2 wantedFacing = {};

private:
    enum Task : uint32_t { kTurnToWantedFacing, kFaceMoveDirection, kTasks };
    void ScheduleWithin(Task task, uint32_t ms);
    void OnDue() override;
    void TurnToWantedFacing();
    void FaceMoveDirection();
    void StartFacingMoveDirection();

    bool SetWayUnlessTooShort(const AgLocation& from, std::span<const AgLocation> way);
    void WalkToNextCorner(const AgLocation& from);
    void FollowServer();
    void SendTurn(float heading, float speedFraction);

    const CharAgent& m_character;
    std::vector<AgLocation> m_waypoints;
    uint32_t m_leg = 0;        // the number of the current leg of the way
    Vec2 m_keyDirection = {};  // the direction of a move by keys; 0: there is none
    AgFacingMode m_keyFacing = kAgFaceForward;
    bool m_followsPath = true;
    float m_speedFactor = 1;
    float m_keyTurnFraction = 0;  // the speed of a turn by keys; 0: there is none
    // The latest turn that was sent to the server. A move ends every turn, and sets m_sentTurnFraction to 0.
    float m_sentHeading = 0, m_sentTurnFraction = 0;
    bool m_followsWantedFacing = false;
    uint32_t m_scheduledTasks = 0;            // a bit for each Task that is scheduled
    std::array<uint32_t, kTasks> m_due = {};  // the server time of each Task
    uint32_t m_lastActivity = 0;              // by server time; kFaceMoveDirection ends a while after it
};

struct CharAgent {
    CharAgent(AgentId itsId, OwnerCode itsOwner) : id(itsId), owner(itsOwner) {}

    bool IsOwn() const;
    bool IsDead() const { return status & kStatusDead; }
    OwnerCode OwnerOfCurrentForm() const { return transformedInto ? transformedInto : owner; }
    void SetStatus(uint32_t newStatus);
    void SetImmobile(bool isNowImmobile);
    void Face(AgentId other) const;

    const AgentId id;
    const OwnerCode owner;
    OwnerCode transformedInto = 0;
    uint32_t npcFlags = 0;  // the character's flags when the agent appeared
    bool isMinion = false;  // whether it was a minion when it appeared; always false in towns
    uint32_t hiddenComposites = 0;

    // Item types and auras are noted when an item is put on: when it is taken off, the item may no longer exist.
    std::array<uint32_t, kEquipSlots> equipment = {};
    uint32_t weaponType = kItemTypeNone;
    // The auras of the costume and of its headpiece. kConstAuras: none.
    std::array<uint32_t, 2> costumeAuras = {kConstAuras, kConstAuras};

    uint32_t status = 0;
    bool isImmobile = false;  // held in place, by a knock-down for example
    bool canAttack = false;   // the server has sent how long its attacks take
    uint32_t attackTime = 0;  // the server time of its last attack; 0: none
    CharMover mover{*this};
};

AgOwner CharAgentCreate(AgentId id, uint32_t ownerCode, uint32_t allegiance);
CharAgent* CharAgentFind(AgentId id);  // also null if the agent has just been removed
CharAgent* CharAgentOwn();
CharAgent* CharAgentOwnAlive();
