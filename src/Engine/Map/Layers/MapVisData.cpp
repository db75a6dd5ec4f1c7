#include "Engine/Map/Layers/MapVisData.h"

#include "Base/rtl/Log.h"
#include "Engine/Services/MsChunk.h"

namespace {

// Each chunk has an offset to its block. The block has a byte for each cell, run-length encoded: after two equal bytes
// comes the number of further repetitions.
bool Decode(ByteCursor bytes, size_t chunk, std::span<float, kMapVisDataCellsPerChunk> tops) {
    constexpr uint32_t kNoBlock = 0xFFFFFFFF, kNoCode = 256;
    MsReader offsets(bytes), in(bytes);
    offsets.Take(chunk * sizeof(uint32_t));
    uint32_t offset = offsets.U32();
    if (!offsets.Ok()) return false;
    if (offset == kNoBlock) return true;

    in.Take(offset);
    const float base = in.F32(), scale = in.F32();
    for (uint32_t cell = 0, before = kNoCode; cell < tops.size();) {
        const uint32_t code = in.U8();
        const bool isRepeated = code == before;
        uint32_t count = isRepeated ? 1 + in.U8() : 1;
        float top = float(code) * scale + base;
        if (!in.Require(cell + count <= tops.size() && std::isfinite(top))) return false;
        before = isRepeated ? kNoCode : code;
        for (; count--; ++cell)  // code 0: nothing stands there
            if (code) tops[cell] = std::min(tops[cell], top);
    }
    return true;
}

}  // namespace

std::optional<MapVisData> MapVisDataImport(const MapParams& params, ByteCursor data) {
    MsReader in(data);
    in.Require(in.U32() == kMapVisDataMagic && in.U32() == kMapVisDataVersion);
    MapVisData visData = {MathCeilUInt((params.rect.z - params.rect.x) / kMapChunkSize),
                          MathCeilUInt((params.rect.w - params.rect.y) / kMapChunkSize), in.U32(),
                          in.Many<uint8_t>(in.U32())};
    float tops[kMapVisDataCellsPerChunk] = {};  // not used: this only checks that every chunk can be decoded
    for (uint32_t chunk = 0; chunk < visData.columns * visData.rows && in.Ok(); ++chunk)
        in.Require(Decode(visData.bytes, chunk, tops));
    if (in.Ok()) return visData;
    LogPrintf(kLogProblem, "Map visibility data is corrupt, and is ignored");
    return {};
}

void MapVisDataDecode(const MapVisData& visData, uint32_t column, uint32_t row,
                      std::span<float, kMapVisDataCellsPerChunk> tops) {
    if (column < visData.columns && row < visData.rows) Decode(visData.bytes, row * visData.columns + column, tops);
}
