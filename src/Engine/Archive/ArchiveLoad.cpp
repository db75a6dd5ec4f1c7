#include "Engine/Archive/ArchiveLoad.h"

#include <bit>
#include <cstddef>
#include <cstring>

#include "Base/rtl/Crc.h"
#include "Base/rtl/Log.h"

namespace {

// Follows the links between the streams of each file. Returns false if a link leads out of the table, or if there is a
// cycle.
bool CheckLinks(const Array<MftEntry>& entries) {
    Array<uint32_t> visitor;  // for each entry, the `first` of the walk that reached it; 0: not reached yet
    visitor.SetCount(entries.Count());
    for (uint32_t first = kMftFirstFile; first < entries.Count(); ++first) {
        for (uint32_t index = first; !visitor[index];) {
            visitor[index] = first;
            uint32_t next = entries[index].next;
            if (!next) break;
            if (next < kMftFirstFile || next >= entries.Count() || visitor[next] == first) return false;
            index = next;
        }
    }
    return true;
}

// Makes sure that each stream belongs to one file at most. Otherwise, freeing one file could take a stream from
// another.
void CutWrongLinks(Array<MftEntry>& entries) {
    Array<bool> isLinked;
    isLinked.SetCount(entries.Count());
    for (uint32_t index = kMftFirstFile; index < entries.Count(); ++index) {
        uint32_t& next = entries[index].next;
        if (!next) continue;
        const uint8_t flags = entries[next].flags;
        const bool isLaterStream = (flags & kMftUsed) && !(flags & kMftBase);
        if (isLinked[next] || !isLaterStream)
            next = 0;
        else
            isLinked[next] = true;
    }
}

// Returns the parts of the file that the entries take up, sorted by offset.
Array<ArchiveExtent> UsedSpace(const Array<MftEntry>& entries) {
    Array<ArchiveExtent> extents;
    for (const MftEntry& entry : entries)
        if (entry.size)  // leaves out the table's head, too: it has MftHead::reserved here, which is 0
            extents.Add(ArchiveExtent{entry.offset, entry.size});
    std::sort(extents.begin(), extents.end(),
              [](const ArchiveExtent& a, const ArchiveExtent& b) { return a.offset < b.offset; });
    return extents;
}

bool LoadTable(ExeArchive& archive, ArchiveTablePlace& place, uint64_t fileSize) {
    constexpr uint32_t kFirstSize = kMftFirstFile * sizeof(MftEntry);
    if (place.size % sizeof(MftEntry) || place.size < kFirstSize || place.size > fileSize ||
        place.offset > fileSize - place.size)
        return false;

    // Check the first entries before reading the rest. This saves time when a damaged file is searched for tables,
    // because most places that look like a table are something else.
    ArchiveTable& table = archive.table;
    ArchiveTableClear(table);
    Array<MftEntry>& entries = table.entries;
    entries.SetCount(kMftFirstFile);
    if (!ArchiveRead(archive, entries.Data(), place.offset, kFirstSize)) return false;
    auto head = std::bit_cast<MftHead>(entries[0]);
    const MftEntry& header = entries[kMftHeader];
    const MftEntry& own = entries[kMftTable];
    const bool hasReserved = ArchiveTableIsReserved(table, kMftHeader) &&
                             ArchiveTableIsReserved(table, kMftDirectory) && ArchiveTableIsReserved(table, kMftTable);
    const bool hasHeader = header.offset == 0 && header.size == sizeof(ArchiveHeader);
    const bool isHere = own.offset == place.offset && own.size == place.size;
    const bool hasRightCount = head.count == place.size / sizeof(MftEntry);
    if (!ArchiveIsTableHead(head) || !hasReserved || !hasHeader || !isHere || !hasRightCount) return false;

    entries.SetCount(head.count);
    if (!ArchiveRead(archive, entries.Data() + kMftFirstFile, place.offset + kFirstSize,
                     uint32_t(place.size) - kFirstSize) ||
        entries[kMftTable].check != ArchiveTableCheckValue(table))
        return false;
    for (uint32_t index = kMftFirstFile; index < entries.Count(); ++index) {
        if (entries[index].flags & kMftUsed) continue;
        entries[index] = {};
        table.freeEntries.Add(index);
    }
    uint32_t sectorSize = archive.header.sectorSize;
    bool isAligned = std::all_of(entries.begin() + 1, entries.end(), [sectorSize](const MftEntry& entry) {
        return entry.size == 0 || entry.offset % sectorSize == 0;
    });
    if (!isAligned || !CheckLinks(entries) ||
        !ArchiveBuildFreeSpace(table.space, sectorSize, UsedSpace(entries), fileSize))
        return false;
    CutWrongLinks(entries);  // streams that this cuts off keep their space
    place.generation = head.generation;
    return true;
}

// Loads the directory. Drops files that are only in the directory or only in the table.
bool LoadDirectory(ExeArchive& archive) {
    ArchiveTable& table = archive.table;
    archive.directory = {};
    if (!ArchiveTableAnyUsed(table)) return true;  // without files, no directory is stored
    const MftEntry& entry = table.entries[kMftDirectory];
    Array<ArchiveDirSlot> slots;
    slots.SetCount(entry.size / sizeof(ArchiveDirSlot));
    if (entry.size == 0 || entry.size % sizeof(ArchiveDirSlot) ||
        !ArchiveRead(archive, slots.Data(), entry.offset, entry.size) ||
        entry.check != CrcCompute(0, slots.Data(), entry.size))
        return false;

    for (ArchiveDirSlot& slot : slots) {
        if (!slot.fileId) continue;
        uint32_t base = slot.base;
        if (base >= kMftFirstFile && base < table.entries.Count() && (table.entries[base].flags & kMftBase)) continue;
        LogPrintf(kLogProblem, "Entry %u exists in directory but not mft", base);
        slot = {};
    }
    if (!ArchiveDirLoad(archive.directory, slots)) return false;
    for (uint32_t base = kMftFirstFile; base < table.entries.Count(); ++base) {
        if (!(table.entries[base].flags & kMftBase)) continue;
        const bool hasFileId = ArchiveDirIdRange(archive.directory, base).lowest != 0;
        if (hasFileId) continue;
        LogPrintf(kLogProblem, "Entry %u exists in mft but not directory", base);
        ArchiveTableFreeChain(table, base);
    }
    return true;
}

}  // namespace

