#include "sample/servers/Game/Moving.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Engine/Services/MapParams.h"
#include "sample/servers/Game/Bags.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/PlayerBasics.h"

namespace {

using namespace GameMessages;

constexpr float kRunning = 288, kStrolling = 80;  // units per second, to match the feet in the sample's animations
constexpr float kReach = 96;                      // how near players come to somebody they approach
constexpr float kApart = 50;                      // how far apart characters stand at least
constexpr float kFastestTurn = 2.0943952f;        // radians per second: 120°
constexpr uint32_t kCharacter = 1, kGadget = 2, kItem = 4;
constexpr uint32_t kNpc = 0x20000000, kPlayer = 0x30000000;
// Facing modes: how somebody looks while moving. The modes from kFirstBackward on are for moving backwards, and those
// from kFirstSideways on for moving to a side.
constexpr uint32_t kKeepsFacing = 0, kFacesForward = 1, kFirstBackward = 4, kFirstSideways = 7;
constexpr float kPi = std::numbers::pi_v<float>;
// The angle from the direction of movement to the one in which somebody looks, by facing mode: ahead, to a side, or
// backwards. Positive is to the left.
constexpr float kAside = 0.4636476f;  // atan(0.5)
constexpr float kFacings[] = {0, 0, -kAside, kAside, kPi, kPi + kPi / 4, kPi - kPi / 4, -kPi / 2, kPi / 2};

float DirectionTo(Place from, Place to) { return std::atan2(to.y - from.y, to.x - from.x); }

// `code` says which NPC, player, item or type of gadget the agent is.
void Spawn(Player& viewer, uint32_t agent, uint32_t kind, uint32_t code, Place place, float speed, uint32_t side,
           float friendRadius = Moving::kRoomAmongFriends) {
    constexpr uint32_t kSolid = 0x1;
    constexpr float kRadius = 20, kSpeedFactor = 1;
    Bytes spawn = Message(kAgentSpawned);
    spawn.U32(agent).U32(code).U8(kind).U8(kind == kItem ? 0 : kSolid);
    spawn.Float(place.x).Float(place.y).U16(place.plane);
    spawn.Float(std::cos(place.facing)).Float(std::sin(place.facing)).U8(kFacesForward);
    spawn.Float(speed).Float(kSpeedFactor).Float(kRadius).U32(side).Float(friendRadius);
    viewer.Tell(spawn.U32(0).U32(0).U32(viewer.Get<PlayerBasics>().ClientsTime()).Zeros(36));  // the agent isn't moving
}

Bytes Move(uint32_t agent, Place goal, uint32_t target = 0) {
    Bytes move = Message(target ? kAgentMovesToAgent : kAgentMoves)
                     .U32(agent)
                     .Float(goal.x)
                     .Float(goal.y)
                     .U16(goal.plane)
                     .U16(0);
    return target ? move.U32(target) : move;
}

Bytes Turn(uint32_t agent, float heading, float speed) {
    return Message(kAgentTurns).U32(agent).Float(heading).Float(speed);
}

Place PlaceIn(const ClientMessage& message) { return {message.Point(0)[0], message.Point(0)[1], message.Number(1)}; }

}  // namespace

Place Moving::Leg::Reached(uint32_t inMs) const {
    const float length = Distance(from, goal), seconds = float(ServerNow() + inMs - startMs) / 1000;
    const float facing = std::remainder(from.facing + turnSpeed * seconds, 2 * kPi);
    if (!speed || speed * seconds >= length) return {goal.x, goal.y, goal.plane, facing};
    const float part = speed * seconds / length;
    return {std::lerp(from.x, goal.x, part), std::lerp(from.y, goal.y, part), from.plane, facing};
}

void Moving::Leg::Begin(Place newGoal, float newSpeed, uint32_t facingMode) {
    Place here = Reached();
    if (facingMode != kKeepsFacing && Distance(here, newGoal) > 0)
        here.facing = DirectionTo(here, newGoal) + kFacings[facingMode];
    *this = {.from = here, .goal = newGoal, .speed = newSpeed, .startMs = ServerNow()};
}

