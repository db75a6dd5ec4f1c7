// PSD files. Only the merged picture is read, not the layers.
#include <algorithm>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Image/Color.h"
#include "Engine/Image/File.h"

namespace {

constexpr uint32_t kHeaderBytes = 26;
constexpr uint32_t kPaletteBytes = 768;  // all reds, all greens, all blues
constexpr uint32_t kTag = ByteCursorTag("8BPS");
constexpr uint32_t kVersion = 1;
constexpr uint32_t kBitsPerChannel = 8;

// The offsets of the header's fields.
enum Field : uint32_t { kVersionAt = 4, kChannelsAt = 12, kHeightAt = 14, kWidthAt = 18, kBitsAt = 22, kModeAt = 24 };
enum ColorMode : uint16_t { kGrey = 1, kMapped = 2, kRgb = 3 };
enum Compression : uint16_t { kRaw = 0, kRunLengths = 1 };

// Numbers are big-endian.
uint32_t ReadU16(ImgBytes file, uint64_t offset) {
    return ImgReadAt<uint8_t>(file, offset) << 8 | ImgReadAt<uint8_t>(file, offset + 1);
}
uint32_t ReadU32(ImgBytes file, uint64_t offset) { return ReadU16(file, offset) << 16 | ReadU16(file, offset + 2); }
void AppendU16(Array<uint8_t>& file, uint32_t value) {
    file.Add(uint8_t(value >> 8));
    file.Add(uint8_t(value));
}
void AppendU32(Array<uint8_t>& file, uint32_t value) {
    AppendU16(file, value >> 16);
    AppendU16(file, value);
}

// The file has separate planes for red, green, blue and alpha. Returns the byte of a pixel in which a plane is stored.
uint32_t PlanePlace(uint32_t plane, uint32_t pixelBytes) {
    constexpr uint32_t kPlaces[] = {2, 1, 0, 3};
    return pixelBytes == 1 ? 0 : kPlaces[plane];
}

struct Psd {
    uint32_t channels = 0;
    bool hasRunLengths = false;
    ImgBytes palette;
    ImgBytes pixels;
    ImgFileInfo info;
};

ImgFormat FindFormat(uint32_t mode, uint32_t channels) {
    if (mode == kGrey && channels >= 1) return kImgL8;
    if (mode == kMapped && channels == 1) return kImgP8;
    if (mode == kRgb && channels >= 3) return channels == 3 ? kImgRgb888 : kImgArgb8888;
    return kImgNoFormat;
}

bool Parse(ImgBytes file, Psd& psd) {
    if (file.size() < kHeaderBytes || ImgReadAt<uint32_t>(file, 0) != kTag) return false;
    if (ReadU16(file, kVersionAt) != kVersion || ReadU16(file, kBitsAt) != kBitsPerChannel) return false;
    psd.channels = ReadU16(file, kChannelsAt);
    psd.info = {
        FindFormat(ReadU16(file, kModeAt), psd.channels), {ReadU32(file, kWidthAt), ReadU32(file, kHeightAt)}, 1};
    if (psd.info.format == kImgNoFormat || !ImgFileAcceptsSize(psd.info.size)) return false;

    // Skips the three sections before the pixels: colours, resources and layers. Only the colours are used.
    uint64_t offset = kHeaderBytes;
    for (int section = 0; section < 3; ++section) {
        uint32_t size = ReadU32(file, offset);
        if (!ImgFileHas(file, offset, 4 + uint64_t(size))) return false;
        if (section == 0) psd.palette = file.subspan(offset + 4, size);
        offset += 4 + uint64_t(size);
    }
    uint32_t compression = ReadU16(file, offset);
    if (!ImgFileHas(file, offset, 2) || compression > kRunLengths) return false;
    if (psd.info.format == kImgP8 && psd.palette.size() != kPaletteBytes) return false;
    psd.hasRunLengths = compression == kRunLengths;
    psd.pixels = file.subspan(offset + 2);
    return true;
}

// Decodes PackBits: a header below 128 is followed by header + 1 single bytes. With any other header, even 128, the
// next byte is repeated 257 - header times.
void DecodeRow(ImgBytes coded, uint8_t* row, uint32_t width) {
    ImgByteReader reader(coded);
    for (uint32_t x = 0; x < width;) {
        uint32_t header = reader.Read();
        uint32_t rest = width - x;
        if (header < 128) {
            uint32_t count = std::min(header + 1, rest);
            reader.Read(row + x, count);
            x += count;
        } else {
            uint32_t count = std::min(257 - header, rest);
            MemFill(row + x, reader.Read(), count);
            x += count;
        }
    }
}

}  // namespace

