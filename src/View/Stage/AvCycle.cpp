// Cycles through targets by key. Those already visited keep their order even if they move, so that repeated presses
// reach everybody, and the key for the opposite direction leads back the same way.
#include <numbers>

#include "View/Stage/AvManager.h"
#include "View/Stage/AvSelect.h"

namespace {

struct Cycle {
    uint32_t mask = 0;
    std::vector<AgentId> visited;
    AgentId current = 0;
};
Cycle& s_cycle = *new Cycle;

// Returns the agent's distance, plus penalties for its direction, and if the mask prefers other agents. The agent with
// the lowest cost is the best target. Returns nothing if the agent can't be a target.
std::optional<float> CostOf(AgentId agent) {
    constexpr float kByAngle = 10 / std::numbers::pi_v<float>, kLastRankPenalty = 750, kMostCost = 4500;
    const AvAgentView &origin = *AvAgentLookup(AvGetControlledAgent()), *view = AvAgentLookup(agent);
    const std::optional<AvRank> rank = view ? view->Filter(s_cycle.mask) : std::nullopt;
    if (!rank) return {};
    const Vec2 offset = view->Location().Place() - origin.Location().Place();
    const float angle = std::abs(AvWrapAngle(std::atan2(offset.y, offset.x) - origin.FacingAngle()));
    const float cost = angle * kByAngle + (rank == kAvRanksLast ? kLastRankPenalty : 0) + Vec2Length(offset);
    return cost <= kMostCost ? std::optional(cost) : std::nullopt;
}

// Returns the agent whose cost beats those of all others that haven't been visited, or 0. Of equal costs, a strict
// comparison such as std::less prefers the first, and others the last.
template <class Beats>
AgentId FindUnvisited(Beats beats) {
    AgentId best = 0;
    float bestCost = 0;
    for (AgentId agent = 1; agent < AvGetIdLimit(); ++agent) {
        const std::optional<float> cost = CostOf(agent);
        if (cost && (!best || beats(*cost, bestCost)) && !std::ranges::count(s_cycle.visited, agent)) {
            best = agent;
            bestCost = *cost;
        }
    }
    return best;
}

template <class Beats>
AgentId Advance(Beats beats) {
    std::vector<AgentId>& visited = s_cycle.visited;
    // Erases the agents that no longer qualify, from `from` up to the first that does. Returns that one.
    auto skipUnfit = [&](std::vector<AgentId>::iterator from) {
        return visited.erase(from, std::find_if(from, visited.end(), CostOf));
    };
    if (const auto current = std::ranges::find(visited, s_cycle.current); current != visited.end())
        if (const auto next = skipUnfit(current + 1); next != visited.end()) return *next;
    if (const AgentId fresh = FindUnvisited(beats)) return visited.emplace_back(fresh);

    // Everybody has been visited: the first one is next, and moves to the end.
    skipUnfit(visited.begin());
    if (visited.empty()) return 0;
    std::rotate(visited.begin(), visited.begin() + 1, visited.end());
    return visited.back();
}

template <class Step>
AgentId Go(uint32_t mask, Step step) {
    if (mask != s_cycle.mask) s_cycle = {mask};
    const AgentId found = AvGetControlledAgent() ? step() : 0;
    s_cycle.current = found;
    AvSelectSetTarget(found);
    return found;
}

}  // namespace

void AvTargetCycleReset() { s_cycle = {}; }

void AvTargetCycleForget(AgentId agent) {
    std::erase(s_cycle.visited, agent);
    if (s_cycle.current == agent) s_cycle.current = 0;
}

// Of equal costs, this function chooses the first, but AvSelectCycleNext and AvSelectCyclePrevious choose the last.
AgentId AvSelectCycleFirst(uint32_t mask) {
    AvTargetCycleReset();
    return Go(mask, [] { return Advance(std::less<>()); });
}

AgentId AvSelectCycleNext(uint32_t mask) {
    return Go(mask, [] { return Advance(std::less_equal<>()); });
}

AgentId AvSelectCyclePrevious(uint32_t mask) {
    // Goes through the visited agents backwards. Before the first of them comes the worst of the others.
    return Go(mask, [] {
        std::ranges::reverse(s_cycle.visited);
        const AgentId found = Advance(std::greater_equal<>());
        std::ranges::reverse(s_cycle.visited);
        return found;
    });
}
