#include "Engine/Map/MapObject.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Prop.h"
#include "Engine/Map/Layers/MapParamsLayer.h"
#include "Engine/Map/Map.h"

namespace {

std::optional<float> QuerySightForSound(const Vec3& from, const Vec3& to) {
    float fraction;
    return MapIsLoaded() && MapQuerySight(from, to, kSndSightFlags, fraction) ? std::optional(fraction) : std::nullopt;
}

}  // namespace

void MapInstall(MapObjectPtr map) {
    MapObject* old = MapFind();
    if (!old && !map) return;
    delete old;
    // If the new map has brighter or darker materials, this call discards all unused materials. So the models of the
    // old map have to be gone by now.
    MapParamsApplyModelVariant(map ? map->params : MapParams());
    SndSetSightQuery(map ? QuerySightForSound : nullptr);
    PropSet(kPropMap, UserWord(map.release()));
}

MapObject* MapFind() { return reinterpret_cast<MapObject*>(PropGet(kPropMap)); }

MapObject& MapCurrent() {
    MapObject* map = MapFind();
    EdCheck(map);
    return *map;
}

MapObject* MapFindFor(const char* request) {
    if (!MapIsLoaded()) LogPrintf(kLogProblem, "%s() without a map", request);
    return MapFind();
}

bool MapIsLoaded() { return MapFind(); }
bool MapIsStandIn() { return MapCurrent().isStandIn; }

void MapUnload() {
    constexpr uint32_t kFadeMs = 500;
    SndStopAll(kFadeMs);
    MapInstall(nullptr);
}

Vec4 MapGetRect() { return MapCurrent().params.rect; }
int32_t MapGetMissionId() { return MapCurrent().missionId; }

void MapSetMissionId(int32_t id) {
    MapCurrent().missionId = id;
    PathSetLogMissionId(MapCurrent().path.get(), uint32_t(id));
}
