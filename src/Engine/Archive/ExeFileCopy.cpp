// Copies the files that one archive lacks from another.
#include <algorithm>
#include <span>
#include <vector>

#include "Engine/Archive/ExeFileArchive.h"

namespace {

constexpr uint32_t kIoLimit = 64 << 20;
// Marks the temporary id of a file that is being copied. Versions that were replaced (FcVersions.h) have the same mark.
constexpr uint32_t kTemporary = 0x80000000;

using File = std::span<const ArchiveListRecord>;  // the file's streams

bool IsNewTo(ExeFileArchive* to, File file) {
    if (file[0].highestId & kTemporary) return false;  // skips replaced versions, and the remains of interrupted copies
    uint32_t lowest, highest;
    ExeFileArchiveGetIdRange(to, file[0].lowestId, lowest, highest);  // both are 0 if `to` lacks the file
    if (highest > file[0].highestId) return false;  // `to` has a newer version: new ones get higher ids
    return std::any_of(file.begin(), file.end(), [to](const ArchiveListRecord& stream) {
        return stream.size && !ExeFileArchiveHasStream(to, stream.lowestId, stream.stream);
    });
}

// Copies the stored bytes as they are, without unpacking them.
bool CopyStream(ExeFileArchive* from, ExeFileArchive* to, const ArchiveListRecord& stream) {
    OsLockGuard hold(g_exeFileLock);
    ExeFileWaitForIoLimit(hold);
    ExeFileRef<ExeFileStreamContents> contents = ExeFileStartReadingStream(*from, stream.lowestId, stream.stream);
    if (!contents) return false;
    ExeFileRef<ExeFileBuffer> buffer = contents->buffer;
    ExeFileWaitForContents(hold, *buffer);
    if (buffer->hasFailed) return false;
    to->hasChanged = true;
    ExeArchiveWrite(*to->tables, stream.highestId | kTemporary, stream.stream, buffer);
    return true;
}

// Replaces the temporary id of a copied file by its real ids, and removes the files that had them.
void TakeOver(ExeFileArchive* to, uint32_t lowestId, uint32_t highestId) {
    uint32_t temporary = highestId | kTemporary;
    uint32_t lowest, highest;
    while (ExeFileArchiveGetIdRange(to, lowestId, lowest, highest)) {
        ExeFileArchiveRemove(to, highest);
        // With kTemporary, the id may name a replaced or half copied version. Remove that, but not the new copy.
        if ((highest | kTemporary) != temporary) ExeFileArchiveRemove(to, highest | kTemporary);
    }
    ExeFileArchiveAlias(to, highestId, temporary);
    ExeFileArchiveAlias(to, lowestId, temporary);
    ExeFileArchiveRemove(to, temporary);
}

}  // namespace

bool ExeFileArchiveCopy(ExeFileArchive* from, ExeFileArchive* to, ExeFileCopyProgress progress, void* user) {
    Array<ArchiveListRecord> streams;
    ExeFileArchiveList(from, streams);
    std::vector<File> files;
    uint64_t total = 0;
    // The list has the streams of each file next to each other.
    for (auto first = streams.begin(), last = first; first != streams.end(); first = last) {
        last = std::find_if(first, streams.end(),
                            [first](const auto& next) { return next.highestId != first->highestId; });
        if (!IsNewTo(to, {first, last})) continue;
        files.emplace_back(first, last);
        for (const ArchiveListRecord& stream : files.back()) total += stream.size;
    }
    // Read the files in the order of their offsets: `from` may be on a disc.
    std::sort(files.begin(), files.end(), [](File a, File b) { return a[0].offset < b[0].offset; });

    ExeFileArchiveSetAutoCommit(to, false);
    ExeFileSetIoLimit(kIoLimit);
    bool goesOn = true;
    uint64_t done = 0;
    for (File file : files) {
        uint32_t temporary = file[0].highestId | kTemporary;
        ExeFileArchiveRemove(to, temporary);  // what an interrupted copy has left
        bool isWhole = true;
        for (const ArchiveListRecord& stream : file) {
            if (stream.size > 0 && !CopyStream(from, to, stream)) isWhole = false;
            done += stream.size;
            goesOn = progress(user, done, total);
            if (!goesOn) break;
        }
        if (isWhole && goesOn)
            TakeOver(to, file[0].lowestId, file[0].highestId);
        else
            ExeFileArchiveRemove(to, temporary);
        if (!goesOn) break;
    }
    ExeFileSetIoLimit(0);
    ExeFileArchiveSetAutoCommit(to, true);
    return goesOn;
}
