#include "Engine/Archive/ExeArchive.h"

#include <bit>
#include <cstddef>

#include "Base/rtl/Crc.h"
#include "Engine/Archive/ArchiveValidate.h"

namespace {

// Writes the second half of the header. The first half never changes once the archive exists.
void WriteHeader(ExeArchive& archive) {
    if (archive.hasFailed) return;
    constexpr uint32_t kChanging = offsetof(ArchiveHeader, tableOffset);
    auto* bytes = reinterpret_cast<const uint8_t*>(&archive.header);
    archive.io.StartWrite(ExeFileBuffer::CreateCopy(bytes + kChanging, sizeof(ArchiveHeader) - kChanging), kChanging);
}

// Writes the header, the directory or the table to a new place in the file, and updates its entry.
uint64_t WriteFixedEntry(ExeArchive& archive, uint32_t index, const void* data, uint32_t size, uint32_t check) {
    uint64_t offset = ArchiveTableAssign(archive.table, index, size, 0, check);
    if (size) archive.io.StartWrite(ExeFileBuffer::CreateCopy(data, size), offset);
    return offset;
}

void WriteTables(ExeArchive& archive) {
    const Array<ArchiveDirSlot>& slots = archive.directory.slots;
    uint32_t size = slots.Count() * sizeof(ArchiveDirSlot);
    WriteFixedEntry(archive, kMftDirectory, slots.Data(), size, CrcCompute(0, slots.Data(), size));

    // One of the table's entries says where the table itself is. WriteFixedEntry updates this entry before it copies
    // the table. The check value can be computed before that, because it leaves out this entry.
    Array<MftEntry>& entries = archive.table.entries;
    auto head = std::bit_cast<MftHead>(entries[0]);
    head.generation = std::max(head.generation + 1, 1u);  // skips 0 when it wraps
    head.count = entries.Count();
    entries[0] = std::bit_cast<MftEntry>(head);
    size = entries.Count() * sizeof(MftEntry);
    archive.header.tableOffset =
        WriteFixedEntry(archive, kMftTable, entries.Data(), size, ArchiveTableCheckValue(archive.table));
    archive.header.tableSize = size;
}

void Commit(ExeArchive& archive) {
    EdCheck(archive.isDirty && archive.commit == ArchiveCommit::kIdle);
    if (archive.hasFailed) return;
    archive.isDirty = false;
    ArchiveBeginCommitFrees(archive.table.space);
    WriteTables(archive);
    archive.commit = ArchiveCommit::kTables;
    archive.flushKey = archive.io.StartFlush();
}

void OnChanged(ExeArchive& archive) {
    if (!archive.isDirty && archive.commit == ArchiveCommit::kIdle) {  // otherwise, the disk has the flag already
        archive.header.flags |= kArchiveDirty;
        WriteHeader(archive);
    }
    archive.isDirty = true;
    if (archive.autoCommit && archive.commit == ArchiveCommit::kIdle) Commit(archive);
}

void Create(ExeArchive& archive) {
    ArchiveTableCreate(archive.table);
    archive.directory = {};
    archive.header = {.headerSize = sizeof(ArchiveHeader), .sectorSize = kArchiveSectorSize, .flags = kArchiveDirty};
    MemCopy(archive.header.magic, kArchiveMagic, sizeof kArchiveMagic);
    archive.header.check = CrcCompute(0, &archive.header, offsetof(ArchiveHeader, check));
    // The header has no check value in its entry, because it changes without the table.
    uint64_t offset = WriteFixedEntry(archive, kMftHeader, &archive.header, sizeof(ArchiveHeader), 0);
    EdCheck(offset == 0);
    OnChanged(archive);
}

bool RemoveName(ExeArchive& archive, uint32_t fileId) {
    uint32_t freedBase;
    if (!ArchiveDirRemove(archive.directory, fileId, freedBase)) return false;
    if (freedBase) ArchiveTableFreeChain(archive.table, freedBase);
    return true;
}

}  // namespace

