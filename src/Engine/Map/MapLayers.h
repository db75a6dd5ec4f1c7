// Creates, imports and expands the layers of a map.
#pragma once

#include "Engine/Map/Layers/MapCollision.h"
#include "Engine/Map/MapFile.h"
#include "Engine/Map/MapObject.h"

// What a layer is made from: its two chunks in the map's file, `data` and the list of `files`. Either may be empty.
struct MapLayerSource {
    const char16_t* mapName;
    ByteCursor data;
    MapFileList files;
    MsProgress& progress;
};

// The layers that have been expanded so far. Paths and sight are made from them.
struct BloatContext {
    MapParams params;
    MapCollision collision;
    MapLayerPtr<ZnLayer, ZnDestroy> zones;
    MapLayerPtr<PropsLayer, PropsDestroy> props;
    TrnTerrainPtr terrain;
};

struct MapLayerDef {
    const char* name;
    void (*createEmpty)(MapObject& map) = nullptr;  // null: the map's file must have this layer
    bool (*import)(MapObject& map, const MapLayerSource& source) = nullptr;
    // Appends the expanded form to `out`. If `bloat` is null or appends nothing, the delivered form is used as it is.
    bool (*bloat)(BloatContext& context, const MapLayerSource& source, Array<uint8_t>& out) = nullptr;
};
const MapLayerDef& MapGetLayer(MapLayer layer);

// Holds what the result of MapGatherPathSources points to.
struct MapPathStore {
    std::vector<float> heights;
    std::vector<PathingRecord> records;
    std::vector<Vec2> portalEnds;
    std::vector<Circle> obstacles;
};
// Collects what the paths are made from. `context` must have terrain and props. The result points into `context` and
// `store`.
PathSources MapGatherPathSources(BloatContext& context, MapPathStore& store);
