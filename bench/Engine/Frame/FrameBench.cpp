// What it costs to redraw the interface when 10 of its frames have changed. "idle" says how many times as long the
// changes take with 1,000 unchanged frames beside them. It should stay below 2.

#include <benchmark/benchmark.h>

#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrBuild.h"
#include "bench/Engine/Frame/Interface.h"

namespace {

HGrMaterial s_material;

UserWord Proc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrPaint) return FrameDefaultProc(msg, data, result);
    const auto& paint = FrameData<FrPaint>(data);
    if (paint.Wants(kFrLayerImage))
        FrameContentAddQuad(msg.frame, paint.Client(), s_material, {1, 1}, {0, 0}, kFrLayerImage);
    return 0;
}

class Frames {
public:
    Frames() {
        s_material = GrMaterialCreateFromColor(0xFFFFFFFF);
        for (HFrame& frame : m_changing) frame = Make();
    }
    ~Frames() { HandleClose(s_material); }

    HFrame Make() {
        HFrame frame = FrameCreate(kFrRoot, 0, m_count, Proc);
        FrameSetRect(frame, {float(m_count % 40 * 45), float(m_count / 40 * 30)}, {40, 25});
        ++m_count;
        return frame;
    }
    // Microseconds per picture.
    struct Cost {
        double changes = 0, still = 0;
        double OfChanging() const { return changes - still; }
    };
    Cost Measure() {
        constexpr int kPictures = 4000;
        Cost cost;
        for (int i = 0; i < kPictures; ++i) {
            const bool changes = i & 1;
            const double time = m_interface.Show([&] {
                for (HFrame frame : m_changing) {
                    if (!changes) break;
                    FrameContentClear(frame);
                    FrameMove(frame, {float(i & 2), 0});
                }
            });
            (changes ? cost.changes : cost.still) += time / (kPictures / 2);
        }
        return cost;
    }

private:
    Interface m_interface;
    HFrame m_changing[10];
    int32_t m_count = 0;
};

void PictureWithIdleFrames(benchmark::State& state) {
    Frames frames;
    frames.Measure();
    const double alone = frames.Measure().OfChanging();
    for (int i = 0; i < 1000; ++i) frames.Make();
    frames.Measure();
    Frames::Cost cost;
    for (auto _ : state) cost = frames.Measure();
    state.counters["changes"] = cost.changes;
    state.counters["still"] = cost.still;
    state.counters["idle"] = cost.OfChanging() / alone;
}
BENCHMARK(PictureWithIdleFrames)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
