// Reads texture files (Vtex.h).
#include "Engine/Image/Vtex.h"

VtexLevel::VtexLevel(const ImgView& image, uint32_t level)
    : format(image.format), layout(ImgDxtLayout(image.format)), blocks(image.levels[level]) {
    ImgSize size = ImgCalcLevelSize(image.size, level);
    columns = (size.width + 3) / 4;
    settled.resize(columns * size_t((size.height + 3) / 4));
}

void VtexLevel::MarkTileBordersSettled() {
    for (uint32_t i = 0; i < settled.size(); ++i)
        if (VtexIsBorder(i % columns) || VtexIsBorder(i / columns)) settled[i] = kVtexAllSettled;
}

namespace {

// Reads the data of a record, as bits or words. Returns zeros beyond its end.
class Words {
public:
    explicit Words(ImgBytes bytes) : m_bytes(bytes.first(bytes.size() & ~size_t(3))) {}

    uint32_t ReadBits(uint32_t count) {
        uint64_t pair = uint64_t(WordAt(m_bit / 32)) << 32 | WordAt(m_bit / 32 + 1);
        auto value = uint32_t(pair << (m_bit % 32) >> (64 - count));
        m_bit += count;
        return value;
    }
    uint32_t ReadRunLength() {
        if (ReadBits(1)) return 1;
        return ReadBits(1) ? kVtexLongestRun : kVtexLongestRun - 1 - ReadBits(4);
    }
    void EndBits() { m_word = (m_bit + 31) / 32; }
    uint64_t ReadWord() { return WordAt(m_word++); }

private:
    uint32_t WordAt(uint64_t index) const { return ImgReadAt<uint32_t>(m_bytes, index * sizeof(uint32_t)); }

