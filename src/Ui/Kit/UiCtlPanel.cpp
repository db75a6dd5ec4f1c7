// Tooltips, hints, borders and title bands.
#include "Const/ConstFont.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrModel.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"

namespace {

enum Layer : uint32_t { kLayerBody = 0, kLayerPanel = 1, kLayerBand = 2 };

// A small panel, which may have a button in its upper right corner that closes it.
struct Panel {
    FrInsets insets;  // if there is a close button, `topWithClose` replaces the upper one
    float topWithClose;
    float closeMargin, closeTop;  // how far the close button is from the right edge and from the top

    FrRect CloseRect(const FrRect& r) const {
        constexpr float kSide = 16;
        const float right = r.x1 - closeMargin, top = r.y1 - closeTop;
        return {right - kSide, top - kSide, right, top};
    }
    // Handles the messages that tips and hints answer in the same way. Returns true if the frame's lower procedures
    // mustn't get the message.
    bool Answer(const FrameMsg& msg, bool hasClose, void* data, void* result) const {
        switch (msg.code) {
            case kFrQueryInsets: {
                auto& answer = FrameData<FrInsets>(result);
                answer = insets;
                if (hasClose) answer.top = topWithClose;
                return true;
            }
            case kFrHitTestOuter: {
                const auto& test = FrameData<FrHitTest>(data);
                if (hasClose && UiIsInside(test, CloseRect({0, 0, test.width, test.height}))) *test.hit = kFrPartClose;
                return true;
            }
            case kFrPartChanged: UiRedrawClose(msg.frame, FrameData<FrPartStateChanged>(data)); break;
        }
        return false;
    }
};
constexpr Panel kTip = {.insets = {7, 9, 7, 9}, .topWithClose = 20, .closeMargin = 4, .closeTop = 4};
constexpr Panel kHint = {.insets = {10, 12, 10, 12}, .topWithClose = 26, .closeMargin = 2, .closeTop = 10};

UiImages s_tipClose(134733, {16, 16}, {64, 16}, 3);
UiImages s_hintClose(151818, {16, 16}, {32, 16}, 2), s_coloredHintClose(151820, {16, 16}, {32, 16}, 2);

void DrawTip(const FrameMsg& msg, const FrPaint& paint) {
    constexpr UiPictureFile kPlain = {143005}, kColored = {284000};
    const auto color = GrArgb(*msg.user);  // set by UiCtlSetBodyColor
    const bool hasColor = color >> 24;     // alpha 0: none
    const FrRect& r = paint.outer;
    if (paint.Wants(kLayerBody) && hasColor)
        CtlAddSolid(msg.frame, {r.x0 + 2, r.y0 + 2, r.x1 - 2, r.y1 - 2}, color, kLayerBody);
    if (paint.Wants(kLayerPanel)) UiDrawPatch(msg.frame, r, hasColor ? kColored : kPlain, kLayerPanel);
    if (paint.Wants(kUiLayerClose) && msg.flags & kUiTipHasClose)
        s_tipClose.Draw(msg.frame, kTip.CloseRect(r), UiCloseImage(paint), kUiLayerClose);
}

void DrawHint(const FrameMsg& msg, const FrPaint& paint) {
    constexpr UiPictureFile kPlain = {151817}, kUrgent = {151819}, kCalm = {344369};
    const bool isPlain = !(msg.flags & (kUiHintIsUrgent | kUiHintIsCalm));
    if (paint.Wants(kLayerPanel))
        UiDrawPatch(msg.frame, paint.outer,
                    isPlain                       ? kPlain
                    : msg.flags & kUiHintIsUrgent ? kUrgent
                                                  : kCalm,
                    kLayerPanel);
    if (paint.Wants(kUiLayerClose) && msg.flags & kUiHintHasClose) {
        const bool isActive = paint.hoveredPart == kFrPartClose || paint.pressedPart == kFrPartClose;
        const UiImages& images = isPlain ? s_hintClose : s_coloredHintClose;
        images.Draw(msg.frame, kHint.CloseRect(paint.outer), isActive ? 1 : 0, kUiLayerClose);
    }
}

void DrawBorder(const FrameMsg& msg, const FrPaint& paint) {
    constexpr UiPictureFile kAbove = {144524}, kGlow = {156340}, kHover = {134696}, kBright = {134697},
                            kPlain = {191395}, kUsual = {134698};
    const uint32_t flags = msg.flags;
    const uint32_t layer = flags & kUiBorderLiesAbove ? kFrLayerTop : kFrLayerFace;
    if (!paint.Wants(layer)) return;
    const UiPictureFile& border = flags & kUiBorderLiesAbove  ? kAbove
                                  : flags & kUiBorderGlows    ? kGlow
                                  : flags & kUiBorderIsHover  ? kHover
                                  : flags & kUiBorderIsBright ? kBright
                                  : flags & kUiBorderIsPlain  ? kPlain
                                                              : kUsual;
    constexpr uint8_t kFaint = 128;
    const FileName name = FileIdToName(border.file);
    const uint32_t op = border.file == kGlow.file ? kGrBlendAddByAlpha : kGrBlendByAlpha;
    HGrModel model = FrameContentAddNinePatch(msg.frame, paint.outer, {name, border.size, op}, layer);
    if (model && flags & kUiBorderIsFaint) GrModelSetAlpha(model, kFaint);
}

}  // namespace

