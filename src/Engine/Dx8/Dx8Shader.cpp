#include "Engine/Dx8/Dx8Shader.h"

#include <type_traits>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"
#include "Engine/Dx8/Dx8Dev.h"

namespace {

static_assert(std::has_unique_object_representations_v<Dx8VsKey>);  // Dx8VsKeyHash reads its bytes

uint32_t CoordSourceOf(int32_t coordSet) {
    constexpr uint32_t kSetMask = 7;  // there are eight coordinate sets
    if (coordSet >= 0) return uint32_t(coordSet) & kSetMask;
    if (coordSet == kGrStageCoordsFromPosition) return D3DTSS_TCI_CAMERASPACEPOSITION;
    if (coordSet == kGrStageCoordsFromNormal) return D3DTSS_TCI_CAMERASPACENORMAL;
    return D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR;
}

Dx8VsKey::Stage CoordsOf(const GrStageRecord& record, uint32_t index) {
    if (record.texture < 0) return {index, D3DTTFF_DISABLE};
    const uint32_t source = CoordSourceOf(record.coordSet);
    if (DxIsProjected(record)) return {source, D3DTTFF_COUNT3 | D3DTTFF_PROJECTED};
    return {source, record.transform < 0 ? D3DTTFF_DISABLE : D3DTTFF_COUNT2};
}

// Asks the device whether it can combine the pass's textures.
bool IsAccepted(Dx8Device& device, const Dx8Pass& pass) {
    Dx8ApplyPass(device, pass, bool(pass.vertexProgram));
    uint32_t neededPasses = 0;
    const D3DResult result = device.GetInterface().ValidateDevice(neededPasses);
    if (result == D3DERR_DEVICELOST) device.isLost = true;
    return !D3DFailed(result) && neededPasses < 2;
}

std::optional<Dx8Pass> Compile(Dx8Device& device, std::span<const GrStageRecord> records, uint32_t descFlags,
                               uint32_t index) {
    const GrStageRecord& end = records.back();
    const uint32_t caps = device.adapter.caps;
    if (end.vertexProgram && !(caps & kDxVertexShader11)) return {};
    if (end.pixelProgram && !(caps & kDxPixelShader11)) return {};

    Dx8Pass pass;
    if (!DxCompileStages(device, records, descFlags, pass)) return {};
    for (const GrStageRecord& record : records.first(records.size() - 1)) {
        const uint32_t stage = uint32_t(pass.coords.size());
        pass.coords.push_back(CoordsOf(record, stage));
        pass.transforms.push_back(DxTextureTransformIndexOf(record));
        // Refuses a texture transform in later stages, because only the first ones have registers for it.
        if (pass.coords.back().transform && stage >= kDx8MostTextureTransforms) return {};
    }
    pass.endStageFlags = end.flags;
    const bool isWireframe = end.flags & kGrStageWireframe;
    pass.depthBias = isWireframe ? index : 0;  // lies in front of the earlier passes
    pass.pixelProgram = end.pixelProgram;
    pass.vertexProgram = end.vertexProgram;
    constexpr size_t kSimple = 2;  // every device can draw a pass with this many records
    if (records.size() > kSimple && !IsAccepted(device, pass)) return {};
    return pass;
}

void BindPixelShader(Dx8Device& device, uint32_t shader) {
    if (Assign(device.shaders.pixelShader, shader)) DxAssertOk(device.GetInterface().SetPixelShader(shader));
}

// The fields of a vertex, in their order in memory.
std::vector<D3DVertexInput> InputsOf(DxFvf format) {
    std::vector<D3DVertexInput> inputs = {{D3DVSDE_POSITION, D3DDECLTYPE_FLOAT3}};
    if (DxFvfIsSkinned(format)) inputs.push_back({D3DVSDE_BLENDINDICES, D3DDECLTYPE_D3DCOLOR});
    if (format & D3DFVF_NORMAL) inputs.push_back({D3DVSDE_NORMAL, D3DDECLTYPE_FLOAT3});
    if (format & D3DFVF_DIFFUSE) inputs.push_back({D3DVSDE_DIFFUSE, D3DDECLTYPE_D3DCOLOR});
    for (uint32_t set = 0; set < DxFvfTextureCount(format); ++set)
        inputs.push_back({D3DVertexRegister(D3DVSDE_TEXCOORD0 + set), D3DDECLTYPE_FLOAT2});
    return inputs;
}

void LogRefusal(const Dx8VsKey& key) {
    LogPrintf(kLogProblem,
              "Error creating shader: 0x%x fvf, %u dir lights, %u point lights, haze mode: %u, dual light: %s, "
              "skinned: %s",
              key.format, key.directionalLights, key.pointLights, uint32_t(key.haze),
              key.hasSecondColor ? "true" : "false", DxFvfIsSkinned(key.format) ? "true" : "false");
    const auto& s = key.stages;
    LogPrintf(kLogProblem, "[0x%x 0x%x] [0x%x 0x%x] [0x%x 0x%x] [0x%x 0x%x] [0x%x 0x%x] [0x%x 0x%x] [0x%x 0x%x] ",
              s[0].source, s[0].transform, s[1].source, s[1].transform, s[2].source, s[2].transform, s[3].source,
              s[3].transform, s[4].source, s[4].transform, s[5].source, s[5].transform, s[6].source, s[6].transform);
}

// Creates a shader, with fewer lights if it is too complex for the device. The last directional light always stays.
void Create(Dx8Device& device, Dx8VsKey key, Dx8Shader& shader) {
    const std::vector<D3DVertexInput> inputs = InputsOf(key.format);
    for (;;) {
        Dx8ShaderCode code = !key.program ? Dx8ShaderGenerate(key)
                                          : Dx8ShaderLink(key, device.layer.vertexProgramGet(key.program),
                                                          device.layer.materialConstRegister);
        const D3DResult result =
            device.GetInterface().CreateVertexShader(inputs, {code.tokens.Data(), code.tokens.Count()}, shader.handle);
        if (!D3DFailed(result)) {
            shader.constants = std::move(code.constants);
            shader.uses = code.uses;
            return;
        }
        if (key.pointLights) {
            --key.pointLights;
        } else if (key.directionalLights >= 2) {
            --key.directionalLights;
        } else {
            LogRefusal(key);
            DxAssertOk(result);  // ends the program
        }
    }
}

void DeletePixelShader(Dx8Device& device, const Dx8Shader& shader) {
    if (device.shaders.pixelShader == shader.handle) BindPixelShader(device, 0);
    DxAssertOk(device.GetInterface().DeletePixelShader(shader.handle));
}
void DeleteVertexShader(Dx8Device& device, const Dx8Shader& shader) {
    // The device keeps using the deleted shader until the next item binds its own. Without this line, that item would
    // bind nothing if its shader got the same handle.
    if (device.shaders.vertexShader == shader.handle) device.shaders.vertexShader = 0;
    DxAssertOk(device.GetInterface().DeleteVertexShader(shader.handle));
}

}  // namespace

