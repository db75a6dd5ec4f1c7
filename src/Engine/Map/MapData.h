// Makes a map from its file, and expands the compact files that servers deliver. Errors are logged.
#pragma once

#include "Engine/Map/MapLayers.h"

MapObjectPtr MapDataCreate(Vec2 size, MsProgress& progress);  // makes a flat and lit map
MapObjectPtr MapDataLoad(const char16_t* name, ByteCursor file, MsProgress& progress);
// Writes the expanded form of a delivered file into `out`. Afterwards, `context` holds the layers from which the paths
// were made.
bool MapDataBloat(const char16_t* name, ByteCursor file, MapKind kind, MsForm target, BloatContext& context,
                  MsProgress& progress, Array<uint8_t>& out);
