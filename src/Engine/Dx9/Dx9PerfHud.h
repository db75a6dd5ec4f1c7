// The performance display over the picture: one graph at a time, with its legend and switches. Tab shows the next
// graph, Alt with a digit or letter turns a switch.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Graphics/GrDdi.h"
#include "Host/D3D/D3D9.h"

struct Dx9Device;

class Dx9PerfGraph;
struct Dx9PerfOverlay {
    Dx9PerfOverlay();
    ~Dx9PerfOverlay();

    std::vector<std::unique_ptr<Dx9PerfGraph>> graphs;  // by their ids; 0 is never one
    uint32_t current = 0;                               // 0: none
    bool isVisible = true;
};

void Dx9PerfOverlayShow(Dx9Device& device, const GrCmdPerfHud& command);
void Dx9PerfOverlayAddSample(Dx9Device& device, const GrCmdPerfSample& command);
void Dx9PerfOverlayRemove(Dx9Device& device, GrPerfGraphId graph);
void Dx9PerfOverlayDraw(Dx9Device& device);
void Dx9PerfOverlayCycle(Dx9Device& device, bool isBackwards);
void Dx9PerfOverlayToggle(Dx9Device& device, char16_t key);
