// PCX files, and DCX files, which contain several PCX pictures: here, the levels of one image.

#include <algorithm>

#include "Engine/Image/Color.h"
#include "Engine/Image/File.h"

namespace {

constexpr uint32_t kHeaderBytes = 128;
constexpr uint8_t kFirstByte = 10, kVersion = 5, kHasRuns = 1, kBitsPerChannel = 8;  // the first four bytes
constexpr uint32_t kPaletteBytes = 1 + 256 * 3;  // a mark and the colours, at the end of the file
constexpr uint8_t kPaletteMark = 12;
constexpr uint8_t kRun = 0xC0;  // a byte with these two bits is the length of a run, in its lower bits
constexpr uint32_t kLongestRun = 63;

// The offsets of the header's other fields.
enum Field : uint32_t {
    kLeft = 4,
    kTop = 6,
    kRight = 8,
    kBottom = 10,
    kSmallPalette = 16,
    kReserved = 64,
    kPlanes = 65,
    kRowBytes = 66,
    kPaletteKind = 68,
};
enum PaletteKind : uint16_t { kColors = 1, kGreys = 2 };

constexpr uint32_t kDcxTag = 0x3ADE68B1;
constexpr uint32_t kMaxPages = 1024;

bool HasPalette(ImgBytes file) {
    return file.size() >= kHeaderBytes + kPaletteBytes && file[file.size() - kPaletteBytes] == kPaletteMark;
}

// Encodes one plane of a row, which is every `step`th byte.
void EncodeRuns(const uint8_t* from, uint32_t count, uint32_t step, Array<uint8_t>& file) {
    for (uint32_t x = 0; x < count;) {
        uint8_t value = from[x * step];
        uint32_t run = 1;
        while (run < kLongestRun && x + run < count && from[(x + run) * step] == value) ++run;
        // A value that looks like a length needs a length of its own.
        if (run > 1 || value >= kRun) file.Add(uint8_t(kRun | run));
        file.Add(value);
        x += run;
    }
}

// Appends a picture to the file.
bool AppendPcx(const ImgView& image, Array<uint8_t>& file) {
    auto [width, height] = image.size;
    bool isGrey = image.format == kImgL8;
    if (image.format != kImgRgb888 && image.format != kImgP8 && !isGrey) return false;
    if (width > kImgMaxSide || height > kImgMaxSide) return false;

    uint32_t planes = ImgFmtGetBitsPerPixel(image.format) / 8;
    uint8_t colors[256][3];
    bool hasPalette = planes == 1;
    if (hasPalette) {
        for (uint32_t i = 0; i < 256; ++i) {
            uint32_t color = isGrey ? i * 0x010101 : image.palette[i];
            colors[i][0] = uint8_t(ImgRedOf(color));
            colors[i][1] = uint8_t(ImgGreenOf(color));
            colors[i][2] = uint8_t(ImgBlueOf(color));
        }
    }

    uint8_t header[kHeaderBytes] = {kFirstByte, kVersion, kHasRuns, kBitsPerChannel};
    constexpr uint16_t kDotsPerInch = 72;
    uint16_t fields[] = {0, 0, uint16_t(width - 1), uint16_t(height - 1), kDotsPerInch, kDotsPerInch};
    std::memcpy(header + kLeft, fields, sizeof fields);
    if (hasPalette)
        std::memcpy(header + kSmallPalette, colors[240], 48);  // there is room for 16 colours: these are the last ones
    header[kPlanes] = uint8_t(planes);
    ImgStore(header + kRowBytes, uint16_t(width));
    ImgStore(header + kPaletteKind, uint16_t(isGrey ? kGreys : kColors));
    file.Append(header, sizeof header);

    size_t rowBytes = width * size_t(planes);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t plane = planes; plane-- > 0;)  // red is last in a pixel, but first in the file
            EncodeRuns(image.levels[0] + y * rowBytes + plane, width, planes, file);
    if (hasPalette) {
        file.Add(kPaletteMark);
        file.Append(colors[0], sizeof colors);
    }
    return true;
}

// Finds the pages of a DCX file. Returns false if their table is broken.
bool FindPages(ImgBytes file, std::vector<ImgBytes>& pages) {
    if (file.size() < 12 || ImgReadAt<uint32_t>(file, 0) != kDcxTag) return false;
    std::vector<uint32_t> offsets;
    for (uint32_t i = 0; i < kMaxPages; ++i) {
        auto offset = ImgReadAt<uint32_t>(file, 4 + 4 * i);
        if (!offset) break;
        if (offset > file.size() || (i > 0 && offset <= offsets.back())) return false;
        offsets.push_back(offset);
    }
    if (offsets.empty() || offsets[0] < 4 + 4 * offsets.size()) return false;
    offsets.push_back(uint32_t(file.size()));
    for (size_t i = 0; i + 1 < offsets.size(); ++i)
        pages.push_back(file.subspan(offsets[i], offsets[i + 1] - offsets[i]));
    return true;
}

}  // namespace

