// Damages a map that has something in each layer. The input chooses the map's compact or expanded form, and then the
// changes: a chunk, a place in it, and four bytes. The map is expanded, loaded, updated and drawn, or refused with a
// line in the log.
#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

constexpr uint32_t kFile = 1;

struct World {
    World() {
        PutTestModels(files);
        TestBytes file = CompileTestMap(kTestMap);
        const std::pair<MapLayer, const char*> kUncompiled[] = {
            {MapLayer::kVisData, "56 49 53 44 0 0 0 0 F0 0 0 0 12 0 0 0  4 0 0 0  0 0 FA C3 0 0 0 C0 5 5 3 0 0 F9"},
            {MapLayer::kLocations, "F8 23 9 9 0 0 0 0  1 1 0  0 0 80 3F 0 0 80 3F 40 1 0  FF"},
            {MapLayer::kWater, "1 0 0 0 1"},
        };
        for (const auto& [layer, bytes] : kUncompiled)
            file = WithChunk(file, MapChunkId(layer, MsForm::kStripped), Hex(bytes));
        Array<uint8_t> expanded;
        EdCheck(MapBloatMemory(kFile, file, &expanded));
        forms[0] = file;
        forms[1].assign(expanded.begin(), expanded.end());
    }

    Owned<HGrDevice> device = CreateIdleDevice();
    ModelArchive files;
    TestBytes forms[2];
};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static World& world = *new World;
    MsReader input({data, size});
    const uint8_t stream = input.U8() & 1;
    TestBytes file = world.forms[stream];
    for (int damage = 0; damage < 4 && input.Rest().size() >= 7; ++damage) {
        const uint8_t which = input.U8();
        const uint32_t id = MapChunkId(MapLayer(which % uint8_t(MapLayer::kCount)),
                                       stream ? MsForm::kBloated : MsForm::kStripped, MapChunk(which >= 230));
        TestBytes chunk = GetChunk(file, id);
        const size_t at = input.U16() % (chunk.size() + 1);
        chunk.resize(std::max(chunk.size(), at + 4));
        std::ranges::copy(input.Take(4), chunk.begin() + ptrdiff_t(at));
        file = WithChunk(file, id, chunk);
    }

    FileArchiveRemoveId(nullptr, kFile);
    world.files.log.clear();
    MapLoadByName(world.files.Put(kFile, file, stream));
    if (MapIsStandIn()) {
        EdCheck(!world.files.log.empty());
    } else {
        MapFrameRender({{1536, -600, -900}, {1536, 1536, -100}}, 0.1f);
        GrDeviceEndFrame(nullptr);
        MapPathPoint route[8];
        MapFindPath({{400, 900}}, {{400, 2500}}, 10000, route);
        MapGetAltitude({1536, 1536, 1}, 1);
    }
    MapUnload();
    PostProcShutdown();
    return 0;
}
