// The part of Dx9Shader.h that sends the shaders' constants to the device.
#include <algorithm>
#include <cstring>

#include "Base/rtl/Time.h"
#include "Engine/Dx/DxView.h"
#include "Engine/Dx9/Dx9Dev.h"

namespace {

// The time in seconds, which starts again every eight hours. Larger numbers would have too little precision for
// fractions of a second.
Vec4 TimeValue() {
    constexpr uint64_t kEightHours = 288'000'000'000;  // in units of 100 ns
    const float seconds = float(double(TimeGetFileTime() % kEightHours) * 1e-7);
    return {seconds, seconds, seconds, seconds};
}

class Sender {
public:
    Sender(Dx9Device& device, const DxDrawItem& item, const Dx9Pass& pass, const DxDrawLights& lights)
        : m_device(device), m_item(item), m_pass(pass), m_lights(lights) {}

    void Send(const Dx9Constant& constant) {
        const uint32_t id = constant.id;
        const DxBatchView& batch = m_device.batchView;
        const DxHaze& haze = m_device.haze;
        if (id >= kDx9BuiltInConstants) {
            // A register without a value keeps its old one. For pixel shaders, such registers become 0.
            const Vec4* value = DxFindConstant(m_device, *m_item.draw, id - kDx9BuiltInConstants);
            if (value) Send(constant, *value);
            return;
        }
        // Transforms and lights have an id for each output or light, up to the next constant's.
        if (id >= kDx9TexTrans && id < kDx9CameraPosition) return SendTextureTransform(constant, id - kDx9TexTrans);
        if (id >= kDx9LightDirDiffuse && id < kDx9TexTrans) return Send(constant, LightValue(id));
        switch (id) {
            case kDx9Projection: return Send(constant, batch.camera.projection);
            case kDx9View: return Send(constant, batch.camera.view);
            case kDx9ViewProj: return Send(constant, batch.viewProjection);
            case kDx9World: return Send(constant, World());
            case kDx9WorldView: return Send(constant, DxMultiply(World(), batch.camera.view));
            case kDx9WorldViewProj: return Send(constant, DxMultiply(World(), batch.viewProjection));
            case kDx9LightAmbient: return Send(constant, m_lights.ambient);
            case kDx9CameraPosition: return Send(constant, batch.camera.position);
            case kDx9ModelColor: return Send(constant, DxColorOf(m_item.draw->color));
            case kDx9Time: return Send(constant, TimeValue());
            case kDx9HazeColor: return Send(constant, haze.color);
            case kDx9HazeHeight: return Send(constant, haze.height);
            case kDx9HazeParams: return Send(constant, haze.params);
            case kDx9Bones: return SendBones(constant);
            default: break;
        }
    }

private:
    void Send(const Dx9Constant& constant, const Vec4& value) {
        Dx9SetVsConstants(m_device, constant.first, {&value.x, 4});
    }
    // Shaders need the transpose of the graphics layer's matrices.
    void Send(const Dx9Constant& constant, const GrMatrix4x4& matrix) {
        float rows[4][4];
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column) rows[row][column] = matrix.m[column][row];
        Dx9SetVsConstants(m_device, constant.first, {rows[0], 4 * size_t{std::min<uint32_t>(constant.count, 4)}});
    }

    std::span<const GrMatrix> Bones() const {
        return m_device.layer.modelGetTransforms(m_item.draw->model, m_item.draw->part);
    }
    GrMatrix4x4 World() const { return DxWorldOf(m_device, m_item); }
    void SendBones(const Dx9Constant& constant) {
        static Array<float> s_rows(1024);
        s_rows.Clear();
        const std::span<const GrMatrix> bones = Bones();
        for (const GrMatrix& bone : bones.first(std::min<size_t>(bones.size(), constant.count / 3)))
            s_rows.Append(bone.m[0], 12);
        Dx9SetVsConstants(m_device, constant.first, {s_rows.Data(), s_rows.Count()});
    }

