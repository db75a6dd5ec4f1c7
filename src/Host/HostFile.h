// Open files. Reads and writes carry their offset, so threads can share a file. What fails leaves its reason in errno.
#pragma once

#include <cstddef>
#include <span>
#include <string>

#include "Host/HostPath.h"

enum class HostFileAccess {
    kRead,    // beside other readers
    kWrite,   // alone
    kCreate,  // the same, and made when missing
    kSecret,  // the same, and only its owner can read it
};
struct HostFile {
    int descriptor;
    uint64_t size;
    uint64_t writeTime;  // as HostFileTime gives it
};
HostError HostFileOpen(const std::string& path, HostFileAccess access, HostFile& file);  // only files on the disk
int HostFileClose(int descriptor);

// Each returns the bytes done, which may be less than asked for, or -1.
int64_t HostFileRead(int descriptor, void* buffer, size_t size, uint64_t offset);
int64_t HostFileReadCached(int descriptor, void* buffer, size_t size, uint64_t offset);  // never waits for the disk
int64_t HostFileWrite(int descriptor, const void* buffer, size_t size, uint64_t offset);
int HostFileFlush(int descriptor);
int HostFileTruncate(int descriptor, uint64_t size);

// Puts a whole new file in the place of the old one, if any. A failure at any point, even of the power, leaves the old
// one as it was. A program can be replaced while it runs.
enum class HostFileUse { kData, kProgram };
HostError HostFileReplace(const std::string& path, std::span<const uint8_t> data, HostFileUse use = HostFileUse::kData);