const Dx8Material& Dx8GetMaterial(Dx8Device& device, GrMaterialDescId material) {
    auto& made = DxFindOrAddEntry(device, device.shaders.materials, material);
    if (made) return *made;
    made = std::make_unique<Dx8Material>(DxCompileMaterial<Dx8Pass>(
        device, material, [&](std::span<const GrStageRecord> records, uint32_t descFlags, uint32_t index) {
            return Compile(device, records, descFlags, index);
        }));
    return *made;
}

void Dx8ApplyPass(Dx8Device& device, const Dx8Pass& pass, bool hasVertexShader) {
    DxApplyStages(device, pass);
    for (uint32_t i = 0; i < kDx8MostStages; ++i) {
        const auto [source, transform] = i < pass.coords.size() ? pass.coords[i] : Dx8VsKey::Stage{i, D3DTTFF_DISABLE};
        if (hasVertexShader) {
            // The shader computes and transforms the coordinates, but the device divides them.
            DxSetStageState(device, i, D3DTSS_TEXTURETRANSFORMFLAGS, transform & D3DTTFF_PROJECTED);
        } else {
            DxSetStageState(device, i, D3DTSS_TEXCOORDINDEX, source);
            DxSetStageState(device, i, D3DTSS_TEXTURETRANSFORMFLAGS, transform);
        }
    }
    DxSetRenderState(device, D3DRS_ZBIAS, pass.depthBias);
    DxApplyHazeColor(device, pass.hazeColor);
    BindPixelShader(device, pass.pixelProgram ? Dx8GetPixelShader(device, pass.pixelProgram).handle : 0);
}

