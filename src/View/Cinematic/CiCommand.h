// The commands of cinematic scripts: their opcodes, and how a script stores their operands.
#pragma once

#include <array>

#include "Base/rtl/Types.h"

enum class CiOpcode : uint8_t {
    kWait = 1,
    kDefinePosition = 8,
    kDefineGroundPosition = 9,
    kFadeIn = 10,
    kFadeOut = 11,
    kFadeOutColor = 12,
    kSoundChannelFade = 13,
    kSoundPlayWorld = 14,
    kSoundPlayAtCharacter = 15,
    kSoundPlayMusic = 16,
    kSoundPlayAtPosition = 17,
    kSoundPlaySpeech = 18,
    kCharacterSpeak = 19,
    kEnvironmentFade = 20,
    kCameraShake = 21,
    kCameraShakeSmooth = 22,
    kCameraPosition = 23,
    kCameraPositionReset = 24,
    kCameraFov = 25,
    kCameraFovReset = 26,
    kCameraHeightFromCharacter = 27,
    kCameraHeightReset = 28,
    kLookAtCharacter = 29,
    kLookAtPosition = 30,
    kLookAtPositionWithHeight = 31,
    kLookAtReset = 32,
    kLookAtFollowCharacter = 33,
    kSubtitle = 34,
    kCharacterFade = 37,
    kCharacterSay = 40,
    kCharacterSayWithCue = 41,
    kCharacterHideHeldItems = 44,
    kCharacterAnimate = 50,
    kCharacterAnimateLoopBegin = 51,
    kCharacterAnimateOffset = 52,
    kCharacterAnimateLoopBeginOffset = 53,
    kCharacterAnimateLoopEnd = 54,
    kCharacterSequencePlay = 55,
    kCharacterSequenceStop = 56,
    kCharacterSequenceSetPosition = 57,
    kCharacterSequencePlayVariant = 58,
    kTitleCard = 76,
    kPostProcOn = 82,
    kPostProcValue = 83,
    kPostProcOffset = 84,
    kPostProcOff = 85,
    kPostProcFocusColor = 86,
    kTerrainUpdate = 89,
    kRepeatGroup = 90,
};

// How the script stores an operand. Plain numbers are unsigned. Distances are signed, and become floats. Angles are
// signed degrees, and become radians. A text consists of 16-bit characters up to a 0.
enum class CiOperand : uint8_t {
    kNone,  // not stored: the operand is 0
    kByte,
    kShort,  // two bytes
    kWord,   // four bytes
    kText,
    kShortDistance,  // unsigned, unlike other distances
    kDistance,
    kByteAngle,
    kShortAngle,
};

// The format of a kind of command. For a command of a script, see CinematicCommand.
struct CiCommandFormat {
    CiOpcode opcode;
    std::array<CiOperand, 4> operands;  // in the order of the script

    // Commands with a start time have more bytes before the operands: the group (a byte, in scripts that have groups),
    // the track (a byte) and the time (four bytes, in ms).
    bool HasStartTime() const {
        return opcode != CiOpcode::kDefinePosition && opcode != CiOpcode::kDefineGroundPosition;
    }
};

// Returns null for unknown opcodes, which a script from the server may contain.
const CiCommandFormat* CiCommandGet(uint32_t opcode);
