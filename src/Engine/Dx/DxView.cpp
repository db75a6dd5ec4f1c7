#include "Engine/Dx/DxView.h"

#include <algorithm>
#include <cmath>

#include "Engine/Dx/DxDev.h"

namespace {

// Inverts a matrix by Gauss-Jordan elimination.
GrMatrix4x4 Inverse(const GrMatrix4x4& matrix) {
    // The left half begins as the matrix and becomes the identity. The right half begins as the identity and becomes
    // the inverse.
    double m[4][8] = {};
    for (int row = 0; row < 4; ++row) {
        std::copy(matrix.m[row], matrix.m[row] + 4, m[row]);
        m[row][4 + row] = 1;
    }
    for (int column = 0; column < 4; ++column) {
        auto pivotRow = std::max_element(
            m + column, m + 4, [&](const auto& a, const auto& b) { return std::abs(a[column]) < std::abs(b[column]); });
        std::swap(*pivotRow, m[column]);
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

// Builds a clip plane into the projection. The device cuts off everything whose depth is below 0, so the distance from
// the plane becomes the depth.
GrMatrix4x4 FoldPlane(const GrMatrix4x4& projection, const GrMatrix4x4& viewProjection, const GrPlane& plane) {
    const GrMatrix4x4 toWorld = Inverse(viewProjection);
    const float planeInWorld[4] = {plane.a, plane.b, plane.c, plane.d};
    GrMatrix4x4 fold = kDxIdentity;
    for (int i = 0; i < 4; ++i) {
        fold.m[i][2] = 0;
        for (int j = 0; j < 4; ++j) fold.m[i][2] += toWorld.m[i][j] * planeInWorld[j];
    }
    return DxMultiply(projection, fold);
}

}  // namespace

GrMatrix4x4 DxMultiply(const GrMatrix4x4& a, const GrMatrix4x4& b) {
    GrMatrix4x4 out;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            float sum = 0;
            for (int i = 0; i < 4; ++i) sum += a.m[row][i] * b.m[i][column];
            out.m[row][column] = sum;
        }
    return out;
}

GrMatrix4x4 DxWorldOf(const DxDevice& device, const DxDrawItem& item) {
    return item.geometry.isInWorldSpace ? kDxIdentity
                                        : device.layer.modelGetTransforms4x4(item.draw->model, item.draw->part)[0];
}

void DxLoadCamera(DxDevice& device, GrViewId view) {
    DxBatchView& batch = device.batchView;
    if (batch.view == view) return;
    batch.view = view;
    device.layer.viewGetCamera(view, batch.camera);
    batch.viewProjection = DxMultiply(batch.camera.view, batch.camera.projection);
    if (device.clipPlanes.IsEmpty()) return;
    EdCheck(device.clipPlanes.Count() == 1);  // the projection has room for only one
    batch.camera.projection = FoldPlane(batch.camera.projection, batch.viewProjection, device.clipPlanes[0]);
    batch.viewProjection = DxMultiply(batch.camera.view, batch.camera.projection);
}

Vec4 DxColorOf(GrArgb argb) {
    auto channel = [&](uint32_t shift) { return float(argb >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

const Vec4* DxFindConstant(const DxDevice& device, const GrDraw& draw, uint32_t constant) {
    for (const GrPartConstant& own : device.layer.modelGetPartConstants(draw.model, draw.part))
        if (own.constant == constant) return &own.value;
    const std::span<const Vec4> all = device.layer.deviceGetShaderConstants(device.id);
    return constant < all.size() ? &all[constant] : nullptr;
}
