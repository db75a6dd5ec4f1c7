#include "Engine/Controls/CtlBtn.h"

#include "Base/rtl/CharClass.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrFont.h"

namespace {

constexpr uint32_t kBlinkTimer = 0;
constexpr GrArgb kActiveColor = 0xFFFF8080;  // while the button is checked or pressed

class Button {
public:
    Button(HFrame frame, uint32_t style);
    ~Button() { HandleCloseSafe(m_images); }

    void Activate();
    bool SetChecked(bool isChecked);  // false: no change
    void SetCheckedAndNotify(bool isChecked);
    void SetPressed(bool isPressed);
    void SetImages(HFrameImageList list);
    void SetText(CodedString text);
    void SetPlainText(const char16_t* text);
    void SetBlinking(float seconds);
    void OnBlink();
    void OnMouseUp(const FrameMouseMsg& mouse);
    void OnText(const FrTextReady& ready);
    void OnLanguage();

    void DrawFace(const FrDrawElement& part) const;
    void Draw(const FrPaint& paint) const;
    void DrawCaption(const CtlCaption& caption) const;
    Vec2 Measure(Vec2 available) const;

    uint32_t image = 0;
    bool isChecked = false;
    bool isPressed = false;

private:
    bool HasIndicator() const;
    void UncheckGroup(FrEnum direction) const;
    void EnableMnemonic(bool isOn) const;
    void ClearText() const { FrameContentClearLayers(m_frame, FrLayerBit(kFrLayerText)); }
    void Redraw() const;

