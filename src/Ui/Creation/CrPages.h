// The parts of the character creation screen. Their creation parameter is the CrContext.
#pragma once

#include "Ui/Creation/CrContext.h"
#include "Ui/Kit/UiForm.h"

FrameProcedure CrChapterProc;
FrameProcedure CrProfessionProc;
FrameProcedure CrSexProc;
// Sent by the three pages above: the player has confirmed a choice, so the next page opens.
constexpr uint32_t kCrChoiceConfirmed = 6;

FrameProcedure CrAppearanceProc;
FrameProcedure CrHeightProc;
FrameProcedure CrItemColorProc;
FrameProcedure CrNameProc;
constexpr CtlMessage<std::u16string()> CrNameGet{64};

FrameProcedure CrDollProc;   // dresses the character in the scene
FrameProcedure CrStepsProc;  // the row of steps; a click on one opens its page

class CrWindow : public UiForm {
public:
    static void ChooseBaseAndStyle(FrBaseQuery&) {}

protected:
    void OnCreate(UserWord context) override {
        m_context = reinterpret_cast<CrContext*>(context);
        Build();
    }
    virtual void Build() = 0;

    HFrame AddHeading(int32_t id, const char16_t* name, TextId text) const;  // a caption on a decorative strip

    CrContext* m_context = nullptr;
};
