// JPEG files, for screenshots.
#pragma once

#include "Base/rtl/Array.h"

// Appends the picture to the file. Its pixels are blue, green, red and an unused byte, row after row. Returns false if
// the encoder refuses the picture, as it does beyond 65,500 pixels on a side.
bool HostJpegEncode(const uint8_t* pixels, uint32_t width, uint32_t height, int quality, Array<uint8_t>& file);
