// Textures on the device. Each is created when it is first needed, in the best format that the device supports. When
// video memory runs short, some textures lose their largest mip level (DxTextureAdjustDetailToBudget).
#pragma once

#include <memory>

#include "Base/rtl/List.h"
#include "Engine/Graphics/GrCommand.h"
#include "Engine/Graphics/GrTexData.h"
#include "Host/D3D/Direct3D.h"

struct DxDevice;

struct DxTexture {
    GrTextureId id;
    GrTextureKind kind;
    uint32_t flags;  // GrTextureFlags
    ImgSize size;
    uint32_t levels;
    ImgFormat format = kImgNoFormat;
    uint32_t bitsPerPixel = 0;

    D3DPtr<IDirect3DTexture> object;   // null: the device couldn't create it
    D3DPtr<IDirect3DTexture> staging;  // a render target's copy in main memory, for changing and reading it

    uint32_t skippedLevels = 0;  // how many of its largest mip levels aren't used
    uint32_t bytes = 0;          // size of the levels that are used
    uint32_t lastUse = 0;        // frame number
    float depth = 0;             // the smallest depth at which it was drawn in frame `lastUse`
    Link<DxTexture> link;
};

struct DxTextures {
    Array<std::unique_ptr<DxTexture>> byId = Array<std::unique_ptr<DxTexture>>(64);
    List<DxTexture, &DxTexture::link> byUse;  // the least recently used first
    Array<GrTextureId> stages;                // the texture that is bound to each stage
    uint32_t formats = 0, targetFormats = 0;  // a bit for each ImgFormat that the device supports
    uint32_t skippedLevels = 0;               // the player's setting: how many of the largest levels textures omit
    uint32_t reducedCount = 0;                // how many textures omit more levels than that
    uint32_t lastReduction = 0;               // the frame in which a texture last lost detail
    uint32_t frameBytes = 0;                  // size of the textures used in this frame
};

void DxTextureMark(DxDevice& device, const GrCmdMarkTextures& command);
void DxTextureUpdateRect(DxDevice& device, const GrCmdUpdateTexture& command);
void DxTextureDestroy(DxDevice& device, GrTextureId id);

// Binds a texture to each stage. `drawDepth` is how far away they are drawn: if video memory runs short, far textures
// lose detail first.
void DxTextureSetStages(DxDevice& device, std::span<const GrTextureId> textures, float drawDepth);
void DxTextureResetStages(DxDevice& device);

bool DxTextureGetSize(const DxDevice& device, GrTextureId id, ImgSize& size);
// For render targets; other textures give an error. DxTextureReadBack copies the surface to main memory, and gets the
// copy.
GrDdiResult DxTextureGetTargetSurface(DxDevice& device, GrTextureId id, const DxTexture*& texture,
                                      D3DPtr<IDirect3DSurface>& surface);
GrDdiResult DxTextureReadBack(DxDevice& device, GrTextureId id, const DxTexture*& texture,
                              D3DPtr<IDirect3DSurface>& surface);

void DxTextureSetDetail(DxDevice& device, uint32_t skippedLevels);
// Keeps the textures within the video memory; called once per frame. `otherBytes` is what everything else uses.
void DxTextureAdjustDetailToBudget(DxDevice& device, uint64_t otherBytes);

void DxTextureReleaseDefaultPool(DxDevice& device);  // before a reset of the device
void DxTextureRecreateMissing(DxDevice& device);     // after a reset of the device
void DxTextureDestroyAll(DxDevice& device);
