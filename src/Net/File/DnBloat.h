// The servers send content in a compact form. Before a file goes into the archive, the module that owns its format
// expands it into the form that loads fast: textures get their mip levels, maps and models their derived data.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// What a file contains. The numbers appear in the log.
enum class DnBloatKind : uint32_t {
    kNone = 0,  // stored as it arrives
    kTexture = 1,
    kMap = 3,
    kModel = 4,
    kTerrainTexture = 6,
};
using DnBloatBytes = std::span<const uint8_t>;

// Expands a file into `out`. An expander that stores the expanded file itself, in streams of its own, leaves `out`
// empty. If the caller passes a `job`, each call does one step, and `*job` is null again after the last one. Returns
// false if the data is corrupt.
using DnBloatJob = void*;
using DnBloatExpander = bool (*)(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job);
void DnBloatSetExpander(DnBloatKind kind, DnBloatExpander expander);  // call this before the first download

enum DnBloatNeeds : uint32_t { kDnBloatMainThread = 1, kDnBloatHeavy = 2 };
uint32_t DnBloatNeedsMainThread(DnBloatBytes data);  // returns DnBloatNeeds, including kDnBloatHeavy

// Returns false if the file can't be expanded. If `out` stays empty, the caller stores the data as it arrived.
bool DnBloatFile(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job);