void Moving::ShowTo(Player& viewer) const {
    constexpr uint32_t kIsOwnAndAllIsThere = 3;
    if (!m_player.HasAgent()) return;
    viewer.Get<PlayerBasics>().SendTick();
    Spawn(viewer, m_player.number, kCharacter, kPlayer + m_player.number, m_leg.Reached(), kRunning, kPlayersSide);
    m_player.Get<Bags>().ShowWornTo(viewer);  // at once, or the player would appear undressed
    m_player.Get<PlayerBasics>().ShowDanceIfDancing(viewer);
    if (!m_leg.IsOver()) {
        viewer.Tell(Style());
        viewer.Tell(Move(m_player.number, m_leg.goal));
    } else if (m_leg.turnSpeed) {  // turns on without end, until the next order
        viewer.Tell(Turn(m_player.number, std::copysign(INFINITY, m_leg.turnSpeed), std::abs(m_leg.turnSpeed)));
    }
    if (&viewer == &m_player) Send(Message(kAgentAnnounced).U32(m_player.number).U32(kIsOwnAndAllIsThere));
}

void Moving::OnConnect() {
    if (m_player.map) GetWays();  // reads the map's ways while the client loads the map
}

void Moving::OnEnter() { m_leg = {.from = m_player.place, .goal = m_player.place}; }

void Moving::TellAll(std::initializer_list<Bytes> messages) const {
    if (!m_player.HasAgent()) return;
    for (Player* viewer : PlayersInMap()) {
        viewer->Get<PlayerBasics>().SendTick();
        for (const Bytes& message : messages) viewer->Tell(message);
    }
}

void Moving::Go(Ways::Corners way, uint32_t facingMode, uint32_t target, std::optional<float> keyDirection) {
    if (way.empty()) return Halt();
    if (!MapIsInRange(Vec2{way.back().x, way.back().y}) || facingMode >= std::size(kFacings)) return;
    m_corners = std::move(way);
    m_target = target;
    m_facingMode = facingMode;
    m_keyDirection = keyDirection;
    GoToNextCorner();
}

Bytes Moving::Style() const {
    return Message(kAgentMoveStyle).U32(m_player.number).Float(m_leg.speed / kRunning).U8(m_facingMode);
}

void Moving::GoToNextCorner() {
    StopTurning();
    const Place from = m_leg.Reached(), goal = m_corners.front();
    m_corners.pop_front();
    const uint32_t target = m_corners.empty() ? m_target : 0;
    // Like the clients, stops the player on touching the target. A player who touches it already doesn't turn, and may
    // keep dancing.
    const auto other = m_agents.find(target);
    const bool isSolid = other == m_agents.end() || other->second.isSolid;  // other players aren't in m_agents
    const bool touches = target && isSolid;
    const float part = touches ? std::max(1 - kReach / Distance(from, goal), 0.0f) : 1;
    float speed = kRunning * m_speedFactor;
    // As in the player's own client: the more directly the keys steer into a wall, the more slowly the player slides
    // along it.
    if (m_keyDirection) speed *= std::clamp(std::cos(DirectionTo(from, goal) - *m_keyDirection) + 0.01f, 0.33f, 1.0f);
    m_leg.Begin({std::lerp(from.x, goal.x, part), std::lerp(from.y, goal.y, part), goal.plane}, speed, m_facingMode);
    if (target) m_leg.behindTarget = goal;
    if (!m_leg.IsOver()) m_player.Get<PlayerBasics>().StopDancing();
    // Sends both messages at once, so that clients never get the new speed without the new goal.
    TellAll({Style(), Move(m_player.number, goal, target)});
}

// Ends the player's turning. The clients do that by themselves if the player sets out, but not if the player is too
// near the target to move.
void Moving::StopTurning() {
    if (!m_leg.turnSpeed) return;
    m_leg.Begin(m_leg.Reached(), 0, kKeepsFacing);
    TellAll({Message(kAgentStopsTurning).U32(m_player.number)});
}

bool Moving::IsGoingSomewhere() const { return IsOnItsWay() && m_facingMode != kKeepsFacing; }

void Moving::Halt() {
    // A player who stands still gets no message: the client may have set out meanwhile, and would stop again.
    const bool wasGoingSomewhere = IsGoingSomewhere();
    m_player.Get<PlayerBasics>().StopDancing();
    m_corners.clear();
    m_followed = 0;
    StopTurning();
    // For a player who is only coming to rest, the goal counts as reached.
    m_leg.Begin(wasGoingSomewhere ? m_leg.Reached() : m_leg.goal, 0, kKeepsFacing);
    if (wasGoingSomewhere) TellAll({Message(kAgentStops).U32(m_player.number)});
}

