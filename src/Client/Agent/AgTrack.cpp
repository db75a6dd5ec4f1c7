#include "Client/Agent/AgTrack.h"

#include <algorithm>
#include <cmath>

#include "Client/Agent/AgGround.h"
#include "Client/Agent/AgWorld.h"

namespace {

// A follower may be this far from its track, in space and in time. Beyond that, it is put back on the track.
constexpr float kLeeway = 25;
constexpr int32_t kLeewayMs = 250;

// A prediction holds if the server's agent is within kNearTrack of the predicted track, or within kNearAgent of the
// predicted agent and able to walk there. It always holds while the server carries the agent (kAgFaceCarried).
constexpr float kNearTrack = 100;
constexpr float kNearAgent = 300;

constexpr int32_t kRepeatAfterMs = 2500;  // a repeated node is only recorded if the previous one is older than this
constexpr int32_t kRenewAfterMs = 3333;   // a new node is always recorded if the previous one is older than this
constexpr int32_t kKeepMs = 5000;         // older nodes are dropped
constexpr size_t kMostNodes = 4096;       // if a track has more, the older half is dropped

int32_t MsFromTo(uint32_t from, uint32_t to) { return int32_t(to - from); }  // negative: `to` is earlier
float DistanceSquared(Vec2 a, Vec2 b) { return Vec2Dot(a - b, a - b); }

bool IsNearLeg(const AgLocation& point, const AgLocation& from, const AgLocation& to) {
    float along;
    if (!(MathDistSqPointSegment2dT(point.Place(), from.Place(), to.Place(), along) < kNearTrack * kNearTrack))
        return false;
    if (from.Place() == to.Place()) return true;
    Vec2 nearest = from.Place() + (to.Place() - from.Place()) * along;
    bool isAtEnd = along >= 0.99f;  // there, the leg may have reached another plane
    AgLocation onLeg = isAtEnd ? to : AgLocationAt(nearest, from.plane);
    return AgGetGround().Distance(point, onLeg, kNearTrack) <= kNearTrack;
}

}  // namespace

AgLocation AgTracks::Node::At(uint32_t when, const Mark& next) const {
    if (when == next.time) return next.location;  // which may be on another plane
    return AgLocationAt(location.Place() + velocity * (float(MsFromTo(time, when)) * 0.001f), location.plane);
}

void AgTracks::Track::Record(const AgAgent& agent) {
    const AgAgentState& state = agent.State();
    Node node = {{agent.Position(), agent.Now()}, state.velocity, state.speed, state.style};
    Mark newEnd = agent.IsMoving() ? Mark{state.destination, state.arrivalTime} : Mark(node);
    auto repeats = [&](const Node& last) {
        return MsFromTo(last.time, node.time) <= kRepeatAfterMs && newEnd.location == end.location &&
               node.velocity == last.velocity && node.speed == last.speed && node.style == last.style;
    };
    if (!nodes.empty() && repeats(nodes.back())) {
        if (!agent.IsMoving()) end = newEnd;  // the agent has stood there until now
        return;
    }
    nodes.push_back(node);
    end = newEnd;

    size_t first = nodes.size() > kMostNodes ? nodes.size() / 2 : 0;
    while (first + 1 < nodes.size() && MsFromTo(nodes[first + 1].time, node.time) > kKeepMs) ++first;
    nodes.erase(nodes.begin(), nodes.begin() + ptrdiff_t(first));
}

// Finds the point of the track that is nearest to the follower, within kLeeway and kLeewayMs. If there is none, takes
// the point for the current time. Drops the nodes before it.
AgTracks::Course AgTracks::Track::AdvanceToFollower(uint32_t now, Vec2 follower, bool isFollowerStanding) {
    if (MsFromTo(end.time, now) > kLeewayMs) return {end.location};

    // Skips the nodes that are too far in the future.
    Mark next = end;
    size_t index = nodes.size() - 1;
    while (MsFromTo(now, nodes[index].time) > kLeewayMs) {
        if (index == 0) return {nodes[0].location};
        next = nodes[index];
        --index;
    }

    constexpr float kNoneNear = kLeeway * kLeeway;
    float nearestSquared = kNoneNear;
    std::optional<size_t> chosen;
    Course course = {};
    while (true) {
        const Node& node = nodes[index];
        bool moves = node.velocity != Vec2{};
        auto choose = [&](const AgLocation& point) {
            chosen = index;
            course = {point, moves ? next.location : kAgNowhere, node.style, node.velocity};
        };
        auto consider = [&](const AgLocation& point) {
            float distanceSquared = DistanceSquared(follower, point.Place());
            if (distanceSquared <= nearestSquared) {
                nearestSquared = distanceSquared;
                choose(point);
            }
        };

        // While no point is near, chooses the leg for the current time, or the one that is closest to it. `closestTime`
        // is the current time, or the end of the leg that is closest to it.
        uint32_t closestTime = MsFromTo(now, node.time) > 0   ? node.time
                               : MsFromTo(next.time, now) > 0 ? next.time
                                                              : now;
        bool isLegOver = MsFromTo(now, closestTime) < 0;
        if (nearestSquared == kNoneNear && (!chosen || !isLegOver)) choose(node.At(closestTime, next));

        if (moves) {
            float along = 0;  // a very short leg counts as a point
            if (DistanceSquared(node.location.Place(), next.location.Place()) >= 1)
                MathDistSqPointSegment2dT(follower, node.location.Place(), next.location.Place(), along);
            uint32_t passingTime = node.time + uint32_t(std::llrint(float(MsFromTo(node.time, next.time)) * along));
            uint32_t time = now + uint32_t(std::clamp(MsFromTo(now, passingTime), -kLeewayMs, kLeewayMs));
            bool isOnLeg = MsFromTo(node.time, time) >= 0 && MsFromTo(time, next.time) >= 0;
            if (isOnLeg) consider(node.At(time, next));
        } else {
            consider(node.location);
        }
        bool isNearEnough = isFollowerStanding && nearestSquared < kNoneNear;  // a follower that stands may stay there
        if (index == 0 || isNearEnough || MsFromTo(node.time, now) > kLeewayMs) break;
        next = node;
        --index;
    }
    nodes.erase(nodes.begin(), nodes.begin() + ptrdiff_t(*chosen));
    return course;
}

