// The layer that all others need: the map's rectangle, its version and its id.
#pragma once

#include "Base/rtl/ByteCursor.h"
#include "Engine/Services/MapParams.h"

constexpr uint32_t kMapParamsMagic = 0x5943EEEF, kMapParamsVersion = 2;

MapParams MapParamsCreate(Vec2 size);  // `size` is in whole chunks; the map lies around the origin
// Reads the parameters. `mapName` is the key that decodes the map's id.
bool MapParamsImport(MapParams& params, const char16_t* mapName, ByteCursor data);
// Lights models twice as brightly, if the map is made for that.
void MapParamsApplyModelVariant(const MapParams& params);
