// The cost of a step of the agent world should grow with the number of agents, not with its square.
#include <cmath>
#include <random>

#include "Client/Agent/AgWorld.h"
#include "bench/Compare.h"

namespace {

// Agents that block each other's way and never rest, about eight in each cell of the world.
class Crowd {
public:
    explicit Crowd(uint32_t count) : m_count(count), m_side(kAgCellSize * std::sqrt(float(count) / 8)) {
        PropContextSetCurrent(m_context);
        AgSetWorldBounds({0, 0, m_side, m_side});
        for (AgentId id = 1; id <= count; ++id) {
            const AgLocation place = {Between(0, m_side), Between(0, m_side)};
            AgGetWorld().Create(
                {id, 0, AgKind::kCharacter, kAgSolid, place, {1, 0}, {1, kAgFaceForward}, 288, 20, 10, id},
                {[](const AgNotifyRecord&) {}});
        }
    }
    ~Crowd() { PropContextDestroy(m_context); }

    void LiveASecond() {
        PropContextSetCurrent(m_context);
        AgWorld& world = AgGetWorld();
        for (int tick = 0; tick < 10; ++tick) {
            world.OnServerTick(100);
            for (AgentId id = 1; id <= m_count; ++id)
                if (AgAgent& agent = world.server[id]; !agent.IsMoving())
                    agent.MoveToGoal({Near(agent.Position().x), Near(agent.Position().y)}, 0);
            for (int frame = 0; frame < 5; ++frame) AgWorldAdvance(20);
        }
    }

private:
    float Between(float low, float high) { return std::uniform_real_distribution(low, high)(m_random); }
    float Near(float x) { return Between(std::max(x - 1500, 0.0f), std::min(x + 1500, m_side)); }

    PropContext* m_context = (AgRegister(), PropContextCreate(0));
    std::mt19937 m_random;
    uint32_t m_count;
    float m_side;
};

// "speed" says how many times as long a thousand agents take as a hundred.
void HundredAgainstThousand(benchmark::State& state) {
    Crowd hundred(100), thousand(1000);
    Compare(
        state, [&] { hundred.LiveASecond(); }, [&] { thousand.LiveASecond(); });
}
BENCHMARK(HundredAgainstThousand);

}  // namespace
