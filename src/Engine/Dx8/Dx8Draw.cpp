// Sets up the items that Direct3D 8 draws: with a vertex shader, or with the device's own transformation and lighting.
#include "Base/rtl/Assign.h"
#include "Engine/Dx/DxView.h"
#include "Engine/Dx8/Dx8Dev.h"

namespace {

bool NeedsShader(const Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass) {
    // Without vertex shaders, the haze only depends on the distance.
    const bool showsHeightHaze = device.haze.isOn && device.haze.hasHeight &&
                                 !(item.draw->materialFlags & kGrMaterialIgnoresHaze) &&
                                 device.adapter.caps & kDxVertexShader11;
    return pass.vertexProgram || item.material->descFlags & kGrDescNeedsVertexShader || showsHeightHaze ||
           DxFvfIsSkinned(item.geometry.format);
}

uint32_t PassFlagsOf(uint32_t descFlags, const Dx8Pass& pass) {
    uint32_t flags = 0;
    if (descFlags & (kGrDescNoColor | kGrDescCountsUp | kGrDescCountsDown))
        flags |= kDxPassNoColor;
    else if (descFlags & kGrDescOnlyAlpha)
        flags |= kDxPassOnlyAlpha;
    if (descFlags & kGrDescTranslucent && pass.endStageFlags & kGrStageLit)
        flags |= kDxPassSameDepth;
    else if (descFlags & (kGrDescTranslucent | kGrDescHasWireframe))
        flags |= kDxPassTestsDepth;
    return flags;
}

void SetTransform(Dx8Device& device, uint32_t transform, const GrMatrix4x4& matrix) {
    DxAssertOk(device.GetInterface().SetTransform(transform, matrix.m));
}

void SetMatrices(Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass) {
    Dx8FixedState& fixed = device.fixed;
    if (fixed.view != device.batchView.view) {
        fixed.view = device.batchView.view;
        SetTransform(device, D3DTS_VIEW, device.batchView.camera.view);
        SetTransform(device, D3DTS_PROJECTION, device.batchView.camera.projection);
    }
    const bool staysIdentity = fixed.isWorldIdentity && item.geometry.isInWorldSpace;
    if (!staysIdentity) SetTransform(device, D3DTS_WORLD, DxWorldOf(device, item));
    fixed.isWorldIdentity = item.geometry.isInWorldSpace;

    Dx8TextureTransforms transforms;
    Dx8GetTextureTransforms(device, item, pass, transforms);
    for (uint32_t stage = 0; stage < pass.coords.size(); ++stage)
        if (pass.coords[stage].transform) SetTransform(device, D3DTS_TEXTURE0 + stage, transforms[stage]);
}

void SetLights(Dx8Device& device, const DxDrawItem& item) {
    // Vertices that have their own colours aren't lit.
    const bool isLit = item.material->descFlags & kGrDescLit && !(item.geometry.format & D3DFVF_DIFFUSE);
    DxSetRenderState(device, D3DRS_LIGHTING, isLit);
    if (!isLit) return;
    const uint32_t wanted = item.draw->lightMask;
    for (uint32_t changed = wanted ^ device.fixed.lights; changed;) {
        const uint32_t slot = MathLog2Floor(changed);
        changed &= ~(1u << slot);
        DxAssertOk(device.GetInterface().LightEnable(slot, wanted >> slot & 1));
    }
    device.fixed.lights = wanted;
}

}  // namespace

const DxStagePass& Dx8Device::BeginPass(GrMaterialDescId material, uint32_t index) {
    const Dx8Pass& pass = Dx8GetMaterial(*this, material)[index];
    passHasShader.reset();
    return pass;
}

void Dx8Device::SetUpItem(const DxDrawItem& item, uint32_t index) {
    const Dx8Pass& pass = Dx8GetMaterial(*this, item.material->material)[index];
    const bool hasShader = NeedsShader(*this, item, pass);
    if (Assign(passHasShader, hasShader)) Dx8ApplyPass(*this, pass, hasShader);
    DxSetItemStates(*this, item, index, PassFlagsOf(item.material->descFlags, pass));
    DxLoadCamera(*this, item.draw->view);
    if (item.material->descFlags & kGrDescBump) DxSetBumpMatrices(*this, item, pass.transforms);
    if (!hasShader) {
        SetMatrices(*this, item, pass);
        SetLights(*this, item);
        Dx8BindVertexShader(*this, item.geometry.format);
    }
    Dx8SetUpShaders(*this, item, pass, DxCollectLights(*this, item), hasShader);
}

void Dx8Device::OnEndBatch() {
    fixed.view = {};  // the next batch sets the view again, because its matrices may have changed
    DxAssertOk(GetInterface().SetIndices(nullptr, 0));  // the buffer may be released before the next batch
}
