// Picture files, and work on pictures that takes more than one step of the image library (Image.h).
#pragma once

#include "Engine/Image/Image.h"

// Reading. The contents tell the kind of file. The picture has room for every smaller level, and holds those that the
// file has. `keepPalette`: a picture of indices stays one; else it becomes one of colours.
bool GrImageLoadFile(const char16_t* name, ImgPicture& picture, bool keepPalette = false);
bool GrImageLoadMemory(ImgBytes file, ImgPicture& picture, bool keepPalette = false);
bool GrImageLoadCubeMemory(ImgBytes file, ImgCube& cube);
bool GrImageProbeMemory(ImgBytes file, ImgFileInfo& info);  // what is in it, without reading the pixels

// Writing. The extension tells the kind: vtex, vttx, bmp, dcx, dds, jpg, pcx, psd, raw, rle, tga.
bool GrImageSaveFile(const char16_t* name, const ImgView& picture);
bool GrImageSaveMemory(Array<uint8_t>& file, const char16_t* extension, const ImgView& picture);

// As ImgBltConvert and ImgBltConvertRect, with a note to the developer when a conversion took a detour.
void GrImageBlt(const ImgView& to, const ImgView& from, uint32_t flags = 0);
void GrImageBltRect(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect, uint32_t flags = 0);
void GrReportMissingBlitter(const char* where, ImgFormat to, ImgFormat from, uint32_t flags = 0);

// Make the levels from `first` on, each from the one above it: the first with a fine filter, the other with
// ImgMipGenerate where the format has it.
void GrImageGenerateMips(const ImgView& picture, uint32_t first, float sharpness = 1);
void GrImageMakeLevels(const ImgView& picture, uint32_t first);
void GrImageScale(const ImgView& to, const ImgView& from, float sharpness = 1);  // level 0, to any size

// What a downloaded texture file is expanded with (DnBloatProc).
bool GrImageBloatTexture(uint32_t fileId, ImgBytes file, Array<uint8_t>& expanded, void** job);