// Returns false if no leg of the track is near `point`. Otherwise drops the nodes before the first such leg.
bool AgTracks::Track::DropUntilNear(const AgLocation& point) {
    for (auto node = nodes.begin(); node != nodes.end(); ++node) {
        const AgLocation& legEnd = node + 1 == nodes.end() ? end.location : node[1].location;
        if (!IsNearLeg(point, node->location, legEnd)) continue;
        nodes.erase(nodes.begin(), node);
        return true;
    }
    return false;
}

void AgTracks::Add(AgentId id) {
    if (id >= m_tracks.size()) m_tracks.resize(id + 1);
}

void AgTracks::Forget(AgentId id) {
    m_tracks[id] = {};
    if (id == m_ownId) m_ownId = 0;
}

void AgTracks::TakeControl(AgentId id) {
    if (m_tracks[id].isLocal) return;
    m_tracks[id] = {.isLocal = true};
    m_ownId = id;
}

void AgTracks::ReleaseControl(AgentId id) {
    if (m_tracks[id].isLocal) m_tracks[id] = {};
}

void AgTracks::RecordOrReconcile(const AgAgent& agent, const AgView& view) {
    if (agent.IsRemoved()) return;
    Track& track = m_tracks[agent.State().id];
    if (!track.isLocal) {
        if (!view.isClient) track.Record(agent);
        return;
    }
    if (view.isClient) return track.Record(agent);
    if (ConfirmPrediction(track, agent)) return;
    // The server disagrees, so everybody is moved to where the server has them.
    ReleaseControl(agent.State().id);
    track.Record(agent);
    MoveAllToServer();
}

bool AgTracks::ConfirmPrediction(Track& track, const AgAgent& serverAgent) const {
    const AgAgentState& state = serverAgent.State();
    if (serverAgent.IsMoving() && state.style.facingMode == kAgFaceCarried) return true;
    if (track.DropUntilNear(state.location)) return true;
    AgLocation there = serverAgent.Position(), here = m_world.client[state.id].Position();
    if (AgGetGround().Distance(there, here, kNearAgent) > kNearAgent) return false;
    AgLocation buffer[4];
    AgGround::Way way = AgGetGround().FindPath(there, here, kNearAgent, buffer);
    return !way.empty() && serverAgent.CanStartTowards(there, way.front());
}

void AgTracks::MoveAllToServer() {
    for (AgentId id = 1; id < m_tracks.size(); ++id) {
        AgAgent* agent = m_world.client.Find(id);
        if (!agent) continue;
        ReleaseControl(id);
        const bool withFacing = id != m_ownId;
        agent->CopyFrom(m_world.server[id], withFacing);
    }
}

void AgTracks::MoveAlong(Track& track, AgAgent& agent) {
    AgLocation here = agent.Position();
    Course course = track.AdvanceToFollower(agent.Now(), here.Place(), agent.State().velocity == Vec2{});
    if (here != course.expected && AgGetGround().Distance(here, course.expected, kLeeway) > kLeeway) {
        here = AgLocationAt(m_world.Clamp(course.expected.Place()), course.expected.plane);
        agent.Place(here);
    }
    Vec2 destination = course.destination.Place();
    if (!AgIsSomewhere(course.destination) || destination == here.Place() || destination == agent.State().goal.Place())
        return;
    // The agent may have passed the end of the track. It goes back there without turning round.
    if (Vec2Dot(destination - here.Place(), course.velocity) < 0) course.style.facingMode = kAgFaceUnchanged;
    agent.SetNextMoveStyle(course.style);
    agent.MoveToGoal(course.destination, 0);
}

void AgTracks::MoveAgentsAlongTracks() {
    for (AgentId id = 1; id < m_tracks.size(); ++id) {
        Track& track = m_tracks[id];
        AgAgent* agent = track.nodes.empty() ? nullptr : m_world.client.Find(id);
        if (!agent) continue;
        if (!track.isLocal) MoveAlong(track, *agent);
        const AgAgent& recorded = track.isLocal ? *agent : m_world.server[id];
        if (MsFromTo(track.nodes.back().time, agent->Now()) > kRenewAfterMs) track.Record(recorded);
    }
}
