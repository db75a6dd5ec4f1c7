// Draws what all books have in common: paper, letters, buttons and scroll bars.

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Ui/Game/Books/BkContext.h"
#include "Ui/Widgets/UiSmall.h"
#include "View/Composite/Cps.h"

namespace {

constexpr uint32_t kSharp = kGrTextureHasFullDetail | kGrTextureHasOneLevel;
constexpr uint32_t kTextureStageFlags = kFrStageClamps | kFrStageFades;
constexpr Vec2 kCornerSize = {64, 36};

enum ButtonState : uint32_t { kAtRest, kHovered, kDown, kButtonStates };

ButtonState GetState(HFrame button) {
    if (!FrameIsEnabled(button) || CtlBtnIsPressed(button)) return kDown;  // a disabled button looks pressed
    return FrameIsMouseOver(button) ? kHovered : kAtRest;
}

// `draw` gets the button's state and its rectangle.
template <class Draw>
UserWord ButtonProc(const FrameMsg& msg, void* data, void* result, Vec2 size, Draw draw) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlBtnProc); break;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = size; return 0;
        case kFrDrawElement: return 0;  // suppresses the usual face
        case kFrEnabledChanged:
        case kFrMouseOver: FrameContentClear(msg.frame); break;
        case kFrPaint:
            if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace)) draw(GetState(msg.frame), paint->outer);
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

template <uint32_t kFile>
UserWord BkCornerButtonProc(const FrameMsg& msg, void* data, void* result) {
    static UiImages s_images(kFile, {64, 36}, {64, 128}, kButtonStates);
    UiKeepImages(msg.code, s_images);
    return ButtonProc(msg, data, result, kCornerSize, [&](ButtonState state, const FrRect& rect) {
        s_images.Draw(msg.frame, rect, state, kFrLayerFace);
    });
}

UserWord BkScrollBarProc(const FrameMsg& msg, void* data, void* result) {
    enum Image : uint32_t { kBack, kForward, kBackPressed, kForwardPressed, kImages };
    static UiImages s_arrows(329770, {16, 16}, {64, 16}, kImages);
    UiKeepImages(msg.code, s_arrows);
    if (msg.code == CtlScrollGetSize) {
        CtlScrollGetSize.Answer(result) = {16, 16};
        return 0;
    }
    if (msg.code != kFrDrawElement) return FrameDefaultProc(msg, data, result);

    const auto& part = FrameData<FrDrawElement>(data);
    const uint32_t pressed = CtlScrollGetPressedPart(msg.frame);
    switch (part.kind) {
        case kCtlScrollPaintForwardArrow:
            s_arrows.Draw(msg.frame, part.rect, pressed == kCtlScrollForwardArrow ? kForwardPressed : kForward,
                          part.layer);
            break;
        case kCtlScrollPaintBackArrow:
            s_arrows.Draw(msg.frame, part.rect, pressed == kCtlScrollBackArrow ? kBackPressed : kBack, part.layer);
            break;
        case kCtlScrollPaintTrack: UiDrawPicture(msg.frame, part.rect, {329771, {16, 16}}, part.layer); break;
        case kCtlScrollPaintThumb: UiDrawPatch(msg.frame, part.rect, {329772, {16, 16}}, part.layer); break;
    }
    return 0;
}

UserWord BkScrollViewProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlViewProc);
    if (msg.code == CtlViewGetBarSkin) {
        CtlViewGetBarSkin.Answer(result) = BkScrollBarProc;
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord BkPageHolderProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code >= kFrFirstOwnCode) return FrameSend(FrameGetChild(msg.frame, 0), msg.code, data, result);
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

Owned<HGrMaterial> BkArtMaterial(const BkArt& art) { return UiLoadMaterial(art.file, kSharp, kTextureStageFlags); }

void BkArtDraw(HFrame frame, const FrRect& rect, const BkArt& art, uint32_t layer, bool isMirrored) {
    Vec2 size = art.part, origin = {};
    if (isMirrored) {  // runs from the right edge of the part to the left
        size.x = -art.part.x;
        origin.x = art.part.x;
    }
    FrameContentAddQuad(frame, rect, BkArtMaterial(art), size, origin, layer);
}

UserWord BkTextBodyProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlTextMlProc);
    if (msg.code == kFrCreated) {
        FrameIgnoreMouse(msg.frame);
        FrameSetFont(msg.frame, kStyleBook);
    }
    return FrameDefaultProc(msg, data, result);
}

HFrame BkWindow::AddLine(int32_t id, TxtStyle font, CodedString text, uint32_t style) const {
    const HFrame line = FrameCreate(Frame(), kUiStacked | style, id, CtlTextProc, UserWord(text));
    FrameSetFont(line, font);
    return line;
}

HFrame BkWindow::AddMarkup(int32_t id) const { return FrameCreate(Frame(), kUiStacked, id, BkTextBodyProc); }

HFrame BkWindow::AddScrolling(int32_t id, FrameProc proc) const {
    const CtlViewChild content = {0, proc};
    const HFrame view =
        FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, id, BkScrollViewProc, UserWord(&content));
    FrameIgnoreMouse(CtlViewGetContent(view));
    FrameSetMouseFlags(view, kFrTakesWheel, kFrTakesAll);
    return view;
}

HFrame BkWindow::AddImage(int32_t id, const BkArt& art, Vec2 size) const {
    const HFrame image = FrameCreate(Frame(), 0, id, CtlImgProc);
    CtlImgSetImage(image, {BkArtMaterial(art), size, art.part});
    return image;
}

