// Edit boxes, scroll bars and scrolling views.
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlView.h"
#include "Platform/ImeInput.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"

namespace {

UiImages s_inputModes(8959, {17, 17}, {128, 128}, 24);

// Shows which language the player types in, and the mode of its input method.
void DrawInputMode(HFrame box, const FrDrawElement& part) {
    const auto& state = *reinterpret_cast<const CtlEditIndicatorState*>(part.value);
    const auto language = ImeLanguage(state.language);
    if (!FrameHasFocus(box) || language == ImeLanguage::kNone || language > ImeLanguage::kJapanese) return;
    uint32_t image = state.status ? state.language : 0;  // 0: the input method is off
    // Chinese input methods can have further modes, in the upper half of the status. Their pictures follow those of the
    // languages: first the modes for traditional Chinese, then those for simplified Chinese.
    if (const uint32_t mode = state.status >> 16) {
        const bool isTraditional = language == ImeLanguage::kChineseTraditional;
        EdCheck(isTraditional || language == ImeLanguage::kChineseSimplified);
        constexpr uint32_t kFirstTraditional = 5, kFirstSimplified = 16;
        image = (isTraditional ? kFirstTraditional : kFirstSimplified) + mode - 1;  // modes count from 1
    }
    s_inputModes.Draw(box, part.rect, image, part.layer);
}

// The caret and the selection are as tall as the letters, not as the box.
void PaintAtTextHeight(HFrame box, FrDrawElement part, GrArgb color) {
    constexpr float kMargin = 2;
    const float rest = (part.rect.Height() - FrameGetFontHeight(box)) / 2 - kMargin;
    if (rest > 0) part.rect = {part.rect.x0, part.rect.y0 + rest, part.rect.x1, part.rect.y1 - rest};
    CtlDrawSolid(box, part, color);
}

bool PaintBox(HFrame box, const FrDrawElement& part) {
    constexpr UiPictureFile kPlain = {134716, {32, 16}}, kFocused = {134717, {32, 16}};
    constexpr GrArgb kSelection = 0x60A096DC;
    switch (part.kind) {
        case kCtlEditBackground: {
            const bool isActive = FrameHasFocus(box) && !CtlEditGetReadOnly(box);
            UiDrawPatch(box, part.rect, isActive ? kFocused : kPlain, part.layer);
            return true;
        }
        case kCtlEditCaret: PaintAtTextHeight(box, part, kUiPlainText); return true;
        case kCtlEditSelection: PaintAtTextHeight(box, part, kSelection); return true;
        case kCtlEditIndicator: DrawInputMode(box, part); return true;
    }
    return false;
}

// The pictures of vertical and horizontal scroll bars. The arrows are back, forward, back pressed, and forward pressed.
UiImages s_arrows[] = {{134723, {16, 16}, {64, 16}, 4}, {134724, {16, 16}, {64, 16}, 4}};
constexpr UiPictureFile kTracks[] = {{134725, {16, 16}}, {134726, {16, 16}}},
                        kThumbs[] = {{134727, {16, 16}}, {134728, {16, 16}}};

bool PaintScrollBar(HFrame bar, uint32_t direction, const FrDrawElement& part) {
    const uint32_t pressed = CtlScrollGetPressedPart(bar);
    switch (part.kind) {
        case kCtlScrollPaintForwardArrow:
            s_arrows[direction].Draw(bar, part.rect, pressed == kCtlScrollForwardArrow ? 3 : 1, part.layer);
            return true;
        case kCtlScrollPaintBackArrow:
            s_arrows[direction].Draw(bar, part.rect, pressed == kCtlScrollBackArrow ? 2 : 0, part.layer);
            return true;
        case kCtlScrollPaintTrack: UiDrawPicture(bar, part.rect, kTracks[direction], part.layer); return true;
        case kCtlScrollPaintThumb: UiDrawPatch(bar, part.rect, kThumbs[direction], part.layer); return true;
    }
    return false;
}

}  // namespace

UserWord UiCtlEditFieldProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlEditProc);
    if (msg.code == kFrCreate) FrameHandlerPush(msg.frame, UiCtlEditBoxProc, 0);
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlEditBoxProc(const FrameMsg& msg, void* data, void* result) {
    constexpr TextId kTextCapsLock = 42;
    UiKeepImages(msg.code, s_inputModes);
    switch (msg.code) {
        case kFrDrawElement:
            if (PaintBox(msg.frame, FrameData<FrDrawElement>(data))) return 0;
            break;
        case kFrEnabledChanged: FrameContentClear(msg.frame); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {6, 3, 6, 3}; return 0;
        case CtlEditDrawText: {
            FrText text = CtlEditDrawText.Read(data);
            text.color = FrameIsEnabled(msg.frame) ? kUiPlainText : kUiCaptionDisabled;
            FrameContentAddText(msg.frame, text);
            return 0;
        }
        case CtlEditGetCapsLockHint:
            CtlEditGetCapsLockHint.Answer(result) = {TextEncodeId(kTextCapsLock), UiCtlTipProc};
            break;
        case CtlEditGetWindows:
            CtlEditGetWindows.Answer(result) = {UiCtlImeCandProc, UiCtlImeItemProc, UiCtlScrollProc};
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlScrollProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_arrows[0], s_arrows[1]);
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlScrollProc); break;
        case kFrDrawElement:
            if (PaintScrollBar(msg.frame, msg.style & kCtlScrollIsHorizontal ? 1 : 0, FrameData<FrDrawElement>(data)))
                return 0;
            break;
        case CtlScrollGetSize: CtlScrollGetSize.Answer(result) = {16, 16}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiViewProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlViewProc);
    if (msg.code == CtlViewGetBarSkin) CtlViewGetBarSkin.Answer(result) = UiCtlScrollProc;
    return FrameDefaultProc(msg, data, result);
}
