#include "Host/D3D/D3DDevice9.h"

#include <unordered_map>

#include "Host/D3D/D3DCore.h"

namespace {

template <class Interface, class Content>
class Holder final : public D3DCounted<Interface> {
public:
    explicit Holder(const Content& content) : m_content(content) {}

    const Content& GetContent() const { return m_content; }

private:
    Content m_content;
};
using VertexDeclaration = Holder<IDirect3DVertexDeclaration9, D3DVertexLayout>;
using VertexShader = Holder<IDirect3DVertexShader9, const D3DVertexStage*>;
using PixelShader = Holder<IDirect3DPixelShader9, const D3DPixelStage*>;

D3DSurface& ToSurface(IDirect3DSurface* surface) { return *static_cast<D3DSurface*>(surface); }

// Hands a new object to the caller.
template <class Interface, class T>
D3DResult Give(D3DResult result, D3DRef<T>& object, Interface*& receiver) {
    receiver = object.Give();
    return result;
}

class Device final : public D3DCounted<IDirect3DDevice9> {
public:
    D3DResult Reset(const D3DPresentParameters& parameters) override { return m_core.Reset(parameters); }
    D3DResult TestCooperativeLevel() override { return D3D_OK; }
    D3DResult BeginScene() override { return D3D_OK; }
    D3DResult EndScene() override { return D3D_OK; }
    D3DResult Present() override {
        m_core.Present();
        return D3D_OK;
    }
    D3DResult EvictManagedResources() override { return D3D_OK; }
    void SetGammaRamp(const D3DGammaRamp& ramp) override { m_core.GetScreen().SetGamma(ramp); }

    D3DResult GetBackBuffer(IDirect3DSurface*& surface) override { return Share(m_core.GetBackBuffer(), surface); }
    D3DResult GetDepthStencilSurface(IDirect3DSurface*& surface) override {
        return Share(m_core.GetDepthBuffer(), surface);
    }
    D3DResult SetRenderTarget(IDirect3DSurface* surface) override {
        if (!surface || !ToSurface(surface).IsTarget()) return D3DERR_INVALIDCALL;
        m_core.SetTarget(ToSurface(surface));
        return D3D_OK;
    }
    D3DResult SetDepthStencilSurface(IDirect3DSurface* surface) override {
        m_core.SetDepth(static_cast<D3DSurface*>(surface));
        return D3D_OK;
    }
    D3DResult SetViewport(const D3DViewport& viewport) override {
        m_core.SetViewport(viewport);
        return D3D_OK;
    }
    D3DResult Clear(uint32_t targets, D3DColor color) override {
        m_core.Clear(targets, color);
        return D3D_OK;
    }

    D3DResult CreateRenderTarget(uint32_t width, uint32_t height, D3DFormat format,
                                 IDirect3DSurface*& surface) override {
        return CreatePicture({width, height, 1, format, D3DPOOL_DEFAULT, D3DUSAGE_RENDERTARGET, false}, surface);
    }
    D3DResult CreateDepthStencilSurface(uint32_t width, uint32_t height, D3DFormat format,
                                        IDirect3DSurface*& surface) override {
        D3DRef<D3DSurface> made;
        if (!D3DIsDepthFormat(format)) return D3DERR_INVALIDCALL;
        D3DResult result = D3DSurface::CreateBuffer(width, height, format, 0, made);
        return Give(result, made, surface);
    }
    D3DResult CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFormat format,
                                          IDirect3DSurface*& surface) override {
        return CreatePicture({width, height, 1, format, D3DPOOL_SYSTEMMEM, 0, false}, surface);
    }
    D3DResult StretchRect(IDirect3DSurface* from, IDirect3DSurface* to) override {
        return D3DCopyPicture(ToSurface(from), ToSurface(to));
    }
    D3DResult GetRenderTargetData(IDirect3DSurface* target, IDirect3DSurface* memory) override {
        return D3DReadPicture(ToSurface(target), ToSurface(memory));
    }

    D3DResult CreateTexture(uint32_t width, uint32_t height, uint32_t levels, uint32_t usage, D3DFormat format,
                            D3DPool pool, IDirect3DTexture*& texture) override {
        return CreateTexture({width, height, levels, format, pool, usage, false}, texture);
    }
    D3DResult CreateCubeTexture(uint32_t edge, uint32_t levels, uint32_t usage, D3DFormat format, D3DPool pool,
                                IDirect3DTexture*& texture) override {
        return CreateTexture({edge, edge, levels, format, pool, usage, true}, texture);
    }
    D3DResult UpdateTexture(IDirect3DTexture* from, IDirect3DTexture* to) override {
        return static_cast<D3DTexture*>(to)->Update(*static_cast<D3DTexture*>(from));
    }
    D3DResult SetTexture(uint32_t stage, IDirect3DTexture* texture) override {
        m_core.SetTexture(stage, static_cast<D3DTexture*>(texture));
        return D3D_OK;
    }

