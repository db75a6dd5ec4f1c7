// Everything that a character can be seen doing, and the ways in which it can hold its weapons.
#pragma once

#include "Base/rtl/Types.h"

enum class CharState : uint8_t {
    // Standing. The character's status can make it lurk, sit or crouch.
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
    kTurnLeft,
    kTurnRight,
    // Fighting, and other actions that take time.
    kPickUp,
    kRevive,      // back to life
    kAttackHold,  // waits for the right time to swing
    kChannel,
    kChannelAtTarget,
    kChannelGlobal,
    kChannelTwoState,
    kCastEnd,  // not used
    kAttack,
    kDoubleAttack,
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
    // Hit or knocked down.
    kFlinch,
    kCrouchFlinch,
    kStagger,
    kFall,
    kLieDown,
    kGetUp,  // after kLieDown
    // These can't be interrupted by any of the states above.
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
    kCharWaits = 0x400,  // the character's next actions have to wait
};

struct CharStateRow {
    enum Traits : uint32_t {
        kOwnStanceFirst = 0x1,  // if the stance has no such sequence, tries similar sequences before other stances
        kAttacks = 0x2,         // an attack right after this state is a follow-up
        kKeepsAttack = 0x4,     // doesn't change whether the next attack is a follow-up
    };
    uint32_t families[2];  // if both are kAvNoFamily, the caller of CharMotion::Set chooses the sequence
    uint32_t priority;     // a state isn't interrupted by one with a lower priority
    uint32_t playFlags;
    uint32_t flags;  // the CharStateFlags that are set during this state
    uint32_t traits = 0;
};
const CharStateRow& CharStateGet(CharState state);

// Returns letters for the names of sequences: first that of the stance, then those of the seven most similar stances.
const char* CharStanceGetLettersBySimilarity(CharStance stance);
