// Remembers the device's states, and sends only changes. Each material has lists of states.
#pragma once

#include <vector>

#include "Host/D3D/Direct3D.h"

struct DxDevice;

enum class DxStateKind : uint32_t { kRender, kSampler, kStage };

struct DxStateValue {
    uint32_t state, value;
};
using DxStateList = std::vector<DxStateValue>;
// Adds a state to the list, or changes the value that the list has for it.
void DxStateListSet(DxStateList& list, uint32_t state, uint32_t value);

// Returns false if materials can't set this state.
bool DxStateGetDefault(DxStateKind kind, uint32_t stage, uint32_t state, uint32_t& value);

struct DxStateCache {
    uint64_t listed = 0;  // a bit for each state in the list that was applied last; all states in lists are below 64
    uint32_t values[256] = {};
};
struct DxStates {
    DxStateCache render;
    DxStateCache samplers[kD3DStages];
    DxStateCache stages[kD3DStages];
};

void DxSetRenderState(DxDevice& device, uint32_t state, uint32_t value);
void DxSetStageState(DxDevice& device, uint32_t stage, uint32_t state, uint32_t value);
// Set the states in `list`, and return all others that materials can set to their defaults.
void DxReplaceRenderStates(DxDevice& device, const DxStateList& list);
void DxReplaceSamplerStates(DxDevice& device, uint32_t sampler, const DxStateList& list);
void DxReplaceStageStates(DxDevice& device, uint32_t stage, const DxStateList& list);
void DxResetStates(DxDevice& device);  // sends all defaults, even those that seem to be set
