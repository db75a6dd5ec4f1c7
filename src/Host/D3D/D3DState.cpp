#include "Host/D3D/D3DState.h"

#include <algorithm>
#include <bit>
#include <iterator>

namespace {

constexpr struct {
    D3DRenderState state;
    uint32_t value;
} kRenderDefaults[] = {
    {D3DRS_ZENABLE, true},
    {D3DRS_FILLMODE, D3DFILL_SOLID},
    {D3DRS_ZWRITEENABLE, true},
    {D3DRS_SRCBLEND, D3DBLEND_ONE},
    {D3DRS_DESTBLEND, D3DBLEND_ZERO},
    {D3DRS_CULLMODE, D3DCULL_CCW},
    {D3DRS_ZFUNC, D3DCMP_LESSEQUAL},
    {D3DRS_ALPHAFUNC, D3DCMP_ALWAYS},
    {D3DRS_FOGEND, std::bit_cast<uint32_t>(1.0f)},
    {D3DRS_TEXTUREFACTOR, 0xFFFFFFFF},
    {D3DRS_LIGHTING, true},
    {D3DRS_MULTISAMPLEANTIALIAS, true},
    {D3DRS_COLORWRITEENABLE, kD3DGlRgba},
};

// Indexed by D3DBlend, which has no names for the last two: Direct3D's constant blend factor, and 1 minus this factor.
// It is always white here.
constexpr GLenum kBlends[] = {0,
                              GL_ZERO,
                              GL_ONE,
                              GL_SRC_COLOR,
                              GL_ONE_MINUS_SRC_COLOR,
                              GL_SRC_ALPHA,
                              GL_ONE_MINUS_SRC_ALPHA,
                              GL_DST_ALPHA,
                              GL_ONE_MINUS_DST_ALPHA,
                              GL_DST_COLOR,
                              GL_ONE_MINUS_DST_COLOR,
                              GL_SRC_ALPHA_SATURATE,
                              GL_SRC_ALPHA,
                              GL_ONE_MINUS_SRC_ALPHA,
                              GL_ONE,
                              GL_ZERO};

// Indexed by D3DCompare, D3DFillMode and D3DTextureAddress. OpenGL 3.3 can't mirror only once, so the last of
// kAddresses does it repeatedly.
constexpr GLenum kCompares[] = {0,          GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
constexpr GLenum kFills[] = {0, GL_POINT, GL_LINE, GL_FILL};
constexpr GLenum kAddresses[] = {
    0, GL_REPEAT, GL_MIRRORED_REPEAT, GL_CLAMP_TO_EDGE, GL_CLAMP_TO_BORDER, GL_MIRRORED_REPEAT};

// Indexed by D3DCull. Pictures are drawn upside down, which reverses the direction of the triangles.
constexpr GLenum kCulls[] = {0, 0, GL_FRONT, GL_BACK};

template <size_t kCount>
GLenum Find(const GLenum (&table)[kCount], uint32_t value, GLenum otherwise) {
    return value != 0 && value < kCount ? table[value] : otherwise;  // the values of Direct3D's constants begin at 1
}

template <size_t kCount>
void Set(uint32_t (&states)[kCount], uint32_t state, uint32_t value) {
    if (state < kCount) states[state] = value;
}

bool IsSmooth(uint32_t filter) { return filter == D3DTEXF_LINEAR || filter == D3DTEXF_ANISOTROPIC; }

}  // namespace

void D3DSetColor(float (&values)[4], D3DColor color) {
    constexpr int kShifts[] = {16, 8, 0, 24};  // red, green, blue, alpha
    for (int i = 0; i < 4; ++i) values[i] = float(color >> kShifts[i] & 0xFF) / 255;
}

D3DState::D3DState() {
    for (const auto& [state, value] : kRenderDefaults) m_render[state] = value;
    for (uint32_t i = 0; i < kD3DStages; ++i) {
        for (uint32_t state : {D3DSAMP_ADDRESSU, D3DSAMP_ADDRESSV}) m_samplers[i][state] = D3DTADDRESS_WRAP;
        for (uint32_t state : {D3DSAMP_MAGFILTER, D3DSAMP_MINFILTER}) m_samplers[i][state] = D3DTEXF_POINT;
        m_samplers[i][D3DSAMP_MAXANISOTROPY] = 1;
        const bool isFirst = i == 0;
        m_stages[i][D3DTSS_COLOROP] = isFirst ? D3DTOP_MODULATE : D3DTOP_DISABLE;
        m_stages[i][D3DTSS_ALPHAOP] = isFirst ? D3DTOP_SELECTARG1 : D3DTOP_DISABLE;
        m_stages[i][D3DTSS_TEXCOORDINDEX] = i;
        for (uint32_t state : {D3DTSS_COLORARG1, D3DTSS_ALPHAARG1}) m_stages[i][state] = D3DTA_TEXTURE;
        for (uint32_t state : {D3DTSS_COLORARG2, D3DTSS_ALPHAARG2}) m_stages[i][state] = D3DTA_CURRENT;
    }
}

void D3DState::StoreRenderState(uint32_t state, uint32_t value) { Set(m_render, state, value); }

void D3DState::StoreSamplerState(uint32_t sampler, uint32_t state, uint32_t value) {
    if (sampler < kD3DStages) Set(m_samplers[sampler], state, value);
}

void D3DState::StoreStageState(uint32_t stage, uint32_t state, uint32_t value) {
    if (stage < kD3DStages) Set(m_stages[stage], state, value);
}

D3DGlRenderStates D3DState::GetGlRenderStates() const {
    D3DGlRenderStates states{.blendFrom = GL_ONE,
                             .blendTo = GL_ZERO,
                             .cull = Find(kCulls, m_render[D3DRS_CULLMODE], GL_BACK),
                             .fill = Find(kFills, m_render[D3DRS_FILLMODE], GL_FILL),
                             .writesDepth = bool(m_render[D3DRS_ZWRITEENABLE]),
                             .colors = uint8_t(m_render[D3DRS_COLORWRITEENABLE] & kD3DGlRgba),
                             .hasMultisampling = bool(m_render[D3DRS_MULTISAMPLEANTIALIAS])};
    if (m_render[D3DRS_ZENABLE]) states.depthFunction = Find(kCompares, m_render[D3DRS_ZFUNC], GL_LEQUAL);
    if (m_render[D3DRS_ALPHABLENDENABLE]) {
        uint32_t from = m_render[D3DRS_SRCBLEND];
        states.blendFrom = Find(kBlends, from, GL_ONE);
        states.blendTo = Find(kBlends, m_render[D3DRS_DESTBLEND], GL_ZERO);
        if (from == D3DBLEND_BOTHSRCALPHA) states.blendTo = GL_ONE_MINUS_SRC_ALPHA;
        if (from == D3DBLEND_BOTHINVSRCALPHA) states.blendTo = GL_SRC_ALPHA;
    }
    return states;
}

D3DSamplerKey D3DState::GetSamplerKey(uint32_t sampler) const {
    const auto& states = m_samplers[sampler];
    return {states[D3DSAMP_ADDRESSU],     states[D3DSAMP_ADDRESSV],  states[D3DSAMP_MAGFILTER],
            states[D3DSAMP_MINFILTER],    states[D3DSAMP_MIPFILTER], states[D3DSAMP_MIPMAPLODBIAS],
            states[D3DSAMP_MAXANISOTROPY]};
}

D3DPixelKey D3DState::GetPixelKey(const D3DTextureKind (&textures)[kD3DStages], bool hasShader) const {
    D3DPixelKey key{.alphaFunction = D3DCMP_ALWAYS, .hasFog = bool(m_render[D3DRS_FOGENABLE])};
    uint32_t function = m_render[D3DRS_ALPHAFUNC];
    if (m_render[D3DRS_ALPHATESTENABLE] && function >= D3DCMP_NEVER && function <= D3DCMP_ALWAYS)
        key.alphaFunction = uint8_t(function);
    for (uint32_t i = 0; i < kD3DStages; ++i) {
        const auto& states = m_stages[i];
        auto getOperation = [&](uint32_t state, D3DTextureOp firstDefault) {
            bool isKnown = states[state] >= D3DTOP_DISABLE && states[state] <= D3DTOP_DOTPRODUCT3;
            if (isKnown) return uint8_t(states[state]);
            return uint8_t(i == 0 ? firstDefault : D3DTOP_DISABLE);
        };
        uint8_t colorOp = getOperation(D3DTSS_COLOROP, D3DTOP_MODULATE);
        if (!hasShader && colorOp == D3DTOP_DISABLE) {
            key.stages[i].colorOp = colorOp;  // tells D3DWriteStages that this is the end
            break;
        }
        key.stages[i].texture = textures[i];
        key.stages[i].isProjected = states[D3DTSS_TEXTURETRANSFORMFLAGS] & D3DTTFF_PROJECTED;
        if (hasShader) continue;
        key.stages[i].colorOp = colorOp;
        key.stages[i].colorArg1 = uint8_t(states[D3DTSS_COLORARG1]);
        key.stages[i].colorArg2 = uint8_t(states[D3DTSS_COLORARG2]);
        key.stages[i].alphaOp = getOperation(D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
        key.stages[i].alphaArg1 = uint8_t(states[D3DTSS_ALPHAARG1]);
        key.stages[i].alphaArg2 = uint8_t(states[D3DTSS_ALPHAARG2]);
    }
    return key;
}

void D3DState::GetSettings(const D3DViewport& viewport, float (&settings)[kD3DSettings][4]) const {
    // In Direct3D, pixel centres have whole coordinates; in OpenGL, they are half a pixel further. We move by a little
    // less, so that an edge through a pixel's centre falls on the same side as in Direct3D.
    constexpr float kStep = 0.5f - 1.0f / 256;
    float width = float(std::max(viewport.width, 1u)), height = float(std::max(viewport.height, 1u));
    float(&pixel)[4] = settings[kD3DPixelSetting];
    pixel[0] = 2 * kStep / width;  // in OpenGL, the viewport is 2 wide and 2 high
    pixel[1] = 2 * kStep / height;
    pixel[2] = std::bit_cast<float>(m_render[D3DRS_DEPTHBIAS]);
    pixel[3] = float(m_render[D3DRS_ALPHAREF] & 0xFF);
    D3DSetColor(settings[kD3DFactorSetting], m_render[D3DRS_TEXTUREFACTOR]);
    D3DSetColor(settings[kD3DFogSetting], m_render[D3DRS_FOGCOLOR]);
    const float area[] = {float(viewport.x), float(viewport.y), width, height};
    std::copy(std::begin(area), std::end(area), settings[kD3DViewportSetting]);
    for (uint32_t i = 0; i < kD3DStages; ++i)
        for (uint32_t j = 0; j < 4; ++j)
            settings[kD3DBumpSetting + i][j] = std::bit_cast<float>(m_stages[i][D3DTSS_BUMPENVMAT00 + j]);
}

GLuint D3DMakeSampler(const D3DSamplerKey& key) {
    // Indexed by the D3DTextureFilter between levels.
    constexpr GLint kRough[] = {GL_NEAREST, GL_NEAREST_MIPMAP_NEAREST, GL_NEAREST_MIPMAP_LINEAR};
    constexpr GLint kSmooth[] = {GL_LINEAR, GL_LINEAR_MIPMAP_NEAREST, GL_LINEAR_MIPMAP_LINEAR};
    const uint32_t mipFilter = key.mipFilter < std::size(kSmooth) ? key.mipFilter : uint32_t(D3DTEXF_NONE);
    GLuint sampler;
    glGenSamplers(1, &sampler);
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_S, GLint(Find(kAddresses, key.addressU, GL_REPEAT)));
    glSamplerParameteri(sampler, GL_TEXTURE_WRAP_T, GLint(Find(kAddresses, key.addressV, GL_REPEAT)));
    glSamplerParameteri(sampler, GL_TEXTURE_MAG_FILTER, IsSmooth(key.magFilter) ? GL_LINEAR : GL_NEAREST);
    glSamplerParameteri(sampler, GL_TEXTURE_MIN_FILTER,
                        IsSmooth(key.minFilter) ? kSmooth[mipFilter] : kRough[mipFilter]);
    glSamplerParameterf(sampler, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(key.lodBias));
    if (key.minFilter == D3DTEXF_ANISOTROPIC && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic"))
        glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT, float(std::clamp(key.anisotropy, 1u, 16u)));
    return sampler;
}
