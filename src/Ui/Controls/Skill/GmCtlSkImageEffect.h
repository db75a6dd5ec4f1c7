// The overlays of a skill image. Each is a child of the image, and exists only while it has something to show.
#pragma once

#include <algorithm>

#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmSkNeeds.h"

enum SkOverlay : int32_t {  // the ids of the overlays
    kSkOverlayDisabled,
    kSkOverlayAdrenaline,
    kSkOverlayCapture,
    kSkOverlayProgress,
    kSkOverlayUnusable,
    kSkOverlayReplaced,
    kSkOverlayKey,
    kSkOverlayWait,  // creation parameter: the missing file
    kSkOverlayHover,
    kSkOverlayPending,
    kSkOverlayActivating,
    kSkOverlayHighlight,
    kSkOverlayRecharge,
    kSkOverlayNeeds,
    kSkOverlayDropTarget,
};
HFrame SkOverlayCreate(HFrame image, SkOverlay overlay, UserWord createParam = 0);

constexpr CtlMessage<void(float)> SkAdrenalineSetFill{64};
constexpr CtlMessage<void(float)> SkAdrenalineSetCountdown{65};  // in seconds; blinks during the last four
constexpr CtlMessage<void(GrArgb)> SkOverlayProgressSetColor{64};
constexpr CtlMessage<void(SkSeconds)> SkOverlayProgressSet{65};
constexpr CtlMessage<void(uint32_t)> SkKeyLabelSet{64};
constexpr CtlMessage<void(SkSeconds)> SkRechargeStart{64};
constexpr uint32_t kSkRechargeEnded = 6;

constexpr CtlMessage<void(SkNeeds)> SkNeedsSet{65};

void SkPlaceThinBar(HFrame bar, Vec2 imageSize);  // along the lower edge of the image

// The seconds between two blinks: things that run out blink faster and faster.
constexpr float SkBlinkGap(float secondsLeft) { return std::clamp(secondsLeft / 8, 1.0f / 16, 1.0f / 3); }
