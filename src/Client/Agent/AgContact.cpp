// How agents avoid obstacles and each other. Instead of testing in every frame, each agent works out when it will next
// leave its cells, touch an obstacle or touch another agent, and sleeps until then.
#include <algorithm>
#include <cmath>

#include "Client/Agent/AgGround.h"
#include "Client/Agent/AgWorld.h"

namespace {

constexpr uint32_t kMostDetours = 6;
constexpr float kDetourMargin = 10;
constexpr float kFarthestLookMs = 60'000;

float Square(float x) { return x * x; }
float LengthSquared(Vec2 v) { return Vec2Dot(v, v); }
bool IsAhead(Vec2 direction, Vec2 offset) {  // within 60 degrees
    return Vec2Dot(Vec2Normalize(direction), Vec2Normalize(offset)) > 0.5f;
}
uint32_t EventDelay(float ms) { return uint32_t(std::ceil(std::clamp(ms, 1.0f, kFarthestLookMs))); }

// Returns the seconds until something at `offset` that moves with `velocity` comes within reach. Infinite: it never
// does.
float SecondsToContact(Vec2 offset, Vec2 velocity, float reachSquared) {
    float speedSquared = LengthSquared(velocity), approach = Vec2Dot(velocity, offset);
    float discriminant = Square(approach) - speedSquared * (LengthSquared(offset) - reachSquared);
    if (speedSquared == 0 || !(discriminant > 0)) return kAgInfinity;
    float seconds = (-approach - std::sqrt(discriminant)) / speedSquared;
    return seconds >= 0 ? seconds : kAgInfinity;
}

// Returns how long a moving square stays between `low` and `high`, on one axis.
float MsToEdge(float position, float halfSize, float velocity, float low, float high) {
    if (velocity == 0) return kAgInfinity;
    float distance = velocity > 0 ? high - (position + halfSize) : position - halfSize - low;
    return std::min(std::max(distance, 0.0f) * 1000 / std::abs(velocity), kFarthestLookMs);
}

}  // namespace

float AgAgent::ContactDistanceSquared(const AgAgent& other) const {
    if (kind != other.kind) return Square(radius + other.radius);
    bool areFriends = allegiance && allegiance == other.allegiance && target != other.id && other.target != id;
    if (areFriends) return Square(2 * std::min(radiusForFriends, other.radiusForFriends));
    return Square(radius + other.radius + kAgKindSpacing);
}

bool AgAgent::UpdateCells(const AgLocation& here) {
    float halfSize = kAgKindSpacing / 2 + radius;  // two agents whose squares don't meet can't touch
    AgMapCellRect cells = m_isRemoved ? AgMapCellRect{} : AgMapRectAround(here.Place(), halfSize);
    AgMapCellRect blockerCells = flags & kAgNeverBlocks ? AgMapCellRect{} : cells;
    bool hasChanged = m_view.blockers.Move(id, m_blockerCells, blockerCells);
    hasChanged |= m_view.everybody.Move(id, m_cells, cells);

    Vec4 edges = m_cells.InWorld();
    float ms = std::min(MsToEdge(here.x, halfSize, velocity.x, edges.x, edges.z),
                        MsToEdge(here.y, halfSize, velocity.y, edges.y, edges.w));
    m_nextCellCheck = ms == kAgInfinity ? 0 : After(EventDelay(ms));
    return hasChanged;
}

bool AgAgent::HandleObstacles(const AgLocation& here) {
    m_nextObstacleCheck = 0;
    bool hasTouched = false;
    while (velocity != Vec2{} && flags & kAgSolid) {  // once for each direction that the agent tries
        AgObstacleHit hit = AgGetGround().Sweep(here, velocity, radius, m_blockerCells.InWorld());
        float ms = std::nearbyint(hit.seconds * 1000);
        if (!(ms < float(kAgNever))) break;
        if (ms > 0) {
            m_nextObstacleCheck = After(uint32_t(ms));
            break;
        }
        hasTouched = true;
        float reachSquared = Square(hit.obstacle.radius + radius);
        if (!(flags & kAgPressesOn) && LengthSquared(goal.Place() - hit.obstacle.center) < reachSquared)
            GiveUp(here);
        else if (TakeDetour(here, hit.obstacle.center, reachSquared))
            UpdateCells(here);
        else
            break;  // there is no way round, so the agent walks through the obstacle
    }
    return hasTouched;
}

void AgAgent::ExpectContactIn(float seconds) {
    if (seconds == kAgInfinity) return;
    uint32_t time = After(EventDelay(seconds * 1000));
    if (!m_nextContactCheck || TimeBefore()(time, m_nextContactCheck)) m_nextContactCheck = time;
}

