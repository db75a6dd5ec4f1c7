// Makes a map from its file, and expands the compact files that servers deliver. Errors are logged.
#pragma once

#include "Engine/Map/MapLayers.h"

MapObjectPtr MapDataCreate(Vec2 size, MsProgress& progress);  // a flat map with light
MapObjectPtr MapDataLoad(const char16_t* name, ByteCursor file, MsProgress& progress);
// Writes the expanded form of a delivered file into `out`. If `target` isn't kBloated, the layers are copied as they
// are. Afterwards, `context` holds the layers that the paths were made from.
bool MapDataBloat(const char16_t* name, ByteCursor file, MapKind program, MsForm target, BloatContext& context,
                  MsProgress& progress, Array<uint8_t>& out);
