#include <gtest/gtest.h>

#include "Engine/Map/Environment/EnvClouds.h"
#include "Engine/Map/Environment/EnvFireworks.h"
#include "Engine/Map/Environment/EnvLight.h"
#include "Engine/Model/MdlAnim.h"
#include "sample/pack/MapSource.h"
#include "test/Engine/Model/ModelArchive.h"

namespace {

constexpr Vec4 kRect = {-3072, -3072, 3072, 3072};

class Weather {
public:
    explicit Weather(const std::string& text) {
        const MapLayerOut layer = MapWriteWeather(MapParse("area -3072 -3072 3072 3072\n" + text, {}));
        std::vector<std::u16string> names;
        for (uint32_t file : layer.files) names.push_back(FileIdToName(file).text);
        env = EnvImport(kRect, layer.bytes, names, nullptr);
    }
    ~Weather() { EnvDestroy(env); }

    const EnvSettings& At(float x, float y, float seconds = 0) {
        EnvUpdate(*env, seconds, {x, y, 0}, {0, 1, 0});
        return EnvGetCurrent(*env);
    }

    EnvLayer* env;
};

constexpr char kWeathers[] = R"(
    weather base
        haze 808080 5000 15000
        grade glow 0.5
    weather near
        haze FFFFFF 1000 15000
    weather far
        haze FFFFFF 3000 15000
        water 102030 0.5 level 40 kind 3 slopes 9
)";

TEST(Env, AreasAreBlendedByWhereTheViewerStands) {
    const struct {
        const char* regions;
        Vec2 viewer;
        float hazeStart;
    } kCases[] = {
        {"region near 0 0 1000 2000", {1500, 0}, 2666.67f},
        {"region near 0 0 1000 2000", {0, -999}, 1000},
        {"region near 0 0 1000 2000", {2001, 0}, 5000},
        {"region near 0 0 1000 1000", {1000, 0}, 1000},
        // The weights are 0.75 and 0.5. Together they exceed 1, so the base weather has no effect.
        {"region near 0 0 0 1000\nregion far 0 500 0 1000", {500, 0}, 1800},
        {"region near edge 200  0 0  2000 0  2000 2000  0 2000", {100, 1000}, 4000},
        {"region near edge 0  0 0  2000 0  2000 2000", {1900, 10}, 1000},
        {"region near edge 0  0 0  2000 0  2000 2000", {500, 1000}, 5000},
        {"region near 0 0 1000 2000 nowhere tag 1", {0, 0}, 5000},
    };
    for (const auto& wanted : kCases) {
        Weather weather(std::string(kWeathers) + wanted.regions);
        const EnvSettings& settings = weather.At(wanted.viewer.x, wanted.viewer.y);
        EXPECT_NEAR(settings.haze.start, wanted.hazeStart, 0.1) << wanted.regions;
        EXPECT_EQ(settings.grading.amount, 0.5f);
    }
}

TEST(Env, ColoursAreRoundedAndTheStrongestAreaSetsWhatCannotBeBlended) {
    Weather weather(std::string(kWeathers) + "region far 0 0 1000 2000");
    EXPECT_EQ(weather.At(1500, 0).haze.color.red, 202);
    const EnvWaterSettings& water = weather.At(2000, 0).water;  // on the area's rim, where its weight is 0
    EXPECT_EQ(std::tuple(water.level, water.kind, water.textures[1]), std::tuple(40, 3u, FileIdToName(9).text));
    EXPECT_EQ(weather.At(2100, 0).water.kind, 1u);
}

TEST(Env, TheServerGivesOneAreasWeatherToAnother) {
    ModelArchive files;
    Weather weather(std::string(kWeathers) + "region near 0 0 500 500 tag 1\nregion far nowhere tag 2");
    EnvFade(*weather.env, 1, 77);
    EXPECT_EQ(files.log, std::vector<std::string>{"EnvFade() could not find tagged environment 77"});
    EXPECT_EQ(weather.At(0, 0).haze.start, 1000);

    EnvFade(*weather.env, 1, 2);
    EXPECT_EQ(weather.At(0, 0).haze.start, 3000);
    EXPECT_EQ(weather.At(0, 0).water.level, 0);  // the area still sets only its haze
    EXPECT_EQ(weather.At(900, 0).haze.start, 5000);
    EnvFade(*weather.env, 77, 2);
    EXPECT_EQ(weather.At(900, 0).water.level, 40);
}

TEST(Env, TheWindReachesTheModels) {
    Weather gusty("weather day\nwind 0 500 gust 0.25");
    gusty.At(0, 0, 0.5f);
    EXPECT_NEAR(MdlGetWind().x, 88.49, 2);
    EXPECT_NEAR(MdlGetWind().y, 492.11, 2.5);
    constexpr float kWeek = 604'800;
    gusty.At(0, 0, kWeek);
    const float before = MdlGetWind().x;
    gusty.At(0, 0, 0.01f);
    EXPECT_NE(MdlGetWind().x, before);

    Weather steady("weather day\nwind 0 500");
    steady.At(0, 0);
    EXPECT_NEAR(MdlGetWind().x, 0, 0.1);
    EXPECT_NEAR(MdlGetWind().y, 500, 2.5);
}

TEST(EnvSources, TheTwoStrongestStayAndEveryChangeOfThemIsNoticed) {
    EnvSources sources;
    auto choose = [&](std::initializer_list<EnvSourceWeight> all) {
        sources.Clear();
        for (const auto& [index, weight] : all) sources.AddWeight(index, weight);
        return sources.KeepStrongestTwo();
    };
    EXPECT_TRUE(choose({{kEnvBase, 1}}));
    EXPECT_TRUE(choose({{kEnvBase, 0.4f}, {3, 0.6f}}));
    EXPECT_FALSE(choose({{3, 0.7f}, {kEnvBase, 0.3f}}));
    EXPECT_TRUE(choose({{3, 1}}));
    EXPECT_TRUE(choose({{1, 0.2f}, {3, 0.3f}, {0, 0.25f}, {0, 0.25f}}));
    ASSERT_EQ(sources.Get().size(), 2u);
    EXPECT_EQ(sources.Get()[0].index, 0);
    EXPECT_FLOAT_EQ(sources.Get()[1].weight, 0.375f);
}

TEST(EnvClouds, ThinOutOverHillsAndNearTheViewer) {
    const EnvCloudSettings deck = {.opacity = 1, .hillFadeRange = 0.25f, .height = 1600};
    EXPECT_EQ(EnvCloudsAlphaAboveHill(deck, 700), 255);
    EXPECT_EQ(EnvCloudsAlphaAboveHill(deck, 1000), 191);
    EXPECT_EQ(EnvCloudsAlphaAboveHill(deck, 1600), 0);
    EXPECT_EQ(EnvCloudsAlphaSeenFrom(deck, 1500, 1), 10);
}

TEST(EnvLight, FacesAreLitFromAbove) {
    const Vec3 direction = EnvFillDirection({1, 0, 0});
    EXPECT_NEAR(direction.x, -0.5, 0.005);
    EXPECT_NEAR(direction.z, 0.866, 0.005);
}

TEST(EnvFireworks, StarsFadeInHoldAndFadeOut) {
    for (const auto& [age, brightness] : {std::pair(0.1f, 0.5f), {0.6f, 1}, {1, 1 - 0.1f / 0.6f}, {2, 0}})
        EXPECT_NEAR((FireworkParticle{.hold = 0.3f, .age = age}.Brightness()), brightness, 1e-5);
}

}  // namespace
