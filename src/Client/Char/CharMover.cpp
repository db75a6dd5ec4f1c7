// Moves and turns the player's character. It reacts at once, and the server is notified.
#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "Client/Agent/AgGround.h"
#include "Client/Char/ChCliContext.h"
#include "Client/Char/ChCliRequests.h"

namespace {

constexpr uint32_t kMostCorners = 9;
constexpr float kLongestWay = 10'000;
constexpr float kShortestStep = 1;
// The smallest change of direction that turns the character, as the squared distance between the old and the new unit
// vector.
constexpr float kNewDirection = 0.0003f;

constexpr uint32_t kTurnAfterMs = 250, kFaceEveryMs = 100;
constexpr uint32_t kRestAfterMs = 2000;

float SpeedFactor(AgFacingMode facing) {
    switch (facing) {
        case kAgFaceLeft:
        case kAgFaceRight: return 0.75f;
        case kAgFaceBackward:
        case kAgFaceBackwardLeft:
        case kAgFaceBackwardRight: return 0.66f;
        default: return 1;
    }
}
float Heading(Vec2 direction) { return std::atan2(direction.y, direction.x); }

bool IsFartherThanAStep(const AgLocation& from, const AgLocation& to) {
    return AgGetGround().Distance(from, to, kShortestStep) > kShortestStep;
}

// Called if the character can't go even one step. On a path, it stays where it is: the server's position is still
// behind, and taking it over would make the character leap back. Off the paths, the server's position applies.
void OnNoWay(CharAgent& own) {
    own.mover.CancelMoveAndFollowServer();
    const AgLocation here = AgGetAgentLocation(own.id);
    if (AgGetGround().IsNearPath(here))
        AgAgentMoveTo(own.id, here, 1, kAgFaceUnchanged, 0);
    else
        AgResyncAll();
}

}  // namespace

bool CharMover::SetWayUnlessTooShort(const AgLocation& from, std::span<const AgLocation> way) {
    auto first = std::ranges::find_if(
        way, [&](const AgLocation& corner) { return corner.plane != from.plane || IsFartherThanAStep(from, corner); });
    if (first == way.end()) return false;
    m_waypoints.assign(first, way.end());
    return true;
}

// Walks to the next corner. When the keys press the character against a wall, it moves along the wall more slowly.
void CharMover::WalkToNextCorner(const AgLocation& from) {
    m_sentTurnFraction = 0;
    const AgLocation next = m_waypoints.front();
    m_waypoints.erase(m_waypoints.begin());
    float speedFactor = m_speedFactor;
    if (m_keyDirection != Vec2{}) {
        Vec2 direction = MathVec2Normalize(next.Place() - from.Place());
        const float straightness = Vec2Dot(direction, MathVec2Normalize(m_keyDirection));  // 1: straight ahead
        speedFactor *= std::clamp(straightness + 0.01f, 0.33f, 1.0f);  // 0.01 more, so that rounding slows nobody down
    }
    ++m_leg;
    AgAgentMoveTo(m_character.id, next, speedFactor, m_followsPath ? kAgFaceForward : kAgFaceUnchanged, m_leg);
}

bool CharMover::MoveDirection(const AgLocation& from, Vec2 direction, Vec2 offset, AgFacingMode facing) {
    if (m_character.status & kStatusRooted || m_character.isImmobile) {
        FollowServer();
    } else {
        AgLocation buffer[kMostCorners];
        if (!SetWayUnlessTooShort(from, AgGetGround().TraceSliding(from, offset, buffer))) return false;
        Vec2 change = direction - m_keyDirection;
        if (Vec2Dot(change, change) >= kNewDirection || facing != m_keyFacing) {
            AgAgentStopTurn(m_character.id, 0);  // an unfinished turn would change the new facing
            m_keyDirection = direction;
            m_keyFacing = facing;
            AgAgentFace(m_character.id, direction, facing);
        }
        m_speedFactor = SpeedFactor(facing);
        m_followsPath = false;
        WalkToNextCorner(from);
    }
    ChCliMap().reportedLocation = kAgNowhere;  // reports the next stop, even if it is at the same place
    return true;
}

