// The moments that a character's view waits for, such as when a blow lands or a sequence ends.
#pragma once

#include "View/Stage/AvTrigger.h"

class AvCharView;

enum class CharTrigger : uint32_t {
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
    kLinkGone,  // the last particles of a removed object have gone out
    kStep,
};

class CharTriggers : public AvTriggers {
public:
    AvTimer& Add(CharTrigger type, float delay, std::function<void()> action, uint32_t key = 0) {
        return AvTriggers::Add(delay, std::move(action), uint32_t(type), key);
    }
    AvTimer* Find(CharTrigger type) const { return AvTriggers::Find(uint32_t(type)); }
    void Cancel(CharTrigger type) {
        while (AvTimer* trigger = Find(type)) AvTriggerCancel(*trigger);
    }
    void Flush() {  // fires all but the steps, which would be heard too late
        Settle([](const AvTimer& trigger) { return CharTrigger(trigger.type) != CharTrigger::kStep; });
    }
};
