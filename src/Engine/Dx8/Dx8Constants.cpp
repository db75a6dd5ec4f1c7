// The part of Dx8Shader.h that sends the shaders' constants to the device.
#include <cstring>

#include "Engine/Dx/DxView.h"
#include "Engine/Dx8/Dx8Dev.h"

namespace {

// The values of the built-in constants, for one draw call.
class Values {
public:
    Values(const Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass, const DxDrawLights& lights)
        : m_device(device), m_item(item) {
        SetLights(lights);
        SetTextureTransforms(pass);
        Set(kDx8HazeColor, device.haze.color);
        Set(kDx8HazeParams, device.haze.params);
        Set(kDx8HazeHeight, device.haze.height);
        Set(kDx8Color, DxColorOf(device.states.render.values[D3DRS_TEXTUREFACTOR]));
        Set(kDx8Numbers, {0, 0.5f, 1, 2});
        Set(kDx8Half, {0.5f, 0.5f, 0.5f, 0.5f});
        Set(kDx8One, {1, 1, 1, 1});
        // Bone indices arrive as fractions of 255, and each bone has three registers, so the factor should be 3 * 255.
        // It is slightly larger, because the address register rounds down.
        constexpr float kBoneScale = 768;
        Set(kDx8BoneScale, {kBoneScale, kBoneScale, kBoneScale, kBoneScale});
    }

    void SetMatrices(uint32_t uses) {
        const DxBatchView& batch = m_device.batchView;
        const GrMatrix4x4 world = DxWorldOf(m_device, m_item);
        if (uses & kDx8UsesWorldViewProj) Set(kDx8WorldViewProj, DxMultiply(world, batch.viewProjection), 4);
        if (uses & kDx8UsesWorld) Set(kDx8World, world, 3);
        if (uses & kDx8UsesView) Set(kDx8View, batch.camera.view, 3);
        if (uses & kDx8UsesWorldView) Set(kDx8WorldView, DxMultiply(world, batch.camera.view), 3);
        if (uses & kDx8UsesViewProj) Set(kDx8ViewProj, batch.viewProjection, 4);
        if (uses & kDx8UsesCamera) Set(kDx8Camera, batch.camera.position);
    }

    Vec4 Get(uint32_t id) const {
        if (id < kDx8BuiltInConstants) return m_values[id];
        const Vec4* own = DxFindConstant(m_device, *m_item.draw, id - kDx8BuiltInConstants);
        return own ? *own : Vec4{};
    }

private:
    void Set(uint32_t id, const Vec4& value) { m_values[id] = value; }
    // Shaders need the transpose of the graphics layer's matrices.
    void Set(uint32_t id, const GrMatrix4x4& matrix, uint32_t rows) {
        for (uint32_t row = 0; row < rows; ++row)
            Set(id + row, {matrix.m[0][row], matrix.m[1][row], matrix.m[2][row], matrix.m[3][row]});
    }

    void SetLights(const DxDrawLights& lights) {
        Set(kDx8LightAmbient, {lights.ambient.x, lights.ambient.y, lights.ambient.z, 1});
        for (uint32_t i = 0; i < lights.directionalCount; ++i) {
            const DxLight& light = *lights.directional[i];
            Set(kDx8LightDir + i, {light.place.x, light.place.y, light.place.z, 0});
            Set(kDx8LightDirDiffuse + i, light.diffuse);
        }
        for (uint32_t i = 0; i < lights.pointCount; ++i) {
            const DxLight& light = *lights.point[i];
            Set(kDx8LightPoint + i, {light.place.x, light.place.y, light.place.z, light.range / kDxLightFalloff});
            Set(kDx8LightPointDiffuse + i, {light.diffuse.x, light.diffuse.y, light.diffuse.z, light.range});
        }
    }

    void SetTextureTransforms(const Dx8Pass& pass) {
        Dx8TextureTransforms transforms;
        Dx8GetTextureTransforms(m_device, m_item, pass, transforms);
        for (uint32_t i = 0; i < pass.coords.size(); ++i)
            if (pass.coords[i].transform) Set(kDx8TexTransform + 4 * i, transforms[i], 4);
    }

