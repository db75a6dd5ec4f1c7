// The device: the game's window, the Direct3D device that draws into it, and everything that is kept on that device.
//
// Two versions of Direct3D can draw. What is the same for both is here; each has a device of its own on top of this
// one, with its shaders and states, and fills in what it does in its own way.
#pragma once

#include <chrono>

#include "Engine/Dx/DxDraw.h"
#include "Engine/Dx/DxEnum.h"
#include "Engine/Dx/DxPerfHud.h"
#include "Engine/Dx/DxPlace.h"
#include "Engine/Dx/DxStates.h"
#include "Engine/Dx/DxTex.h"
#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

struct DxWindow {
    HostWindow* host = nullptr;
    GrDevMode mode = GrDevMode::kWindowed;  // kOwnSize: it isn't shown
    DxWish wish;
    DxPlace place;                     // what came of that,
    std::vector<HostScreen> screens;   // on these
    std::vector<GrDisplayMode> modes;  // of the one on which it is
    HostRect told[2]{};                // to the settings: of a window, and of a full screen
    DxLook shown;                      // and the picture's size, as the game knows them
    ImgSize reported;                  // none: it wasn't shown yet
    GrTextureId cursor;
    int32_t hotX = 0, hotY = 0;

    bool IsShown() const { return reported.width != 0; }
};

// Haze, as the shaders take it.
struct DxHaze {
    bool isOn = false, hasHeight = false;
    GrArgb argb = 0;
    Vec4 color{}, params{};
    Vec4 height = kNoHeight;
    // Shaders of materials always reckon with a height: with this one, only the distance counts.
    static constexpr Vec4 kNoHeight = {0, 1e6f, 0, 1e6f};
};

struct DxTarget {
    GrTextureId texture;  // none: the back buffer
    bool hasDepth = true;
    GrRect viewport = {0, 0, 1, 1};                    // fractions; y counts upward
    D3DPtr<IDirect3DSurface> backBuffer, depthBuffer;  // the device's own
    D3DPtr<IDirect3DSurface> textureDepth;             // for textures that don't fit the device's
    ImgSize textureDepthSize;
};

struct DxDevice {
    explicit DxDevice(DxVersion& ofVersion) : version(ofVersion) {}
    DxDevice(const DxDevice&) = delete;
    virtual ~DxDevice();

    // Calls that the versions have in different forms.
    virtual D3DResult CreateDirect3D(uint32_t behavior, const D3DPresentParameters& parameters) = 0;
    virtual D3DResult CreateMemorySurface(const D3DSurfaceDesc& desc, IDirect3DSurface*& surface) = 0;
    virtual D3DResult CopyPicture(IDirect3DSurface* from, IDirect3DSurface* to) = 0;
    virtual D3DResult ReadPicture(IDirect3DSurface* from, IDirect3DSurface* memory) = 0;
    virtual D3DResult SetSamplerState(uint32_t sampler, uint32_t state, uint32_t value) = 0;
    virtual D3DResult SetTarget(IDirect3DSurface* color, IDirect3DSurface* depth) = 0;  // depth null: none
    virtual void SetPixelVertices(uint32_t format) = 0;                                 // that need no shader
    virtual D3DResult DrawIndexed(IDirect3DBuffer* indices, uint32_t baseVertex, uint32_t vertexCount,
                                  uint32_t firstIndex, uint32_t triangles) = 0;

    // Materials: how they are kept on the device, and how they draw.
    virtual uint32_t GetPassCount(GrMaterialDescId material) = 0;  // 0: it can't be drawn
    // Tells the places of each stage's texture in the material's list; returns the number of stages.
    virtual uint32_t BeginPass(GrMaterialDescId material, uint32_t pass, int32_t (&textures)[kD3DStages]) = 0;
    virtual void SetUpItem(const DxDrawItem& item, uint32_t pass) = 0;
    virtual void EndBatch() = 0;
    virtual void ReleaseObject(GrIdType type, uint32_t id) = 0;
    virtual void SetPlainState() = 0;       // for what the back-end draws by itself
    virtual void ResetShaderState() = 0;    // after the device itself was reset
    virtual void ReleaseShaderState() = 0;  // it is made again when it is needed

    // For a version that has more to do than that.
    virtual void BeforeReset() {}
    virtual void AfterReset() {}
    virtual void OnBeginScene() {}
    virtual void OnEndFrame(bool /*wasInScene*/) {}
    virtual void ApplyHaze() {}
    virtual void ApplyLight(uint32_t /*slot*/) {}

    GrDeviceId id;
    DxVersion& version;
    GrDdiCallbacks layer;  // the graphics layer's functions
    DxAdapterInfo adapter;