bool ImgPcxProbe(ImgBytes file, ImgFileInfo& info) {
    if (file.size() < kHeaderBytes) return false;
    uint32_t left = ImgReadAt<uint16_t>(file, kLeft), top = ImgReadAt<uint16_t>(file, kTop);
    uint32_t right = ImgReadAt<uint16_t>(file, kRight), bottom = ImgReadAt<uint16_t>(file, kBottom);
    uint32_t planes = file[kPlanes];
    auto paletteKind = ImgReadAt<uint16_t>(file, kPaletteKind);
    if (file[0] != kFirstByte || file[1] < kVersion || file[2] != kHasRuns || file[3] != kBitsPerChannel) return false;
    if (file[kReserved] != 0) return false;
    if (right < left || bottom < top || (planes != 1 && planes != 3)) return false;
    if (paletteKind != kColors && paletteKind != kGreys) return false;

    ImgSize size = {right - left + 1, bottom - top + 1};
    info = {planes == 3 ? kImgRgb888 : paletteKind == kGreys ? kImgL8 : kImgP8, size, 1};
    if (ImgReadAt<uint16_t>(file, kRowBytes) != size.width || !ImgFileAcceptsSize(size)) return false;
    if (info.format == kImgP8 && !HasPalette(file)) return false;
    uint32_t otherBytes = kHeaderBytes + (info.format == kImgP8 ? kPaletteBytes : 0);
    return file.size() >= otherBytes + uint64_t(planes) * size.height;  // at least a byte for each row of a plane
}

bool ImgPcxRead(ImgBytes file, const ImgView& image) {
    bool isMapped = image.format == kImgP8;
    if (file.size() < kHeaderBytes || (isMapped && !HasPalette(file))) return false;
    ImgBytes pixels = file.subspan(kHeaderBytes);
    if (isMapped) {
        ImgBytes colors = file.last(kPaletteBytes - 1);
        if (image.palette)
            for (uint32_t i = 0; i < 256; ++i)
                image.palette[i] = ImgArgb(255, colors[i * 3], colors[i * 3 + 1], colors[i * 3 + 2]);
        pixels = pixels.first(pixels.size() - kPaletteBytes);
    }

    ImgByteReader reader(pixels);
    auto [width, height] = image.size;
    uint32_t planes = ImgFmtGetBitsPerPixel(image.format) / 8;
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t plane = planes; plane-- > 0;) {
            uint8_t* row = image.levels[0] + y * size_t(width) * planes + plane;
            for (uint32_t x = 0; x < width;) {
                uint8_t value = reader.Read();
                uint32_t run = 1;
                if (value >= kRun) {
                    run = uint32_t(value - kRun);
                    value = reader.Read();
                }
                for (; run > 0 && x < width; --run, ++x) row[x * size_t(planes)] = value;
            }
        }
    return true;
}

bool ImgPcxWrite(const ImgView& image, Array<uint8_t>& file) {
    file.Clear();
    return image.levelCount == 1 && AppendPcx(image, file);
}

bool ImgDcxProbe(ImgBytes file, ImgFileInfo& info) {
    std::vector<ImgBytes> pages;
    if (!FindPages(file, pages) || !ImgPcxProbe(pages[0], info)) return false;
    if (pages.size() > ImgCalcLevelCount(info.size)) return false;
    for (uint32_t level = 1; level < pages.size(); ++level) {
        ImgFileInfo page;
        if (!ImgPcxProbe(pages[level], page)) return false;
        if (page.format != info.format || page.size != ImgCalcLevelSize(info.size, level)) return false;
    }
    info.levelCount = uint32_t(pages.size());
    return true;
}

bool ImgDcxRead(ImgBytes file, const ImgView& image) {
    std::vector<ImgBytes> pages;
    if (!FindPages(file, pages) || pages.size() < image.levelCount) return false;
    for (uint32_t level = 0; level < image.levelCount; ++level)
        if (!ImgPcxRead(pages[level], ImgGetLevel(image, level))) return false;
    return true;
}

bool ImgDcxWrite(const ImgView& image, Array<uint8_t>& file) {
    file.Clear();
    if (!image.levelCount || image.levelCount > kMaxPages) return false;
    ImgAppend(file, kDcxTag);
    uint32_t tableAt = file.Count();
    file.SetCount(tableAt + 4 * std::min(image.levelCount + 1, kMaxPages));  // a 0 ends the table, if there is room
    for (uint32_t level = 0; level < image.levelCount; ++level) {
        ImgStore(file.Data() + tableAt + 4 * level, file.Count());
        if (!AppendPcx(ImgGetLevel(image, level), file)) return false;
    }
    return true;
}
