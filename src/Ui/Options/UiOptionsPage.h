// The pages of the options window, and their parts.
#pragma once

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Options/UiOptions.h"

FrameProcedure DlgOptGeneralProc;  // creation parameter: whether the chat filter is locked
FrameProcedure DlgOptGrProc;
FrameProcedure DlgOptAudioProc;
FrameProcedure DlgKeyProc;
FrameProcedure DlgCustomizeProc;

// A handle for moving one of the game's windows. It is a sibling of the window, and covers it. Creation parameter: a
// UiMoveHandleCreate*.
struct UiMoveHandleCreate {
    const UiPlaceableWindow& window;
    HFrame page;  // the options page, whose window stays in front of the handles
};
FrameProcedure UiCtlPlaceProc;

// The page's form places children with a name. The page itself places the others.
class UiOptionsPage : public UiStackWindow {
protected:
    void StackChildren(UiStack&) const override {}

    HFrame AddHeader(int32_t id, TextId text, const char16_t* name = nullptr) const;
    HFrame AddLabel(int32_t id, TextId text, const char16_t* name = nullptr, uint32_t style = 0) const;
    HFrame AddNote(int32_t id, TextId text, const char16_t* name = nullptr, uint32_t style = 0) const;
    HFrame AddCheckBox(int32_t id, TextId text, const char16_t* name = nullptr) const;
    HFrame AddButton(int32_t id, TextId text, const char16_t* name = nullptr, uint32_t style = 0) const;
    HFrame AddDropList(int32_t id, const char16_t* name) const;
    HFrame AddSlider(int32_t id, int32_t maximum, const char16_t* name = nullptr) const;
    uint32_t ValueOf(int32_t list) const;               // the value of the list's selected item
    static UiStack StackInside(const FrArrange& page);  // with the usual margins

    static bool IsToggle(const FrNotify& notify) {
        return notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked;
    }

private:
    HFrame Add(int32_t id, FrameProc proc, uint32_t style, TextId text, const char16_t* name) const;
};
