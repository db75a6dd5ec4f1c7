// The ordinary files of the file layer.
#include "Base/rtl/Str.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/ExeFileEntry.h"
#include "Platform/Path.h"

namespace {

constexpr char16_t kByteOrderMark = 0xFEFF;  // before UTF-16 text
constexpr char16_t kSwappedMark = 0xFFFE;    // the mark before text in the other byte order

}  // namespace

struct ExeFileOs final : ExeFileEntry {
    using ExeFileEntry::ExeFileEntry;
    ~ExeFileOs() override {
        if (size < writtenEnd) truncateTo = size;
    }

    ExeFileRef<ExeFileBuffer> contents;  // none until someone reads or writes them
    uint64_t size = openSize;            // the size of the file's contents
    uint64_t writtenEnd = openSize;      // the file's size on the disk when all is written; cut to `size` on closing
};

ExeFileOs* ExeFileOpen(const char16_t* path, uint32_t flags, int& error) {
    OsLockGuard hold(g_exeFileLock);
    ExeFileWaitForIoLimit(hold);
    ExeFileRef<ExeFileOs> file = ExeFileFindOrOpen<ExeFileOs>(path, flags, error);
    if (!file) return nullptr;
    if ((flags & kFileRead) && !file->contents) {
        if (file->size > kExeFileMostBytes) {
            error = kExeIoBadPath;  // there is no code for files that are too large
            return nullptr;
        }
        file->contents = ExeFileBuffer::Create(uint32_t(file->size));
        file->StartReading(file->contents, 0);
    }
    ++file->references;
    return file.Get();
}

void ExeFileRelease(ExeFileOs* file) {
    OsLockGuard hold(g_exeFileLock);
    if (--file->references == 0) delete file;
}

bool ExeFileIsReady(ExeFileOs* file) {
    OsLockGuard hold(g_exeFileLock);
    EdCheck(bool(file->contents));
    return !file->contents->readKey;
}

const void* ExeFileGetData(ExeFileOs* file, uint32_t& size) {
    OsLockGuard hold(g_exeFileLock);
    EdCheck(bool(file->contents));
    ExeFileRef<ExeFileBuffer> contents = file->contents;
    ExeFileWaitForContents(hold, *contents);
    return ExeFileHandData(contents, size);
}

void ExeFileSetData(ExeFileOs* file, const void* data, uint32_t size, bool isSafe) {
    ExeFileRef<ExeFileBuffer> contents = ExeFileBuffer::CreateCopy(data, size);
    OsLockGuard hold(g_exeFileLock);
    ExeFileWaitForIoLimit(hold);
    uint64_t oldSize = std::exchange(file->size, size);
    file->contents = contents;
    file->writtenEnd = std::max<uint64_t>(file->writtenEnd, size);

    // First write the part beyond the old size. If the disk has no room for it, the program stops here, and the old
    // contents are still whole.
    uint32_t oldEnd = isSafe && oldSize < size ? uint32_t(oldSize) : 0;  // 0: one write is enough
    if (oldEnd) {
        file->QueueWrite(contents, oldEnd, oldEnd, size - oldEnd);
        file->QueueFlush();
        file->QueueWrite(contents, 0, 0, oldEnd);
    } else if (size) {
        file->QueueWrite(contents, 0, 0, size);
    }
    if (isSafe && size < oldSize) {  // without this, the rest of the old contents would stay until the file closes
        file->QueueFlush(size);
        file->writtenEnd = size;
    }
}

bool ExeFileDelete(const char16_t* path, int& error) {
    OsLockGuard hold(g_exeFileLock);
    if (ExeFileFindOpened(path))
        error = kExeIoShared;
    else
        error = OsPathDeleteFile(path) ? kExeIoNone : kExeIoDenied;
    return error == kExeIoNone;
}

const void* ExeFileDataToText(const void* data, uint32_t& size) {
    auto* text = static_cast<const char16_t*>(data);
    uint32_t length = size / sizeof(char16_t);
    if (length && text[0] == kByteOrderMark) return data;

    ExeFileRef<ExeFileBuffer> wide;
    if (length && text[0] == kSwappedMark) {
        wide = ExeFileBuffer::CreateCopy(data, size);
        auto* out = reinterpret_cast<char16_t*>(wide->Data());
        for (uint32_t i = 0; i < length; ++i) out[i] = char16_t(out[i] << 8 | out[i] >> 8);
    } else {
        wide = ExeFileBuffer::Create(sizeof kByteOrderMark + size * sizeof(char16_t));
        auto* out = reinterpret_cast<char16_t*>(wide->Data());
        out[0] = kByteOrderMark;
        size_t count = OsStrAnsiToWide(out + 1, static_cast<const char*>(data), size + 1);  // 1 for the terminator
        wide->length = uint32_t((1 + count) * sizeof(char16_t));                            // 1 for the mark
    }
    ExeFileReleaseData(data);
    return ExeFileHandData(wide, size);
}
