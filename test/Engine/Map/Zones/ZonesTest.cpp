#include <gtest/gtest.h>

#include "Base/rtl/Crc.h"
#include "Engine/Map/Zones/ZnAtlas.h"
#include "Engine/Map/Zones/ZnNoise.h"
#include "sample/pack/Model.h"
#include "sample/pack/Terrain.h"
#include "test/Engine/Map/Zones/TestZones.h"
#include "test/Engine/Model/ModelArchive.h"

using namespace IZones;

namespace {

class Zones : public testing::Test {
protected:
    ~Zones() override { ZnSetDetailLevel(1); }
    ModelArchive archive;
};

uint32_t Crc(ByteCursor bytes) { return CrcCompute(0, bytes.data(), bytes.size()); }

testing::AssertionResult StandsAt(const Instance& plant, Vec2 place, float scale = 1) {
    if (std::hypot(plant.position.x - place.x, plant.position.y - place.y) < 0.01 &&
        std::abs(plant.scale - scale) < 1e-5)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << plant.position.x << " " << plant.position.y << " " << plant.scale;
}

TEST_F(Zones, TheSmallestLayerHasTheKnownBytesAndPlants) {
    EXPECT_EQ(Crc(BytesOf(ZonesCompile(kSmallestZones).bytes)), 0xF89A4F1B);
    TestZones zones(kSmallestZones);
    EXPECT_EQ(Crc(zones.expanded), 0x65889C1Bu);

    zones.Update({1500, 1500, -300});
    EXPECT_EQ(zones.Plants(3).size(), 22u);
    const Window<Cell>& posts = zones.layer->grids[3];
    EXPECT_TRUE(StandsAt(posts.Find(0, 0)->instances.at(0), {445.19f, 457.53f}, 1.048f));
    EXPECT_TRUE(StandsAt(posts.Find(1, 0)->instances.at(0), {1310.12f, 732.60f}, 0.884f));
    EXPECT_TRUE(StandsAt(posts.Find(1, 0)->instances.at(1), {1311.89f, 541.36f}, 1.016f));
    EXPECT_EQ(posts.Find(0, 0)->instances.at(0).position.z, -100);

    EXPECT_EQ(zones.Plants(0).size(), 1598u);
    const Cell& grass = *zones.layer->grids[0].Find(3, 3);
    EXPECT_EQ(grass.filledSlots, 1 << 2);
    EXPECT_TRUE(StandsAt(grass.instances.at(0), {342.33f, 331.75f}));
}

TEST(ZoneRules, NoiseLevelsAndShapesKeepTheirOddities) {
    EXPECT_NEAR(Noise(7 ^ -3, 7 ^ 5, 0.5f), 0.9051, 1e-6);
    EXPECT_NEAR(Noise(7 ^ -3, 7 ^ 5, 0.125f), 0.33293, 1e-5);
    EXPECT_EQ(LevelOfRadius(9.59f), 0u);
    EXPECT_EQ(LevelOfRadius(9.6f), 1u);
    EXPECT_EQ(LevelOfRadius(76.8f), 4u);

    const Vec2 concave[] = {{2250, -60}, {470, -1980}, {-750, 860}, {880, 360}, {2850, 420}, {1650, 10}};
    EXPECT_TRUE(ZoneShape(concave).ContainsPoint({2800, -180}));
    EXPECT_FALSE(ZoneShape(concave).ContainsPoint({1000, 700}));
}

TEST_F(Zones, PlantsKeepToTheirZoneAndAwayFromLargerOnes) {
    TestZones zones(R"(
        growth wood
            group 80 density 3 clear 250
            plant 30021
            group 5 density 9
            plant 30022
        zone wood 3 0  100 100  2900 100  2900 1500  1500 1500  1500 2900  100 2900)");
    zones.Update({1500, 1500, -300});
    ASSERT_GT(zones.Plants(4).size(), 5u);
    ASSERT_GT(zones.Plants(0).size(), 1500u);
    uint32_t crowded = 0;
    for (const Instance* grass : zones.Plants(0)) {
        auto [x, y, z] = grass->position;
        EXPECT_TRUE(x > 104 && y > 104 && x < 2896 && y < 2896 && (x < 1520 || y < 1520)) << x << " " << y;
        // Skips grass near the border of two cells, because it may belong to either.
        if (int(x / 1536) != int((x - 20) / 1536) || int(y / 1536) != int((y - 20) / 1536)) continue;
        for (const Instance& tree : zones.layer->grids[4].Find(int(x / 1536), int(y / 1536))->instances)
            crowded += std::hypot(x - tree.position.x, y - tree.position.y) < 255;
    }
    EXPECT_EQ(crowded, 0u);
}

TEST_F(Zones, FlagsChooseTheGround) {
    // From the west: deep water, a shore, a barren plain, a cliff, a lush plateau.
    const Vec4 rect = {0, 0, 3072, 3072};
    TerrainLayer land = TerrainCompile(
        "ground plain 1 4\nground barren 2 6\nground lush 3 68\nlevel 100\n"
        "ridge 400 900 2300 -900 2300 4000\ncoast 600 300 700 4000 700 -900\n"
        "cover barren box 1200 0 1700 3072\ncover lush box 2750 0 3072 3072\n",
        rect);
    const struct {
        const char* flags;
        bool (*holds)(const Instance& plant, float ground, float slope, const std::string& type);
    } cases[] = {
        {"", [](auto& plant, float ground, float,
                auto& type) { return ground < -15 && type != "barren" && plant.up == kModelUp; }},
        {"floats", [](auto& plant, float ground, float, auto&) { return ground >= 0 && plant.position.z == 0; }},
        {"below", [](auto& plant, float ground, float, auto&) { return ground >= 0 && plant.position.z > 0; }},
        {"deep", [](auto&, float ground, float, auto&) { return ground >= 120; }},
        {"lush", [](auto&, float, float, auto& type) { return type == "lush"; }},
        {"gentle", [](auto&, float, float slope, auto&) { return slope < 30.5f; }},
        {"cliffs", [](auto& plant, float, float slope,
                      auto&) { return slope > 59.5f && plant.forward.x * (plant.position.x - 2300) > -96; }},
        {"tilts", [](auto& plant, float, float slope,
                     auto&) { return std::abs(-plant.up.z - std::cos(slope * kMathDegree)) < 0.01f; }},
    };
    for (const auto& [flags, holds] : cases) {
        TestZones zones(std::string("growth g\ngroup 5\nplant 30022 ") + flags +
                        "\nzone g 1 0  9 9  9 3060  3060 3060  3060 9");
        MsProgress progress;
        Array<uint8_t> expanded;
        ASSERT_TRUE(TrnDataBloatRun(zones.params, BytesOf(land.bytes), progress, expanded));
        const std::u16string textures[] = {u"a", u"b", u"c"};
        zones.terrain = TrnImport(zones.params, expanded, textures, progress);
        ASSERT_TRUE(zones.terrain && zones.Import());
        zones.Update({1500, 1500, -300});
        EXPECT_GT(zones.Plants(0).size(), 20u) << flags;
        for (const Instance* plant : zones.Plants(0)) {
            Vec2 place = {plant->position.x, plant->position.y};
            float slope = std::acos(-MathVec3Normalize(TrnQueryNormal(*zones.terrain, place)).z) / kMathDegree;
            ASSERT_TRUE(holds(*plant, land.GroundZ(place), slope, land.GroundName(place))) << flags << " " << place.x;
        }
    }
}

constexpr Vec4 kWide = {-30720, -30720, 30720, 30720};
constexpr char kWideZones[] = R"(
    growth wild
        group 100 density 0.3 clear 300
        plant 30021
        plant 30023 passable
        group 20 density 0.02
        plant 30021
        group 5 density 0.1
        plant 30022
    zone wild 9 0  -20000 -9000  -20000 9000  20000 9000  20000 -9000)";

