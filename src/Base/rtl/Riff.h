// Chunk files, the container of maps, models, terrain textures and sounds: "ffvt", a type from 1 to 8, then chunks
// {id, size, data} back to back. A file can be read in place, edited and written again.
#pragma once

#include <span>

#include "Base/rtl/Array.h"
#include "Base/rtl/Handle.h"

struct HRiffRec : HandleRec {};
using HRiff = HRiffRec*;

enum RiffType : uint32_t {
    kRiffToolMap = 1,  // as editors and servers have it
    kRiffModel = 2,
    kRiffMap = 3,
    kRiffManifests = 4,
    kRiffModelWithImpostor = 5,
    kRiffTerrainTexture = 7,
    kRiffSound = 8,
};
uint32_t RiffGetType(std::span<const uint8_t> file);  // 0 for what isn't a chunk file

enum RiffFlags : uint32_t {
    kRiffInPlace = 1,  // the bytes stay where they are: keep them until the file is closed
    kRiffWritable = 2,
    kRiffAddOnly = 4,  // new chunks only
};
HRiff RiffCreate(uint32_t type);
HRiff RiffOpen(uint32_t flags, std::span<const uint8_t> file);  // only what RiffGetType accepts
void RiffWrite(HRiff riff, Array<uint8_t>& out);                // appends the whole file

// A chunk's data, at any address. It stays until the chunk is released. Empty: there is none, and nothing to release.
std::span<const uint8_t> RiffGetChunk(HRiff riff, uint32_t id);
void RiffReleaseChunk(HRiff riff, uint32_t id);

// Fill the array, then end the chunk. A chunk that exists keeps its place in the file, one that ends empty is gone.
Array<uint8_t>& RiffBeginChunk(HRiff riff, uint32_t id);
void RiffEndChunk(HRiff riff, uint32_t id);
