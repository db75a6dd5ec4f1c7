#include "Ui/Game/Common/GmCharAction.h"

#include <cmath>

#include "Engine/Controls/CtlFrameList.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Kit/UiArt.h"

namespace {

constexpr TextId kTexts[] = {443, 439, 440, 441, 442};  // by GmCharAction
static_assert(std::size(kTexts) == kGmCharActions);
constexpr CtlMessage<void(bool)> EntrySetHovered{64};
constexpr uint32_t kEntryClicked = 6;

// Creation parameter: the entry's text.
class Entry : public GmWindow {
    void OnCreate(UserWord text) override {
        const HFrame label = AddText(0, kFrFillsParent | kFrSizesParent | kCtlTextIsMiddle, CodedString(text));
        CtlTextSetGlyphFlags(label, kGrTextShadow);
        OnMouseOver(false);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == EntrySetHovered) OnMouseOver(EntrySetHovered.Read(data));
        return true;
    }
    void OnMouseOver(bool isOver) override {
        m_isHovered = isOver;
        CtlTextSetColor(Get(0), isOver ? kUiLabelText : kUiPlainText);
        FrameContentClear(Frame());
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && mouse.isInside) Notify(kEntryClicked);
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr bool kNotSelected = false;
        if (paint.Wants(kFrLayerImage)) UiArtDrawFrame(Frame(), paint.outer, kFrLayerImage, kNotSelected, m_isHovered);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {1, 0, 1, 2}; }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = FrameMeasure(Get(0), measure.Available()); }

    bool m_isHovered = false;
};

// Pressing the button opens the menu. The player picks an entry with a second click, or by dragging to it and letting
// go.
class Picker : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlBtnProc;
        *query.baseParam = 0;  // the button's text: none
    }

private:
    enum Child : int32_t { kList };

    void OnCreate(UserWord param) override {
        const auto& actions = *reinterpret_cast<const GmCharActions*>(param);
        m_mask = actions.mask;
        m_name = actions.name;
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton) return;
        m_press = {mouse.x, mouse.y};
        m_isDragging = false;
        if (Get(kList)) return DestroyChild(kList);
        const HFrame list = FrameCreate(Frame(), kFrPopup | kFrTopLevel | kCtlListFitsWidth, kList, CtlFrameListProc);
        FrameHandlerPush(list, UiCtlTipProc, 0);  // makes the menu look like a tooltip
        for (int32_t action = 0; action < int32_t(kGmCharActions); ++action)
            if (m_mask >> action & 1)
                CtlFrameListAddItem(list, {0, action, UiWindowProc<Entry>,
                                           UserWord(TextEncodeFormat(kTexts[action], {{kStr1, m_name.c_str()}}))});
        FrameInvalidateLayout(Frame());
    }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        constexpr float kDragDistance = 4;
        const bool isPressing = mouse.heldButtons & kEvtLeftHeld;
        if (!isPressing || !Get(kList)) return;
        if (std::hypot(mouse.x - m_press.x, mouse.y - m_press.y) >= kDragDistance) m_isDragging = true;
        if (!m_isDragging) return;
        const HFrame under = FindEntry(mouse);
        for (HFrame entry : UiGetChildren(Get(kList))) EntrySetHovered(entry, entry == under);
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        const bool wasDragging = std::exchange(m_isDragging, false);
        if (!wasDragging || !Get(kList)) return;
        if (HFrame entry = FindEntry(mouse)) Pick(FrameGetId(entry));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlListItemNotified) Pick(FrameData<FrNotify>(notify.data).childId);
    }
    void OnArrange(const FrArrange&) override {
        if (!Get(kList)) return;
        const Vec2 size = FrameMeasure(Get(kList), {0, 0});
        FrameSetRect(Get(kList), {0, -size.y}, size);  // below the button
    }

    HFrame FindEntry(const FrameMouseMsg& mouse) const {
        const Vec2 point = FrameMapPoint(Frame(), {mouse.x, mouse.y}, kFrRoot);
        for (HFrame entry : UiGetChildren(Get(kList))) {
            const FrRect rect = CtlFrameListGetItemRect(Get(kList), FrameGetId(entry));
            if (point.x >= rect.x0 && point.x < rect.x1 && point.y >= rect.y0 && point.y < rect.y1) return entry;
        }
        return 0;
    }
    void Pick(int32_t action) const {
        Notify(kGmCharActionPicked, UserWord(action));
        if (IsAlive()) DestroyChild(kList);
    }

    uint32_t m_mask = 0;
    std::u16string m_name;
    Vec2 m_press{};
    bool m_isDragging = false;
};

}  // namespace

UserWord GmCharActionProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Picker>(msg, data, result);
}
