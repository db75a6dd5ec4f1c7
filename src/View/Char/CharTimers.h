// The moments that a character's view waits for, such as when a blow lands or a sequence ends.
#pragma once

#include "View/Stage/AvTimer.h"

class AvCharView;

enum class CharMoment : uint32_t {
    kFightOver,
    kSequenceEnd,
    kAttackGoesOn,  // the swing begins, after CharState::kAttackHold
    kCastBegins,
    kNock,  // the archer takes an arrow
    kSwingSound,
    kReaction,  // the victim flinches, just before kHit
    kHit,
    kSecondHit,
    kArrival,  // of a projectile
    kPickUp,
    kGetUp,
    kFlashOver,
    kAttachmentGone,  // the last particles of a removed object have gone out
    kStep,
};

class CharTimers : public AvTimers {
public:
    AvTimer& Add(CharMoment moment, float secondsFromNow, std::function<void()> action, uint32_t key = 0) {
        return AvTimers::Add(secondsFromNow, std::move(action), uint32_t(moment), key);
    }
    AvTimer* Find(CharMoment moment) const { return AvTimers::Find(uint32_t(moment)); }
    void Cancel(CharMoment moment) {
        while (AvTimer* timer = Find(moment)) AvTriggerCancel(*timer);
    }
    void Flush() {  // fires all but the steps, which would be heard too late
        FireOrCancelAll([](const AvTimer& timer) { return CharMoment(timer.type) != CharMoment::kStep; });
    }
};
