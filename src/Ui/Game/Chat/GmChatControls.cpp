#include "Ui/Game/Chat/GmChatControls.h"

#include "Client/Chat/Chat.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlPage.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Widgets/UiTip.h"

namespace {

struct Filter {
    ChatChannel channel;
    TextId text, observersText;
};
constexpr Filter kFilters[] = {
    {kChatNearby, 718, 718}, {kChatGuild, 717, 717},        {kChatTeam, 720, 719},
    {kChatTrade, 721, 721},  {kChatAlliance, 27504, 27504}, {kChatEmote, 716, 716},
};

// Makes the side margins of buttons and tabs narrow, because six of them share the width of a small window.
template <int Margin>
UserWord NarrowProc(const FrameMsg& msg, void* data, void* result) {
    const UserWord answer = FrameDefaultProc(msg, data, result);
    if (msg.code == kFrQueryInsets) {
        auto& insets = FrameData<FrInsets>(result);
        insets.left = insets.right = Margin;
    }
    return answer;
}

class FilterBar : public GmWindow {
    void OnCreate(UserWord) override {
        FrameSetFont(Frame(), kStyleSmall);
        int32_t id = 0;
        for (const Filter& filter : kFilters) {
            const HFrame button =
                AddButton(id++, kCtlBtnIsCheckBox, MsCliIsObserving() ? filter.observersText : filter.text);
            FrameHandlerSetFlags(button, UiCtlBtnProc, kUiBtnIsCompact, 0);
            FrameHandlerPush(button, NarrowProc<0>, 0);
            CtlBtnSetChecked(button, !CtChatLogChannelHidden(filter.channel));
            Dim(button);
        }
    }
    static void Dim(HFrame button) { FrameSetAlpha(button, CtlBtnIsChecked(button) ? 1 : 0.4f); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnChecked && notify.code != kCtlBtnUnchecked) return;
        Dim(notify.child);
        PrefSetFlag(CtChatLogChannelFilterPref(kFilters[notify.childId].channel), notify.code == kCtlBtnUnchecked);
    }
    void OnArrange(const FrArrange& arrange) override {
        const float width = arrange.width / std::size(kFilters);
        for (HFrame button : UiGetChildren(Frame()))
            FrameSetRect(button, {FrameSnapToPixel(width * float(FrameGetId(button))), 0}, {width, arrange.height});
    }
};

UserWord PagePanelProc(const FrameMsg& msg, void* data, void* result) {
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace))
        UiDrawPatch(msg.frame, paint->outer, {134756}, kFrLayerFace);
    if (msg.code != kFrQueryInsets) return FrameDefaultProc(msg, data, result);
    FrameData<FrInsets>(result) = {};
    return 0;
}

constexpr int32_t kWarning = 0x1000000;  // the id of the warning's frame, a child of the edit box

// Places the warning on the side of the box that faces the middle of the screen.
void PlaceWarning(HFrame box, HFrame warning, Vec2 boxSize) {
    const Vec2 screen = GmGetWholeScreenSize(box), corner = FrameMapPoint(box, {0, 0}, kFrRoot);
    const Vec2 size = FrameMeasure(warning, screen);
    FrameSetRect(warning,
                 {corner.x > screen.x / 2 ? boxSize.x - size.x : 0, corner.y > screen.y / 2 ? -size.y : boxSize.y},
                 size);
}

void SetWarning(HFrame box, TextId text) {
    if (HFrame earlier = FrameGetChild(box, kWarning)) FrameDestroy(earlier);
    if (text != kTextNone)
        FrameIgnoreMouse(
            FrameCreate(box, kFrTopLevel | kFrArrangedByParent, kWarning, UiTipTextProc, UserWord(TextEncodeId(text))));
}

UiImages s_button(143014, {40, 32}, {64, 64}, 2);  // closed and open, as the button's user data says

}  // namespace

UserWord GmChatFilterBar(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<FilterBar>(msg, data, result);
}

UserWord GmChatTabsProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlPageProc);
    if (msg.code == kFrCreate) {
        FrameIgnoreMouse(msg.frame);
        FrameSetFont(msg.frame, kStyleSmall);
    }
    const UserWord answer = FrameDefaultProc(msg, data, result);
    if (msg.code == CtlPageGetMetrics) {
        CtlPageGetMetrics.Answer(result).pageSkin = PagePanelProc;
        CtlPageGetMetrics.Answer(result).left = 3;  // before the first tab
    }
    if (msg.code == CtlPageAddPage) {
        const int32_t tabId = ~CtlPageAddPage.Read(data).id;  // tabs have the complements of their pages' ids
        FrameHandlerPush(FrameGetChild(msg.frame, tabId), NarrowProc<4>, 0);
    }
    return answer;
}

UserWord GmChatBtnProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_button);
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlBtnProc); break;
        case kFrDrawElement:
        case kFrQueryInsets: return 0;
        case kFrPaint:
            if (const FrPaint* paint = UiPaints(msg, data, kFrLayerImage))
                s_button.Draw(msg.frame, paint->Client(), uint32_t(*msg.user), kFrLayerImage);
            return 0;
        case GmChatBtnSetOpen:
            if (Assign(*msg.user, UserWord(GmChatBtnSetOpen.Read(data)))) FrameContentClear(msg.frame);
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord GmChatEditHook(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrKeyDown: {
            CtlNotify(msg.frame, kGmChatEditKey, UserWord(data));
            // Tab never reaches the edit box, because the chat window uses it.
            if (!FrameIsValid(msg.frame) || FrameData<FrameKeyMsg>(data).code == kKeyTab) return 0;
            break;
        }
        case kFrCharacter: {
            bool isTaken = false;
            FrameNotifyParent(msg.frame, kGmChatEditCharacter, data, &isTaken);
            if (isTaken) return 0;
            break;
        }
        case kFrArrange:
            if (HFrame warning = FrameGetChild(msg.frame, kWarning))
                PlaceWarning(msg.frame, warning, FrameData<FrArrange>(data).ClientSize());
            break;
        case CtlEditDrawText: {
            GrArgb color = 0;
            FrameNotifyParent(msg.frame, kGmChatEditWantsColor, nullptr, &color);
            if (!color) break;
            UiDrawCaption(msg.frame, CtlEditDrawText.Read(data), color);
            return 0;
        }
        case GmChatEditSetWarning: SetWarning(msg.frame, GmChatEditSetWarning.Read(data)); return 0;
    }
    return FrameDefaultProc(msg, data, result);
}