bool CharMover::MoveToPoint(const AgLocation& point) {
    const AgLocation from = AgGetAgentLocation(m_character.id);
    if (point.Place() != from.Place()) SetWantedFacing(MathVec2Normalize(point.Place() - from.Place()));
    StartFacingMoveDirection();
    if (m_character.status & kStatusRooted || m_character.isImmobile) {
        FollowServer();
    } else if (IsFartherThanAStep(from, point)) {
        AgLocation buffer[kMostCorners];
        const AgGround::Way way = AgGetGround().FindPath(from, point, kLongestWay, buffer);
        const bool isStuckOnPath = way.empty() && AgGetGround().IsNearPath(from);
        if (isStuckOnPath) {
            // This is no failure: even without a path, the server may lead the character up to a wall.
            CancelMoveAndFollowServer();
        } else {
            if (!SetWayUnlessTooShort(from, way)) return false;
            m_keyDirection = {};
            m_keyFacing = kAgFaceForward;
            m_speedFactor = 1;
            m_followsPath = true;
            WalkToNextCorner(from);
        }
    }
    ChCliMap().reportedLocation = kAgNowhere;  // reports the next stop, even if it is at the same place
    return true;
}

// The arrival of an older leg ends the current way, too.
void CharMover::OnCornerReached(uint32_t leg) {
    if (leg != m_leg || m_waypoints.empty()) return EndWay();
    WalkToNextCorner(AgGetAgentLocation(m_character.id));
}

void CharMover::EndWay() {
    m_keyDirection = {};
    m_waypoints.clear();
    m_leg = 0;
    ScheduleTurnToWantedFacing();
}

// From now on, the server moves and turns the character.
void CharMover::FollowServer() {
    AgAgentRelease(m_character.id);
    m_keyDirection = {};
}

void CharMover::CancelMoveAndFollowServer() {
    FollowServer();
    m_waypoints.clear();
    m_leg = 0;
    StartFacingMoveDirection();
    FrameBroadcast(kChCliOwnMoveCancelled);
}

void CharMover::SendTurn(float heading, float speedFraction) {
    m_sentHeading = heading;
    m_sentTurnFraction = speedFraction;
    CharMsgSend<68>(heading, speedFraction);
}

void CharMover::Turn(float speedFraction) {
    const AgentId id = m_character.id;
    bool mayTurn = m_character.IsOwn() && !m_character.IsDead() && !m_character.isImmobile;
    m_keyTurnFraction = mayTurn ? speedFraction : 0;
    if (!mayTurn) return;
    float heading, fraction;
    if (speedFraction) {
        heading = std::copysign(kAgInfinity, speedFraction);  // turns until it is stopped
        fraction = std::abs(speedFraction);
        AgAgentTurnTo(id, 0, heading, fraction * kCharTurnRate);
    } else {
        heading = Heading(AgGetAgentFacing(id));
        fraction = 1;  // the server turns the character to its heading at full speed
        AgAgentStopTurn(id, 0);
    }
    // While the character walks, only its moves are sent.
    if (AgGetAgentVelocity(id) == Vec2{} && (heading != m_sentHeading || fraction != m_sentTurnFraction))
        SendTurn(heading, fraction);
}

void CharMover::EndKeyTurn() {
    if (std::exchange(m_keyTurnFraction, 0.0f)) AgAgentStopTurn(m_character.id, 0);
}

void CharMover::SetWantedFacing(Vec2 direction) {
    wantedFacing = direction;
    ScheduleTurnToWantedFacing();
}

void CharMover::FollowWantedFacing(bool isOn) {
    m_followsWantedFacing = isOn;
    if (isOn) ScheduleTurnToWantedFacing();
}

void CharMover::ScheduleTurnToWantedFacing() { ScheduleWithin(kTurnToWantedFacing, kTurnAfterMs); }

void CharMover::StartFacingMoveDirection() {
    m_lastActivity = AgGetServerTime();
    ScheduleWithin(kFaceMoveDirection, kFaceEveryMs);
}

// Schedules a task, but never postpones one that is already scheduled: a facing that changes with every frame would put
// the turn off forever.
void CharMover::ScheduleWithin(Task task, uint32_t ms) {
    if (!m_character.IsOwn() || m_character.IsDead()) return;
    const uint32_t due = AgGetServerTime() + ms;
    const bool isScheduled = m_scheduledTasks >> task & 1;
    if (!isScheduled || TimeBefore()(due, m_due[task])) m_due[task] = due;
    m_scheduledTasks |= 1u << task;
    AgTimerScheduleEarliest(*this, m_scheduledTasks, m_due);
}

void CharMover::OnDue() {
    if (CharAgentOwn() != &m_character) m_scheduledTasks = 0;
    for (Task task : {kTurnToWantedFacing, kFaceMoveDirection}) {
        const bool isScheduled = m_scheduledTasks >> task & 1;
        if (!isScheduled || TimeBefore()(AgGetServerTime(), m_due[task])) continue;
        m_scheduledTasks &= ~(1u << task);
        if (task == kTurnToWantedFacing)
            TurnToWantedFacing();
        else
            FaceMoveDirection();
    }
    AgTimerScheduleEarliest(*this, m_scheduledTasks, m_due);
}

