#include <gtest/gtest.h>

#include "Base/rtl/Random.h"
#include "Engine/Map/Layers/CubeMap.h"
#include "Engine/Map/Layers/MapCollision.h"
#include "Engine/Map/Layers/MapLocations.h"
#include "Engine/Map/Layers/MapMission.h"
#include "Engine/Map/Layers/MapParamsLayer.h"
#include "Engine/Map/Layers/MapSound.h"
#include "Engine/Map/Layers/MapVisData.h"
#include "Engine/Map/Layers/Occluders.h"
#include "Engine/Map/Layers/Shore.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

TEST(MapParams, ANewMapLiesAroundTheOrigin) {
    EXPECT_EQ(MapParamsCreate({9216, 3072}).rect, (Vec4{-3072, 0, 6144, 3072}));
}

TEST(MapMission, AListThatDoesNotFitIsSkipped) {
    TestBytes bytes = Hex("20 0 1 40 A");
    bytes.resize(29);
    for (uint8_t byte : Hex("FF FF  1 0 FB FF FF FF 6 0 0 0 81 7 0 0 0")) bytes.push_back(byte);
    MapMission mission;
    ASSERT_TRUE(MapMissionImport(mission, bytes));
    EXPECT_TRUE(mission.lists[0].empty() && mission.lists[2].empty());
    const MapMissionPoint& point = mission.lists[1].at(0);
    EXPECT_EQ(std::tuple(point.x, point.y, point.value), std::tuple(-5, 6, 7u));
    EXPECT_NEAR(point.heading, -3.14159, 1e-4);
}

TEST(MapVisData, DecodesRunsAndRefusesDamagedData) {
    ModelArchive files;
    auto import = [](const std::string& offset, const std::string& codes) {
        TestBytes bytes = Hex("56 49 53 44 0 0 0 0 F0 0 0 0 0 0 0 0 " + offset + " 0 0 0  0 0 FA C3 0 0 0 C0 " + codes);
        bytes[12] = uint8_t(bytes.size() - 16);
        return MapVisDataImport({{0, 0, 3072, 3072}}, bytes);
    };
    float tops[kMapVisDataCellsPerChunk] = {0, -600};
    MapVisDataDecode(import("4", "5 5 3 0 0 F9").value(), 0, 0, tops);
    EXPECT_TRUE(std::ranges::equal(std::span(tops, 6), std::array{-510, -600, -510, -510, -510, 0}));
    EXPECT_FALSE(import("4", "5 5 3 0 0 FA"));
    EXPECT_FALSE(import("4", "5 5 3 0 0 F8"));
    EXPECT_FALSE(import("40", "5 5 3 0 0 F9"));
}

TEST(MapCollision, PortalsRunToTheNextCornerEvenOfTheNextWall) {
    const MapCollision walls = {{{{0, 0}, 1}, {{1, 0}, 0}, {{2, 0}, 2}}, {{{3, 0}, 0}, {{4, 0}, 1}}};
    std::vector<PathingRecord> records;
    std::vector<Vec2> ends;
    CollisionAppendObstacles(walls, records, ends);
    std::vector<std::pair<int, int>> found;
    for (const PathingRecord& record : records) found.emplace_back(record.flags, uint16_t(record.portalId));
    EXPECT_EQ(found, (decltype(found){{0xC, 0x8000}, {0, 0}, {0x16, 0x8001}, {0, 0}, {0xE, 0x8002}}));
    EXPECT_EQ(ends, (std::vector<Vec2>{{0, 0}, {1, 0}, {2, 0}, {3, 0}}));
}

TEST(MapLocations, AreExpandedAndRead) {
    Array<uint8_t> expanded, refused;
    ASSERT_TRUE(LocationsBloat(Hex("F8 23 9 9 0 0 0 0  1 1 0  0 0 80 3F 0 0 0 40 40 0 1  FF"), expanded));
    MapLocations locations;
    ASSERT_TRUE(LocationsImport(locations, expanded));
    const MapLocation& location = locations[1].at(0);
    EXPECT_EQ(std::tuple(location.x, location.y, location.value), std::tuple(1, 2, 255.99609375f));
    EXPECT_NEAR(location.heading, 1.5708, 1e-4);
    EXPECT_FALSE(LocationsBloat(Hex("F8 23 9 9 0 0 0 0  2 0 0 FF"), refused));
}

TEST(CubeMap, TheNearestIsMirroredEvenWhereItsPictureIsDamaged) {
    ModelArchive files;
    Array<uint8_t> bytes;
    MsWriter out(bytes);
    out.U32(kCubeMapMagic).U32(2).U8(0).U16(3);
    for (float x : {0, 100, 100}) out.U32(1).Put(Vec3{x, 0, 0}).U32(1).U8(0);
    out.U8(255);
    CubeMapLayer layer, empty;
    ASSERT_TRUE(CubeMapImport(layer, bytes));
    EXPECT_EQ(files.log.at(0), "Failed to load cubeMap sample cube texture data.");
    EXPECT_EQ(CubeMapGetForPoint(layer, {60, 0, 0}), layer.samples[1].texture);
    EXPECT_TRUE(Owned(CubeMapGet(layer, 1)) && !CubeMapGet(layer, 2) && !CubeMapGet(empty, 1));
    HGrTextureCube grey = CubeMapGetForPoint(empty, {});
    EXPECT_TRUE(grey && grey == CubeMapGetForPoint(empty, {}));
}

