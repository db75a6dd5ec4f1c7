// Files. A name is a path, or a number in the data archive written as two or three characters that no path can have;
// everything that takes a name takes both.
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
    kFileWrite = 2,     // made when missing
    kFileSafe = 4,      // with kFileWrite: the old contents go only when the disk has room for the new ones
    kFileReadOnly = 8,  // of a path: others may read it meanwhile
};

// Names for numbers.
struct FileName {
    char16_t text[4];
    operator const char16_t*() const { return text; }
};
FileName FileIdToName(uint32_t id);
FileName FileIdStreamToName(uint32_t id, uint8_t stream);
uint32_t FileNameGetId(const char16_t* name);  // 0: a path
uint32_t FileNameParseId(const char16_t* name, uint8_t& stream);
std::string FileNameForLog(const char16_t* name);  // the number or the path

// Open files close with HandleClose. Reading starts when a file is opened. `error` (optional) gets a file error code.
HFile FileOpen(const char16_t* name, uint32_t flags, int* error = nullptr);
HFile FileOpenId(uint32_t id, uint32_t flags, int* error = nullptr);
bool FileIsReady(HFile file);
const void* FileGetData(HFile file, uint32_t& size);  // the whole contents; give every pointer back
void FileReleaseData(HFile file, const void* data);
const char16_t* FileGetText(HFile file, uint32_t& length);      // the same, as UTF-16 behind a byte-order mark
void FileSetData(HFile file, const void* data, uint32_t size);  // replaces the contents
// The same by name: the whole contents, or nothing when there is no such file.
std::vector<uint8_t> FileLoad(const char16_t* name);
// Replaces the contents. False: it can't be opened, or the disk didn't take them. A file on the disk then has its old
// ones, also when the program is ended meanwhile.
bool FileSave(const char16_t* name, const void* data, uint32_t size);
bool FileDelete(const char16_t* name, int* error = nullptr);
bool FileExists(uint32_t id);  // in the default archive; nothing is fetched

// Archives. Where an archive is asked for, null is the default one.
using FileArchiveProgress = void (*)(uint32_t done, uint32_t total);  // of a repair
HArchive FileArchiveOpen(const char16_t* path, uint32_t flags, int* error = nullptr,
                         FileArchiveProgress progress = nullptr);
void FileArchiveSetDefault(HArchive archive);
HArchive FileArchiveGetDefault();  // a new handle, or null
HFile FileArchiveOpenFile(HArchive archive, uint32_t id, uint8_t stream, uint32_t flags, int* error = nullptr);
bool FileArchiveHasName(HArchive archive, const char16_t* name);
bool FileArchiveHasStream(HArchive archive, uint32_t id, uint8_t stream);
bool FileArchiveRemoveId(HArchive archive, uint32_t id);
bool FileArchiveGetIdRange(HArchive archive, uint32_t id, uint32_t& lowest, uint32_t& highest);
void FileArchiveSetAutoCommit(HArchive archive, bool on);  // either way, what is pending is committed now
void FileArchiveFlush(HArchive archive);                   // returns when everything stored is safe on the disk

// For the modules that work on the file layer itself.
struct ExeFileArchive;
ExeFileArchive* FileGetArchiveObject(HArchive archive);
