// IDirect3D8 and IDirect3D9: the graphics card, what it supports, and how to create a device.
#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <vector>

#include "Base/rtl/Str.h"
#include "Host/D3D/D3DCounted.h"
#include "Host/D3D/D3DDevice.h"
#include "Host/D3D/D3DFormat.h"

namespace {

// In megabytes. Cards with less use system memory, too. Also assumed if OpenGL can't say how much there is.
constexpr uint32_t kMinVideoMemory = 512;

uint32_t GetVideoMemory() {
    GLint kilobytes[4]{};  // only the first is needed, but GL_TEXTURE_FREE_MEMORY_ATI returns four
    if (epoxy_has_gl_extension("GL_NVX_gpu_memory_info"))
        glGetIntegerv(GL_GPU_MEMORY_INFO_DEDICATED_VIDMEM_NVX, kilobytes);
    else if (epoxy_has_gl_extension("GL_ATI_meminfo"))
        glGetIntegerv(GL_TEXTURE_FREE_MEMORY_ATI, kilobytes);
    return std::max(uint32_t(kilobytes[0]) / 1024, kMinVideoMemory);
}

const char* GetRenderer() { return reinterpret_cast<const char*>(glGetString(GL_RENDERER)); }
bool DrawsInSoftware() { return std::strstr(GetRenderer(), "llvmpipe") || std::strstr(GetRenderer(), "softpipe"); }

// Finds the graphics card that shows the desktop. With software rendering, there is none.
void FindCard(D3DAdapterIdentifier& identifier) {
    if (DrawsInSoftware()) return;
    std::error_code error;
    for (const auto& card : std::filesystem::directory_iterator("/sys/class/drm", error)) {
        auto read = [&](const char* name) {
            uint32_t value = 0;
            std::ifstream(card.path() / "device" / name) >> std::hex >> value;
            return value;
        };
        if (!read("boot_vga")) continue;
        identifier.vendorId = read("vendor");
        identifier.deviceId = read("device");
    }
}

GLint GetMaxSamples() {
    GLint most = 0;
    glGetIntegerv(GL_MAX_SAMPLES, &most);
    return most;
}

// What differs between the versions of Direct3D.
struct Version {
    uint32_t vertexShaders, pixelShaders;  // the newest versions, written like the first word of a shader
    uint32_t vertexConstants, textures;
};

// There is only one adapter, even if the computer has several, because OpenGL chooses the graphics card.
template <class Interface, class Device>
class Direct3D final : public D3DCounted<Interface> {
public:
    using Create = D3DResult (*)(const D3DPresentParameters&, Device*&);
    Direct3D(const Version& version, Create create) : m_version(version), m_create(create) {}

    uint32_t GetAdapterCount() override { return 1; }

    // Identifies the real card, so that the game's rules for graphics chips apply. The game also has rules for old,
    // faulty drivers. OpenGL's driver isn't one of these, so it gets a higher version than any of them.
    D3DResult GetAdapterIdentifier(uint32_t, D3DAdapterIdentifier& identifier) override {
        identifier = {.driverVersion = 10ull << 48, .videoMemory = GetVideoMemory()};
        FindCard(identifier);
        StrCopyA(identifier.description, GetRenderer(), sizeof identifier.description);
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
                .maxSimultaneousTextures = m_version.textures,
                .maxVertexShaderConst = m_version.vertexConstants,
                .vertexShaderVersion = m_version.vertexShaders,
                .pixelShaderVersion = m_version.pixelShaders};
        // Software rendering gets no anisotropic filter: with it, a single picture of a wide road could take minutes.
        if (!DrawsInSoftware() && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic")) {
            GLfloat most = 1;
            glGetFloatv(GL_MAX_TEXTURE_MAX_ANISOTROPY_EXT, &most);
            caps.maxAnisotropy = uint32_t(most);
        }
        return D3D_OK;
    }

    // If a device is asked for too many samples, it uses as many as it can. Refusing would leave players without a
    // picture if their settings came from another computer. Quality levels aren't supported.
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

    D3DResult CreateDevice(uint32_t, uint32_t, const D3DPresentParameters& parameters, Device*& device) override {
        return m_create(parameters, device);
    }

private:
    Version m_version;
    Create m_create;
};

template <class Interface, class Device>
Interface* Start(const Version& version, D3DResult (*create)(const D3DPresentParameters&, Device*&)) {
    if (!D3DGlAddContextUser()) return nullptr;
    Interface* direct3D = new Direct3D<Interface, Device>(version, create);
    D3DGlRemoveContextUser();  // from now on, the new object keeps it alive
    return direct3D;
}

}  // namespace

// Direct3D 8 gets only four textures, because the game's own vertex shaders have no room for the transforms of more.
IDirect3D8* Direct3DCreate8() {
    constexpr Version kVersion = {.vertexShaders = 0xFFFE0101,
                                  .pixelShaders = 0xFFFF0101,
                                  .vertexConstants = kD3DVertexConstants8,
                                  .textures = 4};
    return Start<IDirect3D8>(kVersion, D3DCreateDevice8);
}

IDirect3D9* Direct3DCreate9() {
    constexpr Version kVersion = {.vertexShaders = 0xFFFE0200,
                                  .pixelShaders = 0xFFFF0200,
                                  .vertexConstants = kD3DVertexConstants,
                                  .textures = kD3DStages};
    return Start<IDirect3D9>(kVersion, D3DCreateDevice9);
}
