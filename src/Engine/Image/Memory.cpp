// The memory of images and their levels (Image.h).
#include <algorithm>
#include <bit>

#include "Engine/Image/Image.h"

namespace {

constexpr uint32_t kPaletteBytes = 256 * sizeof(uint32_t);

uint32_t LimitedLevelCount(ImgSize size, uint32_t limit) {
    uint32_t count = ImgCalcLevelCount(size);
    return limit ? std::min(count, limit) : count;
}

// The table of levels always ends in a null. It has spare entries, so that larger levels can be added later.
size_t TableBytes(uint32_t levelCount) {
    constexpr uint32_t kSpareEntries = 5, kLeastEntries = 12;
    return std::max(levelCount + kSpareEntries, kLeastEntries) * sizeof(uint8_t*);
}

// In memory, the smallest level is first. So a larger level can be added or removed at the end, while all others stay
// in place. Calls place(level, offset) for each level, and returns the offset at which they end.
template <class Place>
size_t PlaceLevels(ImgFormat format, ImgSize size, uint32_t levelCount, size_t offset, Place place) {
    for (uint32_t level = levelCount; level-- > 0;) {
        place(level, offset);
        offset = (offset + ImgCalcLevelBytes(format, size, level) + 3) & ~size_t(3);
    }
    return offset;
}

size_t LevelsEnd(ImgFormat format, ImgSize size, uint32_t levelCount, size_t offset) {
    return PlaceLevels(format, size, levelCount, offset, [](uint32_t, size_t) {});
}

void FillTable(ImgImage image, ImgFormat format, ImgSize size, uint32_t levelCount, size_t tableBytes, size_t offset) {
    auto* block = reinterpret_cast<uint8_t*>(image);
    std::fill(image + levelCount, image + tableBytes / sizeof(uint8_t*), nullptr);
    PlaceLevels(format, size, levelCount, offset, [&](uint32_t level, size_t at) { image[level] = block + at; });
}

// Whether the table and the levels are as FillTable makes them.
bool IsFilled(ImgImage image, ImgFormat format, ImgSize size, uint32_t levelCount, size_t tableBytes, size_t offset) {
    auto* block = reinterpret_cast<uint8_t*>(image);
    bool isFilled = true;
    PlaceLevels(format, size, levelCount, offset,
                [&](uint32_t level, size_t at) { isFilled &= image[level] == block + at; });
    return isFilled && std::all_of(image + levelCount, image + tableBytes / sizeof(uint8_t*),
                                   [](const uint8_t* level) { return !level; });
}

// Whether a heap block may have been allocated with `needed` bytes. The heap may round the size up a little.
bool IsBlockSize(size_t blockSize, size_t needed) { return blockSize >= needed && blockSize <= needed + 4096; }

}  // namespace

uint32_t ImgCalcLevelCount(ImgSize size) {
    EdCheck(size.width && size.height);
    uint32_t side = std::max(size.width, size.height);
    uint32_t log = uint32_t(std::bit_width(side)) - 1;
    // A side that is at least half-way to the next power of two has as many levels as that power. Its last two levels
    // are both 1 x 1.
    bool isNearNext = log > 0 && side >> (log - 1) & 1;
    return isNearNext ? log + 2 : log + 1;
}

ImgSize ImgCalcLevelSize(ImgSize size, uint32_t level) {
    return {std::max(size.width >> level, 1u), std::max(size.height >> level, 1u)};
}

uint64_t ImgCalcLevelBytes(ImgFormat format, ImgSize size, uint32_t level) {
    ImgSize pixels = ImgCalcLevelSize(size, level);
    ImgSize block = ImgFmtGetBlockSize(format);
    auto roundUp = [](uint64_t side, uint64_t blockSide) { return (side + blockSide - 1) / blockSide * blockSide; };
    uint64_t width = roundUp(pixels.width, block.width);
    uint64_t height = roundUp(pixels.height, block.height);
    return width * height * ImgFmtGetBitsPerPixel(format) / 8;
}