    D3DPtr<IDirect3DDevice> direct3D;  // null until the first settings
    bool isLost = false;
    bool needsReset = false;  // the driver failed
    bool isInScene = false;
    bool hasSoftwareVertices = false;
    bool blendsMipLevels = true;
    uint32_t shaderLevel = 3;
    uint32_t boneMatrices = 0;   // that a shader can hold
    uint32_t frame = 1;          // never 0
    uint32_t frameInterval = 0;  // ms; 0: as fast as it goes
    std::chrono::steady_clock::time_point lastPresent{};

    D3DSurfaceDesc backBuffer{};
    D3DFormat depthFormat = D3DFMT_D24S8;
    uint32_t multisample = 0;
    D3DPtr<IDirect3DSurface> readBack;  // in plain memory

    DxWindow window;
    DxHaze haze;
    DxTarget target;
    Array<GrPlane> clipPlanes;
    DxLight lights[kDxLights];

    DxBufferState buffers;
    DxTextureState textures;
    DxStates states;
    DxDrawState draw;
    std::unique_ptr<DxPerfOverlay> hud;  // null until it is first shown
};

// A version's device, with the forms that it has for everything.
template <class Direct3D, class Interface>
struct DxDeviceOf : DxDevice {
    using DxDevice::DxDevice;

    D3DResult CreateDirect3D(uint32_t behavior, const D3DPresentParameters& parameters) override {
        Interface* made = nullptr;
        const D3DResult result =
            static_cast<Direct3D&>(*version.direct3D).CreateDevice(adapter.ordinal, behavior, parameters, made);
        if (!D3DFailed(result)) direct3D.reset(made);
        return result;
    }
    Interface& GetDirect3D() { return static_cast<Interface&>(*direct3D); }
};

// Making and setting up.
GrDdiResult DxDeviceCreate(DxDevice& device, const GrCmdCreateDevice& command);
bool DxDeviceApplySettings(DxDevice& device, uint32_t changed);  // GrDeviceDirtyFlags; false: the device is lost
constexpr uint32_t kDxApplyAll = 0x80;                           // after another window mode, or a loss
void DxDeviceRequestReset(DxDevice& device);
GrDdiResult DxResetCommand(DxDevice& device);
uint32_t DxGetSetting(const DxDevice& device, GrDevSetting setting, uint32_t absent = 0);
uint32_t DxMaxAnisotropy(const DxDevice& device);  // 1: none
GrDdiResult DxClearCaps(DxDevice& device, const GrCmdClearCaps& command);
void DxGetDescription(const DxDevice& device, const GrCmdGetDescription& command);

// The window.
bool DxWindowCreate(DxDevice& device);
void DxWindowDestroy(DxDevice& device);
void DxWindowFindPlace(DxDevice& device);  // from the settings, which then tell what is shown
void DxWindowShow(DxDevice& device);       // there
GrDdiResult DxEnumMode(DxVersion& version, DxDevice* device, const GrCmdEnumMode& command);  // null: none
void DxWindowUpdateCursor(DxDevice& device);
GrDdiResult DxSetCursor(DxDevice& device, const GrCmdSetCursor& command);
void DxIme(const GrCmdIme& command);

// Scenes.
GrDdiResult DxDeviceBeginScene(DxDevice& device);
void DxDeviceEndScene(DxDevice& device);
GrDdiResult DxClear(DxDevice& device, const GrCmdClear& command);
void DxSetClipPlanes(DxDevice& device, const GrCmdSetClipPlanes& command);
GrDdiResult DxSetViewport(DxDevice& device, const GrCmdSetViewport& command);
GrDdiResult DxDeviceSetViewport(DxDevice& device);
void DxSetHaze(DxDevice& device, const GrCmdSetHaze& command);
void DxSetHazeHeight(DxDevice& device, const GrCmdSetHazeHeight& command);
GrDdiResult DxSetRenderTarget(DxDevice& device, const GrCmdSetRenderTarget& command);
GrDdiResult DxCopyBackBuffer(DxDevice& device, const GrCmdCopyBackBuffer& command);
GrDdiResult DxReadBackBuffer(DxDevice& device, const GrCmdReadBackBuffer& command);
GrDdiResult DxEndFrame(DxDevice& device, const GrCmdEndFrame& command);

// An object's place in one of the device's tables. Ids go out again, so whatever is kept there must go with the object:
// this tells the graphics layer to report its end.
template <class Table, GrIdType Type>
auto& DxHold(DxDevice& device, Table& table, GrId<Type> id) {
    if constexpr (requires { table.SetCount(0); }) {
        if (id.value >= table.Count()) table.SetCount(id.value + 1);
    } else {
        if (id.value >= table.size()) table.resize(id.value + 1);
    }
    device.layer.idMark(device.id, Type, id.value);
    return table[id.value];
}
