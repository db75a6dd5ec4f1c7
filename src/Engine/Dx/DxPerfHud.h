// The performance display over the picture: one graph at a time, with its legend and toggles. Tab shows the next
// graph. Alt with a digit or letter flips a toggle.
#pragma once

#include <memory>
#include <vector>

#include "Engine/Graphics/GrDdi.h"
#include "Host/D3D/Direct3D.h"

struct DxDevice;

class DxPerfGraph;
struct DxPerfHud {
    DxPerfHud();
    ~DxPerfHud();

    std::vector<std::unique_ptr<DxPerfGraph>> graphs;  // by their ids; 0 isn't a valid id
    uint32_t current = 0;                              // 0: none
    bool isVisible = true;
};

void DxPerfHudSetVisible(DxDevice& device, const GrCmdPerfHud& command);
void DxPerfHudAddSample(DxDevice& device, const GrCmdPerfSample& command);
void DxPerfHudRemove(DxDevice& device, GrPerfGraphId graph);
void DxPerfHudDraw(DxDevice& device);
void DxPerfHudCycle(DxDevice& device, bool isBackwards = false);
void DxPerfHudFlipToggleOfGraph(DxDevice& device, char16_t key);
