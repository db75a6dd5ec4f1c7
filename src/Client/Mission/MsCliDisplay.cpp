// The mission's clock, its progress bars, and the texts that arrive in pieces.

#include "Client/HasRoom.h"
#include "Client/Mission/MsCliContext.h"

namespace {

constexpr uint32_t kGreen = 0xFF00FF00, kRed = 0xFFFF0000;

MsDisplay& Display() { return MsCliVisit().display; }

void ShowClock() { FrameBroadcast(kMsClockShown, *MsCliGetClock()); }

void OnClockRemoved() {
    if (std::exchange(Display().clock, {})) FrameBroadcast(kMsClockRemoved);
}

void OnClock(const char16_t* caption, uint32_t flags, uint32_t elapsed, uint32_t limit) {
    OnClockRemoved();
    auto& clock = Display().clock;
    const bool hasPanel = flags & 1, hidesTime = flags & 2;
    clock = {MsStopwatch(limit), hasPanel, hidesTime, caption};
    clock->watch.RunFrom(elapsed);
    ShowClock();
}

// Corrects the clock. A correction that would move a running clock forward is ignored.
void OnClockCorrected(uint32_t elapsed) {
    auto& clock = Display().clock;
    if (!clock) return;
    MsStopwatch& watch = clock->watch;
    const int32_t ahead = int32_t(watch.Elapsed() - elapsed);
    if (watch.IsRunning()) {
        if (ahead <= 0) return;
        watch.RunFrom(elapsed);
    } else {
        if (ahead == 0) return;
        watch.StopAt(elapsed);
    }
    ShowClock();
}

void OnClockStopped(uint32_t elapsed) {
    if (auto& clock = Display().clock) clock->watch.StopAt(elapsed);
}

void OnClockCaption(const char16_t* caption, uint32_t hasPanel) {
    auto& clock = Display().clock;
    if (!clock) return;
    clock->hasPanel = hasPanel != 0;
    clock->caption = caption;
    ShowClock();
}

MsDisplay::Bar* FindBar(uint32_t index) { return ServiceFind(Display().bars, index); }

MsProgressBar BarValues(uint32_t index, uint32_t kind, float rate, float value, uint32_t fillColor,
                        uint32_t frameColor) {
    return {.index = index,
            .kind = int8_t(kind),  // sent as a signed byte
            .rate = rate,
            .value = value,
            .fillColor = fillColor,
            .frameColor = frameColor};
}

void OnBar(uint32_t index, const char16_t* name, const char16_t* description, uint32_t kind, float rate, float value,
           uint32_t fillColor, uint32_t frameColor) {
    if (!GameMsgRequire(!FindBar(index))) return;
    Display().bars[index] = {BarValues(index, kind, rate, value, fillColor, frameColor), name, description};
    FrameBroadcast(kMsProgressAdded, index);
}

void OnBarMoved(uint32_t index, uint32_t kind, float rate, float value, uint32_t fillColor, uint32_t frameColor) {
    MsDisplay::Bar* bar = FindBar(index);
    if (!GameMsgRequire(bar)) return;
    bar->values = BarValues(index, kind, rate, value, fillColor, frameColor);
    FrameBroadcast(kMsProgressChanged, {index, rate, value});
}

void OnBarTexts(uint32_t index, const char16_t* name, const char16_t* description) {
    MsDisplay::Bar* bar = FindBar(index);
    if (!GameMsgRequire(bar)) return;
    bar->name = name;
    bar->description = description;
    FrameBroadcast(kMsProgressChanged, {index, bar->values.rate, bar->values.value});
}

void OnBarRemoved(uint32_t index) {
    if (!GameMsgRequire(FindBar(index))) return;
    FrameBroadcast(kMsProgressRemoved, index);
    Display().bars.erase(index);
}

void OnPiece(const char16_t* piece) {
    if (GameMsgRequire(HasRoom(Display().textPieces))) Display().textPieces += piece;
}
std::u16string TakeText() { return TakeUnlessTruncated(Display().textPieces); }

void OnBanner(uint32_t isGood) {
    FrameBroadcast(kMsBanner, {.title = TakeText().c_str(), .color = isGood ? kGreen : kRed});
}

using namespace MsgTable;
using BarIndex = Below<kMsProgressBars, U8>;
using Amount = Sane<FloatBits>;

constexpr MsgRecvDef kReceives[] = {
    R<381, OnBanner, U8>,
    R<382, [] { FrameBroadcast(kMsNotifyText, TakeText().c_str()); }>,
    R<385, OnClockRemoved>,
    R<386, OnClockCorrected, U32>,
    R<387, OnClock, Str<122>, U8, U32, U32>,
    R<388, OnClockStopped, U32>,
    R<389, OnClockCaption, Str<122>, U8>,
    R<410, GameMsgToNotice<kMsMessageBox>, Str<122>>,
    R<414, OnBar, BarIndex, Str<122>, Str<122>, U8, Amount, Amount, U32, U32>,
    R<415, OnBarRemoved, BarIndex>,
    R<416, OnBarMoved, BarIndex, U8, Amount, Amount, U32, U32>,
    R<417, OnBarTexts, BarIndex, Str<122>, Str<122>>,
    R<429, OnPiece, Str<122>>,
};

}  // namespace

void MsCliDisplayRegister() { GameMsgJoin({}, kReceives); }

std::optional<MsClockShown> MsCliGetClock() {
    const auto& clock = Display().clock;
    if (!clock) return {};
    return MsClockShown{clock->hasPanel, clock->hidesTime, clock->caption.c_str()};
}

std::optional<uint32_t> MsCliGetClockTime() {
    const auto& clock = Display().clock;
    if (!clock) return {};
    return clock->watch.RemainingOrElapsed();
}

std::optional<MsProgressBar> MsCliProgressGet(uint32_t index) {
    const MsDisplay::Bar* bar = FindBar(index);
    if (!bar) return {};
    MsProgressBar values = bar->values;
    if (!bar->name.empty()) values.name = bar->name.c_str();
    if (!bar->description.empty()) values.description = bar->description.c_str();
    return values;
}

void MsCliProgressAdvance(float seconds) {
    for (auto& [index, bar] : Display().bars)
        bar.values.value = std::clamp(bar.values.value + seconds * bar.values.rate, 0.0f, 1.0f);
}
