#include "Ui/Widgets/UiSmall.h"

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/Margins.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Kit/UiWindow.h"

namespace {

class GroupHeader : public UiWindow {
    enum Child { kCheck, kTitle };

    void OnCreate(UserWord text) override {
        const HFrame check = FrameCreate(Frame(), 0, kCheck, UiCtlBtnExpandProc, 0, u"CheckOpen");
        const HFrame title =
            FrameCreate(Frame(), kCtlTextIsMiddle | kCtlTextIsOneLine, kTitle, CtlTextBtnProc, text, u"TxtName");
        CtlTextBtnSetColor(title, kUiLabelText);
        CtlTextBtnSetHoverColor(title, 0xFFFFF5DF);
        CtlTextBtnSetGlyphFlags(title, kGrTextShadow);
        FrameSetFont(title, kStyleLabel);
        if (FrameGetStyle(Frame(), kUiHeaderTitleIgnoresMouse)) FrameIgnoreMouse(title);
        FrameSetForm(Frame(), u"UiCtlGroupHeader");
        if (!FrameGetStyle(Frame(), kUiHeaderStaysOpen)) return;
        FrameShow(check, false);
        FrameEnable(title, false);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kCheck && (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked))
            CtlNotify(Frame(), kUiHeaderToggled, notify.code == kCtlBtnChecked);
        if (notify.childId != kTitle) return;
        const bool isLeftClick =
            notify.code == kFrNotifyMouse && FrameData<FrameMouseMsg>(notify.data).button == kEvtLeftButton;
        if (isLeftClick) CtlBtnActivate(Get(kCheck));
        if (notify.code == kCtlTextBtnArrived) FrameNotifyParent(Frame(), kUiHeaderTitleArrived, notify.data);
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiGroupHeaderIsOpen: UiGroupHeaderIsOpen.Answer(result) = CtlBtnIsChecked(Get(kCheck)); break;
            case UiGroupHeaderGetTitle: UiGroupHeaderGetTitle.Answer(result) = CtlTextBtnGetText(Get(kTitle)); break;
            case UiGroupHeaderSetOpen: CtlBtnSetChecked(Get(kCheck), data); break;
            case UiGroupHeaderSetTitle: CtlTextBtnSetText(Get(kTitle), UiGroupHeaderSetTitle.Read(data)); break;
            default: return false;
        }
        return true;
    }
};

class Separator : public UiWindow {
    bool Is(UiSeparatorStyle style) const { return FrameGetStyle(Frame(), style); }

    void OnCreate(UserWord) override { FrameIgnoreMouse(Frame()); }
    void OnGetInsets(FrInsets& insets) override {
        insets = {};
        if (Is(kUiSeparatorIsThick)) return;
        const float pixel = FrameGetPixelSize();
        // There is one pixel more above a horizontal line than below it.
        insets =
            Is(kUiSeparatorIsVertical) ? FrInsets{3 * pixel, 0, 3 * pixel, 0} : FrInsets{0, 3 * pixel, 0, 4 * pixel};
    }
    void OnMeasure(const FrMeasure& measure) override {
        const float thickness = (Is(kUiSeparatorIsThick) ? 12 : 1) * FrameGetPixelSize();
        if (Is(kUiSeparatorIsVertical))
            measure.wanted->x = thickness;
        else
            measure.wanted->y = thickness;
    }

    // Draws the separator horizontally, and then turns it if it should be vertical.
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerFace)) return;
        const FrRect rect = Is(kUiSeparatorIsVertical) ? FrRect{0, 0, paint.height, paint.width} : paint.Client();
        HGrModel model;
        if (Is(kUiSeparatorIsThick)) {
            const FileName name = FileIdToName(294789);
            model = FrameContentAddNinePatchEx(Frame(), UiGrow(rect, {7, 0, 8, 0}), {name, {32, 16}}, {5, 0, 5, 0},
                                               kFrLayerFace);
        } else {
            const FileName name = FileIdToName(Is(kUiSeparatorIsFaint) ? 329728 : 143760);
            model = FrameContentAddTexture(Frame(), rect, {name, {32, 4}}, {0, 0, 32, 1}, kFrLayerFace);
        }
        // Swaps x and y, and moves the line by half a unit to the right and up.
        static constexpr GrMatrixRows kUpright = {{0, 1, 0, 0.5f}, {1, 0, 0, 0.5f}, {0, 0, 1, 0}};
        if (model && Is(kUiSeparatorIsVertical)) UiTransformModel(model, kUpright);
    }
};

