// The edit box with one line. CtlEditMultiLine derives from it, and lays the text out in several lines.
#pragma once

#include <vector>

#include "Engine/Controls/CtlEditText.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Platform/ImeInput.h"

class CtlEditBox {
public:
    CtlEditBox(HFrame frame, uint32_t style) : m_frame(frame), m_style(style), m_text(style) {}
    CtlEditBox(const CtlEditBox&) = delete;
    virtual ~CtlEditBox() = default;
    void OnDetached();

    // Virtual, because these depend on how the text is divided into lines.
    virtual void OnCreated();
    virtual void Draw(const FrPaint& paint);
    virtual void SetText(const char16_t* text);
    virtual void OnKey(const FrameKeyMsg& key);
    virtual void OnMouseDown(const FrameMouseMsg& mouse);
    virtual void OnWheel(const FrameMouseMsg&) {}
    virtual void OnNotify(const FrNotify&) {}

    void OnChar(char16_t typed);
    void OnFocus(bool hasFocus);
    void OnMouseMove(const FrameMouseMsg& mouse);
    void OnArrange(const FrArrange& arrange);
    void ForwardToHint(const FrameMsg& msg, void* data) { m_hint.OnMessage(msg, data); }
    Vec2 Measure(Vec2 available) const;
    void DrawElement(const FrDrawElement& part) const;

    const CtlEditText& Text() const { return m_text; }
    bool IsReadOnly() const { return m_isReadOnly; }
    void SetReadOnly(bool isReadOnly);
    void SetMaxCount(uint32_t countWithEnd);  // counts the 0 at the end of the text, too
    void SetHint(CodedString text);
    void SetCharMarks(std::span<const uint32_t> marks);
    void Select(CtlEditSelectionEnds ends);

    void OnImeState(const EvtImeState& state);
    void OnImeSelection(const EvtImeSelection& selection);
    void OnComposition(const EvtComposition& composition);
    // Opens, changes or closes the window that the message is about.
    void OnImeWindowMessage(uint32_t code, void* data);

protected:
    static constexpr uint32_t kLayerSelection = 8;  // above the text, and clipped like it

    struct Hit {
        uint32_t character;  // the character under the pointer
        uint32_t caret;      // the nearest position for the caret
    };
    virtual Hit HitTest(Vec2 point) const;
    Hit HitLine(const std::u16string& line, float x) const;
    uint32_t CountFitting(const std::u16string& line, float width) const;
    float WidthOf(const std::u16string& shown, uint32_t count) const;
    virtual void ScrollToCaret() {}

    // What is highlighted, such as the selection: from `start` to `end`. The text scrolls so that `mustShowStart` to
    // `mustShowEnd` is in view. While the hint is shown, these are positions in the hint.
    struct Highlight {
        uint32_t start, end;
        uint32_t mustShowStart, mustShowEnd;
        bool isBlinking;  // the highlight blinks like a caret, for a syllable that is still being composed
        bool hasCaret;
    };
    Highlight GetHighlight() const;
    struct TextBackground {  // behind marked characters, and behind text that is being composed
        uint32_t kind;       // a CtlEditPart
        uint32_t start, end;
    };
    std::vector<TextBackground> GetMarkAndImeBackgrounds() const;

    std::u16string ShownTextOrHint() const;  // the text, the hint if there is no text, or stars for a password
    bool IsHintShown() const;
    // The indicator on the left of the text shows the input method's language.
    float IndicatorRoom() const;         // what the text leaves free; 0: the indicator isn't shown
    float IndicatorPictureSize() const;  // both the width and the height
    void DrawIndicator(const FrPaint& paint, float top) const;
    void Paint(const FrPaint& paint, uint32_t kind, const FrRect& rect, uint32_t layer, UserWord value = 0) const;
    void PaintCaret(const FrPaint& paint, float x, float bottom, float top) const;

    void OnEdited();  // call this after the player has changed the text; the frame may be gone afterwards
    void RefreshAndSendTextToIme() const;  // after any change of the text or the selection
    void SendTextToIme() const;            // also the selection
    void SetImeAnchor(Vec2 place);         // the input method's windows are placed below this point
    void CompleteComposition();

    HFrame m_frame;
    uint32_t m_style;
    CtlEditText m_text;
    Vec2 m_size{};

private:
    // The style of the Caps Lock hint and of the windows of input methods.
    static constexpr uint32_t kFloatingWindowStyle = kFrTopLevel | kFrArrangedByParent;
    void OnShortcut(char16_t letter);
    bool Copy() const;
    void Paste();
    void ShowPasswordCapsLockHint(bool isShown);
    void TurnImeOn();
    void TurnImeOff();
    void PlaceImeWindows();
    void ScrollTo(const Highlight& highlight, const std::u16string& shown, float textWidth);

    CtlTextStore m_hint;
    std::vector<uint32_t> m_charMarks;
    bool m_isReadOnly = false;
    float m_scroll = 0;  // x at which the text begins
    Vec2 m_press{};
    uint32_t m_dragAnchor = 0;
    bool m_hasFocus = false;

    std::vector<ImeRun> m_runs;
    bool m_isComposingSyllable = false;  // see ImeComposition
    bool m_isImeOn = false;
    CtlEditIndicatorState m_ime{};
    Vec2 m_imeAnchor{};
};
