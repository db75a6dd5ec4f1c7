// Files. A name is either a path, or the number of a file in the data archive, written as two or three characters that
// no path consists of. Every function that takes a name accepts both.
#pragma once

#include <string>
#include <vector>

#include "Base/rtl/Handle.h"

struct HFileRec : HandleRec {};
using HFile = HFileRec*;
struct HArchiveRec : HandleRec {};
using HArchive = HArchiveRec*;

enum FileOpenFlags : uint32_t {
    kFileRead = 1,
    kFileWrite = 2,  // creates a missing file
    kFileSafe = 4,   // with kFileWrite: the old contents are only overwritten when the disk has room for the new ones
    kFileReadOnly = 8,  // for paths: opens the file only for reading, and leaves it open to other programs
};

// Names for the numbers of files in the archive.
struct FileName {
    char16_t text[4];
    operator const char16_t*() const { return text; }
};
FileName FileIdToName(uint32_t id);
FileName FileIdStreamToName(uint32_t id, uint8_t stream);
uint32_t FileNameGetId(const char16_t* name);  // 0: the name is a path
uint32_t FileNameParseId(const char16_t* name, uint8_t& stream);
std::string FileNameForLog(const char16_t* name);  // the file's number or its path

// Close files with HandleClose. Reading starts when a file is opened. `error` (optional) gets 0 or an error code,
// usually one of ExeIoError.
HFile FileOpen(const char16_t* name, uint32_t flags, int* error = nullptr);
HFile FileOpenId(uint32_t id, uint32_t flags, int* error = nullptr);
bool FileIsReady(HFile file);
const void* FileGetData(HFile file, uint32_t& size);  // returns the whole contents, to release with FileReleaseData
void FileReleaseData(HFile file, const void* data);
const char16_t* FileGetText(HFile file, uint32_t& length);      // the contents as UTF-16 with a byte-order mark
void FileSetData(HFile file, const void* data, uint32_t size);  // replaces the contents
// Returns the whole contents, or nothing if there is no such file.
std::vector<uint8_t> FileLoad(const char16_t* name);
// Replaces the contents. Returns false if the file can't be opened or written. A file outside the archive then keeps
// its old contents, even if the program is ended while it saves.
bool FileSave(const char16_t* name, const void* data, uint32_t size);
bool FileDelete(const char16_t* name, int* error = nullptr);
bool FileExists(uint32_t id);  // whether the default archive has the file; downloads nothing

// Archives. Null stands for the default archive.
using FileArchiveProgress = void (*)(uint32_t done, uint32_t total);  // called during a repair
HArchive FileArchiveOpen(const char16_t* path, uint32_t flags, int* error = nullptr,
                         FileArchiveProgress progress = nullptr);
void FileArchiveSetDefault(HArchive archive);
HArchive FileArchiveOpenDefault();  // a new handle, which the caller closes; null: there is no default archive
HFile FileArchiveOpenFile(HArchive archive, uint32_t id, uint8_t stream, uint32_t flags, int* error = nullptr);
bool FileArchiveHasName(HArchive archive, const char16_t* name);
bool FileArchiveHasStream(HArchive archive, uint32_t id, uint8_t stream);
bool FileArchiveRemoveId(HArchive archive, uint32_t id);
bool FileArchiveGetIdRange(HArchive archive, uint32_t id, uint32_t& lowest, uint32_t& highest);
void FileArchiveSetAutoCommit(HArchive archive, bool on);  // also commits pending changes, even if `on` is false
void FileArchiveFlush(HArchive archive);                   // returns when everything stored is safe on the disk

// For modules that use the file layer directly (ExeFile.h).
struct ExeFileArchive;
ExeFileArchive* FileGetArchiveObject(HArchive archive);
