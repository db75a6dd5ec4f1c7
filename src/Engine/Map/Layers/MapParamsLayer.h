// The layer that all others need: the map's rectangle, its version and its id.
#pragma once

#include "Base/rtl/ByteCursor.h"
#include "Engine/Services/MapParams.h"

constexpr uint32_t kMapParamsMagic = 0x5943EEEF, kMapParamsVersion = 2;

MapParams MapParamsCreate(Vec2 size);  // `size` is in whole chunks; the map lies around the origin
bool MapParamsImport(MapParams& params, const char16_t* mapName, ByteCursor data);  // the map's name decodes its id
void MapParamsApplyModelVariant(const MapParams& params);  // newer maps are made for brighter materials
