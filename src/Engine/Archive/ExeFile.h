// The file layer: whole contents in memory, shared by everyone who has them open, read and written in the background.
// Most modules use File.h, which stands on it; the downloader and the installer work here, where files move from one
// number of an archive to another. Any thread may call.
#pragma once

#include "Base/rtl/Array.h"
#include "Engine/Archive/ArchiveFormat.h"
#include "Engine/Archive/File.h"

struct ExeFileOs;       // an ordinary file,
struct ExeFileArchive;  // an archive,
struct ExeFileStream;   // and an open stream of one

constexpr int kExeFileNoArchive = 6;  // besides the codes of ExeIoError: neither an archive nor to be made one

// Contents that were taken with one of the GetData functions are given back here.
void ExeFileReleaseData(const void* data);

// Ordinary files. The path is in full; FileOpenFlags say what for.
ExeFileOs* ExeFileOpen(const char16_t* path, uint32_t flags, int& error);
void ExeFileRelease(ExeFileOs* file);
bool ExeFileIsReady(ExeFileOs* file);
const void* ExeFileGetData(ExeFileOs* file, uint32_t& size);
// `isSafe`: the old contents go only when the disk has room for the new ones.
void ExeFileSetData(ExeFileOs* file, const void* data, uint32_t size, bool isSafe);
bool ExeFileDelete(const char16_t* path, int& error);

// Gives contents back and returns them as UTF-16 behind a byte-order mark; `size` becomes that of the text.
const void* ExeFileDataToText(const void* data, uint32_t& size);

// Archives.
ExeFileArchive* ExeFileArchiveOpen(const char16_t* path, uint32_t flags, int& error, FileArchiveProgress progress);
void ExeFileRelease(ExeFileArchive* archive);
bool ExeFileArchiveHasStream(ExeFileArchive* archive, uint32_t id, uint8_t stream);
bool ExeFileArchiveGetIdRange(ExeFileArchive* archive, uint32_t id, uint32_t& lowest, uint32_t& highest);
bool ExeFileArchiveRemove(ExeFileArchive* archive, uint32_t id);
bool ExeFileArchiveAlias(ExeFileArchive* archive, uint32_t id, uint32_t targetId);  // id names the target's file too
void ExeFileArchiveSetAutoCommit(ExeFileArchive* archive, bool on);                 // commits what is pending
void ExeFileArchiveFlush(ExeFileArchive* archive);  // returns when everything stored is safe on the disk
void ExeFileArchiveList(ExeFileArchive* archive, Array<ArchiveListRecord>& streams);

// Copies the files that an archive lacks from another one, each as a whole. `progress` gets the bytes done and returns
// whether to go on; false: it didn't, and the files that were finished stay.
using ExeFileCopyProgress = bool (*)(void* user, uint64_t done, uint64_t total);
bool ExeFileArchiveCopy(ExeFileArchive* from, ExeFileArchive* to, ExeFileCopyProgress progress, void* user);

// Streams. Opening one to read it starts the reading; null: it isn't there. One that is only written need not exist.
ExeFileStream* ExeFileArchiveOpenFile(ExeFileArchive* archive, uint32_t id, uint8_t stream, uint32_t flags);
void ExeFileArchiveCloseFile(ExeFileStream* file);
bool ExeFileArchiveIsReady(ExeFileStream* file);
const void* ExeFileArchiveGetData(ExeFileStream* file, uint32_t& size);  // size 0: empty, or damaged
// Everyone who has the stream open reads the new contents from now on.
enum ExeFileStoreFlags : uint32_t { kExeFileUnpacked = 1 };
void ExeFileArchiveSetData(ExeFileStream* file, const void* data, uint32_t size, uint32_t flags = 0);
// The same for contents that are packed already. `size` is theirs when unpacked.
void ExeFileArchiveSetPackedData(ExeFileStream* file, std::span<const uint8_t> packed, uint32_t size);

// Bounds the memory of bulk work: what starts a request first waits until fewer bytes are on their way.
void ExeFileSetIoLimit(uint32_t bytes);  // 0: none
void ExeFileWaitIo(uint32_t bytes);      // 1: until all is done
uint32_t ExeFileGetIoBytes();            // on their way now
