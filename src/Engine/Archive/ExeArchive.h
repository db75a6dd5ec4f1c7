// The open data archive. It finds, stores and removes the streams of its files, and commits its tables in such a way
// that the file on disk is always valid. The file layer calls these functions under its lock, and does the
// reading and writing.
#pragma once

#include <memory>

#include "Engine/Archive/ArchiveDirectory.h"
#include "Engine/Archive/ArchiveTable.h"
#include "Engine/Archive/ExeFileBuffer.h"

// Access to the archive's file. Queued operations are carried out in order.
class ArchiveIo {
public:
    virtual bool ReadNow(void* to, uint64_t offset, uint32_t size) = 0;  // false: the disk failed
    virtual void StartWrite(ExeFileRef<ExeFileBuffer> data, uint64_t offset) = 0;
    // Brings everything queued so far to the disk. ExeArchiveOnFlushed gets the result, with the key that StartFlush
    // returned.
    virtual uint32_t StartFlush() = 0;

protected:
    ~ArchiveIo() = default;
};

enum class ArchiveCommit {
    kIdle,
    kTables,  // the new tables are being written
    kHeader,  // the header that refers to the new tables is being written
};

struct ExeArchive {
    ArchiveIo& io;
    ArchiveHeader header;
    ArchiveDirectory directory;
    ArchiveTable table;
    bool autoCommit = true;  // commit after every change
    bool isDirty = false;    // there are changes that aren't part of a commit yet
    ArchiveCommit commit = ArchiveCommit::kIdle;
    uint32_t flushKey = 0;   // the flush that the commit waits for
    bool hasFailed = false;  // a write has failed: nothing more is committed, and the disk keeps the last good commit
};

using ArchiveProgress = void (*)(uint32_t done, uint32_t total);
// Checks the archive, and repairs it if necessary. With `canWrite`, the repair is stored, and a file that isn't an
// archive becomes an empty one. Returns null if the disk failed or, without `canWrite`, if the file isn't an archive.
std::unique_ptr<ExeArchive> ExeArchiveOpen(ArchiveIo& io, bool canWrite, uint64_t fileSize, ArchiveProgress progress);

// A stream is identified by the index of its table entry, which doesn't change as long as the stream exists.
uint32_t ExeArchiveFindStream(const ExeArchive& archive, uint32_t fileId, uint8_t stream);  // 0: not there
uint32_t ExeArchiveWrite(ExeArchive& archive, uint32_t fileId, uint8_t stream, ExeFileRef<ExeFileBuffer> data);
bool ExeArchiveRemove(ExeArchive& archive, uint32_t fileId);
bool ExeArchiveAlias(ExeArchive& archive, uint32_t fileId, uint32_t targetId);  // adds an id to the target file
ArchiveIdRange ExeArchiveGetIdRange(const ExeArchive& archive, uint32_t fileId);

void ExeArchiveList(const ExeArchive& archive, Array<ArchiveListRecord>& streams);

void ExeArchiveSetAutoCommit(ExeArchive& archive, bool on);  // also commits pending changes, even if `on` is false
void ExeArchiveRequestRepair(ExeArchive& archive);           // the repair happens when the archive is opened next
void ExeArchiveOnFlushed(ExeArchive& archive, uint32_t key, bool success);
