// The open data archive: finds, stores, removes and renames the streams of its files, and commits its tables so that
// the file on disk is whole at any moment. The file layer calls it under its lock and does the reading and writing.
#pragma once

#include <memory>

#include "Engine/Archive/ArchiveDirectory.h"
#include "Engine/Archive/ArchiveTable.h"
#include "Engine/Archive/ExeFileBuffer.h"

// The archive's file. What is queued runs in the order in which it was queued.
class ArchiveIo {
public:
    virtual bool ReadNow(void* to, uint64_t offset, uint32_t size) = 0;  // false: the disk failed
    virtual void Write(ExeFileRef<ExeFileBuffer> data, uint64_t offset) = 0;
    // Brings everything queued so far to the disk. The result goes to ExeArchiveOnFlushed, with the key returned here.
    virtual uint32_t Flush() = 0;

protected:
    ~ArchiveIo() = default;
};

enum class ArchiveCommit {
    kIdle,
    kTables,  // the new tables are on their way to the disk,
    kHeader,  // and now the header that names them
};

struct ExeArchive {
    ArchiveIo& io;
    ArchiveHeader header;
    ArchiveDirectory directory;
    ArchiveTable table;
    bool autoCommit = true;  // after every change
    bool isDirty = false;    // there are changes that no commit has taken up yet
    ArchiveCommit commit = ArchiveCommit::kIdle;
    uint32_t flushKey = 0;   // the flush that the commit waits for
    bool hasFailed = false;  // a write was lost: the disk keeps the last good commit, and no other follows
};

// Checks the file and mends it. With `create` it may be written, and becomes a new archive when it isn't one. Null: it
// is no archive, or the disk failed.
using ArchiveProgress = void (*)(uint32_t done, uint32_t total);
std::unique_ptr<ExeArchive> ExeArchiveOpen(ArchiveIo& io, bool create, uint64_t fileSize, ArchiveProgress progress);

// A stream is known by the index of its entry in the table, which it keeps as long as it exists.
uint32_t ExeArchiveFindStream(const ExeArchive& archive, uint32_t fileId, uint8_t stream);  // 0: not there
uint32_t ExeArchiveWrite(ExeArchive& archive, uint32_t fileId, uint8_t stream, ExeFileRef<ExeFileBuffer> data);
bool ExeArchiveRemove(ExeArchive& archive, uint32_t fileId);
bool ExeArchiveAlias(ExeArchive& archive, uint32_t fileId, uint32_t targetId);  // the id then names the target's file
ArchiveIdRange ExeArchiveGetIdRange(const ExeArchive& archive, uint32_t fileId);

void ExeArchiveList(const ExeArchive& archive, Array<ArchiveListRecord>& streams);

void ExeArchiveSetAutoCommit(ExeArchive& archive, bool on);  // either way, what is pending is committed now
void ExeArchiveRequestRepair(ExeArchive& archive);           // at the next open
void ExeArchiveOnFlushed(ExeArchive& archive, uint32_t key, bool success);
