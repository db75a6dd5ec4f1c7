// From a map's file to the map, and from the delivered file to the expanded one. What goes wrong is logged.
#pragma once

#include "Engine/Map/MapLayers.h"

MapObjectPtr MapDataCreate(Vec2 size, MsProgress& progress);  // a lit plain
MapObjectPtr MapDataLoad(const char16_t* name, ByteCursor file, MsProgress& progress);
// Afterwards the context holds the layers that the paths were made from.
bool MapDataBloat(const char16_t* name, ByteCursor file, MapKind kind, MsForm target, BloatContext& context,
                  MsProgress& progress, Array<uint8_t>& out);
