#include <gtest/gtest.h>

#include "Engine/Graphics/GrDeviceData.h"
#include "Engine/Map/MapData.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

constexpr uint32_t kFile = 0x1234;
constexpr MapCamera kCamera = {{1536, 0, -900}, {1536, 1536, -100}};

uint32_t Delivered(MapLayer layer, MapChunk chunk = MapChunk::kData) {
    return MapChunkId(layer, MsForm::kStripped, chunk);
}

class MapLoad : public testing::Test {
protected:
    MapLoad() {
        PutTestModels(files);
        s_reports.clear();
    }
    ~MapLoad() override { MapUnload(); }

    // Returns false if the map was refused, and a flat one has replaced it.
    bool Load(ByteCursor delivered) {
        FileArchiveRemoveId(nullptr, kFile);
        files.log.clear();
        MapLoadByName(files.Put(kFile, delivered), Report);
        return !MapIsStandIn();
    }
    bool WasLogged(const std::string& line) const { return std::ranges::count(files.log, line); }

    static void Report(uint32_t, UserWord, float position) { s_reports.push_back(position); }
    static inline std::vector<float> s_reports;

    Owned<HGrDevice> device = CreateIdleDevice();
    ModelArchive files;
};

// Returns a map that is written byte by byte, as another tool would do it. Only the ground comes from our compiler.
TestBytes SmallestMap() {
    const TestBytes ours = CompileTestMap("area 0 0 3072 3072\nground grass 32 4\nlevel 100");
    TestBytes file = WithChunk(Hex("66 66 76 74 03"), 0x10000002, GetChunk(ours, 0x10000002));
    const std::pair<uint32_t, const char*> kChunks[] = {
        {0x10000000, "24 11 87 39 03 00 00 00"},
        {0x1000000C,
         "EF EE 43 59 02  0 0 0 0  0 0 0 0  0 0 40 45  0 0 40 45  0 0 0 3  0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0"},
        {0x11000004, "30 98 93 29 01  9F 88 01 01 00 00"},
        {0x10000004, "92 33 58 39 11  0 1 0  0 0  0 0 C0 44  0 0 C0 44  0 0 C8 C2  0 0 0 7F 2 0  4 0 0 FF"},
        {0x10000009,
         "30 10 99 92 10 0 1 0  0 1 0 FF 0 40 6 0 0 33 80 FF FF  1 1 0 0 FF 0 FF FF FF "
         "2 1 0 80 80 60 88 13 0 0 98 3A 0 0 18 FC FF FF 18 FC FF FF  3 1 0 FF C8 C8 B3 80 FF FF CD  4 1 0 FF FF "
         "5 1 0 FF FF FF FF FF FF FF FF FF 0 0 80 0 80 0 0 "
         "6 1 0 1 7 0 0 0 0 0 0 0  0 0 80 3F 0 0 80 3F 0 0 80 3F 0 0 80 3F 0 0 80 3F 0 0 80 3F 0 0 0 3F 0 0 0 0 0 0 0 "
         "3F "
         "D0 B0 80 0 80 80 80 0 FF FF FF FF  7 1 0 0 0 0 0  8 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 0 20  9 0 0 B 0 0 FF"},
        {0x10000007, "20 0 1 40 A  0 0 C0 44 0 0 0 0 0 0 61 C4  0 0 C0 44 0 0 C0 44 0 0 C8 C2  0 0 0 0 0 0"},
        {0x1000000F, "4C 49 54 45 2 1 0  0 6 0 0 0 6 0 0 38 FF FF FF 32 0 0 0 F4 1 0 0 80 FF FF 84"},
        {0x10000011, "54 48 47 53 2 0 0 0 FF"},
        {0x10000012, "64 6E 73 6D 2 0 0 0 0 FF FF FF FF 1 0 0 FF"},
    };
    for (const auto& [id, bytes] : kChunks) file = WithChunk(file, id, Hex(bytes));
    return file;
}

TEST_F(MapLoad, ADeliveredMapIsExpandedOnceAndThenLoadsAsItIs) {
    ASSERT_TRUE(Load(SmallestMap()));
    EXPECT_TRUE(WasLogged("Map file '0x001234' failed to load.  Attempting to re-bloat."));
    EXPECT_TRUE(WasLogged("Prop FileExists: 000186a0"));
    EXPECT_EQ(GetChunk(FileLoad(FileIdStreamToName(kFile, 1)), 0x20000004).size(), 99u);

    files.log.clear();
    MapLoadByName(FileIdToName(kFile));
    EXPECT_EQ(files.log, std::vector<std::string>());
    EXPECT_EQ(MapGetRect(), (Vec4{0, 0, 3072, 3072}));
    EXPECT_NEAR(MapGetAltitude({1536, 1536}, 1), -100, 0.5);
    EXPECT_EQ(MapGetPreviewCamera().eye, kCamera.eye);
    EXPECT_EQ(MapCurrent().params.flags, 0x03000020u);
    EXPECT_EQ(PropsGetCount(*MapCurrent().props), 1u);
    EXPECT_EQ(MapCurrent().light.records.at(0).intensity, 0.9375f);
    const MapEnvLight light = MapGetEnvLight(MapEnvLightOf::kBase);
    EXPECT_NEAR(light.lightElevation, 0.7854, 1e-4);
    EXPECT_EQ(light.mainColor.blue, 128);
}

