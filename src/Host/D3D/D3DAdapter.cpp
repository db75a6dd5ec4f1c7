#include <algorithm>
#include <vector>

#include "Base/rtl/Str.h"
#include "Host/D3D/D3DCounted.h"
#include "Host/D3D/D3DDevice9.h"
#include "Host/D3D/D3DFormat.h"
#include "Host/HostWindow.h"

namespace {

constexpr uint32_t kUsualVideoMemory = 512;  // megabytes

uint32_t GetVideoMemory() {
    GLint kilobytes[4]{};
    if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info"))
        glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, kilobytes);
    else if (epoxy_has_gl_extension("GL_ATI_meminfo"))
        glGetIntegerv(GL_TEXTURE_FREE_MEMORY_ATI, kilobytes);
    return std::max(uint32_t(kilobytes[0]) / 1024, kUsualVideoMemory);
}

GLint GetMaxSamples() {
    GLint most = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    return most;
}

D3DDisplayMode ToMode(const HostScreenMode& mode) {
    return {uint32_t(mode.width), uint32_t(mode.height), uint32_t(mode.refresh), D3DFMT_X8R8G8B8};
}

// One adapter, whatever the computer has: OpenGL chooses.
class Direct3D final : public D3DCounted<IDirect3D9> {
public:
    uint32_t GetAdapterCount() override { return 1; }

    // Of no known maker, so that the rules for old graphics chips leave it alone.
    D3DResult GetAdapterIdentifier(uint32_t, D3DAdapterIdentifier& identifier) override {
        identifier = {.driverVersion = 10ull << 48, .videoMemory = GetVideoMemory()};
        StrCopyA(identifier.description, reinterpret_cast<const char*>(glGetString(GL_RENDERER)),
                 sizeof identifier.description);
        return D3D_OK;
    }

    D3DResult GetDeviceCaps(uint32_t, D3DCaps& caps) override {
        caps = {.hardwareRasterization = true,
                .hardwareTransform = true,
                .fullScreenGamma = true,
                .canRenderWindowed = true,
                .mipLinear = true,
                .cubeMipPoint = true,
                .maxAnisotropy = 1,
                .maxTextureBlendStages = kD3DStages,
                .maxSimultaneousTextures = kD3DStages,
                .maxVertexShaderConst = kD3DVertexConstants,
                .vertexShaderVersion = 0xFFFE0200,
                .pixelShaderVersion = 0xFFFF0200};
        if (epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic")) {
            GLfloat most = 1;
            glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &most);
            caps.maxAnisotropy = uint32_t(most);
        }
        return D3D_OK;
    }

    uint32_t GetAdapterModeCount(uint32_t) override { return HostScreenGetModes(nullptr, nullptr, 0); }

    D3DResult EnumAdapterModes(uint32_t, uint32_t index, D3DDisplayMode& mode) override {
        std::vector<HostScreenMode> modes(HostScreenGetModes(nullptr, nullptr, 0));
        HostScreenGetModes(nullptr, modes.data(), uint32_t(modes.size()));
        if (index >= modes.size()) return D3DERR_INVALIDCALL;
        mode = ToMode(modes[index]);
        return D3D_OK;
    }

    // A device that is asked for more samples than there are gets the most. Refusing would leave the player without a
    // picture, for a setting that came from another computer.
    D3DResult CheckDeviceMultiSampleType(uint32_t, D3DFormat, uint32_t multisample, uint32_t* qualityLevels) override {
        if (multisample == D3DMULTISAMPLE_NONMASKABLE || GetMaxSamples() < 2) return D3DERR_NOTAVAILABLE;
        if (qualityLevels) *qualityLevels = 1;
        return D3D_OK;
    }

    D3DResult CheckDeviceFormat(uint32_t, uint32_t usage, D3DFormat format) override {
        const D3DFormatInfo* info = D3DFindFormat(format);
        bool isOffered = info && (info->isTarget || !(usage & D3DUSAGE_RENDERTARGET));
        return isOffered ? D3D_OK : D3DERR_NOTAVAILABLE;
    }

    D3DResult CheckDepthStencilMatch(uint32_t, D3DFormat, D3DFormat depth) override {
        return D3DIsDepthFormat(depth) ? D3D_OK : D3DERR_NOTAVAILABLE;
    }

    D3DResult CreateDevice(uint32_t, uint32_t, const D3DPresentParameters& parameters,
                           IDirect3DDevice9*& device) override {
        return D3DCreateDevice9(parameters, device);
    }
};

}  // namespace

IDirect3D9* Direct3DCreate9() {
    if (!D3DGlStart()) return nullptr;
    IDirect3D9* direct3D = new Direct3D;
    D3DGlStop();  // it holds the context itself
    return direct3D;
}
