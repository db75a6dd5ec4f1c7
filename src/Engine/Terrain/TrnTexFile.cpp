#include "Engine/Terrain/TrnTexFile.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Image/Dxt.h"
#include "Engine/Image/File.h"
#include "Engine/Terrain/Terrain.h"

namespace {

constexpr ImgSize kCellsSize = {128, 128};
constexpr uint32_t kCellTexels = 32, kFullLevels = 9;
constexpr uint32_t kCellsChunk = 1, kColorChunk = 2;

struct Trailer {
    uint32_t chunksAt;
    uint32_t zero = 0;
    uint32_t tag = ByteCursorTag("XTTV");
};

std::optional<Trailer> FindTrailer(ImgBytes file) {
    if (file.size() < sizeof(Trailer)) return {};
    const auto trailer = ImgReadAt<Trailer>(file, file.size() - sizeof(Trailer));
    return trailer.zero == 0 && trailer.tag == Trailer{}.tag ? std::optional(trailer) : std::nullopt;
}

// Checks format and size before loading, because a file may claim any size.
bool LoadDxt3(ImgBytes file, ImgSize size, uint32_t leastLevels, ImgPicture& picture) {
    ImgFileInfo info;
    return GrImageProbeMemory(file, info) && info.format == kImgDxt3 && info.size == size &&
           GrImageLoadMemory(file, picture) && picture.levelCount >= leastLevels;
}

// Averages the colours without weighting them by alpha: in the lowest layer, a picture shows its colours regardless of
// its alphas.
void GenerateMips(const ImgView& blocks) {
    ImgPicture shapes(kImgArgb8888, blocks.size, blocks.levelCount),
        colors(kImgArgb8888, blocks.size, blocks.levelCount);
    ImgBltConvert(shapes, ImgGetLevel(blocks, 0));
    for (uint32_t at = 0; at < 4 * blocks.size.width * blocks.size.height; at += 4)
        ImgStore(colors.levels[0] + at, ImgLoad<uint32_t>(shapes.levels[0] + at) | 0xFF000000);
    GrImageGenerateMips(shapes, 1);
    GrImageGenerateMips(colors, 1);
    for (uint32_t level = 1; level < blocks.levelCount; ++level)
        for (uint64_t at = 0, end = ImgCalcLevelBytes(kImgArgb8888, blocks.size, level); at < end; at += 4)
            std::copy_n(colors.levels[level] + at, 3, shapes.levels[level] + at);  // keeps the fourth byte, the alpha
    ImgBltConvert(ImgGetLevel(blocks, 1, blocks.levelCount - 1), ImgGetLevel(shapes, 1, blocks.levelCount - 1));
}

template <class Word>
Word ReverseFields(Word word, uint32_t width) {
    Word reversed = 0;
    for (uint32_t i = 0; i < 16; ++i, word >>= width) reversed = reversed << width | (word & ((1u << width) - 1));
    return reversed;
}

// Rotates each of the four pictures by 180°, without decoding its blocks.
ImgPicture TurnQuadrants(const ImgView& quadrants) {
    // Flipping these bits in a block's number leads to the opposite block of the same picture.
    constexpr uint32_t kBlocks = 2 * kCellTexels / 4, kWithinQuadrant = 0x77;
    ImgPicture turned(kImgDxt3, quadrants.size, kTrnCellLevels);
    for (uint32_t block = 0; block < kBlocks * kBlocks; ++block) {
        // A block has the alphas of its 16 texels, two colours, and the 16 texels' indices.
        const uint8_t* from = quadrants.levels[0] + block * kTrnDxt3Bytes;
        uint8_t* to = turned.levels[0] + (block ^ kWithinQuadrant) * kTrnDxt3Bytes;
        ImgStore(to, ReverseFields(ImgLoad<uint64_t>(from), 4));
        ImgStore(to + 8, ImgLoad<uint32_t>(from + 8));
        ImgStore(to + 12, ReverseFields(ImgLoad<uint32_t>(from + 12), 2));
    }
    GenerateMips(turned);
    return turned;
}

ImgPicture MakeCells(const ImgView& full) {
    constexpr uint32_t kFirstLevel = 2;  // where each of the four pictures is kCellTexels wide
    const ImgView plain = ImgGetLevel(full, kFirstLevel, kTrnCellLevels);
    const ImgPicture turned = TurnQuadrants(plain);
    ImgPicture cells(kImgDxt3, kCellsSize, kTrnCellLevels), cell(kImgDxt3, {kCellTexels, kCellTexels}, kTrnCellLevels);
    for (uint32_t corners = 0; corners < 16; ++corners) {
        uint32_t flags = 0;
        for (const auto [number, isTurned] : TrnTexShapeOf(corners)) {
            const uint32_t left = number % 2 * kCellTexels, top = number / 2 * kCellTexels;
            GrImageBltRect(cell, {}, isTurned ? turned : plain, {left, top, left + kCellTexels, top + kCellTexels},
                           flags);
            flags = kImgBltBlend;  // the second picture is blended over the first
        }
        // CellBlocks expects the pictures one after another, not side by side.
        for (uint32_t level = 0; level < kTrnCellLevels; ++level) {
            const size_t bytes = ImgCalcLevelBytes(kImgDxt3, cell.size, level);
            MemCopy(cells.levels[level] + corners * bytes, cell.levels[level], bytes);
        }
    }
    return cells;
}

uint16_t AverageColor(const ImgView& full) {
    DxtPixels pixels;  // in the last level only the first one counts: the average of the whole texture
    ImgDxtDecodeBlock(pixels, full.levels[kFullLevels - 1], ImgDxtLayout(kImgDxt3));
    return uint16_t(ImgFmtConvertPixel(kImgRgb565, kImgArgb8888, pixels[0]));
}

bool TrnTexFileLoad(const std::u16string& name, TrnTexFileEntry& entry) {
    const std::vector<uint8_t> file = FileLoad(name.c_str());
    if (file.empty()) return false;
    if (FindTrailer(file)) return TrnTexFileRead(file, entry);

    LogPrintf(kLogNotice, "Bloating terrain texture: '%s'", FileNameForLog(name.c_str()).c_str());
    Array<uint8_t> expanded;
    if (!TrnTexFileBloat(file, expanded)) return false;
    // The expanded texture only replaces files in the archive, because file names come from a server. If it can't be
    // saved, the texture is expanded again each time.
    if (FileNameGetId(name.c_str())) FileSave(name.c_str(), expanded.Data(), expanded.Count());
    return TrnTexFileRead(expanded, entry);
}

}  // namespace

