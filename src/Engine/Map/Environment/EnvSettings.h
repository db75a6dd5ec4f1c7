// The weather at a place. The initial values are for maps without weather of their own.
#pragma once

#include <array>
#include <numbers>
#include <string>

#include "Engine/Graphics/GrLight.h"

constexpr bool operator==(GrColorBytes a, GrColorBytes b) {
    return a.blue == b.blue && a.green == b.green && a.red == b.red;
}
constexpr GrArgb EnvArgb(GrColorBytes color, uint8_t alpha = 255) {
    return uint32_t(alpha) << 24 | uint32_t(color.red) << 16 | uint32_t(color.green) << 8 | color.blue;
}

using EnvFileName = std::u16string;  // empty: none

struct EnvCloudSettings {  // a low, flat deck
    float opacity = 1;
    float hillFadeRange = 0;  // hills thin the deck out if they are higher than (1 - 2 * `hillFadeRange`) * `height`
    float height = 1600;
    float tiling = 4;
    float drift = 0.5f;
    EnvFileName texture;
};

struct EnvGradeSettings {
    float amount = 0;     // how strongly bright places glow
    float ownColors = 1;  // how much of the picture's colours remains; 0: grey
    float tintShare = 0;  // how much of `tint` is mixed in
    GrColorBytes tint = {255, 255, 255};
};

struct EnvHazeSettings {
    GrColorBytes color = {128, 128, 96};
    float start = 5000, end = 15000;
    float heightLow = -1000, heightHigh = -1000;  // the haze thickens between these heights above z = 0
};

struct EnvLightSettings {
    GrColorBytes ambientColor = {255, 200, 200};
    float ambientIntensity = 0.7f;
    GrColorBytes mainColor = {128, 255, 255};
    float mainIntensity = 0.8f;
    bool operator==(const EnvLightSettings&) const = default;
};

struct EnvSkySettings {
    float cloudDomeScale = 1;  // 0: the cloud dome is half as large as the sky; 1: nearly as large
    float hazeLift = 0;        // moves the haze upwards
    float hazeHeight = 0;      // how far up the haze reaches, as a share of the sky's texture; 0: no haze
    EnvFileName texture;
    EnvFileName clouds[2];  // on the sky itself, and on a dome below it
    float scrollSpeeds[2] = {};
    float sunSize = 0;
    EnvFileName sunTexture;
};

enum EnvWaterFlags : uint32_t {
    kEnvMirrorsFigures = 1,
    kEnvMirrorsProps = 2,
    kEnvMirrorsTerrain = 4,
    kEnvMirrorsAll = 7
};
constexpr uint32_t kEnvWaterKinds = 4;
struct EnvWaterSettings {
    uint32_t kind = 1;
    uint32_t flags = kEnvMirrorsAll;
    float level = 0;                                                  // the height of the surface above z = 0
    std::array<float, 9> values = {1, 1, 1, 1, 1, 1, 0.5f, 0, 0.5f};  // as in WaterValues
    std::array<uint8_t, 4> colors[2] = {{208, 176, 128, 192}, {128, 128, 128, 96}};  // blue, green, red, alpha
    EnvFileName textures[2];  // the pattern, and the slopes of the waves
};

// Angles are in radians.
struct EnvWindSettings {
    float azimuth = 0, elevation = 0;
    float gust = 0, strength = 0;
    bool operator==(const EnvWindSettings&) const = default;
};

// The parts that an area can have of its own.
enum EnvPart : uint32_t {
    kEnvClouds = 0x1,
    kEnvGrading = 0x2,
    kEnvHaze = 0x4,
    kEnvLight = 0x8,
    kEnvExtraFile = 0x20,  // 0x10 is unused
    kEnvSky = 0x40,
    kEnvWater = 0x80,
    kEnvWind = 0x100,
    kEnvAllParts = 0xFFFFFFFF,
};

struct EnvSettings {
    EnvCloudSettings clouds;
    EnvGradeSettings grading;
    EnvHazeSettings haze;
    EnvLightSettings light;
    float lightElevation = std::numbers::pi_v<float> / 4;  // the sun's height above the western horizon, in radians
    EnvFileName extraFile;                                 // unused
    EnvSkySettings sky;
    EnvWaterSettings water;
    EnvWindSettings wind;
};
