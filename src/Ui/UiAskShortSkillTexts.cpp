// Offers short skill descriptions: UiAskShortSkillTextsProc of UiScreens.h.
#include "Engine/Controls/CtlBtn.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/UiScreens.h"

namespace {

class AskShortSkillTexts : public UiStackForm {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        UiStackForm::ChooseBaseAndStyle(query);
        *query.style |= kFrModal | kFrTopLevel;
    }

private:
    enum Child : int32_t { kConcise, kFull, kExplanation, kConciseSample, kFullSample };

    void OnCreate(UserWord) override {
        constexpr TextId kTextConcise = 81865, kTextFull = 81866, kTextExplanation = 81867, kTextConciseSample = 81868,
                         kTextFullSample = 81869;
        constexpr uint32_t kSampleSkill = 345;
        auto sample = [](TextId text, bool isConcise) {
            return TextEncodeFormat(text, {{kCoded1, GmSkGetName(kSampleSkill)},
                                           {kCoded2, GmSkGetDescriptionTextRange(kSampleSkill, isConcise)}});
        };
        UiDialogDressAndLabelButtons(Frame());
        AddMarkup(kExplanation, u"Explanation", TextEncodeId(kTextExplanation));
        AddMarkup(kFullSample, u"FullSample", sample(kTextFullSample, false));
        AddButton(kFull, u"BtnFull", kTextFull);
        AddMarkup(kConciseSample, u"ConciseSample", sample(kTextConciseSample, true));
        AddButton(kConcise, u"BtnConcise", kTextConcise);
    }
    void StackParts(UiStack& stack) const override {
        const float gap = LineHeight();
        auto offer = [&](Child sample, Child button) {
            stack.Place(Get(sample), kUiFullRow);
            stack.Gap(kMarginsTop, gap);
            stack.Place(Get(button), kUiCenteredLine);
        };
        stack.Place(Get(kExplanation), kUiFullRow);
        stack.Gap(kMarginsTop, 2 * gap);
        offer(kFullSample, kFull);
        stack.Gap(kMarginsTop, 2 * gap);
        offer(kConciseSample, kConcise);
    }

    void OnChildNotify(const FrNotify& notify) override {
        const bool isButton = notify.childId == kConcise || notify.childId == kFull;
        if (!isButton || notify.code != kCtlBtnActivated) return;
        PrefSetFlag(kPrefConciseText, notify.childId == kConcise);
        PrefSetFlag(kPrefOfferConciseText, false);
        FrameDestroy(Frame());
    }
};

}  // namespace

UserWord UiAskShortSkillTextsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AskShortSkillTexts>(msg, data, result);
}
