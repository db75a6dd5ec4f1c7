// How high things stand on the ground, so that a tower behind a hill counts as visible where the grass doesn't.
#pragma once

#include <optional>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Engine/Services/MapParams.h"

struct MapVisData {
    uint32_t columns, rows;  // of chunks
    uint32_t margin;         // the height that counts everywhere
    std::vector<uint8_t> bytes;
};

constexpr uint32_t kMapVisDataMagic = 0x44534956;
std::optional<MapVisData> MapVisDataImport(const MapParams& params, ByteCursor data);  // nothing: damaged, and logged

// Raises the tops of a chunk's 16 x 16 cells, where it knows higher ones: a smaller z.
constexpr size_t kMapVisDataCells = 256;
void MapVisDataDecode(const MapVisData& visData, uint32_t column, uint32_t row,
                      std::span<float, kMapVisDataCells> tops);
