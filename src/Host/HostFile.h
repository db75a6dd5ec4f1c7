// Reads and writes files. Each read and write has an offset, so threads can share a file. A function that returns -1
// leaves the reason in errno.
#pragma once

#include <cstddef>
#include <span>
#include <string>

#include "Host/HostPath.h"

enum class HostFileAccess {
    kRead,    // several readers can have the file open
    kWrite,   // nobody else can have the file open; reading is allowed, too
    kCreate,  // like kWrite; creates the file if it is missing
    kSecret,  // like kCreate, but only the owner can read a new file
};
struct HostFile {
    int descriptor;
    uint64_t size;
    uint64_t writeTime;  // a time from HostFileTime
};
// Fails if the path isn't a regular file.
HostError HostFileOpen(const std::string& path, HostFileAccess access, HostFile& file);
int HostFileClose(int descriptor);

// These functions return the number of bytes done, which may be fewer than requested, or -1.
int64_t HostFileRead(int descriptor, void* buffer, size_t size, uint64_t offset);
int64_t HostFileReadCached(int descriptor, void* buffer, size_t size, uint64_t offset);  // never waits for the disk
int64_t HostFileWrite(int descriptor, const void* buffer, size_t size, uint64_t offset);
int HostFileFlush(int descriptor);
int HostFileTruncate(int descriptor, uint64_t size);

// Replaces or creates a file as a whole. If anything fails, even the power, the old file stays as it was. A program can
// be replaced while it runs.
enum class HostFileUse { kData, kProgram };
HostError HostFileReplace(const std::string& path, std::span<const uint8_t> data, HostFileUse use = HostFileUse::kData);