// Lets the player stop a little further on, because the client is ahead of the server. If the client is too far ahead,
// the player leaps back. kAgentStops won't do: it would also stop a player who has set out again meanwhile.
void Moving::HaltSoon() {
    constexpr uint32_t kSoonMs = 100, kMostMs = 250;
    if (!IsGoingSomewhere()) return Halt();
    Go({m_leg.Reached(std::clamp(m_player.pingMs, kSoonMs, kMostMs))}, kKeepsFacing);
}

void Moving::PutAt(Place place) {
    m_corners.clear();
    place.facing = m_leg.Reached().facing;
    m_leg = {.from = place, .goal = place, .startMs = ServerNow(), .turnSpeed = m_leg.turnSpeed};
    m_player.place = place;
    TellAll({Message(kAgentPlaced).U32(m_player.number).Float(place.x).Float(place.y).U16(place.plane)});
}

bool Moving::IsOnItsWay() const { return !m_corners.empty() || !m_leg.IsOver(); }

bool Moving::HasComeBy(float x, float y, float radius) const {
    const Place from = m_leg.from, to = m_leg.Reached();
    const float wayX = to.x - from.x, wayY = to.y - from.y, lengthSquared = wayX * wayX + wayY * wayY;
    // The part of the way after which the player was nearest to the place.
    const float part =
        lengthSquared ? std::clamp(((x - from.x) * wayX + (y - from.y) * wayY) / lengthSquared, 0.0f, 1.0f) : 0;
    return std::hypot(from.x + part * wayX - x, from.y + part * wayY - y) < radius;
}

std::optional<Place> Moving::PlaceOf(uint32_t agent) const {
    if (agent == m_player.number) return m_leg.Reached();
    if (const auto found = m_agents.find(agent); found != m_agents.end()) return found->second.Reached();
    for (const Player* other : OthersInMap())
        if (other->number == agent) return other->place;
    return {};
}

void Moving::Halt(uint32_t agent) {
    if (agent == m_player.number) return Halt();
    Leg& leg = GetAgent(agent);
    leg.Begin(leg.Reached(), 0, kKeepsFacing);
    m_player.Get<PlayerBasics>().SendTick();
    Send(Message(kAgentStops).U32(agent));
}

void Moving::RecordFacing(uint32_t agent, uint32_t other) {
    const auto found = m_agents.find(agent);
    Leg* leg = agent == m_player.number ? &m_leg : found != m_agents.end() ? &found->second : nullptr;
    const std::optional<Place> place = PlaceOf(other);
    if (!leg || !place || Distance(leg->Reached(), *place) == 0) return;
    leg->from.facing = DirectionTo(leg->Reached(), *place);
    leg->turnSpeed = 0;
}

// Finds a place where nobody stands or is going to. If `place` is taken, tries six places around it, then twelve
// further out. If all are taken, returns the last.
Place Moving::FreePlaceAt(Place place, uint32_t agent) const {
    constexpr float kStep = 75;
    const auto isTaken = [&](Place spot) {
        const auto stands = [&](const auto& known) {
            return known.first != agent && known.second.isSolid && Distance(known.second.goal, spot) < kApart;
        };
        return std::ranges::any_of(m_world.players, [&](const Player* other) {
            if (other->map != m_player.map) return false;
            const bool isThere = other->HasAgent() && other->number != agent && Distance(other->place, spot) < kApart;
            return isThere || std::ranges::any_of(other->Get<Moving>().m_agents, stands);
        });
    };
    Place tried = place;
    for (uint32_t ring = 1; ring <= 2; ++ring) {
        const uint32_t places = 6 * ring;
        const float radius = kStep * float(ring);
        for (uint32_t i = 0; i < places && isTaken(tried); ++i) {
            // Tries the place at the side first, so that friends don't hide each other.
            const float angle = place.facing + kPi * (0.5f - 2 * float(i) / float(places));
            const Ways::Corners way = GetWays().Trace(place, radius * std::cos(angle), radius * std::sin(angle));
            if (!way.empty()) tried = {way.back().x, way.back().y, way.back().plane, place.facing};
        }
    }
    return tried;
}

void Moving::Approach(uint32_t agent) {
    const std::optional<Place> place = PlaceOf(agent);
    if (!place || agent == m_player.number) return;
    m_speedFactor = 1;
    m_sought = *place;
    Go(GetWays().Find(m_leg.Reached(), *place), kFacesForward, agent);
}

bool Moving::StepAside() {
    const Place place = m_leg.Reached();
    const auto isInTheWay = [&](const Player* other) {
        return other->HasAgent() && !other->Get<Moving>().IsOnItsWay() && Distance(other->place, place) < kApart;
    };
    if (std::ranges::none_of(OthersInMap(), isInTheWay)) return false;
    Go(GetWays().Find(place, FreePlaceAt(place, m_player.number)), kFacesForward);
    return true;
}

