#include <gtest/gtest.h>

#include "Engine/Graphics/GrInt.h"
#include "Engine/Graphics/GrTextureFile.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Props/PropsLayer.h"
#include "Engine/Model/MdlMaterial.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Map/TestMaps.h"

namespace {

constexpr Vec4 kRect = {0, 0, 6144, 6144};

struct Delivered {
    uint16_t file;
    Vec3 position;
    std::array<uint8_t, 3> angles = {};
    uint8_t scale = 127, flags = 0;
    std::vector<std::array<int16_t, 2>> footprint;
};

class Props : public testing::Test {
protected:
    Props() {
        PutTestModels(files);
        MdlSuspendReadiness(true);
    }
    ~Props() override { MdlSuspendReadiness(false); }

    // Each prop's id is its index plus 10.
    PropsLayer& Load(const std::vector<Delivered>& props) {
        Array<uint8_t> delivered, expanded;
        MsWriter out(delivered);
        out.U32(kPropsMagic).U8(18).U8(0).U16(props.size());
        for (const Delivered& prop : props)
            out.U16(prop.file)
                .Put(prop.position)
                .Put(prop.angles)
                .U8(prop.scale)
                .U8(prop.flags)
                .U8(prop.footprint.size())
                .PutEach(prop.footprint);
        out.U8(4).U16(props.size());
        for (size_t number = 0; number < props.size(); ++number) out.U16(number + 10).U16(number);
        out.U8(255);
        MsProgress progress;
        EXPECT_TRUE(PropsBloat(delivered, names, progress, expanded));
        layer.reset(PropsImport(kRect, expanded, names, true));
        return *layer;
    }

    std::vector<HGrModel> Frame(const Vec3& eye, const Vec3& target, float farDistance = 20000) {
        static const std::vector<uint32_t> kAll(100, ~0u);
        ModelViewChanged(eye, MathVec3Normalize(target - eye));
        PropsUpdate(*layer, eye, target, farDistance, {{kAll, kAll}, -384, -384});
        std::vector<HGrModel> drawn;
        PropsDraw(*layer, PropsPass::kMain, 0.25f, ++frames, drawn);
        return drawn;
    }

