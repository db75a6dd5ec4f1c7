// Expands the files that the servers send in a compact form. Before a file goes into the archive, the module that owns
// the file's format expands it into a form that loads fast: textures get their mip levels, maps and models their
// derived data.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

enum class DnBloatKind : uint32_t {
    kNone = 0,  // the file is stored as it arrives
    kTexture = 1,
    kMap = 3,
    kModel = 4,
    kTerrainTexture = 6,
};
using DnBloatBytes = std::span<const uint8_t>;

// Expands a file into `out`. A procedure that stores the expanded file itself leaves `out` empty. If `job` isn't null,
// each call does one step, and after the last step, the job is null again. Returns false if the data is corrupt.
using DnBloatJob = void*;
using DnBloatProc = bool (*)(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job);
void DnBloatSetProc(DnBloatKind kind, DnBloatProc procedure);  // call this before the first download

enum DnBloatNeeds : uint32_t { kDnBloatMainThread = 1, kDnBloatHeavy = 2 };
uint32_t DnBloatNeedsMainThread(DnBloatBytes data);  // returns the DnBloatNeeds of the file

// Returns false if the file can't be expanded. If `out` stays empty, the caller stores the data as it arrived.
bool DnBloatFile(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job);