std::span<const TrnQuadrant> TrnTexShapeOf(uint32_t corners) {
    constexpr TrnQuadrant kSouth = {0, false}, kNorthEast = {1, false}, kWest = {2, false}, kSouthEast = {3, false};
    constexpr TrnQuadrant kNorth = {0, true}, kSouthWest = {1, true}, kEast = {2, true}, kNorthWest = {3, true};
    // Each ground is only drawn in cells where it has a corner, so the first shape, without corners, is never seen. It
    // only fills its place in the file.
    static constexpr struct {
        size_t count;
        TrnQuadrant parts[2];
    } kShapes[16] = {{2, {kNorth, kSouth}},
                     {1, {kNorthWest}},
                     {1, {kNorthEast}},
                     {1, {kNorth}},
                     {1, {kSouthWest}},
                     {1, {kWest}},
                     {2, {kSouthWest, kNorthEast}},
                     {2, {kWest, kNorthEast}},
                     {1, {kSouthEast}},
                     {2, {kNorthWest, kSouthEast}},
                     {1, {kEast}},
                     {2, {kNorth, kSouthEast}},
                     {1, {kSouth}},
                     {2, {kSouth, kNorthWest}},
                     {2, {kSouth, kNorthEast}},
                     {2, {kEast, kWest}}};
    return {kShapes[corners].parts, kShapes[corners].count};
}

bool TrnTexFileBloat(ByteCursor picture, Array<uint8_t>& expanded) {
    ImgPicture full;
    if (!LoadDxt3(picture, kTrnTextureSize, 1, full)) return false;
    full.levelCount = kFullLevels;  // a loaded picture has room for all levels, even if the file lacks some
    GenerateMips(full);
    EdCheck(GrImageSaveMemory(expanded, u"vttx", full));
    const Trailer trailer = {expanded.Count()};

    Owned riff(RiffCreate(kRiffTerrainTexture));
    EdCheck(GrImageSaveMemory(RiffBeginChunk(riff, kCellsChunk), u"dds", MakeCells(full)));
    RiffEndChunk(riff, kCellsChunk);
    ImgAppend(RiffBeginChunk(riff, kColorChunk), AverageColor(full));
    RiffEndChunk(riff, kColorChunk);
    RiffWrite(riff, expanded);
    ImgAppend(expanded, trailer);
    return true;
}

bool TrnTexFileRead(ImgBytes expanded, TrnTexFileEntry& entry) {
    const std::optional<Trailer> trailer = FindTrailer(expanded);
    if (!trailer || trailer->chunksAt > expanded.size() - sizeof(Trailer)) return false;
    const ImgBytes chunks = expanded.first(expanded.size() - sizeof(Trailer)).subspan(trailer->chunksAt);
    if (RiffGetType(chunks) != kRiffTerrainTexture) return false;

    Owned riff(RiffOpen(kRiffInPlace, chunks));
    const ImgBytes cells = RiffGetChunk(riff, kCellsChunk), color = RiffGetChunk(riff, kColorChunk);
    entry.averageColor = ImgReadAt<uint16_t>(color, 0);
    const bool isWhole = color.size() == sizeof entry.averageColor &&
                         LoadDxt3(cells, kCellsSize, kTrnCellLevels, entry.cells) &&
                         LoadDxt3(expanded.first(trailer->chunksAt), kTrnTextureSize, kFullLevels, entry.full);
    if (!cells.empty()) RiffReleaseChunk(riff, kCellsChunk);
    if (!color.empty()) RiffReleaseChunk(riff, kColorChunk);
    return isWhole;
}

TrnTexFileEntry TrnTexFileEntryCreate(const std::u16string& name) {
    if (TrnTexFileEntry entry; TrnTexFileLoad(name, entry)) return entry;
    LogPrintf(kLogProblem, "Terrain texture '%s' failed to load.Solid texture substituted.",
              FileNameForLog(name.c_str()).c_str());
    return TrnTexFileEntryCreateSolid();
}

TrnTexFileEntry TrnTexFileEntryCreateSolid() {
    constexpr uint16_t kWhite = 0xFFFF;
    TrnTexFileEntry entry = {{kImgDxt3, kTrnTextureSize}, {kImgDxt3, kCellsSize, kTrnCellLevels}, kWhite};
    TrnTexFillBlocks(entry.full, UINT64_MAX, kWhite);
    TrnTexFillBlocks(entry.cells, UINT64_MAX, kWhite);
    return entry;
}

void TrnTexFillBlocks(const ImgView& picture, uint64_t alphas, uint64_t colors) {
    for (uint32_t level = 0; level < picture.levelCount; ++level)
        for (uint64_t at = 0, end = ImgCalcLevelBytes(kImgDxt3, picture.size, level); at < end; at += kTrnDxt3Bytes) {
            ImgStore(picture.levels[level] + at, alphas);
            ImgStore(picture.levels[level] + at + 8, colors);
        }
}
