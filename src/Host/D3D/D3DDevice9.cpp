// The device of Direct3D 9.
#include "Host/D3D/D3DDevice.h"
#include "Host/D3D/D3DDeviceBase.h"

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
using VertexShader = Holder<IDirect3DVertexShader9, const D3DVertexShader*>;
using PixelShader = Holder<IDirect3DPixelShader9, const D3DPixelShader*>;

class Device final : public D3DDeviceBase<IDirect3DDevice9> {
public:
    D3DResult SetRenderTarget(IDirect3DSurface* surface) override {
        if (!surface || !ToSurface(surface).IsTarget()) return D3DERR_INVALIDCALL;
        m_core.SetTargetAndViewport(ToSurface(surface));
        return D3D_OK;
    }
    D3DResult SetDepthStencilSurface(IDirect3DSurface* surface) override {
        m_core.SetDepth(static_cast<D3DSurface*>(surface));
        return D3D_OK;
    }

    D3DResult CreateRenderTarget(uint32_t width, uint32_t height, D3DFormat format,
                                 IDirect3DSurface*& surface) override {
        return CreatePicture({width, height, 1, format, D3DPOOL_DEFAULT, D3DUSAGE_RENDERTARGET}, surface);
    }
    D3DResult CreateOffscreenPlainSurface(uint32_t width, uint32_t height, D3DFormat format,
                                          IDirect3DSurface*& surface) override {
        return CreatePicture({width, height, 1, format, D3DPOOL_SYSTEMMEM, 0}, surface);
    }
    D3DResult StretchRect(IDirect3DSurface* from, IDirect3DSurface* to) override {
        return D3DCopyPicture(ToSurface(from), ToSurface(to));
    }
    D3DResult GetRenderTargetData(IDirect3DSurface* target, IDirect3DSurface* memory) override {
        return D3DReadPicture(ToSurface(target), ToSurface(memory));
    }

    D3DResult SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) override {
        m_core.SetSamplerState(sampler, state, value);
        return D3D_OK;
    }

    D3DResult CreateVertexShader(std::span<const uint32_t> tokens, IDirect3DVertexShader9*& shader) override {
        return Hold<VertexShader>(m_core.GetPrograms().AddVertexShader(tokens), shader);
    }
    D3DResult CreatePixelShader(std::span<const uint32_t> tokens, IDirect3DPixelShader9*& shader) override {
        return Hold<PixelShader>(m_core.GetPrograms().AddPixelShader(tokens), shader);
    }
    D3DResult SetVertexShader(IDirect3DVertexShader9* shader) override {
        m_core.SetVertexShader(shader ? static_cast<VertexShader*>(shader)->GetContent() : nullptr);
        return D3D_OK;
    }
    D3DResult SetPixelShader(IDirect3DPixelShader9* shader) override {
        m_core.SetPixelShader(shader ? static_cast<PixelShader*>(shader)->GetContent() : nullptr);
        return D3D_OK;
    }
    D3DResult SetVertexShaderConstantF(uint32_t firstRegister, std::span<const float> values) override {
        return m_core.SetVertexConstants(firstRegister, values);
    }
    D3DResult SetPixelShaderConstantF(uint32_t firstRegister, std::span<const float> values) override {
        return m_core.SetPixelConstants(firstRegister, values);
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
        SetVertexFormat(format);
        return D3D_OK;
    }
    D3DResult SetIndices(IDirect3DBuffer* buffer) override {
        m_core.SetIndices(static_cast<D3DBuffer*>(buffer));
        return D3D_OK;
    }
    D3DResult DrawIndexedPrimitive(D3DPrimitive kind, uint32_t baseVertex, uint32_t, uint32_t firstIndex,
                                   uint32_t count) override {
        return m_core.DrawIndexed(kind, baseVertex, firstIndex, count);
    }

private:
    template <class Shader, class Content, class Interface>
    static D3DResult Hold(Content content, Interface*& receiver) {
        receiver = content ? new Shader(content) : nullptr;
        return content ? D3D_OK : D3DERR_INVALIDCALL;
    }
};

}  // namespace

D3DResult D3DCreateDevice9(const D3DPresentParameters& parameters, IDirect3DDevice9*& device) {
    return D3DMakeDevice<Device>(parameters, device);
}
