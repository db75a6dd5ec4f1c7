// What maps look like. The real device draws them.
#include <gtest/gtest.h>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Map/MapObject.h"
#include "Engine/Map/MapOverlay.h"
#include "sample/pack/Content.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/Engine/Map/TestMaps.h"
#include "test/SampleFolder.h"

namespace {

constexpr ImgSize kSize = {128, 128};

testing::AssertionResult IsColor(GrArgb seen, GrArgb wanted) {
    for (int shift : {0, 8, 16})
        if (std::abs(int(seen >> shift & 0xFF) - int(wanted >> shift & 0xFF)) > 10)
            return testing::AssertionFailure() << (std::ostringstream() << std::hex << seen << " for " << wanted).str();
    return testing::AssertionSuccess();
}

class MapScreen {
public:
    explicit MapScreen(GrBackEndKind kind = GrBackEndKind::kDx9, uint32_t lacks = 0) {
        m_device.Reset(CreateRealDevice(kind, kSize));
        GrDeviceApplySettings(m_device);
        if (lacks) GrDeviceClearCaps(m_device, lacks);
        for (const ContentFile& file : ContentFind(SampleFolder() / "content/materials"))
            files.Put(file.id, ContentCompile(file));
        PutTestModels(files);
    }
    ~MapScreen() {
        MapUnload();
        PostProcShutdown();
    }

