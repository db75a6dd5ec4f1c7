#include "Engine/Dx9/Dx9DrawItem.h"

#include <algorithm>
#include <cstring>

#include "Base/rtl/Time.h"

namespace {

constexpr GrMatrix4x4 kIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

GrMatrix4x4 Multiply(const GrMatrix4x4& a, const GrMatrix4x4& b) {
    GrMatrix4x4 out;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            float sum = 0;
            for (int i = 0; i < 4; ++i) sum += a.m[row][i] * b.m[i][column];
            out.m[row][column] = sum;
        }
    return out;
}

GrMatrix4x4 Inverse(const GrMatrix4x4& matrix) {
    double m[4][8] = {};
    for (int row = 0; row < 4; ++row) {
        std::copy(matrix.m[row], matrix.m[row] + 4, m[row]);
        m[row][4 + row] = 1;
    }
    for (int column = 0; column < 4; ++column) {
        auto largest = std::max_element(
            m + column, m + 4, [&](const auto& a, const auto& b) { return std::abs(a[column]) < std::abs(b[column]); });
        std::swap(*largest, m[column]);
        const double pivot = m[column][column];
        for (double& value : m[column]) value /= pivot;
        for (int row = 0; row < 4; ++row) {
            if (row == column) continue;
            const double factor = m[row][column];
            for (int i = 0; i < 8; ++i) m[row][i] -= factor * m[column][i];
        }
    }
    GrMatrix4x4 out;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) out.m[row][column] = float(m[row][4 + column]);
    return out;
}

// The device cuts off what lies nearer than depth 0. Depth becomes the distance from the plane, so that it cuts there.
GrMatrix4x4 FoldPlane(const GrMatrix4x4& projection, const GrMatrix4x4& viewProjection, const GrPlane& plane) {
    const GrMatrix4x4 toWorld = Inverse(viewProjection);
    const float world[4] = {plane.a, plane.b, plane.c, plane.d};
    GrMatrix4x4 fold = kIdentity;
    for (int i = 0; i < 4; ++i) {
        fold.m[i][2] = 0;
        for (int j = 0; j < 4; ++j) fold.m[i][2] += toWorld.m[i][j] * world[j];
    }
    return Multiply(projection, fold);
}

