// The device: the game's window, the Direct3D device that draws into it, and everything that is kept on that device.
//
// The game draws with Direct3D 8 or 9. DxDevice has what both versions share. Dx8Device and Dx9Device derive from it,
// add their shaders and states, and implement the calls that differ.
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
    GrDevMode mode = GrDevMode::kWindowed;          // kOwnSize: the window is hidden
    DxWish wish;                                    // what the player and the settings ask for
    DxWindowPlace place;                            // what DxFindPlace chose for `wish`
    std::vector<HostScreen> screens;                // the screens on which `place` is based
    std::vector<GrDisplayMode> modes;               // the display modes of the window's screen
    HostRect storedWindowed{}, storedFullScreen{};  // the window's places as last written to the settings
    DxWindowStyle reportedStyle;                    // mode and border, as last reported to the game
    ImgSize reportedSize;  // the picture's size, as last reported to the game; 0 x 0: the window wasn't shown yet
    GrTextureId cursor;
    int32_t hotX = 0, hotY = 0;  // the pixel of the cursor that points

    bool WasEverShown() const { return reportedSize.width != 0; }
};

// Haze, in the form that shaders need.
struct DxHaze {
    bool isOn = false, hasHeight = false;
    GrArgb argb = 0;
    Vec4 color{};
    Vec4 params{};            // start, end, 1 / (end - start), end / (end - start)
    Vec4 height = kNoHeight;  // low, 1 / (2 * (high - low)), 1 / (high - low), high / (high - low)
    // Makes the haze near the ground invisible. Materials' own shaders compute this haze even when it is off.
    static constexpr Vec4 kNoHeight = {0, 1e6f, 0, 1e6f};
};

struct DxTarget {
    GrTextureId texture;  // none: the back buffer
    bool hasDepth = true;
    GrRect viewport = {0, 0, 1, 1};                    // fractions of the target's size; y counts upward
    D3DPtr<IDirect3DSurface> backBuffer, depthBuffer;  // the window's own
    D3DPtr<IDirect3DSurface> textureDepth;             // the depth buffer for textures that can't use the window's
    ImgSize textureDepthSize;
};

struct DxStagePass;

struct DxDevice {
    explicit DxDevice(DxBackEnd& itsBackEnd) : backEnd(itsBackEnd) {}
    DxDevice(const DxDevice&) = delete;
    virtual ~DxDevice();

    // Calls that differ between the versions of Direct3D.
    virtual D3DResult CreateDirect3D(uint32_t behavior, const D3DPresentParameters& parameters) = 0;
    virtual D3DResult CreateMemorySurface(const D3DSurfaceDesc& desc, IDirect3DSurface*& surface) = 0;
    virtual D3DResult CopyPicture(IDirect3DSurface* from, IDirect3DSurface* to) = 0;
    virtual D3DResult ReadPicture(IDirect3DSurface* from, IDirect3DSurface* memory) = 0;
    virtual D3DResult SendSamplerState(uint32_t sampler, uint32_t state, uint32_t value) = 0;
    virtual D3DResult SetTarget(IDirect3DSurface* color, IDirect3DSurface* depth) = 0;  // `depth` may be null
    virtual void SetScreenVertexFormat(uint32_t format) = 0;  // for vertices in pixel coordinates, which need no shader
    virtual D3DResult DrawIndexed(IDirect3DBuffer* indices, uint32_t baseVertex, uint32_t vertexCount,
                                  uint32_t firstIndex, uint32_t triangles) = 0;

    // Drawing with materials.
    virtual uint32_t GetPassCount(GrMaterialDescId material) = 0;  // 0: the device can't draw the material
    virtual const DxStagePass& BeginPass(GrMaterialDescId material, uint32_t pass) = 0;
    virtual void SetUpItem(const DxDrawItem& item, uint32_t pass) = 0;
    virtual void OnEndBatch() = 0;  // unbinds the indices and, with Direct3D 9, the shaders
    virtual void ReleaseObject(GrIdType type, uint32_t id) = 0;
    virtual void SetPlainState() = 0;      // for drawing without a material, such as the performance display
    virtual void SendDefaultStates() = 0;  // after a reset or after SetPlainState; also sends the shaders' constants
    virtual void ReleaseMaterialsAndShaders() = 0;  // shaders and materials are created again when they are needed

    // Hooks for work that only one version of Direct3D needs.
    virtual void BeforeReset() {}
    virtual void AfterReset() {}
    virtual void OnBeginScene() {}
    virtual void OnEndFrame([[maybe_unused]] bool wasInScene) {}
    virtual void ApplyHaze() {}
    virtual void ApplyLight([[maybe_unused]] uint32_t slot) {}

    GrDeviceId id;
    DxBackEnd& backEnd;
    GrDdiCallbacks layer;  // the graphics layer's functions
    DxAdapterInfo adapter;

