// The record of an agent that is a character. That of the own one also walks it along its way and turns it.
#pragma once

#include "Client/Char/ChCli.h"
#include "Const/ConstEffect.h"
#include "Const/ConstItem.h"
#include "Engine/Agent/AgTimer.h"

constexpr float kCharTurnRate = 2.0943952f;  // at most

// Walks and turns the own character ahead of the server.
class CharMover final : AgTimerEntry {
public:
    explicit CharMover(const struct CharAgent& character) : m_character(character) {}

    // False: there is no way.
    bool MoveDirection(const AgLocation& from, Vec2 direction, Vec2 offset, AgFacingMode code);
    bool MoveToPoint(const AgLocation& point);
    void Stop();  // the server leads it from here
    void Turn(float rate);
    void Hold();  // it has been knocked down, or the like
    void SetFacing(Vec2 direction);
    void SetAutoFace(bool isOn);
    void ArmTurnCheck();

    void OnArrived(uint32_t serial);
    void OnMoveEnded();

    Vec2 wantedFacing = {};

private:
    enum Check : uint32_t { kTurnCheck, kMoveCheck, kChecks };
    void Arm(Check check, uint32_t delayMs);
    void Fire() override;
    void CheckTurn();
    void CheckMove();
    void NoteActivity();

    bool SetWay(const AgLocation& from, std::span<const AgLocation> way);
    void WalkOn(const AgLocation& from);
    void Release();
    void SendTurn(float heading, float rate);

    const CharAgent& m_character;
    std::vector<AgLocation> m_waypoints;
    uint32_t m_serial = 0;     // of the leg that it walks
    Vec2 m_keyDirection = {};  // that it has turned to; 0: it stands, or walks to a point
    AgFacingMode m_keyCode = kAgFaceForward;
    bool m_followsPath = true;
    float m_speedFactor = 1;
    float m_keyTurnRate = 0;
    float m_sentHeading = 0, m_sentRate = 0;  // 0: none that still holds, as a move ends every turn
    bool m_facesByItself = false;
    uint32_t m_armed = 0;
    std::array<uint32_t, kChecks> m_due = {};
    uint32_t m_lastActivity = 0;
};

struct CharAgent {
    CharAgent(AgentId itsId, OwnerCode itsOwner) : id(itsId), owner(itsOwner) {}

    bool IsOwn() const;
    bool IsDead() const { return status & kStatusDead; }
    OwnerCode ShownOwner() const { return transformedInto ? transformedInto : owner; }
    void SetStatus(uint32_t newStatus);
    void SetHeld(bool isNowHeld);
    void Face(AgentId other) const;

    const AgentId id;
    const OwnerCode owner;
    OwnerCode transformedInto = 0;
    uint32_t npcFlags = 0;  // as they were when it appeared
    bool isMinion = false;  // likewise, in the field
    uint32_t hiddenComposites = 0;

    // What matters of an item is noted when it comes: it may be gone by the time that it is taken off.
    std::array<uint32_t, kEquipSlots> equipment = {};
    uint32_t weaponType = kItemTypeNone;
    std::array<uint32_t, 2> costumeAuras = {kConstAuras, kConstAuras};

    uint32_t status = 0;
    bool isHeld = false;
    bool canAttack = false;   // it is known how fast
    uint32_t attackTime = 0;  // 0: never
    CharMover mover{*this};
};

AgKindEntry CharAgentCreate(AgentId id, uint32_t ownerCode, uint32_t allegiance);
CharAgent* CharAgentFind(AgentId id);  // null also for one that has just been removed
CharAgent* CharAgentOwn();
CharAgent* CharAgentOwnAlive();
