// BMP files, plain or with run lengths.
#include <algorithm>

#include "Engine/Image/File.h"

namespace {

constexpr uint32_t kFileHeaderBytes = 14;
constexpr uint32_t kInfoHeaderBytes = 40;  // in files written here; others may have a smaller or larger header
constexpr uint32_t kLeastInfoHeaderBytes = 16;
constexpr uint32_t kMasksAt = kFileHeaderBytes + kInfoHeaderBytes;
constexpr uint32_t kMasksBytes = 12;
constexpr uint32_t kPaletteEntries = 256;
constexpr uint8_t kFill = 255;  // for the rest of a row or picture that ends early; pixels that kDelta skips are 0

enum Compression : uint32_t { kRaw = 0, kRunLengths = 1, kBitFields = 3 };
// What follows a 0 among run lengths. Any larger number is a count of pixels that are stored one by one.
enum Escape : uint8_t { kEndOfRow = 0, kEndOfPicture = 1, kDelta = 2 };

// The offsets of the headers' fields.
enum Field : uint32_t {
    kFileSize = 2,
    kReserved = 6,
    kPixelsAt = 10,
    kInfoSize = 14,
    kWidth = 18,
    kHeight = 22,
    kPlanes = 26,
    kBits = 28,
    kCompression = 30,
    kImageBytes = 34,
    kColorsUsed = 46,
};

uint64_t RowBytes(uint32_t width, uint32_t bits) { return (uint64_t(width) * bits / 8 + 3) & ~uint64_t(3); }

struct Bmp {
    uint32_t bits = 0;
    uint32_t compression = kRaw;
    bool isTopFirst = false;
    ImgBytes palette;
    ImgBytes pixels;
    ImgFileInfo info;
};

ImgFormat FindFormat(ImgBytes file, uint32_t infoBytes, uint32_t bits, uint32_t colorsUsed, bool hasMasks) {
    if (hasMasks) {
        ImgChannelMasks masks = {ImgReadAt<uint32_t>(file, kMasksAt + 8), ImgReadAt<uint32_t>(file, kMasksAt + 4),
                                 ImgReadAt<uint32_t>(file, kMasksAt), 0};
        bool hasAlphaMask = infoBytes >= kInfoHeaderBytes + kMasksBytes + 4;  // a fourth mask of 4 bytes
        if (hasAlphaMask) masks.alpha = ImgReadAt<uint32_t>(file, kMasksAt + 12);
        if (bits == 8 && colorsUsed && masks == ImgChannelMasks{}) return kImgP8;
        ImgFormat format = ImgFmtFindByMasks(masks);
        return format != kImgNoFormat && ImgFmtGetBitsPerPixel(format) <= bits ? format : kImgNoFormat;
    }
    return bits == 8 ? kImgP8 : bits == 16 ? kImgRgb555 : kImgRgb888;
}

bool Parse(ImgBytes file, Bmp& bmp) {
    if (file.size() < kFileHeaderBytes + kLeastInfoHeaderBytes || file[0] != 'B' || file[1] != 'M') return false;
    auto infoBytes = ImgReadAt<uint32_t>(file, kInfoSize);
    auto pixelsAt = ImgReadAt<uint32_t>(file, kPixelsAt);
    if (ImgReadAt<uint32_t>(file, kFileSize) != file.size() || ImgReadAt<uint32_t>(file, kReserved) != 0) return false;
    if (infoBytes < kLeastInfoHeaderBytes || !ImgFileHas(file, kFileHeaderBytes, infoBytes)) return false;

    ImgBytes header = file.first(kFileHeaderBytes + infoBytes);
    if (pixelsAt < header.size() || ImgReadAt<uint16_t>(header, kPlanes) != 1) return false;
    auto width = ImgReadAt<int32_t>(header, kWidth);
    auto height = ImgReadAt<int32_t>(header, kHeight);
    bmp.bits = ImgReadAt<uint16_t>(header, kBits);
    bmp.isTopFirst = height < 0;
    if (width < 0 || (bmp.bits != 8 && bmp.bits != 16 && bmp.bits != 24 && bmp.bits != 32)) return false;

    bool hasFullHeader = infoBytes >= kInfoHeaderBytes;
    uint32_t colorsUsed = hasFullHeader ? ImgReadAt<uint32_t>(header, kColorsUsed) : 0;
    if (hasFullHeader) bmp.compression = ImgReadAt<uint32_t>(header, kCompression);
    bool isSupported =
        bmp.compression == kRaw || bmp.compression == kBitFields || (bmp.compression == kRunLengths && bmp.bits == 8);
    if (!isSupported) return false;

    bool hasMasks = bmp.compression == kBitFields && file.size() >= kMasksAt + kMasksBytes;
    ImgFormat format = FindFormat(file, infoBytes, bmp.bits, colorsUsed, hasMasks);
    bmp.info = {format, {uint32_t(width), bmp.isTopFirst ? -uint32_t(height) : uint32_t(height)}, 1};
    if (format == kImgNoFormat || !ImgFileAcceptsSize(bmp.info.size)) return false;

    // Larger headers include the masks.
    uint64_t paletteAt = header.size() + (hasMasks && infoBytes == kInfoHeaderBytes ? kMasksBytes : 0);
    if (format == kImgP8 && (!hasFullHeader || paletteAt + uint64_t(colorsUsed) * 4 > pixelsAt)) return false;

    auto imageBytes = ImgReadAt<uint32_t>(header, kImageBytes);  // 0: not stated
    uint64_t needed = RowBytes(bmp.info.size.width, bmp.bits) * bmp.info.size.height;
    if (!ImgFileHas(file, pixelsAt, imageBytes)) return false;
    if (bmp.compression != kRunLengths && (!ImgFileHas(file, pixelsAt, needed) || (imageBytes && imageBytes < needed)))
        return false;
    if (paletteAt < pixelsAt) bmp.palette = file.subspan(paletteAt, pixelsAt - paletteAt);
    bmp.pixels = file.subspan(pixelsAt);
    return true;
}

// Decodes run lengths. The rows stay in the order of the file. A row ends only at its end mark; pixels beyond its width
// are dropped.
void DecodeRuns(ImgBytes coded, ImgSize size, std::vector<uint8_t>& pixels) {
    ImgByteReader reader(coded);
    size_t width = size.width;
    size_t row = 0;
    size_t column = 0;
    // The last row needs no end mark.
    while (row < size.height && (row + 1 < size.height || column < width)) {
        size_t place = row * width + column;
        uint8_t* at = &pixels[place];
        size_t rowRest = width - column;
        size_t pictureRest = pixels.size() - place;
        uint8_t count = reader.Read();
        uint8_t value = reader.Read();
        if (count) {
            size_t fits = std::min<size_t>(count, rowRest);
            MemFill(at, value, fits);
            column += fits;
        } else if (value == kEndOfRow) {
            MemFill(at, kFill, rowRest);
            ++row;
            column = 0;
        } else if (value == kEndOfPicture) {
            MemFill(at, kFill, pictureRest);
            return;
        } else if (value == kDelta) {
            size_t toRight = reader.Read();
            size_t rowsAhead = reader.Read();
            size_t distance = std::min(toRight + rowsAhead * width, pictureRest);
            if (!distance) continue;  // otherwise a full row would end here, before its end mark
            MemZero(at, distance);
            row += (column + distance) / width;
            column = (column + distance) % width;
        } else {
            size_t fits = std::min<size_t>(value, rowRest);
            reader.Read(at, fits);
            reader.Skip(value - fits + value % 2);  // an odd count is followed by an unused byte
            column += fits;
        }
    }
}

// Encodes the rows in run lengths, from the bottom up. Returns false if the result isn't shorter than `limit`.
bool EncodeRuns(const ImgView& image, size_t limit, Array<uint8_t>& file) {
    constexpr uint32_t kShortestRun = 4;
    constexpr uint32_t kShortestLiteral = 3;  // smaller counts are escapes, so fewer pixels are written as runs of 1
    constexpr uint32_t kLongestLiteral = 254;
    size_t end = file.Count() + limit;
    auto [width, height] = image.size;
    for (uint32_t y = height; y-- > 0;) {
        const uint8_t* row = image.levels[0] + y * size_t(width);
        uint32_t literal = 0;  // the first pixel that isn't written yet
        auto writeLiteral = [&](uint32_t to) {
            uint32_t count = to - literal;
            if (count >= kShortestLiteral) {
                file.Add(uint8_t(0));
                file.Add(uint8_t(count));
                file.Append(row + literal, count);
                if (count % 2) file.Add(uint8_t(0));
            } else {
                for (; literal < to; ++literal) {
                    file.Add(uint8_t(1));
                    file.Add(row[literal]);
                }
            }
            literal = to;
        };
        for (uint32_t x = 0; x < width;) {
            uint32_t run = 1;
            while (run < 255 && x + run < width && row[x + run] == row[x]) ++run;
            if (run >= kShortestRun) {
                writeLiteral(x);
                file.Add(uint8_t(run));
                file.Add(row[x]);
                x += run;
                literal = x;
            } else {
                ++x;
                if (x - literal == kLongestLiteral) writeLiteral(x);
            }
        }
        writeLiteral(width);
        file.Add(uint8_t(0));
        file.Add(uint8_t(y == 0 ? kEndOfPicture : kEndOfRow));
        if (file.Count() >= end) return false;
    }
    return true;
}

bool Write(const ImgView& image, bool wantsRunLengths, Array<uint8_t>& file) {
    constexpr ImgFormat kFormats[] = {kImgXrgb8888, kImgRgb888, kImgRgb565, kImgRgb555, kImgP8};
    if (std::find(std::begin(kFormats), std::end(kFormats), image.format) == std::end(kFormats)) return false;
    if (image.levelCount != 1) return false;

    auto [width, height] = image.size;
    uint32_t bits = ImgFmtGetBitsPerPixel(image.format);
    uint32_t rowBytes = uint32_t(RowBytes(width, bits));
    uint32_t colors = image.format == kImgP8 ? kPaletteEntries : 0;
    uint32_t compression = image.format == kImgXrgb8888 || image.format == kImgRgb565 ? kBitFields : kRaw;

    file.Clear();
    file.Reserve(kMasksAt + kMasksBytes + colors * 4 + 4 + rowBytes * height);
    file.Add(uint8_t('B'));
    file.Add(uint8_t('M'));
    // The fields that are 0 here aren't used, or are filled in at the end.
    for (uint32_t value : {0u, 0u, 0u, kInfoHeaderBytes, width, height}) ImgAppend(file, value);
    ImgAppend(file, uint16_t(1));  // planes
    ImgAppend(file, uint16_t(bits));
    for (uint32_t value : {0u, 0u, 0u, 0u, colors, colors}) ImgAppend(file, value);
    if (compression == kBitFields) {
        ImgChannelMasks masks = ImgFmtGetChannelMasks(image.format);
        for (uint32_t mask : {masks.red, masks.green, masks.blue}) ImgAppend(file, mask);
    }
    for (uint32_t i = 0; i < colors; ++i) ImgAppend(file, image.palette[i] & 0xFFFFFF);

    uint32_t pixelsAt = file.Count();
    if (colors && wantsRunLengths && EncodeRuns(image, rowBytes * size_t(height), file)) {
        compression = kRunLengths;
    } else {
        file.SetCount(pixelsAt);
        pixelsAt = (pixelsAt + 3) & ~3u;
        file.SetCount(pixelsAt + rowBytes * height);
        uint32_t packed = width * bits / 8;
        for (uint32_t y = 0; y < height; ++y)
            MemCopy(file.Data() + pixelsAt + (height - 1 - y) * size_t(rowBytes), image.levels[0] + y * size_t(packed),
                    packed);
    }
    ImgStore(file.Data() + kFileSize, file.Count());
    ImgStore(file.Data() + kPixelsAt, pixelsAt);
    ImgStore(file.Data() + kCompression, compression);
    ImgStore(file.Data() + kImageBytes, file.Count() - pixelsAt);
    return true;
}

}  // namespace