    HFrame m_frame;
    uint32_t m_style;
    CtlTextStore m_text;
    HFrameImageList m_images = nullptr;
    float m_blinkInterval = 0;
    bool m_isBlinkedOut = false;
};

Button::Button(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {
    if (style & kCtlBtnTakesEscape) FrameKeyRegister(frame, kKeyEscape, kFrKeyFirst);
    auto takeKeys = [frame](uint32_t enterFlags) {
        FrameKeyRegister(frame, kKeyEnter, enterFlags);
        FrameKeyRegister(frame, kKeyPadEnter, enterFlags);
        FrameKeyRegister(frame, kKeySpace);
    };
    if (style & kCtlBtnTakesEnter) takeKeys(kFrKeyFirst);
    if (style & kCtlBtnTakesKeys) takeKeys(0);
}

bool Button::HasIndicator() const {
    return m_style & (kCtlBtnIsCheckBox | kCtlBtnIsRadio) && !(m_style & kCtlBtnHasNoIndicator);
}

void Button::Redraw() const {
    FrameContentClear(m_frame);
    FrameInvalidateLayout(m_frame);
}

bool Button::SetChecked(bool checked) {
    if (!Assign(isChecked, checked)) return false;
    Redraw();
    return true;
}

void Button::SetCheckedAndNotify(bool checked) {
    if (SetChecked(checked)) CtlNotify(m_frame, checked ? kCtlBtnChecked : kCtlBtnUnchecked);
}

void Button::SetPressed(bool pressed) {
    if (pressed && !FrameIsEnabled(m_frame)) return;
    if (Assign(isPressed, pressed)) Redraw();
}

void Button::UncheckGroup(FrEnum direction) const {
    const HFrame parent = FrameGetParent(m_frame);
    auto startsGroup = [](HFrame button) { return FrameGetStyle(button, kCtlBtnStartsGroup) != 0; };
    const bool isBackward = direction == FrEnum::kPrevious;
    // The button that starts a group belongs to it. So the way back ends after such a button, and the way forward
    // before the next one.
    HFrame at = m_frame;
    while (true) {
        if (isBackward && startsGroup(at)) return;
        at = FrameEnumChild(parent, direction, at);
        if (!at || !FrameHasHandler(at, CtlBtnProc)) return;
        if (!isBackward && startsGroup(at)) return;
        if (FrameGetStyle(at, kCtlBtnIsRadio)) CtlBtnSetChecked(at, false);
    }
}

void Button::Activate() {
    if (!FrameIsEnabled(m_frame)) return;
    if (m_style & kCtlBtnIsCheckBox) {
        SetCheckedAndNotify(!isChecked);
    } else if (m_style & kCtlBtnIsRadio) {
        SetCheckedAndNotify(true);
        if (!FrameIsValid(m_frame)) return;
        UncheckGroup(FrEnum::kPrevious);
        UncheckGroup(FrEnum::kNext);
    }
    CtlNotify(m_frame, kCtlBtnActivated);
}

void Button::OnMouseUp(const FrameMouseMsg& mouse) {
    if (mouse.button != kEvtLeftButton || !isPressed) return;
    SetPressed(false);
    if (mouse.isInside && !(m_style & kCtlBtnActsOnPress)) Activate();
}

void Button::SetImages(HFrameImageList list) {
    HandleCloseSafe(std::exchange(m_images, HandleDuplicate(list)));
    FrameContentClearLayers(m_frame, FrLayerBit(kFrLayerFill));
    FrameInvalidate(m_frame);
}

// The letter after the first underscore is the button's key. With Alt, it always presses the button; without Alt, only
// if the frame with the focus doesn't use the key.
void Button::EnableMnemonic(bool isOn) const {
    const std::u16string& text = m_text.Shown();
    const size_t mark = text.find(u'_');
    if (mark == text.npos || mark + 1 == text.size()) return;
    const char16_t key = CharToUpper(text[mark + 1]);
    if (!(key >= u'0' && key <= u'9') && !(key >= u'A' && key <= u'Z')) return;
    for (uint32_t flags : {0u, uint32_t(kFrKeyFirst | kFrKeyAlt)})
        if (isOn)
            FrameKeyRegister(m_frame, key, flags);
        else
            FrameKeyUnregister(m_frame, key, flags);
}

void Button::SetText(CodedString text) {
    EnableMnemonic(false);
    m_text.Set(m_frame, text);
}

void Button::SetPlainText(const char16_t* text) {
    EnableMnemonic(false);
    m_text.SetPlain(text);
    EnableMnemonic(true);
    ClearText();
    FrameInvalidate(m_frame);
}

void Button::OnText(const FrTextReady& ready) {
    if (!m_text.OnReady(ready)) return;
    EnableMnemonic(true);
    ClearText();
    FrameInvalidate(m_frame);
}

void Button::OnLanguage() {
    if (m_text.IsPlain()) return;
    EnableMnemonic(false);
    m_text.DecodeAgain(m_frame);
}

void Button::SetBlinking(float seconds) {
    const bool wasBlinking = m_blinkInterval > 0;
    m_blinkInterval = seconds;
    if (!seconds) {
        if (wasBlinking) FrameKillTimer(m_frame, kBlinkTimer);
        m_isBlinkedOut = false;
    } else if (!wasBlinking) {
        m_isBlinkedOut = true;
        FrameSetTimer(m_frame, kBlinkTimer, seconds);
    }
    ClearText();
}

void Button::OnBlink() {
    m_isBlinkedOut = !m_isBlinkedOut;
    FrameSetTimer(m_frame, kBlinkTimer, m_blinkInterval);
    ClearText();
}

void Button::DrawFace(const FrDrawElement& part) const {
    const GrArgb color = isChecked || isPressed ? kActiveColor : FrameIsMouseOver(m_frame) ? CtlGrey(128) : CtlGrey(64);
    const FrRect& r = part.rect;
    CtlDrawSolid(m_frame, {part.kind, part.value, {r.x0 + 1, r.y0 + 1, r.x1 - 1, r.y1 - 1}, part.layer, part.model},
                 color);
}

void Button::Draw(const FrPaint& paint) const {
    const CtlBtnIndicatorSize indicator = CtlBtnGetIndicatorSize(m_frame);
    Vec2 picture{};  // the size of the image or the indicator, on the left of the text
    if (m_images)
        picture = FrameImageListGetCellSize(m_images);
    else if (HasIndicator())
        picture = {indicator.width, indicator.height};
    const FrRect pictureRect = {0, (paint.height - picture.y) / 2, picture.x, (paint.height + picture.y) / 2};
    if (paint.Wants(kFrLayerFill)) {
        if (m_images)
            FrameContentAddImage(m_frame, pictureRect, m_images, image, kFrLayerFill);
        else if (HasIndicator())
            FrameSendPaint(m_frame, kCtlBtnIndicator, 0, pictureRect, kFrLayerFill);
    }
    if (!paint.Wants(kFrLayerText) || !m_text.IsReady()) return;
    CtlCaption caption = {{.text = m_text.Shown()}};
    caption.text.rect = {picture.x + (HasIndicator() ? indicator.spacing : 0), 0, paint.width, paint.height};
    caption.text.flags = HasIndicator() ? kFrTextMiddle : kFrTextMiddle | kFrTextCenter;
    caption.text.glyphFlags = kGrTextMarks;
    caption.isHidden = m_isBlinkedOut;
    CtlBtnDrawCaption(m_frame, caption);
}

void Button::DrawCaption(const CtlCaption& caption) const {
    if (caption.isHidden) return;
    FrText text = caption.text;
    text.color = CtlGrey(!FrameIsEnabled(m_frame) ? 0x80 : FrameIsMouseOver(m_frame) ? 0xFF : 0xDC);
    FrameContentAddText(m_frame, text, {}, caption.models);
}

Vec2 Button::Measure(Vec2 available) const {
    const CtlBtnIndicatorSize indicator = CtlBtnGetIndicatorSize(m_frame);
    const float left = HasIndicator() ? indicator.width + indicator.spacing : 0;
    Vec2 size;
    if (m_text.IsReady()) {
        size = FrameMeasureText(m_frame, {.text = m_text.Shown(),
                                          .rect = {left, 0, available.x, available.y},
                                          .flags = HasIndicator() ? 0u : uint32_t(kFrTextOneLine)});
    } else if (m_images) {
        size = FrameImageListGetCellSize(m_images);
    } else {
        const float line = FrameGetFontHeight(m_frame);
        size = {line, line};
    }
    float leastAspect = 1;
    switch (m_style & kCtlBtnIsWidest) {
        case kCtlBtnIsWide: leastAspect = 3; break;
        case kCtlBtnIsWider: leastAspect = 4.5f; break;
        case kCtlBtnIsWidest: leastAspect = 6; break;
    }
    size.x = std::max(size.x, size.y * leastAspect);
    if (HasIndicator()) size = {size.x + left, std::max(size.y, indicator.height)};
    return size;
}

}  // namespace

UserWord CtlBtnProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Button& { return CtlInstance<Button>(msg); };
    switch (msg.code) {
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kCtlBtnFace) break;
            self().DrawFace(part);
            return 0;
        }
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate: {
            auto& button = CtlInstanceCreate<Button>(msg, msg.frame, msg.style);
            FrameSubscribe(msg.frame, kFrLanguageChanged);
            if (auto text = CtlCreateParam<CodedString>(data)) button.SetText(text);
            break;
        }
        case kFrDetached: CtlInstanceDelete<Button>(msg); break;
        case kFrEnabledChanged:
        case kFrFocusChanged:
        case kFrMouseOver:
        case kFrShownChanged: FrameContentClear(msg.frame); break;
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {4, 4, 4, 4}; return 0;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kFrKeyDown: self().Activate(); break;  // a registered key, or any key while the button has the focus
        case kFrMouseDown:
            if (FrameData<FrameMouseMsg>(data).button != kEvtLeftButton) break;
            self().SetPressed(true);
            if (msg.style & kCtlBtnActsOnPress) self().Activate();
            break;
        case kFrMouseMove: {
            const auto& mouse = FrameData<FrameMouseMsg>(data);
            if (mouse.heldButtons & kEvtLeftHeld) self().SetPressed(mouse.isInside);
            break;
        }
        case kFrMouseUp: self().OnMouseUp(FrameData<FrameMouseMsg>(data)); break;
        case kFrFontChanged:
            FrameContentClearLayers(msg.frame, FrLayerBit(kFrLayerFace) | FrLayerBit(kFrLayerText));
            FrameInvalidate(msg.frame);
            break;
        case kFrTextReady: self().OnText(FrameData<FrTextReady>(data)); break;
        case kFrTimer:
            if (FrameData<FrTimer>(data).id == kBlinkTimer) self().OnBlink();
            break;
        case kFrLanguageChanged: self().OnLanguage(); break;

        case CtlBtnActivate:
            if (!self().isPressed) self().Activate();  // a pressed button is activated by the mouse
            break;
        case CtlBtnSetChecked: self().SetChecked(CtlBtnSetChecked.Read(data)); break;
        case CtlBtnIsChecked: CtlBtnIsChecked.Answer(result) = self().isChecked; break;
        case CtlBtnIsPressed: CtlBtnIsPressed.Answer(result) = self().isPressed; break;
        case CtlBtnSetImage:
            self().image = CtlBtnSetImage.Read(data);
            FrameContentClearLayers(msg.frame, FrLayerBit(kFrLayerFill));
            break;
        case CtlBtnSetImageList: self().SetImages(CtlBtnSetImageList.Read(data)); break;
        case CtlBtnSetText: self().SetText(CtlBtnSetText.Read(data)); break;
        case CtlBtnSetBlinking: self().SetBlinking(CtlBtnSetBlinking.Read(data)); break;
        case CtlBtnSetBaseText: self().SetPlainText(CtlBtnSetBaseText.Read(data)); break;
        case CtlBtnDrawCaption: self().DrawCaption(CtlBtnDrawCaption.Read(data)); break;
    }
    return FrameDefaultProc(msg, data, result);
}
