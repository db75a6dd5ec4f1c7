// The file of a sound script: a chunk file with the names of other files, and the code for a small stack machine.
// Below, "a b --" takes b from the top of the stack and then a. Percentages stand for factors.
#pragma once

#include <cstdint>

constexpr uint32_t kSndScriptNamesChunk = 1;  // UTF-16, each with its terminator
constexpr uint32_t kSndScriptCodeChunk = 2;

enum class SndOp : uint8_t {
    kLoad,   // u8: the local
    kStore,  // u8: the local; the value stays on the stack
    kPush,   // i32
    kDrop,
    kAdd,
    kSubtract,
    kLess,
    kJumpIfZero,  // u16: the place in the code
    kJumpIfNotZero,
    kJump,
    kEnd,
    kWait,    // ms --
    kRandom,  // a b -- one from a to b
    kPlay,    // name --   with what the following have set since the last one
    kPan,
    kVolume,
    kPitch,
    k3dMode,
    kPriority,     // 0 to 4 --   without an effect
    kLoop,         // ms --   0: for ever
    kVolumePoint,  // ms mB --
    kPanPoint,
    kPitchPoint,
    kVolumeMb,
    kCategory,
    kGetMusicMode,
    kMusic,  // c b a name --   with three values for the plug-in
    kWaitForSilence,
    kEqual,
    kEnvironment,
    kIsMusicPlaying,
    kStopMusic,
    kSetMusicMode,
    kIsImportant,
    kGetMusicBits,
    kGetMusicBit,
    kMeter,
    kFireWatcher,
    kFadeMusic,
    kRandomBut,  // c a b -- one from a to b, but not c
    kNotEqual,
    kFadeChannel,    // ms percent channel --
    kFadeOcclusion,  // ms percent --
    kDistance,       // feet --
    kSetValue,       // value key --
    kGetValue,
    kSetGlobal,
    kGetGlobal,
    kCount,
};

constexpr uint32_t SndOperandBytes(SndOp op) {
    if (op == SndOp::kLoad || op == SndOp::kStore) return 1;
    if (op == SndOp::kPush) return 4;
    return op >= SndOp::kJumpIfZero && op <= SndOp::kJump ? 2 : 0;
}
