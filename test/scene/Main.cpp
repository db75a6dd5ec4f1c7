// Draws a scene with all that the graphics layer can show, once for each effect of the screen, on the real device but
// without a display. Look at it after changing what draws: SceneSheet sample/content sheet.tga
//
// As a test it compares the sheet with the one that was last found good, which is kept at a quarter of its size. When
// the change is wanted, keep the new one: SceneSheet sample/content test/scene/Sheet.dds

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <vector>

#include "Engine/Archive/File.h"
#include "Engine/Dx9/Dx9Ddi.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrCloth.h"
#include "Engine/Graphics/GrEffects.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "sample/pack/Pack.h"
#include "test/Engine/Image/TestImage.h"

namespace {

constexpr ImgSize kSize = {480, 360};
constexpr uint32_t kColumns = 3;
constexpr uint32_t kLevels = 3, kShrink = 1 << (kLevels - 1);  // of the sheet; the smallest one is compared
constexpr uint32_t kLit = 2 | kGrStageColorFromB | kGrStageAlphaFromB;
constexpr float kStep = 1.0f / 30;
constexpr GrArgb kBackground = 0xFF405070;

// A soft round spot, white in the middle.
HGrTexture MakeSpot() {
    TestImage image(kImgArgb8888, {32, 32});
    for (uint32_t y = 0; y < 32; ++y)
        for (uint32_t x = 0; x < 32; ++x) {
            const float way = std::hypot(float(x) - 15.5f, float(y) - 15.5f) / 15.5f;
            image.At(x, y) = uint32_t(255 * std::fmax(0, 1 - way)) * 0x01010101;
        }
    ImgMipGenerate(image, 1, image.levelCount);
    return GrTextureCreate(image);
}

class Scene {
public:
    Scene() {
        TestImage picture(kImgArgb8888, {128, 128});
        DrawPicture(picture, false);
        ImgMipGenerate(picture, 1, picture.levelCount);
        HGrMaterial painted = MakeMaterial(GrTextureCreate(picture), 0, kLit);
        HGrMaterial stone = MakeMaterial(GrTextureCreateSolid(0xFF909080), 0, kLit);
        HGrMaterial shadow = MakeMaterial(GrTextureCreateSolid(0x80000000), 7, 0);
        HGrMaterial spark = MakeMaterial(MakeSpot(), 3, kLit);
        HGrMaterial veil = MakeMaterial(GrTextureCreateSolid(0xFFFFFFFF), 4, kLit, kGrMaterialTwoSided);

        m_box = Add(Keep(GrGeosetCreateBox({-40, -40, -80}, {40, 40, 0})), painted, {0, 0, 0});
        Add(Keep(GrGeosetCreateBox({-400, -400, 0}, {400, 400, 10})), stone, {0, 0, 0});
        Add(Keep(GrGeosetCreateCylinder({0, 0}, -150, 0, 4, 12)), stone, {-120, 60, 0});
        m_models.push_back(Keep(GrModelCreateDisc({0, 0, 0}, 24, 60, GrMapping::kWhole, shadow)));
        Place(m_models.back(), {0, 0, -0.5f});

        m_cloud = Keep(GrCloudCreate({.size = 14, .acceleration = {0, 0, 60}, .life = {1, 2}, .flags = kGrCloudQuads}));
        const GrKey<GrArgb> fire[] = {{0, 0xFFFFFFA0}, {1, 0xFFFF6020}, {2, 0x00400000}};
        GrCloudSetColorKeys(m_cloud, fire);
        GrCloudAddEmitter(m_cloud, {.kind = GrEmitterKind::kSphere,
                                    .interval = 0.01f,
                                    .radius = {0, 5},
                                    .velocity = {0, 0, -110},
                                    .random = {0, 30}});
        Add(m_cloud, spark, {120, 60, -10});

        m_lightning = Keep(GrLightningCreate(
            {.life = {0.2f, 0.3f}, .points = 15, .textureLength = 100, .halfWidth = 4, .jitter = 0.15f}));
        GrLightningAddSource(m_lightning, {{.position = {-120, 60, -150}}, 0.1f});
        GrLightningAddTarget(m_lightning, {.position = {120, 60, -90}});
        const GrKey<GrArgb> blue = {0, 0xFF8090FF};
        GrLightningSetColorKeys(m_lightning, {&blue, 1});
        Add(m_lightning, spark, {0, 0, 0});

        m_streak = Keep(GrStreakCreate(0));
        GrStreakAddRibbon(m_streak, {.life = 0.8f, .interval = 0.05f});
        GrStreakSetColor(m_streak, 0, 0xFF60FF80);
        Add(m_streak, veil, {0, 0, 0});

        m_cloth = Keep(MakeFlag());
        m_flag = Add(m_cloth, painted, {-120, 60, -145});

        HGrLight sun = Keep(GrLightCreate(GrLightKind::kDirectional, {200, 230, 255}, 1));
        GrLightSetDirection(sun, Vec3Normalize({0.4f, 0.6f, 0.7f}));
        GrLightSetSecondaryColor(sun, {90, 70, 60}, 1);
        for (int i = 0; i < 90; ++i) Step();
    }
    ~Scene() {
        for (HandleRec* handle : m_handles) HandleClose(handle);
    }

