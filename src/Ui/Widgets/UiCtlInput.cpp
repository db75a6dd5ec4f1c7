#include "Ui/Widgets/UiCtlInput.h"

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlEditAutoComplete.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiStack.h"

namespace {

class LabelledEdit : public UiWindow {
    enum Child { kEdit, kLabel };

    void OnCreate(UserWord param) override {
        const auto& wanted = *reinterpret_cast<const UiLabelledEdit*>(param);
        FrameCreate(Frame(), wanted.editStyle | kUiStacked, kEdit, UiCtlEditFieldProc);
        const HFrame label = FrameCreate(Frame(), kUiStacked, kLabel, CtlTextMlProc, UserWord(wanted.label));
        CtlTextMlSetGlyphFlags(label, kGrTextShadow);
        FrameIgnoreMouse(label);
    }
    void OnEnable(bool isEnabled) override { FrameEnable(Get(kEdit), isEnabled); }
    void OnChildNotify(const FrNotify& notify) override {
        const bool isOfEditBox = notify.code >= kCtlEditChanged && notify.code <= kCtlEditTab;
        if (notify.childId == kEdit && isOfEditBox) FrameNotifyParent(Frame(), notify.code, notify.data, notify.answer);
    }
    void OnArrange(const FrArrange& arrange) override {
        const Vec2 label = FrameMeasure(Get(kLabel), arrange.ClientSize());
        const float height = FrameMeasure(Get(kEdit), arrange.ClientSize()).y;
        const float left = label.x + LineHeight() / 2;
        FrameSetRect(Get(kLabel), {0, arrange.height - (height + label.y) / 2}, label);
        FrameSetRect(Get(kEdit), {left, arrange.height - height}, {std::max(arrange.width - left, 0.0f), height});
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {measure.width, std::max(FrameMeasure(Get(kEdit), measure.Available()).y,
                                                   FrameMeasure(Get(kLabel), measure.Available()).y)};
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code < UiCtlQuerySize) FrameSend(Get(kEdit), code, data, result);  // a message of the edit box
        if (code == UiCtlQuerySize) UiCtlQuerySize.Answer(result) = FrameMeasure(Get(kLabel), {});
        if (code == UiLabelledEditSetLabelColor) CtlTextMlSetColor(Get(kLabel), UiLabelledEditSetLabelColor.Read(data));
        return true;
    }
};

// The list of suggested words. The open side of its border faces the edit box.
UserWord WordListProc(const FrameMsg& msg, void* data, void* result) {
    constexpr uint32_t kBackground = 0;  // a value of FrDrawElement::kind
    auto isAbove = [&] {                 // above the edit box, which is the list's parent
        const FramePlace place = FrameGetPlacement(msg.frame);
        return place.position.y + place.size.y / 2 > place.parentSize.y / 2;
    };
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiViewProc);
    if (msg.code == kFrQueryInsets) {
        FrameData<FrInsets>(result) = isAbove() ? FrInsets{4, 2, 4, 4} : FrInsets{4, 4, 4, 2};
        return 0;
    }
    if (msg.code == kFrDrawElement && FrameData<FrDrawElement>(data).kind == kBackground) {
        const auto& part = FrameData<FrDrawElement>(data);
        FrRect rect = part.rect;
        if (isAbove()) std::swap(rect.y0, rect.y1);  // draws the picture upside down
        FrameContentAddNinePatch(msg.frame, rect, {FileIdToName(142998), {32, 32}}, part.layer);
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

UserWord UiCtlLabelledEditProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<LabelledEdit>(msg, data, result);
}

UserWord UiCtlChatCompleteProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlEditAutoCompleteProc); break;
        case kFrCreated: FrameHandlerPush(msg.frame, UiCtlEditBoxProc, 0); break;
        case CtlEditGetWordList: {
            constexpr float kWider = 44;  // wider than the edit box, so that the longest names fit
            CtlEditGetWordList.Answer(result) = {.item = UiCtlImeRowProc,
                                                 .list = WordListProc,
                                                 .left = 1,
                                                 .right = kWider,
                                                 .yOffsetWhenAbove = 0,
                                                 .yOffsetWhenBelow = 0,
                                                 .height = 100};
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlEditLoseFocusProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlEditFieldProc);
    if (msg.code == kFrNotify) {
        const uint32_t code = FrameData<FrNotify>(data).code;
        const bool losesFocus = (code == kCtlEditEnter && !(msg.flags & kUiEditKeepsAfterEnter)) ||
                                (code == kCtlEditEscape && !(msg.flags & kUiEditKeepsAfterEscape)) ||
                                (code == kCtlEditTab && !(msg.flags & kUiEditKeepsAfterTab));
        if (losesFocus) FrameSetFocus(0);
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlPlusButtonProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) {
        const auto& query = FrameData<FrBaseQuery>(data);
        *query.base = UiCtlBtnProc;
        *query.style |= kUiBtnHasFace;
        *query.baseFlags |= kUiBtnIsCompact;
        *query.baseParam = UserWord(TextEncodePlain(u"+"));
    }
    const UserWord answer = FrameDefaultProc(msg, data, result);
    if (msg.code == kFrMeasure) FrameData<FrMeasure>(data).wanted->x += 16;  // the caption alone is very narrow
    return answer;
}

UserWord UiCtlTipButtonProc(const FrameMsg& msg, void* data, void* result) {
    auto button = [&] { return FrameGetChild(msg.frame, 0); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlTipProc); break;
        case kFrCreate: {
            // Passes on the styles for buttons, but not those that all frames have.
            const uint32_t style = msg.style & ~(kFrFirstOwnStyle - 1);
            const HFrame created = FrameCreate(msg.frame, style | kFrFillsParent | kFrSizesParent, 0, UiCtlBtnProc,
                                               FrameData<UserWord>(data));
            FrameHandlerSetFlags(created, UiCtlBtnProc, kUiBtnIsCompact, 0);
            break;
        }
        case kFrEnabledChanged:
            FrameEnable(button(), data);
            for (HFrame frame : {msg.frame, button()})
                FrameSetMouseFlags(frame, data ? kFrTakesLeft | kFrTakesHover : 0, kFrTakesAll);
            break;
        case kFrQueryInsets: {  // a button needs less room around it than a tooltip's text
            FrameDefaultProc(msg, data, result);
            auto& insets = FrameData<FrInsets>(result);
            for (float* side : {&insets.left, &insets.bottom, &insets.right, &insets.top}) *side -= 2;
            return 0;
        }
        case kFrChildNotify:
            if (const auto& notify = FrameData<FrNotify>(data); notify.code >= kFrFirstOwnNotify) {
                FrameNotifyParent(msg.frame, notify.code, notify.data, notify.answer);
                return 0;
            }
            break;
        case kFrMeasure: {
            const auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = FrameMeasure(button(), measure.Available());
            return 0;
        }
        default:
            if (msg.code >= kFrFirstOwnCode) return FrameSend(button(), msg.code, data, result);
    }
    return FrameDefaultProc(msg, data, result);
}
