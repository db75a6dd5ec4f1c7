// The buttons below the compass: one for each flag, and one that removes all flags.
#pragma once

#include "Ui/Game/Compass/Compass.h"
#include "Ui/Kit/UiPicture.h"

class CompassAIControl {
public:
    static constexpr uint32_t kClearAll = kCompassNoFlag + 1;

    explicit CompassAIControl(HFrame frame);
    CompassAIControl(const CompassAIControl&) = delete;
    ~CompassAIControl() { m_images.Release(); }

    // `compassSize` is CompassView::size. A button is the number of its flag, or kClearAll. FindFlagButton returns
    // kCompassNoFlag if there is no button.
    static bool IsOnButtonRing(Vec2 point, float compassSize);
    static uint32_t FindFlagButton(Vec2 point, float compassSize, bool isAnyFlagPlaced);
    static uint32_t FindFlagButton(Vec2 point, float compassSize);
    static bool IsDisabled(uint32_t flagButton);

    void Hover(uint32_t flagButton, float compassSize);
    void RenewTip();  // call this when flags or the party change, because the tooltip depends on them
    void Paint(const FrPaint& paint, float compassSize, uint32_t armedFlag) const;

private:
    uint32_t ChooseImage(uint32_t flag, uint32_t armedFlag) const;
    CodedString GetTip() const;

    HFrame m_frame;
    UiImages m_images;
    uint32_t m_hovered = kCompassNoFlag;
};