    void Step() {
        m_time += kStep;
        GrTransPush(kGrStackWorld);
        GrTransRotate(kGrStackWorld, {0, 0, 1}, m_time);
        GrModelSetTransform(m_box, 0);
        GrTransPop(kGrStackWorld);

        const bool isOn[] = {true};
        GrCloudUpdate(m_cloud, kStep, isOn);
        GrLightningStep(m_lightning, 1, kStep, 1);
        const float angle = m_time * 5;
        const Vec3 way = {std::cos(angle), std::sin(angle), 0};
        auto at = [&](float radius) { return Vec3Add(Vec3Scale(way, radius), {0, 0, -100}); };
        GrStreakUpdate(m_streak, 0, kStep, {at(70)}, {at(90)});
        GrStreakEndFrame(m_streak);
        GrClothUpdate(m_cloth, {.model = m_flag,
                                .part = 0,
                                .seconds = kStep,
                                .iterations = 10,
                                .acceleration = {60, -120 + 60 * std::sin(m_time * 4), 200},
                                .mass = 10});
    }

    std::vector<HGrModel> Models() {
        GrTransLoadIdentity(kGrStackProjection);
        GrTransPerspectiveFov(kGrStackProjection, 1.0f, 2000);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, {60, -420, -190}, {0, 0, -60}, {0, 0, -1});
        GrModelBindViewList(m_models);
        return m_models;
    }

private:
    template <class H>
    H Keep(H handle) {
        m_handles.push_back(handle);
        return handle;
    }
    HGrMaterial MakeMaterial(HGrTexture texture, uint32_t op, uint32_t stageFlags, uint32_t flags = 0) {
        const GrMaterialStage stage = {Keep(texture), op, stageFlags};
        return Keep(GrMaterialCreate({&stage, 1}, flags));
    }
    HGrModel Add(HGrGeometry geometry, HGrMaterial material, const Vec3& place) {
        const GrModelPartDesc part = {geometry, material};
        HGrModel model = Keep(GrModelCreate({&part, 1}));
        Place(model, place);
        return m_models.emplace_back(model);
    }
    static void Place(HGrModel model, const Vec3& place) {
        GrTransPush(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, place);
        GrModelSetTransform(model, 0);
        GrTransPop(kGrStackWorld);
    }

    static HGrCloth MakeFlag() {
        constexpr uint32_t kWidth = 13, kHeight = 9, kParticles = kWidth * kHeight;
        constexpr float kGap = 7;
        // Its left edge hangs on the pole: columns come first.
        std::vector<float> particles, lengths;
        std::vector<uint16_t> indices, pairs;
        auto tie = [&](uint32_t a, uint32_t b, float length) {
            pairs.insert(pairs.end(), {uint16_t(a), uint16_t(b)});
            lengths.push_back(length);
        };
        for (uint32_t i = 0; i < kParticles; ++i) {
            const uint32_t x = i / kHeight, y = i % kHeight;
            particles.insert(particles.end(),
                             {kGap * float(x), 0, kGap * float(y), float(x) / (kWidth - 1), float(y) / (kHeight - 1)});
            if (x + 1 < kWidth) tie(i, i + kHeight, kGap);
            if (y + 1 < kHeight) tie(i, i + 1, kGap);
            if (x + 1 == kWidth || y + 1 == kHeight) continue;
            tie(i, i + kHeight + 1, kGap * 1.4142f);
            for (uint32_t corner : {i, i + 1, i + kHeight, i + kHeight, i + 1, i + kHeight + 1})
                indices.push_back(uint16_t(corner));
        }
        const uint32_t groups[kHeight] = {}, slotCount = 1, slot = 0;
        HGrCloth cloth = GrClothCreate({.particleCount = kParticles,
                                        .particles = particles.data(),
                                        .indices = indices,
                                        .pinnedCount = kHeight,
                                        .groups = groups,
                                        .bones = {{&slotCount, 1}, {&slot, 1}},
                                        .flags = kGrClothTwoSided | kGrClothUnitNormals});
        GrClothSetConstraints(cloth, 0, pairs, lengths);
        return cloth;
    }

    std::vector<HandleRec*> m_handles;
    std::vector<HGrModel> m_models;
    HGrModel m_box, m_flag;
    HGrCloud m_cloud;
    HGrLightning m_lightning;
    HGrStreak m_streak;
    HGrCloth m_cloth;
    float m_time = 0;
};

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