std::unique_ptr<ExeArchive> ExeArchiveOpen(ArchiveIo& io, bool canWrite, uint64_t fileSize, ArchiveProgress progress) {
    std::unique_ptr<ExeArchive> archive(new ExeArchive{io});
    switch (ExeArchiveValidate(*archive, fileSize, progress)) {
        case ArchiveCondition::kSound: break;
        case ArchiveCondition::kRepaired:
            if (canWrite) OnChanged(*archive);  // commits the repaired tables
            break;
        case ArchiveCondition::kNoArchive:
            if (!canWrite) return nullptr;
            Create(*archive);
            break;
        case ArchiveCondition::kUnreadable: return nullptr;
    }
    return archive;
}

uint32_t ExeArchiveFindStream(const ExeArchive& archive, uint32_t fileId, uint8_t stream) {
    uint32_t base = ArchiveDirFind(archive.directory, fileId);
    return base ? ArchiveTableFind(archive.table, base, stream) : 0;
}

uint32_t ExeArchiveWrite(ExeArchive& archive, uint32_t fileId, uint8_t stream, ExeFileRef<ExeFileBuffer> data) {
    ArchiveTable& table = archive.table;
    uint32_t index = ExeArchiveFindStream(archive, fileId, stream);
    if (!index) {
        uint32_t base = ArchiveDirFind(archive.directory, fileId);
        index = ArchiveTableAlloc(table, base, stream);
        if (!base) ArchiveDirInsert(archive.directory, fileId, index);
    }
    uint32_t check = CrcCompute(0, data->Data(), data->length);
    uint64_t offset = ArchiveTableAssign(table, index, data->length, data->tailRecordsLength, check);
    if (data->length) archive.io.StartWrite(data, offset);
    OnChanged(archive);
    return index;
}

bool ExeArchiveRemove(ExeArchive& archive, uint32_t fileId) {
    if (!RemoveName(archive, fileId)) return false;
    OnChanged(archive);
    return true;
}

bool ExeArchiveAlias(ExeArchive& archive, uint32_t fileId, uint32_t targetId) {
    uint32_t base = ArchiveDirFind(archive.directory, targetId);
    if (!base) return false;
    if (fileId == targetId) return true;
    RemoveName(archive, fileId);
    ArchiveDirInsert(archive.directory, fileId, base);
    OnChanged(archive);
    return true;
}

ArchiveIdRange ExeArchiveGetIdRange(const ExeArchive& archive, uint32_t fileId) {
    return ArchiveDirIdRange(archive.directory, ArchiveDirFind(archive.directory, fileId));
}

void ExeArchiveList(const ExeArchive& archive, Array<ArchiveListRecord>& streams) {
    const Array<MftEntry>& entries = archive.table.entries;
    for (uint32_t base = kMftFirstFile; base < entries.Count(); ++base) {
        ArchiveIdRange ids = ArchiveDirIdRange(archive.directory, base);
        if (!ids.lowest) continue;  // no file begins with this entry
        for (uint32_t index = base; index; index = entries[index].next) {
            const MftEntry& entry = entries[index];
            streams.Add(ArchiveListRecord{entry.offset, entry.size, entry.stream, ids.lowest, ids.highest});
        }
    }
}

void ExeArchiveSetAutoCommit(ExeArchive& archive, bool on) {
    archive.autoCommit = on;
    if (archive.isDirty && archive.commit == ArchiveCommit::kIdle) Commit(archive);
}

void ExeArchiveRequestRepair(ExeArchive& archive) {
    archive.header.flags |= kArchiveRepair;
    // During a commit, the header may name tables that aren't on the disk yet. In that case, it is written later.
    if (archive.commit == ArchiveCommit::kIdle) WriteHeader(archive);
}

void ExeArchiveOnFlushed(ExeArchive& archive, uint32_t key, bool success) {
    archive.hasFailed |= !success;
    if (archive.hasFailed || key != archive.flushKey) return;
    switch (archive.commit) {
        case ArchiveCommit::kIdle: break;
        case ArchiveCommit::kTables:
            WriteHeader(archive);
            archive.commit = ArchiveCommit::kHeader;
            archive.flushKey = archive.io.StartFlush();
            break;
        case ArchiveCommit::kHeader:
            ArchiveReleaseFrees(archive.table.space);
            archive.commit = ArchiveCommit::kIdle;
            if (!archive.isDirty) {
                archive.header.flags &= ~kArchiveDirty;
                WriteHeader(archive);
            } else if (archive.autoCommit) {
                Commit(archive);
            }
            break;
    }
}
