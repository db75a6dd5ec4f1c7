// The buttons below the compass: one for each flag, and one that removes all flags.
#pragma once

#include "Ui/Game/Compass/Compass.h"
#include "Ui/Kit/UiPicture.h"

class CompassAIControl {
public:
    static constexpr uint32_t kClearAll = kCompassNoFlag + 1;  // the other buttons have the numbers of their flags

    explicit CompassAIControl(HFrame frame);
    CompassAIControl(const CompassAIControl&) = delete;
    ~CompassAIControl() { m_images.Release(); }

    // `side` is that of the compass's square. FindButton returns kCompassNoFlag if there is no button.
    static bool IsOnRing(Vec2 point, float side);
    static uint32_t FindButton(Vec2 point, float side, bool isAnyFlagPlaced);
    static uint32_t FindButton(Vec2 point, float side);
    static bool IsDisabled(uint32_t button);

    void Hover(uint32_t button, float side);
    void RenewTip();  // call this when flags or the party change, because the tooltip depends on them
    void Paint(const FrPaint& paint, float side, uint32_t armed) const;

private:
    uint32_t ChooseImage(uint32_t flag, uint32_t armed) const;
    CodedString GetTip() const;

    HFrame m_frame;
    UiImages m_images;
    uint32_t m_hovered = kCompassNoFlag;
};
