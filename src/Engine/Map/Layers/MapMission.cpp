#include "Engine/Map/Layers/MapMission.h"

#include <numbers>

#include "Engine/Services/MapParams.h"
#include "Engine/Services/MsChunk.h"

MapMission MapMissionCreate() {
    MapMission mission = {.preview = {{0, 0, -7000}, {0, 1, 0}}};             // from above: a smaller z is higher
    for (std::vector<MapMissionPoint>& list : mission.lists) list.resize(1);  // a point at the origin
    return mission;
}

bool MapMissionImport(MapMission& mission, ByteCursor data) {
    MsReader in(data);
    in.Require(in.U32() == kMapMissionMagic && in.U8() == kMapMissionVersion);
    mission.preview = {in.Point3(), in.Point3()};
    if (!in.Require(MapIsInRange(mission.preview.eye) && MapIsInRange(mission.preview.target))) return false;

    for (uint32_t list = 0; list < kMapMissionLists; ++list) {
        const bool hasPlacesOnly = list == kMapMissionLists - 1;
        const size_t count = in.U16(), pointBytes = hasPlacesOnly ? 8 : 13;
        if (count * pointBytes > in.Rest().size()) continue;  // the next list is read from here
        mission.lists[list].resize(count);
        for (MapMissionPoint& point : mission.lists[list])
            if (hasPlacesOnly)  // these are floats; the other lists have integers
                point = {in.Get<float>(), in.Get<float>()};
            else  // a heading of 127 is half a turn
                point = {float(in.I32()), float(in.I32()),
                         float(in.Get<int8_t>()) * 2 * std::numbers::pi_v<float> / 254, in.U32()};
    }
    return true;
}
