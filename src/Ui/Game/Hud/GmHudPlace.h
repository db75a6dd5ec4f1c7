// The quarter of the screen that a part of the HUD is in. The part grows from there towards the middle.
#pragma once

#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrMouse.h"

struct GmQuarter {
    static GmQuarter InParent(const FrPlaced& p) {
        return {p.x + p.width / 2 <= p.parentWidth / 2, p.y + p.height / 2 <= p.parentHeight / 2};
    }
    static GmQuarter OnScreen(HFrame frame) {
        const Vec2 size = FrameGetPlacement(frame).size, screen = FrameGetPlacement(kFrRoot).size;
        const Vec2 middle = FrameMapPoint(frame, {size.x / 2, size.y / 2}, kFrRoot);
        return {middle.x <= screen.x / 2, middle.y <= screen.y / 2};
    }
    bool operator==(const GmQuarter&) const = default;

    bool isLeft = true, isLow = true;
};
