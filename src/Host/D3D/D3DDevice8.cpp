// The device of Direct3D 8.
#include <bit>
#include <unordered_map>

#include "Host/D3D/D3DDevice.h"
#include "Host/D3D/D3DDeviceBase.h"
#include "Host/D3D/D3DFixedVertices.h"

namespace {

// Texture stage states that are sampler states in Direct3D 9.
constexpr struct {
    D3DTextureStageState stage;
    D3DSamplerState sampler;
} kSamplerStates[] = {
    {D3DTSS_ADDRESSU, D3DSAMP_ADDRESSU},           {D3DTSS_ADDRESSV, D3DSAMP_ADDRESSV},
    {D3DTSS_MAGFILTER, D3DSAMP_MAGFILTER},         {D3DTSS_MINFILTER, D3DSAMP_MINFILTER},
    {D3DTSS_MIPFILTER, D3DSAMP_MIPFILTER},         {D3DTSS_MIPMAPLODBIAS, D3DSAMP_MIPMAPLODBIAS},
    {D3DTSS_MAXANISOTROPY, D3DSAMP_MAXANISOTROPY},
};

D3DVertexElement Describe(const D3DVertexInput& input) {
    if (input.inputRegister >= D3DVSDE_TEXCOORD0)
        return {.type = input.type,
                .usage = D3DDECLUSAGE_TEXCOORD,
                .usageIndex = uint8_t(input.inputRegister - D3DVSDE_TEXCOORD0)};
    D3DDeclUsage usage = input.inputRegister == D3DVSDE_BLENDINDICES ? D3DDECLUSAGE_BLENDINDICES
                         : input.inputRegister == D3DVSDE_NORMAL     ? D3DDECLUSAGE_NORMAL
                         : input.inputRegister == D3DVSDE_DIFFUSE    ? D3DDECLUSAGE_COLOR
                                                                     : D3DDECLUSAGE_POSITION;
    return {.type = input.type, .usage = usage};
}

class Device final : public D3DDeviceBase<IDirect3DDevice8> {
public:
    D3DResult Reset(const D3DPresentParameters& parameters) override {
        m_fixed = {};
        m_format = 0;
        return D3DDeviceBase::Reset(parameters);
    }

    D3DResult GetRenderTarget(IDirect3DSurface*& surface) override { return Share(m_core.GetTarget(), surface); }
    D3DResult SetRenderTarget(IDirect3DSurface* surface, IDirect3DSurface* depth) override {
        if (!surface || !ToSurface(surface).IsTarget()) return D3DERR_INVALIDCALL;
        m_core.SetTargetAndViewport(ToSurface(surface));
        m_core.SetDepth(static_cast<D3DSurface*>(depth));
        return D3D_OK;
    }
    D3DResult CreateImageSurface(uint32_t width, uint32_t height, D3DFormat format,
                                 IDirect3DSurface*& surface) override {
        return CreatePicture({width, height, 1, format, D3DPOOL_SYSTEMMEM, 0}, surface);
    }
    D3DResult CopyRects(IDirect3DSurface* from, IDirect3DSurface* to) override {
        return ToSurface(to).IsTarget() ? D3DCopyPicture(ToSurface(from), ToSurface(to))
                                        : D3DReadPicture(ToSurface(from), ToSurface(to));
    }

    D3DResult SetRenderState(uint32_t state, uint32_t value) override {
        constexpr float kStep = -1.0f / 65535;  // D3DRS_ZBIAS counts the steps of a 16-bit depth buffer
        if (state == D3DRS_ZBIAS) {
            state = D3DRS_DEPTHBIAS;
            value = std::bit_cast<uint32_t>(kStep * float(value));
        }
        return D3DDeviceBase::SetRenderState(state, value);
    }
    D3DResult SetTextureStageState(uint32_t stage, uint32_t state, uint32_t value) override {
        for (const auto& row : kSamplerStates) {
            if (row.stage != state) continue;
            m_core.SetSamplerState(stage, row.sampler, value);
            return D3D_OK;
        }
        return D3DDeviceBase::SetTextureStageState(stage, state, value);
    }
    D3DResult ValidateDevice(uint32_t& passes) override {
        passes = 1;
        return D3D_OK;
    }

