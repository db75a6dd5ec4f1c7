#include <gtest/gtest.h>
#include <malloc.h>

#include "Base/rtl/HandleStats.h"
#include "sample/pack/Content.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"
#include "test/SampleFolder.h"

extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

namespace {

size_t BytesInUse() {
    return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes()
                                                   : mallinfo2().uordblks + mallinfo2().hblkhd;
}

struct Fence {
    uint32_t map;
    Vec2 from, to;
};
constexpr Fence kFences[] = {
    {300001, {-260, 2400}, {-920, 2400}},
    {300002, {-265, -4200}, {-75, -3345}},
    {300002, {420, -2900}, {267, -2037}},
    {300003, {600, 350}, {600, -350}},
};

// Expects players who run against the fence, from either side and at any angle, to slide along it past its joints.
void RunAlong(const Fence& fence) {
    constexpr float kAway = 90, kStep = 20;
    const Vec2 whole = fence.to - fence.from;
    const float length = std::hypot(whole.x, whole.y);
    const Vec2 along = whole * (1 / length);
    for (const Vec2 towards : {Vec2{along.y, -along.x}, Vec2{-along.y, along.x}})
        for (const float angle : {0.2f, 0.8f, 1.4f}) {
            const Vec2 step = (along * std::sin(angle) + towards * std::cos(angle)) * kStep;
            Vec2 place = fence.from - towards * kAway;
            while (Vec2Dot(place - fence.from, along) < length) {
                MapPathPoint stops[8];
                const uint32_t count = MapTracePath({{place.x, place.y}}, step, MapTrace::kSliding, stops);
                ASSERT_NE(count, 0u);
                const Vec2 next = stops[count - 1].Place();
                ASSERT_GT(Vec2Dot(next - place, along), 1) << place.x << ' ' << place.y;
                place = next;
            }
        }
}

TEST(SampleMaps, CanBeWalkedAndLeaveNothingBehind) {
    Owned device = CreateIdleDevice();
    ModelArchive files;
    std::vector<uint32_t> maps;
    for (const ContentFile& file : ContentFind(SampleFolder() / "content")) {
        const bool isMap = file.path.extension() == ".map";
        if (isMap) maps.push_back(file.id);
        if (isMap || file.path.extension() == ".model") files.Put(file.id, ContentCompile(file), file.stream);
    }
    ASSERT_GE(maps.size(), 3u);

    for (uint32_t map : maps) {
        SCOPED_TRACE(map);
        MapLoadByName(FileIdToName(map));
        EXPECT_FALSE(MapIsStandIn());
        EXPECT_TRUE(MapIsPathDataInSync());
        // From the place where players arrive, they can get to all other places that the map names.
        const MapPathPoint start = {{MapGetMissionPoint(0, 0)->x, MapGetMissionPoint(0, 0)->y}};
        for (uint32_t list = 0; list < kMapMissionLists; ++list)
            for (uint32_t i = 0; const MapMissionPoint* point = MapGetMissionPoint(list, i); ++i) {
                const MapPathPoint goal = {{point->x, point->y}};
                MapPathPoint route[64];
                const uint32_t count = MapFindPath(start, goal, 50000, route);
                EXPECT_TRUE(MapIsPointOnPath(goal) && count && route[count - 1] == goal) << point->x << ' ' << point->y;
            }
        for (const Fence& fence : kFences)
            if (fence.map == map) RunAlong(fence);
    }

    auto visitAll = [&] {
        for (uint32_t map : maps) {
            MapLoadByName(FileIdToName(map));
            MapFrameRender(MapGetPreviewCamera(), 0.1f);
            GrDeviceEndFrame(device);
            MapUnload();
        }
        ModelShutdown();
        PostProcShutdown();
        GrDeviceEndFrame(device);
        files.log = {};
    };
    visitAll();
    const size_t bytes = BytesInUse(), handles = HandleCountOpen();
    for (int round = 1; round < 20; ++round) visitAll();
    // The heap may keep this much freed memory for later.
    const size_t keptAtHand = __sanitizer_get_current_allocated_bytes ? 16384 : 65536;
    EXPECT_LE(BytesInUse(), bytes + keptAtHand);
    EXPECT_EQ(HandleCountOpen(), handles);
}

}  // namespace
