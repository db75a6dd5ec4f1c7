// A map's weather: haze, light, sky, clouds, wind and the look of the water. The map has base settings, and areas with
// settings of their own, which are blended according to the viewer's position.
//
//     EnvUpdate(env, seconds, target, viewDirection);   // also sets the haze, the screen effects and the models' wind
//     EnvDraw(env, eye, models);                        // under a view whose eye is above the origin
#pragma once

#include <functional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Image/Image.h"
#include "Engine/Map/Environment/EnvSettings.h"
#include "Engine/Services/MapParams.h"

struct EnvLayer;

// The heights of the terrain's samples. Where hills rise through low clouds, the clouds get holes. Row 0 is the
// northernmost.
struct EnvGround {
    ImgSize samples;
    std::function<float(uint32_t column, uint32_t row)> z;
};

EnvLayer* EnvCreate(const Vec4& rect);
EnvLayer* EnvImport(const Vec4& rect, ByteCursor data, MapFileList files, const EnvGround* ground);  // null: damaged
void EnvDestroy(EnvLayer* env);  // also removes the haze and the screen effects

void EnvUpdate(EnvLayer& env, float seconds, const Vec3& position, const Vec3& viewDirection);
void EnvDraw(EnvLayer& env, const Vec3& eye, std::vector<HGrModel>& models);
constexpr float kEnvSkyRadius = 33941;  // sky and sea reach this far around the viewer

// The weather at the last update.
const EnvSettings& EnvGetCurrent(const EnvLayer& env);
const EnvSettings& EnvGetBase(const EnvLayer& env);
float EnvGetViewDistance(const EnvLayer& env);  // where the haze hides everything
Vec3 EnvGetLightDirection(const EnvLayer& env);
Vec2 EnvGetWindDirection(const EnvLayer& env);  // along the ground
float EnvGetWindStrength(const EnvLayer& env);  // how strongly plants sway

// Makes a light zone current, and returns it. `kind` 0: the default zone; 1: with one more light, which shines towards
// the viewer; 2: the sun alone.
HGrLightZone EnvLightGetZone(const EnvLayer& env, uint32_t kind);

void EnvSetHazeScale(float scale);  // for all maps; at least 0.1

// Gives the area tagged `sourceTag` the settings of the area tagged `targetTag`, with the next update. If no area has
// `sourceTag`, the base settings change instead, but not before the end of any fireworks.
void EnvFade(EnvLayer& env, uint32_t sourceTag, uint32_t targetTag);

// It is night while the fireworks last. Starting them again changes nothing.
void EnvFireworksStart(EnvLayer& env, std::span<const EnvFileName, 4> textures, const EnvFileName& skyTexture,
                       const EnvFileName& sound, uint32_t paletteKind);
void EnvFireworksStop(EnvLayer& env);
