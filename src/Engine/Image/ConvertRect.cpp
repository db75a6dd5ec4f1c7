// Converts a rectangle between two images with mip levels. In smaller levels, the rectangle's edges may be inside a
// pixel or a block. Then only the part that lines up in both images is converted, and the rest is made from the next
// larger level.

#include <algorithm>
#include <bit>

#include "Engine/Image/Blitter.h"

namespace {

// Where the rectangle's left or upper edge is in one of the images: in whole blocks, plus the fraction `part` / `whole`
// of a block, because in smaller levels the edge may be inside a block.
struct Start {
    uint32_t blocks;
    uint32_t sideLog;  // the side of a block is 2 to the power of this, in pixels
    uint64_t part = 0;
    uint64_t whole = 1;

    Start(uint32_t pixels, uint32_t blockSide) : sideLog(uint32_t(std::countr_zero(blockSide))) {
        EdCheck(pixels % blockSide == 0);
        blocks = pixels / blockSide;
    }
    // The first whole block.
    uint32_t Aligned() const { return part ? blocks + 1 : blocks; }
    // The distance from the start to the next whole block, in the same unit as `part`.
    uint64_t ToAligned() const { return part ? whole - part : 0; }
    void Halve() {
        if (blocks & 1) part += whole;
        if (part) whole *= 2;
        blocks >>= 1;
    }
};

// The first blocks that line up in both images.
struct AlignedStarts {
    uint32_t to, from;

    AlignedStarts(const Start& t, const Start& f) : to(t.Aligned()), from(f.Aligned()) {
        uint64_t toGap = t.ToAligned() * f.whole;
        uint64_t fromGap = f.ToAligned() * t.whole;
        uint64_t block = t.whole * f.whole;  // the size of a block in the unit of both gaps
        // The image with the smaller blocks skips those before the first whole block of the other image.
        if (f.sideLog < t.sideLog) from += uint32_t(((toGap << (t.sideLog - f.sideLog)) - fromGap) / block);
        if (t.sideLog < f.sideLog) to += uint32_t(((fromGap << (f.sideLog - t.sideLog)) - toGap) / block);
    }
};

// Whether any pixels of the two images line up. If both formats have blocks, whole blocks have to line up.
bool AreAligned(const Start& t, const Start& f) {
    uint64_t block = t.whole * f.whole;
    uint64_t toPart = t.part * f.whole;
    uint64_t fromPart = f.part * t.whole;
    if (t.sideLog && f.sideLog && toPart != fromPart) return false;
    // Otherwise, only the places inside a pixel have to be the same.
    return (toPart << t.sideLog) % block == (fromPart << f.sideLog) % block;
}

size_t BlockBytes(ImgFormat format) { return ImgCalcPitch(format, 1); }

// Makes a rectangle of blocks from the next larger level.
void Regenerate(const ImgView& image, const ImgPitches& pitches, const ImgRect& blocks, uint32_t level) {
    if (blocks.left >= blocks.right || blocks.top >= blocks.bottom) return;
    ImgSize block = ImgFmtGetBlockSize(image.format);
    size_t leftBytes = blocks.left * BlockBytes(image.format);
    uint32_t fromPitch = pitches.of[level - 1];
    uint32_t toPitch = pitches.of[level];

    uint8_t* levels[] = {image.levels[level - 1] + (leftBytes + blocks.top * size_t(fromPitch)) * 2,
                         image.levels[level] + leftBytes + blocks.top * size_t(toPitch)};
    uint32_t levelPitches[] = {fromPitch, toPitch};
    ImgSize whole = ImgCalcLevelSize(image.size, level - 1);
    ImgSize area = {std::min((blocks.right - blocks.left) * block.width * 2, whole.width),
                    std::min((blocks.bottom - blocks.top) * block.height * 2, whole.height)};
    ImgMipGenerate({image.format, area, 2, levels, nullptr, levelPitches}, 1, 2);
}

bool HasWholeBlocks(const ImgView& image) {
    ImgSize block = ImgFmtGetBlockSize(image.format);
    return std::has_single_bit(image.size.width) && std::has_single_bit(image.size.height) &&
           image.size.width % block.width == 0 && image.size.height % block.height == 0;
}

// Returns the lower right corner of the converted rectangle, which begins at `place`. The edge of the image may cut it
// off.
ImgPoint EndOf(const ImgView& to, ImgPoint place, const ImgRect& rect) {
    return {place.x + std::min(rect.right - rect.left, to.size.width - place.x),
            place.y + std::min(rect.bottom - rect.top, to.size.height - place.y)};
}

bool IsOnGrid(const ImgView& image, uint32_t x, uint32_t y) {
    ImgSize block = ImgFmtGetBlockSize(image.format);
    return x % block.width == 0 && y % block.height == 0;
}

}  // namespace

