#include "View/Char/CharState.h"

#include "Base/rtl/NameKey.h"
#include "View/Stage/AvSequence.h"

namespace {

using Row = CharStateRow;
constexpr uint32_t kNone = kAvNoFamily;
constexpr uint32_t kLoops = 0, kOnce = kModelPlayOnce,
                   kLastPose = kModelPlayOnce | kModelPlayFromEnd | kModelPlayAtOnce;

// In the order of CharState. CharStateRow explains the columns. The second family of kLimp, 0, has no sequences.
constexpr Row kStates[] = {
    {{NameKey("trtidl"), kNone}, 0, kLoops, 0},                                         // kCrouchIdle
    {{NameKey("sitidl"), kNone}, 0, kLoops, 0},                                         // kSitIdle
    {{NameKey("stdidl"), kNone}, 0, kLoops, 0},                                         // kIdle
    {{NameKey("stdalt"), kNone}, 1, kLoops, 0, Row::kKeepsAttack},                      // kReady
    {{NameKey("fidtrt"), kNone}, 16, kOnce, 0},                                         // kCrouchFidget
    {{NameKey("fidsit"), NameKey("sitfdl")}, 16, kOnce, 0},                             // kSitFidget
    {{NameKey("fididl"), kNone}, 16, kOnce, 0},                                         // kFidget
    {{NameKey("fidalt"), kNone}, 17, kOnce, 0, Row::kKeepsAttack},                      // kReadyFidget
    {{NameKey("turtle"), kNone}, 24, kOnce, 0},                                         // kCrouch
    {{NameKey("stdtrt"), kNone}, 24, kOnce, 0},                                         // kCrouchEnd
    {{NameKey("sit"), kNone}, 24, kOnce, 0},                                            // kSitDown
    {{NameKey("stdsit"), kNone}, 24, kOnce, 0},                                         // kSitEnd
    {{kNone, kNone}, 32, kOnce, 0},                                                     // kGesture
    {{kNone, kNone}, 32, kLoops, 0},                                                    // kGestureLoop
    {{NameKey("lurk"), kNone}, 48, kOnce, 0},                                           // kLurk
    {{NameKey("form"), kNone}, 48, kOnce, 0},                                           // kTransform
    {{NameKey("unlurk"), kNone}, 48, kOnce, 0},                                         // kEmerge
    {{NameKey("wlkfor"), kNone}, 64, kLoops, kCharMoves},                               // kWalk
    {{NameKey("wlkbak"), kNone}, 64, kLoops, kCharMoves},                               // kWalkBack
    {{NameKey("wlkblt"), kNone}, 64, kLoops, kCharMoves},                               // kWalkBackLeft
    {{NameKey("wlkbrt"), kNone}, 64, kLoops, kCharMoves},                               // kWalkBackRight
    {{NameKey("rnafor"), kNone}, 64, kLoops, kCharMoves},                               // kCharge
    {{NameKey("rnaflt"), kNone}, 64, kLoops, kCharMoves},                               // kChargeLeft
    {{NameKey("rnafrt"), kNone}, 64, kLoops, kCharMoves},                               // kChargeRight
    {{NameKey("runfor"), kNone}, 64, kLoops, kCharMoves},                               // kRun
    {{NameKey("runlt"), kNone}, 64, kLoops, kCharMoves},                                // kRunLeft
    {{NameKey("runrt"), kNone}, 64, kLoops, kCharMoves},                                // kRunRight
    {{NameKey("runflt"), kNone}, 64, kLoops, kCharMoves},                               // kRunAheadLeft
    {{NameKey("runfrt"), kNone}, 64, kLoops, kCharMoves},                               // kRunAheadRight
    {{NameKey("runcrp"), 0}, 64, kLoops, kCharMoves},                                   // kLimp
    {{NameKey("sprfor"), NameKey("runfst")}, 64, kLoops, kCharMoves},                   // kSprint
    {{NameKey("trnlft"), kNone}, 64, kLoops, kCharMoves},                               // kTurnLeft
    {{NameKey("trnrt"), kNone}, 64, kLoops, kCharMoves},                                // kTurnRight
    {{NameKey("pickup"), kNone}, 80, kOnce, 0},                                         // kPickUp
    {{NameKey("stdfal"), NameKey("stand")}, 80, kOnce, kCharWaits},                     // kRevive
    {{NameKey("stdalt"), kNone}, 272, kLoops, 0, Row::kAttacks},                        // kAttackHold
    {{NameKey("spwrm"), kNone}, 272, kLoops, kCharCasts},                               // kChannel
    {{NameKey("spwrmd"), kNone}, 272, kLoops, kCharCasts},                              // kChannelAtTarget
    {{NameKey("spwrmr"), kNone}, 272, kLoops, kCharCasts},                              // kChannelGlobal
    {{NameKey("spwrmt"), kNone}, 272, kLoops, kCharCasts},                              // kChannelTwoState
    {{NameKey("skrdy"), kNone}, 272, kLoops, 0},                                        // kCastEnd
    {{NameKey("attack"), kNone}, 288, kOnce, 0, Row::kAttacks},                         // kAttack
    {{NameKey("dual"), kNone}, 288, kOnce, 0, Row::kAttacks},                           // kDoubleAttack
    {{NameKey("melee"), kNone}, 288, kOnce, 0, Row::kAttacks},                          // kSpecialAttack
    {{NameKey("attcon"), kNone}, 288, kOnce, 0, Row::kOwnStanceFirst | Row::kAttacks},  // kFollowUp
    {{kNone, kNone}, 288, kOnce, 0},                                                    // kSkill
    {{NameKey("spritl"), kNone}, 288, kOnce, kCharCasts},                               // kCastGlobal
    {{NameKey("sptrap"), kNone}, 288, kOnce, kCharCasts},                               // kCastTwoState
    {{NameKey("spslo"), kNone}, 288, kOnce, kCharCasts},                                // kCastLong
    {{NameKey("spslod"), kNone}, 288, kOnce, kCharCasts},                               // kCastLongAtTarget
    {{NameKey("spcst"), kNone}, 288, kOnce, kCharCasts},                                // kCast
    {{NameKey("spcstd"), kNone}, 288, kOnce, kCharCasts},                               // kCastAtTarget
    {{NameKey("spfast"), NameKey("spfst")}, 288, kOnce, kCharCasts},                    // kCastQuick
    {{NameKey("struck"), kNone}, 384, kOnce, 0},                                        // kFlinch
    {{NameKey("trtstr"), kNone}, 384, kOnce, 0},                                        // kCrouchFlinch
    {{NameKey("struck"), NameKey("reacts")}, 512, kOnce, kCharIsDown | kCharWaits},     // kStagger
    {{NameKey("fall"), kNone}, 513, kOnce, kCharIsDown | kCharWaits},                   // kFall
    {{NameKey("falidl"), kNone}, 512, kLoops, kCharIsDown | kCharWaits},                // kLieDown
    {{NameKey("stdfal"), NameKey("stand")}, 513, kOnce, kCharIsDown | kCharWaits},      // kGetUp
    {{kNone, kNone}, 768, kOnce, 0},                                                    // kScripted
    {{kNone, kNone}, 768, kLoops, 0},                                                   // kScriptedLoop
    {{NameKey("death"), kNone}, 1280, kLastPose, 0},                                    // kDead
    {{NameKey("death"), kNone}, 1280, kOnce, kCharWaits},                               // kDying
    {{kNone, kNone}, 0, kLoops, 0},                                                     // kNone
};
static_assert(std::size(kStates) == size_t(CharState::kNone) + 1);

// In the order of CharStance.
constexpr const char* kStanceLetters[] = {"usdthbcr", "sdtuhbcr", "wsdtuhbr", "hbwsducr", "bswduhcr", "tsrcubhd",
                                          "phbuscrd", "rswcdubh", "crswduhb", "dswtuhcb", "yhcwsurd", "atscwrhd"};
static_assert(std::size(kStanceLetters) == size_t(CharStance::kCount));

}  // namespace

const CharStateRow& CharStateGet(CharState state) { return kStates[size_t(state)]; }
const char* CharStanceGetLettersBySimilarity(CharStance stance) { return kStanceLetters[size_t(stance)]; }
