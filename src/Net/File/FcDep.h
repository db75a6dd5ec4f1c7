// The dependency list says which version of each file the servers have, and which other files that file depends on. The
// list is itself a content file.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// One version of a file.
struct FcVersion {
    uint32_t fileId;
    uint32_t baseId;
};

// Servers only send versions with ids in this range. Lower ids belong to the player's own files, and the highest bit
// marks replaced versions. A file id is never below its base id.
constexpr uint32_t kFcFirstServedId = 4096;
constexpr uint32_t kFcReplaced = 0x80000000;
constexpr bool FcVersionHasServedIds(FcVersion version) {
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

// Replaces the list in use. After an error, the list is empty.
FcDepError FcDepLoad(std::span<const uint8_t> list);
void FcDepClear();

// Replaces the wanted files by all files that are needed for them. Each appears once, after the files that it depends
// on, and otherwise in the order in which they were requested. Files that aren't in the list are left out.
void FcDepExpand(Array<FcVersion>& files, bool withoutDependencies = false);
void FcDepAllPairs(Array<FcVersion>& files);  // appends the whole list

// Reads a list without putting it into use.
FcDepError FcDepParsePairs(std::span<const uint8_t> list, Array<FcVersion>& files);