UserWord UiCtlTipProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_tipClose);
    if (kTip.Answer(msg, msg.flags & kUiTipHasClose, data, result)) return 0;
    if (msg.code == kFrPaint) DrawTip(msg, FrameData<FrPaint>(data));
    if (msg.code == UiCtlSetBodyColor && Assign(*msg.user, UserWord(UiCtlSetBodyColor.Read(data))))
        FrameContentClear(msg.frame);
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlHintProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_hintClose, s_coloredHintClose);
    if (kHint.Answer(msg, msg.flags & kUiHintHasClose, data, result)) return 0;
    if (msg.code == kFrPaint) DrawHint(msg, FrameData<FrPaint>(data));
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlImageBorderProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrPaint) DrawBorder(msg, FrameData<FrPaint>(data));
    if (msg.code == kFrQueryInsets && !(msg.flags & kUiBorderLiesAbove)) {
        FrameData<FrInsets>(result) = msg.flags & kUiBorderGlows ? FrInsets{4, 9, 4, 10} : FrInsets{6, 4, 6, 4};
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlTitleTextProc(const FrameMsg& msg, void* data, void* result) {
    constexpr UiPictureFile kBand = {164469, {512, 32}};
    switch (msg.code) {
        case kFrQueryBase:
            *FrameData<FrBaseQuery>(data).style |= kCtlTextIsCentered;
            CtlSetBase(data, CtlTextProc);
            break;
        case kFrCreate:
            CtlTextSetColor(msg.frame, kUiCaption);
            CtlTextSetGlyphFlags(msg.frame, kGrTextShadow);
            FrameSetFont(msg.frame, kStyleLabel);
            break;
        case kFrPaint: {
            const auto& paint = FrameData<FrPaint>(data);
            if (paint.Wants(kLayerBand)) UiDrawPatch(msg.frame, paint.outer, kBand, kLayerBand);
            break;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {12, 8, 12, 8}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlHoverFrameProc(const FrameMsg& msg, void* data, void* result) {
    constexpr float kDim = 0.7f, kSeconds = 0.2f;
    if (msg.code == kFrCreate) {
        FrameSetAlpha(msg.frame, kDim);
        FrameSubscribe(msg.frame, kFrMouseOverChanged);
    } else if (msg.code == kFrMouseOverChanged) {
        const auto& change = FrameData<FrChange>(data);
        auto holds = [&](HFrame other) { return FrameIsValid(other) && FrameContains(msg.frame, other); };
        const bool isOver = holds(change.now), wasOver = holds(change.before);
        if (isOver && !wasOver) FrameFade(msg.frame, 0, kDim, 1, kSeconds);
        if (wasOver && !isOver) FrameFade(msg.frame, 0, 1, kDim, kSeconds);
    }
    return FrameDefaultProc(msg, data, result);
}
