// TGA files, plain or with run lengths.
#include <algorithm>

#include "Base/rtl/Str.h"
#include "Engine/Image/File.h"
#include "Engine/Image/Pixel.h"

namespace {

constexpr uint32_t kHeaderBytes = 18;
constexpr uint32_t kFooterBytes = 26;
constexpr char kSignature[] = "TRUEVISION-XFILE.";  // with its terminator, at the end of the footer
constexpr uint32_t kPaletteEntries = 256;

// kRunLengths is added to one of the other types.
enum ImageType : uint8_t { kMapped = 1, kColored = 2, kGrey = 3, kRunLengths = 8 };
// The offsets of the header's fields.
enum Field : uint32_t {
    kCommentBytes = 0,
    kHasColorMap = 1,
    kType = 2,
    kFirstEntry = 3,
    kEntryCount = 5,
    kEntryBits = 7,
    kWidth = 12,
    kHeight = 14,
    kDepth = 16,
    kDescriptor = 17,
};
enum Descriptor : uint8_t { kAlphaBits = 0x0F, kRightToLeft = 0x10, kTopToBottom = 0x20 };
// The first byte of a packet: its number of pixels less one, and whether one pixel is repeated.
enum Packet : uint8_t { kCount = 0x7F, kRepeats = 0x80 };

struct Tga {
    uint8_t type = 0;  // without kRunLengths
    bool hasRunLengths = false;
    uint8_t descriptor = 0;
    uint32_t firstEntry = 0;
    uint32_t entryCount = 0;
    uint32_t entryBits = 0;
    ImgBytes colorMap;
    ImgBytes pixels;
    uint32_t pixelBytes = 0;
    ImgFileInfo info;
};

ImgFormat FindFormat(uint8_t type, uint32_t depth, uint32_t alphaBits) {
    if (type != kColored && depth != 8) return kImgNoFormat;
    if (type == kMapped) return kImgP8;
    switch (depth) {
        case 8: return alphaBits == 8 ? kImgA8 : kImgL8;
        case 15: return kImgRgb555;
        case 16: return alphaBits ? kImgArgb1555 : kImgRgb555;
        case 24: return kImgRgb888;
        case 32: return kImgArgb8888;
        default: return kImgNoFormat;
    }
}

// Finds the end of the pixels, as other data may follow them. Returns false if the footer is broken.
bool FindEnd(ImgBytes file, uint64_t earliest, uint64_t& end) {
    end = file.size();
    if (file.size() <= kFooterBytes) return true;
    uint64_t footer = file.size() - kFooterBytes;
    const auto* signature = reinterpret_cast<const char*>(file.data() + footer + 8);  // after two offsets
    if (StrCmpIA(signature, kSignature, sizeof kSignature) != 0) return true;
    end = footer;
    for (uint32_t offset : {ImgReadAt<uint32_t>(file, footer), ImgReadAt<uint32_t>(file, footer + 4)}) {
        if (!offset) continue;
        if (offset < earliest || offset > file.size()) return false;
        end = std::min<uint64_t>(end, offset);
    }
    return end >= earliest;
}

bool Parse(ImgBytes file, Tga& tga) {
    if (file.size() < kHeaderBytes) return false;
    tga.type = file[kType] & ~kRunLengths;
    tga.hasRunLengths = file[kType] & kRunLengths;
    bool hasColorMap = file[kHasColorMap] & 1;
    uint32_t depth = file[kDepth];
    tga.descriptor = file[kDescriptor];
    tga.pixelBytes = (depth + 7) / 8;
    if (tga.type < kMapped || tga.type > kGrey || (tga.type == kMapped && !hasColorMap)) return false;

    uint64_t colorMapBytes = 0;
    if (hasColorMap) {
        tga.firstEntry = ImgReadAt<uint16_t>(file, kFirstEntry);
        tga.entryCount = ImgReadAt<uint16_t>(file, kEntryCount);
        tga.entryBits = file[kEntryBits];
        if (!tga.entryCount || tga.firstEntry + tga.entryCount > kPaletteEntries) return false;
        if (tga.entryBits != 15 && tga.entryBits != 16 && tga.entryBits != 24 && tga.entryBits != 32) return false;
        colorMapBytes = tga.entryCount * ((tga.entryBits + 7) / 8);
    }
    tga.info.format = FindFormat(tga.type, depth, tga.descriptor & kAlphaBits);
    tga.info.size = {ImgReadAt<uint16_t>(file, kWidth), ImgReadAt<uint16_t>(file, kHeight)};
    tga.info.levelCount = 1;
    if (tga.info.format == kImgNoFormat || !ImgFileAcceptsSize(tga.info.size)) return false;

    uint64_t colorMapAt = kHeaderBytes + file[kCommentBytes];
    uint64_t pixelsAt = colorMapAt + colorMapBytes;
    uint64_t rawBytes = uint64_t(tga.info.size.width) * tga.info.size.height * tga.pixelBytes;
    uint64_t earliestEnd = pixelsAt + (tga.hasRunLengths ? 0 : rawBytes);
    uint64_t end;
    if (file.size() < earliestEnd || !FindEnd(file, earliestEnd, end)) return false;
    tga.colorMap = file.subspan(colorMapAt, colorMapBytes);
    tga.pixels = file.subspan(pixelsAt, end - pixelsAt);
    return true;
}

void ReadPalette(const Tga& tga, uint32_t* palette) {
    std::fill_n(palette, kPaletteEntries, 0xFF000000);
    ImgByteReader reader(tga.colorMap);
    for (uint32_t i = 0; i < tga.entryCount; ++i) {
        uint8_t entry[4] = {0, 0, 0, 255};
        reader.Read(entry, (tga.entryBits + 7) / 8);
        uint32_t& color = palette[tga.firstEntry + i];
        if (tga.entryBits == 15)
            color = ImgPixelCodec<kImgRgb555>::Load(ImgLoad<uint16_t>(entry));
        else if (tga.entryBits == 16)
            color = ImgPixelCodec<kImgArgb1555>::Load(ImgLoad<uint16_t>(entry));
        else
            color = ImgLoad<uint32_t>(entry);
    }
}

// A packet is a count, followed by one pixel to repeat, or by as many pixels as the count says. Packets may continue in
// the next row.
void DecodeRuns(ImgBytes coded, size_t pixelBytes, std::vector<uint8_t>& pixels) {
    ImgByteReader reader(coded);
    for (size_t at = 0; at < pixels.size();) {
        uint8_t packet = reader.Read();
        size_t bytes = std::min(((packet & kCount) + 1) * pixelBytes, pixels.size() - at);
        if (packet & kRepeats) {
            reader.Read(&pixels[at], pixelBytes);
            for (size_t i = pixelBytes; i < bytes; ++i) pixels[at + i] = pixels[at + i - pixelBytes];
        } else {
            reader.Read(&pixels[at], bytes);
        }
        at += bytes;
    }
}

// Encodes the pixels in run lengths. Returns false if the result isn't shorter than the pixels.
bool EncodeRuns(const std::vector<uint8_t>& pixels, size_t pixelBytes, Array<uint8_t>& file) {
    size_t limit = file.Count() + pixels.size();
    uint32_t literal = 0;  // the offset of the last packet, if more single pixels can be added to it
    for (size_t at = 0; at < pixels.size();) {
        size_t end = at + pixelBytes;
        uint32_t repeats = 0;
        while (repeats < kCount && end < pixels.size() &&
               std::equal(&pixels[at], &pixels[at] + pixelBytes, &pixels[end])) {
            ++repeats;
            end += pixelBytes;
        }
        if (repeats) {
            file.Add(uint8_t(kRepeats | repeats));
            literal = 0;
        } else if (literal && file[literal] < kCount) {
            ++file[literal];
        } else {
            literal = file.Count();
            file.Add(uint8_t(0));
        }
        file.Append(&pixels[at], uint32_t(pixelBytes));
        if (file.Count() >= limit) return false;
        at = end;
    }
    return true;
}

}  // namespace

