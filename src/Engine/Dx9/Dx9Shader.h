// Materials on the Direct3D 9 device. Each material is turned into passes when it is first needed.
#pragma once

#include <memory>
#include <unordered_map>

#include "Base/rtl/Hash.h"
#include "Engine/Dx/DxStage.h"
#include "Engine/Dx9/Dx9Fvf.h"
#include "Engine/Dx9/Dx9ShaderGen.h"

struct Dx9Device;

// A shader of the device and the constants that it reads.
struct Dx9Shader {
    D3DPtr<IDirect3DVertexShader9> vertexObject;  // null: this is a pixel shader
    D3DPtr<IDirect3DPixelShader9> pixelObject;    // null: this is a vertex shader
    Array<Dx9Constant> constants;
};

struct Dx9Pass : DxStagePass {
    uint32_t flags = 0;     // DxPassFlags
    uint32_t lighting = 0;  // how light is used: kDx9VsMainLight and the flags after it
    // For each output of the vertex shader: its Dx9TexCoordDesc, and the index of its texture transform in the model.
    // -1: no transform.
    std::vector<uint32_t> coords;
    std::vector<int32_t> transforms;
    std::shared_ptr<const Dx9Shader> vertexShader;  // null: one is generated
    std::shared_ptr<const Dx9Shader> pixelShader;   // null: the texture stages are used
};
using Dx9Material = std::vector<Dx9Pass>;  // no passes: the material can't be drawn

// Dx9ShaderBinaryCreate makes a material's passes from the shaders in its file, and Dx9MaterialFromStages from the
// texture stages that every material has.
Dx9Material Dx9ShaderBinaryCreate(Dx9Device& device, GrMaterialDescId material);
Dx9Material Dx9MaterialFromStages(Dx9Device& device, GrMaterialDescId material);

// Each shader is created once. Those from files are found again by their content, generated ones by their key.
struct Dx9ShaderCode {
    std::vector<uint32_t> tokens;
    // For each constant: its first register in the lower half, and the number of registers in the upper half.
    std::vector<uint32_t> registers;
    std::vector<std::string> names;
    bool operator==(const Dx9ShaderCode&) const = default;
    bool IsPixelShader() const { return tokens[0] >= 0xFFFF0000; }  // the first token is the version
};
struct Dx9VsCacheKey {
    uint32_t key = 0;  // Dx9VsKey
    DxFvf format = 0;
    uint32_t coordCount = 0;
    uint32_t coords[kDx9MostCoords] = {};  // Dx9TexCoordDesc
    bool operator==(const Dx9VsCacheKey&) const = default;
};
struct Dx9VsCacheKeyHash {
    size_t operator()(const Dx9VsCacheKey& key) const { return HashComputeBytes(&key, sizeof key); }
};
struct Dx9ShaderCache {
    struct Loaded {
        Dx9ShaderCode code;
        std::weak_ptr<const Dx9Shader> shader;
    };
    std::vector<Loaded> loaded;
    std::unordered_map<Dx9VsCacheKey, Dx9Shader, Dx9VsCacheKeyHash> generated;
    const std::pair<const Dx9VsCacheKey, Dx9Shader>* latest = nullptr;  // the entry of `generated` that was used last
};
// Returns null if the device refuses the shader.
std::shared_ptr<const Dx9Shader> Dx9ShaderCacheAddShader(Dx9Device& device, Dx9ShaderCode code);
const Dx9Shader& Dx9ShaderCacheGetVertexShader(Dx9Device& device, const Dx9VsCacheKey& key);

// The current values of the constant registers.
struct Dx9Registers {
    float vertex[kD3DVertexConstants][4] = {};
    float pixel[kD3DPixelConstants][4] = {};
};
void Dx9SetVsConstants(Dx9Device& device, uint32_t first, std::span<const float> values);
void Dx9SetPsConstant(Dx9Device& device, uint32_t registerNumber, const Vec4& value);

struct Dx9ShaderState {
    std::vector<std::unique_ptr<Dx9Material>> materials;  // by their ids
    Dx9ShaderCache cache;
    Dx9Registers constants;
    Array<Dx9Declaration> declarations;

    // The shaders and the vertex format that are currently bound.
    IDirect3DVertexShader9* vertexShader = nullptr;
    IDirect3DPixelShader9* pixelShader = nullptr;
    DxFvf format = 0;
};
const Dx9Material& Dx9GetMaterialObject(Dx9Device& device, GrMaterialDescId material);
void Dx9BeginPass(Dx9Device& device, const Dx9Pass& pass);  // sets the pass's states and pixel shader

// Binds the vertex shader for an item, and returns the constants that the shader reads.
std::span<const Dx9Constant> Dx9BindVertexShader(Dx9Device& device, const Dx9Pass& pass, const DxDrawItem& item,
                                                 const DxDrawLights& lights);
void Dx9SendVertexConstants(Dx9Device& device, const DxDrawItem& item, const Dx9Pass& pass, const DxDrawLights& lights,
                            std::span<const Dx9Constant> constants);
void Dx9SendPixelConstants(Dx9Device& device, const DxDrawItem& item, const DxDrawLights& lights,
                           const Dx9Shader& shader);
