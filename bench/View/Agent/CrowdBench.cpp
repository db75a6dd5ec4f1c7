// The cost of a crowded town should grow with the number of players, and newcomers shouldn't make the game stutter.
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "Engine/Model/MdlFile.h"
#include "View/Composite/CpsData.h"
#include "bench/Measure.h"
#include "test/Engine/Map/TestMaps.h"
#include "test/PackedContent.h"
#include "test/View/Agent/ViewMap.h"

namespace {

constexpr float kSeconds = 0.02f;

struct Content {
    PackedContent content{SampleFolder() / "content"};
    Owned<HGrDevice> device = CreateIdleDevice();
};

class Town : Content, public ViewMap {
public:
    Town() {
        ConstLoad();
        camera = {{-700, 0, -600}, {200, 0, -100}};
        Begin(u"(null)", kTown);
        ExpandFigures();
        // Lets the map arrive first. Otherwise, the models of all players would be put together at once.
        Watch(4);
    }

    void Arrive() {
        const AgentId agent = kFirst + m_count++;
        AddDressedPlayer(agent, PlaceOf(agent, false));
    }
    void GrowTo(uint32_t count) {
        while (m_count < count) Arrive();
        GrTextureSetBudget(false);  // until all textures are ready, a frame may take any time to paint them
        for (int frame = 0; frame < 1000; ++frame) TimeFrame();
        GrTextureSetBudget(true);
    }

    // Returns what a frame costs. All players walk to and fro.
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
    // Expands the models of all characters before the measurement. The game does this in the background during the
    // download.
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

uint64_t PageFaults() {
    rusage usage;
    getrusage(RUSAGE_THREAD, &usage);
    return uint64_t(usage.ru_minflt);
}

struct FrameCost {
    double time = 0, faults = 0;  // page faults: touching memory for the first time can cost more than all the rest
};

// "crowd" says how many times as long a frame takes with 200 players as with 50. It should be at most 4.5. For the
// other two counters, the first 50 players arrive, one per frame. "worst" and "20th" compare the slowest and the 20th
// slowest of these frames with a later one. They should be at most 12 and 5.
void FiftyAndTwoHundred(benchmark::State& state) {
    Town town;
    for (auto _ : state) {
        std::vector<FrameCost> frames(400);
        for (size_t i = 0; i < frames.size(); ++i) {
            const uint64_t faults = PageFaults();
            frames[i].time = CostOf([&] {
                if (i < 50) town.Arrive();
                town.TimeFrame();
            });
            frames[i].faults = double(PageFaults() - faults);
        }
        std::ranges::sort(frames, std::greater(), &FrameCost::time);
        town.GrowTo(50);
        const double fifty = town.MedianFrame();
        town.GrowTo(200);
        state.counters["crowd"] = town.MedianFrame() / fifty;
        state.counters["worst"] = frames[0].time / fifty;
        state.counters["worst's faults"] = frames[0].faults;
        state.counters["20th"] = frames[19].time / fifty;
        state.counters["20th's faults"] = frames[19].faults;
        state.counters["us of 50"] = fifty;
    }
}
BENCHMARK(FiftyAndTwoHundred)->Iterations(1);

}  // namespace
