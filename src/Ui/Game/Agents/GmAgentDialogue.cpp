// GmDialogueLineProc (GmAgentWindows.h): a line that somebody speaks, with a portrait.
#include "Base/rtl/Time.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Const/ConstFont.h"
#include "Engine/Archive/File.h"
#include "Ui/Controls/GmDoll.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmMessageInQueue.h"
#include "Ui/Kit/UiSound.h"
#include "View/Agent/AvApi.h"

namespace {

class Speech : public GmMessageInQueue<> {
    enum Child : int32_t { kName, kLine, kPortrait };
    static constexpr float kHurriedSeconds = 4;  // the longest time that a line stays while other lines are waiting

    void OnCreate(UserWord param) override {
        const auto& blurb = *reinterpret_cast<const ChCliBlurb*>(param);
        m_speaker = blurb.speaker;
        FrameSetAlpha(Frame(), 0);
        FrameHandlerPush(Frame(), UiCtlTipProc, 0);
        FrameSetFont(AddMarkup(kName, kUiStacked, blurb.name), kStyleLabel);
        CtlTextMlSetColor(Get(kName), kUiLabelText);
        FrameSetFont(AddMarkup(kLine, kUiStacked), kStyleList);
        CtlTextMlSetText(Get(kLine), blurb.text);  // last, because the speech may begin as soon as the text arrives
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kLine && notify.code == kCtlTextMlArrived)
            ShowWhenTurnComes(GmTextDisplaySeconds(CtlTextMlGetTextAfterMark(notify.child)));
    }
    float Begin(float readingSeconds) override {
        AddPortrait();
        m_shownAtMs = TimeGetMs();
        m_isLong = readingSeconds > kHurriedSeconds;
        UiPlaySound(FileIdToName(kSoundNotice));
        // Adds the line to the chat, too. Here, "before the mark" means the coded texts, which the chat decodes again.
        FrameBroadcast(kChCliAgentLine, {.channel = kChatTeam,
                                         .text = CtlTextMlGetTextBeforeMark(Get(kLine)).c_str(),
                                         .tag = CtlTextMlGetTextBeforeMark(Get(kName)).c_str(),
                                         .sender = m_speaker,
                                         .isShownElsewhere = true});
        const bool isHurried = m_isLong && GmGetQueueAnswer(Frame(), kUiQueuedAsksNext);
        constexpr float kFadeInSeconds = 1;  // a hurried line does without this
        return isHurried ? kHurriedSeconds : readingSeconds + kFadeInSeconds;
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code != UiQueuedHasFollower || !m_shownAtMs) return GmMessageInQueue::OnMessage(code, data, result);
        const float secondsLeft = kHurriedSeconds - float(TimeGetMs() - *m_shownAtMs) / 1000;
        if (secondsLeft <= 0)
            End();
        else if (m_isLong)
            GmRestartTimer(Frame(), 0, secondsLeft);
        return true;
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && mouse.isDoubleClick) FrameDestroy(Frame());
    }
    void OnTick(const FrUpdate&) override { GmDollSetAlpha(Get(kPortrait), FrameGetAlpha(Frame())); }

    // Adds the speaker's portrait, if the speaker is in view.
    void AddPortrait() const {
        const AvBodyCopy look = AvBuildMannequin(m_speaker);
        if (!look.model || Get(kPortrait)) return;
        const HFrame doll = FrameCreate(Frame(), kFrArrangedByParent | kGmDollIsOverGlow, kPortrait, GmDollProc);
        FrameHandlerPush(doll, UiCtlImageBorderProc, kUiBorderLiesAbove);
        GmDollSetInteraction(doll, {});
        GmDollSetComposite(doll, static_cast<HComposite>(look.composite.Get()));
        GmDollSetPreset(doll, {.preset = kGmDollPortrait, .isAtOnce = true});
        GmDollSetAlpha(FrameIgnoreMouse(doll), 0);
        FrameSubscribe(Frame(), kFrTick);
        Rearrange();
    }
    void StackChildren(UiStack& stack) const override {
        const uint32_t side = HasStyle(kGmDialogueFacesLeft) ? kMarginsRight : kMarginsLeft;
        stack.Place(Get(kPortrait), side | kMarginsTop | kMarginsSubtractWidth, UiFixed(70, 70));
        stack.Gap(side, 4);
        stack.Place(Get(kName), kUiFullRow);
        stack.Gap(kMarginsTop, LineHeight());
        stack.Place(Get(kLine), kUiFullRow);
    }

    AgentId m_speaker = 0;
    std::optional<uint32_t> m_shownAtMs;
    bool m_isLong = false;
};

}  // namespace

UserWord GmDialogueLineProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Speech>(msg, data, result);
}
