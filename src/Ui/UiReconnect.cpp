// Asks whether to reconnect to a lost game: UiReconnectProc of UiScreens.h.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Kit/UiCountdown.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/UiScreens.h"

namespace {

UiImages s_icons(144535, {64, 64}, {256, 64}, 3);

class Reconnect : public UiForm {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        UiForm::ChooseBaseAndStyle(query);
        *query.style |= kFrModal;
    }
    static void LoadShared() { s_icons.Load(); }
    static void ReleaseShared() { s_icons.Release(); }

private:
    enum Child : int32_t { kIcon, kMessage, kTimer, kYes, kNo };

    void OnCreate(UserWord param) override {
        constexpr TextId kTextYes = 25, kTextNo = 26;
        constexpr uint32_t kQuestionMark = 1;
        constexpr int32_t kWaitSeconds = 3;
        const auto& offer = *reinterpret_cast<const UiReconnectOffer*>(param);
        FrameHandlerPush(Frame(), UiCtlDlgProc, 0);
        AddButton(kYes, u"BtnYes", kTextYes, kCtlBtnTakesEnter);
        AddButton(kNo, u"BtnNo", kTextNo, kCtlBtnTakesEscape);
        AddMarkup(kMessage, u"TxtMessage", TextEncodeId(offer.text));
        const CtlImageListPicture icon = {s_icons.List(), kQuestionMark};
        FrameCreate(Frame(), 0, kIcon, CtlImageListProc, UserWord(&icon), u"ImgIcon");
        if (offer.mustWait) {
            m_countdown.SetSecondsPastEnd(-kWaitSeconds);  // a negative time counts down to 0
            FrameEnable(Get(kYes), false);
            FrameCreate(Frame(), kCtlTextIsRight | kCtlTextIsMiddle, kTimer, CtlTextProc, UserWord(m_countdown.Text()),
                        u"TxtTimer");
            FrameSubscribe(Frame(), kFrTick);
        }
        FrameSetForm(Frame(), u"DlgReconnect");
        UiDialogDelayKeys(Frame());
    }

    void OnTick(const FrUpdate& update) override {
        if (!m_countdown.AdvanceAndReportNewSecond(update.stepTime)) return;
        if (m_countdown.GetSecondsPastEnd() < 0) return CtlTextSetText(Get(kTimer), m_countdown.Text());
        DestroyChild(kTimer);
        FrameEnable(Get(kYes), true);
        FrameUnsubscribe(Frame(), kFrTick);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlBtnActivated && (notify.childId == kYes || notify.childId == kNo))
            CtlNotify(Frame(), notify.childId == kYes ? kUiReconnectYes : kUiReconnectNo);
    }

    UiCountdown m_countdown;
};

}  // namespace

UserWord UiReconnectProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Reconnect>(msg, data, result);
}
