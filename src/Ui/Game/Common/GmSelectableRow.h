// A row in a list of choices. While it is selected, its title is gold, with a highlight behind it.
#pragma once

#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Widgets/GmCtlSelection.h"

constexpr uint32_t kGmRowDoubleClicked = 8;  // a notification, besides those of CtlListItemNotify

class GmSelectableRow : public GmWindow {
protected:
    enum RowChild : int32_t { kHighlight, kTitle, kFirstOwnChild };

    HFrame AddTitleAndHighlight(uint32_t titleStyle, CodedString text, const char16_t* titleName = nullptr,
                                const char16_t* highlightName = nullptr) const {
        FrameSetSortKey(FrameCreate(Frame(), 0, kHighlight, GmCtlSelectionProc, 0, highlightName), -1);
        const HFrame title = AddText(kTitle, titleStyle, text, titleName);
        CtlTextSetColor(title, kUiPlainText);
        CtlTextSetGlyphFlags(title, kGrTextShadow);
        return title;
    }

    bool OnMessage(uint32_t code, void*, void*) override {
        if (code != CtlListItemSelect && code != CtlListItemDeselect) return false;
        const bool isSelected = code == CtlListItemSelect;
        CtlTextSetColor(Get(kTitle), isSelected ? kUiLabelText : kUiPlainText);
        SelectionSetSelected(Get(kHighlight), isSelected);
        return true;
    }
    void OnMouseOver(bool isOver) override {
        // When the row is destroyed, its children are destroyed first.
        if (Get(kHighlight)) SelectionSetHovered(Get(kHighlight), isOver);
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton) return;
        Notify(kCtlListItemWantsSelect);
        if (mouse.isDoubleClick) Notify(kGmRowDoubleClicked);
    }
};

// Creates a scrolling list with a border. One row is always selected, unless the list is empty.
inline HFrame GmCreateSelectionList(HFrame parent, int32_t id, const char16_t* name = nullptr) {
    const CtlViewChild rows = {kCtlListMovesSelection | kCtlListSelectsFirst, CtlFrameListSelectProc};
    const HFrame list = FrameCreate(parent, kCtlViewHasBarRight, id, UiViewProc, UserWord(&rows), name);
    FrameHandlerPush(list, UiCtlImageBorderProc, kUiBorderIsPlain);
    return list;
}
inline bool GmRowWasDoubleClicked(const FrNotify& fromList) {
    return fromList.code == kCtlListItemNotified && FrameData<FrNotify>(fromList.data).code == kGmRowDoubleClicked;
}