    Vec4 LightValue(uint32_t id) const {
        constexpr uint32_t kIdsPerKind = 8;
        const uint32_t index = (id - kDx9LightDirDiffuse) % kIdsPerKind;
        const bool isPoint = id >= kDx9LightPtDiffuse;
        if (index >= (isPoint ? m_lights.pointCount : m_lights.directionalCount)) return {};
        const DxLight& light = isPoint ? *m_lights.point[index] : *m_lights.directional[index];
        // A point light's strength is its range * kStrength / distance, and 0 beyond the range.
        constexpr float kStrength = 1 / kDxLightFalloff;
        switch (id - index) {
            case kDx9LightDirDiffuse: return light.diffuse;
            case kDx9LightDirDir: return {light.place.x, light.place.y, light.place.z, 0};
            case kDx9LightPtDiffuse: return {light.diffuse.x, light.diffuse.y, light.diffuse.z, light.range};
            case kDx9LightPtPos:
            default: return {light.place.x, light.place.y, light.place.z, light.range * kStrength};
        }
    }

    void SendTextureTransform(const Dx9Constant& constant, uint32_t output) {
        if (output >= m_pass.transforms.size() || m_pass.transforms[output] == -1) return;
        if (m_textureTransforms.empty()) {
            uint32_t takesThree[kDx9MostCoords];
            for (size_t i = 0; i < m_pass.coords.size(); ++i) takesThree[i] = m_pass.coords[i] & kDx9CoordTransform3;
            m_textureTransforms = m_device.layer.modelGetTextureTransforms(m_item.draw->model, m_pass.transforms,
                                                                           {takesThree, m_pass.coords.size()});
        }
        Send(constant, m_textureTransforms[output]);
    }

    Dx9Device& m_device;
    const DxDrawItem& m_item;
    const Dx9Pass& m_pass;
    const DxDrawLights& m_lights;
    std::span<const GrMatrix4x4> m_textureTransforms;
};

}  // namespace

void Dx9SetVsConstants(Dx9Device& device, uint32_t first, std::span<const float> values) {
    EdCheck(values.size() % 4 == 0 && first + values.size() / 4 <= kD3DVertexConstants);
    float* known = device.shaders.constants.vertex[0] + 4 * size_t{first};
    if (!std::memcmp(known, values.data(), values.size_bytes())) return;
    std::memcpy(known, values.data(), values.size_bytes());
    DxAssertOk(device.GetInterface().SetVertexShaderConstantF(first, values));
}

void Dx9SetPsConstant(Dx9Device& device, uint32_t registerNumber, const Vec4& value) {
    EdCheck(registerNumber < kD3DPixelConstants);
    float* known = device.shaders.constants.pixel[registerNumber];
    if (!std::memcmp(known, &value, sizeof value)) return;
    std::memcpy(known, &value, sizeof value);
    DxAssertOk(device.GetInterface().SetPixelShaderConstantF(registerNumber, {known, 4}));
}

void Dx9SendVertexConstants(Dx9Device& device, const DxDrawItem& item, const Dx9Pass& pass, const DxDrawLights& lights,
                            std::span<const Dx9Constant> constants) {
    Sender sender(device, item, pass, lights);
    for (const Dx9Constant& constant : constants) sender.Send(constant);
}

void Dx9SendPixelConstants(Dx9Device& device, const DxDrawItem& item, const DxDrawLights& lights,
                           const Dx9Shader& shader) {
    const DxLight* sun = lights.directionalCount ? lights.directional[0] : nullptr;
    for (const Dx9Constant& constant : shader.constants) {
        Vec4 value{};
        if (constant.id >= kDx9BuiltInConstants) {
            if (const Vec4* own = DxFindConstant(device, *item.draw, constant.id - kDx9BuiltInConstants)) value = *own;
        } else {
            switch (constant.id) {
                case kDx9LightAmbient: value = lights.ambient; break;
                case kDx9LightDirDiffuse:
                    if (sun) value = sun->diffuse;
                    break;
                case kDx9LightDirDir:
                    if (sun) value = {sun->place.x, sun->place.y, sun->place.z, 0};
                    break;
                case kDx9ModelColor: value = DxColorOf(item.draw->color); break;
                case kDx9HazeColor: value = device.haze.color; break;
                default: continue;
            }
        }
        Dx9SetPsConstant(device, constant.first, value);
    }
}
