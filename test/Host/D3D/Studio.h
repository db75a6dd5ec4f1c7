// A device that draws into a hidden window, and functions that quickly give it something to draw.
#pragma once

#include <epoxy/gl.h>
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <initializer_list>
#include <vector>

#include "Host/D3D/D3D8.h"
#include "Host/D3D/D3D9.h"
#include "Host/D3D/D3DShaderCode.h"
#include "Host/HostWindow.h"

// The words of a compiled shader.
constexpr uint32_t kVs11 = 0xFFFE0101, kVs20 = 0xFFFE0200, kPs11 = 0xFFFF0101, kPs14 = 0xFFFF0104, kPs20 = 0xFFFF0200,
                   kEnd = 0xFFFF;
constexpr uint32_t kX = 0b00000000, kY = 0b01010101, kZ = 0b10101010, kW = 0b11111111, kXyzw = 0b11100100;
constexpr uint32_t kRelative = 1 << 13;  // relative to the address register
constexpr uint32_t Register(D3DRegister kind, uint32_t index) {
    return 0x80000000 | (uint32_t(kind) & 7) << 28 | (uint32_t(kind) & 0x18) << 8 | index;
}
constexpr uint32_t To(D3DRegister kind, uint32_t index, uint32_t mask = 15) {
    return Register(kind, index) | mask << 16;
}
constexpr uint32_t From(D3DRegister kind, uint32_t index, uint32_t selection = kXyzw, uint32_t modifier = 0) {
    return Register(kind, index) | selection << 16 | modifier << 24;
}
constexpr uint32_t Usage(D3DDeclUsage usage, uint32_t index = 0) { return 0x80000000 | usage | index << 16; }

using enum D3DRegister;

// A vertex shader that passes position, colour and texture coordinates through.
constexpr uint32_t kPlainShader[] = {
    kVs11,           kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION),
    To(kInput, 0),   kD3DOpDcl, Usage(D3DDECLUSAGE_COLOR),
    To(kInput, 5),   kD3DOpDcl, Usage(D3DDECLUSAGE_TEXCOORD),
    To(kInput, 7),   kD3DOpMov, To(kRaster, 0),
    From(kInput, 0), kD3DOpMov, To(kColorOut, 0),
    From(kInput, 5), kD3DOpMov, To(kTextureOut, 0),
    From(kInput, 7), kEnd,
};

struct Vertex {
    float x, y, z;
    D3DColor color;
    float u, v;
};
constexpr uint32_t kVertexFormat = D3DFVF_XYZ | D3DFVF_DIFFUSE | 1 << kD3DFvfTexCountShift;

// The largest difference between two colours in any channel.
inline uint32_t GetDistance(D3DColor a, D3DColor b) {
    int most = 0;
    for (int shift = 0; shift < 32; shift += 8)
        most = std::max(most, std::abs(int(a >> shift & 0xFF) - int(b >> shift & 0xFF)));
    return uint32_t(most);
}

// Reads a pixel of the window, right after Present. OpenGL stores a window's last row first.
inline D3DColor ReadWindow(int x, int y) {
    GLint bound = 0, size[4];
    glGetIntegerv(GL_READ_FRAMEBUFFER_BINDING, &bound);
    glGetIntegerv(GL_VIEWPORT, size);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, 0);
    D3DColor color = 0;
    glReadPixels(x, size[3] - 1 - y, 1, 1, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, &color);
    glBindFramebuffer(GL_READ_FRAMEBUFFER, GLuint(bound));
    return color;
}

// The part of a studio that all versions of Direct3D have in common.
template <class Direct3D, class Device>
class StudioBase {
public:
    StudioBase(Direct3D* create(), uint32_t width, uint32_t height, uint32_t multisample)
        : m_width(width), m_height(height) {
        setenv("SDL_VIDEODRIVER", "offscreen", 0);
        m_direct3D.reset(create());
        m_window = HostWindowCreate("", {0, 0, int32_t(width), int32_t(height)}, kHostWindowOpenGl);
        parameters = {.window = m_window,
                      .width = width,
                      .height = height,
                      .format = D3DFMT_X8R8G8B8,
                      .depthFormat = D3DFMT_D24S8,
                      .multisample = multisample,
                      .windowed = true};
        Device* made = nullptr;
        EXPECT_EQ(m_direct3D->CreateDevice(0, 0, parameters, made), D3D_OK);
        device.reset(made);
    }
    ~StudioBase() {
        device.reset();
        HostWindowClose(m_window);
    }

