// An edit box whose text is broken into lines, with a scroll bar that moves by whole lines.
#pragma once

#include "Engine/Controls/CtlEditBox.h"
#include "Engine/Controls/CtlEditLines.h"

class CtlEditMultiLine : public CtlEditBox {
public:
    using CtlEditBox::CtlEditBox;
    void OnCreated() override;
    void Draw(const FrPaint& paint) override;
    void SetText(const char16_t* text) override;
    void OnKey(const FrameKeyMsg& key) override;
    void OnMouseDown(const FrameMouseMsg& mouse) override;
    void OnWheel(const FrameMouseMsg& mouse) override;
    void OnNotify(const FrNotify& notify) override;

protected:
    Hit HitTest(Vec2 point) const override;
    void ScrollToCaret() override;

private:
    // The current text, broken into lines.
    struct Layout {
        std::u16string Line(uint32_t line) const;
        FrRect Place(uint32_t line) const;  // in the box, at the current scroll position

        std::u16string shown;
        FrRect area;
        std::vector<FrRect> rects;
        CtlEditLines lines;
        uint32_t first;  // the first visible line
    };
    Layout GetLayout() const;
    void UpdateBar(const Layout& layout) const;
    void ScrollTo(const Layout& layout, uint32_t first);
    void MoveTo(uint32_t place, float keptX, bool keepsAnchor);
    void MoveToLine(const Layout& layout, uint32_t line, bool keepsAnchor);

    uint32_t m_firstSeen = 0;  // the position of a character on the first visible line
    // Up and Down keep the column in which they started, even across shorter lines.
    static constexpr uint32_t kNowhere = ~0u;
    float m_keptX = 0;
    uint32_t m_keptAt = kNowhere;  // m_keptX is valid only while the caret is at this position
};
