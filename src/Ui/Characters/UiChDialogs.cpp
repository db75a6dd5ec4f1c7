// The dialogs that delete or rename a character (UiChSelect.h).
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Widgets/UiRequirement.h"

namespace {

enum Child : int32_t {
    kCancel,
    kSubmit,
    kWait,
    kError,
    kOldName,
    kNewName,
    kExplanation,
    kOldNameLabel,
    kNewNameLabel,
    kCredits,
    kConfirmed,
    kQuestion,
};

// A dialog about one character.
class ChDialog : public UiStackForm {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        UiStackForm::ChooseBaseAndStyle(query);
        *query.style |= kFrModal | kFrTopLevel;
    }

protected:
    struct Buttons {
        TextId submit, cancel;
    };
    static constexpr Buttons kRenameButtons = {.submit = 445, .cancel = 444};
    void Begin(UserWord name, TextId explanation, const Buttons& buttons, uint32_t credits = 0) {
        m_name = reinterpret_cast<const char16_t*>(name);
        AddMarkup(kExplanation, u"Text",
                  TextEncodeFormat(explanation, {{kStr1, CtlTextMlQuote(m_name).c_str()}, {kNum1, credits}}));
        AddButton(kSubmit, u"Submit", buttons.submit, uint32_t(kCtlBtnTakesEnter) | kFrDisabled);
        AddButton(kCancel, u"Cancel", buttons.cancel, kCtlBtnTakesEscape);
    }
    void End(UiChDialogNotify code, const void* data = nullptr) const {
        CtlNotify(Frame(), code, UserWord(data));
        FrameDestroy(Frame());
    }

    // The player confirms the action by typing the character's name.
    void AddConfirmation() const {
        constexpr uint32_t kSize = 40;
        FrameSetFocus(AddEditBox(kOldName, u"OldName", kSize, kCtlEditCapitalizes | kCtlEditComposes));
    }
    bool IsConfirmed() const {
        std::u16string typed = CtlEditGetText(Get(kOldName));
        if (typed == m_name) return true;                // even if GmNameCollapseSpace would change the name
        const bool isName = GmNameCollapseSpace(typed);  // corrects blanks and capitals
        return isName && typed == m_name;
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kCancel && notify.code == kCtlBtnActivated) return End(kUiChDialogCancelled);
        if (notify.childId == kSubmit && notify.code == kCtlBtnActivated) return Submit();
        if (notify.childId == kOldName && notify.code == kCtlEditChanged) Validate();
        if (notify.childId == kNewName && notify.code == kUiNameChanged) Validate();
    }
    virtual void Validate() = 0;
    virtual void Submit() = 0;

    std::u16string m_name;
};

class Delete : public ChDialog {
    void OnCreate(UserWord name) override {
        constexpr TextId kTextExplanation = 469, kTextDelete = 448;
        FrameSetFont(Frame(), kStyleLabel);
        Begin(name, kTextExplanation, {kTextDelete, kTextCancel});
        AddConfirmation();
    }
    void StackParts(UiStack& stack) const override {
        stack.Place(Get(kExplanation), kUiFullRow);
        stack.Gap(kMarginsTop, HalfLine());
        StackEditBox(stack, kOldName);
        stack.Gap(kMarginsTop, HalfLine());
        StackButtons(stack, {kSubmit, kCancel});
    }
    void Validate() override { FrameEnable(Get(kSubmit), IsConfirmed()); }
    void Submit() override { End(kUiChDialogDone); }
};

class Rename : public ChDialog {
protected:
    void OnCreate(UserWord name) override {
        constexpr TextId kTextExplanation = 446;
        Begin(name, kTextExplanation, kRenameButtons);
        FrameSetFocus(AddNewName());
    }
    void StackParts(UiStack& stack) const override {
        stack.Place(Get(kExplanation), kUiFullRow);
        stack.Gap(kMarginsTop, HalfLine());
        stack.Place(Get(kNewName), kUiFullRow);
        stack.Gap(kMarginsTop, HalfLine());
        StackButtons(stack, {kSubmit, kCancel});
    }
    HFrame AddNewName() const {
        return FrameCreate(Frame(), kUiStacked, kNewName, UiNameCreatorProc, UserWord(GmNameKind::kCharacter),
                           u"NewName");
    }
    std::u16string NewName() const { return UiNameCreatorGetName(Get(kNewName)); }
    bool HasNewName() const { return UiNameCreatorIsAcceptable(Get(kNewName)) && NewName() != m_name; }

