// A loaded map: its layers, and its state between frames. For use in this folder; other code calls Map.h.
#pragma once

#include <memory>

#include "Engine/Map/Environment/Env.h"
#include "Engine/Map/Layers/CubeMap.h"
#include "Engine/Map/Layers/MapLight.h"
#include "Engine/Map/Layers/MapLocations.h"
#include "Engine/Map/Layers/MapMission.h"
#include "Engine/Map/Layers/MapSound.h"
#include "Engine/Map/Layers/MapVisData.h"
#include "Engine/Map/Layers/Occluders.h"
#include "Engine/Map/Layers/Shore.h"
#include "Engine/Map/Props/Props.h"
#include "Engine/Map/Sight/MapVisDebug.h"
#include "Engine/Map/Sight/Sight.h"
#include "Engine/Map/Water/Water.h"
#include "Engine/Map/Zones/Zones.h"
#include "Engine/Path/PeApi.h"
#include "Engine/Terrain/Terrain.h"

template <auto Destroy>
struct MapLayerDeleter {
    void operator()(auto* layer) const { Destroy(layer); }
};
template <class Layer, auto Destroy>
using MapLayerPtr = std::unique_ptr<Layer, MapLayerDeleter<Destroy>>;

class MapOverlay;
struct MapOverlayList {
    ~MapOverlayList() { EdCheck(overlays.empty()); }

    std::vector<MapOverlay*> overlays;
    double time = 0;  // seconds since there have been overlays
    bool hasCameraMoved = false;
};

struct MapView {
    Vec3 eye = {}, target = kModelForward, up = kModelUp;
    bool operator==(const MapView&) const = default;
};

struct MapObject {
    // The layers, in loading order. A layer may point to earlier ones, so it is destroyed before them.
    MapParams params;
    MapLayerPtr<PropsLayer, PropsDestroy> props;
    MapLayerPtr<ZnLayer, ZnDestroy> zones;
    CubeMapLayer cubeMaps;
    TrnTerrainPtr terrain;
    MapMission mission;
    WaterPtr water;
    MapLayerPtr<PathLayer, PathDestroy> path;
    MapLayerPtr<EnvLayer, EnvDestroy> environment;
    MapLocations locations;
    MapLight light;
    ShoreLayer shore;
    std::unique_ptr<SightLayer> sight;
    SoundLayer sound;
    std::optional<MapVisData> visData;
    OccludersLayer occluders;
    MapLayerPtr<PeAdapter, PeDestroy> pathEngine;  // a few maps have a navigation mesh, which replaces most of `path`

    bool isStandIn = false;  // replaces a map that couldn't be loaded
    int32_t missionId = 0;
    bool isCinematic = false;

    uint32_t updateCount = 0;
    MapView view;                    // as of the last update
    bool seesEverythingNext = true;  // the next update treats everything as visible
    MapVis vis;
    bool seesWater = false, wantsReflection = false;
    EnvFileName waterTextures[2];  // the textures that the water shows now
    MapOverlayList overlays;

    MapVisDebug visDebug;
    bool showsPathOverlay = false, showsPathModel = false;
};
using MapObjectPtr = std::unique_ptr<MapObject>;

void MapInstall(MapObjectPtr map);  // replaces and deletes the thread's current map; null: only deletes it
MapObject* MapFind();               // null if no map is loaded
MapObject& MapCurrent();
MapObject* MapFindFor(const char* request);  // for requests from a server; logs a line if there is no map

void MapOverlaysDraw(MapOverlayList& list, float seconds, std::vector<HGrModel>& models);