class Toggle : public UiWindow {
    void OnCreate(UserWord value) override {
        m_value = value;
        if (FrameGetStyle(Frame(), kUiToggleIsPicture)) FrameIgnoreMouse(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kLayerFace = 0, kLayerPicture = 1, kLayerHighlight = 2;
        auto draw = [&](uint32_t layer, UiTogglePart part, UserWord value = 0) {
            if (paint.Wants(layer)) FrameSendPaint(Frame(), part, value, paint.Client(), layer);
        };
        if (!FrameGetStyle(Frame(), kUiToggleIsPicture)) draw(kLayerFace, m_isOpen ? kUiToggleFaceOpen : kUiToggleFace);
        draw(kLayerPicture, m_isOpen ? kUiTogglePictureOpen : kUiTogglePicture, m_value);
        // Under the mouse, the button is lit even if UiToggleSetHighlight has said otherwise.
        if (!m_isOpen && (m_isLit || FrameIsMouseOver(Frame()))) draw(kLayerHighlight, kUiToggleHighlight);
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton || !mouse.isInside) return;
        Set(m_isOpen, !m_isOpen);
        FrameNotifyParent(Frame(), m_isOpen ? kUiToggleOpened : kUiToggleClosed);
    }
    void OnMouseOver(bool isOver) override { Set(m_isLit, isOver); }
    // Redraws the button, because the procedure on top may draw a disabled one differently.
    void OnEnable(bool) override { FrameContentClear(Frame()); }
    void OnMeasure(const FrMeasure& measure) override {
        const float side = std::min({measure.width, measure.height, 24.0f});
        *measure.wanted = {side, side};
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == UiToggleSetHighlight) Set(m_isLit, data != nullptr);
        if (code == UiToggleSetValue) Set(m_value, FrameValue(data));
        if (code == UiToggleSetOpen) Set(m_isOpen, data != nullptr);
        return false;
    }
    template <class T>
    void Set(T& member, T value) {
        if (Assign(member, value)) FrameContentClear(Frame());
    }

    UserWord m_value = 0;
    bool m_isOpen = false, m_isLit = false;
};

class ShyText : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlTextProc; }

private:
    void OnCreate(UserWord) override { FrameSubscribe(Frame(), kFrMouseOverChanged); }
    void OnHoveredFrameChanged(const FrChange& change) override { Follow(change.now); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != UiTextShyWatch) return false;
        m_watched = UiTextShyWatch.Read(data);
        Follow(FrameGetMouseOver());
        return true;
    }
    void Follow(HFrame underMouse) {
        constexpr float kFaint = 0.2f;
        const HFrame watched = FrameGetChild(FrameGetParent(Frame()), m_watched);
        const bool isOver = watched && FrameIsValid(underMouse) && FrameContains(watched, underMouse);
        if (!Assign(m_isShy, isOver)) return;
        if (m_isShy)
            FrameFade(Frame(), 0, 1, kFaint, 0.2f);
        else
            FrameFade(Frame(), 0, kFaint, 1, 0.6f);
    }

    int32_t m_watched = 0;
    bool m_isShy = false;
};

UiImages s_bullets(108147, {13, 13}, {32, 16}, 2);  // on, off

class Stat : public UiWindow {
    enum Child { kLabel, kValue };

    static UserWord ValueProc(const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrQueryBase) CtlSetBase(data, CtlTextProc);
        const UserWord answer = FrameDefaultProc(msg, data, result);
        if (msg.code == kFrQueryInsets) FrameData<FrInsets>(result).bottom -= 2;  // lowers the text a little
        if (msg.code == kFrMeasure) {
            constexpr float kLeastWidth = 23;  // so that short values line up
            Vec2& wanted = *FrameData<FrMeasure>(data).wanted;
            wanted.x = std::max(wanted.x, kLeastWidth);
        }
        return answer;
    }

    void OnCreate(UserWord) override {
        constexpr uint32_t kStyle = kCtlTextIsOneLine | kFrArrangedByParent | kFrSizesParent;
        CtlTextSetColor(FrameCreate(Frame(), kStyle, kLabel, CtlTextProc), kUiLabelText);
        const HFrame value = FrameCreate(Frame(), kStyle | kCtlTextIsCentered | kCtlTextIsMiddle, kValue, ValueProc);
        CtlTextSetColor(value, kUiPlainText);
        CtlTextSetGlyphFlags(value, kGrTextGlow);
    }
    void OnGetInsets(FrInsets& insets) override { insets = {0, 2, 0, 2}; }
    void OnArrange(const FrArrange& arrange) override {
        FrRect room = {0, 0, arrange.width, arrange.height};
        MarginsPlaceFrame(Get(kValue), kUiFromRight, room);
        MarginsPlaceFrame(Get(kLabel), kUiFromLeft, room);
    }
    void OnMeasure(const FrMeasure& measure) override {
        FrRect room = {0, 0, measure.width, measure.height};
        Vec2& extent = *measure.wanted;
        extent = {0, 0};
        MarginsMeasureFrame(Get(kValue), kUiFromRight, room, extent);
        MarginsInsetRectAccumulate(kMarginsRight, room, 5, extent);  // between the label and the value
        MarginsMeasureFrame(Get(kLabel), kUiFromLeft, room, extent);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        constexpr TextId kTextNegative = 5;
        switch (code) {
            case UiStatSetLabel: CtlTextSetText(Get(kLabel), UiStatSetLabel.Read(data)); break;
            case UiStatSetText: CtlTextSetText(Get(kValue), UiStatSetText.Read(data)); break;
            case UiStatSetNumber: {
                const int64_t number = UiStatSetNumber.Read(data);
                CtlTextSetText(Get(kValue),
                               TextEncodeFormat(number < 0 ? kTextNegative : kTextNumber, {{kNum1, std::abs(number)}}));
                break;
            }
            default: return false;
        }
        return true;
    }
};

