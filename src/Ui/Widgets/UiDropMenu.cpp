#include "Ui/Widgets/UiDropMenu.h"

#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/Margins.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

class Entry : public UiWindow {
    enum Child { kIcon, kText };
    static constexpr float kMargin = 2, kGap = 4;

    void OnCreate(UserWord record) override {
        const auto& entry = *reinterpret_cast<const UiMenuEntry*>(record);
        if (entry.iconProc)
            FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent | kUiToggleIsPicture, kIcon, entry.iconProc,
                        entry.iconParam);
        if (entry.text)
            CtlTextSetGlyphFlags(FrameCreate(Frame(), kCtlTextIsOneLine | kCtlTextIsMiddle | kFrSizesParent, kText,
                                             CtlTextProc, UserWord(entry.text)),
                                 kGrTextGlow);
        UpdateLook();
    }
    void OnEnable(bool) override { UpdateLook(); }
    void OnMouseOver(bool) override { UpdateLook(); }
    void UpdateLook() const {
        const bool isEnabled = FrameIsEnabled(Frame()), isLit = isEnabled && FrameIsMouseOver(Frame());
        if (Get(kText))
            CtlTextSetColor(Get(kText), isLit ? kUiLabelText : isEnabled ? kUiPlainText : kUiCaptionDisabled);
        if (Get(kIcon)) UiToggleSetHighlight(Get(kIcon), isLit);
        FrameContentClear(Frame());
    }

    // A disabled entry isn't highlighted: the mouse is never over it.
    void OnPaint(const FrPaint& paint) override {
        constexpr bool kNotSelected = false;
        if (paint.Wants(kFrLayerFace))
            UiArtDrawFrame(Frame(), paint.Client(), kFrLayerFace, kNotSelected, FrameIsMouseOver(Frame()));
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && mouse.isInside) FrameNotifyParent(Frame(), kUiMenuEntryClicked);
    }

    void OnGetInsets(FrInsets& insets) override { insets = {0, 2, 0, 2}; }
    void OnArrange(const FrArrange& arrange) override {
        FrRect room = {kMargin, 0, std::max(arrange.width - kMargin, kMargin), arrange.height};
        if (Get(kIcon)) {
            MarginsPlaceFrame(Get(kIcon), kUiFromLeft, room);
            MarginsInsetRect(kMarginsLeft, room, kGap);
        }
        if (Get(kText)) MarginsPlaceFrame(Get(kText), kMarginsFill, room);
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 icon = Get(kIcon) ? FrameMeasure(Get(kIcon), measure.Available()) + Vec2{kGap, 0} : Vec2{0, 0};
        const Vec2 text = Get(kText) ? FrameMeasure(Get(kText), measure.Available()) : Vec2{0, 0};
        *measure.wanted = {2 * kMargin + icon.x + text.x, std::max(icon.y, text.y)};
    }
};

class DropMenu : public UiWindow {
    enum Child { kButton, kList };

    void OnCreate(UserWord record) override {
        const auto& button = *reinterpret_cast<const UiMenuButton*>(record);
        FrameCreate(Frame(), kFrFillsParent, kButton, button.proc, button.createParam);
    }
    void OnEnable(bool isEnabled) override {
        if (!isEnabled) DestroyChild(kList);
        FrameEnable(Get(kButton), isEnabled);
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = FrameMeasure(Get(kButton), measure.Available());
    }
    void OnUpdate(const FrUpdate&) override {
        m_hasJustClosed = false;
        FrameUnsubscribe(Frame(), kFrUpdate);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kButton && notify.code == kUiToggleOpened) return Open();
        if (notify.childId == kButton && notify.code == kUiToggleClosed) return DestroyChild(kList);
        if (notify.childId != kList || FrameIsDestroying(Frame())) return;
        if (notify.code == kFrNotifyDestroyed) {
            m_hasJustClosed = true;
            FrameSubscribe(Frame(), kFrUpdate);
            UiToggleSetOpen(Get(kButton), false);
        } else if (notify.code == kCtlListItemNotified &&
                   FrameData<FrNotify>(notify.data).code == kUiMenuEntryClicked) {
            const UserWord value = FrameGetUserData(FrameData<FrNotify>(notify.data).child);
            DestroyChild(kList);
            CtlNotify(Frame(), kUiMenuPicked, value);
        }
    }

    // A click outside the list closes the list. If the click was on the button, the button mustn't open the list again.
    void Open() {
        if (m_hasJustClosed) return UiToggleSetOpen(Get(kButton), false);
        const HFrame list = FrameCreate(Frame(), kCtlListFitsWidth | kFrTopLevel | kFrPopup, kList, CtlFrameListProc);
        FrameHandlerPush(list, UiCtlTipProc, 0);
        // The list hangs from the button's lower left corner, and is as large as its entries need.
        FrameSetRectAnchored(list, {0, 0}, {0, 0}, kFrAnchorLeft | kFrAnchorTop);
        FrameNotifyParent(Frame(), kUiMenuWantsEntries);
    }

    HFrame Add(FrameProc proc, UserWord createParam) {
        EdCheck(Get(kList));
        return CtlFrameListAddItem(Get(kList), {0, m_nextId++, proc, createParam});
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiDropMenuAdd:
            case UiDropMenuAddDisabled: {
                const UiMenuEntry entry = UiDropMenuAdd.Read(data);
                const HFrame item = Add(entry.proc ? entry.proc : UiCtlDropMenuEntryProc, UserWord(&entry));
                FrameSetUserData(item, entry.value);
                FrameEnable(item, code == UiDropMenuAdd);
                break;
            }
            case UiDropMenuAddSeparator: Add(data ? UiDropMenuAddSeparator.Read(data) : UiCtlSeparatorProc, 0); break;
            case UiDropMenuGetButton: UiDropMenuGetButton.Answer(result) = Get(kButton); break;
            case UiDropMenuRefill:
                if (!Get(kList)) break;
                CtlFrameListClear(Get(kList));
                FrameNotifyParent(Frame(), kUiMenuWantsEntries);
                break;
            case UiDropMenuSetButtonValue: UiToggleSetValue(Get(kButton), FrameValue(data)); break;
            default: return false;
        }
        return true;
    }

    bool m_hasJustClosed = false;
    int32_t m_nextId = 0;
};

}  // namespace

UserWord UiCtlDropMenuProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<DropMenu>(msg, data, result);
}
UserWord UiCtlDropMenuEntryProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Entry>(msg, data, result);
}
