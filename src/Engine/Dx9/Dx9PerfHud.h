// The performance display over the picture: one graph at a time, with its legend and switches.
#pragma once

#include <memory>

#include "Engine/Graphics/GrDdi.h"
#include "Host/D3D/D3D9.h"

struct Dx9Device;

struct Dx9PerfOverlay {
    bool isVisible = true;
};

GrDdiResult Dx9PerfOverlayShow(Dx9Device& device, const GrCmdPerfHud& command);
void Dx9PerfOverlayAddSample(Dx9Device& device, const GrCmdPerfSample& command);
void Dx9PerfOverlayRemove(Dx9Device& device, GrPerfGraphId graph);
void Dx9PerfOverlayDraw(Dx9Device& device);
void Dx9PerfOverlayCycle(Dx9Device& device, bool isBackwards);
void Dx9PerfOverlayToggle(Dx9Device& device, char16_t key);