    D3DResult CreateVertexShader(std::span<const D3DVertexInput> declaration, std::span<const uint32_t> tokens,
                                 uint32_t& shader) override {
        if (tokens.empty()) return D3DERR_INVALIDCALL;
        // Inserts the declaration of the inputs, because shaders of Direct3D 9 contain it.
        std::vector<uint32_t> whole = {tokens[0]};
        std::vector<D3DVertexElement> elements;
        uint16_t offset = 0;
        for (const D3DVertexInput& input : declaration) {
            D3DVertexElement& element = elements.emplace_back(Describe(input));
            element.offset = offset;
            offset = uint16_t(offset + D3DGetSize(input.type));
            // A declaration's operands: a usage, and all four components of an input register.
            constexpr uint32_t kUsage = 0x80000000, kRegister = 0x900F0000;
            whole.insert(whole.end(), {kD3DOpDcl, kUsage | element.usage | uint32_t(element.usageIndex) << 16,
                                       kRegister | input.inputRegister});
        }
        whole.insert(whole.end(), tokens.begin() + 1, tokens.end());
        const D3DVertexShader* made = m_core.GetPrograms().AddVertexShader(whole);
        if (!made) return D3DERR_INVALIDCALL;
        m_lastShader += 2;
        shader = m_lastShader;
        m_vertexShaders.emplace(shader, VertexShader{made, D3DMakeLayout(elements)});
        return D3D_OK;
    }
    D3DResult SetVertexShader(uint32_t shaderOrFormat) override {
        const bool isShader = shaderOrFormat & 1;  // see m_lastShader
        m_format = isShader ? 0 : shaderOrFormat;
        if (m_format) {
            SetVertexFormat(m_format);
            return D3D_OK;
        }
        auto found = m_vertexShaders.find(shaderOrFormat);
        if (found == m_vertexShaders.end()) return D3DERR_INVALIDCALL;
        m_core.SetVertexShader(found->second.shader);
        m_core.SetLayout(found->second.layout);
        return D3D_OK;
    }
    D3DResult DeleteVertexShader(uint32_t shader) override {
        return m_vertexShaders.erase(shader) ? D3D_OK : D3DERR_INVALIDCALL;
    }
    D3DResult SetVertexShaderConstant(uint32_t firstRegister, std::span<const float> values) override {
        if (firstRegister + values.size() / 4 > kD3DVertexConstants8) return D3DERR_INVALIDCALL;
        return m_core.SetVertexConstants(firstRegister, values);
    }

    D3DResult CreatePixelShader(std::span<const uint32_t> tokens, uint32_t& shader) override {
        const D3DPixelShader* made = m_core.GetPrograms().AddPixelShader(tokens);
        if (!made) return D3DERR_INVALIDCALL;
        m_lastShader += 2;
        shader = m_lastShader;
        m_pixelShaders.emplace(shader, made);
        return D3D_OK;
    }
    D3DResult SetPixelShader(uint32_t shader) override {
        auto found = m_pixelShaders.find(shader);
        if (shader && found == m_pixelShaders.end()) return D3DERR_INVALIDCALL;
        m_core.SetPixelShader(shader ? found->second : nullptr);
        return D3D_OK;
    }
    D3DResult DeletePixelShader(uint32_t shader) override {
        return m_pixelShaders.erase(shader) ? D3D_OK : D3DERR_INVALIDCALL;
    }
    D3DResult SetPixelShaderConstant(uint32_t firstRegister, std::span<const float> values) override {
        if (firstRegister + values.size() / 4 > kD3DPixelConstants8) return D3DERR_INVALIDCALL;
        return m_core.SetPixelConstants(firstRegister, values);
    }

    D3DResult SetTransform(uint32_t transform, const float (&matrix)[4][4]) override {
        return m_fixed.SetTransform(transform, matrix);
    }
    D3DResult SetLight(uint32_t index, const D3DLight& light) override { return m_fixed.SetLight(index, light); }
    D3DResult LightEnable(uint32_t index, bool isOn) override { return m_fixed.EnableLight(index, isOn); }

    D3DResult SetIndices(IDirect3DBuffer* buffer, uint32_t baseVertex) override {
        m_core.SetIndices(static_cast<D3DBuffer*>(buffer));
        m_baseVertex = baseVertex;
        return D3D_OK;
    }
    D3DResult DrawPrimitive(D3DPrimitive kind, uint32_t firstVertex, uint32_t count) override {
        PrepareVertices();
        return D3DDeviceBase::DrawPrimitive(kind, firstVertex, count);
    }
    D3DResult DrawPrimitiveUP(D3DPrimitive kind, uint32_t count, const void* vertices, uint32_t stride) override {
        PrepareVertices();
        return D3DDeviceBase::DrawPrimitiveUP(kind, count, vertices, stride);
    }
    D3DResult DrawIndexedPrimitive(D3DPrimitive kind, uint32_t, uint32_t firstIndex, uint32_t count) override {
        PrepareVertices();
        return m_core.DrawIndexed(kind, m_baseVertex, firstIndex, count);
    }

private:
    struct VertexShader {
        const D3DVertexShader* shader;
        D3DVertexLayout layout;
    };

    void PrepareVertices() {
        const bool isInPixels = (m_format & D3DFVF_POSITION) == D3DFVF_XYZRHW;
        if (!m_format || isInPixels) return;
        D3DFixedKey key = m_fixed.GetKey(m_core.GetState(), m_core.IsPixelShaderSet());
        m_core.SetVertexShader(m_core.GetPrograms().GetFixedVertexShader(key));
        m_core.SetVertexConstants(kD3DFixedFirst, m_fixed.GetConstants(m_core.GetState(), key));
    }

    D3DFixedVertices m_fixed;
    uint32_t m_format = 0;  // the D3DFvf of the vertices; 0: a vertex shader is in use
    uint32_t m_baseVertex = 0;
    uint32_t m_lastShader = 1;  // the newest handle; always odd, to differ from vertex formats, which are even
    std::unordered_map<uint32_t, VertexShader> m_vertexShaders;
    std::unordered_map<uint32_t, const D3DPixelShader*> m_pixelShaders;
};

}  // namespace

D3DResult D3DCreateDevice8(const D3DPresentParameters& parameters, IDirect3DDevice8*& device) {
    return D3DMakeDevice<Device>(parameters, device);
}
