#include "Engine/Dx/DxStates.h"

#include <bit>

#include "Base/rtl/Log.h"
#include "Engine/Dx/DxDev.h"

namespace {

using enum DxStateKind;

// The states after a reset: kDefaults has those that materials can change, and kDrawDefaults those that only the
// drawing code sets.
constexpr struct {
    DxStateKind kind;
    uint32_t state;
    uint32_t value;
} kDefaults[] = {
    {kRender, D3DRS_FILLMODE, D3DFILL_SOLID},
    {kRender, D3DRS_ALPHATESTENABLE, 0},
    {kRender, D3DRS_SRCBLEND, D3DBLEND_ONE},
    {kRender, D3DRS_DESTBLEND, D3DBLEND_ZERO},
    {kRender, D3DRS_CULLMODE, D3DCULL_CCW},
    {kRender, D3DRS_ALPHAREF, 0},
    {kRender, D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
    {kRender, D3DRS_ALPHABLENDENABLE, 0},
    {kRender, D3DRS_FOGCOLOR, 0},
    {kRender, D3DRS_STENCILPASS, 1},  // leaves the stencil buffer unchanged
    {kRender, D3DRS_STENCILFUNC, D3DCMP_ALWAYS},
    {kSampler, D3DSAMP_ADDRESSU, D3DTADDRESS_WRAP},
    {kSampler, D3DSAMP_ADDRESSV, D3DTADDRESS_WRAP},
    {kSampler, D3DSAMP_MAGFILTER, D3DTEXF_POINT},
    {kSampler, D3DSAMP_MINFILTER, D3DTEXF_POINT},
    {kSampler, D3DSAMP_MIPFILTER, D3DTEXF_NONE},
    {kSampler, D3DSAMP_MIPMAPLODBIAS, 0},
    {kSampler, D3DSAMP_MAXANISOTROPY, 1},
    {kStage, D3DTSS_COLOROP, D3DTOP_DISABLE},
    {kStage, D3DTSS_COLORARG1, D3DTA_TEXTURE},
    {kStage, D3DTSS_COLORARG2, D3DTA_CURRENT},
    {kStage, D3DTSS_ALPHAOP, D3DTOP_DISABLE},
    {kStage, D3DTSS_ALPHAARG1, D3DTA_TEXTURE},
    {kStage, D3DTSS_ALPHAARG2, D3DTA_CURRENT},
    {kStage, D3DTSS_BUMPENVMAT00, 0},
    {kStage, D3DTSS_BUMPENVMAT01, 0},
    {kStage, D3DTSS_BUMPENVMAT10, 0},
    {kStage, D3DTSS_BUMPENVMAT11, 0},
    {kStage, D3DTSS_TEXCOORDINDEX, 0},
    {kStage, D3DTSS_TEXTURETRANSFORMFLAGS, 0},
};
constexpr struct {
    uint32_t state, value;
    uint32_t version = 0;  // version of Direct3D; 0: both
} kDrawDefaults[] = {
    {D3DRS_ZENABLE, 1},
    {D3DRS_ZWRITEENABLE, 1},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_FOGENABLE, 0},
    {D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
    {D3DRS_MULTISAMPLEANTIALIAS, 1},
    {D3DRS_COLORWRITEENABLE, 15},
    {D3DRS_DEPTHBIAS, 0, 9},
    {D3DRS_ZBIAS, 0, 8},
    {D3DRS_LIGHTING, 1, 8},
    {D3DRS_NORMALIZENORMALS, 1, 8},  // otherwise scaled models are too dark
    {D3DRS_FOGVERTEXMODE, D3DFOG_NONE, 8},
    {D3DRS_FOGSTART, 0, 8},
    {D3DRS_FOGEND, 0, 8},
};

// By default, the first stage multiplies its texture by the light, and each stage reads the texture coordinates of its
// own number.
uint32_t DefaultOfStage(uint32_t stage, uint32_t state, uint32_t value) {
    if (state == D3DTSS_TEXCOORDINDEX) return stage;
    if (stage == 0 && state == D3DTSS_COLOROP) return D3DTOP_MODULATE;
    if (stage == 0 && state == D3DTSS_ALPHAOP) return D3DTOP_SELECTARG1;
    return value;
}

struct Bank {
    DxStateKind kind;
    uint32_t stage;
    DxStateCache& cache;
};

void Send(DxDevice& device, const Bank& bank, uint32_t state, uint32_t value) {
    IDirect3DDevice& direct3D = *device.direct3D;
    if (bank.kind == kRender)
        DxAssertOk(direct3D.SetRenderState(state, value));
    else if (bank.kind == kSampler)
        DxAssertOk(device.SendSamplerState(bank.stage, state, value));
    else
        DxAssertOk(direct3D.SetTextureStageState(bank.stage, state, value));
    bank.cache.values[state] = value;
}
void Change(DxDevice& device, const Bank& bank, uint32_t state, uint32_t value) {
    if (bank.cache.values[state] != value) Send(device, bank, state, value);
}

void Apply(DxDevice& device, const Bank& bank, const DxStateList& list) {
    uint64_t listed = 0;
    for (const auto& [state, value] : list) listed |= uint64_t{1} << state;
    // Resets the states that only the last list contained, one bit after the other.
    for (uint64_t dropped = bank.cache.listed & ~listed; dropped; dropped &= dropped - 1) {
        const auto state = uint32_t(std::countr_zero(dropped));
        uint32_t value;
        if (!DxStateGetDefault(bank.kind, bank.stage, state, value)) {
            LogPrintf(kLogProblem, "index %u", state);
            EdCheck(false);
        }
        Change(device, bank, state, value);
    }
    for (const auto& [state, value] : list) Change(device, bank, state, value);
    bank.cache.listed = listed;
}

}  // namespace

void DxStateListSet(DxStateList& list, uint32_t state, uint32_t value) {
    for (DxStateValue& entry : list) {
        if (entry.state != state) continue;
        entry.value = value;
        return;
    }
    list.push_back({state, value});
}

bool DxStateGetDefault(DxStateKind kind, uint32_t stage, uint32_t state, uint32_t& value) {
    for (const auto& row : kDefaults) {
        if (row.kind != kind || row.state != state) continue;
        value = kind == kStage ? DefaultOfStage(stage, state, row.value) : row.value;
        return true;
    }
    return false;
}

void DxSetRenderState(DxDevice& device, uint32_t state, uint32_t value) {
    Change(device, {kRender, 0, device.states.render}, state, value);
}
void DxSetStageState(DxDevice& device, uint32_t stage, uint32_t state, uint32_t value) {
    Change(device, {kStage, stage, device.states.stages[stage]}, state, value);
}
void DxReplaceRenderStates(DxDevice& device, const DxStateList& list) {
    Apply(device, {kRender, 0, device.states.render}, list);
}
void DxReplaceSamplerStates(DxDevice& device, uint32_t sampler, const DxStateList& list) {
    Apply(device, {kSampler, sampler, device.states.samplers[sampler]}, list);
}
void DxReplaceStageStates(DxDevice& device, uint32_t stage, const DxStateList& list) {
    Apply(device, {kStage, stage, device.states.stages[stage]}, list);
}

void DxResetStates(DxDevice& device) {
    DxStates& states = device.states;
    for (const auto& [state, value, version] : kDrawDefaults)
        if (!version || version == device.backEnd.version) Send(device, {kRender, 0, states.render}, state, value);
    auto reset = [&](const Bank& bank) {
        for (const auto& row : kDefaults)
            if (row.kind == bank.kind)
                Send(device, bank, row.state,
                     row.kind == kStage ? DefaultOfStage(bank.stage, row.state, row.value) : row.value);
        bank.cache.listed = 0;
    };
    reset({kRender, 0, states.render});
    for (uint32_t stage = 0; stage < kD3DStages; ++stage) {
        reset({kSampler, stage, states.samplers[stage]});
        reset({kStage, stage, states.stages[stage]});
    }
}
