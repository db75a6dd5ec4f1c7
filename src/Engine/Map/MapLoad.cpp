// Map.h: loads maps, and expands those that come from the server.
#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"
#include "Engine/Event/Evt.h"
#include "Engine/Map/Map.h"
#include "Engine/Map/MapData.h"

namespace {

constexpr Vec2 kDefaultSize = {6144, 6144};

// Logs an error, except while a recording is played, because recordings don't need maps.
void Complain(const char* format, const char16_t* name) {
    if (!EvtIsPlayback()) LogPrintf(kLogProblem, format, FileNameForLog(name).c_str());
}

// Writes to the archive only after the whole map has been expanded, so that a crash can't damage the archive.
bool MapBloatFile(uint32_t id, ByteCursor file, Array<uint8_t>& expanded, MsProgress& progress) {
    const FileName name = FileIdToName(id);
    BloatContext context;
    expanded.Clear();
    if (!MapDataBloat(name, file, MapKind::kClient, MsForm::kBloated, context, progress, expanded)) return false;
    if (FileSave(FileIdStreamToName(id, kMapStreamExpanded), expanded.Data(), expanded.Count())) return true;
    Complain("Map '%s' could not be opened for writing", name);
    return false;
}

MapObjectPtr LoadExpanded(const char16_t* name, MsProgress& progress) {
    const uint32_t id = FileNameGetId(name);
    const std::vector<uint8_t> file = FileLoad(id ? FileIdStreamToName(id, kMapStreamExpanded).text : name);
    MsProgressRewindRange(progress);
    return file.empty() ? nullptr : MapDataLoad(name, file, progress);
}

MapObjectPtr MapLoadFile(const char16_t* name, MsProgress& progress) {
    if (name == std::u16string_view(u"(null)")) return MapDataCreate(kDefaultSize, progress);
    MapObjectPtr map = LoadExpanded(name, progress);
    if (uint32_t id = FileNameGetId(name); id && !map) {
        LogPrintf(kLogNotice, "Map file '%s' failed to load.  Attempting to re-bloat.", FileNameForLog(name).c_str());
        const std::vector<uint8_t> delivered = FileLoad(FileIdStreamToName(id, kMapStreamDelivered));
        if (!delivered.empty() && MapBloatMemory(id, delivered)) map = LoadExpanded(name, progress);
    }
    if (!map) Complain("Map '%s' failed to load", name);
    return map;
}

}  // namespace

bool MapLoadByName(const char16_t* name, MsProgressCallback callback, UserWord value) {
    EdCheck(name);
    MsProgress progress = {callback, value};
    MapObjectPtr map = MapLoadFile(name, progress);
    if (!map) {
        Complain("Creating default map", name);  // the text doesn't mention the name
        MsProgressRewindRange(progress);
        MsProgressReport(progress);  // shows that the progress begins again
        map = MapDataCreate(kDefaultSize, progress);
        map->isStandIn = true;
    }
    MapInstall(std::move(map));
    return true;
}

bool MapBloatMemory(uint32_t fileId, ByteCursor file, Array<uint8_t>* expanded, MsProgressCallback callback,
                    UserWord value) {
    MsProgress progress = {callback, value};
    Array<uint8_t> unwanted;
    return MapBloatFile(fileId, file, expanded ? *expanded : unwanted, progress);
}

bool MapBloatMemoryTexture(ByteCursor file, Array<uint8_t>& expanded) { return TrnTexFileBloat(file, expanded); }
