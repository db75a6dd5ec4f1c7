#include "Ui/Widgets/UiPagedScreen.h"

#include "Engine/Controls/CtlText.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiKit.h"

void UiPagedScreen::ShowPage(uint32_t page, const char16_t* form, TextId title, UserWord createParam) const {
    auto isSeen = [page](const UiPageChild& child) { return (child.pages >> page & 1) != 0; };
    for (const UiPageChild& child : m_children) {
        if (isSeen(child) && !Get(child.id)) {
            const UserWord param = child.text == kTextNone ? createParam : UserWord(TextEncodeId(child.text));
            const HFrame created = child.proc
                                       ? FrameCreate(Frame(), child.style, child.id, child.proc, param, child.name)
                                       : AddButton(child.id, child.name, child.text, child.style);
            FrameSetSortKey(created, child.sortKey);
        }
        if (Get(child.id)) FrameShow(Get(child.id), isSeen(child));
    }
    if (Get(kTitle))
        CtlTextSetText(Get(kTitle), TextEncodeId(title));
    else
        UiAddBanner(Frame(), kTitle, m_titleName, title);
    FrameSetForm(Frame(), form);
    for (const UiPageChild& child : m_children)
        if (child.takesFocus && isSeen(child) && !FrameHoldsFocusNowOrAfterModal(Get(child.id)))
            FrameSetFocus(Get(child.id));
}

void UiPagedScreen::EnableChildren(bool isEnabled) const {
    for (const UiPageChild& child : m_children)
        if (Get(child.id)) FrameEnable(Get(child.id), isEnabled);
}

void UiPagedScreen::OnPaint(const FrPaint& paint) {
    if (paint.Wants(kFrLayerFace)) UiArtBanner(Frame(), paint.width, kFrLayerFace);
}

void UiAddBanner(HFrame parent, int32_t id, const char16_t* name, TextId text) {
    const HFrame banner =
        FrameCreate(parent, kCtlTextIsMiddle, id, UiCtlTitleTextProc, UserWord(TextEncodeId(text)), name);
    FrameSetSortKey(banner, 1);  // on top of the screen's other children
}
