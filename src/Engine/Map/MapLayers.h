// What can be done with each layer of a map.
#pragma once

#include "Engine/Map/Layers/MapCollision.h"
#include "Engine/Map/MapFile.h"
#include "Engine/Map/MapObject.h"

// A layer as its file has it. Either chunk may be missing, and is empty then.
struct MapLayerSource {
    const char16_t* mapName;
    ByteCursor data;
    MapFileList files;
    MsProgress& progress;
};

// Layers that were just expanded, for the paths and the sight that are made from them.
struct BloatContext {
    MapParams params;
    MapCollision collision;
    MapSlot<ZnLayer, ZnDestroy> zones;
    MapSlot<PropsLayer, PropsDestroy> props;
    TrnTerrainPtr terrain;
};

struct MapLayerDef {
    const char* name;
    void (*create)(MapObject& map) = nullptr;  // null: a map can't do without it
    bool (*import)(MapObject& map, const MapLayerSource& source) = nullptr;
    // Null, or nothing appended: both forms are the same.
    bool (*bloat)(BloatContext& context, const MapLayerSource& source, Array<uint8_t>& out) = nullptr;
};
const MapLayerDef& MapGetLayer(MapLayer layer);

// What the paths are made from. It points into `store` and into the context, which must have terrain and props.
struct MapPathStore {
    std::vector<float> heights;
    std::vector<PathingRecord> records;
    std::vector<Vec2> portalEnds;
    std::vector<Circle> obstacles;
};
PathSources MapGatherPathSources(BloatContext& context, MapPathStore& store);
