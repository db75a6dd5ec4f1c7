// Chunk files, the container of maps, models, terrain textures and sounds: "ffvt", a type from 1 to 8, then chunks
// {id, size, data} back to back. A file can be read in place, edited and written again.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Base/rtl/Handle.h"

struct HRiffRec : HandleRec {};
using HRiff = HRiffRec*;

enum RiffType : uint32_t {
    kRiffToolMap = 1,  // a map for editors and servers
    kRiffModel = 2,
    kRiffMap = 3,
    kRiffManifests = 4,
    kRiffModelWithImpostor = 5,
    kRiffTerrainTexture = 7,
    kRiffSound = 8,
};
uint32_t RiffGetType(std::span<const uint8_t> file);  // 0: not a chunk file

enum RiffFlags : uint32_t {
    kRiffInPlace = 1,  // doesn't copy the bytes: keep them until the file is closed
    kRiffWritable = 2,
    kRiffAddOnly = 4,  // chunks can be added, but not changed
};
HRiff RiffCreate(uint32_t type);
HRiff RiffOpen(uint32_t flags, std::span<const uint8_t> file);  // fatal if RiffGetType returns 0
void RiffWrite(HRiff riff, Array<uint8_t>& out);                // appends the whole file

// Returns a chunk's data, which needn't be aligned, and is valid until the chunk is released. Empty: there is no such
// chunk, and nothing to release.
std::span<const uint8_t> RiffGetChunk(HRiff riff, uint32_t id);
void RiffReleaseChunk(HRiff riff, uint32_t id);

// To write a chunk, call RiffBeginChunk, fill the array, and call RiffEndChunk. An existing chunk keeps its place in
// the file. A chunk that is empty at the end is left out of the file.
Array<uint8_t>& RiffBeginChunk(HRiff riff, uint32_t id);
void RiffEndChunk(HRiff riff, uint32_t id);
