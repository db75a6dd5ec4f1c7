// The format of a map's file. It has up to two chunks for each layer: the layer's data, and the list of the files that
// it needs.
#pragma once

#include <optional>
#include <vector>

#include "Engine/Services/MapParams.h"
#include "Engine/Services/MsChunk.h"

enum class MapLayer : uint32_t {
    kHeader,
    kOldEditor,
    kTerrain,
    kZones,
    kProps,
    kObsolete1,
    kWater,
    kMission,
    kPath,
    kEnvironment,
    kLocations,
    kObsolete2,
    kParams,
    kEditor,
    kCollision,
    kLight,
    kShore,
    kSight,
    kSound,
    kCubeMap,
    kVisData,
    kOccluders,
    kPathEngine,
    kCount,
};

enum class MapChunk : uint32_t { kData, kDependencies };
constexpr uint32_t MapChunkId(MapLayer layer, MsForm form, MapChunk chunk = MapChunk::kData) {
    return uint32_t(layer) | uint32_t(chunk) << 24 | uint32_t(form) << 28;
}

// The streams of a map's file in the archive: the delivered form (MsForm::kStripped), and the expanded one (kBloated).
constexpr uint8_t kMapStreamDelivered = 0, kMapStreamExpanded = 1;
constexpr uint32_t kMapHeaderMagic = 0x39871124, kMapHeaderVersion = 3;

// The kinds of programs that load maps.
enum class MapKind : uint32_t { kClient, kEditor, kServer, kExpandedEditor };
struct MapKindLayer {
    MapLayer layer;
    bool ignoresFileList = false;
};
struct MapLoadPlan {
    std::span<const MapKindLayer> layers;  // in loading order
    MsForm form;                           // of the maps that the program loads
    uint32_t riffType;
};
const MapLoadPlan& MapGetLoadPlan(MapKind program);

// The lists of files. Unlike MapLayer::kPath, these functions are about the paths of files.
std::optional<std::vector<std::u16string>> MapPathImport(ByteCursor chunk);  // nothing: damaged, and logged
void MapPathWrite(MapFileList names, Array<uint8_t>& out);

// Returns the ids of the files that a delivered map needs, with 0 for a file outside the archive. Empty: `file` isn't a
// map.
std::vector<uint32_t> MapFindNeededFiles(ByteCursor file);
