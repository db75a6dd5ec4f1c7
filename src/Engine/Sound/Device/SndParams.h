// The parameters of a sound. Attenuations are in millibels (mB), hundredths of a decibel: 0 is full volume.
#pragma once

#include <vector>

#include "Base/rtl/RtlMath.h"

constexpr int32_t kSndSilence = -10000;
int32_t SndVolumeToMb(float volume);  // `volume` is 0 to 1; below 0.01 is silence
float SndMbToVolume(int32_t mb);

// The player has a volume slider for each channel. The lowest bits of a sound's flags are its channel.
enum SndChannel : uint32_t {
    kSndChannelBackground = 0,  // the sound's category may choose another
    kSndChannelWorld = 1,
    kSndChannelInterface = 2,
    kSndChannelMusic = 3,
    kSndChannelSpeech = 4,
    kSndChannels = 5,
};

constexpr uint32_t kSndChannelMask = 0xF;
constexpr uint32_t kSndLoop = 0x10;         // plays until it is stopped, or its handle is closed
constexpr uint32_t kSndUnique = 0x20;       // isn't played while the same file is playing
constexpr uint32_t kSndNoHandle = 0x40;     // not allowed with kSndLoop
constexpr uint32_t kSndMoving = 0x800;      // SndSetSoundPosition can move the sound
constexpr uint32_t kSndImportant = 0x2000;  // if there are too many sounds, less important ones are stopped first
constexpr uint32_t kSndLoopForTime = 0x4000;
constexpr uint32_t kSndNextMusicWaits = 0x8000;  // music that isn't cut short: the next piece waits for its end
constexpr uint32_t kSndMetered = 0x10000;        // needed by SndGetSoundLevel

// Flags that say which fields of SndPlayParams are used.
constexpr uint32_t kSndHasVolume = 0x80;
constexpr uint32_t kSndHasPan = 0x100;  // the sound then has no position
constexpr uint32_t kSndHasPitch = 0x200;
constexpr uint32_t kSnd3d = 0x400;
constexpr uint32_t kSndHasDistanceScale = 0x1000;
constexpr uint32_t kSndHasCategory = 0x40000;
constexpr uint32_t kSndVolumeEnvelope = 0x80000;
constexpr uint32_t kSndPitchEnvelope = 0x100000;
constexpr uint32_t kSndPanEnvelope = 0x200000;

// For the sound system's own use.
constexpr uint32_t kSndMusicFromFile = 0x10000000;  // not from the music plug-in
constexpr uint32_t kSndCounted = 0x20000000;        // included in SndCategory::playing
constexpr uint32_t kSndStreamed = 0x40000000;
constexpr uint32_t kSndUnowned = 0x80000000;  // created without a handle

constexpr uint32_t kSndAnyLoop = kSndLoop | kSndLoopForTime;

// A value that is interpolated linearly between points in time.
struct SndEnvelope {
    struct Point {
        float value;
        uint32_t time;  // ms from the start
    };
    void Add(float value, uint32_t time);  // a point that is earlier than the last one is ignored
    float Advance(uint32_t ms);            // moves on by `ms`, and returns the value there; needs at least one point
    bool IsOver() const { return current + 1 >= points.size(); }

    std::vector<Point> points;
    uint32_t current = 0;
    uint32_t elapsed = 0;
};

struct SndPlayParams {
    uint32_t flags = 0;
    int32_t baseVolume = 0;  // the sound's own, with kSndHasVolume
    int32_t userVolume = 0;  // set by the owner of the handle
    int32_t volume = 0;      // the sum of all attenuations
    float pan = 0;           // -1 is left, 1 right
    float pitch = 0;         // 0.2 to 2 times the file's rate
    float distanceScale = 0;
    uint32_t playTime = 0;  // in ms, with kSndLoopForTime
    Vec3 position = {};
    uint32_t category = 0;
    SndEnvelope volumeEnvelope, pitchEnvelope, panEnvelope;
};