TEST_F(Zones, WindowsFollowTheEyeAndBringBackTheSamePlants) {
    TestZones zones(kWideZones, kWide);
    auto places = [&] {
        std::vector<Vec3> all;
        for (uint32_t level = 0; level < kLevels; ++level)
            for (const Instance* plant : zones.Plants(level)) all.push_back(plant->position);
        return all;
    };
    const Grids& grids = zones.layer->grids;
    zones.Update({-500, 700, 0});
    EXPECT_EQ(grids[0].Rect(), (CellRect{-32, -20, 16, 28}));
    EXPECT_EQ(grids[1].Rect().x0, -27);
    EXPECT_FALSE(ZnIsJump(zones.layer.get(), {-280, 700, 0}));
    zones.Update({-280, 700, 0});
    EXPECT_EQ(grids[0].Rect(), (CellRect{-24, -20, 24, 28}));
    EXPECT_EQ(grids[1].Rect().x0, -26);
    EXPECT_EQ(grids[4].Rect(), (CellRect{-12, -11, 10, 11}));

    zones.Update({100, 100, 0});
    std::vector<Vec3> first = places();
    EXPECT_TRUE(ZnIsJump(zones.layer.get(), {3400, 100, 0}));
    for (Vec3 eye : {Vec3{2000, 900}, {4000, -2000}, {1e9f, 0}, {NAN, 0}, {-29000, 30000}, {-1500, 100}, {100, 100}})
        zones.Update(eye);
    EXPECT_EQ(places(), first);

    ZnSetDetailLevel(2);
    zones.Update({500, 100, 0});
    EXPECT_EQ(grids[0].Rect().x1, 4 + 24);
    zones.Import();
    zones.Update({500, 100, 0});
    EXPECT_EQ(zones.layer->grids[0].Rect().x1, 4 + 84);
}

