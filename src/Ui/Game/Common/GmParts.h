// The building blocks of the game's windows.
#pragma once

#include "Const/ConstFont.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"

constexpr TextId kTextSomeone = 704;

namespace GmText {
// For marked-up texts: make text appear exactly as it is. EscapedWithWhatFollows also does this with everything
// that comes after the text.
CodedString Escaped(std::u16string_view text);
CodedString EscapedWithWhatFollows(CodedString text);
}  // namespace GmText

constexpr GrArgb kGmRed = 0xFFFC423B;

// Sets the alpha value at once, and ends any fade.
inline void GmSetAlphaNow(HFrame frame, float alpha) { FrameFade(frame, kFrFadeFromStart, alpha, alpha, 0); }
inline void GmRestartTimer(HFrame frame, uint32_t id, float seconds) {
    FrameKillTimer(frame, id);
    FrameSetTimer(frame, id, seconds);
}
Vec2 GmGetWholeScreenSize(HFrame frame);

// Push this onto a button that undoes what an earlier click on the same place has done, such as "Cancel" in the place
// of "Enter". It makes the button ignore the second click of a double click.
UserWord GmSingleClickProc(const FrameMsg& msg, void* data, void* result);

class GmWindow : public UiWindow {
protected:
    // `text` may be null. The new child ignores the mouse, except for links in markup.
    HFrame AddText(int32_t id, uint32_t style, CodedString text = nullptr, const char16_t* name = nullptr) const;
    HFrame AddMarkup(int32_t id, uint32_t style, CodedString text = nullptr, const char16_t* name = nullptr) const;
    HFrame AddButton(int32_t id, uint32_t style, TextId text, const char16_t* name = nullptr) const;
    HFrame AddCheckBox(int32_t id, uint32_t style, TextId text, const char16_t* name = nullptr) const;

    bool HasStyle(uint32_t style) const { return FrameGetStyle(Frame(), style); }
    // Notifies the parent, which may destroy the window. Does nothing if the window has been destroyed.
    void Notify(uint32_t code, UserWord data = 0) const { CtlNotify(Frame(), code, data); }
};

using GmStackedWindow = UiStacksChildren<GmWindow, UiStackSize::kFits>;
