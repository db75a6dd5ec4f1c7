#include "Engine/Archive/File.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Base/rtl/Str.h"
#include "Engine/Archive/ExeFile.h"
#include "Host/HostFile.h"
#include "Platform/Path.h"

namespace {

// The name of a file in the archive has two digits for its number, and one more for its stream. A digit is a character
// from 256 on, because no path consists of only two or three of these.
constexpr uint32_t kFirstDigitChar = 256;
constexpr uint32_t kRadix = 65536 - kFirstDigitChar;

// The errors of this file. The other ones are those of ExeIoError, which has similar errors with the numbers 2 and 3.
enum FileError : int {
    kFileNoName = 1,  // or no archive
    kFileNotInArchive = 2,
    kFileBadPath = 3,
};

constexpr uint32_t kFileHandleKey = HandleKey("file");
constexpr uint32_t kArchiveHandleKey = HandleKey("arch");

struct FileObject final : HandleObject {
    ~FileObject() override {
        EdCheck(reads == 0);
        if (file) ExeFileRelease(file);
        if (stream) ExeFileArchiveCloseFile(stream);
    }

    ExeFileOs* file = nullptr;  // either this or `stream` is set
    ExeFileStream* stream = nullptr;
    uint32_t flags = 0;
    uint32_t reads = 0;  // how many results of FileGetData haven't been released yet
};

struct ArchiveObject final : HandleObject {
    ~ArchiveObject() override;

    ExeFileArchive* archive = nullptr;
    uint32_t flags = 0;
};
ArchiveObject* s_defaultArchive = nullptr;

// Only the first thread may call this, before the other threads start or after they have ended.
void SetDefault(ArchiveObject* archive) {
    EdCheck(!PropContextCurrent());
    s_defaultArchive = archive;
}

ArchiveObject::~ArchiveObject() {
    if (s_defaultArchive == this) SetDefault(nullptr);
    ExeFileRelease(archive);
}

ArchiveObject* FindArchive(HArchive archive) {
    return archive ? HandleGet<ArchiveObject>(archive, kArchiveHandleKey) : s_defaultArchive;
}
ExeFileArchive* GetArchive(HArchive archive) {
    ArchiveObject* object = FindArchive(archive);
    EdCheck(object);
    return object->archive;
}

FileObject& GetFile(HFile file, uint32_t neededFlag) {
    auto* object = HandleGet<FileObject>(file, kFileHandleKey);
    EdCheck(object && (object->flags & neededFlag));
    return *object;
}

// Returns the result of an attempt to open something, and its error code if the caller wants to know it.
template <class T>
T* Report(T* result, int code, int* error) {
    if (error) *error = result ? 0 : code;
    return result;
}

bool SaveOnDisk(const char16_t* name, std::span<const uint8_t> data) {
    char16_t path[kPathSize];
    const HostError error = OsPathFull(path, name, kPathSize) ? HostFileReplace(PathToHost(path), data) : kHostBadPath;
    if (error) LogPrintf(kLogProblem, "Saving %S: %s", name, HostErrorText(error).c_str());
    return !error;
}

}  // namespace

FileName FileIdToName(uint32_t id) { return FileIdStreamToName(id, 0); }

FileName FileIdStreamToName(uint32_t id, uint8_t stream) {
    EdCheck(id != 0);
    FileName name = {};
    name.text[0] = char16_t((id - 1) % kRadix + kFirstDigitChar);
    name.text[1] = char16_t((id - 1) / kRadix + kFirstDigitChar);
    if (stream) name.text[2] = char16_t(stream + kFirstDigitChar);
    return name;
}

uint32_t FileNameGetId(const char16_t* name) {
    uint8_t stream;
    return FileNameParseId(name, stream);
}

uint32_t FileNameParseId(const char16_t* name, uint8_t& stream) {
    EdCheck(name);
    stream = 0;
    if (name[0] < kFirstDigitChar || name[1] < kFirstDigitChar) return 0;
    if (name[2] && (name[2] < kFirstDigitChar || name[3])) return 0;
    stream = uint8_t(name[2]);  // the low byte is the stream, because kFirstDigitChar is 256
    return (name[1] - kFirstDigitChar) * kRadix + (name[0] - kFirstDigitChar) + 1;
}

std::string FileNameForLog(const char16_t* name) {
    char text[kPathSize];
    if (uint32_t id = FileNameGetId(name))
        StrPrintfA(text, sizeof text, "%#08x", id);
    else
        StrToAnsi(text, name, sizeof text);
    return text;
}

HFile FileOpen(const char16_t* name, uint32_t flags, int* error) {
    if (!name) return Report<HFileRec>(nullptr, kFileNoName, error);
    uint8_t stream;
    if (uint32_t id = FileNameParseId(name, stream)) return FileArchiveOpenFile(nullptr, id, stream, flags, error);
    char16_t path[kPathSize];
    if (!OsPathFull(path, name, kPathSize)) return Report<HFileRec>(nullptr, kFileBadPath, error);
    int code;
    ExeFileOs* file = ExeFileOpen(path, flags, code);
    if (!file) return Report<HFileRec>(nullptr, code, error);
    auto* object = new FileObject;
    object->file = file;
    object->flags = flags;
    return Report(HandleCreate<HFile>(object, "HFile", kFileHandleKey), 0, error);
}

HFile FileOpenId(uint32_t id, uint32_t flags, int* error) { return FileArchiveOpenFile(nullptr, id, 0, flags, error); }

