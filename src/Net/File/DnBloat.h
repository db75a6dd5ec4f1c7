// Content travels in a small form. Before a download goes into the archive, the module that owns its format expands it
// into the form that loads fast: textures get their mip levels, maps and models their derived data.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

enum class DnBloatKind : uint32_t {
    kNone = 0,  // stored as it came
    kTexture = 1,
    kServerMap = 2,
    kMap = 3,
    kModel = 4,
    kModelVariant = 5,
    kTerrainTexture = 6,
    kSound = 7,
};
constexpr uint32_t kDnBloatKinds = 8;

using DnBloatBytes = std::span<const uint8_t>;
DnBloatKind DnBloatGetKind(DnBloatBytes data);

// What an owner provides. The expanded file goes into `out`, or the owner stores it itself and leaves `out` empty.
// With a job, each call does one step: the job is not null while there is more to do. False: the data makes no sense.
using DnBloatJob = void*;
using DnBloatProc = bool (*)(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job);

// At start, before the first download. A kind without a procedure is stored as it came.
void DnBloatSetProc(DnBloatKind kind, DnBloatProc procedure);

enum DnBloatNeeds : uint32_t { kDnBloatMainThread = 1, kDnBloatHeavy = 2 };
uint32_t DnBloatNeedsMainThread(DnBloatBytes data);  // DnBloatNeeds

// False: fetch the file again. An empty `out` means that the data is stored as it came.
bool DnBloatFile(uint32_t fileId, DnBloatBytes data, Array<uint8_t>& out, DnBloatJob* job);
