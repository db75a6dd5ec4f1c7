#include "Engine/Archive/ExeFileArchive.h"

#include "Base/rtl/Log.h"
#include "Engine/Archive/ArchiveStream.h"

namespace {

ExeArchive& TablesToChange(ExeFileArchive& archive) {
    EdCheck(archive.canWrite);
    archive.hasChanged = true;
    return *archive.tables;
}

// Forgets the contents of streams that no longer exist, because new streams may soon get the same indexes.
void ForgetRemovedStreams(ExeFileArchive& archive) {
    const Array<MftEntry>& entries = archive.tables->table.entries;
    for (ExeFileStreamContents* contents : archive.openContents)
        if (contents->index >= entries.Count() || !(entries[contents->index].flags & kMftUsed))
            archive.openContents.Remove(contents);
}

// Creates the contents of a stream. While they are in use, everything that opens the stream shares them.
ExeFileRef<ExeFileStreamContents> Share(ExeFileArchive& archive, uint32_t index, ExeFileRef<ExeFileBuffer> buffer) {
    ExeFileRef<ExeFileStreamContents> contents = new ExeFileStreamContents{.index = index, .buffer = std::move(buffer)};
    archive.openContents.Insert(contents.Get());
    return contents;
}

// Waits for the contents and unpacks them. Releases the lock meanwhile, and starts again if somebody has stored new
// contents.
ExeFileRef<ExeFileBuffer> WaitAndUnpack(OsLockGuard& hold, ExeFileRef<ExeFileStreamContents> contents) {
    for (;;) {
        ExeFileRef<ExeFileBuffer> stored = contents->buffer;
        ExeFileWaitForContents(hold, *stored);
        ExeFileRef<ExeFileBuffer> unpacked = stored;
        if (stored->tailRecordsLength) {  // without a tail, the contents are stored as they are
            hold.Leave();
            unpacked = ArchiveUnpackStream(*stored);
            hold.Enter();
        }
        if (contents->buffer.Get() != stored.Get()) continue;
        contents->buffer = unpacked;
        return unpacked;
    }
}

void Store(ExeFileStream& file, ExeFileRef<ExeFileBuffer> stored) {
    OsLockGuard hold(g_exeFileLock);
    ExeFileWaitForIoLimit(hold);
    ExeFileArchive& archive = *file.archive;
    uint32_t index = ExeArchiveWrite(TablesToChange(archive), file.id, file.stream, stored);
    file.contents = archive.openContents.Find(index);
    if (file.contents)
        file.contents->buffer = stored;
    else
        file.contents = Share(archive, index, stored);
}

}  // namespace

ExeFileArchive::~ExeFileArchive() {
    EdCheck(openContents.IsEmpty());
    if (hasChanged && !tables->hasFailed) truncateTo = tables->table.space.end;
}

bool ExeFileArchive::ReadNow(void* to, uint64_t offset, uint32_t size) {
    return ExeIoFileReadNow(file, to, offset, size);
}

void ExeFileArchive::StartWrite(ExeFileRef<ExeFileBuffer> data, uint64_t offset) {
    uint32_t size = data->length;
    QueueWrite(std::move(data), offset, 0, size);
}

void ExeFileArchive::OnFlushed(uint32_t key, int error) {
    ExeArchiveOnFlushed(*tables, key, error == kExeIoNone);
    if (tables->hasFailed) ExeIoEndProgram("The game's data could not be written to the disk.");
}

ExeFileRef<ExeFileStreamContents> ExeFileStartReadingStream(ExeFileArchive& archive, uint32_t id, uint8_t stream) {
    uint32_t index = ExeArchiveFindStream(*archive.tables, id, stream);
    if (!index) return {};
    if (ExeFileStreamContents* open = archive.openContents.Find(index)) return open;
    const MftEntry& entry = archive.tables->table.entries[index];
    ExeFileRef<ExeFileBuffer> buffer = ExeFileBuffer::Create(entry.size, entry.tailRecordsLength);
    buffer->expectedCheck = entry.check;
    archive.StartReading(buffer, entry.offset);
    return Share(archive, index, buffer);
}

ExeFileArchive* ExeFileArchiveOpen(const char16_t* path, uint32_t flags, int& error, FileArchiveProgress progress) {
    OsLockGuard hold(g_exeFileLock);
    ExeFileRef<ExeFileArchive> archive = ExeFileFindOrOpen<ExeFileArchive>(path, flags, error);
    if (!archive) return nullptr;
    // Everybody who opens the file shares the archive. Tables that were opened only for reading can be changed later,
    // and the first change also stores what had to be repaired.
    if (flags & kFileWrite) archive->canWrite = true;
    if (!archive->tables) archive->tables = ExeArchiveOpen(*archive, archive->canWrite, archive->openSize, progress);
    if (!archive->tables) {
        error = kExeFileNoArchive;
        return nullptr;
    }
    ++archive->references;
    return archive.Get();
}