TEST_F(Zones, ListsThePlantsThatTheVisibilityBitsShow) {
    TestZones zones(
        "growth g\ngroup 20 spread rows\nplant 30021\nzone g 1 0  11000 15000  11000 16000  12500 16000  12500 15000",
        {0, 0, 30720, 30720});
    std::ranges::fill(zones.seen, 0);
    std::ranges::fill(zones.mirrored, 0);
    zones.Update({15000, 15000, 0});
    EXPECT_TRUE(zones.layer->visible[0].instances.empty());

    zones.mirrored[95 * 7 + 94 / 32] = 1u << 94 % 32;
    zones.Update({15000, 15000, 0});
    EXPECT_TRUE(zones.layer->visible[0].instances.empty());
    ASSERT_EQ(zones.layer->visible[1].instances.size(), 5u);
    EXPECT_EQ(zones.layer->visible[1].instances[0], &zones.layer->grids[2].Find(30, 40)->instances[0]);
}

TEST_F(Zones, CollectsEachPlantOnceWhateverTheDetailLevel) {
    archive.Put(30021, BytesOf(ModelCompile("material m 5\nuse m\nbox 0 0 0 9 9 9\nbounds 50 600 0\ntrunk 20 90")));
    auto collect = [&] {
        TestZones zones(kWideZones, kWide);
        std::vector<std::array<float, 3>> all;
        for (const ZnPlacement& plant : ZnCollectPlacements(zones.layer.get(), 2, true))
            all.push_back({plant.position.x, plant.position.y, plant.collisionRadius});
        const ModelInfo& info = zones.layer->models.begin()->second;
        EXPECT_EQ(info.height, 90);
        EXPECT_NEAR(info.impostorDistance, 4072.6, 0.05);

        zones.Update({0, 0, 0});  // of the plants in sight, exactly those that block the way have been collected
        for (const Instance* tree : zones.Plants(4))
            EXPECT_EQ(std::ranges::count(all, std::array{tree->position.x, tree->position.y, 20.0f}),
                      !tree->kind->flags);
        return all;
    };
    auto plain = collect();
    EXPECT_GT(plain.size(), 200u);
    ZnSetDetailLevel(2);
    EXPECT_EQ(collect(), plain);

    TestZones posts(std::string(kSmallestZones).replace(std::string(kSmallestZones).find("30021"), 5, "30029"));
    EXPECT_EQ(ZnCollectPlacements(posts.layer.get(), 1, true).size(), 0u);
    EXPECT_EQ(ZnCollectPlacements(posts.layer.get(), 1, false).size(), 22u);
    ZnSetTerrain(posts.layer.get(), nullptr);
    EXPECT_EQ(ZnCollectPlacements(posts.layer.get(), 1, false).size(), 0u);
}

