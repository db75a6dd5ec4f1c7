#include "Client/Mission/MsCliManCache.h"

#include <utility>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Owned.h"
#include "Base/rtl/Riff.h"
#include "Base/rtl/Time.h"
#include "Engine/Archive/File.h"

namespace {

constexpr uint32_t kCacheFile = 5;
enum Chunk : uint32_t { kHeader, kUpToDateMaps, kVersions };
constexpr uint64_t kGoodFor = 24ull * 60 * 60 * 10'000'000;  // a day, in the units of a file time

#pragma pack(push, 4)
struct Header {
    uint64_t resetTime;
    uint32_t maps = kConstMaps;
};
#pragma pack(pop)

template <class Record>
bool ReadChunk(HRiff riff, Chunk id, Record& record) {
    ByteCursor bytes = RiffGetChunk(riff, id);
    if (bytes.empty()) return false;
    const bool fits = ByteCursorTake(bytes, record) && bytes.empty();
    RiffReleaseChunk(riff, id);
    return fits;
}

template <class Record>
void WriteChunk(HRiff riff, Chunk id, const Record& record) {
    RiffBeginChunk(riff, id).Append(ByteCursorOf(record));
    RiffEndChunk(riff, id);
}

}  // namespace

std::optional<MsManCache::Contents> MsManCache::Load() {
    const std::vector<uint8_t> file = FileLoad(FileIdToName(kCacheFile));
    if (RiffGetType(file) != kRiffManifests) return {};
    const Owned riff(RiffOpen(kRiffInPlace, file));
    Header header;
    Contents contents;
    if (!ReadChunk(riff, kHeader, header) || header.maps != kConstMaps ||
        !ReadChunk(riff, kUpToDateMaps, contents.upToDateMaps) || !ReadChunk(riff, kVersions, contents.versions))
        return {};
    contents.resetTime = header.resetTime;
    return contents;
}

MsManCache::Contents& MsManCache::Get() {
    if (m_contents) return *m_contents;
    m_contents = Load();
    if (!m_contents) {
        m_contents = Contents();  // `resetTime` is 0, so `upToDateMaps` counts as too old after the next Load
        m_hasChanged = true;
    } else if (TimeGetFileTime() - m_contents->resetTime > kGoodFor) {
        ClearUpToDateMaps();
    }
    return *m_contents;
}

void MsManCache::MarkUpToDate(uint32_t map, uint32_t version) {
    EdCheck(map < kConstMaps);
    Contents& contents = Get();
    const uint8_t bit = uint8_t(1 << map % 8);
    if (contents.upToDateMaps[map / 8] & bit && contents.versions[map] == version) return;
    contents.upToDateMaps[map / 8] |= bit;
    contents.versions[map] = version;
    m_hasChanged = true;
}

void MsManCache::ClearUpToDateMaps() {
    Get().upToDateMaps = {};
    Get().resetTime = TimeGetFileTime();
    m_hasChanged = true;
}

void MsManCache::Save() {
    if (!std::exchange(m_hasChanged, false)) return;
    const Owned riff(RiffCreate(kRiffManifests));
    WriteChunk(riff, kHeader, Header{m_contents->resetTime});
    WriteChunk(riff, kUpToDateMaps, m_contents->upToDateMaps);
    WriteChunk(riff, kVersions, m_contents->versions);
    Array<uint8_t> file;
    RiffWrite(riff, file);
    FileSave(FileIdToName(kCacheFile), file.Data(), file.Count());
}

std::optional<std::vector<uint32_t>> MsCliManDecode(std::span<const uint8_t> bytes) {
    constexpr uint8_t kMediumStep = 254, kLongStep = 255;
    std::vector<uint32_t> ids;
    if (bytes.empty()) return ids;
    uint16_t count;  // the number of ids; only 0 matters, because the ids end with the bytes
    uint32_t id;
    if (!ByteCursorTake(bytes, count)) return {};
    if (!count) return ids;
    if (!ByteCursorTake(bytes, id)) return {};
    ids.push_back(id);
    for (uint8_t lead; ByteCursorTake(bytes, lead);) {
        uint32_t step = lead + 1u;
        if (lead == kMediumStep) {
            uint16_t more;
            if (!ByteCursorTake(bytes, more)) return {};
            step += more;
        } else if (lead == kLongStep) {
            if (!ByteCursorTake(bytes, step)) return {};
        }
        id += step;
        ids.push_back(id);
    }
    return ids;
}