bool ImgTgaProbe(ImgBytes file, ImgFileInfo& info) {
    Tga tga;
    if (!Parse(file, tga)) return false;
    info = tga.info;
    return true;
}

bool ImgTgaRead(ImgBytes file, const ImgView& image) {
    Tga tga;
    if (!Parse(file, tga)) return false;
    if (image.palette) ReadPalette(tga, image.palette);

    auto [width, height] = tga.info.size;
    size_t rowBytes = width * size_t(tga.pixelBytes);
    std::vector<uint8_t> decoded;
    const uint8_t* from = tga.pixels.data();
    if (tga.hasRunLengths) {
        decoded.resize(height * rowBytes);
        DecodeRuns(tga.pixels, tga.pixelBytes, decoded);
        from = decoded.data();
    }
    for (uint32_t y = 0; y < height; ++y, from += rowBytes) {
        uint32_t toRow = tga.descriptor & kTopToBottom ? y : height - 1 - y;
        uint8_t* row = image.levels[0] + toRow * rowBytes;
        if (tga.descriptor & kRightToLeft)
            for (size_t x = 0; x < width; ++x)
                MemCopy(row + (width - 1 - x) * tga.pixelBytes, from + x * tga.pixelBytes, tga.pixelBytes);
        else
            MemCopy(row, from, rowBytes);
    }
    return true;
}

