// Lets the player choose one of several accounts: UiChooseAccountProc of UiLogin.h.
#include <algorithm>
#include <vector>

#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Login/UiLogin.h"

namespace {

enum Child : int32_t { kHelp = 0, kList = 1, kCancel = 2, kLogin = 3 };
constexpr TextId kTextHelp = 88097, kTextLogin = 173;

class ChooseAccount : public UiStackForm {
    void OnCreate(UserWord param) override {
        const auto& names = *reinterpret_cast<const std::span<const char16_t* const>*>(param);
        m_names.assign(names.begin(), names.end());
        std::ranges::sort(m_names, [](const std::u16string& a, const std::u16string& b) {
            return CtlTextSelectableCompareNumeric(b.c_str(), a.c_str());  // whether `b` comes after `a`
        });
        AddMarkup(kHelp, u"TxtHelp", TextEncodeId(kTextHelp));
        FrameCreate(Frame(), kCtlTakesFocus, kList, UiCtlListBoxProc, 0, u"LstAccounts");
        for (const std::u16string& name : m_names) {
            const CtlListCellInfo cell = {.text = TextEncodePlain(name.c_str()), .flags = kCtlListCellIsOneLine};
            CtlListAddRow(Get(kList), {{&cell, 1}});
        }
        AddButton(kLogin, u"BtnLogin", kTextLogin, kCtlBtnTakesEnter);
        AddButton(kCancel, u"BtnCancel", kTextCancel, kCtlBtnTakesEscape);
        if (!m_names.empty()) CtlListSelectRow(Get(kList), 0);
        FrameEnable(Get(kLogin), MayChoose());
    }

    void StackParts(UiStack& stack) const override {
        constexpr float kListHeight = 170;
        stack.Place(Get(kHelp), kUiFullRow);
        stack.Gap(kMarginsTop, LineHeight());
        stack.Place(Get(kList), kUiFullRow, {kMarginsFixedHeight, 0, kListHeight});
        stack.Gap(kMarginsTop, LineHeight());
        StackButtons(stack, {kLogin, kCancel});
    }

    void OnChildNotify(const FrNotify& notify) override {
        constexpr uint32_t kAccountPage = 10;
        if (notify.childId == kHelp && notify.code == kCtlTextMlLinkActivated) UiOpenWebLink(kAccountPage);
        if (notify.childId == kList && notify.code == kCtlListRowSelected) FrameEnable(Get(kLogin), MayChoose());
        if (notify.childId == kList && notify.code == kCtlListDoubleClicked) Choose();
        if (notify.childId == kLogin && notify.code == kCtlBtnActivated) Choose();
        if (notify.childId == kCancel && notify.code == kCtlBtnActivated) CtlNotify(Frame(), kUiLoginStepCancelled);
    }

    const std::u16string* Selected() const {
        const int32_t row = CtlListGetSelectedRow(Get(kList));
        return row < 0 ? nullptr : &m_names[size_t(row)];
    }
    // An account can't be chosen if it has the same name as the character that is playing.
    bool MayChoose() const { return Selected() && !(MsCliHasJoinedGame() && *Selected() == MsCliGetCharacterName()); }
    void Choose() const {
        if (MayChoose()) CtlNotify(Frame(), kUiChooseAccountDone, UserWord(Selected()->c_str()));
    }

    std::vector<std::u16string> m_names;
};

}  // namespace

UserWord UiChooseAccountProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChooseAccount>(msg, data, result);
}
