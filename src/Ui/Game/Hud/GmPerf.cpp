// The developers' performance display.
#include "Base/rtl/Owned.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrPerf.h"
#include "Engine/Sound/Sound.h"
#include "Net/Msg/Msg.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiWindow.h"

namespace {

// One series for each SndStat. The last two have other names than their values: "Memory" shows kCacheMisses, and
// "Cache Misses" shows kDecodes.
constexpr GrPerfSeries kSeries[] = {{u"Sounds", 0xFF00FF00},
                                    {u"Streams", 0xFFFFFF40},
                                    {u"Scripts", 0xFF8080FF},
                                    {u"Memory", 0xFFFF0000},
                                    {u"Cache Misses", 0xFFFF00FF}};

class Perf : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlTextProc; }

private:
    void OnCreate(UserWord) override {
        CtlTextSetGlyphFlags(Frame(), kGrTextShadow);
        FrameSubscribe(Frame(), kFrPreDraw);
        FrameSetTimer(Frame(), 0, 0);
    }
    void OnTimer(const FrTimer&) override {
        constexpr TextId kTextReport = 1115;
        const uint32_t busierDirection =
            std::max(MsgPerfGetRate(MsgTraffic::kSent), MsgPerfGetRate(MsgTraffic::kReceived));
        CtlTextSetText(
            Frame(),
            TextEncodeFormat(kTextReport, {{kNum1, GrPerfGetCounter(kGrPerfTriangles, GrPerfStatistic::kLastFrame)},
                                           {kNum2, GrPerfGetCounter(kGrPerfFrames, GrPerfStatistic::kLastSecond)},
                                           {kNum3, busierDirection}}));
        FrameSetTimer(Frame(), 0, 1);
    }
    void OnPreDraw(float) override {
        constexpr uint32_t kMemory = 3;
        float values[std::size(kSeries)];
        for (uint32_t i = 0; i < std::size(values); ++i) values[i] = float(SndGetStat(SndStat(i)));
        values[kMemory] /= 1 << 20;  // meant for bytes, but kCacheMisses is always 0
        GrPerfGraphAddSample(m_graph, values);
    }

    const Owned<HGrPerfGraph> m_graph{GrPerfGraphCreate(u"Sounds", kSeries, 0, 100)};
};

}  // namespace

UserWord GmPerfProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Perf>(msg, data, result); }
