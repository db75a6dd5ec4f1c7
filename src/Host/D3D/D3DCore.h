// The device behind the interfaces of Direct3D 8 and 9: its state, and how it draws.
#pragma once

#include <map>
#include <vector>

#include "Host/D3D/D3DBuffer.h"
#include "Host/D3D/D3DProgram.h"
#include "Host/D3D/D3DScreen.h"
#include "Host/D3D/D3DState.h"

class D3DCore {
public:
    D3DCore() = default;
    D3DCore(const D3DCore&) = delete;
    ~D3DCore();

    D3DResult Reset(const D3DPresentParameters& parameters);
    bool IsLost() const { return !m_target; }  // the last reset failed, so nothing can be drawn
    D3DResult Present();
    D3DScreen& GetScreen() { return m_screen; }

    D3DSurface& GetTarget() { return *m_target; }
    D3DSurface& GetBackBuffer() { return *m_backBuffer; }
    D3DSurface& GetOwnDepthBuffer() { return *m_ownDepthBuffer; }
    void SetTargetAndViewport(D3DSurface& target);  // the viewport covers the whole target
    void SetDepth(D3DSurface* depth) { m_depth = D3DRef(depth); }
    void SetViewport(const D3DViewport& viewport) { m_viewport = viewport; }
    void Clear(uint32_t targets, D3DColor color);

    const D3DState& GetState() const { return m_state; }
    void SetRenderState(uint32_t state, uint32_t value);
    void SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value);
    void SetStageState(uint32_t stage, uint32_t state, uint32_t value);
    void SetTexture(uint32_t stage, D3DTexture* texture);

    D3DPrograms& GetPrograms() { return m_programs; }
    // If `shader` is null, only vertices whose positions are already in pixels can be drawn.
    void SetVertexShader(const D3DVertexShader* shader);
    bool IsPixelShaderSet() const { return m_pixelShader; }
    void SetPixelShader(const D3DPixelShader* shader);  // null: use the texture stages
    D3DResult SetVertexConstants(uint32_t first, std::span<const float> values);
    D3DResult SetPixelConstants(uint32_t first, std::span<const float> values);

    void SetLayout(const D3DVertexLayout& layout);
    void SetVertices(D3DBuffer* vertices, uint32_t stride);
    void SetIndices(D3DBuffer* indices) { m_indices = D3DRef(indices); }
    D3DResult Draw(D3DPrimitive kind, uint32_t firstVertex, uint32_t count);
    D3DResult DrawIndexed(D3DPrimitive kind, uint32_t baseVertex, uint32_t firstIndex, uint32_t count);
    D3DResult DrawFromMemory(D3DPrimitive kind, uint32_t count, const void* vertices, uint32_t stride);

private:
    bool MakeBuffers(const D3DPresentParameters& parameters);
    void BindTargetAndViewport();
    bool Prepare();  // binds everything but the vertices; false: nothing can be drawn
    GLuint GetSampler(uint32_t stage);

    D3DScreen m_screen;
    D3DPrograms m_programs;
    std::map<D3DSamplerKey, GLuint> m_samplers;
    GLuint m_memoryVertices = 0;  // the buffer of DrawFromMemory

    D3DPresentParameters m_parameters{};
    D3DRef<D3DSurface> m_backBuffer, m_ownDepthBuffer;  // created by Reset
    // A multisampled back buffer is copied to this texture before the window shows it.
    D3DRef<D3DSurface> m_resolved;
    D3DRef<D3DSurface> m_target, m_depth;  // what is drawn to now; `m_depth` may be null
    D3DViewport m_viewport{};

    D3DState m_state;
    D3DRef<D3DTexture> m_textures[kD3DStages];
    // Each stage's sampler. 0: the stage's states have changed, and GetSampler has to look for the right one.
    GLuint m_boundSamplers[kD3DStages]{};
    const D3DVertexShader* m_vertexShader = nullptr;
    const D3DPixelShader* m_pixelShader = nullptr;
    D3DProgram* m_program = nullptr;  // null: nothing can be drawn
    bool m_isProgramCurrent = false;  // false: states have changed, and Prepare has to look for the program again
    D3DConstants<kD3DVertexConstants> m_vertexConstants{};
    D3DConstants<kD3DPixelConstants> m_pixelConstants{};

    D3DVertexLayout m_layout{};  // number 0: not set yet
    D3DRef<D3DBuffer> m_vertexBuffer, m_indices;
    uint32_t m_stride = 0;
};

D3DResult D3DCopyPicture(D3DSurface& from, D3DSurface& to);      // from one render target to another
D3DResult D3DReadPicture(D3DSurface& from, D3DSurface& memory);  // from a render target to system memory