    void PutTexture(uint32_t id, GrArgb color) {
        TestImage image(kImgArgb8888, {4, 4}, 1);
        std::fill_n(&image.At(0, 0), 16, color);
        Array<uint8_t> bytes;
        ImgTgaWrite(image, bytes);
        files.Put(id, bytes);
    }
    void Load(const std::string& text) {
        MapLoadByName(files.Put(1, CompileTestMap(text)));
        MapSetTerrainBudgetMode(MapTerrainBudget::kAll);
    }
    // Returns the colour in the middle of the picture.
    GrArgb Look(const MapCamera& camera, float seconds = 0) {
        MapFrameRender(camera, seconds);
        return Read();
    }
    GrArgb Read() {
        TestImage picture(kImgArgb8888, kSize, 1);
        GrDeviceReadBackBuffer(m_device, kImgArgb8888, kSize, picture.levels[0]);
        GrDeviceEndFrame(m_device);
        return picture.At(kSize.width / 2, kSize.height / 2);
    }

private:
    Owned<HGrDevice> m_device;

public:
    ModelArchive files;
};

MapCamera LookUpAt(Vec2 place) { return {{place.x, place.y - 100, -200}, {place.x, place.y, -300}}; }
MapCamera LookDownAt(Vec2 place) { return {{place.x, place.y - 300, -500}, {place.x, place.y, -100}}; }

TEST(MapDraw, SkiesFadeIntoEachOtherOnEveryDevice) {
    const std::pair<GrBackEndKind, uint32_t> kDevices[] = {
        {GrBackEndKind::kDx9, 0}, {GrBackEndKind::kDx8, 0}, {GrBackEndKind::kDx9, kGrCapsPixelShaders}};
    for (const auto& [kind, lacks] : kDevices) {
        SCOPED_TRACE(testing::Message() << int(kind) << " without " << lacks);
        MapScreen screen(kind, lacks);
        screen.PutTexture(51, 0xFF0000FF);
        screen.PutTexture(52, 0xFFFF0000);
        screen.PutTexture(53, 0xFF00FF00);
        screen.Load(R"(
            area 0 0 3072 3072
            ground grass 32 4
            weather blue
                sky 51
            weather red
                sky 52
            weather overcast
                sky 52 dome 53 0 0.5
            region red 0 1000 0 1000
            region overcast nowhere tag 2)");
        EXPECT_TRUE(IsColor(screen.Look(LookUpAt({2000, 1000})), 0x0000FF));
        EXPECT_TRUE(IsColor(screen.Look(LookUpAt({500, 1000})), 0xBF0040));
        EXPECT_TRUE(IsColor(screen.Look(LookUpAt({866, 1000})), 0x4000BF));
        MapEnvFade(0, 2, 0);
        EXPECT_TRUE(IsColor(screen.Look(LookUpAt({2000, 1000})), lacks ? 0xFF0000 : 0x00FF00));
    }
}

TEST(MapDraw, LowCloudsHaveHolesWhereHillsRiseThroughThem) {
    MapScreen screen;
    screen.PutTexture(54, 0xFFFF00FF);
    screen.Load(R"(
        area 0 0 3072 6144
        ground grass 32 4
        level 100
        flat 800 2300 700 590
        weather day
            deck 54 600 band 0.1)");
    auto lookDown = [&](Vec2 place) { return screen.Look({{place.x, place.y - 10, -1500}, {place.x, place.y, 0}}); };
    auto green = [](GrArgb color) { return color >> 8 & 0xFF; };
    EXPECT_TRUE(IsColor(lookDown({800, 700}), 0xFF00FF));
    EXPECT_TRUE(IsColor(lookDown({2300, 2300}), 0xFF00FF));
    EXPECT_GT(green(lookDown({800, 2300})), 100u);
}

TEST(MapDraw, DecalsLieOnTheGroundAndOnBridges) {
    MapScreen screen;
    screen.PutTexture(31, 0xFF0000FF);
    screen.Load(
        "area 0 0 3072 3072\nground grass 32 4\nlevel 100\nmodel bridge 22\nprop bridge 1536 1536\nwalkable 500 500");
    const MapCamera atGround = LookDownAt({500, 500}), atDeck = LookDownAt({1536, 1566});
    screen.Look(atGround);
    const GrArgb ground = screen.Look(atGround);

    // A texture whose first quarter is red. This quarter is ahead and to the left while the decal faces north.
    TestImage quarter(kImgArgb8888, {16, 16}, 1);
    for (uint32_t i = 0; i < 256; ++i) quarter.At(i % 16, i / 16) = i % 16 < 8 && i / 16 < 8 ? 0xFFFF0000 : 0;
    Owned texture(GrTextureCreate(quarter, kGrTextureHasOneLevel));
    const MapOverlayLayer layer = {texture, kMapOverlayIsColored | kMapOverlayPulsesOpacity};
    Owned decal(MapOverlayCreateRect({-100, -100, 100, 100}, {&layer, 1}));
    const MapOverlayLayerParam deep = {0, MapOverlayParam::kOpacityDepth, 1};
    MapOverlaySetLayerParams(decal, {&deep, 1});

    MapOverlayUpdate(decal, {550, 450}, {0, 1});
    EXPECT_TRUE(IsColor(screen.Look(atGround), ground));  // the pulse begins at opacity 0
    EXPECT_TRUE(IsColor(screen.Look(atGround, 1), 0xFF0000));
    MapOverlayUpdate(decal, {550, 450}, {0, -1});
    EXPECT_TRUE(IsColor(screen.Look(atGround), ground));

    MapOverlayUpdate(decal, {1586, 1486, 1}, {0, 1});
    EXPECT_TRUE(IsColor(screen.Look(atDeck), 0xFF0000));
    MapOverlayHide(decal);
    const GrArgb deck = screen.Look(atDeck);
    EXPECT_FALSE(IsColor(deck, 0xFF0000));
    MapOverlayShow(decal);
    MapOverlayUpdate(decal, {1586, 1486, 999}, {0, 1});
    EXPECT_TRUE(IsColor(screen.Look(atDeck), deck));
}

TEST(MapDraw, ASinglePictureFromElsewhereIsCompleteAtOnce) {
    MapScreen screen;
    screen.PutTexture(31, 0xFF0000FF);
    screen.Load(kTestMap);
    const MapCamera atHut = {{600, 0, -200}, {600, 600, -200}};
    MapFrameLookThrough(atHut);
    MapRenderView(atHut.eye, atHut.target, kModelUp, nullptr);
    EXPECT_TRUE(IsColor(screen.Read(), 0x0000FF));
}

TEST(MapDraw, FireworksBringTheNightAndTakeItAway) {
    MapScreen screen;
    screen.PutTexture(55, 0xFFFFFFFF);
    screen.Load("area 0 0 3072 3072\nground grass 32 4");
    const MapCamera south = {{1500, 1500, -200}, {1500, 1400, -270}};
    const MapEnvLight day = MapGetEnvLight(MapEnvLightOf::kBase);
    for (int show = 0; show < 2; ++show) {
        const std::u16string white = FileIdToName(55).text;
        MapEnvStartFireworks({{white, white, white, white}, white});
        MapEnvStartFireworks({});
        bool wasLit = false;
        for (int frame = 0; frame < 400 && !wasLit; ++frame) wasLit = (screen.Look(south, 0.3f) & 0xFFFFFF) > 0x202020;
        EXPECT_TRUE(wasLit);
        EXPECT_EQ(MapGetEnvLight(MapEnvLightOf::kHere).ambientIntensity, 0.2f);
        const GrColorBytes foam = MapCurrent().shore.color;
        EXPECT_EQ(std::tuple(foam.blue, foam.green, foam.red), std::tuple(255, 207, 191));
        MapEnvStopFireworks();
        screen.Look(south);
        EXPECT_EQ(MapGetEnvLight(MapEnvLightOf::kHere).ambientIntensity, day.ambientIntensity);
    }
}

TEST(MapDraw, WeatherThatChangesDuringFireworksStaysAfterThem) {
    MapScreen screen;
    screen.Load(R"(
        area 0 0 3072 3072
        ground grass 32 4
        weather day
            light 99B2CC 0.5 FFFFFF 0.9
        weather dusk
            light 99B2CC 0.3 FFFFFF 0.4
        region dusk nowhere tag 2
        region day nowhere tag 3)");
    auto ambient = [&] {
        screen.Look(LookUpAt({500, 500}));
        return MapGetEnvLight(MapEnvLightOf::kHere).ambientIntensity;
    };
    MapEnvFade(0, 2, 0);
    EXPECT_NEAR(ambient(), 0.3f, 0.01f);
    MapEnvStartFireworks({});
    MapEnvFade(0, 3, 0);
    EXPECT_NEAR(ambient(), 0.2f, 0.01f) << "it must stay night during the show";
    MapEnvStopFireworks();
    EXPECT_NEAR(ambient(), 0.5f, 0.01f);
}

TEST(MapDraw, DevelopersSeeWhatIsVisibleOverTheSky) {
    MapScreen screen;
    screen.Load("area 0 0 3072 3072\nground grass 32 4");
    screen.files.log.clear();
    MapSetPref(MapPref::kShowVisibility, 1);
    for (int frame = 0; frame < 2; ++frame) screen.Look(LookUpAt({500, 500}));
    MapSetPref(MapPref::kShowVisibility, 0);
    EXPECT_EQ(screen.files.log, std::vector<std::string>());
}

}  // namespace
