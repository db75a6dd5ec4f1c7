// Draw batches: what the graphics layer has sorted becomes draw calls.
#pragma once

#include "Engine/Dx9/Dx9Buffer.h"
#include "Engine/Graphics/GrDdi.h"

struct Dx9Device;

struct Dx9Light {
    bool isPoint = false;
    Vec3 place{};  // a directional one's direction
    Vec4 diffuse{}, ambient{};
    float range = 1;
};
constexpr uint32_t kDx9Lights = 32;

struct Dx9DrawState {
    bool isInBatch = false;
    GrViewId view;
    GrCamera camera{};  // of that view
    GrMatrix4x4 viewProjection{};
};

void Dx9SetLight(Dx9Device& device, const GrCmdSetLight& command);
GrDdiResult Dx9DrawBatch(Dx9Device& device, const GrCmdDrawBatch& batch);
