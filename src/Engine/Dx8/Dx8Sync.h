// While frames take long, drivers may collect several before they show one, and the game answers late. Then every frame
// waits for a few pixels to come back from the graphics card, and with them for all that was drawn before.
#pragma once

#include <chrono>

#include "Host/D3D/Direct3D.h"

struct Dx8Device;

struct Dx8Sync {
    D3DPtr<IDirect3DTexture> target, memory;  // both or none
    bool isSlow = false;
    std::chrono::steady_clock::time_point lastFrame{};
};

void Dx8SyncCreate(Dx8Device& device);  // when the device can draw into textures
void Dx8SyncBeginScene(Dx8Device& device);
void Dx8SyncEndFrame(Dx8Device& device, bool wasInScene);