    D3DResult SetRenderState(uint32_t state, uint32_t value) override {
        m_core.SetRenderState(state, value);
        return D3D_OK;
    }
    D3DResult SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) override {
        m_core.SetSamplerState(sampler, state, value);
        return D3D_OK;
    }
    D3DResult SetTextureStageState(uint32_t stage, uint32_t state, uint32_t value) override {
        m_core.SetStageState(stage, state, value);
        return D3D_OK;
    }

    D3DResult CreateVertexShader(std::span<const uint32_t> tokens, IDirect3DVertexShader9*& shader) override {
        return Hold<VertexShader>(m_core.GetPrograms().AddVertexShader(tokens), shader);
    }
    D3DResult CreatePixelShader(std::span<const uint32_t> tokens, IDirect3DPixelShader9*& shader) override {
        return Hold<PixelShader>(m_core.GetPrograms().AddPixelShader(tokens), shader);
    }
    D3DResult SetVertexShader(IDirect3DVertexShader9* shader) override {
        m_core.SetVertexStage(shader ? static_cast<VertexShader*>(shader)->GetContent() : nullptr);
        return D3D_OK;
    }
    D3DResult SetPixelShader(IDirect3DPixelShader9* shader) override {
        m_core.SetPixelStage(shader ? static_cast<PixelShader*>(shader)->GetContent() : nullptr);
        return D3D_OK;
    }
    D3DResult SetVertexShaderConstantF(uint32_t firstRegister, std::span<const float> values) override {
        return m_core.SetVertexConstants(firstRegister, values);
    }
    D3DResult SetPixelShaderConstantF(uint32_t firstRegister, std::span<const float> values) override {
        return m_core.SetPixelConstants(firstRegister, values);
    }

    D3DResult CreateVertexBuffer(uint32_t size, uint32_t, D3DPool pool, IDirect3DBuffer*& buffer) override {
        D3DRef<D3DBuffer> made;
        D3DResult result = D3DBuffer::Create(size, pool, made);
        return Give(result, made, buffer);
    }
    D3DResult CreateIndexBuffer(uint32_t size, uint32_t usage, D3DPool pool, IDirect3DBuffer*& buffer) override {
        return CreateVertexBuffer(size, usage, pool, buffer);
    }
    D3DResult CreateVertexDeclaration(std::span<const D3DVertexElement> elements,
                                      IDirect3DVertexDeclaration9*& declaration) override {
        declaration = new VertexDeclaration(D3DMakeLayout(elements));
        return D3D_OK;
    }
    D3DResult SetVertexDeclaration(IDirect3DVertexDeclaration9* declaration) override {
        if (!declaration) return D3DERR_INVALIDCALL;
        m_core.SetLayout(static_cast<VertexDeclaration*>(declaration)->GetContent());
        return D3D_OK;
    }
    D3DResult SetFVF(uint32_t format) override {
        auto [place, isNew] = m_layouts.try_emplace(format);
        if (isNew) place->second = D3DMakeLayout(format);
        m_core.SetLayout(place->second);
        return D3D_OK;
    }
    D3DResult SetStreamSource(IDirect3DBuffer* buffer, uint32_t stride) override {
        m_core.SetVertices(static_cast<D3DBuffer*>(buffer), stride);
        return D3D_OK;
    }
    D3DResult SetIndices(IDirect3DBuffer* buffer) override {
        m_core.SetIndices(static_cast<D3DBuffer*>(buffer));
        return D3D_OK;
    }
    D3DResult DrawPrimitive(D3DPrimitive kind, uint32_t firstVertex, uint32_t count) override {
        return m_core.Draw(kind, firstVertex, count);
    }
    D3DResult DrawIndexedPrimitive(D3DPrimitive kind, uint32_t baseVertex, uint32_t, uint32_t firstIndex,
                                   uint32_t count) override {
        return m_core.DrawIndexed(kind, baseVertex, firstIndex, count);
    }
    D3DResult DrawPrimitiveUP(D3DPrimitive kind, uint32_t count, const void* vertices, uint32_t stride) override {
        return m_core.DrawFromMemory(kind, count, vertices, stride);
    }

private:
    static D3DResult Share(D3DSurface& surface, IDirect3DSurface*& receiver) {
        surface.AddRef();
        receiver = &surface;
        return D3D_OK;
    }
    static D3DResult CreateTexture(const D3DTextureDesc& desc, IDirect3DTexture*& receiver) {
        D3DRef<D3DTexture> made;
        D3DResult result = D3DTexture::Create(desc, made);
        return Give(result, made, receiver);
    }
    static D3DResult CreatePicture(const D3DTextureDesc& desc, IDirect3DSurface*& receiver) {
        D3DRef<D3DTexture> made;
        D3DResult result = D3DTexture::Create(desc, made);
        return D3DFailed(result) ? result : made->GetSurfaceLevel(0, receiver);
    }
    template <class Shader, class Content, class Interface>
    static D3DResult Hold(Content content, Interface*& receiver) {
        receiver = content ? new Shader(content) : nullptr;
        return content ? D3D_OK : D3DERR_INVALIDCALL;
    }

    D3DCore m_core;
    std::unordered_map<uint32_t, D3DVertexLayout> m_layouts;  // by their format
};

}  // namespace

D3DResult D3DCreateDevice9(const D3DPresentParameters& parameters, IDirect3DDevice9*& device) {
    auto made = D3DRef<Device>::Take(new Device);
    D3DResult result = made->Reset(parameters);
    if (D3DFailed(result)) return result;
    device = made.Give();
    return D3D_OK;
}