TEST(Occluders, TheTreeFindsJustThoseWithinReach) {
    std::vector<Vec3> places = {{20000, 0, 0}};
    while (places.size() < 500) places.push_back({RandomRange(-6e4, 6e4), RandomRange(-6e4, 6e4), 0});
    Array<uint8_t> bytes;
    MsWriter out(bytes);
    out.U32(kOccludersMagic).U32(1).U8(0).U16(places.size());
    for (const Vec3& place : places) out.U8(4).U32(0).Put(GrQuad{{place, place, place, place}});
    out.U8(255);
    OccludersLayer layer;
    ASSERT_TRUE(OccludersImport(layer, bytes));
    for (const Vec3& camera : {Vec3{}, {5e4, -3e4, 900}}) {
        auto isNear = [&](const Vec3& place) { return Vec3LengthSquared(place - camera) <= 4e8f; };
        const std::vector<GrQuad> found = OccludersCollect(layer, camera);
        EXPECT_EQ(std::ssize(found), std::ranges::count_if(places, isNear));
        for (const GrQuad& quad : found) EXPECT_TRUE(isNear(quad.corners[0]));
    }
}

TEST(Shore, WavesComeInTurnAndAreNeverDarkerThanBlack) {
    const std::tuple<float, bool, float, int> kCases[] = {
        {0.25f, false, -0.24870f, 127}, {0.25f, true, -0.01838f, 162}, {0, false, 0.0625f, 229}};
    for (const auto& [frequency, isSecond, offset, alpha] : kCases) {
        EXPECT_NEAR(ShoreWaveAt(1, frequency, isSecond).offset, offset, 1e-4);
        EXPECT_EQ(ShoreWaveAt(1, frequency, isSecond).alpha, alpha);
    }
    ShoreLayer layer;
    ShoreSetLight(layer, {0, 0, -1}, {255, 255, 255}, 1, {}, 0);
    EXPECT_EQ(layer.color.red, 0);
}

TEST(Shore, AStripLiesOnTheLeftAndIsCutIntoCells) {
    const ShoreChain chain = {false, -9, 0.5f,     0, {{2900, 100}, {3020, 100}, {3140, 100}, {3260, 100}},
                              {},    {}, {140, 70}};
    const ShoreStrip first = ShoreBuildStrip(chain, {0, 0, 3072, 3072}),
                     second = ShoreBuildStrip(chain, {3072, 0, 6144, 3072});
    ASSERT_EQ(std::pair(first.vertices.size(), second.vertices.size()), std::pair(size_t(6), size_t(4)));
    EXPECT_EQ(first.indices, (std::vector<uint16_t>{0, 3, 1, 0, 2, 3, 2, 5, 3, 2, 4, 5}));
    EXPECT_EQ(first.vertices[0].position, (Vec3{2900, 160, -5}));
    EXPECT_EQ(first.vertices[1].position, (Vec3{2900, 100, -10}));
    EXPECT_NEAR(first.vertices[3].coords.x, 1, 0.005);
    EXPECT_EQ(first.vertices[5].position, second.vertices[1].position);
    // The strip of waves fades out at both ends of the shore, but not where two cells meet.
    EXPECT_EQ(std::tuple(first.vertices[1].color >> 24, first.vertices[5].color >> 24, second.vertices[3].color >> 24),
              std::tuple(0u, 127u, 0u));
}

std::map<int32_t, float> Weights(const MapSoundMixer& mixer) {
    std::map<int32_t, float> weights;
    for (const MapSoundMixer::Entry& entry : mixer.Entries()) weights[entry.key] = std::round(entry.weight * 1000);
    return weights;
}
MapSoundZone Zone(float x, float inner, float middle, float outer) {
    return {u"background", u"exclusive", {x, 0}, inner * inner, outer * outer, middle * middle};
}

TEST(MapSound, ZonesAndTheMapShareTheWeight) {
    using Thousandths = std::map<int32_t, float>;
    SoundLayer layer = {Zone(0, 0, 0, 0),
                        {Zone(0, 100, 200, 400), Zone(2000, 100, 100, 100), Zone(2150, 10, 200, 200)}};
    const std::tuple<float, Thousandths, Thousandths> kCases[] = {
        {50, {{0, 1000}}, {{0, 1000}}},
        {150, {{-1, 83}, {0, 917}}, {{0, 583}}},
        {300, {{-1, 533}, {0, 467}}, {{-1, 417}}},
        {900, {{-1, 1000}}, {{-1, 1000}}},
        {1900, {{1, 1000}}, {{1, 1000}}},            // on the rim of a zone without a transition
        {2100, {{1, 1000}, {2, 940}}, {{1, 1000}}},  // the listener is in the inner ring of the farther zone
    };
    for (const auto& [x, background, exclusive] : kCases) {
        MapSoundUpdate(layer, {x, 0});
        EXPECT_EQ(Weights(layer.background), background) << x;
        EXPECT_EQ(Weights(layer.exclusive), exclusive) << x;
    }
    MapSoundEnable(layer, false, true);
    MapSoundUpdate(layer, {50, 0});
    EXPECT_TRUE(layer.exclusive.Entries().empty() && !layer.background.Entries().empty());
}

TEST(MapSound, LeavingOneOfManyZonesCutsOffNoOther) {
    SoundLayer layer = {{}, {Zone(-50, 50, 50, 55)}};
    for (float x : {100, 200, 300, 400, 500}) layer.zones.push_back(Zone(x, 1, 1, 1000));
    MapSoundUpdate(layer, {0, 0});
    MapSoundUpdate(layer, {10, 0});
    std::vector<int32_t> playing;
    for (const MapSoundMixer::Entry& entry : layer.background.Entries()) playing.push_back(entry.key);
    EXPECT_EQ(playing, (std::vector{1, 2, 3, 4}));
}

}  // namespace
