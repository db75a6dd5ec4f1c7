// Buttons, check boxes and selectable rows.
#include <algorithm>

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"

namespace {

// Empty, empty and held, checked, checked and held, disabled and checked, disabled and empty.
UiImages s_checkBoxes(134699, {21, 21}, {128, 32}, 6);
// Closed, closed and hovered, open, open and hovered.
UiImages s_expanders(193142, {16, 16}, {32, 32}, 4);
// Close, restore and minimise. Each picture is followed by the one for the pressed button.
UiImages s_captionButtons(143762, {21, 21}, {128, 32}, 6);

struct State {
    explicit State(HFrame button)
        : isEnabled(FrameIsEnabled(button)),
          isOver(FrameIsMouseOver(button)),
          isChecked(CtlBtnIsChecked(button)),
          isHeld(CtlBtnIsPressed(button)) {}
    bool IsDown() const { return isChecked || isHeld; }
    bool isEnabled, isOver, isChecked, isHeld;
};

struct Face {
    UiPictureFile normal, down, disabled;
};
constexpr Face kFace = {{134705}, {134704}, {134703}}, kDefaultFace = {{134702}, {195338}, {134703}},
               kCompactFace = {{134709}, {134708}, {134707}};

void DrawFace(const FrameMsg& msg, const FrDrawElement& part) {
    const State state(msg.frame);
    const bool isDefault = msg.style & (kCtlBtnTakesEnter | kCtlBtnTakesKeys);
    const Face& face = msg.flags & kUiBtnIsCompact ? kCompactFace : isDefault ? kDefaultFace : kFace;
    UiDrawPatch(msg.frame, part.rect,
                !state.isEnabled ? face.disabled
                : state.IsDown() ? face.down
                                 : face.normal,
                part.layer);
    if (state.isOver && state.isEnabled) UiDrawHover(msg.frame, part.rect, part.layer);
}

uint32_t CheckBoxImage(const State& state) {
    if (!state.isEnabled) return state.isChecked ? 4 : 5;
    return (state.isChecked ? 2 : 0) + (state.isHeld ? 1 : 0);
}

// The caption moves with the face while the button is down.
FrInsets FaceInsets(const FrameMsg& msg) {
    const bool isDown = State(msg.frame).IsDown();
    if (msg.flags & kUiBtnIsCompact) return isDown ? FrInsets{6, 4, 8, 7} : FrInsets{6, 5, 8, 6};
    return isDown ? FrInsets{11, 10, 9, 10} : FrInsets{10, 11, 10, 9};
}

FrInsets RowInsets(HFrame button, float margin) {
    const float moved = CtlBtnIsPressed(button) ? 2 : 0;  // to the lower right
    return {margin + moved, margin - moved, margin - moved, margin + moved};
}

void DrawRow(HFrame button, const FrDrawElement& part) {
    constexpr UiPictureFile kHeld = {134698}, kHovered = {134696};
    const State state(button);
    if (part.kind == kCtlBtnFace) {
        if (state.isHeld)
            UiDrawPatch(button, part.rect, kHeld, part.layer);
        else if (state.isOver)
            UiDrawPatch(button, part.rect, kHovered, part.layer);
    } else if (part.kind == kCtlBtnIndicator && state.isChecked) {
        constexpr ImgRect kPassed = {32, 0, 64, 32};  // the cell kUiMarkPassed
        const FileName name = FileIdToName(kUiMarksFile);
        FrameContentAddTexture(button, part.rect, {name, {64, 64}}, kPassed, part.layer);
    }
}

UserWord DoRow(const FrameMsg& msg, void* data, void* result, float margin) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlBtnProc); break;
        case kFrDrawElement: DrawRow(msg.frame, FrameData<FrDrawElement>(data)); return 0;
        case kFrQueryInsets: FrameData<FrInsets>(result) = RowInsets(msg.frame, margin); return 0;
        case CtlBtnGetIndicatorSize: CtlBtnGetIndicatorSize.Answer(result) = {32, 32, 8}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord DoArrow(const FrameMsg& msg, void* data, void* result, const char16_t* text) {
    constexpr float kMargin = 4;
    const UserWord answer = DoRow(msg, data, result, kMargin);
    if (msg.code == kFrCreate) CtlBtnSetBaseText(msg.frame, text);  // the button exists only after DoRow
    return answer;
}

}  // namespace

UserWord UiCtlBtnProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_checkBoxes);
    const bool hasFace = msg.style & kUiBtnHasFace;
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlBtnProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind == kCtlBtnFace) {
                if (hasFace) DrawFace(msg, part);
                return 0;
            }
            if (part.kind != kCtlBtnIndicator) break;
            s_checkBoxes.Draw(msg.frame, part.rect, CheckBoxImage(State(msg.frame)), part.layer);
            return 0;
        }
        case kFrQueryInsets:
            if (hasFace) FrameData<FrInsets>(result) = FaceInsets(msg);
            return 0;
        case kFrMeasure: {
            FrameDefaultProc(msg, data, result);
            float& width = FrameData<FrMeasure>(data).wanted->x;
            if (msg.flags & kUiBtnIsWide) width = std::max(width, 100.0f);
            if (msg.flags & kUiBtnIsWider) width = std::max(width, 120.0f);
            return 0;
        }
        case CtlBtnDrawCaption: {
            const CtlCaption caption = CtlBtnDrawCaption.Read(data);
            // A blinking caption changes its colour, instead of being hidden.
            const bool isOff = caption.isHidden || !FrameIsEnabled(msg.frame);
            UiDrawCaption(msg.frame, caption.text, isOff ? kUiCaptionDisabled : kUiCaption, caption.models,
                          kGrTextGlow);
            return 0;
        }
        case CtlBtnGetIndicatorSize: CtlBtnGetIndicatorSize.Answer(result) = {18, 18, 4}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlBtnExpandProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_expanders);
    switch (msg.code) {
        case kFrQueryBase:
            *FrameData<FrBaseQuery>(data).style |= kCtlBtnIsCheckBox | kCtlBtnActsOnPress;
            CtlSetBase(data, UiCtlBtnProc);
            return 0;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            const State state(msg.frame);
            if (part.kind == kCtlBtnFace)
                s_expanders.Draw(msg.frame, part.rect, (state.isChecked ? 2 : 0) + (state.isOver ? 1 : 0), part.layer);
            return 0;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlRowBtnProc(const FrameMsg& msg, void* data, void* result) {
    constexpr float kMargin = 10;
    return DoRow(msg, data, result, kMargin);
}
UserWord UiCtlNextBtnProc(const FrameMsg& msg, void* data, void* result) { return DoArrow(msg, data, result, u">"); }
UserWord UiCtlPrevBtnProc(const FrameMsg& msg, void* data, void* result) { return DoArrow(msg, data, result, u"<"); }

UserWord UiArtCaptionButton(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_captionButtons);
    switch (msg.code) {
        case kFrQueryBase:
            *FrameData<FrBaseQuery>(data).style |= kCtlBtnHasNoIndicator;
            CtlSetBase(data, CtlBtnProc);
            return 0;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kCtlBtnFace) return 0;
            uint32_t image = msg.style & kUiCaptionMinimizes ? 4 : msg.style & kUiCaptionRestores ? 2 : 0;
            if (CtlBtnIsPressed(msg.frame)) ++image;
            s_captionButtons.Draw(msg.frame, part.rect, image, part.layer);
            return 0;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}