bool ImgBltRectIsPossible(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect, uint32_t flags) {
    uint32_t channels = ImgFmtGetFlags(to.format);
    if (!HasWholeBlocks(to) || !HasWholeBlocks(from) || !to.levelCount || !from.levelCount) return false;
    if (place.x >= to.size.width || place.y >= to.size.height) return false;
    if (rect.left >= rect.right || rect.top >= rect.bottom) return false;
    if (rect.left >= from.size.width || rect.top >= from.size.height) return false;
    if (flags & kImgBltKeepColor && (flags & kImgBltKeepAlpha || !(channels & kImgFmtColor))) return false;
    if (flags & kImgBltKeepAlpha && !(channels & kImgFmtAlpha)) return false;
    ImgPoint end = EndOf(to, place, rect);
    return IsOnGrid(to, place.x, place.y) && IsOnGrid(to, end.x, end.y) && IsOnGrid(from, rect.left, rect.top) &&
           IsOnGrid(from, rect.right, rect.bottom) && ImgBltIsPossible(to.format, from.format, flags) &&
           (to.levelCount == 1 || ImgMipIsPossible(to.format));
}

ImgBltPath ImgBltConvertRect(const ImgView& to, ImgPoint place, const ImgView& from, const ImgRect& rect,
                             uint32_t flags) {
    EdCheck(ImgBltRectIsPossible(to, place, from, rect, flags));
    ImgSize toBlock = ImgFmtGetBlockSize(to.format);
    ImgSize fromBlock = ImgFmtGetBlockSize(from.format);
    auto [right, bottom] = EndOf(to, place, rect);

    ImgConversion conversion(to, from, flags);
    ImgPitches toPitches(to);
    ImgPitches fromPitches(from);
    size_t toBlockBytes = BlockBytes(to.format);
    size_t fromBlockBytes = BlockBytes(from.format);

    Start toX(place.x, toBlock.width), toY(place.y, toBlock.height);
    Start fromX(rect.left, fromBlock.width), fromY(rect.top, fromBlock.height);
    uint32_t outerRight = right / toBlock.width;  // the end of all blocks that the rectangle touches
    uint32_t outerBottom = bottom / toBlock.height;
    uint32_t innerRight = outerRight;  // the end of the blocks that the rectangle covers completely
    uint32_t innerBottom = outerBottom;

    auto halve = [&] {
        for (Start* start : {&toX, &toY, &fromX, &fromY}) start->Halve();
        outerRight = (outerRight + 1) / 2;
        outerBottom = (outerBottom + 1) / 2;
        innerRight /= 2;
        innerBottom /= 2;
    };

    uint32_t level = 0;
    while (level < std::min(to.levelCount, from.levelCount)) {
        AlignedStarts x(toX, fromX);
        AlignedStarts y(toY, fromY);
        if (x.to >= innerRight || y.to >= innerBottom) {
            EdCheck(level > 0);  // in level 0, all edges are on the grid
            break;
        }
        EdCheck(to.levels[level] && from.levels[level]);
        uint32_t toPitch = toPitches.of[level];
        uint32_t fromPitch = fromPitches.of[level];
        conversion.Convert(to.levels[level] + x.to * toBlockBytes + y.to * size_t(toPitch), toPitch,
                           from.levels[level] + x.from * fromBlockBytes + y.from * size_t(fromPitch), fromPitch,
                           {(innerRight - x.to) * toBlock.width, (innerBottom - y.to) * toBlock.height});
        if (level > 0) {  // above, below, on the left and on the right
            Regenerate(to, toPitches, {toX.blocks, toY.blocks, outerRight, y.to}, level);
            Regenerate(to, toPitches, {toX.blocks, innerBottom, outerRight, outerBottom}, level);
            Regenerate(to, toPitches, {toX.blocks, y.to, x.to, innerBottom}, level);
            Regenerate(to, toPitches, {innerRight, y.to, outerRight, innerBottom}, level);
        }
        halve();
        ++level;
        if (innerRight <= toX.blocks || innerBottom <= toY.blocks || !AreAligned(toX, fromX) || !AreAligned(toY, fromY))
            break;
    }
    // The remaining levels can't be converted, so each is made from the next larger one.
    for (; level < to.levelCount; ++level) {
        Regenerate(to, toPitches, {toX.blocks, toY.blocks, outerRight, outerBottom}, level);
        halve();
    }
    return conversion.Path();
}
