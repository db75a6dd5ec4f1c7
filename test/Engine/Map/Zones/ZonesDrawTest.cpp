#include <gtest/gtest.h>

#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlMaterial.h"
#include "sample/pack/Content.h"
#include "sample/pack/Model.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Map/Zones/TestZones.h"
#include "test/Engine/Model/ModelArchive.h"
#include "test/SampleFolder.h"

using namespace IZones;

namespace {

constexpr ImgSize kSize = {160, 120};
constexpr GrArgb kRed = 0xFF0000, kGreen = 0x00FF00, kBlue = 0x0000FF;
constexpr Vec3 kEye = {1500, 1200, -180}, kTarget = {1500, 1500, -100};
constexpr char kEverywhere[] = " 7 0  300 300  300 2700  2700 2700  2700 300\n";

// Zones in front of a camera, drawn by the real device.
class Garden {
public:
    explicit Garden(GrBackEndKind kind = GrBackEndKind::kDx9, uint32_t lostCaps = 0) {
        m_device.Reset(CreateRealDevice(kind, kSize));
        GrDeviceApplySettings(m_device);
        if (lostCaps) GrDeviceClearCaps(m_device, lostCaps);
        MdlSuspendReadiness(true);
        for (const ContentFile& file : ContentFind(SampleFolder() / "content/materials"))
            if (file.path.string().find("plants") != std::string::npos) m_files.Put(file.id, ContentCompile(file));
        TrnTexSetLightConstants({255, 255, 255}, 0.25f, {255, 255, 255}, 0.25f, {0, 0, 1});
    }
    ~Garden() { MdlSuspendReadiness(false); }

    void PutModel(uint32_t id, const std::string& text) { m_files.Put(id, BytesOf(ModelCompile(text))); }
    // An upright card of one colour.
    void PutGrass(uint32_t id, GrArgb color, ImgSize size = {16, 16}) {
        TestImage image(kImgArgb8888, size, 1);
        std::fill_n(&image.At(0, 0), size.width * size.height, 0xFF000000 | color);
        Array<uint8_t> bytes;
        ImgTgaWrite(image, bytes);
        m_files.Put(id + 100, bytes);
        PutModel(id, "material m " + std::to_string(id + 100) +
                         " two-sided clear unlit\nuse m\nface -6 0 0 6 0 0 6 0 40 -6 0 40\nflags 0x1000");
    }
    void Plant(const ZonesLayer& source) {
        zones.emplace(source);
        TrnUpdateFrame(*zones->terrain, kEye, kTarget);
        TrnUpdateFlush(*zones->terrain);
    }

    std::vector<GrArgb> Draw(float seconds = 0, const Vec3& eye = kEye, const Vec3& target = kTarget) {
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1, 10000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, eye, target, kModelUp);
        ModelViewChanged(eye, MathVec3Normalize(target - eye));
        zones->Update(eye, target);
        std::vector<HGrModel> drawn;
        ZnDraw(zones->layer.get(), ZnPass::kMain, seconds, 1, ++frame, drawn);
        GrModelBindViewList(drawn);
        GrDeviceClear(m_device, kGrClearColor | kGrClearDepth, 0);
        GrDeviceRenderModels(m_device, drawn);
        std::vector<GrArgb> picture(kSize.width * kSize.height);
        GrDeviceReadBackBuffer(m_device, kImgArgb8888, kSize, picture.data());
        GrDeviceEndFrame(m_device);
        for (GrArgb& pixel : picture) pixel &= 0xFFFFFF;
        return picture;
    }

private:
    Owned<HGrDevice> m_device;
    ModelArchive m_files;

public:
    std::optional<TestZones> zones;
    uint32_t frame = 0;
};

// Counts the pixels that have `color` at `brightness`.
ptrdiff_t Count(const std::vector<GrArgb>& picture, GrArgb color, float brightness = 0.5f) {
    return std::ranges::count_if(picture, [&](GrArgb pixel) {
        return std::ranges::all_of(std::array{0, 8, 16}, [&](int shift) {
            return std::abs(float(pixel >> shift & 255) - float(color >> shift & 255) * brightness) < 6;
        });
    });
}

