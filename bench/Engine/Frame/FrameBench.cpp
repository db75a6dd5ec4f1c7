// What a picture of the interface costs while 10 frames show something else in each. "idle" tells how many times as
// long it takes with 1,000 frames beside them that stay as they are. It is meant to stay below 2.

#include <benchmark/benchmark.h>

#include <chrono>

#include "Engine/Event/EvtContext.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Text/Text.h"

namespace {

HGrMaterial s_material;

UserWord Proc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrBuildContent) return FrameDefaultProc(msg, data, result);
    const auto& build = FrameData<FrBuildContent>(data);
    if (build.Wants(kFrLayerImage))
        FrameContentAddQuad(msg.frame, build.Client(), s_material, {1, 1}, {0, 0}, kFrLayerImage);
    return 0;
}

class Interface {
public:
    Interface() {
        GrBackEndSet(GrBackEndKind::kDx9, [](GrDeviceId, std::span<const uint8_t>) { return GrDdiResult::kOk; });
        m_device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
        GrDeviceSetMode(m_device, GrDevMode::kWindowed);
        EvtRegister();
        TextRegister();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        PropContextSetCurrent(m_context->prop);
        EvtDrain(*m_context);
        FrameInitialize(m_device);
        Send(EvtType::kWindowSize, EvtWindowSize{1920, 1080});
        s_material = GrMaterialCreateFromColor(0xFFFFFFFF);
        for (HFrame& frame : m_changing) frame = Make();
    }
    ~Interface() {
        FrameShutdown();
        HandleClose(s_material);
        EvtContextEnd(*m_context);
        HandleClose(m_device);
    }

    HFrame Make() {
        HFrame frame = FrameCreate(0, 0, m_count, Proc);
        FrameSetRect(frame, {float(m_count % 40 * 45), float(m_count / 40 * 30)}, {40, 25});
        ++m_count;
        return frame;
    }
    // Of a picture, in microseconds.
    struct Cost {
        double changes = 0, still = 0;
        double OfChanging() const { return changes - still; }
    };
    Cost Measure() {
        constexpr int kPictures = 4000;
        Cost cost;
        for (int i = 0; i < kPictures; ++i) {
            const auto start = std::chrono::steady_clock::now();
            const bool changes = i & 1;
            for (HFrame frame : m_changing) {
                if (!changes) break;
                FrameContentClear(frame);
                FrameMove(frame, {float(i & 2), 0});
            }
            Send(EvtType::kElapsed, EvtNumber{16});
            Send(EvtType::kFrame, EvtNumber{16});
            const std::chrono::duration<double, std::micro> time = std::chrono::steady_clock::now() - start;
            (changes ? cost.changes : cost.still) += time.count() / (kPictures / 2);
        }
        return cost;
    }

private:
    template <class T>
    void Send(EvtType type, const T& data) {
        EvtDispatchEvent(*m_context, {type, true, sizeof data, &data}, false);
    }

    HGrDevice m_device;
    EvtContext* m_context;
    HFrame m_changing[10];
    int32_t m_count = 0;
};

void PictureWithIdleFrames(benchmark::State& state) {
    Interface interface;
    interface.Measure();
    const double alone = interface.Measure().OfChanging();
    for (int i = 0; i < 1000; ++i) interface.Make();
    interface.Measure();
    Interface::Cost cost;
    for (auto _ : state) cost = interface.Measure();
    state.counters["changes"] = cost.changes;
    state.counters["still"] = cost.still;
    state.counters["idle"] = cost.OfChanging() / alone;
}
BENCHMARK(PictureWithIdleFrames)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
