// All that a character can be seen doing, and the ways that it can hold its weapons meanwhile.
#pragma once

#include "Base/rtl/Types.h"

enum class CharState : uint8_t {
    // Standing. A, B and C are poses that the status asks for.
    kCrouchIdle,
    kSitIdle,
    kIdle,
    kReady,
    kCrouchFidget,
    kSitFidget,
    kFidget,
    kReadyFidget,
    kCrouch,
    kCrouchEnd,
    kSitDown,
    kSitEnd,
    kGesture,
    kGestureLoop,
    kLurk,
    kTransform,
    kEmerge,
    // Moving.
    kWalk,
    kWalkBack,
    kWalkBackLeft,
    kWalkBackRight,
    kCharge,
    kChargeLeft,
    kChargeRight,
    kRun,
    kRunLeft,
    kRunRight,
    kRunAheadLeft,
    kRunAheadRight,
    kLimp,
    kSprint,
    kTurnUp,
    kTurnDown,
    // Fighting, and what else takes its time.
    kPickUp,
    kRise,
    kAttackHold,
    kChannel,
    kChannelAtTarget,
    kChannelGlobal,
    kChannelTwoState,
    kCastEnd,
    kAttack,
    kAlternateAttack,
    kSpecialAttack,
    kFollowUp,
    kSkill,
    kCastGlobal,
    kCastTwoState,
    kCastLong,
    kCastLongAtTarget,
    kCast,
    kCastAtTarget,
    kCastQuick,
    // Suffering.
    kFlinch,
    kCrouchFlinch,
    kStagger,
    kFall,
    kLieDown,
    kGetUp,
    // What nothing else interrupts.
    kScripted,
    kScriptedLoop,
    kDead,
    kDying,
    kNone,
};

enum class CharStance : uint8_t {
    kUnarmed,
    kShield,
    kOneHanded,
    kHammer,
    kBow,
    kThrown,
    kBundle,
    kWand,
    kStaff,
    kDaggers,
    kScythe,
    kSpear,
    kCount,
};

enum CharStateFlags : uint32_t {
    kCharCasts = 0x1,
    kCharMoves = 0x8,
    kCharIsDown = 0x10,
    kCharWaits = 0x400,  // its next actions do
};

struct CharStateRow {
    enum Traits : uint32_t {
        kOwnStanceFirst = 0x1,  // rather a stand-in of its family than that of another stance
        kAttacks = 0x2,         // so the next attack is a follow-up
        kKeepsAttack = 0x4,     // and it still is after this
    };
    uint32_t families[2];  // none: it is entered with a sequence
    uint32_t priority;
    uint32_t playFlags;
    uint32_t flags;  // CharStateFlags, for as long as it lasts
    uint32_t traits = 0;
};
const CharStateRow& CharStateGet(CharState state);

// The letter of a stance's sequences, then those of seven others that are most like it.
const char* CharStanceGetLetters(CharStance stance);