bool ImgTgaWrite(const ImgView& image, Array<uint8_t>& file) {
    constexpr ImgFormat kFormats[] = {kImgArgb8888, kImgArgb1555, kImgRgb555, kImgRgb888, kImgL8, kImgA8, kImgP8};
    if (std::find(std::begin(kFormats), std::end(kFormats), image.format) == std::end(kFormats)) return false;
    auto [width, height] = image.size;
    if (image.levelCount != 1 || width > kImgMaxSide || height > kImgMaxSide) return false;

    bool isMapped = image.format == kImgP8;
    bool hasClearEntries = isMapped && ImgPalHasAlpha(image.palette);
    uint32_t pixelBytes = (ImgFmtGetBitsPerPixel(image.format) + 7) / 8;
    uint8_t type = isMapped ? kMapped : pixelBytes == 1 ? kGrey : kColored;

    file.Clear();
    file.SetCount(kHeaderBytes);
    if (isMapped) {
        file[kHasColorMap] = 1;
        ImgStore(file.Data() + kEntryCount, uint16_t(kPaletteEntries));
        file[kEntryBits] = hasClearEntries ? 32 : 24;
    }
    ImgStore(file.Data() + kWidth, uint16_t(width));
    ImgStore(file.Data() + kHeight, uint16_t(height));
    file[kDepth] = uint8_t(pixelBytes * 8);
    // With a palette, this says 8 even if no colour has an alpha.
    file[kDescriptor] = uint8_t(isMapped ? 8 : ImgFmtGetAlphaBits(image.format));
    if (isMapped)
        for (uint32_t i = 0; i < kPaletteEntries; ++i)
            file.Append(reinterpret_cast<const uint8_t*>(&image.palette[i]), hasClearEntries ? 4 : 3);

    size_t rowBytes = width * size_t(pixelBytes);
    std::vector<uint8_t> pixels;  // the bottom row first
    pixels.reserve(height * rowBytes);
    for (uint32_t y = height; y-- > 0;) {
        const uint8_t* row = image.levels[0] + y * rowBytes;
        pixels.insert(pixels.end(), row, row + rowBytes);
    }
    uint32_t start = file.Count();
    file.Reserve(start + uint32_t(pixels.size()) + kFooterBytes);
    if (EncodeRuns(pixels, pixelBytes, file)) {
        type |= kRunLengths;
    } else {
        file.SetCount(start);
        file.Append(pixels.data(), uint32_t(pixels.size()));
    }
    file[kType] = type;
    ImgAppend(file, uint64_t(0));  // the footer's two offsets: no other data
    file.Append(reinterpret_cast<const uint8_t*>(kSignature), sizeof kSignature);
    return true;
}
