#include "Ui/Kit/UiDialogs.h"

#include <algorithm>
#include <cmath>

#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Kit/UiWindow.h"

namespace {

FrameProc s_reauthProc;

// Widens the margins of a message box, because long texts need more room around them than buttons do.
UserWord MarginProc(const FrameMsg& msg, void* data, void* result) {
    constexpr float kMargin = 12;
    const UserWord answer = FrameDefaultProc(msg, data, result);
    if (msg.code == kFrQueryInsets) {
        auto& insets = FrameData<FrInsets>(result);
        for (float* side : {&insets.left, &insets.bottom, &insets.right, &insets.top}) *side += kMargin;
    }
    return answer;
}

constexpr uint32_t kKeysWork = 0x100;  // a timer; the buttons' own have lower ids

UserWord LateKeysProc(const FrameMsg& msg, void* data, void* result) {
    UserWord* areKeysOn = msg.user;  // null for messages without a frame, which are never about timers or keys
    if (msg.code == kFrTimer && FrameData<FrTimer>(data).id == kKeysWork) *areKeysOn = true;
    const bool isTooEarly = msg.code == kFrKeyDown && !*areKeysOn;
    return isTooEarly ? 0 : FrameDefaultProc(msg, data, result);
}

class Message : public UiWindow {
    void OnCreate(UserWord text) override {
        const uint32_t width = FrameGetStyle(Frame(), kUiMessageIsWide) ? uint32_t(kDlgMsgIsWide) : 0;
        const uint32_t icon = FrameGetStyle(Frame(), kUiMessageIsPlain) ? 0 : uint32_t(kDlgMsgHasIcon0);
        UiAsk(Frame(), 0, CodedString(text), kDlgMsgHasOk | kDlgMsgStays | icon | width);
    }
    void OnActivate(bool isActive) override {
        if (isActive && Get(0)) FrameActivate(Get(0));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kDlgMsgLink) OpenLink(FrameValue(notify.data));
        if (notify.code != kDlgMsgOk) return;
        CtlNotify(Frame(), kUiDialogClosed);
        FrameDestroy(Frame());
    }

    static void OpenLink(UserWord link) {
        // The pages (OsUrl.h) to which the links 1 to 9 lead.
        static constexpr uint32_t kPages[] = {17, 8, 37, 13, 14, 16, 18, 11, 12};
        if (link >= 1 && link <= std::size(kPages)) UiOpenWebLink(kPages[link - 1]);
    }
};

class Choice : public UiWindow {
    void OnCreate(UserWord text) override {
        UiAsk(Frame(), 0, CodedString(text), kDlgMsgHasOk | kDlgMsgHasCancel | kDlgMsgHasIcon1);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kDlgMsgOk && notify.code != kDlgMsgCancel) return;
        CtlNotify(Frame(), notify.code == kDlgMsgOk ? kUiDialogAgreed : kUiDialogClosed);
        FrameDestroy(Frame());
    }
};

class NetCancel : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiMsgBoxProc;
        *query.style |= uint32_t(kFrHidden) | kDlgMsgHasCancel | kDlgMsgStays;
    }

private:
    void OnCreate(UserWord) override {
        constexpr TextId kTextWaiting = 342;
        constexpr float kPatienceSeconds = 3;  // the box only appears if the answer takes longer than this
        UiDialogDressAndLabelButtons(Frame());
        DlgMsgSetText(Frame(), TextEncodeId(kTextWaiting));
        FrameSetTimer(Frame(), 0, kPatienceSeconds);
    }

    void OnTimer(const FrTimer&) override {
        FrameShow(Frame(), true);
        FrameSetFocus(Frame());
    }
};

class Timeout : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiMsgBoxProc;
        *query.style |= kDlgMsgHasYesNo;
    }

private:
    void OnCreate(UserWord text) override {
        UiDialogDressAndLabelButtons(Frame());
        if (text) m_text = reinterpret_cast<CodedString>(text);
    }

    // The timer's id is the number of seconds left.
    void OnTimer(const FrTimer& timer) override {
        constexpr TextId kTextSeconds = 1416;
        const auto passed = uint32_t(std::lrint(timer.seconds));
        const uint32_t left = passed < timer.id ? timer.id - passed : 0;
        DlgMsgSetText(Frame(), TextEncodeFormat(kTextSeconds, {{kCoded1, m_text.c_str()}, {kNum1, left}}));
        if (left) return FrameSetTimer(Frame(), left, 1);
        CtlNotify(Frame(), kDlgMsgNo);
        FrameDestroy(Frame());
    }

    std::u16string m_text;
};

}  // namespace

void UiDialogDressAndLabelButtons(HFrame box) {
    constexpr TextId kTextOk = 23, kTextYes = 25, kTextNo = 26;
    FrameHandlerPush(box, UiCtlDlgProc, 0);
    FrameHandlerPush(box, MarginProc, 0);
    // The box ignores captions for buttons that it doesn't have.
    DlgMsgSetOkText(box, TextEncodeId(kTextOk));
    DlgMsgSetCancelText(box, TextEncodeId(kTextCancel));
    DlgMsgSetYesText(box, TextEncodeId(kTextYes));
    DlgMsgSetNoText(box, TextEncodeId(kTextNo));
}

HFrame UiAsk(HFrame parent, int32_t childId, CodedString question, uint32_t style) {
    if (const HFrame earlier = FrameGetChild(parent, childId)) FrameDestroy(earlier);
    const HFrame box = FrameCreate(parent, style, childId, UiMsgBoxProc, UserWord(question));
    UiDialogDressAndLabelButtons(box);
    return box;
}

void UiDialogDelayKeys(HFrame box) {
    for (HFrame part : UiGetChildren(box)) {
        FrameHandlerPush(part, LateKeysProc, 0);
        FrameSetTimer(part, kKeysWork, 0.5f);
    }
}

HFrame UiMessageDialogCreate(HFrame parent, int32_t childId, CodedString text, uint32_t style) {
    return FrameCreate(parent, style | kFrFillsParent | kFrTopLevel, childId, UiWindowProc<Message>, UserWord(text));
}

HFrame UiErrorDialogCreate(HFrame parent, int32_t childId, const UiError& error) {
    constexpr uint32_t kWithQuestion = 104, kWithLongText = 227;
    uint32_t code;
    const CodedString text = UiErrorText(error, code);
    if (code == kUiErrorLoggedOut) return UiReauthDialogCreate(parent, childId);
    if (code == kWithQuestion)
        return FrameCreate(parent, kFrFillsParent | kFrTopLevel, childId, UiWindowProc<Choice>, UserWord(text));
    const uint32_t style = code == kWithLongText ? uint32_t(kUiMessageIsWide) : 0;
    return UiMessageDialogCreate(parent, childId, UiErrorWithCode(code, text), style);
}

UserWord DlgNetCancel(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<NetCancel>(msg, data, result);
}
UserWord DlgTimeout(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Timeout>(msg, data, result); }

void UiReauthDialogSetProc(FrameProc proc) { s_reauthProc = proc; }

HFrame UiReauthDialogCreate(HFrame parent, int32_t childId) {
    EdCheck(s_reauthProc);
    return FrameCreate(parent, kFrFillsParent | kFrTopLevel, childId, s_reauthProc);
}
