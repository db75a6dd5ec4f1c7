#include "Engine/Dx9/Dx9Shader.h"

#include <algorithm>
#include <bit>

#include "Base/rtl/Assign.h"
#include "Engine/Dx/DxView.h"
#include "Engine/Dx9/Dx9Dev.h"

namespace {

void BindPixelShader(Dx9Device& device, IDirect3DPixelShader9* shader) {
    if (Assign(device.shaders.pixelShader, shader)) DxAssertOk(device.GetInterface().SetPixelShader(shader));
}

void UnbindShaders(Dx9Device& device) {
    BindPixelShader(device, nullptr);
    if (Assign(device.shaders.vertexShader, nullptr)) DxAssertOk(device.GetInterface().SetVertexShader(nullptr));
}

}  // namespace

const Dx9Material& Dx9GetMaterialObject(Dx9Device& device, GrMaterialDescId material) {
    auto& made = DxFindOrAddEntry(device, device.shaders.materials, material);
    if (made) return *made;
    made = std::make_unique<Dx9Material>();
    if (device.layer.materialIsFileBased(material)) *made = Dx9ShaderBinaryCreate(device, material);
    if (made->empty()) *made = Dx9MaterialFromStages(device, material);
    return *made;
}

uint32_t Dx9Device::GetPassCount(GrMaterialDescId material) {
    return uint32_t(Dx9GetMaterialObject(*this, material).size());
}

void Dx9Device::ReleaseObject(GrIdType type, uint32_t id) {
    EdCheck(type == GrIdType::kMaterialDesc);
    if (id < shaders.materials.size()) shaders.materials[id] = nullptr;
}

void Dx9BeginPass(Dx9Device& device, const Dx9Pass& pass) {
    DxApplyStages(device, pass);
    DxApplyHazeColor(device, pass.hazeColor);
    BindPixelShader(device, pass.pixelShader ? pass.pixelShader->pixelObject.get() : nullptr);
}

const DxStagePass& Dx9Device::BeginPass(GrMaterialDescId material, uint32_t index) {
    const Dx9Pass& pass = Dx9GetMaterialObject(*this, material)[index];
    Dx9BeginPass(*this, pass);
    return pass;
}

void Dx9Device::SetUpItem(const DxDrawItem& item, uint32_t index) {
    const Dx9Pass& pass = Dx9GetMaterialObject(*this, item.material->material)[index];
    const DxDrawLights drawLights = DxCollectLights(*this, item);
    const std::span<const Dx9Constant> constants = Dx9BindVertexShader(*this, pass, item, drawLights);
    DxSetItemStates(*this, item, index, pass.flags);
    // Each wireframe lies a little in front of the earlier passes.
    constexpr float kStep = -1.0f / 65535;  // the smallest difference between depths of 16 bits
    const bool isInFront = index > 0 && item.material->descFlags & kGrDescHasWireframe;
    DxSetRenderState(*this, D3DRS_DEPTHBIAS, isInFront ? std::bit_cast<uint32_t>(float(index) * kStep) : 0);
    DxLoadCamera(*this, item.draw->view);
    Dx9SendVertexConstants(*this, item, pass, drawLights, constants);
    if (pass.pixelShader) Dx9SendPixelConstants(*this, item, drawLights, *pass.pixelShader);
    if (pass.flags & kDxPassBump) DxSetBumpMatrices(*this, item, pass.transforms);
}

void Dx9Device::OnEndBatch() {
    boundIndices = nullptr;
    DxAssertOk(GetInterface().SetIndices(nullptr));
    UnbindShaders(*this);
}

std::span<const Dx9Constant> Dx9BindVertexShader(Dx9Device& device, const Dx9Pass& pass, const DxDrawItem& item,
                                                 const DxDrawLights& lights) {
    const uint32_t materialFlags = item.draw->materialFlags;
    const DxFvf format = item.geometry.format;
    const Dx9Shader* shader = pass.vertexShader.get();
    if (!shader) {
        uint32_t lighting = pass.lighting;
        if (materialFlags & kGrMaterialWrapsLight) lighting |= kDx9VsWrapped;
        uint32_t haze = !device.haze.isOn || materialFlags & kGrMaterialIgnoresHaze ? kDx9VsNoHaze
                        : device.haze.hasHeight                                     ? kDx9VsHazeHeight
                                                                                    : 0u;
        Dx9VsCacheKey key = {
            .key = lighting | haze | std::min(lights.pointCount, kDx9MostLights) * kDx9VsPoint |
                   std::min(lights.directionalCount, kDx9MostLights) * kDx9VsDirectional,
            .format = format,
            .coordCount = uint32_t(pass.coords.size()),
        };
        std::ranges::copy(pass.coords, key.coords);
        shader = &Dx9ShaderCacheGetVertexShader(device, key);
    }
    Dx9ShaderState& shaders = device.shaders;
    IDirect3DVertexShader9* object = shader->vertexObject.get();
    EdCheck(object);
    if (Assign(shaders.vertexShader, object)) DxAssertOk(device.GetInterface().SetVertexShader(object));
    if (Assign(shaders.format, format)) Dx9FvfApply(device.GetInterface(), shaders.declarations, format);
    return {shader->constants.Data(), shader->constants.Count()};
}

void Dx9Device::SendDefaultStates() {
    shaders.vertexShader = nullptr;
    shaders.pixelShader = nullptr;
    shaders.format = 0;
    DxResetStates(*this);
    DxAssertOk(GetInterface().SetPixelShaderConstantF(0, {shaders.constants.pixel[0], 4 * kD3DPixelConstants}));
    DxAssertOk(GetInterface().SetVertexShaderConstantF(0, {shaders.constants.vertex[0], 4 * kD3DVertexConstants}));
}

void Dx9Device::ReleaseMaterialsAndShaders() {
    if (direct3D) UnbindShaders(*this);
    shaders.materials.clear();
    shaders.cache = {};
}

void Dx9Device::SetPlainState() {
    UnbindShaders(*this);
    DxSetPlainStates(*this);
}
