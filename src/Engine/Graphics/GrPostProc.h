// Post-processing of the 3D picture: glow, tint, distortion and motion blur. Each effect moves smoothly towards its
// latest setting, and one intensity fades them all in and out.
//
//     PostProcSetTint(0xFFFF0000, {0.3f, 1});  // a third red
//     PostProcSetIntensity(0.5f);
//     ...
//     PostProcUpdate(seconds);  // once a frame
//     PostProcManagerRender(models, overlays, true, background);
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

bool PostProcInitialize();  // false: the device can't show effects; the scene is drawn without them
void PostProcShutdown();
bool PostProcIsInitialized();
// The scene's picture, for things that show what is behind them, but distorted. Don't close the texture's handle. It is
// null if there is no such picture.
constexpr uint32_t kGrSceneTarget = 3;  // the other targets only serve the effects
HGrTexture GrGetRenderTarget(uint32_t target);

// `time` is roughly how long a change takes, in seconds.
void PostProcSetIntensity(float time);      // fades all effects in to their full intensity
void PostProcReleaseIntensity(float time);  // fades all effects out; 0: at once
void PostProcReset();                       // removes all effects at once

// The look while no effect is active. `mode` 0 is the normal glow, 1 a softer one; `amount` is the glow's strength.
void PostProcSetMode(uint32_t mode, float amount);
void PostProcSetTintRest(GrArgb color, Vec2 tint);

// The effects. `tint.x` says how much of the colour shows, `tint.y` how much of the picture's own colours.
void PostProcSetAmount(float amount);                // the glow's strength
void PostProcSetDistortion(const Vec3& distortion);  // strength, number of waves, and their speed
void PostProcSetMotionBlur(Vec2 blur);               // how much of the last picture stays, and by what factor it grows
void PostProcSetTint(GrArgb color, Vec2 tint);

void PostProcUpdate(float seconds);
// Draws `models` with the effects, and over them the parts of `overlay` that are in kGrSortOverlay. Without
// `clearsColor`, the last picture stays in the background.
void PostProcManagerRender(std::span<const HGrModel> models, std::span<const HGrModel> overlay, bool clearsColor,
                           GrArgb color);
