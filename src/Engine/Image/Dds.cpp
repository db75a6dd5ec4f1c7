// DDS files: any format but P 8, with levels, and cubes of six images.

#include <algorithm>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Image/File.h"

namespace {

constexpr uint32_t kTag = ByteCursorTag("DDS ");
constexpr uint32_t kHeaderBytes = 124;
constexpr uint32_t kPixelsAt = 4 + kHeaderBytes;
constexpr uint32_t kPixelFormatBytes = 32;
constexpr uint32_t kFaces = 6;

enum HeaderFlags : uint32_t {
    kHasCaps = 1,
    kHasHeight = 2,
    kHasWidth = 4,
    kHasPitch = 8,
    kHasPixelFormat = 0x1000,
    kHasLevelCount = 0x20000,
    kHasLinearSize = 0x80000,
};
enum PixelFlags : uint32_t {
    kAlphaPixels = 1,
    kAlphaOnly = 2,
    kName = 4,
    kRgb = 0x40,
    kLuminance = 0x20000,
    kBump = 0x80000,
};
enum Caps : uint32_t { kComplex = 8, kTexture = 0x1000, kMipmap = 0x400000 };
enum Caps2 : uint32_t { kCube = 0x200, kAllFaces = 0xFC00, kVolume = 0x200000 };

// The offsets of the header's fields.
enum Field : uint32_t {
    kSize = 4,
    kFlags = 8,
    kHeight = 12,
    kWidth = 16,
    kPitch = 20,
    kLevelCount = 28,
    kPixelFormat = 76,
    kPixelFlags = 80,
    kPixelName = 84,
    kPixelBits = 88,
    kRedMask = 92,
    kGreenMask = 96,
    kBlueMask = 100,
    kAlphaMask = 104,
    kCaps = 108,
    kCaps2 = 112,
};

ImgFormat FindFormat(ImgBytes file) {
    auto field = [file](Field at) { return ImgReadAt<uint32_t>(file, at); };
    uint32_t flags = field(kPixelFlags);
    bool hasName = flags & kName;
    uint32_t name = field(kPixelName);
    if (hasName) return name ? ImgFileFindDxt(name) : kImgNoFormat;
    if (name) return kImgNoFormat;  // contradicts the flags

    ImgChannelMasks masks = {field(kBlueMask), field(kGreenMask), field(kRedMask), field(kAlphaMask)};
    if (flags & kBump) {
        ImgChannelMasks bump = ImgFmtGetChannelMasks(kImgVu88);
        bool isBump = field(kPixelBits) == 16 && masks.red == bump.red && masks.green == bump.green;
        return isBump ? kImgVu88 : kImgNoFormat;
    }
    if (flags & kAlphaOnly)
        masks.blue = masks.green = masks.red = 0;
    else if (!(flags & kAlphaPixels))
        masks.alpha = 0;
    if (flags & kLuminance) masks.blue = masks.green = 0;  // the red mask is that of the luminance
    ImgFormat format = ImgFmtFindByMasks(masks, flags & kLuminance);
    // Colours of 24 bits have the same masks as those of 32, so the number of bits decides.
    return format == kImgXrgb8888 && field(kPixelBits) == 24 ? kImgRgb888 : format;
}

uint64_t ChainBytes(const ImgFileInfo& info) {
    uint64_t bytes = 0;
    for (uint32_t level = 0; level < info.levelCount; ++level)
        bytes += ImgCalcLevelBytes(info.format, info.size, level);
    return bytes;
}

// Reads all levels of an image, and moves `offset` to their end.
bool ReadChain(ImgBytes file, uint64_t& offset, const ImgView& image) {
    for (uint32_t level = 0; level < image.levelCount; ++level) {
        uint64_t bytes = ImgCalcLevelBytes(image.format, image.size, level);
        if (!ImgFileHas(file, offset, bytes)) return false;
        MemCopy(image.levels[level], file.data() + offset, bytes);
        offset += bytes;
    }
    return true;
}

uint64_t FindPixels(ImgBytes file) { return 4 + uint64_t(ImgReadAt<uint32_t>(file, kSize)); }

uint32_t PixelFlagsOf(ImgFormat format) {
    uint32_t flags = ImgFmtGetFlags(format);
    if (flags & kImgFmtSigned) return kBump;
    if (flags & kImgFmtBlocks) return kName;
    if (format == kImgA8) return kAlphaOnly;
    uint32_t result = 0;
    if (flags & kImgFmtColor) result |= kRgb;
    if (flags & kImgFmtAlpha) result |= kAlphaPixels;
    if (flags & kImgFmtOneChannel) result |= kLuminance;
    return result;
}

}  // namespace