bool ImgBmpProbe(ImgBytes file, ImgFileInfo& info) {
    Bmp bmp;
    if (!Parse(file, bmp)) return false;
    info = bmp.info;
    return true;
}

bool ImgBmpRead(ImgBytes file, const ImgView& image) {
    Bmp bmp;
    if (!Parse(file, bmp)) return false;
    if (image.palette) {
        std::fill_n(image.palette, kPaletteEntries, 0xFF000000);
        for (uint32_t i = 0; i < std::min<size_t>(bmp.palette.size() / 4, kPaletteEntries); ++i)
            image.palette[i] |= ImgReadAt<uint32_t>(bmp.palette, i * 4);
    }

    auto [width, height] = bmp.info.size;
    uint64_t fileRowBytes = RowBytes(width, bmp.bits);
    std::vector<uint8_t> decoded;
    const uint8_t* from = bmp.pixels.data();
    if (bmp.compression == kRunLengths) {
        decoded.resize(width * size_t(height));
        DecodeRuns(bmp.pixels, bmp.info.size, decoded);
        from = decoded.data();
        fileRowBytes = width;
    }
    size_t filePixelBytes = bmp.bits / 8;  // 4 instead of 3, if each pixel has an unused byte
    size_t pixelBytes = ImgFmtGetBitsPerPixel(bmp.info.format) / 8;
    for (uint32_t y = 0; y < height; ++y, from += fileRowBytes) {
        uint32_t toRow = bmp.isTopFirst ? y : height - 1 - y;
        uint8_t* row = image.levels[0] + toRow * width * pixelBytes;
        if (filePixelBytes == pixelBytes)
            MemCopy(row, from, width * pixelBytes);
        else
            for (size_t x = 0; x < width; ++x) MemCopy(row + x * pixelBytes, from + x * filePixelBytes, pixelBytes);
    }
    return true;
}

bool ImgBmpWrite(const ImgView& image, Array<uint8_t>& file) { return Write(image, false, file); }
bool ImgBmpWriteRle(const ImgView& image, Array<uint8_t>& file) { return Write(image, true, file); }
