#include "Engine/Graphics/GrMaterialFile.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <list>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrInt.h"

namespace {

constexpr uint32_t kVersion = 4;
constexpr uint32_t kMaxStages = 32;
constexpr size_t kFileHeaderSize = 8;   // signature and version
constexpr size_t kChunkHeaderSize = 8;  // tag and size

std::list<GrMaterialFile*> s_pending;

constexpr GrFlagPair kHeaderFlags[] = {
    {0x1, kGrDescBump},
    {0x6, kGrDescLit},
    {0x8, kGrDescNeedsFrame | kGrDescGeneratedCoords},
    {0x10, kGrDescHasWireframe},
    {0x20, kGrDescReadsTint},
    {0x40, kGrDescGeneratedCoords},
    {0x80, kGrDescTranslucent},
    {0x100, kGrDescOrderDependent},
};
// Files number the sort orders and the operations differently. For each number in a file, these tables have the one
// that the graphics layer uses.
constexpr uint8_t kSortOrders[] = {1, 2, 3, 4, 7, 5, 6, 10, 11, 15, 16, 9};
constexpr uint8_t kOps[] = {0, 1, 2, 3, 4, 5, 7, 8, 9, 10, 11, 12, 13, 14, 15, 6};

uint32_t StageFlagsOf(uint32_t file) {
    static constexpr GrFlagPair kMoved[] = {{0x1, kGrStageAdds},
                                            {0x2, kGrStageModulates},
                                            {0x200000, kGrStageModulatesTwice},
                                            {0x10000, kGrStageBlendsLevels},
                                            {0x20000, kGrStageOpaque},
                                            {0x100000, kGrStageHidesTexture}};
    constexpr uint32_t kColor = kGrStageColorFromTint | kGrStageColorFromLight,
                       kAlpha = kGrStageAlphaFromTint | kGrStageAlphaFromLight;
    constexpr uint32_t kOnePlaceLower = 0x7FFC;  // the same flags as GrStageFlags, but each a bit lower
    uint32_t flags = (file & kOnePlaceLower) << 1 | GrMapFlags(file, kMoved);
    // Flags that contradict each other are dropped, and so are those that mean nothing alone.
    if (std::popcount(flags & kGrStageSelector) > 1) flags &= ~uint32_t(kGrStageSelector);
    if ((flags & kColor) == kColor) flags &= ~kColor;
    if ((flags & kAlpha) == kAlpha) flags &= ~kAlpha;
    if (!(flags & kGrStageSelector)) flags &= ~(kColor | kAlpha);
    if (!(flags & (kColor | kAlpha))) flags &= ~uint32_t(kGrStageSelector);
    return flags;
}

uint32_t ReadU32(std::span<const uint8_t> data, size_t at) {
    uint32_t value;
    std::memcpy(&value, &data[at], sizeof value);
    return value;
}

}  // namespace

GrMaterialFile::GrMaterialFile(const char16_t* fileName) : name(fileName) { s_pending.push_back(this); }
GrMaterialFile::GrMaterialFile(std::span<const uint8_t> data) : m_bytes(data.begin(), data.end()) {}
GrMaterialFile::~GrMaterialFile() {
    s_pending.remove(this);
    HandleCloseSafe(m_open);
}

bool GrMaterialFile::Read(GrWait wait) {
    if (std::ranges::find(s_pending, this) == s_pending.end()) return true;
    if (!m_open) m_open = FileOpen(name.c_str(), kFileRead);
    if (!m_open) {
        s_pending.remove(this);
        if (FileNameGetId(name.c_str())) return true;  // a file that the archive lacks isn't reported, or tried again
        LogPrintf(kLogProblem, "Material '%s' file not found", name.c_str());
        RemoveFromTable();  // so that the next material with this name tries again
        return true;
    }
    if (wait == GrWait::kNever && !FileIsReady(m_open)) return false;

    uint32_t size;
    const auto* data = static_cast<const uint8_t*>(FileGetData(m_open, size));
    const char* error = nullptr;
    if (!data || size < kFileHeaderSize)
        error = "No or insufficient data";
    else if (std::memcmp(data, "VMAT", 4))
        error = "Incorrect signature";
    else if (ReadU32({data, size}, 4) != kVersion)
        error = "Incorrect version";
    else
        m_bytes.assign(data, data + size);
    if (error)
        LogPrintf(kLogProblem, "Failed to load material from '%s': %s", FileNameForLog(name.c_str()).c_str(), error);
    FileReleaseData(m_open, data);
    HandleClose(std::exchange(m_open, nullptr));
    s_pending.remove(this);
    return true;
}

