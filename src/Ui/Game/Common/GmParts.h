// What the game's windows are put together from.
#pragma once

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Frame/Margins.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace GmText {
enum : TextId {
    kEmpty = 1,
    kLineBreak = 2,
    kNumber = 4,
    kPlain = 8,
    kComma = 9,
    kOk = 23,
    kCancel = 24,
    kYes = 25,
    kNo = 26,
    kNobody = 704,
};
inline CodedString Number(uint32_t number) { return TextEncodeFormat(kNumber, {{1, number}}); }
inline CodedString Plain(const char16_t* text) { return TextEncodeFormat(kPlain, {{7, text}}); }
// For marked-up texts: these show as they are. The second takes all that follows it along.
CodedString Quoted(std::u16string_view text);
CodedString QuotedToEnd(CodedString text);
}  // namespace GmText

constexpr GrArgb kGmRed = 0xFFFC423B;
constexpr uint32_t kGmFontBody = 7, kGmFontHeading = 8;
constexpr uint32_t kGmFitted = kFrArrangedByParent | kFrSizesParent;  // the style of a child that its parent stacks

inline HFrame GmIgnoreMouse(HFrame frame) {
    FrameSetMouseFlags(frame, 0, kFrTakesAll);
    return frame;
}
inline void GmSetAlphaNow(HFrame frame, float alpha) {
    FrameFade(frame, kFrFadeFromStart, alpha, alpha, 0);
}  // ends a fade
inline void GmRestartTimer(HFrame frame, uint32_t id, float seconds) {
    FrameKillTimer(frame, id);
    FrameSetTimer(frame, id, seconds);
}
std::vector<HFrame> GmGetChildren(HFrame frame);
Vec2 GmGetScreenSize(HFrame frame);
void GmCenterOnScreen(HFrame dialog);  // in the size that it wants
// A box with "Yes" and "No" in place of the child of this id. It notifies kDlgMsgYes or kDlgMsgNo.
HFrame GmAsk(HFrame parent, int32_t id, CodedString question);

// Margins.h for both purposes: one description of a window places its children, and tells how large it wants to be.
class GmStack {
public:
    static constexpr uint32_t kAcrossTop = kMarginsTop | kMarginsFillWidth | kMarginsUseHeight;
    static constexpr uint32_t kBelow = kMarginsTop | kMarginsLeft | kMarginsUseHeight;
    static constexpr uint32_t kFromLeft = kMarginsLeft | kMarginsCenter | kMarginsUseWidth;
    static constexpr uint32_t kFromRight = kMarginsRight | kMarginsCenter | kMarginsUseWidth;
    static constexpr uint32_t kAllSides = kMarginsLeft | kMarginsRight | kMarginsTop | kMarginsBottom;
    static constexpr MarginsSize Fixed(float width, float height) {
        return {kMarginsFixedWidth | kMarginsFixedHeight, width, height};
    }

    explicit GmStack(const FrArrange& arrange);
    explicit GmStack(const FrMeasure& measure);

    FrRect Place(HFrame frame, uint32_t flags,
                 const MarginsSize& size = {});  // one that is hidden, or 0, takes no room
    void Gap(uint32_t sides, float amount);
    bool IsMeasuring() const { return m_isMeasuring; }
    const FrRect& Room() const { return m_room; }
    Vec2 Extent() const { return m_extent; }

private:
    void Use(Vec2 size);

    bool m_isMeasuring;
    FrRect m_room;
    Vec2 m_used{}, m_extent{};
};

class GmWindow : public UiWindow {
protected:
    // Texts may be null. Neither sees the mouse, but for the links of the second.
    HFrame AddText(int32_t id, uint32_t style, CodedString text = nullptr, const char16_t* name = nullptr) const;
    HFrame AddMarkup(int32_t id, uint32_t style, CodedString text = nullptr, const char16_t* name = nullptr) const;
    HFrame AddButton(int32_t id, uint32_t style, TextId text, const char16_t* name = nullptr) const;
    HFrame AddCheckBox(int32_t id, uint32_t style, TextId text, const char16_t* name = nullptr) const;

    bool HasStyle(uint32_t style) const { return FrameGetStyle(Frame(), style); }
    float LineHeight() const { return FrameGetFontHeight(Frame()); }
    bool Notify(uint32_t code, UserWord data = 0) const {
        return CtlNotify(Frame(), code, data);
    }  // false: it has gone
    void Rearrange() const {
        FrameInvalidate(Frame());
        FrameInvalidateLayout(Frame());
    }
};

class GmStackedWindow : public GmWindow {
public:
    void OnArrange(const FrArrange& arrange) override {
        GmStack stack(arrange);
        Stack(stack);
    }
    void OnMeasure(const FrMeasure& measure) override {
        GmStack stack(measure);
        Stack(stack);
        *measure.wanted = stack.Extent();
    }

protected:
    virtual void Stack(GmStack& stack) = 0;
};
