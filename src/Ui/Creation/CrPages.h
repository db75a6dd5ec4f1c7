// The parts of the screen on which a character is made. Their create parameter is the CrContext.
#pragma once

#include "Ui/Creation/CrContext.h"
#include "Ui/Kit/UiForm.h"

UserWord CrChapterProc(const FrameMsg& msg, void* data, void* result);
UserWord CrProfessionProc(const FrameMsg& msg, void* data, void* result);
UserWord CrSexProc(const FrameMsg& msg, void* data, void* result);
constexpr uint32_t kCrConfirmed = 6;  // these three notify of it: on to the next page

UserWord CrAppearanceProc(const FrameMsg& msg, void* data, void* result);
UserWord CrHeightProc(const FrameMsg& msg, void* data, void* result);
UserWord CrItemColorProc(const FrameMsg& msg, void* data, void* result);
UserWord CrNameProc(const FrameMsg& msg, void* data, void* result);
constexpr CtlMessage<std::u16string()> CrNameGet{64};

UserWord CrDollProc(const FrameMsg& msg, void* data, void* result);   // dresses the character in the scene
UserWord CrStepsProc(const FrameMsg& msg, void* data, void* result);  // leads to any page

class CrWindow : public UiForm {
public:
    static void ChooseBase(FrBaseQuery&) {}

protected:
    void OnCreate(UserWord context) override {
        m_context = reinterpret_cast<CrContext*>(context);
        Build();
    }
    virtual void Build() = 0;

    HFrame AddHeading(int32_t id, const char16_t* name, TextId text) const;  // on a strip
    void LetMouseThrough() const { FrameSetMouseFlags(Frame(), 0, kFrTakesAll); }

    CrContext* m_context = nullptr;
};
