// The device: the game's window, the Direct3D device that draws into it, and everything that is kept on that device.
#pragma once

#include <chrono>

#include "Engine/Dx9/Dx9Draw.h"
#include "Engine/Dx9/Dx9Enum.h"
#include "Engine/Dx9/Dx9PerfHud.h"
#include "Engine/Dx9/Dx9Shader.h"
#include "Engine/Dx9/Dx9Tex.h"
#include "Engine/Graphics/GrDdi.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"
#include "Host/HostWindow.h"

struct Dx9Window {
    HostWindow* host = nullptr;
    GrDevMode mode = GrDevMode::kWindowed;  // kOwnSize: it isn't shown
    HostRect place{};                       // of the picture, which a full screen stretches
    ImgSize reportedSize;                   // to the game
    GrTextureId cursor;
    int32_t hotX = 0, hotY = 0;
};

// Haze, as the shaders take it.
struct Dx9Haze {
    bool isOn = false, hasHeight = false;
    GrArgb argb = 0;
    Vec4 color{}, params{}, height{};
};

struct Dx9Target {
    GrTextureId texture;  // none: the back buffer
    bool hasDepth = true;
    GrRect viewport = {0, 0, 1, 1};                    // fractions; y counts upward
    D3DPtr<IDirect3DSurface> backBuffer, depthBuffer;  // the device's own
    D3DPtr<IDirect3DSurface> textureDepth;             // for textures that don't fit the device's
    ImgSize textureDepthSize;
};

struct Dx9Device {
    ~Dx9Device();

    GrDeviceId id;
    GrDdiCallbacks layer;  // the graphics layer's functions
    Dx9AdapterInfo adapter;

    D3DPtr<IDirect3DDevice9> direct3D;  // null until the first settings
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

    Dx9Window window;
    Dx9Haze haze;
    Dx9Target target;
    Array<GrPlane> clipPlanes;
    Dx9Light lights[kDx9Lights];

    Dx9BufferState buffers;
    Dx9TextureState textures;
    Dx9ShaderState shaders;
    Dx9DrawState draw;
    std::unique_ptr<Dx9PerfOverlay> hud;  // null until it is first shown
};

// Making and setting up.
GrDdiResult Dx9DeviceCreate(Dx9Device& device, const GrCmdCreateDevice& command);
bool Dx9DeviceApplySettings(Dx9Device& device, uint32_t changed);  // GrDeviceDirtyFlags; false: the device is lost
constexpr uint32_t kDx9ApplyAll = 0x80;                            // after another window mode, or a loss
bool Dx9DeviceReset(Dx9Device& device);
void Dx9DeviceRequestReset(Dx9Device& device);
GrDdiResult Dx9ResetCommand(Dx9Device& device);
uint32_t Dx9GetSetting(const Dx9Device& device, GrDevSetting setting, uint32_t absent = 0);
uint32_t Dx9MaxAnisotropy(const Dx9Device& device);  // 1: none
GrDdiResult Dx9ClearCaps(Dx9Device& device, const GrCmdClearCaps& command);
void Dx9GetDescription(const Dx9Device& device, const GrCmdGetDescription& command);

// The window.
bool Dx9WindowCreate(Dx9Device& device);
void Dx9WindowDestroy(Dx9Device& device);
void Dx9WindowFindPlace(Dx9Device& device);  // from the settings
void Dx9WindowShow(Dx9Device& device);       // where it belongs
void Dx9WindowUpdateCursor(Dx9Device& device);
GrDdiResult Dx9SetCursor(Dx9Device& device, const GrCmdSetCursor& command);
void Dx9Ime(const GrCmdIme& command);

// Scenes.
GrDdiResult Dx9DeviceBeginScene(Dx9Device& device);
void Dx9DeviceEndScene(Dx9Device& device);
GrDdiResult Dx9Clear(Dx9Device& device, const GrCmdClear& command);
void Dx9SetClipPlanes(Dx9Device& device, const GrCmdSetClipPlanes& command);
GrDdiResult Dx9SetViewport(Dx9Device& device, const GrCmdSetViewport& command);
GrDdiResult Dx9DeviceSetViewport(Dx9Device& device);
void Dx9SetHaze(Dx9Device& device, const GrCmdSetHaze& command);
void Dx9SetHazeHeight(Dx9Device& device, const GrCmdSetHazeHeight& command);
GrDdiResult Dx9SetRenderTarget(Dx9Device& device, const GrCmdSetRenderTarget& command);
GrDdiResult Dx9CopyBackBuffer(Dx9Device& device, const GrCmdCopyBackBuffer& command);
GrDdiResult Dx9ReadBackBuffer(Dx9Device& device, const GrCmdReadBackBuffer& command);
GrDdiResult Dx9EndFrame(Dx9Device& device, const GrCmdEndFrame& command);
