// Textures on the device. Each is made when it is first needed, in the best format that the device takes, and kept to
// the memory that there is: what looks least sharp anyway loses its largest mip level first.
#pragma once

#include <memory>

#include "Base/rtl/List.h"
#include "Engine/Graphics/GrCommand.h"
#include "Engine/Graphics/GrTexData.h"
#include "Host/D3D/D3D9.h"

struct Dx9Device;

struct Dx9Texture {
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
    Link<Dx9Texture> link;
};

struct Dx9TextureState {
    Array<std::unique_ptr<Dx9Texture>> byId = Array<std::unique_ptr<Dx9Texture>>(64);
    List<Dx9Texture, &Dx9Texture::link> byUse;  // the least recently used first
    Array<GrTextureId> stages;                  // what is bound to each
    uint32_t formats = 0, targetFormats = 0;    // a bit for each ImgFormat that the device takes
    uint32_t detail = 0;                        // the player's setting: levels that every texture does without
    uint32_t reducedCount = 0;                  // textures that do without more
    uint32_t lastReduction = 0;                 // frame
    uint32_t frameBytes = 0;                    // used in this frame
};

void Dx9TextureMark(Dx9Device& device, const GrCmdMarkTextures& command);
void Dx9TextureUpdateRect(Dx9Device& device, const GrCmdUpdateTexture& command);
void Dx9TextureRelease(Dx9Device& device, GrTextureId id);

void Dx9TextureSetStages(Dx9Device& device, std::span<const GrTextureId> textures, float depth);
void Dx9TextureResetStages(Dx9Device& device);

bool Dx9TextureGetSize(const Dx9Device& device, GrTextureId id, ImgSize& size);
// The picture to draw into, or with `readsBack` a copy of it in plain memory.
GrDdiResult Dx9TextureGetSurface(Dx9Device& device, GrTextureId id, bool readsBack, bool mustBeTarget,
                                 const Dx9Texture*& texture, D3DPtr<IDirect3DSurface>& surface);

void Dx9TextureSetDetail(Dx9Device& device, uint32_t level);
// Once a frame. `other` is what is used besides textures.
void Dx9TextureBudget(Dx9Device& device, uint64_t other);

// Around a reset of the device.
void Dx9TextureReleaseDefaultPool(Dx9Device& device);
void Dx9TextureRecreate(Dx9Device& device);
void Dx9TextureDestroyAll(Dx9Device& device);