    ImgBytes m_bytes;
    uint64_t m_bit = 0;   // the next bit to read
    uint64_t m_word = 0;  // the next word to read, after the last word with bits
};

// Decodes a pass over a level: runs of blocks that have the same class. Unless the class is kVtexUnchanged, this calls
// settle(block, class) and marks the block. The runs leave out blocks whose `halves` are settled already.
template <class Settle>
void ReadRuns(Words& words, VtexLevel& level, uint8_t halves, uint32_t classCount, Settle settle) {
    uint32_t runRest = 0;
    uint32_t blockClass = kVtexUnchanged;
    for (size_t i = 0; i < level.settled.size(); ++i) {
        if (level.settled[i] & halves) continue;
        if (runRest == 0) {
            runRest = words.ReadRunLength();
            blockClass = words.ReadBits(1);
            if (blockClass && classCount == kVtexAlphaClasses) blockClass += words.ReadBits(1);
        }
        --runRest;
        if (blockClass == kVtexUnchanged) continue;
        settle(i, blockClass);
        level.settled[i] |= halves;
    }
}

// `half` is the alpha half for the class kVtexCommonAlpha.
void ReadAlphaPass(Words& words, VtexLevel& level, uint64_t half) {
    ReadRuns(words, level, kVtexAlphaSettled, kVtexAlphaClasses, [&](size_t block, uint32_t blockClass) {
        ImgStore(level.AlphaHalf(block), blockClass == kVtexCommonAlpha ? half : 0);
    });
}

void ReadRest(Words& words, VtexLevel& level) {
    if (level.layout.HasAlphaHalf())
        for (size_t i = 0; i < level.settled.size(); ++i)
            if (!(level.settled[i] & kVtexAlphaSettled)) {
                uint64_t low = words.ReadWord();
                ImgStore(level.AlphaHalf(i), low | words.ReadWord() << 32);
            }
    if (level.layout.HasColorHalf())
        for (int part = 0; part < 2; ++part)  // first the colours of all blocks, then the indices
            for (size_t i = 0; i < level.settled.size(); ++i)
                if (!(level.settled[i] & kVtexColorSettled))
                    ImgStore(level.ColorHalf(i) + 4 * part, uint32_t(words.ReadWord()));
}

// MirrorColumns and MirrorRows mirror the pixels of a half, which has 2 or 4 bits for each pixel.
template <class Word>
Word MirrorColumns(Word values, int bits) {
    Word result = 0;
    for (int i = 0; i < int(sizeof(Word)) * 8 / bits; ++i) {
        int opposite = i ^ 3;  // in a row of four pixels
        result |= (values >> (i * bits) & ((1 << bits) - 1)) << (opposite * bits);
    }
    return result;
}
template <class Word>
Word MirrorRows(Word values) {
    constexpr int kRowBits = sizeof(Word) * 8 / 4;
    Word result = 0;
    for (int row = 0; row < 4; ++row)
        result |= (values >> (row * kRowBits) & ((Word(1) << kRowBits) - 1)) << ((3 - row) * kRowBits);
    return result;
}

// Fills the border of each terrain tile with a mirror image of the blocks next to it.
void RebuildBorder(VtexLevel& level) {
    for (uint32_t i = 0; i < level.settled.size(); ++i) {
        uint32_t column = i % level.columns;
        uint32_t row = i / level.columns;
        bool mirrorX = VtexIsBorder(column);
        bool mirrorY = VtexIsBorder(row);
        if (!mirrorX && !mirrorY) continue;

        // Two border blocks and the two next to them are a group of four, in which `^ 3` gives the opposite block.
        uint32_t insideColumn = mirrorX ? column ^ 3 : column;
        uint32_t insideRow = mirrorY ? row ^ 3 : row;
        size_t inside = insideRow * size_t(level.columns) + insideColumn;
        auto alphas = ImgLoad<uint64_t>(level.AlphaHalf(inside));
        auto colors = ImgLoad<uint32_t>(level.ColorHalf(inside));
        auto indices = ImgLoad<uint32_t>(level.ColorHalf(inside) + 4);
        if (mirrorX) {
            alphas = MirrorColumns(alphas, 4);
            indices = MirrorColumns(indices, 2);
        }
        if (mirrorY) {
            alphas = MirrorRows(alphas);
            indices = MirrorRows(indices);
        }
        ImgStore(level.AlphaHalf(i), alphas);
        ImgStore(level.ColorHalf(i), colors);
        ImgStore(level.ColorHalf(i) + 4, indices);
    }
}

void ReadLevel(ImgBytes data, uint32_t flags, const ImgView& image, uint32_t number) {
    VtexLevel level(image, number);
    Words words(data);
    auto hasPass = [&](VtexPasses pass) { return flags & pass && VtexHasCodingPass(image.format, pass); };

    bool hasBorder = hasPass(kVtexBorder) && ImgCalcLevelSize(image.size, number) == kVtexTiledSize;
    if (hasBorder) level.MarkTileBordersSettled();
    if (hasPass(kVtexClear))
        ReadRuns(words, level, kVtexAllSettled, kVtexBlockClasses,
                 [&](size_t block, uint32_t) { ImgStore(level.ColorHalf(block), kVtexClearBlock); });
    if (hasPass(kVtexAlpha4)) ReadAlphaPass(words, level, words.ReadBits(4) * kDxtStepsOnes);
    if (hasPass(kVtexAlpha8)) ReadAlphaPass(words, level, ImgDxtEncodeSolidAlpha(words.ReadBits(8)));
    if (hasPass(kVtexColor)) {
        uint64_t half = ImgDxtEncodeSolidColor(words.ReadBits(24), image.format == kImgDxt1);
        ReadRuns(words, level, kVtexColorSettled, kVtexBlockClasses,
                 [&](size_t block, uint32_t) { ImgStore(level.ColorHalf(block), half); });
    }
    words.EndBits();
    ReadRest(words, level);
    if (hasBorder) RebuildBorder(level);
}

struct Record {
    uint32_t size = 0;
    uint32_t flags = 0;
};

// Reads the record of a level. Returns false if it is broken.
bool ReadRecord(ImgBytes file, uint64_t offset, Record& record) {
    if (!ImgFileHas(file, offset, kVtexRecordBytes)) return false;
    record = {ImgReadAt<uint32_t>(file, offset), ImgReadAt<uint32_t>(file, offset + 4)};
    return record.size > kVtexRecordBytes && ImgFileHas(file, offset, record.size) && !(record.flags & ~kVtexPasses);
}

}  // namespace

bool ImgVtexProbe(ImgBytes file, ImgFileInfo& info) {
    auto tag = ImgReadAt<uint32_t>(file, 0);
    if (file.size() < kVtexHeaderBytes + kVtexRecordBytes || (tag != kVtexTag && tag != kVttxTag)) return false;
    ImgSize size = {ImgReadAt<uint16_t>(file, 8), ImgReadAt<uint16_t>(file, 10)};
    info = {ImgFileFindDxt(ImgReadAt<uint32_t>(file, 4)), size};
    if (info.format == kImgNoFormat || !ImgFileAcceptsSize(size)) return false;

    // For some sizes, ImgCalcLevelCount gives one more.
    auto hasLevel = [size](uint32_t level) { return size.width >> level || size.height >> level; };
    uint64_t offset = kVtexHeaderBytes;
    while (offset != file.size() && hasLevel(info.levelCount)) {
        Record record;
        if (!ReadRecord(file, offset, record)) return false;
        offset += record.size;
        ++info.levelCount;
    }
    return true;
}

bool ImgVtexRead(ImgBytes file, const ImgView& image) {
    uint64_t offset = kVtexHeaderBytes;
    for (uint32_t level = 0; level < image.levelCount; ++level) {
        Record record;
        if (!ReadRecord(file, offset, record)) return false;
        ReadLevel(file.subspan(offset + kVtexRecordBytes, record.size - kVtexRecordBytes), record.flags, image, level);
        offset += record.size;
    }
    return true;
}