ImgImage ImgMemAlloc(ImgFormat format, ImgSize size, uint32_t levelLimit, uint32_t** palette) {
    uint32_t levelCount = LimitedLevelCount(size, levelLimit);
    size_t tableBytes = TableBytes(levelCount);
    bool hasPalette = palette && ImgFmtGetFlags(format) & kImgFmtPalette;
    size_t offset = tableBytes + (hasPalette ? kPaletteBytes : 0);

    auto image = static_cast<ImgImage>(MemAlloc(LevelsEnd(format, size, levelCount, offset)));
    FillTable(image, format, size, levelCount, tableBytes, offset);
    if (palette) *palette = hasPalette ? reinterpret_cast<uint32_t*>(image + tableBytes / sizeof(uint8_t*)) : nullptr;
    return image;
}

ImgImage ImgMemResize(ImgImage image, ImgFormat format, ImgSize newSize, uint32_t levelLimit) {
    EdCheck(!(ImgFmtGetFlags(format) & kImgFmtPalette));
    uint32_t newCount = LimitedLevelCount(newSize, levelLimit);
    auto count = uint32_t(std::find(image, image + kImgMaxLevels + 1, nullptr) - image);
    EdCheck(count > 0);
    if (newCount == count) return image;

    // The smallest level begins right after the table.
    size_t tableBytes = size_t(image[count - 1] - reinterpret_cast<uint8_t*>(image));
    if (tableBytes / sizeof(uint8_t*) > newCount) {
        image = static_cast<ImgImage>(MemRealloc(image, LevelsEnd(format, newSize, newCount, tableBytes)));
        FillTable(image, format, newSize, newCount, tableBytes, tableBytes);
        return image;
    }

    ImgImage larger = ImgMemAlloc(format, newSize, levelLimit);
    for (uint32_t level = 0; level < count; ++level) {
        uint32_t newLevel = level + newCount - count;
        MemCopy(larger[newLevel], image[level], ImgCalcLevelBytes(format, newSize, newLevel));
    }
    MemFree(image);
    return larger;
}

bool ImgMemValidate(ImgImage image, ImgFormat format, ImgSize size, uint32_t levelLimit, bool hasPalette) {
    if (!image) return false;
    uint32_t levelCount = LimitedLevelCount(size, levelLimit);
    size_t blockSize = MemSize(image);
    if (blockSize < (levelCount + 2) * sizeof(uint8_t*)) return false;  // too small for the table and a level

    // A resized image keeps its original table of levels, so the table's size can't be computed from `size`. It follows
    // from where the smallest level begins.
    auto offset = size_t(image[levelCount - 1] - reinterpret_cast<uint8_t*>(image));
    size_t paletteBytes = hasPalette && ImgFmtGetFlags(format) & kImgFmtPalette ? kPaletteBytes : 0;
    if (offset > blockSize || offset < paletteBytes) return false;
    size_t tableBytes = offset - paletteBytes;
    if (tableBytes / sizeof(uint8_t*) <= levelCount) return false;
    return IsBlockSize(blockSize, LevelsEnd(format, size, levelCount, offset)) &&
           IsFilled(image, format, size, levelCount, tableBytes, offset);
}

ImgView ImgGetLevel(const ImgView& image, uint32_t level, uint32_t count) {
    EdCheck(level + count <= image.levelCount);
    return {image.format,  ImgCalcLevelSize(image.size, level),
            count,         image.levels + level,
            image.palette, image.pitches ? image.pitches + level : nullptr};
}

ImgPicture::ImgPicture(ImgFormat pixelFormat, ImgSize imageSize, uint32_t levelLimit)
    : ImgView{pixelFormat, imageSize, LimitedLevelCount(imageSize, levelLimit)} {
    levels = ImgMemAlloc(format, size, levelLimit, &palette);
}

void ImgPicture::ZeroPixels() {
    for (uint32_t level = 0; levels[level]; ++level) MemZero(levels[level], ImgCalcLevelBytes(format, size, level));
}

void ImgPicture::KeepLargestLevels(uint32_t maxCount) {
    levelCount = std::min(levelCount, maxCount);
    for (uint32_t level = 0; levels[level]; ++level)
        if (level >= maxCount) GetHeapBlock()[level] = nullptr;
}

void ImgPicture::RemoveLargestLevel() {
    EdCheck(levelCount > 1);
    size = ImgCalcLevelSize(size, 1);
    --levelCount;
    levels = ImgMemResize(GetHeapBlock(), format, size, levelCount);
}
