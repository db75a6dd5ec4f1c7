#include "Engine/Controls/CtlText.h"

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrMouse.h"

namespace {

struct TextControl {
    CtlTextStore text;
    GrArgb color = 0;
    uint32_t glyphFlags = 0;
    CtlTintedText tinted;
};

FrText Layout(const FrameMsg& msg, const TextControl& control, const FrRect& rect) {
    constexpr struct {
        uint32_t style, flag;
    } kFlags[] = {{kCtlTextIsCentered, kFrTextCenter},
                  {kCtlTextIsRight, kFrTextRight},
                  {kCtlTextIsBottom, kFrTextBottom},
                  {kCtlTextIsMiddle, kFrTextMiddle},
                  {kCtlTextIsOneLine, kFrTextOneLine}};
    FrText text = {control.text.Shown(), rect};
    for (auto [style, flag] : kFlags)
        if (msg.style & style) text.flags |= flag;
    text.glyphFlags = control.glyphFlags;
    text.color = control.color;
    return text;
}

void Draw(const FrameMsg& msg, TextControl& control, const FrPaint& paint) {
    if (!paint.Wants(kFrLayerText)) return;
    const FrText text = Layout(msg, control, paint.Client());
    if (msg.style & kCtlTextHasTint)
        control.tinted.Draw(msg.frame, text);
    else
        FrameContentAddText(msg.frame, text);
}

Vec2 Measure(const FrameMsg& msg, const TextControl& control, const FrMeasure& measure) {
    if (control.text.IsReady())
        return FrameMeasureText(msg.frame, Layout(msg, control, {0, 0, measure.width, measure.height}));
    return {0, msg.style & kCtlTextIsOneLine ? FrameGetFontHeight(msg.frame) : 0};
}

}  // namespace

UserWord CtlTextProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> TextControl& { return CtlInstance<TextControl>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate:
            CtlInstanceCreate<TextControl>(msg);
            FrameIgnoreMouse(msg.frame);
            [[fallthrough]];
        case kFrFontChanged:
        case kFrTextReady:
        case kFrLanguageChanged: self().text.OnMessage(msg, data, kCtlTextArrived); break;
        case kFrDetached: CtlInstanceDelete<TextControl>(msg); break;
        case kFrPaint: Draw(msg, self(), FrameData<FrPaint>(data)); break;
        case kFrMeasure: {
            auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = Measure(msg, self(), measure);
            break;
        }

        case CtlTextGetCodedText: CtlTextGetCodedText.Answer(result) = self().text.Source(); break;
        case CtlTextGetColor: CtlTextGetColor.Answer(result) = self().color; break;
        case CtlTextGetText: CtlTextGetText.Answer(result) = self().text.Shown(); break;
        case CtlTextSetTint:
            EdCheck(msg.style & kCtlTextHasTint);
            self().tinted.SetTint(CtlTextSetTint.Read(data));
            break;
        case CtlTextSetColor:
            if (Assign(self().color, CtlTextSetColor.Read(data)))
                FrameContentClearLayers(msg.frame, FrLayerBit(kFrLayerText));
            break;
        case CtlTextSetGlyphFlags:
            if (Assign(self().glyphFlags, CtlTextSetGlyphFlags.Read(data))) CtlRefresh(msg.frame);
            break;
        case CtlTextSetText:
            EdCheck(data);
            self().text.Set(msg.frame, CtlTextSetText.Read(data));
            break;
        case CtlTextSetBaseText:
            EdCheck(data);
            self().text.SetPlain(CtlTextSetBaseText.Read(data));
            CtlRefresh(msg.frame);
            break;
    }
    return FrameDefaultProc(msg, data, result);
}
