// Effects over the finished 3D picture: glow, tint, distortion and motion blur. Each follows smoothly what is asked of
// it, and one intensity fades them all in and out.
//
//     PostProcSetTint(0xFFFF0000, {0.3f, 1});  // a third red
//     PostProcSetIntensity(0.5f);
//     ...
//     PostProcUpdate(seconds);  // once a frame
//     PostProcManagerRender(models, overlays, true, background);
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

bool PostProcInitialize();  // false: this device can't; the picture is drawn all the same
void PostProcShutdown();
bool PostProcIsInitialized();
// For what lies on top and shows the scene behind it. It stays ours. Null: there is no such target.
constexpr uint32_t kGrSceneTarget = 3;
HGrTexture GrGetRenderTarget(uint32_t target);

// How far the effects show. Times are about what a change takes, in seconds.
void PostProcSetIntensity(float time);
void PostProcReleaseIntensity(float time);  // 0: at once
void PostProcReset();                       // without any effect, at once

// What shows without effects. The amount is that of the glow.
void PostProcSetMode(uint32_t mode, float amount);
void PostProcSetTintRest(GrArgb color, Vec2 tint);

// The effects. A tint is how much of the colour shows, and how much of the picture's own colours.
void PostProcSetAmount(float amount);
void PostProcSetDistortion(const Vec3& distortion);  // strength, waves, and their speed
void PostProcSetMotionBlur(Vec2 blur);               // how much of the last picture stays, and how it grows
void PostProcSetTint(GrArgb color, Vec2 tint);

void PostProcUpdate(float seconds);
// The overlay shows over the effects: the last sort order of its models. Without a colour the old picture stays below.
void PostProcManagerRender(std::span<const HGrModel> models, std::span<const HGrModel> overlay, bool clearsColor,
                           GrArgb color);
