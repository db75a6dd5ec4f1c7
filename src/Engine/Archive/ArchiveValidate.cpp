#include "Engine/Archive/ArchiveValidate.h"

#include <cstring>

#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"
#include "Engine/Archive/ArchiveLoad.h"

namespace {

constexpr uint32_t kWindowBytes = 1 << 20;  // read at a time

struct Repair {
    ExeArchive& archive;
    uint64_t fileSize;
    ArchiveProgress progress;
    uint32_t done;
    uint32_t total;
    Array<uint8_t> window;
};

void Step(Repair& repair) {
    if (repair.progress) repair.progress(repair.done, repair.total);
    ++repair.done;
}

// Reads what can be read, and fills the rest with zeros. Returns false if anything couldn't be read.
bool ReadWindow(Repair& repair, uint64_t offset, uint32_t size) {
    Array<uint8_t>& window = repair.window;
    window.SetCount(size);
    if (ArchiveRead(repair.archive, window.Data(), offset, size)) return true;
    bool isWhole = true;
    // In small pieces, whatever the archive's own sectors are, so that little is lost.
    for (uint32_t at = 0; at < size; at += kArchiveSectorSize) {
        uint32_t length = std::min(kArchiveSectorSize, size - at);
        if (ArchiveRead(repair.archive, window.Data() + at, offset + at, length)) continue;
        MemZero(window.Data() + at, length);
        isWhole = false;
    }
    return isWhole;
}

// Looks for tables at every sector of the file and loads the newest one that is whole.
ArchiveCondition LoadNewestTables(Repair& repair) {
    ArchiveTablePlace newest = {};
    uint64_t loaded = 0;  // where in the file the loaded table is; 0: none is loaded
    bool isWhole = true;
    for (uint64_t start = 0; start < repair.fileSize; start += kWindowBytes) {
        Step(repair);
        isWhole &= ReadWindow(repair, start, uint32_t(std::min<uint64_t>(kWindowBytes, repair.fileSize - start)));
        for (uint32_t at = 0; at + sizeof(MftHead) <= repair.window.Count(); at += repair.archive.header.sectorSize) {
            MftHead head;
            std::memcpy(&head, repair.window.Data() + at, sizeof head);
            if (!ArchiveIsTableHead(head)) continue;
            ArchiveTablePlace place = {start + at, uint64_t(head.count) * sizeof(MftEntry)};
            loaded = 0;  // even a failed attempt replaces the loaded table
            if (!ArchiveLoadTablesAt(repair.archive, place, repair.fileSize)) continue;  // also sets place.generation
            loaded = place.offset;
            const bool isNewer = int32_t(place.generation - newest.generation) > 0;  // even if the number has wrapped
            if (!newest.size || isNewer) newest = place;
        }
    }
    if (!newest.size) return isWhole ? ArchiveCondition::kNoArchive : ArchiveCondition::kUnreadable;
    if (loaded != newest.offset && !ArchiveLoadTablesAt(repair.archive, newest, repair.fileSize))
        return ArchiveCondition::kUnreadable;
    return ArchiveCondition::kRepaired;
}

enum class StreamCondition { kSound, kDamaged, kUnreadable };

StreamCondition CheckStream(Repair& repair, const MftEntry& entry) {
    uint32_t check = 0;
    for (uint32_t at = 0; at < entry.size; at += repair.window.Count()) {
        repair.window.SetCount(std::min(kWindowBytes, entry.size - at));
        if (!ArchiveRead(repair.archive, repair.window.Data(), entry.offset + at, repair.window.Count()))
            return StreamCondition::kUnreadable;
        check = CrcCompute(check, repair.window.Data(), repair.window.Count());
    }
    return check == entry.check ? StreamCondition::kSound : StreamCondition::kDamaged;
}

void DropFileOf(ExeArchive& archive, uint32_t index) {
    uint32_t base = ArchiveTableBaseOf(archive.table, index);
    if (!base) return ArchiveTableFreeEntry(archive.table, index);
    ArchiveTableFreeChain(archive.table, base);
    ArchiveDirRemoveAllFor(archive.directory, base);
}

void CheckStreams(Repair& repair) {
    const Array<MftEntry>& entries = repair.archive.table.entries;
    uint32_t count = entries.Count();  // dropping files may shorten the table
    uint32_t firstStep = repair.done;
    uint32_t steps = repair.total - repair.done;
    Array<uint32_t> unreadable;
    for (uint32_t index = kMftFirstFile; index < entries.Count(); ++index) {
        // Spreads the steps evenly: after half of the steps, the next one is due when half of the table is checked.
        const bool isStepDue = uint64_t(index) * steps >= uint64_t(repair.done - firstStep) * count;
        if (isStepDue) Step(repair);
        if (!(entries[index].flags & kMftUsed)) continue;
        StreamCondition condition = CheckStream(repair, entries[index]);
        if (condition == StreamCondition::kDamaged) DropFileOf(repair.archive, index);
        if (condition == StreamCondition::kUnreadable) unreadable.Add(index);
    }
    // Try the unreadable streams again: by now, the disk may have recovered. Some may be gone, because another stream
    // of their file was damaged.
    for (uint32_t index : unreadable)
        if (index < entries.Count() && (entries[index].flags & kMftUsed) &&
            CheckStream(repair, entries[index]) != StreamCondition::kSound)
            DropFileOf(repair.archive, index);
}

}  // namespace

ArchiveCondition ExeArchiveValidate(ExeArchive& archive, uint64_t fileSize, ArchiveProgress progress) {
    ArchiveCondition condition = ArchiveLoadHeader(archive, fileSize);  // kRepaired: the archive needs a repair
    if (condition != ArchiveCondition::kSound && condition != ArchiveCondition::kRepaired) return condition;
    ArchiveTablePlace place = {archive.header.tableOffset, archive.header.tableSize};
    bool isLoaded = ArchiveLoadTablesAt(archive, place, fileSize);
    if (isLoaded && condition == ArchiveCondition::kSound) return condition;

    LogPrintf(kLogNotice, "Repairing corrupt archive");
    auto windows = uint32_t((fileSize + kWindowBytes - 1) / kWindowBytes);
    uint32_t scanSteps = isLoaded ? 0 : windows;
    uint32_t checkSteps = std::max(windows, 10u);  // even a small archive shows some progress
    Repair repair = {archive, fileSize, progress, 0, scanSteps + checkSteps};
    if (!isLoaded) {
        condition = LoadNewestTables(repair);
        if (condition != ArchiveCondition::kRepaired) return condition;
    }
    CheckStreams(repair);
    repair.done = repair.total;
    Step(repair);  // reports that everything is done
    return ArchiveCondition::kRepaired;
}