    const Dx8Device& m_device;
    const DxDrawItem& m_item;
    Vec4 m_values[kDx8BuiltInConstants] = {};
};

// Updates our copy of the registers' values. Returns false if nothing has changed, and so nothing has to be sent.
bool Update(float* known, std::span<const float> values) {
    if (!std::memcmp(known, values.data(), values.size_bytes())) return false;
    std::memcpy(known, values.data(), values.size_bytes());
    return true;
}

void SetVertexConstants(Dx8Device& device, uint32_t first, std::span<const float> values) {
    EdCheck(first + values.size() / 4 <= kD3DVertexConstants8);
    if (Update(device.shaders.vertexConstants[first], values))
        DxAssertOk(device.GetInterface().SetVertexShaderConstant(first, values));
}

// Sends consecutive registers in one call.
void SendVertexConstants(Dx8Device& device, const Values& values, const Array<Dx8Constant>& constants) {
    Vec4 run[kDx8BuiltInConstants];
    for (uint32_t i = 0; i < constants.Count();) {
        const uint32_t first = constants[i].registerNumber;
        uint32_t count = 0;
        for (; i < constants.Count() && constants[i].registerNumber == first + count; ++i)
            run[count++] = values.Get(constants[i].id);
        SetVertexConstants(device, first, {&run[0].x, size_t{4} * count});
    }
}

void SendBones(Dx8Device& device, const DxDrawItem& item) {
    constexpr size_t kMostBones = (kD3DVertexConstants8 - kDx8Bones) / 3;
    const std::span<const GrMatrix> bones = device.layer.modelGetTransforms(item.draw->model, item.draw->part);
    EdCheck(!bones.empty());
    float rows[kMostBones][12];
    const size_t count = std::min(bones.size(), kMostBones);
    for (size_t i = 0; i < count; ++i) std::copy_n(bones[i].m[0], 12, rows[i]);
    SetVertexConstants(device, kDx8Bones, {rows[0], 12 * count});
}

}  // namespace

void Dx8SetUpShaders(Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass, const DxDrawLights& lights,
                     bool hasVertexShader) {
    if (!hasVertexShader && !pass.pixelProgram) return;
    Values values(device, item, pass, lights);
    if (hasVertexShader) {
        const DxFvf format = item.geometry.format;
        const uint32_t descFlags = item.material->descFlags;
        const bool hasNormal = format & D3DFVF_NORMAL;
        const bool hasHaze = device.haze.isOn && !(item.draw->materialFlags & kGrMaterialIgnoresHaze);
        Dx8VsKey key{.format = format,
                     .haze = !hasHaze                ? Dx8Haze::kNone
                             : device.haze.hasHeight ? Dx8Haze::kHeight
                                                     : Dx8Haze::kDistance,
                     .directionalLights = hasNormal ? lights.directionalCount : 0,
                     .pointLights = hasNormal ? lights.pointCount : 0,
                     .hasSecondColor = hasNormal && descFlags & kGrDescTwoLights,
                     .isFarthest = (descFlags & kGrDescFarthest) != 0,
                     .program = pass.vertexProgram};
        std::ranges::copy(pass.coords, key.stages);
        const Dx8Shader& shader = Dx8GetVertexShader(device, key);
        Dx8BindVertexShader(device, shader.handle);
        values.SetMatrices(shader.uses);
        SendVertexConstants(device, values, shader.constants);
        if (DxFvfIsSkinned(format)) SendBones(device, item);
    }
    if (!pass.pixelProgram) return;
    const Dx8Shader& shader = Dx8GetPixelShader(device, pass.pixelProgram);
    values.SetMatrices(shader.uses);
    for (const Dx8Constant& constant : shader.constants) {
        const Vec4 value = values.Get(constant.id);
        const std::span<const float> floats(&value.x, 4);
        if (Update(device.shaders.pixelConstants[constant.registerNumber], floats))
            DxAssertOk(device.GetInterface().SetPixelShaderConstant(constant.registerNumber, floats));
    }
}

void Dx8GetTextureTransforms(const Dx8Device& device, const DxDrawItem& item, const Dx8Pass& pass,
                             Dx8TextureTransforms& transforms) {
    uint32_t takesThree[kDx8MostStages] = {};
    bool hasAny = false;
    for (size_t i = 0; i < pass.coords.size(); ++i) {
        transforms[i] = kDxIdentity;
        // Only generated coordinates have three components. D3DTSS_TCI_CAMERASPACENORMAL is their lowest source.
        takesThree[i] = pass.coords[i].source >= D3DTSS_TCI_CAMERASPACENORMAL;
        hasAny |= pass.transforms[i] != -1;
    }
    if (!hasAny) return;
    const std::span<const GrMatrix4x4> own =
        device.layer.modelGetTextureTransforms(item.draw->model, pass.transforms, {takesThree, pass.coords.size()});
    for (size_t i = 0; i < pass.coords.size(); ++i)
        if (pass.transforms[i] != -1) transforms[i] = own[i];
}
