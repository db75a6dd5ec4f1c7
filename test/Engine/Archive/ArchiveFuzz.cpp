// Opens damaged archives, as the game would find them on a disk, reads and changes them, and opens them again.

#include <algorithm>
#include <cstddef>
#include <cstdlib>

#include "Base/rtl/Crc.h"
#include "Engine/Archive/ArchiveStream.h"
#include "test/Engine/Archive/MemoryDisk.h"

namespace {

void Store(ExeArchive& archive, uint32_t id, uint8_t stream, const std::string& text) {
    ExeArchiveWrite(archive, id, stream, ArchivePackStream(text.data(), uint32_t(text.size())));
}

void Finish(ExeArchive& archive, MemoryDisk& disk) {
    while (archive.commit != ArchiveCommit::kIdle) disk.Complete(archive);
}

std::string MakeArchive() {
    MemoryDisk disk;
    std::unique_ptr<ExeArchive> archive = ExeArchiveOpen(disk, true, 0, nullptr);
    for (uint32_t id = 1; id <= 4; ++id) Store(*archive, id, 0, std::string(100 * id, char('a' + id)));
    Store(*archive, 1, 1, "second");
    Store(*archive, 1, 2, "third");
    ExeArchiveAlias(*archive, 101, 1);
    Finish(*archive, disk);
    return disk.contents;
}

// Corrects a record in a damaged archive. Without correct checksums, almost all damage would be rejected at once.
template <class Record>
void Edit(std::string& contents, uint64_t offset, auto change) {
    Record record;
    if (offset > contents.size() || contents.size() - offset < sizeof record) return;
    std::memcpy(&record, contents.data() + offset, sizeof record);
    change(record);
    std::memcpy(contents.data() + offset, &record, sizeof record);
}
uint32_t Check(const std::string& contents, uint64_t offset, uint64_t size, uint32_t previous = 0) {
    offset = std::min<uint64_t>(offset, contents.size());
    return CrcCompute(previous, contents.data() + offset, std::min(size, contents.size() - offset));
}
void SetChecks(std::string& contents) {
    uint64_t table = 0, tableSize = 0;
    Edit<ArchiveHeader>(contents, 0, [&](ArchiveHeader& header) {
        header.check = Check(contents, 0, offsetof(ArchiveHeader, check));
        table = header.tableOffset;
        tableSize = header.tableSize;
    });
    for (uint64_t at = table + kMftDirectory * sizeof(MftEntry); at < table + tableSize; at += sizeof(MftEntry))
        if (at != table + kMftTable * sizeof(MftEntry))
            Edit<MftEntry>(contents, at,
                           [&](MftEntry& e) { e.check = e.size ? Check(contents, e.offset, e.size) : 0; });
    Edit<MftEntry>(contents, table + kMftTable * sizeof(MftEntry), [&](MftEntry& own) {
        uint64_t behind = (kMftTable + 1) * sizeof(MftEntry);
        own.check = Check(contents, table, kMftTable * sizeof(MftEntry));
        own.check = Check(contents, table + behind, tableSize - behind, own.check);
    });
}

void ReadAll(const ExeArchive& archive, MemoryDisk& disk) {
    Array<ArchiveListRecord> streams;
    ExeArchiveList(archive, streams);
    for (const ArchiveListRecord& stream : streams) {
        const MftEntry& entry = archive.table.entries[ExeArchiveFindStream(archive, stream.lowestId, stream.stream)];
        ExeFileRef<ExeFileBuffer> stored = ExeFileBuffer::Create(entry.size, entry.tailRecordsLength);
        disk.ReadNow(stored->Data(), entry.offset, entry.size);
        // A damaged size may claim gigabytes. Unpacking that much would only take time.
        uint32_t claimed = 0;
        if (entry.size >= sizeof claimed)
            std::memcpy(&claimed, stored->Data() + entry.size - sizeof claimed, sizeof claimed);
        if (claimed < 1 << 20) ArchiveUnpackStream(*stored);
    }
}

}  // namespace

// The input is a list of changes to an undamaged archive: a position (16 bits), and the new byte.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t size) {
    static const std::string kSound = MakeArchive();
    std::string contents = kSound;
    for (; size >= 3; input += 3, size -= 3) contents[(input[0] | input[1] << 8) % contents.size()] = char(input[2]);
    if (size == 0) SetChecks(contents);

    MemoryDisk disk(contents);
    std::unique_ptr<ExeArchive> archive = ExeArchiveOpen(disk, true, contents.size(), nullptr);
    ReadAll(*archive, disk);
    ExeArchiveRemove(*archive, 2);
    Store(*archive, 1, 1, "new");
    Store(*archive, 9, 0, std::string(900, 'n'));
    ExeArchiveAlias(*archive, 3, 9);
    Finish(*archive, disk);

    // An archive that we have just written needs no repair.
    auto isRepairing = [](uint32_t, uint32_t) { std::abort(); };
    archive = ExeArchiveOpen(disk, false, disk.contents.size(), isRepairing);
    ReadAll(*archive, disk);
    return 0;
}
