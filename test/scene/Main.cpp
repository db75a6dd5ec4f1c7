// Draws a scene with all that the graphics layer can show, once for each effect of the screen, on the real device but
// without a display. Look at it after changing what draws: SceneSheet sample/content sheet.tga
//
// As a test it compares the sheet with the one that was last found good, which is kept at a quarter of its size. When
// the change is wanted, keep the new one: SceneSheet sample/content test/scene/Sheet.dds
//
// Direct3D 9 draws the sheet. Then Direct3D 8 draws what it can, too, and that has to look the same.

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "Base/rtl/Log.h"
#include "Base/rtl/Random.h"
#include "Engine/Dx8/Dx8Ddi.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/scene/Land.h"
#include "test/scene/Reference.h"
#include "test/scene/Scene.h"
#include "test/scene/Yard.h"

namespace {

constexpr ImgSize kSize = {480, 360};
constexpr uint32_t kColumns = 3;
constexpr float kStep = 1.0f / 30;
bool s_isGood = true;

struct Look {
    const char16_t* name;
    void (*set)();
};
constexpr Look kLooks[] = {
    {u"Without effects", [] {}},
    {u"Glow", [] { PostProcSetMode(0, 0.8f); }},
    {u"Soft glow", [] { PostProcSetMode(1, 0.8f); }},
    {u"Paler",
     [] {
         PostProcSetTintRest(0xFFFFFFFF, {0, 0.2f});
     }},
    {u"Tint",
     [] {
         PostProcSetTint(0xFFFC7878, {1, 0.5f});
     }},
    {u"Tint and waves",
     [] {
         PostProcSetTint(0xFFFF5C00, {0.75f, 1});
         PostProcSetDistortion({0.015f, 3.4f, 2});
     }},
    {u"Motion blur",
     [] {
         PostProcSetMotionBlur({0.8f, 1.04f});
     }},
    {u"Debug view 4", [] { GrDeviceSetDebugView(nullptr, 4); }},
    {u"Debug view 5", [] { GrDeviceSetDebugView(nullptr, 5); }},
};

struct View {
    const char16_t* name;
    LandView view;
};
constexpr LandView kWithoutShaders = {.eye = {350, -1900, -170}, .target = {-150, -600, -40}, .hasShaders = false};
constexpr View kViews[] = {
    {u"Water, sky, ground and plants", {{350, -2700, -170}, {-150, -600, -40}}},
    {u"Models, and pictures of one", {{60, -900, -190}, {10, -300, -100}}},
    {u"Plants in the wind", {{350, -620, -150}, {100, -250, -70}}},
    {u"Shining ground", {{260, -1340, -110}, {-240, -800, 0}, LandGround::kShining}},
    {u"Mirroring ground", {{260, -1340, -110}, {-240, -800, 0}, LandGround::kMirroring}},
    {u"The sun on the water", {{1000, -2000, -130}, {300, -1280, 120}}},
    {u"Half faded", {.eye = {60, -800, -170}, .target = {10, -300, -100}, .alpha = 128}},
    {u"Low haze", {.eye = {350, -1900, -170}, .target = {-150, -600, -40}, .lowHaze = {-70, -5}}},
    {u"Without shaders", kWithoutShaders},
};
constexpr const char16_t* kMoments[] = {u"Models", u"A moment later", u"Another moment later"};
constexpr std::pair<const char16_t*, Exhibit> kExhibits[] = {{u"Pieces, and bodies of them", Exhibit::kCombined},
                                                             {u"Three levels of detail", Exhibit::kLevels},
                                                             {u"Models, and their impostors", Exhibit::kImpostors}};
constexpr uint32_t kPictures = std::size(kLooks) + std::size(kViews) + std::size(kMoments) + std::size(kExhibits);
constexpr uint32_t kRows = (kPictures + kColumns - 1) / kColumns;

void DrawCaption(HGrFont font, std::u16string_view text) {
    constexpr GrRect kEverywhere = {0, float(kSize.height), float(kSize.width), 0};
    GrTransLoadIdentity(kGrStackView);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransOrtho(kGrStackProjection, {0, 0, float(kSize.width), float(kSize.height)}, 1);
    HGrModel lines[] = {GrFontBuildModel(font, text, 24, {12, 34, 0}, kEverywhere, 0xFFFFFFFF, kGrTextShadow),
                        GrFontBuildModel(font, u"Quellmark", 16, {12, 14, 0}, kEverywhere, 0xFFFFD070, kGrTextOutline)};
    GrModelBindViewList(lines);
    GrDeviceRenderModels(nullptr, lines);
    GrDeviceFlush(nullptr);
    for (HGrModel line : lines) HandleClose(line);
}

// Each material of the program must be one that the device can draw.
void PrepareMaterials(HGrDevice device) {
    HGrTexture white = GrTextureCreateSolid(0xFFFFFFFF);
    HGrTextureCube around = GrTextureCubeCreateSolid(0xFFFFFFFF, 0);
    constexpr uint32_t kTransforms[4] = {};
    for (uint32_t id = kGrFileMotionBlur; id < kGrFileEnd; ++id) {
        std::vector<HGrTexture> textures(4, white);
        if (id >= kGrFileGroundNearShine && id <= kGrFileGroundFarMirror) {
            constexpr uint32_t kPlainOnes[] = {5, 3, 4, 2};
            textures.assign(kPlainOnes[id - kGrFileGroundNearShine], white);
            textures.push_back(around);
        }
        HGrMaterial material = GrMaterialCreateFromFile(FileIdToName(id), textures, kTransforms);
        if (!GrDevicePrepareMaterial(device, material)) {
            std::fprintf(stderr, "The device can't draw material %u.\n", id);
            s_isGood = false;
        }
        HandleClose(material);
    }
    HandleClose(around);
    HandleClose(white);
}

// The pictures stand row by row.
class Sheet {
public:
    explicit Sheet(HGrDevice device) : m_device(device), m_font(GrFontCreateBuiltin()) {}
    ~Sheet() { HandleClose(m_font); }

