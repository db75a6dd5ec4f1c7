#include "Const/ConstEula.h"
#include "Engine/Controls/CtlBtn.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/UiLogin.h"
#include "Ui/UiWindow.h"

namespace {

enum Child : int32_t { kTitle = 0, kText = 1, kAccept = 2, kDecline = 3 };
constexpr TextId kTextAccept = 83, kTextDecline = 84;

class Eula : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

private:
    void OnCreate(UserWord region) override {
        m_version = ConstEulaGet(int32_t(region)).version;
        AddButton(kAccept, kCtlBtnTakesEnter, kTextAccept, u"BtnAccept");
        AddButton(kDecline, kCtlBtnTakesEscape, kTextDecline, u"BtnDecline");
        FrameSetForm(Frame(), u"ActDlgEula");
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kAccept) CtlNotify(Frame(), kUiEulaAccepted, m_version);
        if (notify.childId == kDecline) CtlNotify(Frame(), kUiEulaDeclined);
    }

    void AddButton(Child child, uint32_t style, TextId text, const char16_t* name) const {
        FrameCreate(Frame(), style | kUiBtnHasFace, child, UiCtlBtnProc, UserWord(TextEncodeId(text)), name);
    }

    uint32_t m_version = 0;
};

}  // namespace

UserWord UiEulaProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Eula>(msg, data, result); }
