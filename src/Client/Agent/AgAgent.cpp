#include "Client/Agent/AgAgent.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/rtl/Log.h"
#include "Client/Agent/AgWorld.h"

namespace {

// Checks are put off to the end of the 64 ms in which they are due, so that many agents wake together.
constexpr uint32_t PutOffToWakeTogether(uint32_t due) { return due | 63; }

float Wrap(float angle) { return angle > kAgPi ? angle - 2 * kAgPi : angle < -kAgPi ? angle + 2 * kAgPi : angle; }
Vec2 Towards(float heading) { return {std::cos(heading), std::sin(heading)}; }
uint32_t Delay(float ms) { return ms < float(kAgNever) ? uint32_t(ms) : kAgNever; }

}  // namespace

AgAgent::AgAgent(AgView& view, const AgAgentState& state)
    : AgTimerEntry(state.id), AgAgentState(state), m_view(view), m_isOnDetour(state.destination != state.goal) {
    // The server doesn't say where a turn ends that has already begun, so the agent keeps its facing.
    if (IsTurning()) m_targetHeading = FacingAngleAt(stateTime);
}

void AgAgent::EnterGrid() {
    AgLocation here = Position();
    m_blockerCells = m_cells = {};  // a new grid doesn't list the agent yet
    UpdateCells(here);
    m_nextObstacleCheck = m_nextContactCheck = After(0);
    WarnApproachers(here);
    Schedule();
}

void AgAgent::MarkRemoved() {
    if (m_isRemoved) return;
    // This has to come first, because nothing can be posted about removed agents.
    if (!m_view.isClient) m_view.world.notify.Post(AgNotifyCode::kRemoved, *this);
    m_isRemoved = true;
    StopAt(Position());
    UpdateCells(location);
    Cancel();
}

uint32_t AgAgent::Now() const { return m_view.timer.Now(); }
bool AgAgent::IsDue(uint32_t eventTime) const { return eventTime && !TimeBefore()(Now(), eventTime); }
uint32_t AgAgent::After(uint32_t delay) const { return AgNonzeroTime(Now() + delay); }

void AgAgent::ReportOnceFromClientView(AgNotifyCode code, uint32_t& parameter, const AgAgent* other) {
    if (!m_view.isClient) return;
    m_view.world.notify.Post(code, *this, other, parameter);
    parameter = 0;
}

AgLocation AgAgent::PositionAt(uint32_t time) const {
    return IsMoving() && !TimeBefore()(time, arrivalTime) ? destination : Extrapolate(time);
}

// At the end of a leg, the result is a little short of the destination, because the duration of the leg was rounded
// down to whole milliseconds. The server calculates in the same way.
AgLocation AgAgent::Extrapolate(uint32_t time) const {
    if (IsMoving() && TimeBefore()(arrivalTime, time)) time = arrivalTime;
    float elapsed = float(int32_t(time - stateTime));
    Vec2 point = location.Place() + velocity * 0.001f * elapsed;
    return AgLocationAt(m_view.world.Clamp(point), location.plane);
}

float AgAgent::FacingAngleAt(uint32_t time) const {
    float angle = m_facingAngle == kAgInfinity ? std::atan2(facing.y, facing.x) : m_facingAngle;
    if (!IsTurning()) return angle;
    if (TimeBefore()(turnEndTime, time)) time = turnEndTime;
    // Turns the shorter way. For an infinite target, the sign is the direction.
    float rate = Wrap(m_targetHeading - angle) >= 0 ? m_turnRate : -m_turnRate;
    return Wrap(std::fmod(angle + float(int32_t(time - stateTime)) * rate * 0.001f, 2 * kAgPi));
}

Vec2 AgAgent::FacingAt(uint32_t time) const { return IsTurning() ? Towards(FacingAngleAt(time)) : facing; }

uint32_t AgAgent::PositionChecksum() const {
    auto bits = [](float number) { return std::bit_cast<uint32_t>(number); };
    return bits(location.x) ^ bits(location.y) ^ location.plane ^ bits(velocity.x) ^ bits(velocity.y);
}

void AgAgent::AdvanceStateToNow() {
    if (IsMoving()) location = Extrapolate(Now());
    if (IsTurning()) {
        m_facingAngle = FacingAngleAt(Now());
        facing = Towards(m_facingAngle);
    }
    stateTime = Now();
}

