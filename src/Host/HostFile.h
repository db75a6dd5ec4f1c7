// Reading and writing files. Reads and writes take an offset, so threads can share a file. A function that returns -1
// leaves the reason in errno.
#pragma once

#include <cstddef>
#include <span>
#include <string>

#include "Host/HostPath.h"

enum class HostFileAccess {
    kRead,    // shared with other readers
    kWrite,   // exclusive; allows reading, too
    kCreate,  // like kWrite; creates the file if it is missing
    kSecret,  // like kCreate, but only the owner can read a new file
};
struct HostFile {
    int descriptor;
    uint64_t size;
    uint64_t writeTime;  // a time from HostFileTime
};
HostError HostFileOpen(const std::string& path, HostFileAccess access, HostFile& file);  // only regular files
int HostFileClose(int descriptor);
void HostFileLetOnlyWritersRead(const std::string& path);  // creates the file if it is missing

// Each returns the number of bytes read or written, which may be fewer than requested, or -1.
int64_t HostFileRead(int descriptor, void* buffer, size_t size, uint64_t offset);
int64_t HostFileReadCached(int descriptor, void* buffer, size_t size, uint64_t offset);  // never waits for the disk
int64_t HostFileWrite(int descriptor, const void* buffer, size_t size, uint64_t offset);
int HostFileFlush(int descriptor);
int HostFileTruncate(int descriptor, uint64_t size);

// Replaces a file as a whole, or creates it. If anything fails, even the power, the old file stays as it was. A program
// can be replaced while it runs.
enum class HostFileUse { kData, kProgram };
HostError HostFileReplace(const std::string& path, std::span<const uint8_t> data, HostFileUse use = HostFileUse::kData);
