#include "View/Composite/CpsData.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Const/ConstComposite.h"
#include "Engine/Archive/File.h"

namespace {

constexpr uint32_t kListsPerRace = kConstProfessions * kCpsLists;
constexpr size_t kMostListed = 0xFFFF;  // in all lists together
constexpr uint32_t kHighestFile = 0x7FFFFFFF;

CpsData s_data;

bool TakeLists(ByteCursor& file, CpsData& data) {
    uint8_t races;
    if (!ByteCursorTake(file, races)) return false;
    data.lists.resize(races * kListsPerRace);
    size_t listed = 0;
    for (std::vector<uint16_t>& list : data.lists) {
        uint16_t count;
        if (!ByteCursorTake(file, count)) return false;
        listed += count;
        if (listed > kMostListed) return false;
        list.resize(count);
        for (uint16_t& id : list)
            if (!ByteCursorTake(file, id)) return false;
    }
    return true;
}

bool TakeRecords(ByteCursor& file, CpsData& data) {
    for (uint32_t word; ByteCursorTake(file, word);) {
        CompositeRecord& record = data.records.emplace_back(CompositeRecord{.word = word});
        for (uint32_t slot = 0; slot < kCpsFileSlots; ++slot) {
            if (word >> slot & 1 && !ByteCursorTake(file, record.files[slot])) return false;
            // After a texture's id comes that of the same texture at half size.
            const uint32_t highest = CpsDataIsTextureSlot(slot) ? kHighestFile - 1 : kHighestFile;
            if (record.files[slot] > highest) return false;
        }
    }
    return true;
}

bool HasValidLists(const CpsData& data) {
    for (size_t i = 0; i < data.lists.size(); ++i) {
        const size_t list = i % kCpsLists;
        const bool isRead =  // the lists that have a name in CpsList
            (list >= kCpsSkeletons && list <= kCpsBodyHands) || (list >= kCpsEmblems && list <= kCpsMenHair);
        if (isRead && std::ranges::any_of(data.lists[i], [&](uint16_t id) { return !id || id >= data.records.size(); }))
            return false;
    }
    return true;
}

}  // namespace

uint32_t CpsData::RaceCount() const { return uint32_t(lists.size() / kListsPerRace); }

std::span<const uint16_t> CpsData::List(uint32_t list, uint32_t race, uint32_t profession) const {
    EdCheck(list < kCpsLists && race < RaceCount() && profession < kConstProfessions);
    return lists[race * kListsPerRace + profession * kCpsLists + list];
}

std::optional<CpsData> CpsDataParse(ByteCursor file) {
    CpsData data;
    if (!TakeLists(file, data) || !TakeRecords(file, data) || !HasValidLists(data)) return {};
    return data;
}

void CpsDataSet(CpsData data) { s_data = std::move(data); }
void CpsDataRelease() { s_data = {}; }
void CpsStartup() { CpsDataLoad(kCpsDataFile); }

void CpsDataLoad(uint32_t file) {
    if (!FileExists(file)) EdAssert("Failed to open composite data file");
    if (std::optional<CpsData> data = CpsDataParse(FileLoad(FileIdToName(file)))) return CpsDataSet(std::move(*data));
    // The removal has to reach the disk before the program ends.
    FileArchiveRemoveId(nullptr, file);
    FileArchiveSetAutoCommit(nullptr, true);
    FileArchiveFlush(nullptr);
    EdAssert("Failed to parse composite data file (corrupt)");
}

const CompositeRecord* CpsDataGetRecord(CompositeId id) {
    return id && id < s_data.records.size() ? &s_data.records[id] : nullptr;
}

uint32_t CpsDataGetCoveredComponent(CompositeId id) {
    const uint32_t compositeClass = CpsGetClass(id);
    return compositeClass < kConstCompositeClasses ? ConstCompositeGetComponent(compositeClass) : kComponentNone;
}

// Race 0 is at home in chapter 1, race 1 in chapter 2, and so on.
uint32_t CpsDataGetHomeRace(uint32_t profession) {
    return profession < kConstProfessions ? std::max(ConstCharGetProfessionChapter(profession), 1u) - 1 : 0;
}

std::span<const uint16_t> CpsGetCompositeList(uint32_t list, uint32_t race, uint32_t profession) {
    if (race >= s_data.RaceCount()) return {};
    if (const auto own = s_data.List(list, race, profession); !own.empty()) return own;
    const uint32_t home = CpsDataGetHomeRace(profession);
    return s_data.List(list, home < s_data.RaceCount() ? home : 0, profession);
}

uint32_t CpsGetClass(CompositeId id) {
    const CompositeRecord* record = CpsDataGetRecord(id);
    return record ? record->Class() : kCpsNoClass;
}

bool CpsIsItemComposite(CompositeId id) { return CpsDataGetRecord(id) && CpsGetClass(id) >= kCpsFirstItemClass; }

bool CpsMatchesClass(CompositeId id, uint32_t profession, uint32_t compositeClass) {
    const CompositeRecord* record = CpsDataGetRecord(id);
    return record && record->Class() == compositeClass && record->Profession() == profession;
}

void CpsAddCompositeFiles(const CompositeRecord& record, CpsSizeClass size, std::vector<uint32_t>& files) {
    if (record.word & CompositeRecord::kInDevelopment) return;  // players can't wear it
    for (uint32_t slot = 0; slot < kCpsFileSlots; ++slot) {
        const uint32_t file = record.files[slot];
        if (!file) continue;
        const bool isHalfSize = size == kCpsHalfSize && CpsDataIsTextureSlot(slot);
        files.push_back(isHalfSize ? CpsDataHalfSizeFile(file) : file);
    }
}

void CpsCollectAllFiles(std::vector<uint32_t>& files) {
    for (CompositeId id = 1; id < s_data.records.size(); ++id)
        CpsAddCompositeFiles(s_data.records[id], kCpsHalfSize, files);
}

void CpsCollectManifestFiles(std::span<const CompositeId> ids, std::vector<uint32_t>& files) {
    for (CompositeId id : ids) {
        const CompositeRecord* record = CpsDataGetRecord(id);
        if (!CpsIsItemComposite(id))  // its files are added all the same
            LogPrintf(record ? kLogNotice : kLogProblem, "Non-item composite %u requested for manifest", id);
        if (record) CpsAddCompositeFiles(*record, kCpsFullSize, files);
    }
}
