// The dependency list tells which version of every file the servers have, and which other files it needs. It is a
// content file itself.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// One version of a file.
struct FcVersion {
    uint32_t fileId;
    uint32_t baseId;
};

// A version that a server may give us. Below lie the player's own files, and the highest bit marks replaced ones.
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

// The list in use. Loading replaces it; after an error it is empty.
FcDepError FcDepLoad(std::span<const uint8_t> list);
void FcDepClear();

// From the files that are wanted to those that must be fetched: each once, behind everything that it needs, otherwise
// in the order in which they were asked for. Files that aren't in the list are left out.
void FcDepExpand(Array<FcVersion>& files, bool withoutDependencies);
void FcDepAllPairs(Array<FcVersion>& files);  // appends the whole list

// Any list, without using it.
FcDepError FcDepParsePairs(std::span<const uint8_t> list, Array<FcVersion>& files);
