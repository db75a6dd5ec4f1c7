// The dependency list. For each file it says which version the servers have, and which other files this file needs. The
// list itself is a content file.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// One version of a file. `baseId` is the same for all versions.
struct FcVersion {
    uint32_t fileId;
    uint32_t baseId;
};

// Servers only send versions with ids in this range. Lower ids belong to the player's own files. The highest bit marks
// versions that have been replaced.
constexpr uint32_t kFcFirstServedId = 4096;
constexpr uint32_t kFcReplaced = 0x80000000;
constexpr bool FcIsServed(FcVersion version) {
    return version.baseId >= kFcFirstServedId && version.fileId >= version.baseId && version.fileId < kFcReplaced;
}

enum class FcDepError : uint32_t {
    kNone = 0,
    kTooShort = 1,
    kFormat = 2,
    kNoFileId = 3,
    kNoBaseId = 4,
    kNoEnd = 5,
};

// Replaces the current list by a new one. After an error, the list is empty.
FcDepError FcDepLoad(std::span<const uint8_t> list);
void FcDepClear();

// Replaces the wanted files by all files that are needed for them. Each file appears once, after the files on which it
// depends, and otherwise in the order of the requests. Files that aren't in the list are left out.
void FcDepExpand(Array<FcVersion>& files, bool withoutDependencies);
void FcDepAllPairs(Array<FcVersion>& files);  // appends all files of the list

// Reads a list, but doesn't replace the current one.
FcDepError FcDepParsePairs(std::span<const uint8_t> list, Array<FcVersion>& files);