    // Makes a texture with one level. `pixels` has the bytes as `format` stores them.
    template <class Pixel>
    D3DPtr<IDirect3DTexture> MakeTexture(uint32_t width, uint32_t height, D3DFormat format,
                                         const std::vector<Pixel>& pixels) {
        IDirect3DTexture* texture = nullptr;
        EXPECT_EQ(device->CreateTexture(width, height, 1, 0, format, D3DPOOL_MANAGED, texture), D3D_OK);
        D3DLockedRect locked;
        EXPECT_EQ(texture->LockRect(0, 0, locked, 0), D3D_OK);
        std::memcpy(locked.bits, pixels.data(), pixels.size() * sizeof(Pixel));
        texture->UnlockRect(0, 0);
        return D3DPtr<IDirect3DTexture>(texture);
    }
    D3DPtr<IDirect3DTexture> MakeTarget(uint32_t width, uint32_t height) {
        IDirect3DTexture* texture = nullptr;
        EXPECT_EQ(
            device->CreateTexture(width, height, 1, D3DUSAGE_RENDERTARGET, D3DFMT_A8R8G8B8, D3DPOOL_DEFAULT, texture),
            D3D_OK);
        return D3DPtr<IDirect3DTexture>(texture);
    }
    static D3DPtr<IDirect3DSurface> GetSurface(IDirect3DTexture& texture) {
        IDirect3DSurface* surface = nullptr;
        EXPECT_EQ(texture.GetSurfaceLevel(0, surface), D3D_OK);
        return D3DPtr<IDirect3DSurface>(surface);
    }

    std::vector<uint32_t> Read(IDirect3DSurface& surface) {
        D3DSurfaceDesc desc;
        surface.GetDesc(desc);
        IDirect3DSurface* made = nullptr;
        if constexpr (std::is_same_v<Device, IDirect3DDevice9>) {
            EXPECT_EQ(device->CreateOffscreenPlainSurface(desc.width, desc.height, desc.format, made), D3D_OK);
            EXPECT_EQ(device->GetRenderTargetData(&surface, made), D3D_OK);
        } else {
            EXPECT_EQ(device->CreateImageSurface(desc.width, desc.height, desc.format, made), D3D_OK);
            EXPECT_EQ(device->CopyRects(&surface, made), D3D_OK);
        }
        D3DPtr<IDirect3DSurface> memory(made);
        std::vector<uint32_t> pixels(desc.width * desc.height);
        D3DLockedRect locked;
        EXPECT_EQ(memory->LockRect(locked, D3DLOCK_READONLY), D3D_OK);
        std::memcpy(pixels.data(), locked.bits, pixels.size() * 4);
        memory->UnlockRect();
        return pixels;
    }
    std::vector<uint32_t> Read() {
        IDirect3DSurface* surface = nullptr;
        device->GetBackBuffer(surface);
        return Read(*D3DPtr<IDirect3DSurface>(surface));
    }

    D3DPresentParameters parameters;
    D3DPtr<Device> device;

protected:
    uint32_t m_width, m_height;

private:
    D3DPtr<Direct3D> m_direct3D;
    HostWindow* m_window;
};

class Studio : public StudioBase<IDirect3D9, IDirect3DDevice9> {
public:
    explicit Studio(uint32_t width = 64, uint32_t height = 64, uint32_t multisample = 0)
        : StudioBase(Direct3DCreate9, width, height, multisample) {
        UsePlainShader();
    }

    void UsePlainShader() {
        m_shader = MakeVertexShader(kPlainShader);
        device->SetVertexShader(m_shader.get());
        device->SetFVF(kVertexFormat);
        device->SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_MODULATE);
    }
    void UseBackBuffer() {
        IDirect3DSurface* surface = nullptr;
        device->GetBackBuffer(surface);
        device->SetRenderTarget(surface);
        surface->Release();
    }
    D3DPtr<IDirect3DVertexShader9> MakeVertexShader(std::span<const uint32_t> tokens) {
        IDirect3DVertexShader9* shader = nullptr;
        device->CreateVertexShader(tokens, shader);
        return D3DPtr<IDirect3DVertexShader9>(shader);
    }
    D3DPtr<IDirect3DPixelShader9> MakePixelShader(std::span<const uint32_t> tokens) {
        IDirect3DPixelShader9* shader = nullptr;
        device->CreatePixelShader(tokens, shader);
        return D3DPtr<IDirect3DPixelShader9>(shader);
    }

    // Draws the whole texture onto a rectangle, in pixels of a target with the studio's size.
    void DrawRectangle(float left, float top, float right, float bottom, D3DColor color = 0xFFFFFFFF, float z = 0.5f,
                       float texel = 0) {
        auto x = [&](float at) { return at / float(m_width) * 2 - 1; };
        auto y = [&](float at) { return 1 - at / float(m_height) * 2; };
        Vertex corners[] = {{x(left), y(top), z, color, texel, texel},
                            {x(right), y(top), z, color, 1 + texel, texel},
                            {x(left), y(bottom), z, color, texel, 1 + texel},
                            {x(right), y(bottom), z, color, 1 + texel, 1 + texel}};
        Vertex vertices[] = {corners[0], corners[1], corners[2], corners[2], corners[1], corners[3]};
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 2, vertices, sizeof(Vertex)), D3D_OK);
    }

private:
    D3DPtr<IDirect3DVertexShader9> m_shader;
};
