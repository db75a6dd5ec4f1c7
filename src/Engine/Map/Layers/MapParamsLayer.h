// The layer that every other one stands on: where the map lies, and which map it is.
#pragma once

#include "Base/rtl/ByteCursor.h"
#include "Engine/Services/MapParams.h"

constexpr uint32_t kMapParamsMagic = 0x5943EEEF, kMapParamsVersion = 2;

MapParams MapParamsCreate(Vec2 size);  // of whole chunks, around the origin
bool MapParamsImport(MapParams& params, const char16_t* mapName, ByteCursor data);  // the name unscrambles the id
void MapParamsApplyModelVariant(const MapParams& params);  // newer maps are made for brighter materials
