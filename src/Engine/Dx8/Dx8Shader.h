// Materials on a Direct3D 8 device. Each becomes passes once, and is then only applied: its states, the programs that
// it brings, and for vertices that the device can't transform itself, a shader with its constants.
#pragma once

#include <unordered_map>

#include "Base/rtl/Hash.h"
#include "Engine/Dx/DxStage.h"
#include "Engine/Dx8/Dx8ShaderGen.h"

struct Dx8Device;

struct Dx8Pass : DxStagePass {
    std::vector<Dx8VsKey::Stage> coords;  // of each stage
    std::vector<int32_t> transforms;      // of these, with kDxTransformBump; -1: none
    uint32_t endFlags = 0;                // GrStageFlags
    uint32_t depthBias = 0;
    GrPixelProgramId pixelProgram;    // none: the stages do it
    GrVertexProgramId vertexProgram;  // none: a shader is generated when one is needed
};
using Dx8Material = std::vector<Dx8Pass>;  // without passes it can't be drawn

// A shader of the device and the constants that it reads.
struct Dx8Shader {
    uint32_t handle = 0;
    Array<Dx8Constant> constants;  // by their registers
    uint32_t uses = 0;             // Dx8Use
};
struct Dx8VsKeyHash {
    size_t operator()(const Dx8VsKey& key) const { return HashComputeBytes(&key, sizeof key); }
};

struct Dx8ShaderState {
    std::vector<std::unique_ptr<Dx8Material>> materials;  // by their ids
    std::unordered_map<Dx8VsKey, Dx8Shader, Dx8VsKeyHash> vertexShaders;
    std::unordered_map<uint32_t, Dx8Shader> pixelShaders;  // by the ids of their programs

    // Constant registers, as the device has them.
    float vertexConstants[kD3DVertexConstants8][4] = {};
    float pixelConstants[kD3DPixelConstants8][4] = {};

    // What is bound.
    uint32_t vertexShader = 0;  // or a vertex format
    uint32_t pixelShader = 0;
};

const Dx8Material& Dx8GetMaterial(Dx8Device& device, GrMaterialDescId material);
void Dx8ApplyPass(Dx8Device& device, const Dx8Pass& pass, bool hasVertexShader);
void Dx8BindVertices(Dx8Device& device, uint32_t shaderOrFormat);

// Binds the vertex shader for one drawing, if it has one, and sends all that its shaders read. The view and the item's
// states are set.
void Dx8SetUpShaders(Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass, const DxDrawLights& lights,
                     bool hasVertexShader);
const Dx8Shader& Dx8GetVertexShader(Dx8Device& device, const Dx8VsKey& key);
const Dx8Shader& Dx8GetPixelShader(Dx8Device& device, GrPixelProgramId program);

// For each stage whose coordinates have a transform.
using Dx8TextureTransforms = GrMatrix4x4[kDx8MostStages];
void Dx8GetTextureTransforms(const Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass,
                             Dx8TextureTransforms& transforms);
