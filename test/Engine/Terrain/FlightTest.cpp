// The real device draws the ground without a display. To see the pictures, set QM_PICTURES to a folder.

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Image/Color.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/Engine/Terrain/TerrainStage.h"
#include "test/PackedContent.h"

namespace {

constexpr GrArgb kBackground = 0xFFFF00FF;  // no ground has this colour
const char* const kPictures = getenv("QM_PICTURES");
const ImgSize kSize = kPictures ? ImgSize{960, 600} : ImgSize{320, 200};

struct View {
    Vec3 eye, target;
};
constexpr View kSquare = {{-350, -1350, -520}, {300, -300, -230}};
constexpr View kShore = {{-1500, -4700, -420}, {-300, -2900, -60}};

using Picture = std::vector<GrArgb>;

// Returns the average difference of the colour channels.
float Difference(const Picture& a, const Picture& b) {
    float sum = 0;
    for (size_t i = 0; i < a.size(); ++i)
        for (auto channel : {ImgRedOf, ImgGreenOf, ImgBlueOf})
            sum += std::abs(float(channel(a[i])) - float(channel(b[i])));
    return sum / float(3 * a.size());
}

class Flight {
public:
    Flight(GrBackEndKind kind, int32_t detail, uint32_t lostCaps = 0, uint32_t flags = 0) {
        static const TerrainShadowCaster kCasters[] = {{{350, -150}, {120, 80}, 0, 200, 0.4f},
                                                       {{-350, -500}, {110, 110}, 120, 380, 0, true}};
        static const TerrainLayer kLayer = TerrainCompile(kCoast, kCoastRect, kCasters);
        m_device.Reset(CreateRealDevice(kind, kSize));
        GrDeviceApplySettings(m_device);
        if (lostCaps) GrDeviceClearCaps(m_device, lostCaps);

        m_sun.Reset(GrLightCreate(GrLightKind::kDirectional, {200, 232, 255}, 1.1f));
        GrLightSetDirection(m_sun, TrnLightDirection(0.576f));
        GrLightSetSecondaryColor(m_sun, {215, 185, 165}, 0.62f);
        m_sky.Reset(GrTextureCubeCreateSolid(0xFF7090C0, 0));
        s_sky = m_sky;

        TrnSetPref(TrnPref::kDetail, detail);
        terrain = LoadTerrain(kLayer, flags);
        TrnSetCubeMapSource(*terrain, [](const Vec3&) { return s_sky; });
        TrnSetPref(TrnPref::kDetail, 2);
    }

    // Draws a frame. The terrain does only the work for which a frame has time.
    Picture Draw(const View& view, const std::string& name = {}) {
        TrnUpdateFrame(*terrain, view.eye, view.target);
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.1f, 30000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, view.eye, view.target, {0, 0, -1});
        std::vector<HGrModel> models;
        TrnCollectModels(*terrain, {}, models);
        GrModelBindViewList(models);
        GrDeviceClear(m_device, kGrClearColor | kGrClearDepth, kBackground);
        GrDeviceRenderModels(m_device, models);
        Picture picture(kSize.width * kSize.height);
        GrDeviceReadBackBuffer(m_device, kImgArgb8888, kSize, picture.data());
        GrDeviceEndFrame(m_device);
        if (kPictures && !name.empty()) {
            auto* pixels = reinterpret_cast<uint8_t*>(picture.data());
            GrImageSaveFile((std::filesystem::path(kPictures) / (name + ".tga")).u16string().c_str(),
                            {kImgArgb8888, kSize, 1, &pixels});
        }
        return picture;
    }

private:
    static inline HGrTextureCube s_sky;
    Owned<HGrDevice> m_device;
    Owned<HGrLight> m_sun;
    Owned<HGrTextureCube> m_sky;

public:
    TrnTerrainPtr terrain;  // destroyed before the device
};

size_t CountBackground(const Picture& picture) {
    return size_t(std::ranges::count_if(picture, [](GrArgb pixel) { return (pixel | 0xFF000000) == kBackground; }));
}

class Flights : public testing::TestWithParam<std::tuple<GrBackEndKind, int32_t>> {
    PackedParts m_content{{"grounds", "materials"}};
};

