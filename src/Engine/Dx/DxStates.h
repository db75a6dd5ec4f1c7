// The device's states, as they are now: what doesn't change isn't sent. Materials carry lists of states; what one
// leaves out goes back to its default when the next is applied.
#pragma once

#include <vector>

#include "Host/D3D/Direct3D.h"

struct DxDevice;

enum class DxStateKind : uint32_t { kRender, kSampler, kStage };

struct DxStateValue {
    uint32_t state, value;
};
using DxStateList = std::vector<DxStateValue>;
void DxStateListSet(DxStateList& list, uint32_t state, uint32_t value);

// False: materials have no say in this state.
bool DxStateGetDefault(DxStateKind kind, uint32_t stage, uint32_t state, uint32_t& value);

struct DxStateCache {
    uint64_t listed = 0;  // a bit for each state of the latest list
    uint32_t values[256] = {};
};
struct DxStates {
    DxStateCache render;
    DxStateCache samplers[kD3DStages];
    DxStateCache stages[kD3DStages];
};

void DxSetRenderState(DxDevice& device, uint32_t state, uint32_t value);
void DxSetStageState(DxDevice& device, uint32_t stage, uint32_t state, uint32_t value);
void DxApplyRenderStates(DxDevice& device, const DxStateList& list);
void DxApplySamplerStates(DxDevice& device, uint32_t sampler, const DxStateList& list);
void DxApplyStageStates(DxDevice& device, uint32_t stage, const DxStateList& list);
void DxResetStates(DxDevice& device);  // sends every default, whatever the device has
