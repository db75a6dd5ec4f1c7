// An open archive of the file layer, with the streams that are in use.
#pragma once

#include "Engine/Archive/ExeArchive.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/ExeFileEntry.h"

// The contents of an open stream. If the stream is removed, only code that has it open already can still use the
// contents.
struct ExeFileStreamContents {
    uint32_t references = 0;
    uint32_t index = 0;  // the stream's entry in the archive's table
    HashNode<ExeFileStreamContents> node;
    ExeFileRef<ExeFileBuffer> buffer;  // as stored; unpacked when somebody asks for the contents
};

struct ExeFileStream {
    const ExeFileRef<ExeFileArchive> archive;
    const uint32_t id;
    const uint8_t stream;
    // Null until the first write if the stream is new, or isn't open for reading.
    ExeFileRef<ExeFileStreamContents> contents;
};

struct ExeFileArchive final : ExeFileEntry, ArchiveIo {
    using ExeFileEntry::ExeFileEntry;
    ~ExeFileArchive() override;

    bool ReadNow(void* to, uint64_t offset, uint32_t size) override;
    void StartWrite(ExeFileRef<ExeFileBuffer> data, uint64_t offset) override;
    uint32_t StartFlush() override { return QueueFlush(); }
    void OnFlushed(uint32_t key, int error) override;

    std::unique_ptr<ExeArchive> tables;
    Hash<ExeFileStreamContents, &ExeFileStreamContents::node, &ExeFileStreamContents::index> openContents;
    bool canWrite = false;
    bool hasChanged = false;
};

// Returns a stream's contents, which arrive in the background. Null: the archive has no such stream.
ExeFileRef<ExeFileStreamContents> ExeFileStartReadingStream(ExeFileArchive& archive, uint32_t id, uint8_t stream);