TEST_F(MapLoad, AnExpansionReportsItsProgressLayerByLayer) {
    ASSERT_TRUE(MapBloatMemory(kFile, WithChunk(SmallestMap(), 0x10000004, Hex("92 33 58 39 11 0 0 0 4 0 0 FF")),
                               nullptr, Report));
    const float kFirst[] = {0.052632f, 0.105263f, 0.152632f, 0.157895f, 0.157895f};
    for (size_t i = 0; i < std::size(kFirst); ++i) EXPECT_NEAR(s_reports.at(i), kFirst[i], 1e-5);
    EXPECT_NEAR(s_reports.back(), 1, 0.001);
}

TEST_F(MapLoad, ADamagedExpandedCopyIsReplaced) {
    ASSERT_TRUE(Load(CompileTestMap(kTestMap)));
    const TestBytes good = FileLoad(FileIdStreamToName(kFile, 1));
    const struct {
        uint32_t id;
        const char *bytes, *logged;
    } kCases[] = {
        {0x20000000, "24 11 87 39 2 0 0 0", "Map incorrect header version (found 2, expected 3)"},
        {0x20000000, "", "Map '0x001234' missing chunk 'Header Bloated Data'"},
        {0x2000000C, "", "Map '0x001234' missing chunk 'Map Parameters Bloated Data'"},
        // The layer of props is missing, but the list of its files is there.
        {0x20000004, "", "Map '0x001234' corrupt chunk 'Props Bloated Data'"},
        {0x21000004, "30 98 93 29 1 0 0", "Map '0x001234' corrupt chunk 'Props Bloated Dependencies'"},
        {0x20000008, "1 2 3", "Map '0x001234' corrupt chunk 'Path Bloated Data'"},
    };
    for (const auto& damage : kCases) {
        files.Put(kFile, WithChunk(good, damage.id, Hex(damage.bytes)), 1);
        files.log.clear();
        s_reports.clear();
        MapLoadByName(FileIdToName(kFile), Report);
        EXPECT_TRUE(WasLogged(damage.logged)) << damage.logged;
        EXPECT_FALSE(MapIsStandIn());
        EXPECT_EQ(FileLoad(FileIdStreamToName(kFile, 1)), good);
        EXPECT_LE(std::ranges::max(s_reports), 1.001f);
        EXPECT_NEAR(s_reports.back(), 1, 0.001);
    }
}

TEST_F(MapLoad, WhatCannotBeLoadedIsReplacedByAStandIn) {
    EXPECT_FALSE(Load(WithChunk(SmallestMap(), Delivered(MapLayer::kProps), Hex("92 33 58 39"))));
    EXPECT_EQ(files.log, (std::vector<std::string>{"Map file '0x001234' failed to load.  Attempting to re-bloat.",
                                                   "Map '0x001234' corrupt chunk 'Props Stripped Data'",
                                                   "Map '0x001234' failed to load", "Creating default map"}));
    EXPECT_FALSE(FileArchiveHasStream(nullptr, kFile, 1));
    EXPECT_FALSE(Load(Hex("66 66 76 74 05")));
    EXPECT_TRUE(WasLogged("Map '0x001234' is not a valid riff type"));

    files.log.clear();
    MapLoadByName(u"(null)");
    EXPECT_FALSE(MapIsStandIn());
    EXPECT_TRUE(files.log.empty());
    EXPECT_EQ(MapGetRect(), (Vec4{-3072, -3072, 3072, 3072}));
    EXPECT_FALSE(MapFrameCollect({{0, -2000, -1200}, {0, 0, -100}}, 0.1f).empty());
}

TEST_F(MapLoad, TruncatedLayersDoNotLoad) {
    ASSERT_TRUE(Load(CompileTestMap(kTestMap)));
    const TestBytes expanded = FileLoad(FileIdStreamToName(kFile, 1));
    MsProgress progress;
    using enum MapLayer;
    for (MapLayer layer : {kHeader, kParams, kProps, kCubeMap, kEnvironment, kLight, kShore, kSound, kOccluders}) {
        const TestBytes whole = GetChunk(expanded, MapChunkId(layer, MsForm::kBloated));
        const std::vector<std::u16string> names(4, FileIdToName(31).text);
        auto import = [&](size_t size) {
            // A copy has the exact size, so that reading past its end is detected.
            const TestBytes cut(whole.begin(), whole.begin() + ptrdiff_t(size));
            return MapGetLayer(layer).import(MapCurrent(), {u"map", cut, names, progress});
        };
        for (size_t size = 0; size < whole.size(); size += size < 400 ? 1 : 397)
            ASSERT_FALSE(import(size)) << MapGetLayer(layer).name << ' ' << size;
        ASSERT_TRUE(import(whole.size())) << MapGetLayer(layer).name;
    }
}

