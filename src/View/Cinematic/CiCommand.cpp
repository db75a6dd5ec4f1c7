#include "View/Cinematic/CiCommand.h"

#include <algorithm>

namespace {

using enum CiOpcode;
using enum CiOperand;

constexpr CiCommandFormat kCommands[] = {
    {kWait, {kWord}},
    {kDefinePosition, {kByte, kDistance, kDistance, kDistance}},  // id, x, y, z
    {kDefineGroundPosition, {kByte, kDistance, kDistance}},       // id, x, y
    {kFadeIn, {kShort}},                                          // ms
    {kFadeOut, {kShort}},                                         // ms
    {kFadeOutColor, {kShort, kByte}},                             // ms, colour
    {kSoundChannelFade, {kByte, kByte, kShort}},                  // channel, percent, ms
    {kSoundPlayWorld, {kWord, kByte}},                            // file, volume in percent
    {kSoundPlayAtCharacter, {kWord, kWord, kByte}},               // character, file, volume
    {kSoundPlayMusic, {kWord, kByte}},
    {kSoundPlayAtPosition, {kWord, kWord, kByte}},  // position, file, volume
    {kSoundPlaySpeech, {kWord, kByte}},
    {kCharacterSpeak, {kWord, kWord, kByte}},      // character, file, volume
    {kEnvironmentFade, {kShort, kShort, kShort}},  // area, area whose weather it gets, ms
    {kCameraShake, {kByte, kWord}},                // strength, ms
    {kCameraShakeSmooth, {kByte, kByte, kWord}},   // strength, period in hundredths of a second, ms
    {kCameraPosition, {kShortDistance, kShortAngle, kByteAngle, kByte}},  // distance, yaw, pitch, flags
    {kCameraPositionReset, {kNone, kNone, kNone, kByte}},                 // flags
    {kCameraFov, {kByteAngle, kByte}},                                    // angle, flags
    {kCameraFovReset, {kNone, kByte}},                                    // flags
    {kCameraHeightFromCharacter, {kWord}},
    {kCameraHeightReset, {}},
    {kLookAtCharacter, {kByte, kByte}},                  // character, flags
    {kLookAtPosition, {kByte, kByte}},                   // position, flags
    {kLookAtPositionWithHeight, {kByte, kByte, kByte}},  // position, flags, character
    {kLookAtReset, {kNone, kByte}},                      // flags
    {kLookAtFollowCharacter, {kByte}},
    {kSubtitle, {kText, kByte}},                    // text, seconds
    {kCharacterFade, {kWord, kByte, kShort}},       // character, opacity in percent, ms
    {kCharacterSay, {kWord, kText}},                // character, text
    {kCharacterSayWithCue, {kWord, kText, kText}},  // character, text, cue
    {kCharacterHideHeldItems, {kWord, kByte}},      // character, whether to hide them
    {kCharacterAnimate, {kWord, kWord}},            // character, animation
    {kCharacterAnimateLoopBegin, {kWord, kWord}},
    {kCharacterAnimateOffset, {kWord, kWord, kWord}},  // character, animation, offset
    {kCharacterAnimateLoopBeginOffset, {kWord, kWord, kWord}},
    {kCharacterAnimateLoopEnd, {kWord}},
    {kCharacterSequencePlay, {kWord, kWord}},  // character, sequence
    {kCharacterSequenceStop, {kWord, kWord}},
    {kCharacterSequenceSetPosition, {kWord, kWord, kByte}},  // character, sequence, percent
    {kCharacterSequencePlayVariant, {kWord, kWord}},
    {kTitleCard, {kText, kText, kShort}},          // two texts, ms
    {kPostProcOn, {kShort}},                       // ms
    {kPostProcValue, {kByte}},                     // percent
    {kPostProcOffset, {kByte, kByte}},             // share and growth of the last picture, in percent
    {kPostProcOff, {kShort}},                      // ms
    {kPostProcFocusColor, {kByte, kByte, kByte}},  // percent of the colour, percent of the picture, colour
    {kTerrainUpdate, {kByte}},
    {kRepeatGroup, {kByte}},  // the number of repetitions
};

}  // namespace

const CiCommandFormat* CiCommandGet(uint32_t opcode) {
    auto command = std::ranges::find(kCommands, opcode, [](const CiCommandFormat& c) { return uint32_t(c.opcode); });
    return command == std::end(kCommands) ? nullptr : command;
}
