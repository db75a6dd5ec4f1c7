// The device's states, as they are now: what doesn't change isn't sent. Materials carry lists of states; what one
// leaves out goes back to its default when the next is applied.
#pragma once

#include <vector>

#include "Host/D3D/D3D9.h"

struct Dx9Device;

enum class Dx9StateKind : uint32_t { kRender, kSampler, kStage };

struct Dx9StateValue {
    uint32_t state, value;
};
using Dx9StateList = std::vector<Dx9StateValue>;
void Dx9StateListSet(Dx9StateList& list, uint32_t state, uint32_t value);

// False: materials have no say in this state.
bool Dx9StateGetDefault(Dx9StateKind kind, uint32_t stage, uint32_t state, uint32_t& value);

struct Dx9StateCache {
    uint64_t listed = 0;  // a bit for each state of the latest list
    uint32_t values[256] = {};
};
struct Dx9States {
    Dx9StateCache render;
    Dx9StateCache samplers[kD3DStages];
    Dx9StateCache stages[kD3DStages];
};

void Dx9SetRenderState(Dx9Device& device, uint32_t state, uint32_t value);
void Dx9SetStageState(Dx9Device& device, uint32_t stage, uint32_t state, uint32_t value);
void Dx9ApplyRenderStates(Dx9Device& device, const Dx9StateList& list);
void Dx9ApplySamplerStates(Dx9Device& device, uint32_t sampler, const Dx9StateList& list);
void Dx9ApplyStageStates(Dx9Device& device, uint32_t stage, const Dx9StateList& list);
void Dx9ResetStates(Dx9Device& device);  // sends every default, whatever the device has
