// Textures: the pictures that materials show. They are made from pictures, read from files in the background, packed
// into sheets, drawn into by the device, and edited while the game runs.
//
//     HGrTexture cloth = GrTextureLoad(name, kGrTextureIsWritable);
//     GrTextureAdjustColor(cloth, {.hue = 0.5f});
//
// Sides are powers of two from 4 on, but for render targets. A texture whose file is missing or broken stays clear.
#pragma once

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Image/Image.h"

enum GrTextureFlags : uint32_t {
    kGrTextureKeepsPixels = 0x2,       // in the game's memory
    kGrTextureIsCursor = 0x4,          // 32 x 32
    kGrTextureIsFiner = 0x8,           // by one level than the device's settings ask for
    kGrTextureHasFullDetail = 0x10,    // whatever they ask for
    kGrTextureHasOneLevel = 0x20,      // it has no smaller ones for the distance
    kGrTextureIsWritable = 0x40,       // it takes edits
    kGrTextureAvoidsDxt1 = 0x80,       // where devices draw that badly
    kGrTextureHasOwnLevels = 0x100,    // as many as its maker gives, and not the whole chain
    kGrTextureHasDepth = 0x200,        // of render targets
    kGrTextureIsTarget = 0x10000,      // only the device draws into it
    kGrTextureIsDiscardable = 0x20000  // the device alone holds the pixels; when lost, they are read again
};

HGrTexture GrTextureCreate(const ImgView& picture, uint32_t flags = 0);
HGrTexture GrTextureCreate(ImgPicture&& picture, uint32_t flags = 0);  // keeps it, without a copy
HGrTexture GrTextureCreateEmpty(ImgFormat format, ImgSize size, uint32_t levelCount, uint32_t flags);  // clear
HGrTexture GrTextureDuplicate(HGrTexture texture);  // edits of one don't show in the other

// Who asks for the same file gets the same texture, or, with kGrTextureIsWritable, one that is its own once edited.
HGrTexture GrTextureLoad(const char16_t* name, uint32_t flags = 0);

HGrTexture GrTextureCreateRenderTarget(ImgSize size, bool hasAlpha);
HGrTexture GrTextureCreateRenderTargetEx(ImgSize size, ImgFormat format, bool hasDepth);
void GrTextureResizeRenderTarget(HGrTexture texture, ImgSize size, ImgFormat format);

// Edits of writable textures. Each runs at once when the textures are there and the frame has time left; if not, it
// waits in line, at the latest until the texture is drawn.
void GrTextureBlt(HGrTexture to, ImgPoint place, HGrTexture from, const ImgRect& rect, uint32_t level = 0,
                  uint32_t flags = 0);  // ImgBltFlags
void GrTextureBltAll(HGrTexture to, ImgPoint place, HGrTexture from, uint32_t flags = 0);
struct GrColorChange {
    float brightness = 0;
    float contrast = 1;
    float hue = 0;  // in radians
    float saturation = 1;
    float value = 1;
    bool operator==(const GrColorChange&) const = default;
};
void GrTextureAdjustColor(HGrTexture texture, const GrColorChange& change);
void GrTextureRemoveLevel(HGrTexture texture);  // the largest: half the size is left
void GrTextureUnpack(HGrTexture texture, ImgUnpackHalf half);
void GrTextureSetBudget(bool isLimited);  // false: a frame has time for every edit

uint32_t GrTextureSampleAlpha(HGrTexture texture, Vec2 coordinates, uint32_t level);  // of DXT5

// Six faces: +x, -x, +y, -y, +z, -z. They take no edits.
HGrTextureCube GrTextureCubeCreate(std::span<const ImgView, 6> faces, uint32_t flags = 0);
HGrTextureCube GrTextureCubeCreate(ImgCube&& faces, uint32_t flags = 0);
HGrTextureCube GrTextureCubeLoad(const char16_t* name, uint32_t flags = 0);  // a DDS file

// Sheets: many small pictures in one texture. A picture's place is free again when its texture closes.
HGrTextureSheet GrTextureSheetCreate(ImgSize size);
HGrTexture GrTextureSheetAlloc(HGrTextureSheet sheet, ImgSize size, ImgRect& rect);  // null: it doesn't fit
bool GrTextureSheetCanFit(HGrTextureSheet sheet, ImgSize size);
bool GrTextureSheetIsFull(HGrTextureSheet sheet);
HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet);
