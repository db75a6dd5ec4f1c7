#include "Engine/Graphics/GrMatrix.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float kTolerance = 0.01f;
constexpr uint32_t kAnyScale = kGrMatrixScale | kGrMatrixNonUniform;

float RowLengthSq(const float (&row)[4]) { return row[0] * row[0] + row[1] * row[1] + row[2] * row[2]; }
float FirstColumnLengthSq(const GrMatrix& matrix) {
    const auto& m = matrix.m;
    return m[0][0] * m[0][0] + m[1][0] * m[1][0] + m[2][0] * m[2][0];
}

void MultiplyRows(GrMatrixRows& out, const GrMatrixRows& a, const GrMatrixRows& b) {
    for (int r = 0; r < 3; ++r) {
        for (int c = 0; c < 4; ++c) out[r][c] = a[r][0] * b[0][c] + a[r][1] * b[1][c] + a[r][2] * b[2][c];
        out[r][3] += a[r][3];
    }
}

// Takes the squares of the scales along the axes.
uint32_t ScaleFlags(float first, std::initializer_list<float> others) {
    auto differs = [](float a, float b) { return std::abs(a - b) > kTolerance; };
    if (!differs(first, 1) && std::none_of(others.begin(), others.end(), [&](float x) { return differs(x, 1); }))
        return 0;
    bool isUneven = std::any_of(others.begin(), others.end(), [&](float x) { return differs(x, first); });
    return isUneven ? kAnyScale : uint32_t(kGrMatrixScale);
}

}  // namespace

void GrMatrixIdentity(GrMatrix& matrix) { matrix = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}}, 0}; }

void GrMatrixSetRows(GrMatrix& matrix, const GrMatrixRows& rows) {
    std::copy_n(&rows[0][0], 12, &matrix.m[0][0]);
    bool isRotated = rows[0][1] || rows[0][2] || rows[1][0] || rows[1][2] || rows[2][0] || rows[2][1];
    matrix.flags = (isRotated ? uint32_t(kGrMatrixRotate) : 0) |
                   ScaleFlags(RowLengthSq(rows[0]), {RowLengthSq(rows[1]), RowLengthSq(rows[2])});
}

void GrMatrixSet2d(GrMatrix& matrix, const Vec3& row0, const Vec3& row1) {
    float length0 = row0.x * row0.x + row0.y * row0.y, length1 = row1.x * row1.x + row1.y * row1.y;
    matrix = {{{row0.x, row0.y, 0, row0.z}, {row1.x, row1.y, 0, row1.z}, {0, 0, 1, 0}},
              (row0.y || row1.x ? uint32_t(kGrMatrixRotate) : 0) | ScaleFlags(length0, {length1})};
}

void GrMatrixFromPlane(GrMatrix& matrix, const Vec3& origin, const Vec3& normal, const Vec3& side) {
    Vec3 first = MathVec3Normalize(Vec3Cross(side, normal));
    Vec3 second = MathVec3Normalize(Vec3Cross(normal, first));
    const Vec3 rows[3] = {first, second, normal};
    for (int r = 0; r < 3; ++r) {
        float(&row)[4] = matrix.m[r];
        row[0] = rows[r].x;
        row[1] = rows[r].y;
        row[2] = rows[r].z;
        row[3] = -Vec3Dot(rows[r], origin);
    }
    matrix.flags = kGrMatrixRotate;
}

void GrMatrixMultiply(GrMatrix& out, const GrMatrix& a, const GrMatrix& b) {
    MultiplyRows(out.m, a.m, b.m);
    out.flags = a.flags | b.flags;
}
void GrMatrixMultiplyRows(GrMatrix& out, const GrMatrix& a, const GrMatrixRows& b, uint32_t flags) {
    MultiplyRows(out.m, a.m, b);
    out.flags = a.flags | flags;
}
void GrMatrixRowsMultiply(GrMatrix& out, const GrMatrixRows& a, uint32_t flags, const GrMatrix& b) {
    MultiplyRows(out.m, a, b.m);
    out.flags = flags | b.flags;
}

void GrMatrixTranslateLocal(GrMatrix& out, const GrMatrix& matrix, const Vec3& v) {
    GrMatrixTranslateWorld(out, matrix, GrMatrixTransformVector(matrix, v));
}
void GrMatrixTranslateWorld(GrMatrix& out, const GrMatrix& matrix, const Vec3& v) {
    out = matrix;
    out.m[0][3] += v.x;
    out.m[1][3] += v.y;
    out.m[2][3] += v.z;
}

void GrMatrixInvert(GrMatrix& matrix) {
    const GrMatrix from = matrix;
    const auto& m = from.m;
    auto cofactor = [&](int r, int c) {
        int r1 = (r + 1) % 3, r2 = (r + 2) % 3, c1 = (c + 1) % 3, c2 = (c + 2) % 3;
        return m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
    };
    float determinant = m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    if (!(determinant > 1e-8f)) {
        std::fill_n(&matrix.m[0][0], 12, 0.0f);
        return;
    }
    for (int r = 0; r < 3; ++r) {
        for (int c = 0; c < 3; ++c) matrix.m[r][c] = cofactor(c, r) / determinant;
        matrix.m[r][3] = -(matrix.m[r][0] * m[0][3] + matrix.m[r][1] * m[1][3] + matrix.m[r][2] * m[2][3]);
    }
}

