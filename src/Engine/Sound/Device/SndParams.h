// How a sound is to be played. Attenuations are in millibels (mB), hundredths of a decibel: 0 is the full volume.
#pragma once

#include <vector>

#include "Base/rtl/RtlMath.h"

constexpr int32_t kSndSilence = -10000;
int32_t SndVolumeToMb(float volume);  // of 0 to 1; below 0.01 it is silence
float SndMbToVolume(int32_t mb);

// The player has a slider for each. A sound's flags begin with its channel.
enum SndChannel : uint32_t {
    kSndChannelBackground = 0,  // unless its category names another
    kSndChannelWorld = 1,
    kSndChannelInterface = 2,
    kSndChannelMusic = 3,
    kSndChannelSpeech = 4,
    kSndChannels = 5,
};

constexpr uint32_t kSndChannelMask = 0xF;
constexpr uint32_t kSndLoop = 0x10;         // until it is stopped, or its handle is closed
constexpr uint32_t kSndUnique = 0x20;       // not while the same file plays
constexpr uint32_t kSndNoHandle = 0x40;     // never with kSndLoop
constexpr uint32_t kSndMoving = 0x800;      // it follows SndSetSoundPosition
constexpr uint32_t kSndImportant = 0x2000;  // others give way to it
constexpr uint32_t kSndLoopForTime = 0x4000;
constexpr uint32_t kSndUninterrupted = 0x8000;  // music that the next piece waits for
constexpr uint32_t kSndMetered = 0x10000;       // for SndGetSoundLevel

// Which fields of SndPlayParams count.
constexpr uint32_t kSndHasVolume = 0x80;
constexpr uint32_t kSndHasPan = 0x100;  // then it has no position
constexpr uint32_t kSndHasPitch = 0x200;
constexpr uint32_t kSnd3d = 0x400;
constexpr uint32_t kSndHasDistanceScale = 0x1000;
constexpr uint32_t kSndHasCategory = 0x40000;
constexpr uint32_t kSndVolumeEnvelope = 0x80000;
constexpr uint32_t kSndPitchEnvelope = 0x100000;
constexpr uint32_t kSndPanEnvelope = 0x200000;

// The sound system's own.
constexpr uint32_t kSndMusicFromFile = 0x10000000;  // the plug-in isn't asked
constexpr uint32_t kSndCounted = 0x20000000;        // among those that play of its category
constexpr uint32_t kSndStreamed = 0x40000000;
constexpr uint32_t kSndUnowned = 0x80000000;  // made without a handle

constexpr uint32_t kSndAnyLoop = kSndLoop | kSndLoopForTime;

// A value that changes along straight lines between points in time.
struct SndEnvelope {
    struct Point {
        float value;
        uint32_t time;  // ms from the start
    };
    void Add(float value, uint32_t time);  // a point before the last one is dropped
    float Advance(uint32_t ms);            // the value by then; it must have points
    bool IsOver() const { return current + 1 >= points.size(); }

    std::vector<Point> points;
    uint32_t current = 0;
    uint32_t elapsed = 0;
};

struct SndPlayParams {
    uint32_t flags = 0;
    int32_t baseVolume = 0;
    int32_t userVolume = 0;  // what its owner asks for
    int32_t volume = 0;      // the sum of all that weakens it
    float pan = 0;           // -1 is left, 1 right
    float pitch = 0;         // 0.2 to 2 times the file's rate
    float distanceScale = 0;
    uint32_t playTime = 0;  // ms, with kSndLoopForTime
    Vec3 position = {};
    uint32_t category = 0;
    SndEnvelope volumeEnvelope, pitchEnvelope, panEnvelope;
};