// The camera looks down so far that it sees only ground, and it moves faster than the ground is prepared.
TEST_P(Flights, NoBackgroundShowsThroughTheGround) {
    const auto [kind, detail] = GetParam();
    Flight flight(kind, detail);
    const std::string name = (kind == GrBackEndKind::kDx8 ? "dx8-" : "dx9-") + std::to_string(detail);
    for (int leg = 0; leg <= 12; ++leg) {
        View view;
        for (int frame = 0; frame < 40; ++frame) {
            const float way = float(leg) + float(frame) / 40;
            view.eye = {-2500 + 350 * way, -6500 + 520 * way, -2500};
            view.target = view.eye + Vec3{300, 2400, 2000};
            TrnUpdateFrame(*flight.terrain, view.eye, view.target);
        }
        EXPECT_EQ(CountBackground(flight.Draw(view, leg % 6 ? "" : name + "-leg" + std::to_string(leg))), 0u) << leg;
    }
}
INSTANTIATE_TEST_SUITE_P(Terrain, Flights,
                         testing::Combine(testing::Values(GrBackEndKind::kDx8, GrBackEndKind::kDx9),
                                          testing::Range(0, 5)));

class Looks : public testing::Test {
    PackedParts m_content{{"grounds", "materials"}};
};

TEST_F(Looks, EveryDeviceAndDetailShowsTheSameGround) {
    const Picture wanted = Flight(GrBackEndKind::kDx9, 2).Draw(kSquare, "square");
    const struct {
        const char* name;
        GrBackEndKind kind;
        int32_t detail;
        uint32_t lostCaps;
        float allowed;
    } kCases[] = {{"painted", GrBackEndKind::kDx9, 0, 0, 8},
                  {"programs", GrBackEndKind::kDx8, 2, 0, 1},
                  {"programs-painted", GrBackEndKind::kDx8, 0, 0, 8},
                  {"stages", GrBackEndKind::kDx8, 2, kGrCapsPixelShaders, 12},  // no shadows
                  {"stages-painted", GrBackEndKind::kDx8, 0, kGrCapsPixelShaders, 14}};
    for (const auto& [name, kind, detail, lostCaps, allowed] : kCases)
        EXPECT_LT(Difference(Flight(kind, detail, lostCaps).Draw(kSquare, std::string("square-") + name), wanted),
                  allowed)
            << name;
}

TEST_F(Looks, LowGroundShines) {
    for (int32_t detail : {2, 3}) {
        std::vector<Picture> shining;
        for (GrBackEndKind kind : {GrBackEndKind::kDx8, GrBackEndKind::kDx9}) {
            Flight flight(kind, detail);
            shining.push_back(
                flight.Draw(kShore, "shore" + std::to_string(detail) + "-" + std::to_string(shining.size())));
            TrnSetCubeMapSource(*flight.terrain, nullptr);
            TrnUpdateRefresh(*flight.terrain, TrnRefresh::kTextures);
            TrnUpdateFlush(*flight.terrain);
            EXPECT_GT(Difference(flight.Draw(kShore), shining.back()), 10);
        }
        // The pictures may differ a little: one device tells wet from dry ground by vertices, the other by pixels.
        EXPECT_LT(Difference(shining[0], shining[1]), 4);
    }
}

TEST_F(Looks, TheDevelopersDisplaysCanBeSwitchedOnAndOff) {
    Flight flight(GrBackEndKind::kDx9, 2);
    constexpr View kHigh = {{-1500, -8000, -3000}, {0, 0, 0}};
    const Picture usual = flight.Draw(kHigh, "land");
    // The terrain keeps its light textures even after the device has received them.
    EXPECT_TRUE(TrnIsPointLit(*flight.terrain, {-50, -500}));
    EXPECT_FALSE(TrnIsPointLit(*flight.terrain, {-50, -900}));
    TrnSetOverviewTexture(*flight.terrain, Owned(GrTextureCreateSolid(0xFF600000)));
    for (TrnTextureMode mode :
         {TrnTextureMode::kOverview, TrnTextureMode::kShowShine, TrnTextureMode::kWireframe, TrnTextureMode::kPlain}) {
        TrnSetTextureMode(*flight.terrain, mode);
        const Picture picture = flight.Draw(kHigh, "mode" + std::to_string(uint32_t(mode)));
        EXPECT_GT(Difference(picture, usual), 1) << uint32_t(mode);
        EXPECT_LE(CountBackground(picture), CountBackground(usual)) << uint32_t(mode);
    }
    TrnSetTextureMode(*flight.terrain, TrnTextureMode::kNormal);
    TrnToggleChunkOutlines(*flight.terrain);
    EXPECT_GT(Difference(flight.Draw(kHigh, "outlines"), usual), 0.1f);
    TrnToggleChunkOutlines(*flight.terrain);
    EXPECT_EQ(Difference(flight.Draw(kHigh), usual), 0);
}

}  // namespace
