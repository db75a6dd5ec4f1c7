// GmServerNoticesProc (GmAgentWindows.h): the server's notices.
#include "Client/Char/ChCliDialog.h"
#include "Const/ConstFont.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmMessageInQueue.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

// The creation parameter points to a ChCliNotice.
class Line : public GmStackedWindow {
public:
    static constexpr uint32_t kHasBullet = 0x400;

private:
    enum Child : int32_t { kText, kBullet };

    void OnCreate(UserWord param) override {
        const auto& notice = *reinterpret_cast<const ChCliNotice*>(param);
        const bool isEmphasised = notice.flags & ChCliNotice::kEmphasised;
        FrameIgnoreMouse(Frame());
        FrameSetFont(Frame(), isEmphasised ? kStyleLabel : kStyleList);
        const HFrame text = AddMarkup(kText, kUiStacked, notice.text.c_str());
        if (isEmphasised)
            CtlTextMlSetColor(text, kUiLabelText);
        else if (HasStyle(kHasBullet))
            UiBulletSetOn(FrameIgnoreMouse(FrameCreate(Frame(), kUiStacked, kBullet, UiCtlBulletProc)), false);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {0, 2, 0, 2}; }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kBullet), kMarginsLeft | kMarginsTop | kMarginsSubtractWidth);
        stack.Place(Get(kText), kMarginsFill);
    }
};

// The list always stays in its UiFrameQueue, and asks for a turn whenever there is a new line.
class NoticeList : public GmWindow {
    enum Timer : uint32_t { kRead, kFaded };
    static constexpr float kFadeSeconds = 1, kReadSeconds = 20;

    void OnCreate(UserWord) override {
        FrameSetAlpha(Frame(), 0);
        FrameIgnoreMouse(
            FrameCreate(Frame(), kFrFillsParent | kFrSizesParent | kCtlListFitsWidth, 0, CtlFrameListProc));
        FrameHandlerPush(Frame(), UiCtlTipProc, kUiTipHasClose);
        uint32_t cursor = 0;
        while (const ChCliNotice* notice = ChCliNoticeEnumNext(cursor)) Add(*notice);
        if (CtlFrameListIsEmpty(Get(0))) Notify(kUiQueuedIsDone);

        Listen(kChCliNoticeAdded, [this](const ChCliNotice& notice) {
            Add(notice);
            if (GmGetQueueAnswer(Frame(), kUiQueuedAsksTurn)) return Show();  // silently, unless it is the first line
            m_isUnheard = true;
            Notify(kUiQueuedWaitsAgain);
        });
        Listen(kChCliNoticesCleared, [this] {
            m_isStale = true;
            End();
        });
    }
    void Add(const ChCliNotice& notice) {
        const HFrame list = Get(0);
        if (m_isStale || notice.flags & ChCliNotice::kBeginsList) CtlFrameListClear(list);
        m_isStale = false;
        const bool isFirst = CtlFrameListIsEmpty(list);
        if (isFirst) m_isUnheard = true;
        // The first line has no bullet, although later lines appear above it.
        const uint32_t style = isFirst ? 0 : Line::kHasBullet;
        ++m_lastId;
        CtlFrameListAddItem(list, {style, m_lastId, UiWindowProc<Line>, UserWord(&notice)});
        CtlFrameListMoveItem(list, {m_lastId, {kCtlListFirst}});
    }

    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code == UiQueuedShow) Show();
        if (code == kUiQueuedRemove) {
            FrameData<uint32_t>(result) = 0;  // the list fades out by itself
            FadeOut();
        }
        return true;
    }
    void OnTimer(const FrTimer& timer) override {
        if (timer.id == kRead)
            End();
        else
            Notify(kUiQueuedHides);
    }
    void OnCloseRequest(uint32_t& isRefused) override {
        isRefused = true;
        Dismiss();
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton) Dismiss();
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = FrameMeasure(Get(0), {std::min(500.0f, measure.width), measure.height});
    }

    void Show() {
        FrameKillAllTimers(Frame());
        FrameFadeIn(Frame(), kFadeSeconds);
        FrameSetTimer(Frame(), kRead, kFadeSeconds + kReadSeconds);
        if (std::exchange(m_isUnheard, false)) UiPlaySound(FileIdToName(kSoundNotice));
        FrameActivate(Frame());
    }
    void FadeOut() const {
        FrameKillAllTimers(Frame());
        FrameFadeOut(Frame(), kFadeSeconds);
        FrameSetTimer(Frame(), kFaded, kFadeSeconds);
    }
    void End() const {
        FadeOut();
        Notify(kUiQueuedMakesRoom);
    }
    void Dismiss() const {
        FrameKillAllTimers(Frame());
        GmSetAlphaNow(Frame(), 0);
        Notify(kUiQueuedIsDone);
    }

    bool m_isStale = false;    // the server has cleared the notices; the lines stay while the list fades
    bool m_isUnheard = false;  // the next Show plays the sound
    int32_t m_lastId = 0;
};

}  // namespace

UserWord GmServerNoticesProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<NoticeList>(msg, data, result);
}
