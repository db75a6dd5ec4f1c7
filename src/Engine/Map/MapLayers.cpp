#include "Engine/Map/MapLayers.h"

#include "Base/rtl/Log.h"
#include "Engine/Map/Layers/MapParamsLayer.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/ModelCollision.h"

namespace {

using Source = const MapLayerSource&;
using Bytes = Array<uint8_t>;

constexpr bool kKeepPathTables = true;  // for PropsImport

void StaysEmpty(MapObject&) {}

// Stores a new layer, and returns false if it is null.
template <class Slot, class Layer>
bool Fill(Slot& slot, Layer layer) {
    slot = Slot(std::move(layer));
    return bool(slot);
}

bool ImportHeader(MapObject&, Source source) {
    MsReader in(source.data);
    const uint32_t magic = in.U32(), version = in.U32();
    if (!in.Require(magic == kMapHeaderMagic)) return false;
    if (version != kMapHeaderVersion)
        LogPrintf(kLogProblem, "Map incorrect header version (found %u, expected %u)", version, kMapHeaderVersion);
    return version == kMapHeaderVersion;
}

bool SetTerrain(MapObject& map, TrnTerrainPtr terrain) {
    if (!Fill(map.terrain, std::move(terrain))) return false;
    ZnSetTerrain(map.zones.get(), map.terrain.get());
    TrnSetCubeMapSource(*map.terrain, MapGetCubeMapForPoint);
    return true;
}

bool BloatTerrain(BloatContext& context, Source source, Bytes& out) {
    if (MsProgressShare share(source.progress, 0.5f);
        !TrnDataBloatRun(context.params, source.data, source.progress, out))
        return false;
    MsProgressShare share(source.progress, 0.5f);
    if (!Fill(context.terrain, TrnImport(context.params, out, source.files, source.progress))) return false;
    if (!context.zones) context.zones.reset(ZnCreate(context.params));  // a map without plants; paths ask for them
    ZnSetTerrain(context.zones.get(), context.terrain.get());
    return true;
}

bool BloatZones(BloatContext& context, Source source, Bytes& out) {
    return ZnBloat(context.params, source.data, out) &&
           Fill(context.zones, ZnImport(context.params, out, source.files));
}

bool ImportProps(MapObject& map, Source source) {
    if (!Fill(map.props, PropsImport(map.params.rect, source.data, source.files, !kKeepPathTables))) return false;
    PropsSetCubeMapSource(*map.props, MapGetCubeMapForPoint);
    return true;
}

bool BloatProps(BloatContext& context, Source source, Bytes& out) {
    if (MsProgressShare share(source.progress, 0.9f); !PropsBloat(source.data, source.files, source.progress, out))
        return false;
    MsProgressShare share(source.progress, 0.1f);
    return Fill(context.props, PropsImport(context.params.rect, out, source.files, kKeepPathTables));
}

bool BloatCollision(BloatContext& context, Source source, Bytes&) {
    std::optional<MapCollision> walls = CollisionImport(source.data);
    if (walls) context.collision = std::move(*walls);
    return walls.has_value();
}

void CreatePath(MapObject& map) { map.path.reset(PathCreate(map.params.mapId)); }

bool BloatPath(BloatContext& context, Source source, Bytes& out) {
    MapPathStore store;
    return context.terrain && context.props &&
           PathExpand(MapGatherPathSources(context, store), source.data, source.progress, out);
}

bool ImportEnvironment(MapObject& map, Source source) {
    const TiledGrid<float>& heights = TrnGetHeights(*map.terrain);
    // Samples are the corners of the cells, so there is one more of them.
    const EnvGround ground = {{heights.Width() + 1, heights.Height() + 1},
                              [&](uint32_t column, uint32_t row) { return heights.At(column, row); }};
    return Fill(map.environment, EnvImport(map.params.rect, source.data, source.files, &ground));
}

SightHulls ReadHulls(const char16_t* model) {
    SightHulls hulls;
    for (const ModelSightHull& obstacle : ModelFileReadObstacles(Owned(ModelOpenCollision(model)))) {
        SightHull& hull = hulls.emplace_back(SightHull{obstacle.flags});
        for (const GrPlane& plane : obstacle.planes) hull.planes.push_back({plane.a, plane.b, plane.c, plane.d});
    }
    return hulls;
}

bool BloatSight(BloatContext& context, Source source, Bytes& out) {
    constexpr uint32_t kLeastPlantLevel = 1;  // all but the smallest plants block the sight
    if (!context.props) return false;
    std::vector<SightPlacement> placed;
    for (const PropPlacement& at : PropsExportForSight(*context.props))
        if (!(at.flags & kPropNeverBlocksSight))
            placed.push_back({at.modelName, ModelMakePlacementMatrix(at.position, at.forward, at.up, at.scale), at.id});
    if (context.zones)
        for (const ZnPlacement& at : ZnCollectPlacements(context.zones.get(), kLeastPlantLevel))
            placed.push_back({at.modelName, ModelMakePlacementMatrix(at.position, kModelForward, at.up, at.scale)});
    return SightBloat(source.data, context.params.rect, placed, ReadHulls, out);
}

// A map can do without visibility data. So the map still loads if this layer is damaged.
bool ImportVisData(MapObject& map, Source source) {
    map.visData = MapVisDataImport(map.params, source.data);
    if (!map.visData) return true;
    map.vis.SetObjectHeight(float(map.visData->objectHeight));
    map.vis.SetTileRaiser(
        [&map](uint32_t column, uint32_t row, std::span<MapVis::Cell, kMapVisDataCellsPerChunk> cells) {
            float tops[kMapVisDataCellsPerChunk];
            for (size_t i = 0; i < cells.size(); ++i) tops[i] = cells[i].top;
            MapVisDataDecode(*map.visData, column, row, tops);
            for (size_t i = 0; i < cells.size(); ++i) cells[i].top = tops[i];
        });
    return true;
}

// For each MapLayer, its name, and the functions that create, import and expand it.
constexpr MapLayerDef kLayers[] = {
    {"Header", nullptr, ImportHeader},
    {"Editor (old)"},
    {"Terrain", [](MapObject& map) { SetTerrain(map, TrnCreate(map.params)); },
     [](MapObject& map, Source in) { return SetTerrain(map, TrnImport(map.params, in.data, in.files, in.progress)); },
     BloatTerrain},
    {"Zones", [](MapObject& map) { map.zones.reset(ZnCreate(map.params)); },
     [](MapObject& map, Source in) { return Fill(map.zones, ZnImport(map.params, in.data, in.files)); }, BloatZones},
    {"Props", [](MapObject& map) { map.props.reset(PropsCreate(map.params.rect)); }, ImportProps, BloatProps},
    {"Obsolete (1)"},
    {"Water", [](MapObject& map) { map.water = WaterCreate(); },
     [](MapObject& map, Source in) { return Fill(map.water, WaterImport(in.data, in.files)); }},
    {"Mission", [](MapObject& map) { map.mission = MapMissionCreate(); },
     [](MapObject& map, Source in) { return MapMissionImport(map.mission, in.data); }},
    {"Path", CreatePath,
     [](MapObject& map, Source in) { return Fill(map.path, PathImport(map.params.mapId, in.data, in.progress)); },
     BloatPath},
    {"Environment", [](MapObject& map) { map.environment.reset(EnvCreate(map.params.rect)); }, ImportEnvironment},
    {"Locations", StaysEmpty, [](MapObject& map, Source in) { return LocationsImport(map.locations, in.data); },
     [](BloatContext&, Source in, Bytes& out) { return LocationsBloat(in.data, out); }},
    {"Obsolete (2)"},
    {"Map Parameters", nullptr,
     [](MapObject& map, Source in) { return MapParamsImport(map.params, in.mapName, in.data); },
     [](BloatContext& context, Source in, Bytes&) { return MapParamsImport(context.params, in.mapName, in.data); }},
    {"Editor"},
    {"Collision", StaysEmpty, [](MapObject&, Source) { return true; }, BloatCollision},
    {"Light", StaysEmpty, [](MapObject& map, Source in) { return MapLightImport(map.light, in.data); }},
    {"Shore", StaysEmpty,
     [](MapObject& map, Source in) { return ShoreImport(map.shore, map.params.rect, in.data, in.files); }},
    {"Sight", [](MapObject& map) { map.sight = SightCreate(); },
     [](MapObject& map, Source in) { return Fill(map.sight, SightImport(in.data)); }, BloatSight},
    {"Sound", StaysEmpty, [](MapObject& map, Source in) { return MapSoundImport(map.sound, in.data, in.files); }},
    {"CubeMap", StaysEmpty, [](MapObject& map, Source in) { return CubeMapImport(map.cubeMaps, in.data); }},
    {"VisData", StaysEmpty, ImportVisData},
    {"Occluders", StaysEmpty, [](MapObject& map, Source in) { return OccludersImport(map.occluders, in.data); }},
    {"PathEngine", [](MapObject& map) { map.pathEngine.reset(PeCreate()); },
     [](MapObject& map, Source in) { return Fill(map.pathEngine, PeImport(in.data)); }},
};
static_assert(std::size(kLayers) == size_t(MapLayer::kCount));

}  // namespace

const MapLayerDef& MapGetLayer(MapLayer layer) {
    EdCheck(layer < MapLayer::kCount);
    return kLayers[size_t(layer)];
}

PathSources MapGatherPathSources(BloatContext& context, MapPathStore& store) {
    constexpr uint32_t kLeastPlantLevel = 2;  // smaller plants don't block the way
    TrnSize size;
    store.heights = TrnCopyHeights(*context.terrain, size);
    CollisionAppendObstacles(context.collision, store.records, store.portalEnds);
    PropsAppendPathData(*context.props, store.records, store.portalEnds);
    for (const ZnPlacement& plant : ZnCollectPlacements(context.zones.get(), kLeastPlantLevel))
        store.obstacles.push_back({{plant.position.x, plant.position.y}, plant.collisionRadius});
    return {context.params,
            store.heights,
            size.columns,
            size.rows,
            store.records,
            store.portalEnds,
            PropsGetPathPlaneOwners(*context.props),
            store.obstacles};
}