std::span<const uint8_t> GrMaterialFile::FindChunk(uint32_t tag) const {
    std::span<const uint8_t> left = m_bytes;
    if (left.size() < kFileHeaderSize) return {};
    for (left = left.subspan(kFileHeaderSize); left.size() >= kChunkHeaderSize;) {
        uint32_t size = ReadU32(left, 4);
        if (size > left.size() - kChunkHeaderSize) break;
        if (ReadU32(left, 0) == tag) return left.subspan(kChunkHeaderSize, size);
        left = left.subspan(kChunkHeaderSize + size);
    }
    return {};
}

std::optional<GrMaterialFile::Header> GrMaterialFile::GetHeader() const {
    std::span<const uint8_t> chunk = FindChunk(ByteCursorTag("GRMT"));
    if (chunk.size() < 8 + sizeof(Header::neededTexturesByShaderLevel)) return {};
    Header header = {.coordSets = chunk[0],
                     .textures = chunk[1],
                     .transforms = chunk[2],
                     .sortOrder = kGrSortOpaque,
                     .descFlags = GrMapFlags(uint32_t(chunk[4] | chunk[5] << 8), kHeaderFlags),
                     .cubeMask = uint32_t(chunk[6] | chunk[7] << 8),
                     .neededTexturesByShaderLevel = {}};
    if (chunk[3] < std::size(kSortOrders)) header.sortOrder = kSortOrders[chunk[3]];
    std::memcpy(header.neededTexturesByShaderLevel, &chunk[8], sizeof header.neededTexturesByShaderLevel);
    if (header.coordSets > 8) {
        LogPrintfOnce(kLogTrace, __FILE__, __LINE__, "Material texArrayRange %u invalid.", header.coordSets);
        return {};
    }
    if (header.transforms > 8) {
        LogPrintfOnce(kLogTrace, __FILE__, __LINE__, "Material texTransformRange %u invalid.", header.transforms);
        return {};
    }
    return header;
}

const GrMaterialFile::Stages* GrMaterialFile::ReadStages() {
    Read(GrWait::kForFile);
    if (m_stages) return m_stages->layers.ops.empty() ? nullptr : &*m_stages;
    m_stages.emplace();  // stays empty if the chunk is missing or malformed
    std::span<const uint8_t> chunk = FindChunk(ByteCursorTag("GRSN"));
    constexpr size_t kArrays = 5;
    if (chunk.size() < 4 + 4 * kArrays) return nullptr;  // the number of stages, and the arrays' offsets
    uint32_t count = ReadU32(chunk, 0);
    if (count < 1 || count > kMaxStages) return nullptr;
    // The offset of each array is relative to the word that holds it.
    std::span<const uint8_t> arrays[kArrays];
    for (size_t i = 0; i < kArrays; ++i) {
        size_t word = 4 + 4 * i;
        uint64_t start = uint64_t(word) + ReadU32(chunk, word);
        if (start + 4 * count > chunk.size()) return nullptr;
        arrays[i] = chunk.subspan(size_t(start), 4 * count);
    }
    const auto& [ops, coordSets, transforms, fileFlags, textures] = arrays;
    Stages stages;
    for (uint32_t i = 0; i < count; ++i) {
        uint32_t op = ReadU32(ops, 4 * i);
        int32_t coordSet = int32_t(ReadU32(coordSets, 4 * i));
        if (coordSet > 7) return nullptr;
        stages.layers.ops.push_back(op < std::size(kOps) ? kOps[op] : 0);
        const bool isUnknown = coordSet < kGrStageCoordsFromReflection;
        stages.layers.coordSets.push_back(isUnknown ? kGrStageCoordsFromNormal : coordSet);
        stages.layers.transforms.push_back(int32_t(ReadU32(transforms, 4 * i)));
        const uint32_t flags = StageFlagsOf(ReadU32(fileFlags, 4 * i));
        stages.layers.flags.push_back(coordSet < 0 ? flags | kGrStageNoCoords : flags);
        stages.textures.push_back(int32_t(ReadU32(textures, 4 * i)));
    }
    m_stages = std::move(stages);
    return &*m_stages;
}

void GrMaterialPollFiles() {
    for (auto at = s_pending.begin(); at != s_pending.end();) {
        GrMaterialFile* file = *at++;  // moves on first, because Read may remove the file from the list
        file->Read(GrWait::kNever);
    }
}
