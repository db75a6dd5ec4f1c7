// CtlTextBtn of CtlBtn.h: a text that can be clicked, such as a link.

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrFont.h"

namespace {

struct TextButton {
    CtlTextStore text;
    GrArgb color = kCtlLinkColor;
    GrArgb hoverColor = kCtlLinkHoverColor;
    uint32_t glyphFlags = kGrTextUnderline;
    CtlTintedText tinted;
    bool isPressed = false;
};

void Draw(const FrameMsg& msg, TextButton& button, const FrPaint& paint) {
    if (!paint.Wants(kFrLayerText)) return;
    const FrText text = {.text = button.text.Shown(),
                         .rect = paint.Client(),
                         .flags = kFrTextMiddle,
                         .glyphFlags = button.glyphFlags,
                         .color = FrameIsMouseOver(msg.frame) ? button.hoverColor : button.color};
    if (msg.style & kCtlTextBtnHasTint)
        button.tinted.Draw(msg.frame, text);
    else
        FrameContentAddText(msg.frame, text);
}

// Pressing and releasing the button, by mouse or key. A disabled button does nothing.
void Press(const FrameMsg& msg, TextButton& button) {
    button.isPressed = true;
    if (msg.style & kCtlTextBtnActsOnPress && FrameIsEnabled(msg.frame)) CtlNotify(msg.frame, kCtlTextBtnActivated);
}
void Release(const FrameMsg& msg, TextButton& button, bool isInside) {
    const bool wasPressed = std::exchange(button.isPressed, false);
    const bool actsNow = wasPressed && isInside && !(msg.style & kCtlTextBtnActsOnPress);
    if (actsNow && FrameIsEnabled(msg.frame)) CtlNotify(msg.frame, kCtlTextBtnActivated);
}

bool IsPressKey(const void* data) {
    const uint32_t key = static_cast<const FrameKeyMsg*>(data)->code;
    return key == kKeyEnter || key == kKeySpace || key == kKeyPadEnter;
}

}  // namespace

UserWord CtlTextBtnProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> TextButton& { return CtlInstance<TextButton>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate:
            CtlInstanceCreate<TextButton>(msg);
            FrameSetCursor(msg.frame, kFrCursorLink);
            [[fallthrough]];
        case kFrFontChanged:
        case kFrTextReady:
        case kFrLanguageChanged: self().text.OnMessage(msg, data, kCtlTextBtnArrived); break;
        case kFrDetached: CtlInstanceDelete<TextButton>(msg); break;
        case kFrPaint: Draw(msg, self(), FrameData<FrPaint>(data)); break;
        case kFrMeasure: {
            auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = FrameMeasureText(msg.frame, {.text = self().text.Shown(),
                                                           .rect = {0, 0, measure.width, measure.height},
                                                           .glyphFlags = self().glyphFlags});
            break;
        }
        case kFrKeyDown:
            if (!IsPressKey(data)) break;
            Press(msg, self());
            return 0;  // not passed on: this key only presses the button
        case kFrKeyUp:
            if (IsPressKey(data)) Release(msg, self(), true);
            break;
        case kFrMouseDown:
            if (FrameData<FrameMouseMsg>(data).button == kEvtLeftButton) Press(msg, self());
            break;
        case kFrMouseMove: {
            const auto& mouse = FrameData<FrameMouseMsg>(data);
            if (mouse.heldButtons & kEvtLeftHeld) self().isPressed = mouse.isInside;
            break;
        }
        case kFrMouseUp: {
            const auto& mouse = FrameData<FrameMouseMsg>(data);
            if (mouse.button == kEvtLeftButton) Release(msg, self(), mouse.isInside);
            break;
        }
        case kFrFocusChanged: FrameContentClear(msg.frame); break;  // for skins that show the focus
        case kFrMouseOver:
            FrameContentClear(msg.frame);
            CtlNotify(msg.frame, kCtlTextBtnHover, FrameValue(data));
            break;

        case CtlTextBtnActivate:
            // While the button is pressed, Press or Release notifies the parent.
            if (!self().isPressed) CtlNotify(msg.frame, kCtlTextBtnActivated);
            break;
        case CtlTextBtnGetColor: CtlTextBtnGetColor.Answer(result) = self().color; break;
        case CtlTextBtnGetHoverColor: CtlTextBtnGetHoverColor.Answer(result) = self().hoverColor; break;
        case CtlTextBtnGetText: CtlTextBtnGetText.Answer(result) = self().text.Shown(); break;
        case CtlTextBtnSetColor:
            self().color = CtlTextBtnSetColor.Read(data);
            FrameContentClear(msg.frame);
            break;
        case CtlTextBtnSetGlyphFlags:
            self().glyphFlags = CtlTextBtnSetGlyphFlags.Read(data);
            CtlRefresh(msg.frame);
            break;
        case CtlTextBtnSetHoverColor:
            self().hoverColor = CtlTextBtnSetHoverColor.Read(data);
            FrameContentClear(msg.frame);
            break;
        case CtlTextBtnSetTint: self().tinted.SetTint(CtlTextBtnSetTint.Read(data)); break;
        case CtlTextBtnSetText: self().text.Set(msg.frame, CtlTextBtnSetText.Read(data)); break;
        case CtlTextBtnSetBaseText:  // the size isn't measured again: CtlTextMl places these buttons itself
            self().text.SetPlain(CtlTextBtnSetBaseText.Read(data));
            FrameContentClear(msg.frame);
            break;
    }
    return FrameDefaultProc(msg, data, result);
}