TEST_F(MapLoad, NumbersThatPointNowhereFailTheLoad) {
    const TestBytes good = CompileTestMap(kTestMap);
    const struct {
        MapLayer layer;
        ptrdiff_t at;  // negative: from the end
        const char *bytes, *what;
    } kCases[] = {
        {MapLayer::kParams, 5, "0 0 80 3F", "a corner that isn't on a chunk's corner"},
        {MapLayer::kParams, 13, "0 0 0 0", "no width"},
        {MapLayer::kParams, 13, "0 0 40 48", "64 chunks"},
        {MapLayer::kProps, 8, "9 0", "a model's file"},
        {MapLayer::kProps, 10, "0 0 C0 7F", "a place that isn't a number"},
        {MapLayer::kProps, 10, "0 0 0 4C", "a place far away"},
        {MapLayer::kProps, -11, "2 0", "the prop of an id"},
        {MapLayer::kProps, -8, "1", "the reserved byte"},
        {MapLayer::kProps, -5, "2 0", "the prop of a texture"},
        {MapLayer::kCollision, 7, "1 0", "more corners than announced"},
        {MapLayer::kEnvironment, 19, "9 0", "a texture's name"},
        {MapLayer::kEnvironment, -27, "9 0", "the area of a polygon"},
        {MapLayer::kEnvironment, -34, "9 0", "the area of a tag"},
        {MapLayer::kShore, 20, "0 0 C0 7F", "an opacity that isn't a number"},
        {MapLayer::kShore, 28, "FF FF FF FF", "a huge count"},
        {MapLayer::kShore, -9, "1", "the foam's name"},
        {MapLayer::kSound, 9, "9 0", "a sound's name"},
        {MapLayer::kOccluders, 11, "3", "a triangle"},
    };
    for (const auto& damage : kCases) {
        TestBytes chunk = GetChunk(good, Delivered(damage.layer));
        std::ranges::copy(Hex(damage.bytes), (damage.at < 0 ? chunk.end() : chunk.begin()) + damage.at);
        TestBytes file = WithChunk(WithChunk(good, Delivered(damage.layer), chunk), Delivered(MapLayer::kPath), {});
        EXPECT_FALSE(Load(file)) << damage.what;
        const std::string blamed = std::string("corrupt chunk '") + MapGetLayer(damage.layer).name;
        EXPECT_TRUE(std::ranges::any_of(files.log, [&](auto& line) { return line.find(blamed) != line.npos; }))
            << damage.what;
    }
}

TEST_F(MapLoad, AMapFromAServerCannotNameThePlayersFiles) {
    const std::u16string names[] = {FileIdToName(kTestHut).text, u"/etc/hostname", FileIdToName(kTestBridge).text};
    Array<uint8_t> list;
    MapPathWrite(names, list);
    ASSERT_TRUE(Load(WithChunk(SmallestMap(), Delivered(MapLayer::kProps, MapChunk::kDependencies), list)));
    EXPECT_EQ(MapPathImport(GetChunk(FileLoad(FileIdStreamToName(kFile, 1)), 0x21000004)),
              (std::vector<std::u16string>{names[0], {0xFFFF, 0xFFFF}, names[2]}));
}

TEST_F(MapLoad, UnloadingTheOldMapDoesNotAffectTheNewOne) {
    ASSERT_TRUE(Load(SmallestMap()));
    MapFrameCollect(kCamera, 0.1f);
    ASSERT_TRUE(Load(CompileTestMap(kTestMap)));
    MapFrameCollect(kCamera, 0.1f);
    EXPECT_TRUE(MdlGetMaterialVariant());
    EXPECT_EQ(GrDeviceGet(device).haze.back().color, 0xFF102030);

    TestBytes params = GetChunk(SmallestMap(), Delivered(MapLayer::kParams));
    params[24] = 0;  // the oldest format
    ASSERT_TRUE(MapBloatMemory(kFile + 1, WithChunk(SmallestMap(), Delivered(MapLayer::kParams), params)));
    EXPECT_TRUE(MdlGetMaterialVariant());
    MapLoadByName(FileIdToName(kFile + 1));
    EXPECT_FALSE(MdlGetMaterialVariant());
    EXPECT_EQ(MapCurrent().params.FormatVersion(), 1u);
}

TEST_F(MapLoad, AServersRequestsWithoutAMapAreLogged) {
    EXPECT_FALSE(MapPropPlaySequence(1, 2, 0) || MapPropSetTint(1, {}) || MapPropResetTexture(1, 1) ||
                 MapPropSetTextureHook(1, 0, nullptr));
    MapSetPropPathPlane(1, 0, false);
    MapSetSightBlockerState(1, 1);
    MapEnvFade(1, 2, 0);
    MapEnvStartFireworks({});
    MapEnvStopFireworks();
    MapBeginCinematic();
    MapEndCinematic();
    EXPECT_EQ(MapGetCubeMap(1), nullptr);
    EXPECT_EQ(files.log.size(), 10u);
}

}  // namespace
