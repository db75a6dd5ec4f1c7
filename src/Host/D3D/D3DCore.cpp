#include "Host/D3D/D3DCore.h"

#include <algorithm>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Log.h"

namespace {

struct Shape {
    GLenum mode;
    GLsizei vertices;
};

Shape GetShape(D3DPrimitive kind, uint32_t count) {
    switch (kind) {
        case D3DPT_LINELIST: return {GL_LINES, GLsizei(count * 2)};
        case D3DPT_LINESTRIP: return {GL_LINE_STRIP, GLsizei(count + 1)};
        case D3DPT_TRIANGLELIST: break;
    }
    return {GL_TRIANGLES, GLsizei(count * 3)};
}

D3DRef<D3DSurface> GetSurface(D3DTexture& texture) { return D3DRef<D3DSurface>::Take(new D3DSurface(texture, 0)); }

bool HasMipmaps(const D3DTexture* texture) { return texture && texture->HasMipmaps(); }
D3DTextureKind GetKind(const D3DTexture* texture) {
    if (!texture) return D3DTextureKind::kNone;
    return texture->GetGlKind() == GL_TEXTURE_2D ? D3DTextureKind::kFlat : D3DTextureKind::kCube;
}

template <uint32_t kCount>
D3DResult SetConstants(D3DConstants<kCount>& constants, uint32_t first, std::span<const float> values) {
    if (first > kCount || values.size() > (kCount - first) * 4) return D3DERR_INVALIDCALL;
    constants.Set(first, values);
    return D3D_OK;
}

}  // namespace

D3DCore::~D3DCore() {
    for (const auto& [key, sampler] : m_samplers) glDeleteSamplers(1, &sampler);
    if (m_memoryVertices) D3DGlDeleteBuffer(m_memoryVertices);
}

D3DResult D3DCore::Reset(const D3DPresentParameters& parameters) {
    m_backBuffer = m_ownDepthBuffer = m_resolved = m_target = m_depth = {};
    for (D3DRef<D3DTexture>& texture : m_textures) texture = {};
    m_vertexBuffer = m_indices = {};
    if (uint32_t unreleased = D3DVideoMemory::GetCount())
        LogPrintf(kLogNotice, "%u objects in video memory were not released before the reset", unreleased);

    m_parameters = parameters;
    if (!MakeBuffers(parameters)) return D3DERR_OUTOFVIDEOMEMORY;
    SetTargetAndViewport(*m_backBuffer);
    m_depth = m_ownDepthBuffer;
    m_state = {};
    m_vertexShader = nullptr;
    m_pixelShader = nullptr;
    m_layout = {};
    m_isProgramCurrent = false;
    std::fill(std::begin(m_boundSamplers), std::end(m_boundSamplers), 0);
    return D3D_OK;
}

bool D3DCore::MakeBuffers(const D3DPresentParameters& parameters) {
    GLint maxSamples = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &maxSamples);
    const bool isMultisampled = parameters.multisample > D3DMULTISAMPLE_NONMASKABLE;  // higher: how many samples
    uint32_t samples = isMultisampled ? std::min(parameters.multisample, uint32_t(maxSamples)) : 0;
    uint32_t width = parameters.width, height = parameters.height;
    D3DRef<D3DTexture> picture;
    D3DResult result =
        D3DTexture::Create({width, height, 1, D3DFMT_X8R8G8B8, D3DPOOL_DEFAULT, D3DUSAGE_RENDERTARGET}, picture);
    if (D3DFailed(result)) return false;
    m_backBuffer = GetSurface(*picture);
    if (samples) {  // drawing goes to a multisampled buffer instead, and Present copies it to the texture
        m_resolved = m_backBuffer;
        if (D3DFailed(D3DSurface::CreateBuffer(width, height, D3DFMT_X8R8G8B8, samples, m_backBuffer))) return false;
    }
    return !D3DFailed(D3DSurface::CreateBuffer(width, height, parameters.depthFormat, samples, m_ownDepthBuffer));
}

D3DResult D3DCore::Present() {
    if (IsLost()) return D3DERR_DEVICELOST;
    if (m_resolved) D3DCopyPicture(*m_backBuffer, *m_resolved);
    D3DSurface& picture = m_resolved ? *m_resolved : *m_backBuffer;
    const bool hasGamma = !m_parameters.windowed;
    const bool waitsForScreen = m_parameters.interval != D3DPRESENT_INTERVAL_IMMEDIATE;
    m_screen.Show(*picture.GetTexture(), m_parameters.window, hasGamma, waitsForScreen);
    return D3D_OK;
}

void D3DCore::SetTargetAndViewport(D3DSurface& target) {
    m_target = D3DRef(&target);
    m_viewport = {0, 0, target.GetDesc().width, target.GetDesc().height};
}

void D3DCore::BindTargetAndViewport() {
    D3DGlSetFramebuffer(GL_DRAW_FRAMEBUFFER, m_target->GetAttachment(), m_depth ? m_depth->GetRenderbuffer() : 0);
    D3DGlSetViewport(m_viewport);
}

