// The overlays of a skill image. Each is a child of the image, and exists only while it has something to show.
#pragma once

#include <algorithm>

#include "Ui/Controls/Skill/GmCtlSkImage.h"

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

// The marks in the corners of the picture. Each enum numbers the cells of one picture file.
struct SkNeeds {
    enum SkillKind : uint32_t { kLead, kOffHand, kBlessing, kDual, kCurse, kWeaponSpell, kNoKind };
    enum Target : uint32_t { kAfterLead, kAfterOffHand, kBlessed, kAfterDual, kCursed, kAnyTarget };
    enum Weapon : uint32_t { kBow, kSword, kHammer, kAxe, kDaggers, kMelee, kSpear, kRanged, kScythe, kAnyWeapon };

    SkillKind skillKind = kNoKind;
    Target target = kAnyTarget;
    Weapon weapon = kAnyWeapon;
    bool isUnmet = false;
    bool operator==(const SkNeeds&) const = default;
};
SkNeeds SkGetTargetAndWeaponNeeds(uint32_t skill, AgentId owner,
                                  bool onlyUnmet);  // `onlyUnmet`: only what the owner lacks now
uint32_t SkGetInventoryId(AgentId owner);           // the id of the owner's inventory; 0: none
constexpr CtlMessage<void(SkNeeds)> SkNeedsSet{65};

void SkPlaceThinBar(HFrame bar, Vec2 imageSize);  // along the lower edge of the image

// The seconds between two blinks: things that run out blink faster and faster.
constexpr float SkBlinkGap(float secondsLeft) { return std::clamp(secondsLeft / 8, 1.0f / 16, 1.0f / 3); }
