// The format of sound scripts: a chunk file with the names of other files, and the code for a small stack machine.
//
// In the comments below, "u8: ..." is the operand that follows an instruction in the code. "a b -- sum" means that the
// instruction pops b and then a, and pushes the sum. Factors are given in percent.
#pragma once

#include <cstdint>

constexpr uint32_t kSndScriptNamesChunk = 1;  // UTF-16 strings, each with its terminator
constexpr uint32_t kSndScriptCodeChunk = 2;

enum class SndOp : uint8_t {
    kLoad,   // u8: index of the local variable
    kStore,  // u8: index of the local variable; the value stays on the stack
    kPush,   // i32
    kDrop,
    kAdd,
    kSubtract,
    kLess,
    kJumpIfZero,  // u16: offset of the target in the code
    kJumpIfNotZero,
    kJump,
    kEnd,
    kWait,    // ms --
    kRandom,  // a b -- random number from a to b
    kPlay,    // name --   uses the settings made since the previous kPlay
    kPan,
    kVolume,
    kPitch,
    k3dMode,       // mode --   0: no position, 1: at the script's position, 2: moving with the script
    kPriority,     // 0 to 4 --   ignored
    kLoop,         // ms --   0: endless
    kVolumePoint,  // ms mB --   adds a point to the volume's envelope
    kPanPoint,
    kPitchPoint,
    kVolumeMb,
    kCategory,
    kGetMusicMode,
    kMusic,           // c b a name --   a, b and c go to the music plug-in
    kWaitForSilence,  // until the script's own sounds and music have ended
    kEqual,
    kEnvironment,  // preset --   asks for a reverb preset
    kIsMusicPlaying,
    kStopMusic,
    kSetMusicMode,
    kIsImportant,  // -- 0, or not 0 if the script was started with kSndImportant
    kGetMusicBits,
    kGetMusicBit,  // index -- 0, or not 0 if that music bit is set
    kMeter,        // measures how loud the next sound is
    kFireWatcher,
    kFadeMusic,
    kRandomBut,  // c a b -- random number from a to b, except c
    kNotEqual,
    kFadeChannel,    // ms percent channel --
    kFadeOcclusion,  // ms percent --
    kDistance,       // feet --   the scale of the distance model
    kSetValue,       // value key --
    kGetValue,
    kSetGlobal,
    kGetGlobal,
    kCount,
};

constexpr uint32_t SndOperandBytes(SndOp op) {
    if (op == SndOp::kLoad || op == SndOp::kStore) return 1;
    if (op == SndOp::kPush) return 4;
    if (op == SndOp::kJump || op == SndOp::kJumpIfZero || op == SndOp::kJumpIfNotZero) return 2;
    return 0;
}
