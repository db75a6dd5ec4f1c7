#include "Host/D3D/D3DFixedVertices.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

using Matrix = D3DFixedVertices::Matrix;

constexpr Matrix kIdentity = {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}}};

// The result has to equal the matrices that the game's own shaders get, to the last bit. Otherwise the depth in later
// passes would differ from that in the first.
Matrix Multiply(const Matrix& a, const Matrix& b) {
    Matrix product;
    for (int row = 0; row < 4; ++row)
        for (int column = 0; column < 4; ++column) {
            float sum = 0;
            for (int i = 0; i < 4; ++i) sum += a.m[row][i] * b.m[i][column];
            product.m[row][column] = sum;
        }
    return product;
}

// Vectors are rows, so shaders multiply them by a matrix's columns.
void SetColumns(const Matrix& matrix, std::span<float[4]> columns) {
    for (size_t column = 0; column < columns.size(); ++column)
        for (int row = 0; row < 4; ++row) columns[column][row] = matrix.m[row][column];
}

// Normals are transformed by the transposed inverse, so that they stay perpendicular to surfaces that the matrix
// stretches.
void SetNormalColumns(const Matrix& matrix, std::span<float[4]> columns) {
    const auto& m = matrix.m;
    auto cofactor = [&](int row, int column) {
        int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
        return m[r1][c1] * m[r2][c2] - m[r1][c2] * m[r2][c1];
    };
    float determinant = m[0][0] * cofactor(0, 0) + m[0][1] * cofactor(0, 1) + m[0][2] * cofactor(0, 2);
    for (int column = 0; column < 3; ++column)
        for (int row = 0; row < 3; ++row)
            columns[size_t(column)][row] = determinant == 0 ? 0 : cofactor(row, column) / determinant;
}

// Transforms a position (`w` is 1) or a direction (`w` is 0).
void Transform(const float (&vector)[3], float w, const Matrix& matrix, float (&result)[4]) {
    for (int i = 0; i < 3; ++i)
        result[i] =
            vector[0] * matrix.m[0][i] + vector[1] * matrix.m[1][i] + vector[2] * matrix.m[2][i] + w * matrix.m[3][i];
}

// The colour's alpha isn't needed, so the register has room for another value, `w`.
void SetColor(const float (&color)[4], float w, float (&result)[4]) {
    std::copy_n(color, 3, result);
    result[3] = w;
}

// Visits the directional lights first, then the point lights, so that shaders depend only on how many there are of
// each.
template <class Use>
void VisitLights(const D3DLight (&lights)[kD3DLights], uint32_t lightsOn, Use use) {
    for (bool isPoint : {false, true})
        for (uint32_t i = 0; i < kD3DLights; ++i)
            if (lightsOn >> i & 1 && lights[i].isPoint == isPoint) use(lights[i]);
}

}  // namespace

D3DFixedVertices::D3DFixedVertices() : m_world(kIdentity), m_view(kIdentity), m_projection(kIdentity) {
    std::ranges::fill(m_textures, kIdentity);
}

D3DResult D3DFixedVertices::SetTransform(uint32_t transform, const float (&matrix)[4][4]) {
    const bool isTexture = transform >= D3DTS_TEXTURE0 && transform < D3DTS_TEXTURE0 + kD3DStages;
    Matrix* known = transform == D3DTS_WORLD        ? &m_world
                    : transform == D3DTS_VIEW       ? &m_view
                    : transform == D3DTS_PROJECTION ? &m_projection
                    : isTexture                     ? &m_textures[transform - D3DTS_TEXTURE0]
                                                    : nullptr;
    if (!known) return D3DERR_INVALIDCALL;
    std::memcpy(known->m, matrix, sizeof matrix);
    return D3D_OK;
}

D3DResult D3DFixedVertices::SetLight(uint32_t index, const D3DLight& light) {
    if (index >= kD3DLights) return D3DERR_INVALIDCALL;
    m_lights[index] = light;
    return D3D_OK;
}

