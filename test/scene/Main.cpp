// Draws a scene with everything that the graphics layer can show, once for each effect of the screen, then models, and
// views of the sample's maps. It uses the real device, but needs no display. After changing how something is drawn,
// look at the sheet: SceneSheet sample/content sheet.tga
//
// As a test, it compares the sheet with the last good one, which is kept at a quarter of its size. After an intended
// change, keep the new one: SceneSheet sample/content test/scene/Sheet.dds
//
// Direct3D 9 draws the sheet. Then Direct3D 8 draws what it can, too, and that has to look the same.

#include <cstdio>
#include <vector>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Owned.h"
#include "Base/rtl/Random.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrTrans.h"
#include "test/Const/SampleTables.h"
#include "test/Engine/Dx/RealDevice.h"
#include "test/Engine/Map/MapFrames.h"
#include "test/PackedContent.h"
#include "test/Problems.h"
#include "test/figures/Figures.h"
#include "test/figures/Square.h"
#include "test/scene/Reference.h"
#include "test/scene/Scene.h"
#include "test/scene/Yard.h"

namespace {

constexpr ImgSize kSize = {480, 360};
constexpr uint32_t kColumns = 3;
constexpr float kStep = 1.0f / 30;
constexpr bool kClearsColor = true;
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

constexpr uint32_t kHarbour = 300001, kMeadows = 300002;
struct View {
    const char16_t* name;
    uint32_t map;
    Vec2 place;  // where the player stands
    float bearing;
    bool hasFireworks = false;
};
constexpr View kViews[] = {
    {u"The town", kHarbour, {0, -500}, 90},        {u"The harbour", kHarbour, {500, -900}, 140},
    {u"Fireworks", kHarbour, {0, -500}, 90, true}, {u"The bridge", kMeadows, {120, -1900}, 345},
    {u"The marsh", kMeadows, {4200, 1900}, 110},   {u"The beach", kMeadows, {-900, 5550}, 295},
};
constexpr GrArgb kYardSky = 0xB9CBDA;
constexpr const char16_t* kMoments[] = {u"Models", u"A moment later", u"Another moment later"};
constexpr std::pair<const char16_t*, Exhibit> kExhibits[] = {{u"Pieces, and bodies of them", Exhibit::kCombined},
                                                             {u"Three levels of detail", Exhibit::kLevels},
                                                             {u"Models, and their impostors", Exhibit::kImpostors}};
constexpr std::pair<const char16_t*, std::vector<FigureLook> (*)()> kFigures[] = {
    {u"People, dressed and dyed", FiguresStanding}, {u"Shooting, running, striking, casting", FiguresFighting}};
constexpr uint32_t kSquares = 1;
constexpr uint32_t kPictures =
    kSquares + std::size(kFigures) + std::size(kLooks) + std::size(kViews) + std::size(kMoments) + std::size(kExhibits);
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

// Makes sure that the device can draw each material of the program.
void PrepareMaterials(HGrDevice device) {
    HGrTexture white = GrTextureCreateSolid(0xFFFFFFFF);
    HGrTextureCube around = GrTextureCubeCreateSolid(0xFFFFFFFF, 0);
    constexpr uint32_t kTransforms[4] = {};
    for (uint32_t id = kGrFileMotionBlur; id < kGrFileEnd; ++id) {
        std::vector<HGrTexture> textures(4, white);
        // There are four materials for shining ground, and then the same four again, twice as bright. Their last
        // texture is the cube map of the surroundings.
        constexpr uint32_t kTexturesBeforeCube[] = {5, 3, 4, 2};
        const uint32_t first =
            id < kGrFileGroundNearShineBright ? kGrFileGroundNearShine : kGrFileGroundNearShineBright;
        const bool isShining = id >= first && id < first + std::size(kTexturesBeforeCube);
        if (isShining) {
            textures.assign(kTexturesBeforeCube[id - first], white);
            textures.push_back(around);
        }
        HGrMaterial material = GrMaterialCreateFromFile(FileIdToName(id), textures, kTransforms);
        if (!GrDevicePrepareMaterial(device, material)) {
            const char* reason = GrMaterialIsValid(material) ? "" : ": it needs more textures or transforms";
            std::fprintf(stderr, "The device can't draw material %u%s.\n", id, reason);
            s_isGood = false;
        }
        HandleClose(material);
    }
    HandleClose(around);
    HandleClose(white);
}

// The sheet's pictures, row by row.
class Sheet {
public:
    Sheet() : m_font(GrFontCreateBuiltin()) {}
    ~Sheet() { HandleClose(m_font); }

    // Adds the latest frame to the sheet, with a caption.
    void Take(const char16_t* name) {
        DrawCaption(m_font, name);
        ReferenceTake(image, m_next++, kSize);
    }