HFrame BkWindow::AddCornerButton(int32_t id, CornerAction action, Vec2 place) const {
    constexpr uint32_t kClosePictures = 329767, kContentsPictures = 332772;
    const FrameProc proc =
        action == kClosesBook ? BkCornerButtonProc<kClosePictures> : BkCornerButtonProc<kContentsPictures>;
    const HFrame button = FrameCreate(Frame(), 0, id, proc);
    FrameSetSortKey(button, 2);
    FrameSetRect(button, place, kCornerSize);
    return button;
}

void BkWindow::ShowOrHideText(HFrame body, CodedString text) {
    FrameShow(body, text);
    if (text) CtlTextMlSetText(body, text);
}

UserWord BkListButtonProc(const FrameMsg& msg, void* data, void* result) {
    static UiImages s_images(329741, {32, 32}, {256, 64}, uint32_t(kBkButtonNone) * kButtonStates);
    UiKeepImages(msg.code, s_images);
    return ButtonProc(msg, data, result, {22, 22}, [&](ButtonState state, const FrRect& rect) {
        const auto image = uint32_t(FrameGetUserData(msg.frame));
        if (image == kBkButtonNone) return;
        const ButtonState shown = image == kBkButtonFilled ? kAtRest : state;  // a filled page's button does nothing
        // The image is larger than the button.
        s_images.Draw(msg.frame, UiGrow(rect, {5, 5, 6, 6}), image * kButtonStates + shown, kFrLayerFace);
    });
}

void BkListButtonSetImage(HFrame button, BkButtonImage image) {
    const bool isLive = image != kBkButtonFilled && image != kBkButtonNone;
    FrameSetUserData(button, image);
    FrameSetMouseFlags(button, isLive ? kFrTakesLeft | kFrTakesHover : 0, kFrTakesAll);
    FrameContentClear(button);
}

BkImage BkImageOf(const ConstBook::Page& entry, bool isFilled) {
    const bool isIcon = entry.flags & ConstBook::Page::kImageIsIcon;
    return {.file = entry.image, .isIcon = isIcon, .isSmall = true, .isGrey = !isFilled};
}

void BkSetImage(HFrame picture, const BkImage& image) {
    if (!image.file) return CtlImgSetImage(picture, {});
    Owned texture(image.isIcon ? CpsLoadUiTexture(image.file)
                               : GrTextureLoad(FileIdToName(image.file), kSharp | kGrTextureIsWritable));
    if (texture && image.isGrey) {
        texture.Reset(GrTextureDuplicate(texture));
        GrTextureAdjustColor(texture, {.saturation = 0.3f, .value = 0.8f});
    }
    if (!texture) return CtlImgSetImage(picture, {});
    Vec2 size = {64, 64}, part = {1, 1};
    if (!image.isSmall) {
        size = {240, 330};
        part = {size.x / 256, size.y / 512};  // large pictures have textures of 256 x 512
    }
    CtlImgSetImage(picture, {UiMakeMaterial(texture, kTextureStageFlags), size, part});
    FrameSetAlpha(picture, image.isGrey ? 0.5f : 1);
}

HFrame BkAddHolder(HFrame parent, int32_t id, FrameProc page, UserWord createParam) {
    const HFrame holder = FrameIgnoreMouse(FrameCreate(parent, 0, id, BkPageHolderProc));
    FrameSetScrollOffset(holder, {});  // makes the holder cut off what sticks out
    const HFrame content = FrameIgnoreMouse(FrameCreate(holder, 0, 0, page, createParam));
    FrameSetRectAnchored(content, {}, kBkPageSize, kFrAnchorLeft | kFrAnchorBottom);
    return holder;
}

void BkPage::AddPaperAndTitle(Paper paper, TxtStyle font) {
    SetPaper(paper, true);
    AddLine(kTitle, font);
    FrameIgnoreMouse(FrameCreate(Frame(), kFrArrangedByParent | kUiSeparatorIsFaint, kRule, UiCtlSeparatorProc));
}

void BkPage::SetPaper(Paper paper, bool hasCurl) {
    m_paper = paper;
    m_hasCurl = hasCurl;
    FrameContentClear(Frame());
}

void BkPage::StackTitle(UiStack& stack) const {
    stack.Place(Get(kTitle), kUiFullRow);
    stack.Place(Get(kRule), kUiFullRow);
    stack.Gap(kMarginsTop, LineHeight() / 2);
}

void BkPage::OnGetInsets(FrInsets& insets) {
    insets = m_paper == kCodex   ? FrInsets{8, 12, 16, 24}
             : m_paper == kRight ? FrInsets{8, 20, 20, 24}
                                 : FrInsets{20, 12, 8, 24};
}

void BkPage::OnPaint(const FrPaint& paint) {
    constexpr uint32_t kLayerCurl = 1;
    constexpr uint32_t kPapers[] = {329742, 329744, 329746, 332762};  // by Paper
    const FrRect& page = paint.outer;
    const bool isLeft = m_paper == kLeft || m_paper == kLeftWithoutPicture;
    const float curlX = isLeft ? page.x0 - 4 : page.x1 - 64;
    if (paint.Wants(kFrLayerFace)) BkArtDraw(Frame(), page, {kPapers[m_paper], kBkPagePart}, kFrLayerFace);
    if (paint.Wants(kLayerCurl) && m_hasCurl && m_paper != kCodex)
        BkArtDraw(Frame(), {curlX, page.y0 + 2, curlX + 64, page.y0 + 66}, {332770}, kLayerCurl, isLeft);
}