D3DResult D3DFixedVertices::EnableLight(uint32_t index, bool isOn) {
    if (index >= kD3DLights) return D3DERR_INVALIDCALL;
    const uint32_t bit = 1u << index;
    m_lightsOn = isOn ? m_lightsOn | bit : m_lightsOn & ~bit;
    return D3D_OK;
}

D3DFixedKey D3DFixedVertices::GetKey(const D3DState& state, bool hasPixelShader) const {
    D3DFixedKey key{
        .isLit = bool(state.GetRenderState(D3DRS_LIGHTING)),
        .isNormalized = bool(state.GetRenderState(D3DRS_NORMALIZENORMALS)),
        .hasFog = state.GetRenderState(D3DRS_FOGENABLE) && state.GetRenderState(D3DRS_FOGVERTEXMODE) == D3DFOG_LINEAR};
    if (key.isLit)
        VisitLights(m_lights, m_lightsOn, [&](const D3DLight& light) {
            uint32_t& count = light.isPoint ? key.pointLights : key.directionalLights;
            ++count;
        });
    for (; key.stageCount < kD3DStages; ++key.stageCount) {
        if (!hasPixelShader && state.GetStageState(key.stageCount, D3DTSS_COLOROP) == D3DTOP_DISABLE) break;
        uint32_t flags = state.GetStageState(key.stageCount, D3DTSS_TEXTURETRANSFORMFLAGS);
        constexpr uint32_t kCountMask = 0xFF;  // this part of the flags is a number of coordinates
        key.stages[key.stageCount] = {.source = state.GetStageState(key.stageCount, D3DTSS_TEXCOORDINDEX),
                                      .transformedCount = std::min<uint32_t>(flags & kCountMask, D3DTTFF_COUNT3),
                                      .isProjected = bool(flags & D3DTTFF_PROJECTED)};
    }
    return key;
}

std::span<const float> D3DFixedVertices::GetConstants(const D3DState& state, const D3DFixedKey& key) {
    auto at = [&](uint32_t firstRegister, size_t count) {
        return std::span(m_constants + (firstRegister - kD3DFixedFirst), count);
    };
    Matrix toViewer = Multiply(m_world, m_view);
    // Multiplies in the same order as the game. `toViewer` times `m_projection` would be rounded differently.
    SetColumns(Multiply(m_world, Multiply(m_view, m_projection)), at(kD3DFixedToScreen, 4));
    SetColumns(toViewer, at(kD3DFixedToViewer, 3));
    SetNormalColumns(toViewer, at(kD3DFixedNormals, 3));
    for (uint32_t i = 0; i < key.stageCount; ++i) SetColumns(m_textures[i], at(kD3DFixedTextures + 3 * i, 3));
    if (key.hasFog) {
        float start = std::bit_cast<float>(state.GetRenderState(D3DRS_FOGSTART));
        float end = std::bit_cast<float>(state.GetRenderState(D3DRS_FOGEND));
        float range = start == end ? 1 : end - start;  // never 0, because it is a divisor
        float(&fog)[4] = at(kD3DFixedFog, 1)[0];
        fog[0] = -1 / range;
        fog[1] = end / range;
    }
    uint32_t next = kD3DFixedLights;
    if (key.isLit) {
        D3DSetColor(at(kD3DFixedAmbient, 1)[0], state.GetRenderState(D3DRS_AMBIENT));
        VisitLights(m_lights, m_lightsOn, [&](const D3DLight& light) {
            auto values = at(next, kD3DFixedLightSize);
            next += kD3DFixedLightSize;
            if (light.isPoint) {
                Transform(light.position, 1, m_view, values[0]);
            } else {
                const float toLight[] = {-light.direction[0], -light.direction[1], -light.direction[2]};
                Transform(toLight, 0, m_view, values[0]);
            }
            values[0][3] = light.range;
            SetColor(light.diffuse, light.attenuation0, values[1]);
            SetColor(light.ambient, light.attenuation1, values[2]);
        });
    }
    return {m_constants[0], size_t{4} * (next - kD3DFixedFirst)};
}