    Owned<HGrDevice> device = CreateIdleDevice();
    ModelArchive files;
    std::vector<std::u16string> names = {FileIdToName(kTestHut).text, FileIdToName(kTestBridge).text,
                                         FileIdToName(23).text};
    std::unique_ptr<PropsLayer> layer;
    uint32_t frames = 0;
};

TEST_F(Props, AnglesAndScalesAreBytes) {
    const std::vector<PropPlacement> placed = PropsExportForSight(Load({{0, {}, {16, 32, 64}, 127}, {0, {}, {}, 128}}));
    EXPECT_LT(Vec3LengthSquared(placed[0].forward - Vec3{0.707107f, 0, -0.707107f}), 1e-10);
    EXPECT_LT(Vec3LengthSquared(placed[0].up - Vec3{-0.653281f, -0.382683f, -0.653281f}), 1e-10);
    EXPECT_NEAR(placed[0].scale, 0.996124, 1e-6);
    EXPECT_NEAR(placed[1].scale, 1.003906, 1e-6);
    EXPECT_EQ(placed[1].id, 11u);
}

TEST_F(Props, OutlinesAreTurnedScaledAndSimplified) {
    files.Put(
        23, ModelCompile(
                "material a 31\nuse a\nbox 0 0 0 9 9 9\nbounds 40 9 0\noutline 0  10 20 5  50 21 5  90 20 5  90 60 5"));
    PropRecord prop = {2, {100, 200, -50}, kModelUp, {0.6f, 0.8f, 0}, 1.5f};
    PropsPathTables tables;
    MsProgress progress;
    ASSERT_TRUE(PropsCollisionBuild({&prop, 1}, names, progress, tables));
    ASSERT_EQ(tables.outlines.size(), 3u);
    EXPECT_EQ(tables.outlines[0].position, (Vec3{130, 215, -57.5f}));
    EXPECT_EQ(tables.outlines[1].position, (Vec3{226, 143, -57.5f}));
    EXPECT_EQ(prop.radius, 60);
}

TEST_F(Props, PlanesAndLinksAreNumberedAcrossProps) {
    Load({{0, {500, 500, 0}, {}, 127, kPropHasNoCollision, {{-9, 0}, {9, 0}}},
          {1, {1000, 1000, 0}},
          {1, {2000, 1000, 0}}});
    EXPECT_TRUE(std::ranges::equal(PropsGetPathPlaneOwners(*layer), std::array{0, 1, 2}));
    std::vector<PathingRecord> records;
    std::vector<Vec2> ends;
    PropsAppendPathData(*layer, records, ends);
    ASSERT_EQ(records.size(), 24u);
    EXPECT_EQ(std::pair(records[1].place.x, int(records[1].flags)), std::pair(509.0f, 2));

    std::vector<std::array<int, 3>> portals;
    for (const PathingRecord& record : records)
        if (record.flags & kPathingPortal) portals.push_back({record.plane, record.portalId, record.otherPlane});
    EXPECT_EQ(portals, (decltype(portals){
                           {0, 1, 1}, {0, 2, 1}, {0, 3, 2}, {0, 4, 2}, {1, 1, 0}, {1, 2, 0}, {2, 3, 0}, {2, 4, 0}}));
    ASSERT_EQ(ends.size(), 8u);
    EXPECT_EQ(ends[1], (Vec2{1080, 502}));
}

TEST_F(Props, OnlyPropsInSightGetModels) {
    Load({{0, {1536, 1536, 0}}, {0, {5500, 5500, 0}}, {0, {5500, 5000, 0}, {}, 127, kPropIsAlwaysVisible}});
    EXPECT_EQ(Frame({500, 500, -500}, {1000, 1000, -500}, 3000).size(), 2u);
    EXPECT_TRUE(PropsGetModel(*layer, 0) && !PropsGetModel(*layer, 1) && PropsGetModel(*layer, 2));

    float distance = 5000;
    EXPECT_TRUE(PropsIntersectModel(*layer, 0, {1536, 0, -50}, {0, 1, 0}, distance));
    Frame({6000, 6000, -500}, {5000, 5000, -500}, 1000);
    distance = 5000;
    EXPECT_FALSE(PropsIntersectModel(*layer, 0, {1536, 0, -50}, {0, 1, 0}, distance));
}

TEST_F(Props, APropThatHidesThePlayerFades) {
    const Prop& hut = Load({{0, {1000, 1000, 0}}}).props[0];
    const Vec3 eye = {1000, 500, -150}, behind = {1000, 1500, -50}, before = {1000, 800, -50};
    const float kAlphas[] = {1, 1, 1, 1, 1, 1, 0.5f, 0.2f, 0.2f, 0.2f, 0.2f, 1};
    for (size_t frame = 0; frame < std::size(kAlphas); ++frame) {
        Frame(eye, frame < 9 ? behind : before);
        EXPECT_EQ(hut.opacity.alpha, kAlphas[frame]) << frame;
    }
    PropsSetFading(*layer, false);
    for (int frame = 0; frame < 9; ++frame) Frame(eye, behind);
    EXPECT_EQ(hut.opacity.alpha, 1);
}

TEST_F(Props, ATintCanBePaintedAgainAfterAReset) {
    constexpr GrArgb kRed = 0xFFFF0000;
    TestImage red(kImgArgb8888, {4, 4}, 1);
    std::fill_n(&red.At(0, 0), 16, kRed);
    Array<uint8_t> bytes;
    ImgTgaWrite(red, bytes);
    files.Put(31, {bytes.Data(), bytes.Count()});
    files.Put(23, ModelCompile("material cloth 31 slot 2\nuse cloth\nbox 0 0 0 9 9 9"));
    Load({{2, {1000, 1000, 0}}, {2, {1200, 1000, 0}}});
    GrTextureSetBudget(false);
    auto isTinted = [&](uint32_t prop = 0) {
        Frame({1000, 500, -150}, {1000, 1000, 0});
        GrTextureFile::WaitBrieflyForAll();
        GrTextureProcessPending();  // painting waits until the cloth's texture is loaded
        const ModelTextures textures = ModelGetTexture(layer->props[prop].model, 2);
        const Owned own(textures.own), mask(textures.mask);
        GrArgb pixels[16];
        GrTextureFromHandle(own)->Data().CopyLevelTo(0, 0, {pixels, kImgArgb8888, {4, 4}, 16});
        return pixels[0] != kRed;
    };
    auto tint = [&](uint32_t prop = 0) { PropsSetTint(*layer, prop, {.saturation = 0}); };
    const auto paintNothing = [](HGrTexture, uint32_t, bool) {};
    auto reset = [&] { PropsResetTexture(*layer, 0, 2); };
    tint();
    reset();
    tint(1);
    PropsSetTextureHook(*layer, 1, 5, paintNothing);
    EXPECT_FALSE(isTinted() || isTinted(1)) << "props that weren't seen yet have no tint";
    tint(1);
    EXPECT_TRUE(isTinted(1));
    tint();
    EXPECT_TRUE(isTinted());
    reset();
    EXPECT_FALSE(isTinted());
    tint();
    EXPECT_TRUE(isTinted());
    PropsSetTextureHook(*layer, 0, 5, paintNothing);
    EXPECT_FALSE(isTinted());
    tint();
    EXPECT_TRUE(isTinted());
    GrTextureSetBudget(true);
}

TEST_F(Props, AHookWaitsUntilItsPropIsSeen) {
    files.Put(23, ModelCompile("material cloth 31 slot 2\nuse cloth\nbox 0 0 0 9 9 9"));
    Load({{2, {1000, 1000, 0}}, {2, {1200, 1000, 0}}});
    static std::vector<std::pair<uint32_t, bool>> painted;
    PropsSetTextureHook(*layer, PropsFindById(*layer, 11).value(), 5,
                        [](HGrTexture, uint32_t value, bool isSecond) { painted.emplace_back(value, isSecond); });
    EXPECT_TRUE(painted.empty());
    Frame({1000, 500, -150}, {1000, 1000, 0});
    PropsSetTextureHook(*layer, 0, 5, [](HGrTexture, uint32_t, bool) { ADD_FAILURE(); });
    PropsSetTextureHook(*layer, 1, 0, nullptr);
    EXPECT_EQ(painted, (decltype(painted){{5, true}, {5, true}}));
}

}  // namespace
