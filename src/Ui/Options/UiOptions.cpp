#include "Ui/Options/UiOptions.h"

#include "Base/rtl/Product.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrRef.h"
#include "Engine/Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Options/UiOptionsPage.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

struct Page {
    TextId tab;
    FrameProc proc;
    // Pages that need the game have lists that scroll by themselves. The other pages scroll as a whole.
    bool needsGame;
};
constexpr Page kPages[] = {{38697, DlgOptGeneralProc, false},
                           {38700, DlgOptGrProc, false},
                           {38701, DlgOptAudioProc, false},
                           {38699, DlgKeyProc, true},
                           {38698, DlgCustomizeProc, true}};
constexpr int32_t kCustomizePage = 4;
int32_t s_lastPage = 0;

class Options : public UiWindow {
    enum Child { kVersion, kTabs };
    // The flags of the records that OnMoveStartOrEnd saves. Records with others don't hold a place that the player
    // chose.
    static constexpr uint32_t kMovedByPlayer = kPrefWindowLeft | kPrefWindowTop;

    bool Is(UiOptionsStyle style) const { return FrameGetStyle(Frame(), style); }
    uint32_t Preference() const { return Is(kUiOptionsBeforeGame) ? kPrefPregameOptionsWindow : kPrefOptionsWindow; }

    void OnCreate(UserWord) override {
        constexpr TextId kTextVersion = 1346;
        const CodedString version =
            TextEncodeFormat(kTextVersion, {{kNum1, BuildNumber()}, {kStr1, GetProductShortName()}});
        FrameCreate(Frame(), kFrArrangedByParent | kCtlTextIsRight, kVersion, UiCtlSmallTextProc, UserWord(version));
        CtlTextSetColor(Get(kVersion), kUiQuietText);
        CtlTextSetGlyphFlags(Get(kVersion), kGrTextShadow);
        const HFrame tabs = FrameCreate(Frame(), kFrArrangedByParent | kCtlPageWrapsTabs, kTabs, UiCtlPageProc);
        for (int32_t id = 0; const Page& page : kPages) AddPage(id++, page);

        const int32_t first = Is(kUiOptionsCustomizes) ? kCustomizePage : s_lastPage;
        if (CtlPageIsPageEnabled(tabs, first)) CtlPageShow(tabs, first);
        FrameBroadcast(kUiCustomizingShown, CtlPageGetCurrent(tabs) == kCustomizePage);
        const PrefWindowRecord stored = PrefGetWindow(Preference());
        if ((stored.flags & ~kPrefWindowOpen) == kMovedByPlayer)
            FrameSetPlacementRecord(Frame(), PrefWindowToFrame(stored));

        if (!Is(kUiOptionsBeforeGame)) return;
        // With this key, UiCtlDlgProc closes the window. Registers it in spite of kPrefEscapeKeepsWindows, and ahead of
        // "Log Out" on the page below, which would get it otherwise.
        FrameKeyRegister(Frame(), kKeyEscape, kFrKeyFirst);
        m_typedIn = FrameRef(FrameGetFocus());
        FrameSetFocus(0);
    }
    void OnDestroy() override {
        if (m_typedIn.Get() && (!FrameGetFocus() || FrameHoldsFocusNowOrAfterModal(Frame())))
            FrameSetFocus(m_typedIn.Get());
    }

    void AddPage(int32_t id, const Page& page) const {
        const HFrame tabs = Get(kTabs);
        const CodedString caption = TextEncodeId(page.tab);
        if (!page.needsGame) {
            const CtlViewChild list = {0, CtlFrameListProc};
            const HFrame view = CtlPageAddPage(tabs, {caption, kCtlViewHasBarRight, id, UiViewProc, UserWord(&list)});
            CtlFrameListAddItem(view, {0, 0, page.proc});
        } else if (Is(kUiOptionsBeforeGame)) {
            CtlPageAddPage(tabs, {caption, 0, id, CtlDefProc});
            CtlPageDisable(tabs, id);
        } else {
            CtlPageAddPage(tabs, {caption, 0, id, page.proc});
        }
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kTabs || notify.code != kCtlPagePicked) return;
        const auto page = int32_t(FrameValue(notify.data));
        // A visit that began at the page for the game's windows isn't remembered.
        if (!Is(kUiOptionsCustomizes)) s_lastPage = page;
        FrameBroadcast(kUiCustomizingShown, page == kCustomizePage);
    }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Place(Get(kVersion), kUiFullRow);
        stack.Place(Get(kTabs), kMarginsFill);
    }

    void OnSizeStartOrEnd(bool hasEnded) override { OnMoveStartOrEnd(hasEnded); }
    void OnMoveStartOrEnd(bool hasEnded) override {
        if (!hasEnded) return;
        const FrRect place = FrameGetRectAfterNextLayout(Frame());  // where the window will be after the next layout
        const float top = FrameGetPlacement(Frame()).parentSize.y;  // the record counts downwards from here
        const uint32_t open = PrefGetWindowOpen(Preference()) ? kPrefWindowOpen : 0u;
        PrefSetWindow(Preference(), {kMovedByPlayer | open, place.x0, top - place.y1, place.x1, top - place.y0});
    }

    // The login's edit box that had the focus, and gets it back when the options close. Until then, keys mustn't change
    // its text.
    FrameRef m_typedIn;
};

}  // namespace

UserWord UiOptionsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Options>(msg, data, result);
}
