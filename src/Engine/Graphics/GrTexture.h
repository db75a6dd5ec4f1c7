// Textures: the pictures that materials show. They are made from pictures, read from files in the background, packed
// into sheets, drawn into by the device, and edited while the game runs.
//
//     HGrTexture cloth = GrTextureLoad(name, kGrTextureIsWritable);
//     GrTextureAdjustColor(cloth, {.hue = 0.5f});
//
// Sides are powers of two, at least 4; render targets can have any size. A texture whose file is missing or damaged
// stays transparent.
#pragma once

#include "Engine/Graphics/GrTypes.h"
#include "Engine/Image/Image.h"

enum GrTextureFlags : uint32_t {
    kGrTextureKeepsPixels = 0x2,       // keeps a copy in the game's memory
    kGrTextureIsCursor = 0x4,          // 32 x 32
    kGrTextureIsFiner = 0x8,           // one mip level finer than the device's settings ask for
    kGrTextureHasFullDetail = 0x10,    // ignores the device's setting for less detail
    kGrTextureHasOneLevel = 0x20,      // no smaller mip levels
    kGrTextureIsWritable = 0x40,       // can be edited
    kGrTextureAvoidsDxt1 = 0x80,       // for devices that draw DXT1 badly
    kGrTextureHasOwnLevels = 0x100,    // as many mip levels as its creator gives it
    kGrTextureHasDepth = 0x200,        // render targets only
    kGrTextureIsTarget = 0x10000,      // only the device draws into it
    kGrTextureIsDiscardable = 0x20000  // only the device holds the pixels; if they are lost, the file is read again
};

HGrTexture GrTextureCreate(const ImgView& picture, uint32_t flags = 0);
HGrTexture GrTextureCreate(ImgPicture&& picture, uint32_t flags = 0);  // takes over the picture without copying it
HGrTexture GrTextureCreateEmpty(ImgFormat format, ImgSize size, uint32_t levelCount, uint32_t flags);  // transparent
HGrTexture GrTextureDuplicate(HGrTexture texture);  // edits of one don't change the other

// If the same file is loaded several times, all handles share one texture. With kGrTextureIsWritable, the texture gets
// its own copy of the pixels when it is first edited.
HGrTexture GrTextureLoad(const char16_t* name, uint32_t flags = 0);

HGrTexture GrTextureCreateRenderTarget(ImgSize size, bool hasAlpha);
HGrTexture GrTextureCreateRenderTargetEx(ImgSize size, ImgFormat format, bool hasDepth = true);
void GrTextureResizeRenderTarget(HGrTexture texture, ImgSize size, ImgFormat format);

// Edits of writable textures. An edit is made immediately if the textures are loaded and the frame has time left.
// Otherwise it has to wait, but never longer than until the texture is drawn.
//
// GrTextureBlt takes the picture from level `level` of `from`, and `rect` is in pixels of that level.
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
void GrTextureRemoveLevel(HGrTexture texture);                 // the largest, so that the texture has half the size
void GrTextureUnpack(HGrTexture texture, ImgAlphaRange half);  // stretches half of the alpha range to the whole range
void GrTextureSetBudget(bool isLimited);                       // false: a frame has time for every edit

uint32_t GrTextureSampleAlpha(HGrTexture texture, Vec2 coordinates, uint32_t level);  // DXT5 only

// Cube textures, with the faces +x, -x, +y, -y, +z, -z. Cube textures can't be edited.
HGrTextureCube GrTextureCubeCreate(std::span<const ImgView, 6> faces, uint32_t flags = 0);
HGrTextureCube GrTextureCubeCreate(ImgCube&& faces, uint32_t flags = 0);
HGrTextureCube GrTextureCubeLoad(const char16_t* name, uint32_t flags = 0);  // a DDS file

// Sheets: many small pictures in one texture. When a picture's texture is closed, its area is free again.
HGrTextureSheet GrTextureSheetCreate(ImgSize size);
HGrTexture GrTextureSheetAlloc(HGrTextureSheet sheet, ImgSize size, ImgRect& rect);  // null: it doesn't fit
bool GrTextureSheetCanFit(HGrTextureSheet sheet, ImgSize size);
bool GrTextureSheetIsFull(HGrTextureSheet sheet);
HGrTexture GrTextureSheetGetTexture(HGrTextureSheet sheet);
