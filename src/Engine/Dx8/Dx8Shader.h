// Materials on the Direct3D 8 device. Each material is turned into passes when it is first needed. A pass has states,
// the material's own shader programs, and a generated vertex shader if the device can't transform the vertices by
// itself.
#pragma once

#include <unordered_map>

#include "Base/rtl/Hash.h"
#include "Engine/Dx/DxStage.h"
#include "Engine/Dx8/Dx8ShaderGen.h"

struct Dx8Device;

struct Dx8Pass : DxStagePass {
    std::vector<Dx8VsKey::Stage> coords;  // the source of each stage's texture coordinates
    std::vector<int32_t> transforms;      // each stage's texture transform, may include kDxTransformBump; -1: none
    uint32_t endStageFlags = 0;           // GrStageFlags of the record that ends the pass
    uint32_t depthBias = 0;               // D3DRS_ZBIAS
    GrPixelProgramId pixelProgram;        // none: the texture stages are used
    GrVertexProgramId vertexProgram;      // none: a shader is generated when one is needed
};
using Dx8Material = std::vector<Dx8Pass>;  // no passes: the material can't be drawn

// A shader of the device and the constants that it reads.
struct Dx8Shader {
    uint32_t handle = 0;
    Array<Dx8Constant> constants;  // sorted by register
    uint32_t uses = 0;             // Dx8Use
};
struct Dx8VsKeyHash {
    size_t operator()(const Dx8VsKey& key) const { return HashComputeBytes(&key, sizeof key); }
};

struct Dx8ShaderState {
    std::vector<std::unique_ptr<Dx8Material>> materials;  // by their ids
    std::unordered_map<Dx8VsKey, Dx8Shader, Dx8VsKeyHash> vertexShaders;
    std::unordered_map<uint32_t, Dx8Shader> pixelShaders;  // by the ids of their programs

    // The current values of the constant registers.
    float vertexConstants[kD3DVertexConstants8][4] = {};
    float pixelConstants[kD3DPixelConstants8][4] = {};

    // The shaders that are currently bound.
    uint32_t vertexShader = 0;  // a handle, or a vertex format
    uint32_t pixelShader = 0;
};

const Dx8Material& Dx8GetMaterial(Dx8Device& device, GrMaterialDescId material);
void Dx8ApplyPass(Dx8Device& device, const Dx8Pass& pass, bool hasVertexShader);
void Dx8BindVertexShader(Dx8Device& device, uint32_t shaderOrFormat);

// Binds the vertex shader for an item, if it has one, and sends the constants that its shaders read. The view and the
// item's states must be set before.
void Dx8SetUpShaders(Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass, const DxDrawLights& lights,
                     bool hasVertexShader);
const Dx8Shader& Dx8GetVertexShader(Dx8Device& device, const Dx8VsKey& key);
const Dx8Shader& Dx8GetPixelShader(Dx8Device& device, GrPixelProgramId program);

// One matrix for each stage. Stages without a transform have the identity.
using Dx8TextureTransforms = GrMatrix4x4[kDx8MostStages];
void Dx8GetTextureTransforms(const Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass,
                             Dx8TextureTransforms& transforms);
