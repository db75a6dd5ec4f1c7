// Reverb settings for a place, and for a single voice in that place. Integers are in millibels, times in seconds.
// The terms are those of EAX.
#pragma once

#include <cstdint>

struct SndEnvironment {
    int32_t room = -1000, roomHf = -100, roomLf = 0;
    float roomRolloffFactor = 0;
    float decayTime = 1.49f, decayHfRatio = 0.83f, decayLfRatio = 1;
    int32_t reflections = -2602;
    float reflectionsDelay = 0.007f;
    float reflectionsPanX = 0, reflectionsPanY = 0, reflectionsPanZ = 0;
    float echoTime = 0.25f, echoDepth = 0;
    float modulationTime = 0.25f, modulationDepth = 0;
    int32_t reverb = 200;
    float reverbDelay = 0.011f;
    float reverbPanX = 1, reverbPanY = 0, reverbPanZ = 0;  // a direction; (0, 0, 0) would be all around
    float diffusion = 0;
    float airAbsorptionHf = -5;
    bool operator==(const SndEnvironment&) const = default;
};

struct SndVoiceEnvironment {
    int32_t direct = 0, directHf = 0;
    int32_t room = 0, roomHf = 0;
    float roomRolloffFactor = 0;
    int32_t obstruction = 0;
    float obstructionLfRatio = 0.25f;
    int32_t occlusion = 0;
    float occlusionLfRatio = 0.25f;
    int32_t exclusion = 0;
    float exclusionLfRatio = 1;
};