// The program's content, packed for this run.
class Content {
public:
    explicit Content(const char* folder) {
        PackFolder(folder, m_path);
        m_archive = FileArchiveOpen(m_path.u16string().c_str(), kFileRead);
        FileArchiveSetDefault(m_archive);
    }
    ~Content() {
        FileArchiveSetDefault(nullptr);
        HandleClose(m_archive);
        std::filesystem::remove(m_path);
    }

private:
    std::filesystem::path m_path =
        std::filesystem::temp_directory_path() / ("scene-" + std::to_string(getpid()) + ".dat");
    HArchive m_archive;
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

void DrawSheet(const TestImage& sheet) {
    setenv("SDL_VIDEODRIVER", "offscreen", 1);
    GrBackEndSet(GrBackEndKind::kDx9, Dx9DdiExecute);
    HGrDevice device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kWidth, kSize.width);
    GrDeviceSetModeSetting(device, GrDevMode::kWindowed, GrDevSetting::kHeight, kSize.height);
    GrDeviceSetMode(device, GrDevMode::kWindowed);
    if (!PostProcInitialize()) std::fprintf(stderr, "This device has no effects.\n");
    {
        Scene scene;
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
                PostProcManagerRender(scene.Models(), {}, true, kBackground);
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

Array<uint8_t> ReadFile(const char* path) {
    Array<uint8_t> bytes;
    if (std::FILE* file = std::fopen(path, "rb")) {
        for (int byte; (byte = std::fgetc(file)) != EOF;) bytes.Add(uint8_t(byte));
        std::fclose(file);
    }
    return bytes;
}
bool WriteFile(const char* path, const Array<uint8_t>& bytes) {
    std::FILE* file = std::fopen(path, "wb");
    if (!file) return false;
    const bool isWritten = std::fwrite(bytes.Data(), 1, bytes.Count(), file) == bytes.Count();
    return std::fclose(file) == 0 && isWritten;
}

// Each square's mean color may differ a little: devices round in their own ways.
bool IsLike(const TestImage& small, const char* path) {
    constexpr uint32_t kSquare = 10;
    constexpr int kTolerance = 12;
    const Array<uint8_t> file = ReadFile(path);
    ImgFileInfo info;
    const ImgBytes bytes = {file.Data(), file.Count()};
    if (!ImgDdsProbe(bytes, info) || info.size != small.size) return false;
    TestImage packed(info.format, info.size, 1), good(kImgArgb8888, info.size, 1);
    if (!ImgDdsRead(bytes, packed)) return false;
    ImgBltConvert(good, packed);
    uint32_t differences = 0;
    for (uint32_t top = 0; top < small.size.height; top += kSquare)
        for (uint32_t left = 0; left < small.size.width; left += kSquare)
            for (uint32_t shift = 0; shift < 24; shift += 8) {
                int difference = 0;
                for (uint32_t i = 0; i < kSquare * kSquare; ++i) {
                    const uint32_t x = left + i % kSquare, y = top + i / kSquare;
                    difference += int(small.At(x, y) >> shift & 0xFF) - int(good.At(x, y) >> shift & 0xFF);
                }
                if (std::abs(difference) <= kTolerance * int(kSquare * kSquare)) continue;
                if (!differences++) std::printf("First difference at %u, %u\n", left * kShrink, top * kShrink);
            }
    std::printf("%u differences\n", differences);
    return differences == 0;
}

}  // namespace

int main(int count, char** words) {
    if (count < 3) {
        std::fprintf(stderr, "Usage: SceneSheet CONTENT FILE.tga|FILE.dds [GOOD.dds]\n");
        return 2;
    }
    constexpr uint32_t kRows = (std::size(kLooks) + kColumns - 1) / kColumns;
    TestImage sheet(kImgArgb8888, {kColumns * kSize.width, kRows * kSize.height}, kLevels);
    {
        Content content(words[1]);
        DrawSheet(sheet);
    }
    ImgMipGenerate(sheet, 1, kLevels);
    TestImage small(kImgArgb8888, ImgCalcLevelSize(sheet.size, kLevels - 1), 1);
    std::memcpy(small.levels[0], sheet.levels[kLevels - 1], small.Bytes(0));

    Array<uint8_t> file;
    if (std::string_view(words[2]).ends_with(".dds")) {
        TestImage packed(kImgDxt1, small.size, 1);
        ImgBltConvert(packed, small);
        ImgDdsWrite(packed, file);
    } else {
        ImgTgaWrite({sheet.format, sheet.size, 1, sheet.levels}, file);
    }
    if (!WriteFile(words[2], file)) {
        std::perror(words[2]);
        return 2;
    }
    return count > 3 && !IsLike(small, words[3]) ? 1 : 0;
}