bool ImgPsdProbe(ImgBytes file, ImgFileInfo& info) {
    Psd psd;
    if (!Parse(file, psd)) return false;
    info = psd.info;
    return true;
}

bool ImgPsdRead(ImgBytes file, const ImgView& image) {
    Psd psd;
    if (!Parse(file, psd)) return false;
    if (image.palette && psd.info.format == kImgP8)
        for (uint32_t i = 0; i < 256; ++i)
            image.palette[i] = ImgArgb(255, psd.palette[i], psd.palette[256 + i], psd.palette[512 + i]);

    auto [width, height] = psd.info.size;
    uint32_t pixelBytes = ImgFmtGetBitsPerPixel(psd.info.format) / 8;
    std::vector<uint8_t> row(width);
    // With run lengths, a table comes first. It has the size of each row in each channel, even of channels that aren't
    // read.
    uint64_t offset = psd.hasRunLengths ? uint64_t(psd.channels) * height * 2 : 0;
    for (uint32_t plane = 0; plane < pixelBytes; ++plane)
        for (uint32_t y = 0; y < height; ++y) {
            uint64_t rowBytes = psd.hasRunLengths ? ReadU16(psd.pixels, (uint64_t(plane) * height + y) * 2) : width;
            ImgBytes coded = psd.pixels.subspan(std::min<uint64_t>(offset, psd.pixels.size()));
            coded = coded.first(std::min<uint64_t>(rowBytes, coded.size()));
            offset += rowBytes;
            if (psd.hasRunLengths)
                DecodeRow(coded, row.data(), width);
            else
                ImgByteReader(coded).Read(row.data(), width);
            uint8_t* to = image.levels[0] + y * size_t(width) * pixelBytes + PlanePlace(plane, pixelBytes);
            for (size_t x = 0; x < width; ++x) to[x * pixelBytes] = row[x];
        }
    return true;
}

bool ImgPsdWrite(const ImgView& image, Array<uint8_t>& file) {
    constexpr ImgFormat kFormats[] = {kImgArgb8888, kImgRgb888, kImgL8, kImgP8};
    if (std::find(std::begin(kFormats), std::end(kFormats), image.format) == std::end(kFormats)) return false;
    if (image.levelCount != 1) return false;

    auto [width, height] = image.size;
    size_t pixels = width * size_t(height);
    uint32_t pixelBytes = ImgFmtGetBitsPerPixel(image.format) / 8;
    bool isMapped = image.format == kImgP8;
    file.Clear();
    constexpr uint32_t kSectionBytes = 3 * 4 + 2;  // the sizes of three sections, and the compression
    file.Reserve(uint32_t(kHeaderBytes + kSectionBytes + kPaletteBytes + pixels * pixelBytes));
    ImgAppend(file, kTag);
    for (uint32_t value : {kVersion, 0u, 0u, 0u, pixelBytes}) AppendU16(file, value);  // three numbers are reserved
    AppendU32(file, height);
    AppendU32(file, width);
    AppendU16(file, kBitsPerChannel);
    AppendU16(file, isMapped ? kMapped : pixelBytes == 1 ? kGrey : kRgb);
    AppendU32(file, isMapped ? kPaletteBytes : 0);
    if (isMapped)
        for (int shift : {16, 8, 0})
            for (uint32_t i = 0; i < 256; ++i) file.Add(uint8_t(image.palette[i] >> shift));
    AppendU32(file, 0);  // no resources
    AppendU32(file, 0);  // no layers
    AppendU16(file, kRaw);

    uint32_t start = file.Count();
    file.SetCount(uint32_t(start + pixels * pixelBytes));
    uint8_t* to = file.Data() + start;
    for (uint32_t plane = 0; plane < pixelBytes; ++plane) {
        const uint8_t* from = image.levels[0] + PlanePlace(plane, pixelBytes);
        for (size_t i = 0; i < pixels; ++i) *to++ = from[i * pixelBytes];
    }
    return true;
}
