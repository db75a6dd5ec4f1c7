#include "Engine/Map/Layers/MapCollision.h"

#include "Engine/Services/MsChunk.h"

std::optional<MapCollision> CollisionImport(ByteCursor data) {
    MsReader in(data);
    in.Require(in.U32() == kCollisionMagic && in.U8() == kCollisionVersion);
    MapCollision walls(in.U16());
    size_t cornersLeft = in.U16();
    for (std::vector<CollisionCorner>& wall : walls) {
        wall.resize(in.U8());
        if (!in.Require(wall.size() <= cornersLeft)) break;
        cornersLeft -= wall.size();
        for (CollisionCorner& corner : wall) {
            corner = {{float(in.I32()), float(in.I32())}, in.U8()};
            in.Require(MapIsInRange(corner.place));
        }
    }
    return in.Ok() ? std::optional(std::move(walls)) : std::nullopt;
}

void CollisionAppendObstacles(const MapCollision& walls, std::vector<PathingRecord>& records,
                              std::vector<Vec2>& portalEnds) {
    uint16_t nextId = 0x8000;  // props have the lower ids
    // A portal ends at the next corner, even if that belongs to another wall. The server does the same.
    std::optional<Vec2> portalStart;
    for (const std::vector<CollisionCorner>& wall : walls) {
        for (const auto& [place, flags] : wall) {
            PathingRecord& record = records.emplace_back(PathingRecord{place});
            if (portalStart) portalEnds.insert(portalEnds.end(), {*portalStart, place});
            portalStart.reset();
            if (flags & kCollisionOpenOnFirstSide) record.flags |= kPathingPortal | kPathingOpenOnFirstSide;
            if (flags & kCollisionOpenOnSecondSide) record.flags |= kPathingPortal | kPathingOpenOnSecondSide;
            if (!record.flags) continue;
            record.portalId = int16_t(nextId++);
            portalStart = place;
        }
        if (!records.empty()) records.back().flags |= kPathingLast;
    }
}