bool ArchiveRead(ExeArchive& archive, void* to, uint64_t offset, uint32_t size) {
    return size == 0 || archive.io.ReadNow(to, offset, size) || archive.io.ReadNow(to, offset, size);
}

ArchiveCondition ArchiveLoadHeader(ExeArchive& archive, uint64_t fileSize) {
    ArchiveHeader& header = archive.header;
    if (fileSize < sizeof header) return ArchiveCondition::kNoArchive;
    if (!ArchiveRead(archive, &header, 0, sizeof header)) return ArchiveCondition::kUnreadable;
    if (std::memcmp(header.magic, kArchiveMagic, sizeof header.magic) != 0 || header.headerSize < sizeof header ||
        !std::has_single_bit(header.sectorSize) || header.sectorSize > kArchiveMaxSectorSize ||
        header.check != CrcCompute(0, &header, offsetof(ArchiveHeader, check)))
        return ArchiveCondition::kNoArchive;
    bool isWhole = header.tableSize <= fileSize && header.tableOffset <= fileSize - header.tableSize;
    bool isSound = isWhole && !(header.flags & kArchiveRepair);
    header.flags &= ~(kArchiveDirty | kArchiveRepair);  // the next header that is written begins without them
    return isSound ? ArchiveCondition::kSound : ArchiveCondition::kRepaired;
}

bool ArchiveIsTableHead(const MftHead& head) {
    return head.magic == kMftMagic && head.reserved == 0 && head.count >= kMftFirstFile;
}

bool ArchiveLoadTablesAt(ExeArchive& archive, ArchiveTablePlace& place, uint64_t fileSize) {
    return LoadTable(archive, place, fileSize) && LoadDirectory(archive);
}