    TestImage image{kImgArgb8888, {kColumns * kSize.width, kRows* kSize.height}, kReferenceLevels};

private:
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
            PostProcManagerRender(scene.Models(), {}, kClearsColor, kSceneSky);
            if (frame == kFrames) sheet.Take(look.name);
            GrDeviceEndFrame(device);
        }
    }
    PostProcReset();
    GrDeviceSetDebugView(device, 0);
}

// Shows each map for a while, because plants and fireworks take some time to appear.
void DrawMaps(HGrDevice device, Sheet& sheet) {
    uint32_t loaded = 0;
    for (const View& view : kViews) {
        if (Assign(loaded, view.map)) MapLoadByName(FileIdToName(view.map));
        MapSetTerrainBudgetMode(MapTerrainBudget::kAll);
        MapCamera camera = MapFrameBehind(view.place, view.bearing);
        if (view.hasFireworks) {
            RandomSeedThread(1, 2);
            MapFrameStartFireworks();
            camera = {{-200, -600, -150}, {1800, -1000, -960}};  // the fireworks rise over the sea
        }
        for (int step = 0; step < (view.hasFireworks ? 49 : 8); ++step) {
            MapFrameCollect(camera, 0.1f);
            GrDeviceEndFrame(device);
        }
        MapFrameRender(camera, 0.1f);
        sheet.Take(view.name);
        GrDeviceEndFrame(device);
        MapEnvStopFireworks();
    }
    MapUnload();
    PostProcReset();
}

void DrawYard(HGrDevice device, Sheet& sheet) {
    GrDeviceSetHaze(device, kYardSky, 1500, 9000);
    auto take = [&](Yard& yard, const char16_t* name) {
        constexpr int kFrames = 20;
        for (int frame = 1; frame <= kFrames; ++frame) {
            PostProcManagerRender(yard.Step(), {}, kClearsColor, kYardSky);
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

void DrawFigures(HGrDevice device, Sheet& sheet) {
    const SampleTables tables;
    CpsStartup();
    for (const auto& [name, looks] : kFigures) {
        Figures figures(looks());
        for (bool isLast : {false, true}) {
            PostProcManagerRender(figures.Show(36, 460), {}, kClearsColor, kSceneSky);
            if (isLast) sheet.Take(name);
            GrDeviceEndFrame(device);
        }
    }
}

void DrawSquare(HGrDevice device, Sheet& sheet) {
    RandomSeedThread(1, 2);
    Square square(device, kSize);
    square.Live(0.8f, [&] { sheet.Take(u"People in the game"); });
}

void DrawPlain(HGrDevice device, std::span<const HGrModel> models, GrArgb sky, const TestImage& picture) {
    GrDeviceClear(device, kGrClearColor | kGrClearDepth, sky);
    GrDeviceRenderModels(device, models);
    GrDeviceReadBackBuffer(device, kImgArgb8888, kSize, picture.levels[0]);
    GrDeviceEndFrame(device);
}

// What both versions of Direct3D can draw.
void DrawPlainScene(GrBackEndKind kind, const TestImage& picture) {
    RandomSeedThread(1, 2);  // makes the sparks fly the same way again
    const Owned device(CreateRealDevice(kind, kSize));
    Scene scene(device);
    for (int i = 0; i < 90; ++i) scene.Step();
    DrawPlain(device, scene.Models(), kSceneSky, picture);
}

void CompareVersions() {
    TestImage by8(kImgArgb8888, kSize, kReferenceLevels), by9(kImgArgb8888, kSize, kReferenceLevels);
    DrawPlainScene(GrBackEndKind::kDx8, by8);
    DrawPlainScene(GrBackEndKind::kDx9, by9);
    if (ReferenceIsLike(by8, by9)) return;
    std::fprintf(stderr, "Direct3D 8 draws another picture.\n");
    s_isGood = false;
}

}  // namespace

int main(int count, char** words) {
    if (count < 3) {
        std::fprintf(stderr, "Usage: SceneSheet CONTENT FILE.tga|FILE.dds [GOOD.dds]\n");
        return 2;
    }
    PackedContent content(words[1]);
    TellProblems();
    CompareVersions();
    HGrDevice device = CreateRealDevice(GrBackEndKind::kDx9, kSize);
    if (!PostProcInitialize()) std::fprintf(stderr, "This device has no effects.\n");
    PrepareMaterials(device);
    {
        Sheet sheet;
        DrawLooks(device, sheet);
        DrawYard(device, sheet);
        DrawFigures(device, sheet);
        DrawMaps(device, sheet);
        DrawSquare(device, sheet);
        if (!ReferenceKeep(sheet.image, words[2], count > 3 ? words[3] : nullptr)) s_isGood = false;
    }
    ModelShutdown();
    PostProcShutdown();
    HandleClose(device);
    return s_isGood && !g_hadProblem ? 0 : 1;
}
