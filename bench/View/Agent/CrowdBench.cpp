// A crowded town should cost the game thread by the number of figures, and newcomers shouldn't make it stutter.
#include <benchmark/benchmark.h>

#include "Engine/Model/MdlFile.h"
#include "View/Composite/CpsData.h"
#include "bench/Measure.h"
#include "test/Engine/Map/TestMaps.h"
#include "test/View/Agent/ViewMap.h"
#include "test/scene/Reference.h"

namespace {

constexpr float kSeconds = 0.02f;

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
        ExpandFigures();
        Watch(4);  // those who are there when the map appears are put together at once
    }

    void Arrive() {
        const AgentId agent = kFirst + m_count++;
        AddDressedPlayer(agent, PlaceOf(agent, false));
    }
    void GrowTo(uint32_t count) {
        while (m_count < count) Arrive();
        GrTextureSetBudget(false);  // until all are painted
        for (int frame = 0; frame < 1000; ++frame) TimeFrame();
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
        return CostOf([&] { Frame(kSeconds); });
    }
    double MedianFrame() {
        std::vector<double> times(101);
        for (double& time : times) time = TimeFrame();
        return Median(std::move(times));
    }

private:
    // Players get models expanded in the background while they are fetched, and only then loaded.
    static void ExpandFigures() {
        for (CompositeId id = 1; const CompositeRecord* record = CpsDataGetRecord(id); ++id)
            for (uint32_t slot = 0; slot < kCpsFileSlots; ++slot)
                if (record->files[slot] && !CpsDataIsTextureSlot(slot))
                    HandleClose(ModelFileOpen(FileIdToName(record->files[slot]), kFileRead));
    }

    static constexpr AgentId kFirst = 10;
    static Vec2 PlaceOf(AgentId agent, bool isThere) {
        return {float(agent % 10) * 60 + (isThere ? 300 : 0), float(agent * 7 % 20) * 50 - 500 + float(agent / 20) * 4};
    }

    uint32_t m_count = 0, m_frames = 0;
};

// "crowd": what 200 cost, in frames of 50; at most 4.5. "arrival": the worst frame while those 50 come, one in each of
// the first frames, and until the last can be seen; at most 3.
void FiftyAndTwoHundred(benchmark::State& state) {
    Town town;
    for (auto _ : state) {
        double worst = 0;
        for (int frame = 0; frame < 400; ++frame) {
            worst = std::max(worst, CostOf([&] {
                                 if (frame < 50) town.Arrive();
                                 town.TimeFrame();
                             }));
        }
        town.GrowTo(50);
        const double fifty = town.MedianFrame();
        town.GrowTo(200);
        state.counters["crowd"] = town.MedianFrame() / fifty;
        state.counters["arrival"] = worst / fifty;
        state.counters["us of 50"] = fifty;
    }
}
BENCHMARK(FiftyAndTwoHundred)->Iterations(1);

}  // namespace