bool ImgDdsProbe(ImgBytes file, ImgFileInfo& info) {
    auto field = [file](Field at) { return ImgReadAt<uint32_t>(file, at); };
    if (file.size() < kPixelsAt || ImgReadAt<uint32_t>(file, 0) != kTag) return false;
    constexpr uint32_t kShortHeaderBytes = 120;  // without the last field, which isn't used
    if (field(kSize) != kShortHeaderBytes && field(kSize) < kHeaderBytes) return false;
    uint32_t flags = field(kFlags);
    constexpr uint32_t kNeeded = kHasHeight | kHasWidth | kHasPixelFormat;
    if ((flags & kNeeded) != kNeeded || field(kPixelFormat) != kPixelFormatBytes) return false;
    uint32_t levelCount = flags & kHasLevelCount ? field(kLevelCount) : 1;
    if (levelCount == 0) return false;

    ImgFileKind kind = field(kCaps2) & kVolume ? kImgFileVolume : kImgFilePlain;
    if (field(kCaps2) & kCube) {
        if ((field(kCaps2) & kAllFaces) != kAllFaces) return false;
        kind = kImgFileCube;
    }
    info = {FindFormat(file), {field(kWidth), field(kHeight)}, 0, kind};
    if (info.format == kImgNoFormat || !ImgFileAcceptsSize(info.size)) return false;

    // If the file was cut off, only its complete levels are used. The faces of a cube must all be complete.
    info.levelCount = std::min(levelCount, ImgCalcLevelCount(info.size));
    if (kind == kImgFileCube) return ImgFileHas(file, FindPixels(file), ChainBytes(info) * kFaces);
    while (info.levelCount && !ImgFileHas(file, FindPixels(file), ChainBytes(info))) --info.levelCount;
    return info.levelCount > 0;
}

bool ImgDdsRead(ImgBytes file, const ImgView& image) {
    uint64_t offset = FindPixels(file);
    return ReadChain(file, offset, image);
}

bool ImgDdsReadCube(ImgBytes file, const ImgCube& cube) {
    uint64_t offset = FindPixels(file);
    for (const ImgView& face : cube)
        if (!ReadChain(file, offset, face)) return false;
    return true;
}

bool ImgDdsWrite(const ImgView& image, Array<uint8_t>& file) {
    if (image.format == kImgP8 || !image.levelCount) return false;
    bool hasBlocks = ImgFmtGetFlags(image.format) & kImgFmtBlocks;
    uint32_t bits = ImgFmtGetBitsPerPixel(image.format);
    uint64_t chainBytes = ChainBytes({image.format, image.size, image.levelCount});

    file.Clear();
    file.Reserve(uint32_t(kPixelsAt + chainBytes));
    file.SetCount(kPixelsAt);
    auto set = [&](uint32_t at, uint32_t value) { ImgStore(file.Data() + at, value); };
    uint32_t flags = kHasCaps | kHasHeight | kHasWidth | kHasPixelFormat | (hasBlocks ? kHasLinearSize : kHasPitch);
    uint32_t caps = kTexture;
    if (image.levelCount > 1) {
        flags |= kHasLevelCount;
        caps |= kComplex | kMipmap;
        set(kLevelCount, image.levelCount);
    }
    set(0, kTag);
    set(kSize, kHeaderBytes);
    set(kFlags, flags);
    set(kHeight, image.size.height);
    set(kWidth, image.size.width);
    set(kPitch, hasBlocks ? uint32_t(ImgCalcLevelBytes(image.format, image.size, 0)) : image.size.width * bits / 8);
    set(kPixelFormat, kPixelFormatBytes);
    set(kPixelFlags, PixelFlagsOf(image.format));
    set(kCaps, caps);
    if (hasBlocks) {
        set(kPixelName, ImgFileDxtName(image.format));
    } else {
        ImgChannelMasks masks = ImgFmtGetChannelMasks(image.format);
        set(kPixelBits, bits);
        set(kRedMask, masks.red);
        set(kGreenMask, masks.green);
        set(kBlueMask, masks.blue);
        set(kAlphaMask, masks.alpha);
    }
    for (uint32_t level = 0; level < image.levelCount; ++level)
        file.Append(image.levels[level], uint32_t(ImgCalcLevelBytes(image.format, image.size, level)));
    return true;
}