class TitledPanel : public UiWindow {
    static constexpr float kStrip = 20;

    void OnGetInsets(FrInsets& insets) override { insets = {0, 0, 0, kStrip}; }
    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kLayerTitle = 3;
        const FrRect& r = paint.outer;
        // The strip's picture reaches beyond the top of the panel.
        if (paint.Wants(kFrLayerFace))
            UiDrawPatch(Frame(), {r.x0 + 5, r.y1 - kStrip, r.x1 - 5, r.y1 + 12}, {134732, {128, 32}}, kFrLayerFace);
        if (const char16_t* title = FrameGetTitle(Frame()); title && paint.Wants(kLayerTitle))
            FrameContentAddText(Frame(),
                                {.text = title,
                                 .rect = {r.x0 + 32, r.y1 - kStrip, r.x1 - 32, r.y1},
                                 .flags = kFrTextMiddle | kFrTextOneLine,
                                 .style = kStyleButton,
                                 .glyphFlags = kGrTextGlow,
                                 .color = 0xFFDCDCDC},
                                {}, nullptr, kLayerTitle);
    }
};

class Reauth : public UiWindow {
    enum Child { kButton, kText, kDialog };

    void OnCreate(UserWord) override {
        constexpr TextId kTextWhy = 484, kTextLogIn = 485;
        // Takes no keys: the window may stay open during a fight, and Enter belongs to the chat.
        FrameCreate(Frame(), kCtlBtnIsWidest | kUiBtnHasFace, kButton, UiCtlBtnProc,
                    UserWord(TextEncodeId(kTextLogIn)));
        FrameCreate(Frame(), kCtlTextIsCentered | kCtlTextIsMiddle, kText, CtlTextProc,
                    UserWord(TextEncodeId(kTextWhy)));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kDialog && notify.code == kFrNotifyDestroyed && !FrameIsDestroying(Frame()))
            FrameEnable(Get(kButton), true);
        if (notify.childId != kButton || notify.code != kCtlBtnActivated || Get(kDialog)) return;
        FrameEnable(Get(kButton), false);
        UiReauthDialogCreate(Frame(), kDialog);
    }
    void OnArrange(const FrArrange& arrange) override {
        const Vec2 size = arrange.ClientSize(), button = FrameMeasure(Get(kButton), size);
        FrameSetRect(Get(kText), size * Vec2{0.125f, 0.45f}, size * Vec2{0.75f, 0.5f});
        FrameSetRect(Get(kButton), {(size.x - button.x) / 2, 0.25f * size.y}, button);
    }
};

UserWord TextInFont(TxtStyle font, const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlTextProc);
    if (msg.code == kFrCreate) FrameSetFont(msg.frame, font);
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

UserWord UiCtlGroupHeaderProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GroupHeader>(msg, data, result);
}
UserWord UiCtlSeparatorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Separator>(msg, data, result);
}
UserWord UiCtlToggleProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Toggle>(msg, data, result);
}
UserWord UiCtlTextShyProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ShyText>(msg, data, result);
}
UserWord UiCtlStatProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Stat>(msg, data, result); }
UserWord UiCtlTitledPanelProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<TitledPanel>(msg, data, result);
}
UserWord UiReauthProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Reauth>(msg, data, result); }
UserWord UiCtlSmallTextProc(const FrameMsg& msg, void* data, void* result) {
    return TextInFont(kStyleSmall, msg, data, result);
}

UserWord UiCtlHeadingTextProc(const FrameMsg& msg, void* data, void* result) {
    const UserWord answer = TextInFont(kStyleLabel, msg, data, result);
    if (msg.code == kFrQueryInsets && msg.style & kCtlTextIsMiddle) {
        auto& insets = FrameData<FrInsets>(result);
        insets.top = insets.bottom = FrameGetFontHeight(msg.frame) / 2;
    }
    return answer;
}

UserWord UiCtlBulletProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_bullets);
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlImageListProc); break;
        case kFrCreated: CtlImageListSetImage(msg.frame, {s_bullets.List(), 0}); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {0, 0, 2, 0}; return 0;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = {10, 10}; return 0;
        case UiBulletSetOn: CtlImageListSetIndex(msg.frame, data ? 0 : 1); return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlSliderSkinProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlSliderProc); break;
        case kFrEnabledChanged: FrameContentClear(msg.frame); break;
        case CtlSliderGetSize:
            CtlSliderGetSize.Answer(result) = {.trackThickness = 16, .thumbHeight = 32, .thumbWidth = 32};
            return 0;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kCtlSliderTrack && part.kind != kCtlSliderThumb) break;
            const bool isOn = FrameIsEnabled(msg.frame);
            const HGrModel model =
                part.kind == kCtlSliderTrack
                    ? UiDrawPatch(msg.frame, part.rect, {isOn ? 134729u : 205451u, {32, 16}}, part.layer)
                    : UiDrawPicture(msg.frame, part.rect, {isOn ? 134730u : 205452u}, part.layer);
            if (part.model) *part.model = model;
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}
