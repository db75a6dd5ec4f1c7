// The part of Dx9Shader.h that creates shaders, and finds those that already exist.
#include <algorithm>
#include <cstring>
#include <string_view>

#include "Base/rtl/Log.h"
#include "Engine/Dx9/Dx9Dev.h"

namespace {

constexpr struct {
    std::string_view name;
    uint32_t id;
    uint32_t count = 1;  // if above 1, there are several constants, whose names end in a number
} kBuiltIns[] = {
    {"grProjection", kDx9Projection},
    {"grView", kDx9View},
    {"grViewProj", kDx9ViewProj},
    {"grWorld", kDx9World},
    {"grWorldView", kDx9WorldView},
    {"grWorldViewProj", kDx9WorldViewProj},
    {"grLightAmbient", kDx9LightAmbient},
    {"grLightDirDiffuse", kDx9LightDirDiffuse, 8},
    {"grLightDirDir", kDx9LightDirDir, 8},
    {"grLightPtDiffuse", kDx9LightPtDiffuse, 8},
    {"grLightPtPos", kDx9LightPtPos, 8},
    {"grTexTrans", kDx9TexTrans, 8},
    {"grCameraPosition", kDx9CameraPosition},
    {"grModelColor", kDx9ModelColor},
    {"grTime", kDx9Time},
    {"grHazeColor", kDx9HazeColor},
    {"grHazeHeight", kDx9HazeHeight},
    {"grHazeParams", kDx9HazeParams},
    {"grBones", kDx9Bones},
};

uint32_t ConstantId(const Dx9Device& device, const std::string& name, uint32_t registers) {
    for (const auto& row : kBuiltIns) {
        if (!name.starts_with(row.name)) continue;
        std::string_view rest = std::string_view(name).substr(row.name.size());
        if (row.count == 1 && rest.empty()) return row.id;
        if (row.count > 1 && rest.size() == 1 && rest[0] >= '0' && rest[0] < char('0' + row.count))
            return row.id + uint32_t(rest[0] - '0');
    }
    return kDx9BuiltInConstants + device.layer.materialConstRegister(name.c_str(), registers);
}

// Simplifies a shader that the device has refused: removes one light from its key or, if there are no lights left, the
// haze. Returns false if there is nothing left to remove.
bool Simplify(uint32_t& key) {
    if (Dx9VsPointLights(key)) {
        key -= kDx9VsPoint;
    } else if (Dx9VsDirectionalLights(key)) {
        key -= kDx9VsDirectional;
    } else if ((key & kDx9VsHaze) != kDx9VsNoHaze) {
        key = (key & ~uint32_t(kDx9VsHaze)) | kDx9VsNoHaze;
    } else {
        return false;
    }
    return true;
}

void Generate(Dx9Device& device, Dx9VsCacheKey cacheKey, Dx9Shader& shader) {
    static Array<uint32_t> s_tokens(64);
    do {
        IDirect3DVertexShader9* object = nullptr;
        bool fits = Dx9ShaderGenerate(s_tokens, shader.constants, cacheKey.key, cacheKey.format,
                                      {cacheKey.coords, cacheKey.coordCount}, device.boneMatrices);
        if (fits && !D3DFailed(device.GetInterface().CreateVertexShader({s_tokens.Data(), s_tokens.Count()}, object))) {
            shader.vertexObject.reset(object);
            return;
        }
        LogPrintf(kLogProblem, "Failed to create vertex shader, reducing complexity.\n");
    } while (Simplify(cacheKey.key));
}

}  // namespace

std::shared_ptr<const Dx9Shader> Dx9ShaderCacheAddShader(Dx9Device& device, Dx9ShaderCode code) {
    auto& loaded = device.shaders.cache.loaded;
    std::erase_if(loaded, [](const auto& entry) { return entry.shader.expired(); });
    for (const auto& entry : loaded)
        if (entry.code == code) return entry.shader.lock();

    auto shader = std::make_shared<Dx9Shader>();
    if (code.IsPixelShader()) {
        IDirect3DPixelShader9* object = nullptr;
        if (D3DFailed(device.GetInterface().CreatePixelShader(code.tokens, object))) return nullptr;
        shader->pixelObject.reset(object);
    } else {
        IDirect3DVertexShader9* object = nullptr;
        if (D3DFailed(device.GetInterface().CreateVertexShader(code.tokens, object))) return nullptr;
        shader->vertexObject.reset(object);
    }
    for (size_t i = 0; i < code.names.size(); ++i) {
        uint32_t first = code.registers[i] & 0xFFFF, count = code.registers[i] >> 16;
        shader->constants.Add(ConstantId(device, code.names[i], count), uint16_t(first), uint16_t(count));
    }
    // Constants are sent in this order. If two share a register, the one with the higher id wins.
    std::ranges::sort(shader->constants, {}, &Dx9Constant::id);
    loaded.push_back({std::move(code), shader});
    return shader;
}

const Dx9Shader& Dx9ShaderCacheGetVertexShader(Dx9Device& device, const Dx9VsCacheKey& key) {
    Dx9ShaderCache& cache = device.shaders.cache;
    if (cache.latest && cache.latest->first == key) return cache.latest->second;
    auto [at, isNew] = cache.generated.try_emplace(key);
    if (isNew) Generate(device, key, at->second);
    cache.latest = &*at;
    return at->second;
}
