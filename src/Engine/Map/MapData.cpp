#include "Engine/Map/MapData.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Riff.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Layers/MapParamsLayer.h"

namespace {

bool MapDataCheckType(const char16_t* name, ByteCursor file) {
    uint32_t type = RiffGetType(file);
    if (type == kRiffMap || type == kRiffToolMap) return true;
    LogPrintf(kLogProblem, "Map '%s' is not a valid riff type", FileNameForLog(name).c_str());
    return false;
}

void MapDataReportChunk(const char16_t* name, const char* problem, MapLayer layer, MsForm form, MapChunk chunk) {
    constexpr const char* kForms[] = {"Raw", "Stripped", "Bloated"};
    LogPrintf(kLogProblem, "Map '%s' %s chunk '%s %s %s'", FileNameForLog(name).c_str(), problem,
              MapGetLayer(layer).name, kForms[size_t(form)], chunk == MapChunk::kData ? "Data" : "Dependencies");
}

// A map from a server must not read the player's own files. Their names are replaced by one that no file has, so that
// the indices of the others stay the same.
void InvalidateLocalFileNames(const char16_t* mapName, std::vector<std::u16string>& files) {
    const bool isFromServer = FileNameGetId(mapName);  // the player's own files have no id
    if (!isFromServer) return;
    for (std::u16string& file : files) {
        if (FileNameGetId(file.c_str())) continue;
        LogPrintf(kLogProblem, "Map '%s' names a file outside the archive: '%s'", FileNameForLog(mapName).c_str(),
                  FileNameForLog(file.c_str()).c_str());
        file = {0xFFFF, 0xFFFF};
    }
}

// Calls `take` for each layer of the plan, or `skip` if the file doesn't have the layer. Stops at the first error. Each
// layer has an equal share of the progress. `take` also learns whether the layer has a list of files.
template <class Take, class Skip>
bool ForLayers(const char16_t* name, ByteCursor file, const MapLoadPlan& plan, MsForm form, MsProgress& progress,
               Take take, Skip skip) {
    if (!MapDataCheckType(name, file)) return false;
    Owned riff(RiffOpen(kRiffInPlace, file));
    for (const MapKindLayer& entry : plan.layers) {
        MsProgressShare share(progress, 1 / float(plan.layers.size()));
        auto refuse = [&](const char* problem, MapChunk chunk) {
            MapDataReportChunk(name, problem, entry.layer, form, chunk);
            return false;
        };
        const MapLayerDef& layer = MapGetLayer(entry.layer);
        const ByteCursor data = RiffGetChunk(riff, MapChunkId(entry.layer, form));
        const ByteCursor list = entry.ignoresFileList
                                    ? ByteCursor()
                                    : RiffGetChunk(riff, MapChunkId(entry.layer, form, MapChunk::kDependencies));
        if (data.empty() && list.empty()) {
            if (!layer.createEmpty) return refuse("missing", MapChunk::kData);
            skip(layer);
            continue;
        }
        std::optional files = std::vector<std::u16string>();  // a layer without a list needs no files
        if (!list.empty()) files = MapPathImport(list);
        if (!files) return refuse("corrupt", MapChunk::kDependencies);
        InvalidateLocalFileNames(name, *files);
        if (!take(entry.layer, MapLayerSource{name, data, *files, progress}, !list.empty()))
            return refuse("corrupt", MapChunk::kData);
    }
    return true;
}

}  // namespace

MapObjectPtr MapDataCreate(Vec2 size, MsProgress& progress) {
    auto map = std::make_unique<MapObject>();
    map->params = MapParamsCreate(size);
    const MapLoadPlan& plan = MapGetLoadPlan(MapKind::kClient);
    for (const MapKindLayer& entry : plan.layers) {
        MsProgressShare share(progress, 1 / float(plan.layers.size()));
        if (auto create = MapGetLayer(entry.layer).createEmpty) create(*map);
    }
    return map;
}

MapObjectPtr MapDataLoad(const char16_t* name, ByteCursor file, MsProgress& progress) {
    auto map = std::make_unique<MapObject>();
    const MapLoadPlan& plan = MapGetLoadPlan(MapKind::kClient);
    auto import = [&](MapLayer layer, const MapLayerSource& source, bool) {
        return MapGetLayer(layer).import(*map, source);
    };
    auto create = [&](const MapLayerDef& layer) { layer.createEmpty(*map); };
    return ForLayers(name, file, plan, plan.form, progress, import, create) ? std::move(map) : nullptr;
}

bool MapDataBloat(const char16_t* name, ByteCursor file, MapKind program, MsForm target, BloatContext& context,
                  MsProgress& progress, Array<uint8_t>& out) {
    // Maps for the server aren't made here, and the editor's maps are always raw.
    EdCheck(program != MapKind::kServer && (program != MapKind::kEditor || target == MsForm::kRaw));
    Owned riff(RiffCreate(MapGetLoadPlan(program).riffType));
    auto expand = [&](MapLayer layer, const MapLayerSource& source, bool hasList) {
        const uint32_t dataId = MapChunkId(layer, target), listId = MapChunkId(layer, target, MapChunk::kDependencies);
        auto bloat = target == MsForm::kBloated ? MapGetLayer(layer).bloat : nullptr;
        Array<uint8_t>& chunk = RiffBeginChunk(riff, dataId);
        const bool isExpanded = !bloat || bloat(context, source, chunk);
        if (chunk.IsEmpty()) chunk.Append(source.data);  // nothing to expand: the data stays as it is
        RiffEndChunk(riff, dataId);
        if (hasList) {
            MapPathWrite(source.files, RiffBeginChunk(riff, listId));
            RiffEndChunk(riff, listId);
        }
        return isExpanded;
    };
    const MsForm from = target == MsForm::kBloated ? MsForm::kStripped : MsForm::kRaw;
    if (!ForLayers(name, file, MapGetLoadPlan(program), from, progress, expand, [](const MapLayerDef&) {}))
        return false;
    RiffWrite(riff, out);
    return true;
}