// Notes when this agent will touch other agents ahead of it. If it already touches one, returns that agent at once.
const AgAgent* AgAgent::FindTouchedOrExpectContact(const AgLocation& here) {
    if (!IsMoving() || !(flags & kAgSolid)) return nullptr;
    for (AgentId otherId : m_view.blockers.Collect(m_cells)) {
        const AgAgent& other = m_view[otherId];
        if (otherId == id || !(other.flags & kAgSolid)) continue;
        Vec2 offset = other.Extrapolate(Now()).Place() - here.Place(), relativeVelocity = other.velocity - velocity;
        const bool isMovingApart = Vec2Dot(relativeVelocity, offset) > 0;
        if (isMovingApart || !IsAhead(velocity, offset)) continue;
        float reachSquared = ContactDistanceSquared(other);
        if (LengthSquared(offset) <= reachSquared) return &other;
        ExpectContactIn(SecondsToContact(offset, relativeVelocity, reachSquared));
    }
    return nullptr;
}

void AgAgent::ArriveAtOrAvoid(const AgLocation& here, const AgAgent& touched) {
    if (touched.id == target) {
        ReportOnceFromClientView(AgNotifyCode::kArrived, m_moveIdToReport, &touched);
        return StopAt(here);
    }
    if (!TakeDetour(here, touched.Extrapolate(Now()).Place(), ContactDistanceSquared(touched))) return GiveUp(here);
    // Unlike in MoveToGoal, the search for obstacles still uses the old cells.
    HandleObstacles(here);
    UpdateCells(here);
}

bool AgAgent::HandleContacts(const AgLocation& here) {
    bool hasTouched = false;
    while (const AgAgent* other = FindTouchedOrExpectContact(here)) {
        ArriveAtOrAvoid(here, *other);
        hasTouched = true;
        m_nextContactCheck = 0;  // the times found so far were for the old direction
    }
    return hasTouched;
}

void AgAgent::WarnApproachers(const AgLocation& here, Who who) {
    if (!(flags & kAgSolid)) return;
    // m_blockerCells is empty if the agent never stops others.
    for (AgentId otherId : m_view.everybody.Collect(m_blockerCells)) {
        AgAgent& other = m_view[otherId];
        if (otherId == id || !other.IsMoving() || !(other.flags & kAgSolid)) continue;
        Vec2 offset = here.Place() - other.Extrapolate(Now()).Place(), relativeVelocity = velocity - other.velocity;
        const bool isMovingApart = Vec2Dot(relativeVelocity, offset) > 0;
        if (offset == Vec2{} || (who == Who::kClosing && isMovingApart)) continue;
        float reachSquared = other.ContactDistanceSquared(*this);
        uint32_t before = other.m_nextContactCheck;
        const bool isTouching = LengthSquared(offset) <= reachSquared;
        other.ExpectContactIn(isTouching ? 0 : SecondsToContact(offset, relativeVelocity, reachSquared));
        if (other.m_nextContactCheck != before) other.Schedule();
    }
}

// Starts a detour round a circle, with a step to the side. The step is just long enough for the agent to walk straight
// to the goal afterwards. Returns false if the agent can't go there.
bool AgAgent::TakeDetour(const AgLocation& here, Vec2 center, float reachSquared) {
    const bool hasHadEnough = detours >= kMostDetours;
    ++detours;
    if (hasHadEnough || LengthSquared(goal.Place() - center) <= reachSquared) return false;
    Vec2 across = Vec2Normalize({goal.y - here.y, here.x - goal.x});
    float offLine = Vec2Dot(across, center - here.Place());  // how far the center is beside the straight way
    // Of the two sides, the one that is farther from the center.
    Vec2 side = Vec2Normalize(offLine >= 0 ? Vec2{-velocity.y, velocity.x} : Vec2{velocity.y, -velocity.x});
    Vec2 step = side * (MathFastSqrt(reachSquared) + kDetourMargin - std::abs(offLine));
    AgLocation point = AgLocationAt(here.Place() + step, here.plane);

    AgGround& ground = AgGetGround();
    if (!AgIsInsideWorld(point.Place()) || !ground.IsOnPath(point) || !CanStartTowards(here, point)) return false;
    AgLocation buffer[4];
    for (const AgLocation& corner : ground.TraceSliding(here, step, buffer))
        if (corner.plane != here.plane) return false;  // `point` is only right on this plane
    Steer(point, Leg::kDetour);
    return true;
}

bool AgAgent::CanStartTowards(const AgLocation& from, const AgLocation& to) const {
    Vec2 way = to.Place() - from.Place();
    for (AgentId otherId : m_view.blockers.Collect(m_blockerCells)) {
        const AgAgent& other = m_view[otherId];
        Vec2 offset = other.Position().Place() - from.Place();
        if (otherId != id && IsAhead(way, offset) && LengthSquared(offset) <= ContactDistanceSquared(other))
            return false;
    }
    Vec2 pace = Vec2Normalize(way) * (speed * style.speedFactor);
    constexpr float kHalfMs = 0.0005f;  // HandleObstacles rounds shorter times to 0, and 0 is a contact
    return AgGetGround().Sweep(from, pace, radius, m_blockerCells.InWorld()).seconds >= kHalfMs;
}