HFile FileArchiveOpenFile(HArchive archive, uint32_t id, uint8_t stream, uint32_t flags, int* error) {
    ArchiveObject* owner = FindArchive(archive);
    if (!owner || !id) return Report<HFileRec>(nullptr, kFileNoName, error);
    const uint32_t access = flags & (kFileRead | kFileWrite);
    EdCheck((owner->flags & access) == access);  // the archive itself must be open for the same
    ExeFileStream* opened = ExeFileArchiveOpenFile(owner->archive, id, stream, flags);
    if (!opened) return Report<HFileRec>(nullptr, kFileNotInArchive, error);
    auto* object = new FileObject;
    object->stream = opened;
    object->flags = flags;
    return Report(HandleCreate<HFile>(object, "HFile", kFileHandleKey), 0, error);
}

bool FileIsReady(HFile file) {
    FileObject& object = GetFile(file, kFileRead);
    return object.file ? ExeFileIsReady(object.file) : ExeFileArchiveIsReady(object.stream);
}

const void* FileGetData(HFile file, uint32_t& size) {
    FileObject& object = GetFile(file, kFileRead);
    ++object.reads;
    return object.file ? ExeFileGetData(object.file, size) : ExeFileArchiveGetData(object.stream, size);
}

void FileReleaseData(HFile file, const void* data) {
    FileObject& object = GetFile(file, kFileRead);
    EdCheck(object.reads > 0);
    --object.reads;
    ExeFileReleaseData(data);
}

const char16_t* FileGetText(HFile file, uint32_t& length) {
    uint32_t size;
    const void* data = FileGetData(file, size);
    const void* text = ExeFileDataToText(data, size);
    length = size / sizeof(char16_t);
    return static_cast<const char16_t*>(text);
}

void FileSetData(HFile file, const void* data, uint32_t size) {
    FileObject& object = GetFile(file, kFileWrite);
    if (object.file)
        ExeFileSetData(object.file, data, size, (object.flags & kFileSafe) != 0);
    else
        ExeFileArchiveSetData(object.stream, data, size);
}

std::vector<uint8_t> FileLoad(const char16_t* name) {
    HFile file = FileOpen(name, kFileRead);
    if (!file) return {};
    uint32_t size;
    auto* data = static_cast<const uint8_t*>(FileGetData(file, size));
    std::vector<uint8_t> contents(data, data + size);
    FileReleaseData(file, data);
    HandleClose(file);
    return contents;
}

bool FileSave(const char16_t* name, const void* data, uint32_t size) {
    if (!FileNameGetId(name)) return SaveOnDisk(name, {static_cast<const uint8_t*>(data), size});
    if (s_defaultArchive && !(s_defaultArchive->flags & kFileWrite)) return false;
    HFile file = FileOpen(name, kFileWrite);
    if (!file) return false;
    FileSetData(file, data, size);  // this can't fail: if an archive can't be written, the program ends
    HandleClose(file);
    return true;
}

bool FileDelete(const char16_t* name, int* error) {
    EdCheck(name);
    int code = 0;
    char16_t path[kPathSize];
    if (uint32_t id = FileNameGetId(name))
        code = s_defaultArchive && FileArchiveRemoveId(nullptr, id) ? 0 : kFileNotInArchive;
    else if (!OsPathFull(path, name, kPathSize))
        code = kFileBadPath;
    else
        ExeFileDelete(path, code);
    if (error) *error = code;
    return code == 0;
}

bool FileExists(uint32_t id) { return id && FileArchiveHasStream(nullptr, id, 0); }

HArchive FileArchiveOpen(const char16_t* path, uint32_t flags, int* error, FileArchiveProgress progress) {
    EdCheck(path && !FileNameGetId(path));
    char16_t full[kPathSize];
    if (!OsPathFull(full, path, kPathSize)) return Report<HArchiveRec>(nullptr, kFileBadPath, error);
    int code;
    ExeFileArchive* archive = ExeFileArchiveOpen(full, flags, code, progress);
    if (!archive) return Report<HArchiveRec>(nullptr, code, error);
    auto* object = new ArchiveObject;
    object->archive = archive;
    object->flags = flags;
    return Report(HandleCreate<HArchive>(object, "HArchive", kArchiveHandleKey), 0, error);
}

void FileArchiveSetDefault(HArchive archive) { SetDefault(HandleGet<ArchiveObject>(archive, kArchiveHandleKey)); }
HArchive FileArchiveOpenDefault() {
    return s_defaultArchive ? HandleCreate<HArchive>(s_defaultArchive, "HArchive", kArchiveHandleKey) : nullptr;
}

bool FileArchiveHasName(HArchive archive, const char16_t* name) {
    uint8_t stream;
    uint32_t id = FileNameParseId(name, stream);
    return id && FileArchiveHasStream(archive, id, stream);
}
bool FileArchiveHasStream(HArchive archive, uint32_t id, uint8_t stream) {
    return ExeFileArchiveHasStream(GetArchive(archive), id, stream);
}
bool FileArchiveRemoveId(HArchive archive, uint32_t id) { return ExeFileArchiveRemove(GetArchive(archive), id); }
bool FileArchiveGetIdRange(HArchive archive, uint32_t id, uint32_t& lowest, uint32_t& highest) {
    return ExeFileArchiveGetIdRange(GetArchive(archive), id, lowest, highest);
}
void FileArchiveSetAutoCommit(HArchive archive, bool on) { ExeFileArchiveSetAutoCommit(GetArchive(archive), on); }
void FileArchiveFlush(HArchive archive) { ExeFileArchiveFlush(GetArchive(archive)); }
ExeFileArchive* FileGetArchiveObject(HArchive archive) { return GetArchive(archive); }
