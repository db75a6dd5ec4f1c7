// How high the things on the ground reach, so that a tower behind a hill counts as visible even if the ground there is
// hidden.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Services/MapParams.h"

struct MapVisData {
    uint32_t columns, rows;  // in chunks
    uint32_t objectHeight;   // how tall things may be anywhere on the map
    std::vector<uint8_t> bytes;
};

constexpr uint32_t kMapVisDataMagic = 0x44534956, kMapVisDataVersion = 0;
std::optional<MapVisData> MapVisDataImport(const MapParams& params, ByteCursor data);  // nothing: damaged, and logged

// Raises the tops of a chunk's 16 x 16 cells to those in the data, where these are higher. A smaller z is higher.
constexpr size_t kMapVisDataCellsPerChunk = 256;
void MapVisDataDecode(const MapVisData& visData, uint32_t column, uint32_t row,
                      std::span<float, kMapVisDataCellsPerChunk> tops);
