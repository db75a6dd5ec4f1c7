// The check box that hides the interface while the player does nothing: UiHideUiWhenIdleCheckBoxProc of UiLogin.h.
#include <optional>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Event/Evt.h"
#include "Ui/Kit/UiCountdown.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiLogin.h"

namespace {

constexpr TextId kTextHide = 50513;
constexpr EvtType kInputs[] = {EvtType::kKeyDown, EvtType::kMouseDown, EvtType::kMouseMove, EvtType::kMouseWheel};

class HideUiWhenIdle : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlBtnProc;
        *query.style |= kCtlBtnIsCheckBox;
    }

private:
    void OnCreate(UserWord) override {
        if (s_current) FrameDestroy(s_current->Frame());
        s_current = this;
        CtlBtnSetText(Frame(), TextEncodeId(kTextHide));
    }
    void OnDestroy() override {
        Switch(false);
        if (s_current == this) s_current = nullptr;
    }

    void OnNotify(const FrNotify& notify, uint32_t&) override {
        if (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked) Switch(notify.code == kCtlBtnChecked);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == CtlBtnSetChecked) Switch(CtlBtnSetChecked.Read(data));
        return false;  // the base check box handles the message, too
    }

    void Switch(bool isOn) {
        constexpr int32_t kBeforeFrames = 1;  // frames handle input with priority 0
        if (!Assign(m_isOn, isOn)) return;
        for (EvtType input : kInputs)
            if (isOn)
                EvtHandlerAdd(input, OnInput, kBeforeFrames);
            else
                EvtHandlerRemove(input, OnInput);
        StartOver();
    }
    static void OnInput(const EvtInfo&, const void*) { s_current->StartOver(); }

    // Shows the interface, and waits again until the player has done nothing for a while.
    void StartOver() {
        constexpr float kIdleSeconds = 1;
        StopCounting();
        ShowInterface(true);
        FrameKillTimer(Frame(), kTimer);
        if (m_isOn) FrameSetTimer(Frame(), kTimer, kIdleSeconds);
    }
    void OnTimer(const FrTimer& timer) override {
        constexpr int32_t kCountdownSeconds = 10;
        if (timer.id != kTimer) return;  // the base check box has timers of its own
        // Counts from -10 up to 0, so that the seconds shown are rounded up.
        m_countdown.emplace().SetSecondsPastEnd(-kCountdownSeconds);
        ShowSeconds();
        FrameSubscribe(Frame(), kFrTick);
    }
    void OnTick(const FrUpdate& update) override {
        if (!m_countdown || !m_countdown->AdvanceAndReportNewSecond(update.stepTime)) return;
        if (m_countdown->GetSecondsPastEnd() < 0) return ShowSeconds();
        StopCounting();
        ShowInterface(false);
    }
    void StopCounting() {
        if (!m_countdown) return;
        m_countdown.reset();
        FrameUnsubscribe(Frame(), kFrTick);
        CtlBtnSetText(Frame(), TextEncodeId(kTextHide));
    }

    void ShowSeconds() const {
        const CodedString caption = TextAppendFormat(TextEncodeId(kTextHide), kTextPlain, {{kStr1, u" "}});
        CtlBtnSetText(Frame(), TextConcat(caption, m_countdown->Text()));
    }

    void ShowInterface(bool isShown) {
        if (!Assign(m_isShown, isShown)) return;
        FrameRenderCacheEnable(isShown);  // false: hides all frames, except the scene's
        FrameCursorShow(isShown);
    }

    static constexpr uint32_t kTimer = 1;
    static inline HideUiWhenIdle* s_current = nullptr;
    bool m_isOn = false;
    bool m_isShown = true;
    std::optional<UiCountdown> m_countdown;
};

}  // namespace

UserWord UiHideUiWhenIdleCheckBoxProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<HideUiWhenIdle>(msg, data, result);
}
