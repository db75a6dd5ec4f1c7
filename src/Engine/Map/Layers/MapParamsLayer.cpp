#include "Engine/Map/Layers/MapParamsLayer.h"

#include "Base/rtl/Str.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Services/MsChunk.h"

namespace {

constexpr float kMostChunks = 63;  // per side

bool IsValidSide(float from, float to) {
    auto isOnChunkBorder = [](float x) { return MapIsInRange(x) && std::fmod(x, kMapChunkSize) == 0; };
    return isOnChunkBorder(from) && isOnChunkBorder(to) && from < to && to - from <= kMostChunks * kMapChunkSize;
}

}  // namespace

MapParams MapParamsCreate(Vec2 size) {
    Vec2 corner = {-std::floor(size.x / kMapChunkSize / 2) * kMapChunkSize,
                   -std::floor(size.y / kMapChunkSize / 2) * kMapChunkSize};
    Vec4 rect = {corner.x, corner.y, corner.x + size.x, corner.y + size.y};
    EdCheck(IsValidSide(rect.x, rect.z) && IsValidSide(rect.y, rect.w));
    return {rect, kMapVersionNewest << kMapVersionShift | kMapBrightMaterials};
}

bool MapParamsImport(MapParams& params, const char16_t* mapName, ByteCursor data) {
    MsReader in(data);
    in.Require(in.U32() == kMapParamsMagic && in.U8() == kMapParamsVersion);
    params = {in.Get<Vec4>(), in.U32(), in.Get<MapId>()};
    if (!in.Require(IsValidSide(params.rect.x, params.rect.z) && IsValidSide(params.rect.y, params.rect.w)))
        return false;

    if (params.FormatVersion() == 0) params.flags |= 1 << kMapVersionShift;  // versions count from 1
    if (params.FormatVersion() >= kMapVersionNewest) params.flags |= kMapBrightMaterials;
    EdCheck(*mapName);
    const uint32_t key = (StrHashIW(mapName + 1) << 1) ^ StrHashIW(mapName);
    for (uint32_t& word : params.mapId) word ^= key;
    return true;
}

// Depends on the version instead of kMapBrightMaterials, because older maps can have this flag, too.
void MapParamsApplyModelVariant(const MapParams& params) {
    MdlSetMaterialVariant(params.FormatVersion() >= kMapVersionNewest);
}