void D3DCore::Clear(uint32_t targets, D3DColor color) {
    BindTargetAndViewport();
    // The states that limit what is drawn don't apply to Clear, but they would apply to glClear.
    D3DGlRenderStates states = m_state.GetGlRenderStates();
    states.colors = kD3DGlRgba;
    states.writesDepth = true;
    D3DGlSetRenderStates(states);
    if (!m_target->HasAlpha()) color |= 0xFF000000;  // blending has to read an alpha of 1
    float rgba[4];
    D3DSetColor(rgba, color);
    glClearColor(rgba[0], rgba[1], rgba[2], rgba[3]);
    glEnable(GL_SCISSOR_TEST);
    glScissor(GLint(m_viewport.x), GLint(m_viewport.y), GLsizei(m_viewport.width), GLsizei(m_viewport.height));
    glClear((targets & D3DCLEAR_TARGET ? GL_COLOR_BUFFER_BIT : 0) |
            (targets & D3DCLEAR_ZBUFFER ? GL_DEPTH_BUFFER_BIT : 0) |
            (targets & D3DCLEAR_STENCIL ? GL_STENCIL_BUFFER_BIT : 0));
    glDisable(GL_SCISSOR_TEST);
}

void D3DCore::SetRenderState(uint32_t state, uint32_t value) {
    m_state.StoreRenderState(state, value);
    // The pixel shader depends on these states (D3DPixelKey). All others can change without a new program.
    if (state == D3DRS_ALPHATESTENABLE || state == D3DRS_ALPHAFUNC || state == D3DRS_FOGENABLE)
        m_isProgramCurrent = false;
}

void D3DCore::SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) {
    if (sampler >= kD3DStages) return;
    m_state.StoreSamplerState(sampler, state, value);
    m_boundSamplers[sampler] = 0;
}

void D3DCore::SetStageState(uint32_t stage, uint32_t state, uint32_t value) {
    m_state.StoreStageState(stage, state, value);
    m_isProgramCurrent = false;
}

void D3DCore::SetTexture(uint32_t stage, D3DTexture* texture) {
    if (stage >= kD3DStages) return;
    if (texture) texture->UploadMissingLevels();
    if (GetKind(texture) != GetKind(m_textures[stage].Get())) m_isProgramCurrent = false;
    if (HasMipmaps(texture) != HasMipmaps(m_textures[stage].Get())) m_boundSamplers[stage] = 0;  // see GetSampler
    m_textures[stage] = D3DRef(texture);
}

void D3DCore::SetVertexShader(const D3DVertexShader* shader) {
    if (Assign(m_vertexShader, shader)) m_isProgramCurrent = false;
}

void D3DCore::SetPixelShader(const D3DPixelShader* shader) {
    if (Assign(m_pixelShader, shader)) m_isProgramCurrent = false;
}

D3DResult D3DCore::SetVertexConstants(uint32_t first, std::span<const float> values) {
    return SetConstants(m_vertexConstants, first, values);
}

D3DResult D3DCore::SetPixelConstants(uint32_t first, std::span<const float> values) {
    return SetConstants(m_pixelConstants, first, values);
}

void D3DCore::SetLayout(const D3DVertexLayout& layout) {
    if (layout.isInPixels != m_layout.isInPixels) m_isProgramCurrent = false;
    m_layout = layout;
}

void D3DCore::SetVertices(D3DBuffer* vertices, uint32_t stride) {
    m_vertexBuffer = D3DRef(vertices);
    m_stride = stride;
}

GLuint D3DCore::GetSampler(uint32_t stage) {
    GLuint& bound = m_boundSamplers[stage];
    if (bound) return bound;
    D3DSamplerKey key = m_state.GetSamplerKey(stage);
    // With an anisotropic filter, software rendering would blur textures with a single level, such as letters. Such
    // textures don't need the filter, because they are seen from the front.
    if (!HasMipmaps(m_textures[stage].Get()) && key.minFilter == D3DTEXF_ANISOTROPIC) key.minFilter = D3DTEXF_LINEAR;
    auto [found, isNew] = m_samplers.try_emplace(key);
    if (isNew) found->second = D3DMakeSampler(key);
    return bound = found->second;
}

bool D3DCore::Prepare() {
    if (!m_isProgramCurrent) {
        D3DTextureKind kinds[kD3DStages]{};
        for (uint32_t i = 0; i < kD3DStages; ++i) kinds[i] = GetKind(m_textures[i].Get());
        const D3DVertexShader* vertexShader =
            m_layout.isInPixels ? m_programs.GetShaderForVerticesInPixels() : m_vertexShader;
        m_program = vertexShader
                        ? m_programs.Find(vertexShader, m_pixelShader, m_state.GetPixelKey(kinds, IsPixelShaderSet()))
                        : nullptr;
        m_isProgramCurrent = true;
    }
    if (!m_program) return false;
    BindTargetAndViewport();
    D3DGlRenderStates states = m_state.GetGlRenderStates();
    if (!m_target->HasAlpha()) states.colors &= kD3DGlRgb;  // the alpha stays 1, as Clear has set it
    D3DGlSetRenderStates(states);
    for (uint32_t i = 0; i < kD3DStages; ++i) {
        if (!m_textures[i]) continue;
        D3DGlBindTexture(i, m_textures[i]->GetGlKind(), m_textures[i]->GetName());
        D3DGlBindSampler(i, GetSampler(i));
    }
    float settings[kD3DSettings][4];
    m_state.GetSettings(m_viewport, settings);
    m_program->Use(m_vertexConstants, m_pixelConstants, settings);
    return true;
}