    // What drew the last frame stays on the device until its picture is taken.
    void Take(const char16_t* name) {
        DrawCaption(m_font, name);
        TestImage picture(kImgArgb8888, kSize, 1);
        GrDeviceReadBackBuffer(m_device, kImgArgb8888, kSize, picture.levels[0]);
        const uint32_t pitch = image.size.width * 4;
        auto* to =
            reinterpret_cast<uint8_t*>(&image.At(m_next % kColumns * kSize.width, m_next / kColumns * kSize.height));
        ImgBltConvert({kImgXrgb8888, kSize, 1, &to, nullptr, &pitch}, picture);
        ++m_next;
    }

    TestImage image{kImgArgb8888, {kColumns * kSize.width, kRows* kSize.height}, kReferenceLevels};

private:
    HGrDevice m_device;
    HGrFont m_font;
    uint32_t m_next = 0;
};

void DrawLooks(HGrDevice device, Sheet& sheet) {
    Scene scene(device);
    for (int i = 0; i < 90; ++i) scene.Step();
    for (const Look& look : kLooks) {
        PostProcReset();
        GrDeviceSetDebugView(device, 0);
        look.set();
        PostProcSetIntensity(0);
        constexpr int kFrames = 12;
        for (int frame = 1; frame <= kFrames; ++frame) {
            scene.Step();
            PostProcUpdate(kStep);
            PostProcManagerRender(scene.Models(), {}, true, kSceneSky);
            if (frame == kFrames) sheet.Take(look.name);
            GrDeviceEndFrame(device);
        }
    }
    PostProcReset();
    GrDeviceSetDebugView(device, 0);
}

void DrawLand(HGrDevice device, Sheet& sheet) {
    Land land(device);
    land.Step(3);
    for (const auto& [name, view] : kViews) {
        PostProcManagerRender(land.Models(view), {}, true, kLandHaze);
        sheet.Take(name);
        GrDeviceEndFrame(device);
    }
}

void DrawYard(HGrDevice device, Sheet& sheet) {
    auto take = [&](Yard& yard, const char16_t* name) {
        constexpr int kFrames = 20;
        for (int frame = 1; frame <= kFrames; ++frame) {
            PostProcManagerRender(yard.Step(), {}, true, kLandHaze);
            if (frame == kFrames) sheet.Take(name);
            GrDeviceEndFrame(device);
        }
    };
    {
        Yard yard(Exhibit::kLife);
        for (const char16_t* moment : kMoments) take(yard, moment);
    }
    ModelImpostorsInitialize();
    for (const auto& [name, exhibit] : kExhibits) {
        Yard yard(exhibit);
        take(yard, name);
    }
    ModelImpostorsShutdown();
}

HGrDevice CreateDevice(GrBackEndKind kind) {
    HGrDevice device = GrDeviceCreate(kind, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    return device;
}

void DrawPlain(HGrDevice device, std::span<const HGrModel> models, GrArgb sky, const TestImage& picture) {
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, sky);
    GrDeviceRenderModels(device, models);
    GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, picture.levels[0]);
    GrDeviceEndFrame(device);
}

// What both versions of Direct3D can draw.
struct PlainPictures {
    explicit PlainPictures(GrBackEndKind kind) {
        RandomSeedThread(1, 2);  // sparks fly the same way again
        HGrDevice device = CreateDevice(kind);
        {
            Scene place(device);
            for (int i = 0; i < 90; ++i) place.Step();
            DrawPlain(device, place.Models(), kSceneSky, scene);
            Land island(device);
            island.Step(3);
            DrawPlain(device, island.Models(kWithoutShaders), kLandHaze, land);
        }
        HandleClose(device);
    }
    TestImage scene{kImgArgb8888, kSize, kReferenceLevels}, land{kImgArgb8888, kSize, kReferenceLevels};
};

void CompareVersions() {
    PlainPictures by8(GrBackEndKind::kDx8), by9(GrBackEndKind::kDx9);
    if (ReferenceIsLike(by8.scene, by9.scene) && ReferenceIsLike(by8.land, by9.land)) return;
    std::fprintf(stderr, "Direct3D 8 draws another picture.\n");
    s_isGood = false;
}

}  // namespace

int main(int count, char** words) {
    if (count < 3) {
        std::fprintf(stderr, "Usage: SceneSheet CONTENT FILE.tga|FILE.dds [GOOD.dds]\n");
        return 2;
    }
    LogAddCallback([](int level, const char16_t* text) {
        if (level < 2) return;
        std::fprintf(stderr, "%s\n", std::filesystem::path(text).c_str());
        s_isGood = false;
    });
    PackedContent content(words[1]);
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndSet(GrBackEndKind::kDx8, Dx8DdiExecute);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = CreateDevice(GrBackEndKind::kDx9);
    if (!PostProcInitialize()) std::fprintf(stderr, "This device has no effects.\n");
    PrepareMaterials(device);
    {
        Sheet sheet(device);
        DrawLooks(device, sheet);
        DrawLand(device, sheet);
        DrawYard(device, sheet);
        if (!ReferenceKeep(sheet.image, words[2], count > 3 ? words[3] : nullptr)) s_isGood = false;
    }
    ModelShutdown();
    PostProcShutdown();
    HandleClose(device);
    CompareVersions();
    return s_isGood ? 0 : 1;
}
