// The file layer. It keeps the whole contents of open files in memory, shares them between all who have a file open,
// and reads and writes in the background. Most modules use File.h, which is built on this. The downloader and the
// installer use this header, because they also change the ids of files in an archive. Any thread may call these
// functions.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Archive/ArchiveFormat.h"
#include "Engine/Archive/File.h"

struct ExeFileOs;       // an ordinary file
struct ExeFileArchive;  // an archive
struct ExeFileStream;   // an open stream of an archive

// An error besides those of ExeIoError: the file isn't an archive, and can't become one.
constexpr int kExeFileNoArchive = 6;

// Releases contents that one of the GetData functions returned.
void ExeFileReleaseData(const void* data);

// Ordinary files. `path` is a full path, `flags` are FileOpenFlags.
ExeFileOs* ExeFileOpen(const char16_t* path, uint32_t flags, int& error);
void ExeFileRelease(ExeFileOs* file);
bool ExeFileIsReady(ExeFileOs* file);
const void* ExeFileGetData(ExeFileOs* file, uint32_t& size);
// With `isSafe`, the old contents are only overwritten when the disk has room for the new ones.
void ExeFileSetData(ExeFileOs* file, const void* data, uint32_t size, bool isSafe);
bool ExeFileDelete(const char16_t* path, int& error);

// Converts `data`, which one of the GetData functions returned, to UTF-16 with a byte-order mark. `size` becomes the
// size of the text. Release the result instead of `data`.
const void* ExeFileDataToText(const void* data, uint32_t& size);

// Archives.
ExeFileArchive* ExeFileArchiveOpen(const char16_t* path, uint32_t flags, int& error, FileArchiveProgress progress);
void ExeFileRelease(ExeFileArchive* archive);
bool ExeFileArchiveHasStream(ExeFileArchive* archive, uint32_t id, uint8_t stream);
bool ExeFileArchiveGetIdRange(ExeFileArchive* archive, uint32_t id, uint32_t& lowest, uint32_t& highest);
bool ExeFileArchiveRemove(ExeFileArchive* archive, uint32_t id);
// Makes `id` name the target's file, too.
bool ExeFileArchiveAlias(ExeFileArchive* archive, uint32_t id, uint32_t targetId);
void ExeFileArchiveSetAutoCommit(ExeFileArchive* archive, bool on);  // also commits pending changes
void ExeFileArchiveFlush(ExeFileArchive* archive);  // returns when everything stored is safe on the disk
void ExeFileArchiveList(ExeFileArchive* archive, Array<ArchiveListRecord>& streams);

// Copies the files that `to` lacks from another archive. `progress` gets the number of bytes done, and returns whether
// to go on. If `progress` ends the copy, the function returns false, and `to` keeps the files that were complete by
// then.
using ExeFileCopyProgress = bool (*)(void* user, uint64_t done, uint64_t total);
bool ExeFileArchiveCopy(ExeFileArchive* from, ExeFileArchive* to, ExeFileCopyProgress progress, void* user);

// Streams. Opening a stream for reading starts to read it. Returns null if the stream doesn't exist, unless it is
// opened for writing.
ExeFileStream* ExeFileArchiveOpenFile(ExeFileArchive* archive, uint32_t id, uint8_t stream, uint32_t flags);
void ExeFileArchiveCloseFile(ExeFileStream* file);
bool ExeFileArchiveIsReady(ExeFileStream* file);
const void* ExeFileArchiveGetData(ExeFileStream* file, uint32_t& size);  // size 0: empty, or damaged
// Replaces the contents, also for everyone else who has the stream open. kExeFileUnpacked stores the contents unpacked.
enum ExeFileStoreFlags : uint32_t { kExeFileUnpacked = 1 };
void ExeFileArchiveSetData(ExeFileStream* file, const void* data, uint32_t size, uint32_t flags = 0);
// Replaces the contents with packed ones. `size` is their size when unpacked.
void ExeFileArchiveSetPackedData(ExeFileStream* file, std::span<const uint8_t> packed, uint32_t size);

// Limits the memory of bulk work: a new request first waits until fewer bytes than this are being read or written.
void ExeFileSetIoLimit(uint32_t bytes);  // 0: no limit
void ExeFileWaitIo(uint32_t bytes);      // waits until fewer bytes than this are underway; 1: until all is done
uint32_t ExeFileGetBytesUnderway();      // how many bytes are being read or written now
