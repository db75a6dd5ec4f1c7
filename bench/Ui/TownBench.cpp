// A frame in a crowded town: 200 players walk about, talk and change their armour around the fountain, like the
// visitors that "/crowd" creates. "us" is what the median frame costs the game thread, without the renderer. "worst"
// says how many times as long the slowest frame in a hundred takes, and should be at most 2. "allocations" counts the
// allocations of a frame without messages. The percentages show where the time goes.
#include <random>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Graphics/GrInt.h"
#include "bench/Allocations.h"
#include "bench/Profile.h"
#include "bench/Ui/Game/Harbour.h"

namespace {

class Town : public InHarbour {
public:
    Town() {
        AgSetGround(nullptr);  // the harbour's own ground, instead of the open plane of InGame
        CpsStartup();
        Arrive(kTown, false, {0, -500});
        ShowView();
        for (uint32_t visitor = 0; visitor < kVisitors; ++visitor) {
            world.AddDressedPlayer(kFirst + visitor, AnyPlace(),
                                   (u"Visitor " + std::u16string(1, char16_t(0x100 + visitor))).c_str());
            PassFrame();
        }
        GrTextureSetBudget(false);  // until all textures are ready, a frame may take any time to paint them
        for (int frame = 0; frame < 1000; ++frame) PassFrame();
        GrTextureSetBudget(true);
    }

    // Returns whether messages arrived.
    bool PassFrame() {
        constexpr uint32_t kTurnMs = 50, kTurnsBetweenLines = 40, kTurnsBetweenClothes = 20;
        const bool isTurn = (m_ms += kFrameMs) >= kTurnMs;
        if (isTurn) {
            m_ms -= kTurnMs;
            const AgentId visitor = kFirst + m_random() % kVisitors;
            const Vec2 goal = AnyPlace();
            Say(42, {visitor, goal.x, goal.y, 0, 0});
            ++m_turns;
            if (m_turns % kTurnsBetweenLines == 0) Speak(visitor);
            if (m_turns % kTurnsBetweenClothes == 0) world.Dress(visitor, uint32_t(m_random()));
        }
        Live(kFrameMs);
        return isTurn;
    }

    // The allocations of the benchmark itself in a quiet frame, when it only sends the time.
    uint64_t OwnAllocations() {
        const uint64_t before = s_allocations;
        Say(31, {0});
        return s_allocations - before;
    }

private:
    static constexpr AgentId kFirst = 10;
    static constexpr uint32_t kVisitors = 200;

    Vec2 AnyPlace() {
        return home + Vec2{float(int32_t(m_random() % 1700)) - 850, float(int32_t(m_random() % 1300)) - 500};
    }
    void Speak(AgentId visitor) {
        constexpr uint32_t kAll = 3;
        Say(93, {u"\x0108\x0107Mind the fountain.\x0001"});
        Say(97, {visitor, kAll});
    }

    std::minstd_rand m_random;
    uint32_t m_ms = 0, m_turns = 0;
};

void CrowdedTown(benchmark::State& state) {
    constexpr size_t kFrames = 3000;
    Town town;
    for (auto _ : state) {
        const Profile::Part parts[] = {{"messages", &MsgConnReceive}, {"agents", &AvUpdate},
                                       {"armour", &CpsUpdate},        {"figures", &AvDraw},
                                       {"map", &MapUpdate},           {"map's drawing", &MapDraw},
                                       {"drawing", &IGrRenderModels}, {"interface", &IFrameMsgSend}};
        std::vector<double> times;
        const uint64_t own = town.OwnAllocations();
        uint64_t allocations = 0, quietFrames = 0;
        for (size_t frame = 0; frame < kFrames; ++frame) {
            const uint64_t before = s_allocations;
            bool isQuiet = false;
            times.push_back(CostOf([&] { isQuiet = !town.PassFrame(); }));
            if (isQuiet) allocations += s_allocations - before - own, ++quietFrames;
        }
        std::ranges::sort(times);
        state.counters["us"] = times[kFrames / 2];
        state.counters["worst"] = times[kFrames * 99 / 100] / times[kFrames / 2];
        state.counters["allocations"] = double(allocations) / double(quietFrames);
        Profile profile(parts);
        for (size_t frame = 0; frame < kFrames; ++frame) town.PassFrame();
        profile.Report(state);
    }
}
BENCHMARK(CrowdedTown)->Iterations(1);

}  // namespace