void AgAgent::SetNextMoveStyle(AgMoveStyle newStyle) {
    EdCheck(newStyle.IsValid());
    style = newStyle;
    m_awaitsGoal = true;
}

void AgAgent::Steer(const AgLocation& point, Leg leg) {
    AdvanceStateToNow();
    if (!(flags & kAgTurnsWhileMoving)) ClearTurn();
    m_isOnDetour = leg == Leg::kDetour;
    if (!m_isOnDetour) detours = 0;
    destination = point;

    Vec2 way = point.Place() - location.Place();
    if (Vec2Dot(way, way) <= 1) {  // already there: the move ends 1 ms later
        location = point;
        velocity = {};
        arrivalTime = After(1);
        return;
    }
    float distance = Vec2Length(way), pace = speed * style.speedFactor;
    Vec2 direction = {way.x / distance, way.y / distance};
    uint32_t duration = pace > 0 ? std::max(Delay(distance * 1000 / pace), 1u) : kAgNever;
    arrivalTime = After(duration);
    velocity = direction * pace;
    if (leg == Leg::kFirst) SetFacingByMode(direction, style.facingMode);
    m_view.world.tracks.RecordOrReconcile(*this, m_view);
}

void AgAgent::MoveToGoal(AgLocation newGoal, AgentId newTarget, std::optional<uint32_t> idToReport) {
    m_awaitsGoal = false;
    m_moveIdToReport = idToReport.value_or(m_moveIdToReport);
    goal = newGoal;
    target = newTarget;
    Steer(newGoal, Leg::kFirst);

    AgLocation here = location;
    UpdateCells(here);
    HandleObstacles(here);
    m_nextContactCheck = 0;
    HandleContacts(here);
    WarnApproachers(here);
    Schedule();
}

void AgAgent::StopAt(AgLocation where) {
    AdvanceStateToNow();
    location = where;
    velocity = {};
    destination = goal = kAgNowhere;
    target = 0;
    m_nextCellCheck = m_nextObstacleCheck = arrivalTime = 0;
    // m_nextContactCheck may stay, because standing agents touch nobody.
    m_view.world.tracks.RecordOrReconcile(*this, m_view);
}

void AgAgent::StopMove(std::optional<uint32_t> idToReport) {
    m_moveIdToReport = idToReport.value_or(m_moveIdToReport);
    GiveUp(Position());
    WarnApproachers(location);
}

void AgAgent::GiveUp(const AgLocation& here) {
    ReportOnceFromClientView(AgNotifyCode::kMoveEnded, m_moveIdToReport);
    StopAt(here);
}

void AgAgent::Place(const AgLocation& where) {
    StopAt(where);
    UpdateCells(location);
    m_nextContactCheck = 0;
    WarnApproachers(location, Who::kAll);
    Schedule();
}

void AgAgent::Turn(float heading, float rate, std::optional<uint32_t> idToReport) {
    m_turnIdToReport = idToReport.value_or(m_turnIdToReport);
    if (IsMoving() && !(flags & kAgTurnsWhileMoving)) return;
    AdvanceStateToNow();
    float angle = std::abs(Wrap(heading - FacingAngleAt(Now())));
    m_targetHeading = heading;
    m_turnRate = rate;
    turnEndTime = After(Delay(angle * 1000 / rate));
    Schedule();
}

void AgAgent::StopTurn(std::optional<uint32_t> idToReport) {
    m_turnIdToReport = idToReport.value_or(m_turnIdToReport);
    ReportOnceFromClientView(AgNotifyCode::kTurnStopped, m_turnIdToReport);
    AdvanceStateToNow();
    ClearTurn();
}

void AgAgent::ClearTurn() {
    turnEndTime = 0;
    m_turnRate = m_targetHeading = 0;
}

void AgAgent::SetFacingAngle(float angle) {
    ClearTurn();
    AdvanceStateToNow();
    m_facingAngle = angle;
    facing = Towards(m_facingAngle);
}

void AgAgent::SetFacingByMode(Vec2 moveDirection, uint32_t facingMode) {
    // An agent that steps to its left looks to the right of its direction.
    Vec2 right = {moveDirection.y, -moveDirection.x}, left = -right;
    Vec2 back = -moveDirection;
    Vec2 ahead = moveDirection * 2;  // so that an agent that walks forward looks at most 27 degrees aside
    switch (facingMode) {
        case kAgFaceForward: facing = moveDirection; break;
        case kAgFaceForwardLeft: facing = Vec2Normalize(ahead + right); break;
        case kAgFaceForwardRight: facing = Vec2Normalize(ahead + left); break;
        case kAgFaceBackward: facing = back; break;
        case kAgFaceBackwardLeft: facing = Vec2Normalize(back + right); break;
        case kAgFaceBackwardRight: facing = Vec2Normalize(back + left); break;
        case kAgFaceLeft: facing = right; break;
        case kAgFaceRight: facing = left; break;
        default: return;
    }
    m_facingAngle = kAgInfinity;
}