bool Moving::EndsCurrentAction(const ClientMessage& message) {
    constexpr uint32_t kNewActions[] = {kAttack,   kUseAttackSkill, kCancelAction, kFollow,
                                        kTalkTo,   kMoveByKeys,     kMoveToPoint,  kPickUpItem,
                                        kUseSkill, kMoveByServer,   kUseGadget};
    const bool keepsCurrentAction = message.id == kUseSkill && Fight::CanUseDuringAction(message.Number(0));
    return std::ranges::count(kNewActions, message.id) && !keepsCurrentAction;
}

void Moving::OnMessage(const ClientMessage& message) {
    if (m_player.Get<Fight>().HasFallen()) return;
    if (EndsCurrentAction(message)) m_followed = message.id == kFollow ? message.Number(0) : 0;
    switch (message.id) {
        case kMoveByKeys: {
            const Place from = PlaceIn(message);
            const uint32_t facingMode = message.Number(3);
            // As in the client.
            m_speedFactor = facingMode >= kFirstSideways ? 0.75f : facingMode >= kFirstBackward ? 0.66f : 1;
            const auto [x, y] = message.Point(2);
            Ways::Corners way = GetWays().Trace(from, x, y);
            // Trace finds no way in a corner. Then the player goes on to the client's place, which is a little further
            // than the server's. A player who has come onto a bridge or off it also goes there first.
            if (way.empty() || from.plane != m_leg.Reached().plane) way.push_front(from);
            return Go(std::move(way), facingMode, 0, std::atan2(y, x));
        }
        case kMoveToPoint:
        case kMoveByServer:
            m_speedFactor = 1;
            return Go(GetWays().Find(m_leg.Reached(), PlaceIn(message)), kFacesForward);
        case kStopHere: return Go({PlaceIn(message)}, kKeepsFacing);
        case kTurn: return TurnTo(message.Float(0), message.Float(1));
        case kAttack:
        case kFollow:
        case kTalkTo:
        case kPickUpItem:
        case kUseGadget: return Approach(message.Number(0));
    }
}

// With an infinite `heading`, the player turns until the next order. A player who is moving can't turn.
void Moving::TurnTo(float heading, float speedFactor) {
    const bool isFactorValid = speedFactor >= 0 && speedFactor <= 1;  // false for NAN, too
    if (std::isnan(heading) || !isFactorValid) return;
    const float speed = speedFactor * kFastestTurn;
    if (m_leg.IsOver()) {
        m_leg.Begin(m_leg.Reached(), 0, kKeepsFacing);
        if (std::isfinite(heading))
            m_leg.from.facing = heading;
        else
            m_leg.turnSpeed = std::copysign(speed, heading);
    }
    TellAll({Turn(m_player.number, heading, speed)});
}

// Sets out after the agent that the player follows. Returns false if there is none, or if the player can't come any
// nearer.
bool Moving::FollowFurther() {
    const std::optional<Place> place = m_followed ? PlaceOf(m_followed) : std::nullopt;
    if (!place || m_player.Get<Fight>().HasFallen()) m_followed = 0;
    if (!m_followed) return false;
    const bool isNear = Distance(*place, m_player.place) < 1.5f * kReach;
    const bool hasMoved = Distance(*place, m_sought) != 0;  // since the player set out for the agent
    if (isNear || !hasMoved) return false;
    Approach(m_followed);
    return true;
}

void Moving::OnTick(uint32_t ms) {
    m_player.place = m_leg.Reached();
    // The player turns at the tick that comes nearest to the corner. But where a bridge begins or ends, the player has
    // to reach the corner itself: otherwise the clients would use the wrong plane.
    const bool changesPlane = m_leg.from.plane != m_leg.goal.plane;
    const float halfTick = m_leg.speed * float(ms) / 2000;  // how far the player goes in half a tick
    if (Distance(m_player.place, m_leg.goal) > (changesPlane ? 0 : halfTick)) return;
    if (!m_corners.empty()) return GoToNextCorner();
    if (FollowFurther()) return;
    // If the target has gone away, the clients let the player go on to the end of the way.
    const std::optional<Place> end = std::exchange(m_leg.behindTarget, {});
    if (!end) return;
    const std::optional<Place> target = PlaceOf(m_target);
    if (!target || Distance(*target, *end) > kReach) m_leg.Begin(*end, m_leg.speed, m_facingMode);
}