void Dx8BindVertexShader(Dx8Device& device, uint32_t shaderOrFormat) {
    if (Assign(device.shaders.vertexShader, shaderOrFormat))
        DxAssertOk(device.GetInterface().SetVertexShader(shaderOrFormat));
}

const Dx8Shader& Dx8GetVertexShader(Dx8Device& device, const Dx8VsKey& key) {
    auto [at, isNew] = device.shaders.vertexShaders.try_emplace(key);
    if (isNew) {
        Create(device, key, at->second);
        if (key.program) device.layer.idMarkCopied(device.id, GrIdType::kVertexProgram, key.program.value);
    }
    return at->second;
}

const Dx8Shader& Dx8GetPixelShader(Dx8Device& device, GrPixelProgramId program) {
    auto [at, isNew] = device.shaders.pixelShaders.try_emplace(program.value);
    Dx8Shader& shader = at->second;
    if (isNew) {
        Dx8ShaderCode code =
            Dx8ShaderLinkPixel(device.layer.pixelProgramGet(program), device.layer.materialConstRegister);
        DxAssertOk(device.GetInterface().CreatePixelShader({code.tokens.Data(), code.tokens.Count()}, shader.handle));
        shader.constants = std::move(code.constants);
        shader.uses = code.uses;
        device.layer.idMarkCopied(device.id, GrIdType::kPixelProgram, program.value);
    }
    return shader;
}

uint32_t Dx8Device::GetPassCount(GrMaterialDescId material) { return uint32_t(Dx8GetMaterial(*this, material).size()); }

void Dx8Device::ReleaseObject(GrIdType type, uint32_t id) {
    if (type == GrIdType::kMaterialDesc) {
        if (id < shaders.materials.size()) shaders.materials[id] = nullptr;
        return;
    }
    EdCheck(type == GrIdType::kPixelProgram || type == GrIdType::kVertexProgram);
    if (type == GrIdType::kPixelProgram) {
        const auto found = shaders.pixelShaders.find(id);
        if (found == shaders.pixelShaders.end()) return;
        DeletePixelShader(*this, found->second);
        shaders.pixelShaders.erase(found);
        return;
    }
    std::erase_if(shaders.vertexShaders, [&](const auto& entry) {
        const bool isOfProgram = entry.first.program.value == id;
        if (isOfProgram) DeleteVertexShader(*this, entry.second);
        return isOfProgram;
    });
}

void Dx8Device::ReleaseMaterialsAndShaders() {
    for (const auto& [key, shader] : shaders.vertexShaders) DeleteVertexShader(*this, shader);
    for (const auto& [program, shader] : shaders.pixelShaders) DeletePixelShader(*this, shader);
    shaders.vertexShaders.clear();
    shaders.pixelShaders.clear();
    shaders.materials.clear();
}

void Dx8Device::SendDefaultStates() {
    shaders.vertexShader = shaders.pixelShader = 0;
    DxResetStates(*this);
    DxAssertOk(GetInterface().SetPixelShaderConstant(0, {shaders.pixelConstants[0], 4 * kD3DPixelConstants8}));
    DxAssertOk(GetInterface().SetVertexShaderConstant(0, {shaders.vertexConstants[0], 4 * kD3DVertexConstants8}));
    ApplyHaze();
}

void Dx8Device::SetPlainState() {
    BindPixelShader(*this, 0);
    DxSetPlainStates(*this);
}