Vec4 ColorOf(GrArgb argb) {
    auto channel = [&](uint32_t shift) { return float(argb >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// Hours and more would leave no precision for fractions of a second.
Vec4 TimeValue() {
    constexpr uint64_t kEightHours = 288'000'000'000;
    const float seconds = float(double(TimeGetFileTime() % kEightHours) * 1e-7);
    return {seconds, seconds, seconds, seconds};
}

// A constant that the game registered: the part's own value, or the one for the whole device.
const Vec4* FindOwnConstant(const Dx9Device& device, const GrDraw& draw, uint32_t constant) {
    for (const GrPartConstant& own : device.layer.modelGetPartConstants(draw.model, draw.part))
        if (own.constant == constant) return &own.value;
    const std::span<const Vec4> all = device.layer.deviceGetShaderConstants(device.id);
    return constant < all.size() ? &all[constant] : nullptr;
}

class Sender {
public:
    Sender(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass, const Dx9DrawLights& lights)
        : m_device(device), m_item(item), m_pass(pass), m_lights(lights) {}

    void Send(const Dx9Constant& constant) {
        const uint32_t id = constant.id;
        const Dx9DrawState& state = m_device.draw;
        const Dx9Haze& haze = m_device.haze;
        if (id >= kDx9BuiltInConstants) {
            const Vec4* value = FindOwnConstant(m_device, *m_item.draw, id - kDx9BuiltInConstants);
            return value ? Send(constant, *value) : void();
        }
        if (id >= kDx9TexTrans && id < kDx9CameraPosition) return SendTextureTransform(constant, id - kDx9TexTrans);
        if (id >= kDx9LightDirDiffuse && id < kDx9TexTrans) return Send(constant, LightValue(id));
        switch (id) {
            case kDx9Projection: return Send(constant, state.camera.projection);
            case kDx9View: return Send(constant, state.camera.view);
            case kDx9ViewProj: return Send(constant, state.viewProjection);
            case kDx9World: return Send(constant, World());
            case kDx9WorldView: return Send(constant, Multiply(World(), state.camera.view));
            case kDx9WorldViewProj: return Send(constant, Multiply(World(), state.viewProjection));
            case kDx9LightAmbient: return Send(constant, m_lights.ambient);
            case kDx9CameraPosition: return Send(constant, state.camera.position);
            case kDx9ModelColor: return Send(constant, ColorOf(m_item.draw->color));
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
    // Shaders multiply by rows, the layer's matrices by columns.
    void Send(const Dx9Constant& constant, const GrMatrix4x4& matrix) {
        float rows[4][4];
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column) rows[row][column] = matrix.m[column][row];
        Dx9SetVsConstants(m_device, constant.first, {rows[0], 4 * size_t{std::min<uint32_t>(constant.count, 4)}});
    }

    std::span<const GrMatrix> Bones() const {
        return m_device.layer.modelGetTransforms(m_item.draw->model, m_item.draw->part);
    }
    GrMatrix4x4 World() const {
        if (m_item.geometry.isPlaced) return kIdentity;
        const GrMatrix& first = Bones()[0];
        GrMatrix4x4 world = kIdentity;
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 4; ++column) world.m[column][row] = first.m[row][column];
        return world;
    }
    void SendBones(const Dx9Constant& constant) {
        static Array<float> s_rows(1024);
        s_rows.Clear();
        const std::span<const GrMatrix> bones = Bones();
        for (const GrMatrix& bone : bones.first(std::min<size_t>(bones.size(), constant.count / 3)))
            s_rows.Append(bone.m[0], 12);
        Dx9SetVsConstants(m_device, constant.first, {s_rows.Data(), s_rows.Count()});
    }

    Vec4 LightValue(uint32_t id) const {
        auto light = [](const Dx9Light* const* lights, uint32_t count, uint32_t index) {
            return index < count ? lights[index] : nullptr;
        };
        if (id < kDx9LightPtDiffuse) {
            const bool isPlace = id >= kDx9LightDirDir;
            const Dx9Light* found = light(m_lights.directional, m_lights.counts.directional,
                                          id - (isPlace ? kDx9LightDirDir : kDx9LightDirDiffuse));
            if (!found) return {};
            return isPlace ? Vec4{found->place.x, found->place.y, found->place.z, 0} : found->diffuse;
        }
        // It falls off as 1 / distance, with this strength, and ends at its range.
        constexpr float kStrength = 1.0f / 32;
        const bool isPlace = id >= kDx9LightPtPos;
        const Dx9Light* found =
            light(m_lights.point, m_lights.counts.point, id - (isPlace ? kDx9LightPtPos : kDx9LightPtDiffuse));
        if (!found) return {};
        return isPlace ? Vec4{found->place.x, found->place.y, found->place.z, found->range * kStrength}
                       : Vec4{found->diffuse.x, found->diffuse.y, found->diffuse.z, found->range};
    }

    void SendTextureTransform(const Dx9Constant& constant, uint32_t output) {
        if (output >= m_pass.transforms.size() || m_pass.transforms[output] == -1) return;
        if (m_textureTransforms.empty()) {
            uint32_t isThree[kDx9MostCoords];
            for (size_t i = 0; i < m_pass.coords.size(); ++i) isThree[i] = m_pass.coords[i] & kDx9CoordTransform3;
            m_textureTransforms = m_device.layer.modelGetTextureTransforms(m_item.draw->model, m_pass.transforms,
                                                                           {isThree, m_pass.coords.size()});
        }
        Send(constant, m_textureTransforms[output]);
    }

    Dx9Device& m_device;
    const Dx9DrawItem& m_item;
    const Dx9Pass& m_pass;
    const Dx9DrawLights& m_lights;
    std::span<const GrMatrix4x4> m_textureTransforms;
};

}  // namespace

void Dx9SetView(Dx9Device& device, GrViewId view) {
    Dx9DrawState& state = device.draw;
    if (state.view == view) return;
    state.view = view;
    device.layer.viewGetCamera(view, state.camera);
    state.viewProjection = Multiply(state.camera.view, state.camera.projection);
    if (device.clipPlanes.IsEmpty()) return;
    EdCheck(device.clipPlanes.Count() == 1);
    state.camera.projection = FoldPlane(state.camera.projection, state.viewProjection, device.clipPlanes[0]);
    state.viewProjection = Multiply(state.camera.view, state.camera.projection);
}

void Dx9SendConstants(Dx9Device& device, const Dx9DrawItem& item, const Dx9Pass& pass, const Dx9DrawLights& lights,
                      std::span<const Dx9Constant> constants) {
    Sender sender(device, item, pass, lights);
    for (const Dx9Constant& constant : constants) sender.Send(constant);
}

void Dx9SendPixelConstants(Dx9Device& device, const Dx9DrawItem& item, const Dx9DrawLights& lights,
                           const Dx9Program& program) {
    const Dx9Light* sun = lights.counts.directional ? lights.directional[0] : nullptr;
    for (const Dx9Constant& constant : program.constants) {
        Vec4 value{};
        if (constant.id >= kDx9BuiltInConstants) {
            if (const Vec4* own = FindOwnConstant(device, *item.draw, constant.id - kDx9BuiltInConstants)) value = *own;
        } else {
            switch (constant.id) {
                case kDx9LightAmbient: value = lights.ambient; break;
                case kDx9LightDirDiffuse: value = sun ? sun->diffuse : value; break;
                case kDx9LightDirDir: value = sun ? Vec4{sun->place.x, sun->place.y, sun->place.z, 0} : value; break;
                case kDx9ModelColor: value = ColorOf(item.draw->color); break;
                case kDx9HazeColor: value = device.haze.color; break;
                default: continue;
            }
        }
        Dx9SetPsConstant(device, constant.first, value);
    }
}
