// Writes JPEG files. There is no reader for them.
#include "Engine/Image/Image.h"
#include "Host/HostJpeg.h"

bool ImgJpegWrite(const ImgView& image, Array<uint8_t>& file) {
    constexpr int kQuality = 95;
    auto [width, height] = image.size;
    if (image.format != kImgXrgb8888 || !width || !height || image.levelCount != 1) return false;
    file.Clear();
    return HostJpegEncode(image.levels[0], width, height, kQuality, file);
}
