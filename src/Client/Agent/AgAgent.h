// One agent in one view. The agent moves in straight legs and turns at a constant rate, so its position follows from
// its state and the clock. An agent needs no work in each frame: a timer wakes it for its next event, for example when
// it will touch something.
#pragma once

#include <cmath>
#include <numbers>
#include <optional>

#include "Client/Agent/AgMap.h"
#include "Client/Agent/AgTimer.h"

struct AgView;

constexpr float kAgPi = std::numbers::pi_v<float>;  // the greatest angle that atan2 returns
constexpr uint32_t kAgNever = 0x1FFFFFFF;           // the longest delay, in ms
constexpr float kAgKindSpacing = 56;                // the gap between agents of the same kind, unless they are friends

// An agent's flags, which the server sets.
enum AgAgentFlags : uint32_t {
    kAgSolid = 0x1,        // obstacles and other solid agents stop it
    kAgNeverBlocks = 0x2,  // it never stops others
    kAgTurnsWhileMoving = 0x4,
    kAgPressesOn = 0x8,  // an obstacle next to its goal doesn't end its move
};

inline bool AgIsHeadingOrInfinite(float angle) { return std::abs(angle) <= kAgPi || std::isinf(angle); }
constexpr uint32_t AgNonzeroTime(uint32_t time) { return time ? time : 1; }  // 0 would mean that there is no event

struct AgMoveStyle {
    float speedFactor;
    uint32_t facingMode;

    bool IsValid() const { return speedFactor >= 0.01f && speedFactor <= 1 && facingMode < kAgFacingModes; }
    bool operator==(const AgMoveStyle&) const = default;
};

// An agent as the server announces it. `turnEndTime` is 0 if it isn't turning, `arrivalTime` if it isn't moving.
struct AgAgentState {
    AgentId id;
    uint32_t kindValue;
    AgKind kind;
    uint32_t flags;
    AgLocation location;  // at `stateTime`
    Vec2 facing;          // at `stateTime`
    AgMoveStyle style;
    float speed;
    float radius, radiusForFriends;  // friends may come as close as `radiusForFriends`
    uint32_t allegiance;
    uint32_t stateTime;
    uint32_t turnEndTime = 0;
    uint32_t arrivalTime = 0;
    uint32_t detours = 0;  // the number of detours in a row
    Vec2 velocity = {};
    AgLocation goal = kAgNowhere;         // the end of the whole move
    AgentId target = 0;                   // touching this agent ends the move
    AgLocation destination = kAgNowhere;  // the end of this leg
};

class AgAgent final : public AgTimerEntry, private AgAgentState {
public:
    AgAgent(AgView& view, const AgAgentState& state);
    void EnterGrid();    // call this after adding the agent to its view, and again when the grid has changed
    void MarkRemoved();  // the view deletes the agent once its owner has been notified

    const AgAgentState& State() const { return *this; }
    bool IsRemoved() const { return m_isRemoved; }
    bool IsMoving() const { return arrivalTime != 0; }
    bool IsTurning() const { return turnEndTime != 0; }
    uint32_t Now() const;

    AgLocation PositionAt(uint32_t time) const;
    AgLocation Position() const { return PositionAt(Now()); }
    float FacingAngleAt(uint32_t time) const;
    Vec2 FacingAt(uint32_t time) const;
    uint32_t PositionChecksum() const;

    void SetNextMoveStyle(AgMoveStyle newStyle);
    void MoveToGoal(AgLocation newGoal, AgentId newTarget, std::optional<uint32_t> idToReport = {});
    void StopMove(std::optional<uint32_t> idToReport = {});
    void Place(const AgLocation& where);
    void Turn(float heading, float rate, std::optional<uint32_t> idToReport = {});
    void StopTurn(std::optional<uint32_t> idToReport = {});
    void SetFacingByMode(Vec2 moveDirection, uint32_t facingMode);
    void SetSpeed(float newSpeed);
    void SetFlags(uint32_t newFlags);
    void SetAllegiance(uint32_t tag);
    void SetKindValue(uint32_t value) { kindValue = value; }
    void CopyFrom(const AgAgent& twin, bool withFacing);

    // False if the agent would touch something at once. Obstacles farther on the way don't count.
    bool CanStartTowards(const AgLocation& from, const AgLocation& to) const;

private:
    AgLocation Extrapolate(uint32_t time) const;  // PositionAt, but a little short at the end of a leg

    void OnDue() override;
    void Schedule();
    bool IsDue(uint32_t eventTime) const;
    uint32_t After(uint32_t delay) const;
    // Notifies the owner; does nothing in the server view. Sets `parameter` to 0, so that it is reported only once.
    void ReportOnceFromClientView(AgNotifyCode code, uint32_t& parameter, const AgAgent* other = nullptr);

    void AdvanceStateToNow();
    enum class Leg { kFirst, kDetour, kAfterDetour };
    void Steer(const AgLocation& point, Leg leg);  // only the first leg sets the facing
    void StopAt(AgLocation where);                 // reports nothing
    void ContinueAfterDetourOrArrive();
    void SetFacingAngle(float angle);
    void ClearTurn();

    // These functions are in AgContact.cpp. Each looks ahead from `here`, and notes when to look again. UpdateCells
    // returns whether the cells have changed, HandleObstacles and HandleContacts whether the agent touched something.
    enum class Who { kClosing, kAll };  // only agents that come closer, or also those that don't
    bool UpdateCells(const AgLocation& here);
    bool HandleObstacles(const AgLocation& here);
    bool HandleContacts(const AgLocation& here);
    void WarnApproachers(const AgLocation& here, Who who = Who::kClosing);
    const AgAgent* FindTouchedOrExpectContact(const AgLocation& here);
    void ArriveAtOrAvoid(const AgLocation& here, const AgAgent& touched);
    // Keeps an earlier m_nextContactCheck. Clear that first if the agent's way is new.
    void ExpectContactIn(float seconds);
    bool TakeDetour(const AgLocation& here, Vec2 center, float reachSquared);
    void GiveUp(const AgLocation& here);  // ends the move before the goal, and reports that
    float ContactDistanceSquared(const AgAgent& other) const;

    AgView& m_view;
    float m_facingAngle = kAgInfinity;  // infinite: has to be computed from `facing`
    float m_turnRate = 0, m_targetHeading = 0;
    uint32_t m_moveIdToReport = 0, m_turnIdToReport = 0;
    // When to check each again; 0: never.
    uint32_t m_nextCellCheck = 0, m_nextObstacleCheck = 0, m_nextContactCheck = 0;
    AgMapCellRect m_blockerCells = {}, m_cells = {};  // where AgView::blockers and AgView::everybody list the agent
    bool m_isRemoved = false;
    bool m_isOnDetour;
    bool m_awaitsGoal = false;  // the next move has a style, but no goal yet
};