    void Validate() override { FrameEnable(Get(kSubmit), HasNewName()); }
    void Submit() override {
        DisableAndOpenWaitDialog(kWait);
        GcRenameCharacter(m_name.c_str(), NewName().c_str());
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kWait && notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kRenameCharacter);
        ChDialog::OnChildNotify(notify);
    }

    void OnPostedMessage(const FrPosted& posted) override {
        const auto request = GcPosted(posted.id);
        GcRenameResult rename;
        if (request != GcPosted::kCharacterRenamed && request != GcPosted::kCharacterPaidRename) return;
        if (!UiReadPosted(posted, request, rename)) return;
        CloseWaitDialog(kWait);
        FrameEnable(Frame(), true);
        if (rename.result > kGcCancelled)  // cancelling isn't an error
            UiErrorDialogCreate(Frame(), kError, {request, rename.result, rename.newName});
        if (rename.result) return;
        if (request == GcPosted::kCharacterPaidRename) GcAddPaidRename();  // uses up a credit
        End(kUiChDialogDone, &rename);
    }
};

class PaidRename : public Rename {
    void OnCreate(UserWord name) override {
        constexpr TextId kTextExplanation = 87530, kTextOldName = 87531, kTextNewName = 87532, kTextNoCredit = 87733;
        Begin(name, kTextExplanation, kRenameButtons, UiChGetRenameCreditsLeft());
        for (Child line : {kCredits, kConfirmed}) FrameCreate(Frame(), kUiStacked, line, UiRequirementProc);
        Check(kCredits, kTextNoCredit, UiChGetRenameCreditsLeft());
        AddLabel(kOldNameLabel, u"OldNameLabel", kTextOldName);
        AddConfirmation();
        AddLabel(kNewNameLabel, u"NewNameLabel", kTextNewName);
        AddNewName();
        Validate();
    }
    void StackParts(UiStack& stack) const override {
        constexpr float kBoxWidth = 250;
        auto place = [&](Child part) {
            stack.Place(Get(part), kUiFullRow);
            stack.Gap(kMarginsTop, HalfLine());
        };
        for (Child part : {kExplanation, kCredits, kOldNameLabel}) place(part);
        StackEditBox(stack, kOldName, kBoxWidth);
        stack.Gap(kMarginsTop, HalfLine());
        for (Child part : {kConfirmed, kNewNameLabel, kNewName}) place(part);
        StackButtons(stack, {kSubmit, kCancel});
    }

    // Shows whether a condition is met. `failed` is the text for an unmet condition. The text for a met condition has
    // the next id.
    void Check(Child line, TextId failed, bool isMet) const {
        UiRequirementSetText(Get(line), TextEncodeId(isMet ? failed + 1 : failed));
        UiRequirementSetMet(Get(line), isMet);
    }

    void Validate() override {
        constexpr TextId kTextUnconfirmed = 87735;
        Check(kConfirmed, kTextUnconfirmed, IsConfirmed());
        FrameEnable(Get(kSubmit), IsConfirmed() && HasNewName() && UiChGetRenameCreditsLeft());
    }

    void Submit() override {
        constexpr TextId kTextQuestion = 87755;
        UiAsk(Frame(), kQuestion, TextEncodeId(kTextQuestion));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kQuestion || notify.code != kDlgMsgYes) return Rename::OnChildNotify(notify);
        DisableAndOpenWaitDialog(kWait);
        GcPaidRenameCharacter(m_name.c_str(), NewName().c_str());
    }
};

}  // namespace

uint32_t UiChGetRenameCreditsLeft() {
    constexpr uint32_t kRenames = 89;  // an account feature
    const uint32_t bought = GcGetAccountFeature(kRenames);
    return bought - std::min(bought, GcGetPaidRenames());
}

UserWord UiChDeleteProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Delete>(msg, data, result);
}
UserWord UiChRenameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Rename>(msg, data, result);
}
UserWord UiChPaidRenameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<PaidRename>(msg, data, result);
}
