// Picture files, and operations that combine several steps of the image library (Image.h).
#pragma once

#include "Engine/Image/Image.h"

// Reading. The contents decide the kind of file. The picture has room for all smaller mip levels, and holds those that
// the file has. Without `keepPalette`, a picture with a palette is converted to plain colours.
bool GrImageLoadFile(const char16_t* name, ImgPicture& picture, bool keepPalette = false);
bool GrImageLoadMemory(ImgBytes file, ImgPicture& picture, bool keepPalette = false);
bool GrImageLoadCubeMemory(ImgBytes file, ImgCube& cube);
bool GrImageProbeMemory(ImgBytes file, ImgFileInfo& info);  // describes the file without reading its pixels

// Writing. The extension decides the kind of file: vtex, vttx, bmp, dcx, dds, jpg, pcx, psd, raw, rle, tga.
bool GrImageSaveFile(const char16_t* name, const ImgView& picture);
bool GrImageSaveMemory(Array<uint8_t>& file, const char16_t* extension, const ImgView& picture);

// These work like ImgBltConvert and ImgBltConvertRect, but log slow conversions, which have no direct converter.
void GrImageBlt(const ImgView& to, const ImgView& from, uint32_t flags = 0);
void GrImageBltRect(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect, uint32_t flags = 0);
// Logs that a conversion was slow, because it had no direct converter. `where` names the function that converted.
void GrReportMissingBlitter(const char* where, ImgFormat to, ImgFormat from, uint32_t flags = 0);

// Both make the levels from `first` on, each from the next larger one. GrImageGenerateMips uses a fine filter;
// GrImageGenerateMipsFast uses ImgMipGenerate where it supports the format.
void GrImageGenerateMips(const ImgView& picture, uint32_t first, float sharpness = 1);
void GrImageGenerateMipsFast(const ImgView& picture, uint32_t first);
void GrImageScale(const ImgView& to, const ImgView& from, float sharpness = 1);  // scales level 0 to any size

// A DnBloatExpander: adds the smaller mip levels to a downloaded texture file, which has only the largest one.
bool GrImageBloatTexture(uint32_t fileId, ImgBytes file, Array<uint8_t>& expanded, void** job);