TEST(ZonesDraw, GrassHasTheGroundsLightAndSwaysWhereTheDeviceCan) {
    const struct {
        GrBackEndKind kind;
        uint32_t lostCaps;
    } cases[] = {{GrBackEndKind::kDx9, 0}, {GrBackEndKind::kDx8, 0}, {GrBackEndKind::kDx9, kGrCapsPixelShaders}};
    for (auto [kind, lostCaps] : cases) {
        SCOPED_TRACE(testing::Message() << uint32_t(kind) << " " << lostCaps);
        Garden garden(kind, lostCaps);
        garden.PutGrass(1, kGreen);
        garden.Plant(ZonesCompile(std::string("growth g\ngroup 5\nplant 1 picture 16 16\nzone g") + kEverywhere));
        std::vector<GrArgb> first = garden.Draw();
        EXPECT_GT(Count(first, kGreen, lostCaps ? 1 : 0.5f), 1500);
        EXPECT_EQ(garden.Draw(), first);
        EXPECT_EQ(garden.Draw(1.5f) != first, !lostCaps);
    }
}

TEST(ZonesDraw, EachKindOfGrassKeepsItsOwnPicture) {
    Garden garden;
    garden.PutGrass(1, 0xFFFF00);
    garden.PutGrass(2, kRed);
    garden.PutGrass(3, kBlue, {256, 128});  // far larger than its slot
    garden.PutGrass(4, kGreen);
    // The growth "lost" has only one zone. The game leaves this zone out, because a zone can't have 101 corners.
    std::string corners;
    for (int i = 0; i < 100; ++i)
        corners += " " + std::to_string(100 + 20 * i) + " " + std::to_string(2900 - i * i / 4);
    ZonesLayer source = ZonesCompile(
        "growth lost\ngroup 5\nplant 1 picture 16 16\ngrowth g\ngroup 5\nplant 2 picture 16 16\n"
        "plant 3 picture 32 16\nplant 4 picture 16 16\nplant 5 picture 16 16\nzone g" +
        std::string(kEverywhere) + "zone lost 1 0" + corners);
    size_t end = source.bytes.size() - 5;
    source.bytes.insert(end, 8, '\0');
    source.bytes[end - 100 * 8 - 4] = 101;
    garden.Plant(source);

    std::vector<GrArgb> picture = garden.Draw();
    for (GrArgb color : {kRed, kGreen, kBlue}) EXPECT_GT(Count(picture, color), 150) << color;
    EXPECT_GT(Count(picture, 0xFFFFFF), 150);  // the plant without a file is white
    EXPECT_EQ(Count(picture, 0xFFFF00), 0);
}

TEST(ZonesDraw, ClustersFadeWithDistanceAndTheWindBlowsOnceAFrame) {
    Garden garden;
    garden.Plant(ZonesCompile(kSmallestZones));
    garden.Draw();
    ZnLayer& layer = *garden.zones->layer;
    EXPECT_EQ(layer.visible[0].clusters.size(), 51u);

    garden.Draw(0, {576 + 1824, 576, -200});
    EXPECT_NEAR(layer.clusters.Find(1, 1)->alpha, 128, 2);

    std::vector<HGrModel> drawn;
    for (ZnPass pass : {ZnPass::kReflection, ZnPass::kMain}) ZnDraw(&layer, pass, 0.5f, 3, 99, drawn);
    EXPECT_EQ(layer.swayPhase, 1.5f);
}

TEST(ZonesDraw, ATreeInFrontOfTheCameraFadesExceptInACinematic) {
    Garden garden;
    garden.PutGrass(1, kGreen);
    garden.PutModel(2, "material m 101\nuse m\nbox 0 0 0 60 60 300");
    garden.Plant(ZonesCompile(std::string("growth g\ngroup 80 spread rows fade 0\nplant 2\nzone g") + kEverywhere));
    garden.Draw();
    const Instance& tree = *garden.zones->Plants(4).at(0);
    auto alphaAfterAWhile = [&](float beside) {
        for (int frame = 0; frame < 10; ++frame)
            garden.Draw(0.25f, tree.position + Vec3{beside, -200, -100}, tree.position + Vec3{beside, 200, -50});
        return tree.alpha;
    };
    EXPECT_EQ(alphaAfterAWhile(80), 1);
    EXPECT_EQ(alphaAfterAWhile(0), 0.2f);
    ZnSetUpdateMode(garden.zones->layer.get(), ZnCameraMode::kCinematic);
    EXPECT_EQ(alphaAfterAWhile(0), 1);

    garden.Draw(0, tree.position + Vec3{-15110, 0, -100});  // halfway through the fade, from 14,860 to 15,360
    EXPECT_NEAR(tree.alpha, 0.5, 0.13);
}

}  // namespace
