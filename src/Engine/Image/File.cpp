#include "Engine/Image/File.h"

bool ImgFileAcceptsSize(ImgSize size) {
    constexpr uint64_t kMaxBytes = 512u << 20;
    if (!size.width || !size.height || size.width > kImgMaxSide || size.height > kImgMaxSide) return false;
    uint64_t bytes = 0;
    for (uint32_t level = 0; level < ImgCalcLevelCount(size); ++level)
        bytes += ImgCalcLevelBytes(kImgArgb8888, size, level);
    return bytes <= kMaxBytes;
}

ImgFormat ImgFileFindDxt(uint32_t name) {
    for (uint32_t format = kImgDxt1; format < kImgNoFormat; ++format)
        if (ImgFileDxtName(ImgFormat(format)) == name) return ImgFormat(format);
    return kImgNoFormat;
}

// A raw file is nothing but pixels, so there is no place for a palette.
bool ImgRawWrite(const ImgView& image, Array<uint8_t>& file) {
    if (image.levelCount != 1 || image.format == kImgP8) return false;
    file.Clear();
    ImgSize size = image.size;
    file.Append(image.levels[0], size.width * size.height * ImgFmtGetBitsPerPixel(image.format) / 8);
    return true;
}
