// Lists, and the windows of input methods.
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"

namespace {

constexpr uint32_t kBackground = 0;  // a value of FrDrawElement::kind

void DrawDropList(HFrame list, const FrDrawElement& part) {
    constexpr UiPictureFile kClosed = {134713, {128, 32}}, kOpen = {134715, {128, 32}}, kDisabled = {300838, {128, 32}};
    const bool isOpen = FrameEnumChild(list, FrEnum::kFirst) != 0;  // the open list is the only child
    UiDrawPatch(list, part.rect, isOpen ? kOpen : FrameIsEnabled(list) ? kClosed : kDisabled, part.layer);
    const FrRect& r = part.rect;
    if (FrameIsMouseOver(list) && FrameIsEnabled(list))
        UiDrawHover(list, {r.x0 + 3, r.y0 + 3, r.x1 - 3, r.y1 - 3}, part.layer);
}

// Draws a row's text. Its first line starts after the row's images.
void DrawListText(HFrame list, const CtlListText& item, GrArgb color) {
    FrText text = item.text;
    text.color = color;
    text.glyphFlags |= kGrTextShadow;
    Vec2 flow = {item.indent, 0};
    FrameContentAddText(list, text, {.flow = &flow});
}

}  // namespace

UserWord UiCtlDropListProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDropListProc); break;
        case kFrDrawElement:
            if (FrameData<FrDrawElement>(data).kind != kBackground) break;
            DrawDropList(msg.frame, FrameData<FrDrawElement>(data));
            return 0;
        case kFrEnabledChanged:
        case kFrMouseOver: FrameContentClear(msg.frame); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {14, 9, 36, 11}; return 0;
        case CtlDropListGetPopup:
            CtlDropListGetPopup.Answer(result) = {
                .proc = UiCtlListBoxProc, .left = 4, .right = -4, .yOffsetWhenBelow = 5, .yOffsetWhenAbove = -5};
            return 0;
        case CtlDropListDrawText:
            UiDrawCaption(msg.frame, CtlDropListDrawText.Read(data),
                          FrameIsEnabled(msg.frame) ? kUiCaption : kUiCaptionDisabled, nullptr, kGrTextShadow);
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlListBoxProc(const FrameMsg& msg, void* data, void* result) {
    constexpr UiPictureFile kBox = {134714};
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlListProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kBackground) break;
            UiDrawPatch(msg.frame, part.rect, kBox, part.layer);
            return 0;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {4, 4, 4, 2}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlListProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlListProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kCtlListPaintSelection) break;
            const FrRect& r = part.rect;
            constexpr bool kIsSelected = true, kNotHovered = false;
            HGrModel model = UiArtDrawFrame(msg.frame, UiGrow(r, {3, 1, 5, 1}), kFrLayerFill, kIsSelected, kNotHovered);
            if (part.model) *part.model = model;
            return 0;
        }
        case CtlListGetMetrics:
            CtlListGetMetrics.Answer(result) = {
                .barSkin = UiCtlScrollProc, .left = 4, .bottom = 2, .right = 4, .top = 2, .rowGap = 2, .columnGap = 2};
            return 0;
        case CtlListDrawText: DrawListText(msg.frame, CtlListDrawText.Read(data), kUiPlainText); return 0;
        case CtlListDrawDisabledText:
            DrawListText(msg.frame, CtlListDrawDisabledText.Read(data), kUiCaptionDisabled);
            return 0;
        case CtlListDrawSelectedText:
            DrawListText(msg.frame, CtlListDrawSelectedText.Read(data), kUiLabelText);
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

// The windows of input methods.

UserWord UiCtlImeCandProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlImeCandProc); break;
        case kFrCreate: FrameHandlerPush(msg.frame, UiCtlImageBorderProc, kUiBorderIsBright); break;
        case kFrPaint: return 0;  // the border draws everything
        case CtlImeCandGetParts:
            CtlImeCandGetParts.Answer(result) = {.nextPage = UiCtlNextBtnProc,
                                                 .previousPage = UiCtlPrevBtnProc,
                                                 .row = UiCtlImeRowProc,
                                                 .scrollBar = UiCtlScrollProc,
                                                 .counter = UiCtlImeTextProc,
                                                 .previousPageGap = 2,
                                                 .scrollBarGap = 3,
                                                 .counterGap = 6,
                                                 .numberWidth = 16,
                                                 .leastWidth = 60,
                                                 .listNumberWidth = 24};
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlImeItemProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlImeReadingProc);
    if (msg.code == kFrCreate) FrameHandlerPush(msg.frame, UiCtlImageBorderProc, kUiBorderIsBright);
    // The border draws the background.
    if (msg.code == kFrDrawElement && FrameData<FrDrawElement>(data).kind == kBackground) return 0;
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlImeRowProc(const FrameMsg& msg, void* data, void* result) {
    const HFrame row = msg.frame;
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlImeRowProc); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {1, 0, 1, 2}; return 0;
        case CtlTextSelectableDrawText:
        case CtlTextSelectableDrawNumber: {
            CtlCaption caption = CtlTextSelectableDrawText.Read(data);  // the same record for both messages
            const bool isNumber = msg.code == CtlTextSelectableDrawNumber;
            if (isNumber) caption.text.flags |= kFrTextCenter;
            const GrArgb color = !FrameIsEnabled(row)               ? kUiCaptionDisabled
                                 : CtlTextSelectableIsSelected(row) ? kUiLabelText
                                                                    : kUiPlainText;
            UiDrawCaption(row, caption.text, color, caption.models, isNumber ? kGrTextBold : kGrTextShadow);
            return 0;
        }
        case CtlTextSelectableDrawSelection: {
            const FrPaint paint = CtlTextSelectableDrawSelection.Read(data);
            if (!paint.Wants(kFrLayerImage)) return 0;
            UiArtDrawFrame(row, paint.outer, kFrLayerImage, CtlTextSelectableIsSelected(row),
                           CtlTextSelectableIsSelectable(row) && FrameIsMouseOver(row));
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlImeTextProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) {
        *FrameData<FrBaseQuery>(data).style |= kCtlTextIsCentered | kCtlTextIsOneLine;
        CtlSetBase(data, CtlTextProc);
    }
    if (msg.code == kFrCreate) CtlTextSetGlyphFlags(msg.frame, kGrTextBold);
    return FrameDefaultProc(msg, data, result);
}
