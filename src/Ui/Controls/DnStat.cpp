#include "Ui/Controls/DnStat.h"

#include <limits>

#include "Base/rtl/Assign.h"
#include "Client/Mission/MsCli.h"
#include "Download/DnApi.h"
#include "Engine/Graphics/GrPerf.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr TextId kTextKilobytes = 47336, kTextMegabytes = 47337, kTextServer = 47338, kTextLatency = 47339,
                 kTextFrameRate = 47357;

UiImages s_lights(277147, {16, 16}, {64, 16}, 3);
enum Light : uint32_t { kGood, kFair, kPoor };  // the cells of s_lights

bool s_mayTrack = true;
bool s_isTracking = false;

void StopDownloadTracking() {
    if (std::exchange(s_isTracking, false)) DnTrackEnd();
}

class Status : public UiWindow {
public:
    static void LoadShared() { s_lights.Load(); }
    static void ReleaseShared() { s_lights.Release(); }

private:
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesHover, kFrTakesDrops | kFrTakesWheel);
        FrameSubscribe(Frame(), kFrTick);
        FrameSetTimer(Frame(), 0, 1);
        UpdateTip();
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {16, 16}; }

    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kArrow = 8976;
        if (paint.Wants(kFrLayerFill) && HasLatency()) s_lights.Draw(Frame(), paint.Client(), GetLight(), kFrLayerFill);
        if (paint.Wants(kFrLayerImage) && m_isFetching)
            UiDrawPicture(Frame(), paint.Client(), {kArrow, {16, 16}}, kFrLayerImage);
    }

    void OnTimer(const FrTimer&) override {
        FrameSetTimer(Frame(), 0, 1);
        m_latency = GcGetLatency();
        FrameContentClear(Frame());
        UpdateTip();
    }

    void OnTick(const FrUpdate& update) override {
        constexpr float kLingerSeconds = 3;
        m_quietSeconds += update.stepTime;
        if (s_mayTrack && !s_isTracking && DnHasActivity()) {
            s_isTracking = true;
            m_quietSeconds = 0;
            DnTrackBegin(0);
        }
        const uint64_t bytes = s_isTracking ? DnPoll() : m_bytes;  // DnPoll runs callbacks, which may close this window
        if (IsAlive() && bytes != m_bytes) {
            m_bytes = bytes;
            m_quietSeconds = 0;
            UpdateTip();
        }
        const bool isFetching = s_isTracking && (m_quietSeconds <= kLingerSeconds || DnHasActivity());
        if (!isFetching) StopDownloadTracking();
        if (IsAlive() && Assign(m_isFetching, isFetching)) FrameContentClear(Frame());
    }

    bool HasLatency() const { return m_latency.newest || m_latency.average; }
    Light GetLight() const {
        constexpr uint32_t kFairMs = 250, kPoorMs = 750;
        if (m_latency.newest >= kPoorMs) return kPoor;
        return m_latency.newest >= kFairMs ? kFair : kGood;
    }

    void UpdateTip() const {
        CodedString tip =
            TextEncodeFormat(kTextFrameRate, {{kNum1, GrPerfGetCounter(kGrPerfFrames, GrPerfStatistic::kLastSecond)}});
        auto add = [&](TextId line, TextParams params) {
            tip = TextAppendFormat(TextAppendId(TextAppendId(tip, kTextLineBreak), kTextLineBreak), line, params);
        };
        if (HasLatency()) add(kTextLatency, {{kNum1, m_latency.newest}, {kNum2, m_latency.average}});
        if (const std::u16string server = DnStatGameServerAddress(); !server.empty())
            add(kTextServer, {{kStr1, server.c_str()}});
        // 1000 of these kilobytes count as a megabyte, as on the loading screen.
        if (const uint64_t kb = m_bytes / 1024; kb >= 1000)
            add(kTextMegabytes, {{kNum1, kb / 1000}, {kNum2, kb / 100 % 10}});
        else if (m_bytes)
            add(kTextKilobytes, {{kNum1, kb}});
        UiSetTip(Frame(), tip);
        FrameSetTooltipPlacement(Frame(), kFrTipBottom | kFrTipLeft, kFrTipRight | kFrTipTop);
    }

    GcLatency m_latency = {};
    uint64_t m_bytes = 0;
    float m_quietSeconds = std::numeric_limits<float>::infinity();
    bool m_isFetching = false;
};

}  // namespace

UserWord DnStatProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Status>(msg, data, result); }

void DnStatSetTrackingEnabled(bool isEnabled) {
    s_mayTrack = isEnabled;
    if (!isEnabled) StopDownloadTracking();
}

std::u16string DnStatGameServerAddress() {
    const SocketAddress address = MsCliGetServerAddress();
    char16_t name[32] = {};
    if (ExeAddrCompare(address, {}) != 0) ExeAddrToString(address, name, std::size(name), ExeAddrFormat::kHost);
    return name;
}
