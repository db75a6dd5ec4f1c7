#include "View/Char/CharState.h"

#include "View/Stage/AvSequence.h"

namespace {

using Row = CharStateRow;
constexpr uint32_t kNone = kAvNoFamily;
constexpr uint32_t kLoops = 0, kOnce = kModelPlayOnce,
                   kLastPose = kModelPlayOnce | kModelPlayFromEnd | kModelPlayAtOnce;

constexpr Row kStates[] = {
    {{0x33E48DF5, kNone}, 0, kLoops, 0},                                         // kIdleC
    {{0x33E48D3C, kNone}, 0, kLoops, 0},                                         // kIdleB
    {{0x33E46F23, kNone}, 0, kLoops, 0},                                         // kIdle
    {{0x3712868A, kNone}, 1, kLoops, 0, Row::kKeepsAttack},                      // kReady
    {{0x372F7BDC, kNone}, 16, kOnce, 0},                                         // kFidgetC
    {{0x370D234D, 0x33E3FEA7}, 16, kOnce, 0},                                    // kFidgetB
    {{0x33E46E31, kNone}, 16, kOnce, 0},                                         // kFidget
    {{0x37128598, kNone}, 17, kOnce, 0, Row::kKeepsAttack},                      // kReadyFidget
    {{0x31B7057B, kNone}, 24, kOnce, 0},                                         // kEnterC
    {{0x372F7CCE, kNone}, 24, kOnce, 0},                                         // kLeaveC
    {{0x300025FB, kNone}, 24, kOnce, 0},                                         // kEnterB
    {{0x370D243F, kNone}, 24, kOnce, 0},                                         // kLeaveB
    {{kNone, kNone}, 32, kOnce, 0},                                              // kGesture
    {{kNone, kNone}, 32, kLoops, 0},                                             // kGestureLoop
    {{0x3001CE8E, kNone}, 48, kOnce, 0},                                         // kEnterA
    {{0x30022D0D, kNone}, 48, kOnce, 0},                                         // kTransform
    {{0x33BBD495, kNone}, 48, kOnce, 0},                                         // kIdleA
    {{0x365BE353, kNone}, 64, kLoops, kCharMoves},                               // kWalk
    {{0x337428C9, kNone}, 64, kLoops, kCharMoves},                               // kWalkBack
    {{0x3712C1C2, kNone}, 64, kLoops, kCharMoves},                               // kWalkBackLeft
    {{0x372C6088, kNone}, 64, kLoops, kCharMoves},                               // kWalkBackRight
    {{0x365BD0E4, kNone}, 64, kLoops, kCharMoves},                               // kCharge
    {{0x37136D6F, kNone}, 64, kLoops, kCharMoves},                               // kChargeLeft
    {{0x372D0C35, kNone}, 64, kLoops, kCharMoves},                               // kChargeRight
    {{0x365BEA51, kNone}, 64, kLoops, kCharMoves},                               // kRun
    {{0x304ED229, kNone}, 64, kLoops, kCharMoves},                               // kRunLeft
    {{0x304FEF53, kNone}, 64, kLoops, kCharMoves},                               // kRunRight
    {{0x371386DC, kNone}, 64, kLoops, kCharMoves},                               // kRunAheadLeft
    {{0x372D25A2, kNone}, 64, kLoops, kCharMoves},                               // kRunAheadRight
    {{0x35A3BF31, 0}, 64, kLoops, kCharMoves},                                   // kLimp
    {{0x365BF223, 0x37316AC3}, 64, kLoops, kCharMoves},                          // kSprint
    {{0x36FF1A97, kNone}, 64, kLoops, kCharMoves},                               // kTurnUp
    {{0x304FEF10, kNone}, 64, kLoops, kCharMoves},                               // kTurnDown
    {{0x35B1C59C, kNone}, 80, kOnce, 0},                                         // kPickUp
    {{0x33D7112B, 0x300F0B66}, 80, kOnce, kCharWaits},                           // kRise
    {{0x3712868A, kNone}, 272, kLoops, 0, Row::kAttacks},                        // kAttackHold
    {{0x30321B82, kNone}, 272, kLoops, kCharCasts},                              // kChannel
    {{0x3158BD67, kNone}, 272, kLoops, kCharCasts},                              // kChannelAtTarget
    {{0x36557AF2, kNone}, 272, kLoops, kCharCasts},                              // kChannelGlobal
    {{0x3719E6E0, kNone}, 272, kLoops, kCharCasts},                              // kChannelTwoState
    {{0x305EA15B, kNone}, 272, kLoops, 0},                                       // kCastEnd
    {{0x337C96C1, kNone}, 288, kOnce, 0, Row::kAttacks},                         // kAttack
    {{0x3001DCFE, kNone}, 288, kOnce, 0, Row::kAttacks},                         // kAlternateAttack
    {{0x3011E7B1, kNone}, 288, kOnce, 0, Row::kAttacks},                         // kSpecialAttack
    {{0x34D2901F, kNone}, 288, kOnce, 0, Row::kOwnStanceFirst | Row::kAttacks},  // kFollowUp
    {{kNone, kNone}, 288, kOnce, 0},                                             // kSkill
    {{0x34249693, kNone}, 288, kOnce, kCharCasts},                               // kCastGlobal
    {{0x35621277, kNone}, 288, kOnce, kCharCasts},                               // kCastTwoState
    {{0x30398267, kNone}, 288, kOnce, kCharCasts},                               // kCastLong
    {{0x3160244C, kNone}, 288, kOnce, kCharCasts},                               // kCastLongAtTarget
    {{0x305009BE, kNone}, 288, kOnce, kCharCasts},                               // kCast
    {{0x3176ABA3, kNone}, 288, kOnce, kCharCasts},                               // kCastAtTarget
    {{0x37306E37, 0x30500FF1}, 288, kOnce, kCharCasts},                          // kCastQuick
    {{0x338019B5, kNone}, 384, kOnce, 0},                                        // kFlinch
    {{0x36738A6D, kNone}, 384, kOnce, 0},                                        // kFlinchC
    {{0x338019B5, 0x36D2D133}, 512, kOnce, kCharIsDown | kCharWaits},            // kStagger
    {{0x3001EFF5, kNone}, 513, kOnce, kCharIsDown | kCharWaits},                 // kFall
    {{0x33E47BF0, kNone}, 512, kLoops, kCharIsDown | kCharWaits},                // kLieDown
    {{0x33D7112B, 0x300F0B66}, 513, kOnce, kCharIsDown | kCharWaits},            // kGetUp
    {{kNone, kNone}, 768, kOnce, 0},                                             // kScripted
    {{kNone, kNone}, 768, kLoops, 0},                                            // kScriptedLoop
    {{0x30213BC4, kNone}, 1280, kLastPose, 0},                                   // kDead
    {{0x30213BC4, kNone}, 1280, kOnce, kCharWaits},                              // kDying
    {{kNone, kNone}, 0, kLoops, 0},                                              // kNone
};
static_assert(std::size(kStates) == size_t(CharState::kNone) + 1);

constexpr const char* kStanceLetters[size_t(CharStance::kCount)] = {"usdthbcr", "sdtuhbcr", "wsdtuhbr", "hbwsducr",
                                                                    "bswduhcr", "tsrcubhd", "phbuscrd", "rswcdubh",
                                                                    "crswduhb", "dswtuhcb", "yhcwsurd", "atscwrhd"};

}  // namespace

const CharStateRow& CharStateGet(CharState state) { return kStates[size_t(state)]; }
const char* CharStanceGetLetters(CharStance stance) { return kStanceLetters[size_t(stance)]; }
