// Pictures that programs draw without a display, each kept as a file and compared with the one that was last found
// good.
#pragma once

#include "test/Engine/Image/TestImage.h"

// A picture to be kept and compared: ARGB 8888 with this many levels, of which the smallest one counts.
constexpr uint32_t kReferenceLevels = 3;

// Copies what the device has drawn, which has this size, into a sheet whose pictures stand row by row.
void ReferenceTake(TestImage& sheet, uint32_t index, ImgSize size);

// Writes the whole picture, as .tga, or what is to be compared, as .dds. False: it can't be written, or it isn't like
// the good one, if there is one.
bool ReferenceKeep(TestImage& picture, const char* path, const char* good);
bool ReferenceIsLike(TestImage& picture, TestImage& other);