    D3DPtr<IDirect3DDevice> direct3D;  // null until settings are first applied
    bool isLost = false;
    bool needsReset = false;  // the driver failed; DxEndFrame tells the game
    bool isInScene = false;
    bool hasSoftwareVertices = false;
    bool blendsMipLevels = true;
    uint32_t shaderLevel = 3;    // the player's setting, 0 to 3
    uint32_t boneMatrices = 0;   // how many matrices a shader can hold
    uint32_t frame = 1;          // never 0, which is `lastUse` of a texture that wasn't drawn yet
    uint32_t frameInterval = 0;  // in ms; 0: no limit
    std::chrono::steady_clock::time_point lastPresent{};

    D3DSurfaceDesc backBuffer{};
    D3DFormat depthFormat = D3DFMT_D24S8;
    uint32_t multisample = 0;
    D3DPtr<IDirect3DSurface> readBack;  // the back buffer's copy in main memory

    DxWindow window;
    DxHaze haze;
    DxTarget target;
    Array<GrPlane> clipPlanes;
    DxLight lights[kDxLights];

    DxBuffers buffers;
    DxTextures textures;
    DxStates states;
    DxBatchView batchView;
    std::unique_ptr<DxPerfHud> hud;  // null until it is first shown
};

// A DxDevice with the interfaces of one version of Direct3D.
template <class Direct3D, class Interface>
struct DxDeviceOf : DxDevice {
    using DxDevice::DxDevice;

    D3DResult CreateDirect3D(uint32_t behavior, const D3DPresentParameters& parameters) override {
        Interface* made = nullptr;
        const D3DResult result =
            static_cast<Direct3D&>(*backEnd.direct3D).CreateDevice(adapter.ordinal, behavior, parameters, made);
        if (!D3DFailed(result)) direct3D.reset(made);
        return result;
    }
    Interface& GetInterface() { return static_cast<Interface&>(*direct3D); }
};

// Creation and settings. DxDeviceInit opens the window; `direct3D` is created when settings are first applied.
GrDdiResult DxDeviceInit(DxDevice& device, const GrCmdCreateDevice& command);
bool DxDeviceApplySettings(DxDevice& device, uint32_t changed);  // GrDeviceDirtyFlags; false: the device is lost
constexpr uint32_t kDxDirtyDevice = 0x80;     // one more flag for `changed`: another window mode, or a lost device
void DxDeviceRequestReset(DxDevice& device);  // after an error of the driver
GrDdiResult DxDeviceResetUnlessLost(DxDevice& device);  // a lost device is reset when the next scene begins
uint32_t DxGetSetting(const DxDevice& device, GrDevSetting setting, uint32_t absent = 0);
uint32_t DxMaxAnisotropy(const DxDevice& device);  // 1: none
GrDdiResult DxDisableCaps(DxDevice& device, const GrCmdClearCaps& command);
void DxDescribeChip(const DxDevice& device, const GrCmdGetDescription& command);

// The game's window.
bool DxWindowCreate(DxDevice& device);
void DxWindowDestroy(DxDevice& device);
void DxWindowChoosePlace(DxDevice& device);  // chooses by the settings, and stores the result there
void DxWindowMoveAndShow(DxDevice& device);  // moves the window to the chosen place
GrDdiResult DxEnumMode(DxBackEnd& backEnd, DxDevice* device, const GrCmdEnumMode& command);  // `device` may be null
void DxWindowUpdateCursor(DxDevice& device);
GrDdiResult DxSetCursor(DxDevice& device, const GrCmdSetCursor& command);
void DxRunImeCommand(const GrCmdIme& command);  // the input method

// Scenes.
GrDdiResult DxBeginSceneIfNeeded(DxDevice& device);
void DxEndSceneIfBegun(DxDevice& device);
GrDdiResult DxClear(DxDevice& device, const GrCmdClear& command);
void DxSetClipPlanes(DxDevice& device, const GrCmdSetClipPlanes& command);
GrDdiResult DxSetViewport(DxDevice& device, const GrCmdSetViewport& command);
GrDdiResult DxApplyViewport(DxDevice& device);
void DxSetHaze(DxDevice& device, const GrCmdSetHaze& command);
void DxSetHazeHeight(DxDevice& device, const GrCmdSetHazeHeight& command);
GrDdiResult DxSetRenderTarget(DxDevice& device, const GrCmdSetRenderTarget& command);
GrDdiResult DxCopyBackBuffer(DxDevice& device, const GrCmdCopyBackBuffer& command);
GrDdiResult DxReadBackBuffer(DxDevice& device, const GrCmdReadBackBuffer& command);
GrDdiResult DxEndFrame(DxDevice& device, const GrCmdEndFrame& command);

// Returns an object's entry in one of the device's tables, and asks the graphics layer to report the object's end
// (kReleaseObject). The entry must be removed then, because ids are reused.
template <class Table, GrIdType Type>
auto& DxFindOrAddEntry(DxDevice& device, Table& table, GrId<Type> id) {
    if constexpr (requires { table.SetCount(0); }) {  // an Array, not a std::vector
        if (id.value >= table.Count()) table.SetCount(id.value + 1);
    } else {
        if (id.value >= table.size()) table.resize(id.value + 1);
    }
    device.layer.idMarkCopied(device.id, Type, id.value);
    return table[id.value];
}