D3DResult D3DCore::Draw(D3DPrimitive kind, uint32_t firstVertex, uint32_t count) {
    if (!m_vertexBuffer || !m_layout.number || !Prepare()) return D3DERR_INVALIDCALL;
    D3DGlSetVertices(m_layout, m_vertexBuffer->UploadAndGetName(), m_stride);
    auto [mode, vertices] = GetShape(kind, count);
    glDrawArrays(mode, GLint(firstVertex), vertices);
    return D3D_OK;
}

D3DResult D3DCore::DrawIndexed(D3DPrimitive kind, uint32_t baseVertex, uint32_t firstIndex, uint32_t count) {
    if (!m_vertexBuffer || !m_indices || !m_layout.number || !Prepare()) return D3DERR_INVALIDCALL;
    D3DGlSetVertices(m_layout, m_vertexBuffer->UploadAndGetName(), m_stride);
    D3DGlSetIndices(m_indices->UploadAndGetName());
    auto [mode, indices] = GetShape(kind, count);
    glDrawElementsBaseVertex(mode, indices, GL_UNSIGNED_SHORT,
                             reinterpret_cast<const void*>(firstIndex * sizeof(uint16_t)), GLint(baseVertex));
    return D3D_OK;
}

D3DResult D3DCore::DrawFromMemory(D3DPrimitive kind, uint32_t count, const void* vertices, uint32_t stride) {
    if (!m_layout.number || !Prepare()) return D3DERR_INVALIDCALL;
    auto [mode, vertexCount] = GetShape(kind, count);
    if (!m_memoryVertices) glGenBuffers(1, &m_memoryVertices);
    glBindBuffer(GL_COPY_WRITE_BUFFER, m_memoryVertices);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(vertexCount) * stride, vertices, GL_STREAM_DRAW);
    D3DGlSetVertices(m_layout, m_memoryVertices, stride);
    glDrawArrays(mode, 0, vertexCount);
    return D3D_OK;
}

D3DResult D3DCopyPicture(D3DSurface& from, D3DSurface& to) {
    if (!from.IsTarget() || !to.IsTarget()) return D3DERR_INVALIDCALL;
    D3DGlSetFramebuffer(GL_READ_FRAMEBUFFER, from.GetAttachment(), 0);
    D3DGlSetFramebuffer(GL_DRAW_FRAMEBUFFER, to.GetAttachment(), 0);
    const D3DSurfaceDesc &source = from.GetDesc(), &goal = to.GetDesc();
    glBlitFramebuffer(0, 0, GLint(source.width), GLint(source.height), 0, 0, GLint(goal.width), GLint(goal.height),
                      GL_COLOR_BUFFER_BIT, GL_NEAREST);
    return D3D_OK;
}

D3DResult D3DReadPicture(D3DSurface& from, D3DSurface& memory) {
    if (from.GetAttachment().renderbuffer) {  // multisampled, so it can't be read directly
        D3DRef<D3DTexture> whole;
        D3DResult result = D3DTexture::Create({from.GetDesc().width, from.GetDesc().height, 1, from.GetDesc().format,
                                               D3DPOOL_DEFAULT, D3DUSAGE_RENDERTARGET},
                                              whole);
        if (D3DFailed(result)) return result;
        D3DRef<D3DSurface> surface = GetSurface(*whole);
        D3DCopyPicture(from, *surface);
        return D3DReadPicture(*surface, memory);
    }
    const D3DSurfaceDesc &source = from.GetDesc(), &goal = memory.GetDesc();
    const bool isSameSize = source.width == goal.width && source.height == goal.height;
    const bool isKnownFormat = goal.format == D3DFMT_X8R8G8B8 || goal.format == D3DFMT_A8R8G8B8;
    if (!from.IsTarget() || !isSameSize || !isKnownFormat) return D3DERR_INVALIDCALL;
    // With this flag, UpdateTexture won't copy the picture back to where it has just come from.
    D3DLockedRect locked;
    if (memory.LockRect(locked, D3DLOCK_NO_DIRTY_UPDATE) != D3D_OK) return D3DERR_INVALIDCALL;
    D3DGlSetFramebuffer(GL_READ_FRAMEBUFFER, from.GetAttachment(), 0);
    glReadPixels(0, 0, GLsizei(source.width), GLsizei(source.height), GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                 locked.bits);
    return memory.UnlockRect();
}
