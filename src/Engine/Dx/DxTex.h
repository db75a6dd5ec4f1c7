// Textures on the device. Each is made when it is first needed, in the best format that the device takes, and kept to
// the memory that there is: what looks least sharp anyway loses its largest mip level first.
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

    D3DPtr<IDirect3DTexture> texture;  // null: it couldn't be made
    D3DPtr<IDirect3DTexture> staging;  // of render targets, in plain memory: for changing and reading them

    uint32_t detail = 0;   // the finest level that is used
    uint32_t bytes = 0;    // from that level on
    uint32_t lastUse = 0;  // frame
    float depth = 0;       // the smallest at which it was seen in that frame
    Link<DxTexture> link;
};

struct DxTextureState {
    Array<std::unique_ptr<DxTexture>> byId = Array<std::unique_ptr<DxTexture>>(64);
    List<DxTexture, &DxTexture::link> byUse;  // the least recently used first
    Array<GrTextureId> stages;                // what is bound to each
    uint32_t formats = 0, targetFormats = 0;  // a bit for each ImgFormat that the device takes
    uint32_t detail = 0;                      // the player's setting: levels that every texture does without
    uint32_t reducedCount = 0;                // textures that do without more
    uint32_t lastReduction = 0;               // frame
    uint32_t frameBytes = 0;                  // used in this frame
};

void DxTextureMark(DxDevice& device, const GrCmdMarkTextures& command);
void DxTextureUpdateRect(DxDevice& device, const GrCmdUpdateTexture& command);
void DxTextureRelease(DxDevice& device, GrTextureId id);

void DxTextureSetStages(DxDevice& device, std::span<const GrTextureId> textures, float depth);
void DxTextureResetStages(DxDevice& device);

bool DxTextureGetSize(const DxDevice& device, GrTextureId id, ImgSize& size);
// The picture to draw into, or with `readsBack` a copy of it in plain memory.
GrDdiResult DxTextureGetSurface(DxDevice& device, GrTextureId id, bool readsBack, bool mustBeTarget,
                                const DxTexture*& texture, D3DPtr<IDirect3DSurface>& surface);

void DxTextureSetDetail(DxDevice& device, uint32_t level);
// Once a frame. `other` is what is used besides textures.
void DxTextureBudget(DxDevice& device, uint64_t other);

// Around a reset of the device.
void DxTextureReleaseDefaultPool(DxDevice& device);
void DxTextureRecreate(DxDevice& device);
void DxTextureDestroyAll(DxDevice& device);
