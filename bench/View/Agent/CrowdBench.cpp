// A crowded town should cost the game thread by the number of figures, and newcomers shouldn't make it stutter.
#include "bench/Compare.h"
#include "test/Engine/Map/TestMaps.h"
#include "test/View/Agent/ViewMap.h"
#include "test/scene/Reference.h"

namespace {

constexpr float kSeconds = 0.02f;

// Of this thread alone, so that a busy machine doesn't count.
double Now() {
    timespec time;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + 1e-9 * double(time.tv_nsec);
}

struct Content {
    PackedContent content{(SampleFolder() / "content").c_str()};
    Owned<HGrDevice> device = CreateIdleDevice();
};

class Town : Content, public ViewMap {
public:
    Town() {
        ConstLoad();
        camera = {{-700, 0, -600}, {200, 0, -100}};
        Begin(u"(null)", kTown);
    }

    void Arrive() {
        const AgentId agent = kFirst + m_count++;
        AddDressedPlayer(agent, PlaceOf(agent, false));
    }
    void GrowTo(uint32_t count) {
        while (m_count < count) Arrive();
        GrTextureSetBudget(false);  // until all are painted
        for (int frame = 0; frame < 20; ++frame) TimeFrame();
        GrTextureSetBudget(true);
    }

    // All walk to and fro.
    double TimeFrame() {
        constexpr uint32_t kFramesOneWay = 50;
        if (m_frames++ % kFramesOneWay == 0)
            for (AgentId agent = kFirst; agent < kFirst + m_count; ++agent) {
                const Vec2 goal = PlaceOf(agent, m_frames / kFramesOneWay % 2);
                Say(42, {agent, goal.x, goal.y, 0, 0});
            }
        const double start = Now();
        Frame(kSeconds);
        return Now() - start;
    }
    double MedianFrame() {
        std::vector<double> times(101);
        for (double& time : times) time = TimeFrame();
        std::ranges::sort(times);
        return times[times.size() / 2];
    }

private:
    static constexpr AgentId kFirst = 10;
    static Vec2 PlaceOf(AgentId agent, bool isThere) {
        return {float(agent % 10) * 60 + (isThere ? 300 : 0), float(agent * 7 % 20) * 50 - 500 + float(agent / 20) * 4};
    }

    uint32_t m_count = 0, m_frames = 0;
};

// "crowd": what 200 cost, in frames of 50; at most 4.5. "arrival": the worst frame while those 50 come; at most 3.
void FiftyAndTwoHundred(benchmark::State& state) {
    Town town;
    for (auto _ : state) {
        double worst = 0;
        for (int player = 0; player < 50; ++player) {
            const double start = Now();
            town.Arrive();
            town.TimeFrame();
            worst = std::max(worst, Now() - start);
        }
        town.GrowTo(50);
        const double fifty = town.MedianFrame();
        town.GrowTo(200);
        state.counters["crowd"] = town.MedianFrame() / fifty;
        state.counters["arrival"] = worst / fifty;
        state.counters["ms of 50"] = 1000 * fifty;
    }
}
BENCHMARK(FiftyAndTwoHundred)->Iterations(1);

}  // namespace
