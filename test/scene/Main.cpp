// Draws a scene with all that the graphics layer can show, once for each effect of the screen, on the real device but
// without a display. Look at it after changing what draws: SceneSheet sample/content sheet.tga
//
// As a test it compares the sheet with the one that was last found good, which is kept at a quarter of its size. When
// the change is wanted, keep the new one: SceneSheet sample/content test/scene/Sheet.dds

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "Base/rtl/Log.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/scene/Reference.h"
#include "test/scene/Scene.h"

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
    const std::vector<HGrTexture> textures(6, white);
    const uint32_t transforms[1] = {};
    for (uint32_t id = kGrFileMotionBlur; id < kGrFileEnd; ++id) {
        HGrMaterial material = GrMaterialCreateFromFile(FileIdToName(id), textures, transforms);
        if (!GrDevicePrepareMaterial(device, material)) {
            std::fprintf(stderr, "The device can't draw material %u.\n", id);
            s_isGood = false;
        }
        HandleClose(material);
    }
    HandleClose(white);
}

void DrawSheet(const TestImage& sheet) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    if (!PostProcInitialize()) std::fprintf(stderr, "This device has no effects.\n");
    PrepareMaterials(device);
    {
        Scene scene(device);
        for (int i = 0; i < 90; ++i) scene.Step();
        HGrFont font = GrFontCreateBuiltin();
        TestImage picture(kImgArgb8888, kSize, 1);
        for (uint32_t i = 0; i < std::size(kLooks); ++i) {
            PostProcReset();
            GrDeviceSetDebugView(device, 0);
            kLooks[i].set();
            PostProcSetIntensity(0);
            constexpr int kFrames = 12;
            for (int frame = 1; frame <= kFrames; ++frame) {
                scene.Step();
                PostProcUpdate(kStep);
                PostProcManagerRender(scene.Models(), {}, true, kSceneSky);
                if (frame == kFrames) {
                    DrawCaption(font, kLooks[i].name);
                    GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, picture.levels[0]);
                }
                GrDeviceEndFrame(device);
            }
            const uint32_t pitch = sheet.size.width * 4;
            uint32_t& corner = sheet.At(i % kColumns * kSize.width, i / kColumns * kSize.height);
            uint8_t* to = reinterpret_cast<uint8_t*>(&corner);
            ImgBltConvert({kImgXrgb8888, kSize, 1, &to, nullptr, &pitch}, picture);
        }
        HandleClose(font);
    }
    PostProcShutdown();
    HandleClose(device);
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
    constexpr uint32_t kRows = (std::size(kLooks) + kColumns - 1) / kColumns;
    TestImage sheet(kImgArgb8888, {kColumns * kSize.width, kRows * kSize.height}, kReferenceLevels);
    {
        PackedContent content(words[1]);
        DrawSheet(sheet);
    }
    if (!ReferenceKeep(sheet, words[2], count > 3 ? words[3] : nullptr)) s_isGood = false;
    return s_isGood ? 0 : 1;
}