void ExeFileRelease(ExeFileArchive* archive) {
    OsLockGuard hold(g_exeFileLock);
    if (--archive->references == 0) delete archive;
}

bool ExeFileArchiveHasStream(ExeFileArchive* archive, uint32_t id, uint8_t stream) {
    OsLockGuard hold(g_exeFileLock);
    return ExeArchiveFindStream(*archive->tables, id, stream) != 0;
}

bool ExeFileArchiveGetIdRange(ExeFileArchive* archive, uint32_t id, uint32_t& lowest, uint32_t& highest) {
    OsLockGuard hold(g_exeFileLock);
    ArchiveIdRange range = ExeArchiveGetIdRange(*archive->tables, id);
    lowest = range.lowest;
    highest = range.highest;
    return lowest != 0;
}

bool ExeFileArchiveRemove(ExeFileArchive* archive, uint32_t id) {
    OsLockGuard hold(g_exeFileLock);
    bool isFound = ExeArchiveRemove(TablesToChange(*archive), id);
    ForgetRemovedStreams(*archive);
    return isFound;
}

bool ExeFileArchiveAlias(ExeFileArchive* archive, uint32_t id, uint32_t targetId) {
    OsLockGuard hold(g_exeFileLock);
    bool isFound = ExeArchiveAlias(TablesToChange(*archive), id, targetId);
    ForgetRemovedStreams(*archive);
    return isFound;
}

void ExeFileArchiveSetAutoCommit(ExeFileArchive* archive, bool on) {
    OsLockGuard hold(g_exeFileLock);
    ExeArchiveSetAutoCommit(*archive->tables, on);
}

void ExeFileArchiveFlush(ExeFileArchive* archive) {
    OsLockGuard hold(g_exeFileLock);
    ExeArchive& tables = *archive->tables;
    while (tables.isDirty || tables.commit != ArchiveCommit::kIdle) {
        ExeArchiveSetAutoCommit(tables, tables.autoCommit);  // changes nothing, but commits pending changes
        uint32_t key = tables.flushKey;
        hold.Leave();
        ExeIoFileWait(key, kExeNoLimit);
        hold.Enter();
    }
}

void ExeFileArchiveList(ExeFileArchive* archive, Array<ArchiveListRecord>& streams) {
    OsLockGuard hold(g_exeFileLock);
    ExeArchiveList(*archive->tables, streams);
}

ExeFileStream* ExeFileArchiveOpenFile(ExeFileArchive* archive, uint32_t id, uint8_t stream, uint32_t flags) {
    OsLockGuard hold(g_exeFileLock);
    ExeFileRef<ExeFileStreamContents> contents;
    if (flags & kFileRead) {
        ExeFileWaitForIoLimit(hold);
        contents = ExeFileStartReadingStream(*archive, id, stream);
    }
    if (!contents && !(flags & kFileWrite)) return nullptr;
    return new ExeFileStream{archive, id, stream, contents};
}

void ExeFileArchiveCloseFile(ExeFileStream* file) {
    OsLockGuard hold(g_exeFileLock);
    delete file;
}

bool ExeFileArchiveIsReady(ExeFileStream* file) {
    OsLockGuard hold(g_exeFileLock);
    return !file->contents || !file->contents->buffer->readKey;
}

const void* ExeFileArchiveGetData(ExeFileStream* file, uint32_t& size) {
    OsLockGuard hold(g_exeFileLock);
    if (!file->contents) return ExeFileHandData(ExeFileBuffer::Create(0), size);
    ExeFileRef<ExeFileBuffer> contents = WaitAndUnpack(hold, file->contents);
    if (contents->hasFailed) {
        LogPrintf(kLogProblem, "File 0x%x stream 0x%x is corrupt", file->id, file->stream);
        if (file->archive->canWrite) ExeArchiveRequestRepair(*file->archive->tables);
    }
    return ExeFileHandData(contents, size);
}

void ExeFileArchiveSetData(ExeFileStream* file, const void* data, uint32_t size, uint32_t flags) {
    Store(*file, flags & kExeFileUnpacked ? ExeFileBuffer::CreateCopy(data, size) : ArchivePackStream(data, size));
}

void ExeFileArchiveSetPackedData(ExeFileStream* file, std::span<const uint8_t> packed, uint32_t size) {
    Store(*file, ArchiveWrapStream(packed, size));
}
