#include "Engine/Dx9/Dx9Shader.h"

#include <algorithm>
#include <cstring>

#include "Engine/Dx9/Dx9Dev.h"

const Dx9Material& Dx9GetMaterialObject(Dx9Device& device, GrMaterialDescId material) {
    auto& materials = device.shaders.materials;
    if (material.value >= materials.size()) materials.resize(material.value + 1);
    auto& made = materials[material.value];
    if (made) return *made;
    made = std::make_unique<Dx9Material>();
    if (device.layer.materialIsFileBased(material)) *made = Dx9ShaderBinaryCreate(device, material);
    if (made->empty()) *made = Dx9ShaderStageCreate(device, material);
    device.layer.idMark(device.id, GrIdType::kMaterialDesc, material.value);
    return *made;
}

void Dx9ReleaseMaterial(Dx9Device& device, uint32_t material) {
    if (material < device.shaders.materials.size()) device.shaders.materials[material] = nullptr;
}

GrDdiResult Dx9PrepareMaterial(Dx9Device& device, const GrCmdPrepareMaterial& command) {
    if (!device.direct3D) return GrDdiResult::kNoDevice;
    if (device.isLost) return GrDdiResult::kDeviceLost;
    return Dx9GetMaterialObject(device, command.material).empty() ? GrDdiResult::kFailed : GrDdiResult::kOk;
}

void Dx9BeginPass(Dx9Device& device, const Dx9Pass& pass) {
    Dx9ApplyRenderStates(device, pass.states);
    for (uint32_t i = 0; i < pass.stages.size(); ++i) {
        Dx9ApplyStageStates(device, i, pass.stages[i].states);
        Dx9ApplySamplerStates(device, i, pass.stages[i].samplerStates);
    }
    // The first stage that the pass doesn't have ends the combining.
    if (pass.stages.size() < kD3DStages) Dx9ApplyStageStates(device, uint32_t(pass.stages.size()), {});
    Dx9BindPixelShader(device, pass.pixelShader ? pass.pixelShader->pixelShader.get() : nullptr);
    if (!device.haze.isOn) return;
    const GrArgb colors[] = {device.haze.argb, 0, 0xFF7F7F7F, 0xFFFFFFFF};
    Dx9SetRenderState(device, D3DRS_FOGCOLOR, colors[uint32_t(pass.haze)]);
}

std::span<const Dx9Constant> Dx9BindVertexShader(Dx9Device& device, const Dx9Pass& pass, uint32_t createFlags,
                                                 Dx9Fvf format, const Dx9LightCounts& lights) {
    const Dx9Program* program = pass.vertexShader.get();
    if (!program) {
        uint32_t lighting = pass.lighting;
        if (createFlags & kGrMaterialWrapsLight) lighting |= kDx9VsWrapped;
        uint32_t haze = !device.haze.isOn || createFlags & kGrMaterialIgnoresHaze ? kDx9VsNoHaze
                        : device.haze.hasHeight                                   ? kDx9VsHazeHeight
                                                                                  : 0u;
        Dx9VsInput input = {
            .key = lighting | haze | std::min(lights.point, kDx9MostLights) * kDx9VsPoint |
                   std::min(lights.directional, kDx9MostLights) * kDx9VsDirectional,
            .format = format,
            .coordCount = uint32_t(pass.coords.size()),
        };
        std::ranges::copy(pass.coords, input.coords);
        program = &Dx9ShaderCacheGetVertexShader(device, input);
    }
    Dx9ShaderState& shaders = device.shaders;
    IDirect3DVertexShader9* shader = program->vertexShader.get();
    EdCheck(shader);
    if (std::exchange(shaders.vertexShader, shader) != shader) Dx9Check(device.direct3D->SetVertexShader(shader));
    if (std::exchange(shaders.format, format) != format) Dx9FvfApply(*device.direct3D, shaders.declarations, format);
    return {program->constants.Data(), program->constants.Count()};
}

void Dx9BindPixelShader(Dx9Device& device, IDirect3DPixelShader9* shader) {
    if (std::exchange(device.shaders.pixelShader, shader) != shader) Dx9Check(device.direct3D->SetPixelShader(shader));
}

void Dx9UnbindShaders(Dx9Device& device) {
    Dx9BindPixelShader(device, nullptr);
    if (std::exchange(device.shaders.vertexShader, nullptr)) Dx9Check(device.direct3D->SetVertexShader(nullptr));
}

void Dx9SetVsConstants(Dx9Device& device, uint32_t first, std::span<const float> values) {
    EdCheck(values.size() % 4 == 0 && first + values.size() / 4 <= kD3DVertexConstants);
    float* known = device.shaders.constants.vertex[0] + 4 * size_t{first};
    if (!std::memcmp(known, values.data(), values.size_bytes())) return;
    std::memcpy(known, values.data(), values.size_bytes());
    Dx9Check(device.direct3D->SetVertexShaderConstantF(first, values));
}

void Dx9SetPsConstant(Dx9Device& device, uint32_t place, const Vec4& value) {
    EdCheck(place < kD3DPixelConstants);
    float* known = device.shaders.constants.pixel[place];
    if (!std::memcmp(known, &value, sizeof value)) return;
    std::memcpy(known, &value, sizeof value);
    Dx9Check(device.direct3D->SetPixelShaderConstantF(place, {known, 4}));
}

void Dx9ResetShaderState(Dx9Device& device) {
    Dx9ShaderState& shaders = device.shaders;
    shaders.vertexShader = nullptr;
    shaders.pixelShader = nullptr;
    shaders.format = 0;
    Dx9ResetStates(device);
    Dx9Check(device.direct3D->SetPixelShaderConstantF(0, {shaders.constants.pixel[0], 4 * kD3DPixelConstants}));
    Dx9Check(device.direct3D->SetVertexShaderConstantF(0, {shaders.constants.vertex[0], 4 * kD3DVertexConstants}));
}

void Dx9DestroyShaderState(Dx9Device& device) {
    if (device.direct3D) Dx9UnbindShaders(device);
    device.shaders.materials.clear();
    device.shaders.cache = {};
}

void Dx9SetPlainState(Dx9Device& device) {
    Dx9UnbindShaders(device);
    Dx9ApplyRenderStates(device, {{D3DRS_SRCBLEND, D3DBLEND_SRCALPHA},
                                  {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA},
                                  {D3DRS_ALPHABLENDENABLE, 1},
                                  {D3DRS_CULLMODE, D3DCULL_NONE}});
    for (const auto& [state, value] :
         {Dx9StateValue{D3DRS_ZENABLE, 0}, {D3DRS_FOGENABLE, 0}, {D3DRS_COLORWRITEENABLE, 15}})
        Dx9SetRenderState(device, state, value);
    Dx9ApplySamplerStates(device, 0, {});
    Dx9ApplyStageStates(device, 0, {{D3DTSS_COLORARG2, D3DTA_DIFFUSE}, {D3DTSS_ALPHAOP, D3DTOP_MODULATE}});
    Dx9ApplyStageStates(device, 1, {});
}
