// Pictures that programs draw without a display. Each is kept as a file, and compared with the last good one.
#pragma once

#include "test/Engine/Image/TestImage.h"

// Pictures to keep and compare have the format ARGB 8888 and this many levels. Only the smallest level is compared.
constexpr uint32_t kReferenceLevels = 3;

// Copies the device's picture, which has this size, into a sheet whose pictures stand in rows.
void ReferenceTake(TestImage& sheet, uint32_t index, ImgSize size);

// Writes a .tga with the whole picture, or a .dds with the level that is compared. Returns false if the file can't be
// written, or if the picture differs from `good`.
bool ReferenceKeep(TestImage& picture, const char* path, const char* good);
bool ReferenceIsLike(TestImage& picture, TestImage& other);
