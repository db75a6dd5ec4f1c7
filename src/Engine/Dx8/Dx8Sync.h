// When frames take long, drivers may queue several of them, and the game reacts late. To prevent this, each slow frame
// reads a few pixels back from the graphics card, and so waits until the frames before it are drawn.
#pragma once

#include <chrono>

#include "Host/D3D/Direct3D.h"

struct Dx8Device;

struct Dx8Sync {
    D3DPtr<IDirect3DTexture> target, memory;  // null if the device can't draw into textures
    bool isSlow = false;
    std::chrono::steady_clock::time_point lastFrame{};
};

void Dx8SyncCreate(Dx8Device& device);     // does nothing if the device can't draw into textures
void Dx8SyncDrawProbe(Dx8Device& device);  // if frames are slow: draws the pixels that Dx8SyncEndFrame reads
void Dx8SyncEndFrame(Dx8Device& device, bool wasInScene);
