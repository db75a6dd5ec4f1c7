#include "Engine/Map/Layers/MapLight.h"

#include "Base/rtl/Prop.h"
#include "Engine/Services/MsChunk.h"

bool MapLightImport(MapLight& layer, ByteCursor data) {
    constexpr size_t kRecordSize = 24;
    MsReader in(data);
    in.Require(in.U32() == kMapLightMagic && in.U8() == kMapLightVersion);
    uint32_t count = in.U16();
    if (!in.RequireRest(count, kRecordSize)) return false;
    while (count--)
        MapLightAdd(layer, {{float(in.I32()), float(in.I32()), float(in.I32())},
                            float(in.U32()),
                            float(in.U32()),
                            in.Get<GrColorBytes>(),
                            float(in.U8()) * kMapLightIntensityStep + kMapLightLeastIntensity});
    return true;
}

void MapLightAdd(MapLight& layer, const LightRecord& record) {
    layer.records.push_back(record);
    if (!PropIsInteractive()) return;
    HGrLight light = layer.lights.emplace_back(GrLightCreate(GrLightKind::kPoint, record.color, record.intensity));
    GrLightSetPosition(light, record.position);
    GrLightSetRange(light, record.near, record.far);
}