TEST_F(Zones, DamagedDataIsRefusedOrHarmless) {
    const ZonesLayer good = ZonesCompile(kSmallestZones);
    for (size_t size = 0; size < good.bytes.size(); ++size)
        EXPECT_FALSE(TestZones(ZonesLayer{good.bytes.substr(0, size), good.models}).layer) << size;
    EXPECT_FALSE(TestZones(ZonesLayer{good.bytes, {30021}}).layer);

    for (size_t at = 0; at + 4 <= good.bytes.size(); ++at) {
        TestZones zones(ZonesLayer{std::string(good.bytes).replace(at, 4, 4, '\xFF'), good.models});
        if (zones.layer) zones.Update({-1500, 500, 0});
    }

    TestZones zones(good);
    const Array<uint8_t> expanded = zones.expanded;
    const std::tuple<const char*, uint32_t, uint8_t> damages[] = {
        {"negative size", 40, 0xC2},   {"variation", 64, 0x3F},    {"distribution", 69, 5},
        {"entries of a group", 71, 2}, {"name of a slot", 101, 2}, {"definition", 115, 2},
        {"corners", 124, 2},           {"far corner", 131, 0x4B},  {"coverage offset", 160, 1},
        {"coverage width", 172, 16},
    };
    for (auto [name, at, value] : damages) {
        zones.expanded = expanded;
        zones.expanded[at] = value;
        EXPECT_FALSE(zones.Import()) << name;
    }
}

TEST(ZoneAtlas, PacksPicturesByHalving) {
    auto pack = [](std::vector<uint32_t> classes) {
        AtlasLayout layout = ZnAtlasPack(classes);
        std::vector<uint32_t> numbers = {layout.size.width, layout.size.height};
        for (ImgPoint place : layout.places) numbers.insert(numbers.end(), {place.x, place.y});
        return numbers;
    };
    EXPECT_EQ(pack({5, 2, 2, 0, 3}), (std::vector<uint32_t>{64, 64, 0, 32, 0, 16, 16, 0, 0, 0, 32, 0}));
    EXPECT_EQ(pack({6, 5, 4, 4}), (std::vector<uint32_t>{128, 64, 64, 0, 0, 32, 32, 0, 0, 0}));
    EXPECT_EQ(pack(std::vector<uint32_t>(16, 12))[2], 1536u);
    EXPECT_EQ(std::ranges::count(pack(std::vector<uint32_t>(17, 12)), 0u), 34);
}

TEST(ZoneFade, APlantInTheWayFadesAfterAWhileAndComesBack) {
    Instance plant = {};
    std::vector<float> alphas;
    for (int frame = 1; frame <= 13; ++frame) {
        ZnFadeForView(plant, frame <= 10, 0.25f);
        alphas.push_back(plant.alpha);
    }
    EXPECT_EQ(alphas, (std::vector<float>{1, 1, 1, 1, 1, 1, 0.5f, 0.2f, 0.2f, 0.2f, 0.2f, 0.2f, 1}));
}

}  // namespace