const Moving::Agent& Moving::GetAgent(uint32_t agent) const {
    const auto found = m_agents.find(agent);
    if (found == m_agents.end()) throw std::runtime_error("there is no agent " + std::to_string(agent));
    return found->second;
}

void Moving::ShowCharacter(uint32_t agent, uint32_t npc, Place place, uint32_t side, float room) {
    if (m_agents.try_emplace(agent, Agent{{place, place}}).second)
        Spawn(m_player, agent, kCharacter, kNpc + npc, place, kStrolling, side, room);
}

void Moving::ShowPlayer(uint32_t number, Place place) {
    if (m_agents.try_emplace(number, Agent{{place, place}}).second)
        Spawn(m_player, number, kCharacter, kPlayer + number, place, kStrolling, kPlayersSide);
}

void Moving::ShowGadget(uint32_t agent, uint32_t type, Place place) {
    if (m_agents.try_emplace(agent, Agent{{place, place}}).second)
        Spawn(m_player, agent, kGadget, type, place, kStrolling, 0);
}

void Moving::ShowItem(uint32_t agent, uint32_t item, Place place) {
    Agent lying = {{place, place}};
    lying.isSolid = false;
    if (m_agents.try_emplace(agent, lying).second) Spawn(m_player, agent, kItem, item, place, kStrolling, 0);
}

void Moving::RemoveFromView(uint32_t agent) {
    if (m_agents.erase(agent)) Send(Message(kAgentRemoved).U32(agent));
}

void Moving::Walk(uint32_t agent, Place goal) {
    Agent& walker = GetAgent(agent);
    if (walker.plan) {
        goal.facing = walker.plan->facing;
        walker.plan = goal;
        return;
    }
    walker.Begin(goal, kStrolling, kFacesForward);
    m_player.Get<PlayerBasics>().SendTick();
    Send(Move(agent, goal));
}

bool Moving::IsOnItsWay(uint32_t agent) const { return !GetAgent(agent).IsOver(); }

void Moving::Look(uint32_t agent, float heading) {
    constexpr float kGlance = 0.3f;  // in radians; for a smaller turn, nobody moves their feet
    Leg& leg = GetAgent(agent);
    if (std::abs(std::remainder(heading - leg.from.facing, 2 * kPi)) < kGlance) return;
    leg.from.facing = heading;
    m_player.Get<PlayerBasics>().SendTick();
    Send(Turn(agent, heading, kFastestTurn));
}

void Moving::MakeListen(uint32_t agent, Place speaker) {
    // The clients may take this long to stop the agent, which can't turn while it moves.
    constexpr uint32_t kHaltMs = 400;
    Agent& listener = GetAgent(agent);
    if (!listener.plan) {
        listener.plan = listener.goal;
        listener.plan->facing = listener.from.facing;
        if (!listener.IsOver()) Halt(agent);
    }
    if (ServerNow() - listener.startMs >= kHaltMs) Look(agent, DirectionTo(listener.goal, speaker));
}

void Moving::GoOnAfterListening(uint32_t agent) {
    Agent& listener = GetAgent(agent);
    const std::optional<Place> plan = std::exchange(listener.plan, {});
    if (!plan) return;
    if (Distance(*plan, listener.goal) > 0)
        Walk(agent, *plan);
    else
        Look(agent, plan->facing);
}

void Moving::WalkTowards(uint32_t agent, Place goal, float speed, float gap) {
    Leg& leg = GetAgent(agent);
    const Place from = leg.Reached();
    const Ways::Corners way = GetWays().Find(from, goal);
    if (way.empty()) return;
    goal = way.front();
    // Avoids a division by 0. Callers with a gap only send agents who are further away than that.
    if (const float length = Distance(from, goal); way.size() == 1 && length > gap)
        goal = {std::lerp(goal.x, from.x, gap / length), std::lerp(goal.y, from.y, gap / length), goal.plane};
    leg.Begin(goal, speed, kFacesForward);
    SendWay(agent);
}

void Moving::CopyAgentFrom(const Moving& other, uint32_t agent) {
    GetAgent(agent) = other.GetAgent(agent);
    if (!GetAgent(agent).IsOver()) SendWay(agent);
}

void Moving::SendWay(uint32_t agent) const {
    const Leg& leg = GetAgent(agent);
    m_player.Get<PlayerBasics>().SendTick();
    Send(Message(kAgentSpeed).U32(agent).Float(leg.speed));
    Send(Move(agent, leg.goal));
}
