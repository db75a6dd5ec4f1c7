// Writes JPEG files, for screenshots.
#pragma once

#include "Base/rtl/Array.h"

// Appends the picture to the file. The picture has rows of pixels, and each pixel consists of blue, green, red and an
// unused byte. Returns false if the encoder refuses the picture, which happens beyond a width or height of 65,500
// pixels.
bool HostJpegEncode(const uint8_t* pixels, uint32_t width, uint32_t height, int quality, Array<uint8_t>& file);