void GrMatrixInvertRigid(GrMatrix& matrix) {
    EdCheck(!(matrix.flags & (kGrMatrixNonUniform | kGrMatrixShear)));
    const GrMatrix from = matrix;
    const auto& m = from.m;
    // The transposed matrix turns back, but scales in the same direction, so it is divided by the square of the scale.
    float scale = 1 / RowLengthSq(m[0]);
    for (int r = 0; r < 3; ++r) {
        for (int c = 0; c < 3; ++c) matrix.m[r][c] = m[c][r] * scale;
        matrix.m[r][3] = -(m[0][r] * m[0][3] + m[1][r] * m[1][3] + m[2][r] * m[2][3]) * scale;
    }
}

void GrMatrixStrip(GrMatrix& matrix, uint32_t parts) {
    auto& m = matrix.m;
    if (parts & kGrPartRotation) {
        for (int r = 0; r < 3; ++r) {
            float length = parts & kGrPartScale ? 1 : MathFastSqrt(RowLengthSq(m[r]));
            for (int c = 0; c < 3; ++c) m[r][c] = r == c ? length : 0;
        }
    } else if (parts & kGrPartScale) {
        for (auto& row : m) {
            float factor = MathFastRsqrt(RowLengthSq(row));
            for (int c = 0; c < 3; ++c) row[c] *= factor;
        }
    }
    if (parts & kGrPartTranslation) m[0][3] = m[1][3] = m[2][3] = 0;
    if (parts & kGrPartScale) matrix.flags &= ~kAnyScale;
    if (parts & kGrPartRotation) matrix.flags &= ~uint32_t(kGrMatrixRotate);
}

float GrMatrixMaxScale(const GrMatrix& matrix) {
    if (!(matrix.flags & kGrMatrixScale)) return 1;
    float most = RowLengthSq(matrix.m[0]);
    if (matrix.flags & kGrMatrixNonUniform) most = std::max({most, RowLengthSq(matrix.m[1]), RowLengthSq(matrix.m[2])});
    return MathFastSqrt(most);
}

Vec3 GrMatrixTransformVector(const GrMatrix& matrix, const Vec3& v) {
    const auto& m = matrix.m;
    return {m[0][0] * v.x + m[0][1] * v.y + m[0][2] * v.z, m[1][0] * v.x + m[1][1] * v.y + m[1][2] * v.z,
            m[2][0] * v.x + m[2][1] * v.y + m[2][2] * v.z};
}
Vec3 GrTransForwardPoint(const GrMatrix& matrix, const Vec3& point) {
    return GrMatrixTransformVector(matrix, point) + Vec3{matrix.m[0][3], matrix.m[1][3], matrix.m[2][3]};
}

Vec3 GrMatrixInverseVector(const GrMatrix& matrix, const Vec3& v) {
    EdCheck(!(matrix.flags & kGrMatrixNonUniform));
    const auto& m = matrix.m;
    Vec3 out = {m[0][0] * v.x + m[1][0] * v.y + m[2][0] * v.z, m[0][1] * v.x + m[1][1] * v.y + m[2][1] * v.z,
                m[0][2] * v.x + m[1][2] * v.y + m[2][2] * v.z};
    return matrix.flags & kGrMatrixScale ? out * (1 / FirstColumnLengthSq(matrix)) : out;
}
Vec3 GrTransInversePoint(const GrMatrix& matrix, const Vec3& point) {
    return GrMatrixInverseVector(matrix, point - Vec3{matrix.m[0][3], matrix.m[1][3], matrix.m[2][3]});
}

GrMatrix4x4 GrMatrixToRows4x4(const GrMatrix& matrix) {
    const auto& m = matrix.m;
    return {{{m[0][0], m[1][0], m[2][0], 0},
             {m[0][1], m[1][1], m[2][1], 0},
             {m[0][2], m[1][2], m[2][2], 0},
             {m[0][3], m[1][3], m[2][3], 1}}};
}

GrMatrix4x4 GrMatrixToProjection4x4(const GrMatrix& matrix) {
    constexpr float kNear = 1.0f / 1024, kStretch = 1 / (1 - kNear);
    const auto& m = matrix.m;
    EdCheck(m[2][0] == 0 && m[2][1] == 0 && m[2][2] != 0 && m[2][3] == 0);
    GrMatrix4x4 out;
    for (int i = 0; i < 4; ++i) {  // column i of `matrix` becomes row i
        float depth = i == 3 ? -kNear : m[2][i];
        const float row[4] = {m[0][i], m[1][i], kStretch * depth, m[2][i]};
        for (int c = 0; c < 4; ++c) out.m[i][c] = row[c] / m[2][2];
    }
    out.m[2][3] = 1;                                                    // otherwise NaN if m[2][2] is infinite
    EdCheck(out.m[0][3] == 0 && out.m[1][3] == 0 && out.m[3][3] == 0);  // fails if m[2][2] is NaN
    return out;
}

GrMatrix4x4 GrMatrixToTexture4x4(const GrMatrix& matrix) {
    const auto& m = matrix.m;
    return {{{m[0][0], m[1][0], 0, 0}, {m[0][1], m[1][1], 0, 0}, {m[0][3], m[1][3], 1, 0}, {0, 0, 0, 1}}};
}

Vec4 GrMatrixToBump2x2(const GrMatrix& matrix) {
    return {matrix.m[0][0], matrix.m[1][0], matrix.m[0][1], matrix.m[1][1]};
}