// Small turns take half a second. Large ones run at full speed, and take longer.
void CharMover::TurnToWantedFacing() {
    const AgentId id = m_character.id;
    if (wantedFacing == Vec2{} || !m_followsWantedFacing) return;
    if (m_character.IsDead() || m_character.isImmobile || m_keyTurnFraction || AgGetAgentVelocity(id) != Vec2{})
        return ScheduleTurnToWantedFacing();
    const float heading = Heading(wantedFacing);
    const float angle = std::remainder(heading - Heading(AgGetAgentFacing(id)), 2 * std::numbers::pi_v<float>);
    constexpr float kSecondsPerRadian = 1 / kCharTurnRate;
    const float secondsAtFullSpeed = std::abs(angle) * kSecondsPerRadian;
    const float fraction = std::min(2 * secondsAtFullSpeed, 1.0f);
    if (fraction < 0.1f) return;  // less than 6°
    AgAgentTurnTo(id, 0, heading, fraction * kCharTurnRate);
    SendTurn(heading, fraction);
}

// Makes the character face the way that it walks along a path.
void CharMover::FaceMoveDirection() {
    const Vec2 velocity = AgGetAgentVelocity(m_character.id);
    if (!m_character.IsDead() && m_followsPath && velocity != Vec2{}) {
        SetWantedFacing(velocity);
        m_lastActivity = AgGetServerTime();
    }
    if (AgGetServerTime() - m_lastActivity < kRestAfterMs) ScheduleWithin(kFaceMoveDirection, kFaceEveryMs);
}

void ChCliMoveDirection(Vec2 direction, int32_t forward, float distance, int32_t lateral, bool sends) {
    static constexpr AgFacingMode kFacings[3][3] = {{kAgFaceBackwardLeft, kAgFaceBackward, kAgFaceBackwardRight},
                                                    {kAgFaceLeft, kAgFaceForward, kAgFaceRight},
                                                    {kAgFaceForwardLeft, kAgFaceForward, kAgFaceForwardRight}};
    CharAgent* own = CharAgentOwnAlive();
    if (!own) return;
    const AgFacingMode facing = kFacings[std::clamp(forward, -1, 1) + 1][std::clamp(lateral, -1, 1) + 1];
    const AgLocation from = AgGetAgentLocation(own->id);
    const Vec2 offset = direction * distance;
    if (!own->mover.MoveDirection(from, direction, offset, facing)) OnNoWay(*own);
    // Sent even if there is no way here: the server decides.
    if (sends) CharMsgSend<65>(from.Place(), from.plane, offset, facing);
}

void ChCliMoveToPoint(const AgLocation& point) {
    CharAgent* own = CharAgentOwnAlive();
    if (!own || !AgGetGround().IsInsideMap(point.Place())) return;
    if (!own->mover.MoveToPoint(point)) OnNoWay(*own);
    CharMsgSend<66>(point.Place(), point.plane);
}

void ChCliMoveByServer(const AgLocation& point) {
    if (CharAgentOwnAlive() && AgGetGround().IsInsideMap(point.Place())) CharMsgSend<76>(point.Place(), point.plane);
}

void ChCliSendOwnLocation() {
    const CharAgent* own = CharAgentOwnAlive();
    if (!own) return;
    AgLocation& reported = ChCliMap().reportedLocation;
    const AgLocation here = AgGetAgentLocation(own->id);
    if (std::abs(here.x - reported.x) < 1 && std::abs(here.y - reported.y) < 1 && here.plane == reported.plane) return;
    reported = here;
    AgAgentStopMove(own->id, 0);
    CharMsgSend<75>(here.Place(), here.plane);
}

void ChCliTurn(float speedFraction) {
    EdCheck(std::abs(speedFraction) <= 1);
    if (CharAgent* own = CharAgentOwnAlive()) own->mover.Turn(speedFraction);
}

void ChCliOwnCharSetFacing(Vec2 direction) {
    if (CharAgent* own = CharAgentOwnAlive()) own->mover.SetWantedFacing(direction);
}

// Works for a dead character, too: the camera calls this only when the character fades in or out, and wouldn't call it
// again when the character is revived.
void ChCliSetAutoFace(bool isOn) {
    if (CharAgent* own = CharAgentOwn()) own->mover.FollowWantedFacing(isOn);
}