void AgAgent::SetSpeed(float newSpeed) {
    AdvanceStateToNow();
    speed = newSpeed;
    if (AgIsSomewhere(goal)) MoveToGoal(goal, target);  // continues at the new speed
}

void AgAgent::SetFlags(uint32_t newFlags) {
    const uint32_t changed = flags ^ newFlags;
    flags = newFlags;
    if (!(changed & kAgNeverBlocks)) return;
    // An agent that is still moving is in the client view, which is a little behind: in the server view, kAgNeverBlocks
    // never changes during a move.
    if (IsMoving())
        MoveToGoal(goal, target);
    else
        Place(location);
}

void AgAgent::SetAllegiance(uint32_t tag) {
    allegiance = tag;
    ReportOnceFromClientView(AgNotifyCode::kAllegiance, tag);
}

void AgAgent::CopyFrom(const AgAgent& twin, bool withFacing) {
    const bool isBehindTwin = TimeBefore()(Now(), twin.Now());  // the twin's motion may begin later
    auto goesOnUntil = [&](uint32_t end) { return end && !isBehindTwin && !TimeBefore()(end, Now()); };
    if (IsMoving()) StopMove();
    Place(twin.PositionAt(Now()));
    if (goesOnUntil(twin.arrivalTime)) {
        SetNextMoveStyle(twin.style);
        MoveToGoal(twin.goal, twin.target);
    }
    if (!withFacing) return;
    if (IsTurning()) StopTurn();
    SetFacingAngle(twin.FacingAngleAt(Now()));
    // A turn that began before the agent's spawn has no rate.
    if (goesOnUntil(twin.turnEndTime) && twin.m_turnRate > 0) Turn(twin.m_targetHeading, twin.m_turnRate);
}

void AgAgent::ContinueAfterDetourOrArrive() {
    if (m_isOnDetour) return Steer(goal, Leg::kAfterDetour);
    StopAt(goal);
    ReportOnceFromClientView(AgNotifyCode::kArrived, m_moveIdToReport);
}

void AgAgent::OnDue() {
    if (std::exchange(m_awaitsGoal, false)) LogPrintf(kLogProblem, "Agent %u was told how to move, but not where", id);

    bool arrives = IsDue(arrivalTime);
    if (arrives) ContinueAfterDetourOrArrive();
    if (IsDue(turnEndTime)) {
        SetFacingAngle(std::isinf(m_targetHeading) ? FacingAngleAt(Now()) : m_targetHeading);
        ReportOnceFromClientView(AgNotifyCode::kTurnCompleted, m_turnIdToReport);
    }

    AgLocation here = Position();
    bool hasNewCells = false, hasNewWay = false;
    if (arrives || IsDue(m_nextCellCheck)) hasNewCells = UpdateCells(here);
    if (arrives || IsDue(m_nextObstacleCheck) || hasNewCells) hasNewWay = HandleObstacles(here);
    const bool isContactOutdated = arrives || IsDue(m_nextContactCheck) || hasNewWay;
    if (isContactOutdated) m_nextContactCheck = 0;
    if (isContactOutdated || hasNewCells) hasNewWay |= HandleContacts(here);
    if (arrives || hasNewWay || hasNewCells) WarnApproachers(here);
    Schedule();
}

void AgAgent::Schedule() {
    std::optional<uint32_t> delay;
    auto add = [&](uint32_t due, uint32_t putOffUntil) {
        if (due) delay = std::min(delay.value_or(kAgNever), AgTimerLongestDelay(Now(), due, putOffUntil));
    };
    for (uint32_t time : {arrivalTime, turnEndTime}) add(time, time);
    for (uint32_t time : {m_nextCellCheck, m_nextObstacleCheck, m_nextContactCheck})
        add(time, PutOffToWakeTogether(time));
    if (delay)
        m_view.timer.Schedule(*this, Now() + *delay);
    else
        Cancel();
}
