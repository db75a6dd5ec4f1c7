#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"
#include "Platform/OsInput.h"
#include "test/Engine/Dx9/Stage9.h"

namespace {

// Returns the draw calls, and the calls that begin with `state`, in their order.
std::vector<std::string> Between(std::string_view state) {
    std::vector<std::string> calls;
    for (const std::string& call : g_fake.calls) {
        if (call.starts_with("Draw")) calls.emplace_back("Draw");
        if (call.starts_with(state)) calls.push_back(call);
    }
    return calls;
}

TEST_F(Stage, VerticesOfTheSameFormatAreDrawnTogether) {
    HGrMaterial material = Plain(0);
    auto modelWith = [&](uint32_t textureSets) {
        return Model(Triangle(kGrFvfPosition | ((1u << textureSets) - 1) << 8), material);
    };
    Render({modelWith(0), modelWith(1), modelWith(2), modelWith(3), modelWith(0), modelWith(4)});
    EXPECT_EQ(Between("SetStreamSource"),
              (std::vector<std::string>{"SetStreamSource 12", "Draw", "Draw",  //
                                        "SetStreamSource 20", "Draw",          //
                                        "SetStreamSource 28", "Draw",          //
                                        "SetStreamSource 36", "Draw",          //
                                        "SetStreamSource 44", "Draw", "SetStreamSource 0"}));
}

TEST_F(Stage, EachPassCoversTheWholeRunOfItsMaterial) {
    HGrMaterial twice = Plain(kGrInputLightColor, kGrMaterialTwoSided, 2), once = Plain();
    Render(
        {Model(Triangle(), twice), Model(Triangle(), twice), Model(Triangle(kGrFvfPosition | kGrFvfNormal, 50), once)});
    // The second pass draws the same geosets as the first.
    const std::vector<std::string> expected = {
        "Draw", "Draw", "SetRenderState 23 3", "Draw", "Draw", "SetRenderState 23 4", "Draw"};
    std::vector<std::string> calls = Between("SetRenderState 23");
    calls.erase(calls.begin(), std::ranges::find(calls, "Draw"));
    EXPECT_EQ(calls, expected);
}

TEST_F(Stage, NothingIsMadeForAnUnchangedScene) {
    const GrMaterialStage stage = {Keep(GrTextureCreateSolid(0xFF112233))};
    HGrModel plain = Model(Triangle(), Plain());
    HGrModel textured = Model(Triangle(kGrFvfPosition | 0x100), Keep(GrMaterialCreate({&stage, 1})));
    for (int frame = 0; frame < 3; ++frame) {
        g_fake.Clear();
        Render({plain, textured});
        GrDeviceEndFrame(device);
        EXPECT_EQ(g_fake.Count("Create") == 0, frame > 0);
    }
}

TEST_F(Stage, StagesOfTheLastMaterialDontStayOn) {
    HGrTexture texture = Keep(GrTextureCreateSolid(0xFF808080));
    const GrDeviceStage states[] = {{texture, kGrInputTextureColor, 0, 16}, {texture, kGrInputTextureColor, 3, 16}};
    const GrMaterialPass two = {0, states}, one = {0, {states, 1}};
    HGrModel first = Model(Triangle(kGrFvfPosition | 0x100), Keep(GrMaterialCreateWithStates({&two, 1})));
    HGrModel second = Model(Triangle(kGrFvfPosition | 0x100), Keep(GrMaterialCreateWithStates({&one, 1})));
    Render({first});
    EXPECT_EQ(g_fake.Find("SetTextureStageState 1 1").back(), "SetTextureStageState 1 1 7");
    Render({second});
    EXPECT_EQ(g_fake.Find("SetTextureStageState 1 1").back(), "SetTextureStageState 1 1 1");
}

TEST_F(Stage, HazeKeepsItsColorFromMaterialToMaterial) {
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceSetHaze(device, 0x808080, 10, 100);
    HGrModel model = Model(Triangle(), Plain());
    for (int i = 0; i < 2; ++i) {
        Render({model, Model(Triangle(), Plain(kGrInputLightColor, 0))});
        EXPECT_EQ(g_fake.Find("SetRenderState 34").back(), "SetRenderState 34 8421504");
    }
}

TEST_F(Stage, ADriverFailureStopsTheBatchAndIsReported) {
    HGrModel models[] = {Model(Triangle(), Plain()), Model(Triangle(), Plain())};
    g_fake.drawResult = D3DERR_DRIVERINTERNALERROR;
    Render({models[0], models[1]});
    EXPECT_EQ(g_fake.Count("Draw"), 1u);
    while (OsInputPumpOne()) continue;
    GrDeviceEndFrame(device);
    bool isAsked = false;
    for (OsInputRecord record; OsInputNextRecord(record);) isAsked |= record.kind == OsInputKind::kDeviceFailed;
    EXPECT_TRUE(isAsked);
}

TEST_F(Stage, TheWatersPlaneCutsAtDepthZero) {
    HGrModel model = Model(Triangle(kGrFvfPosition, 10), Plain(0));
    GrDeviceClear(device, kGrClearColor, 0);
    const GrPlane plane = {0, 1, 0, -2};  // keeps what is above y = 2
    GrDeviceSetClipPlanes(device, {&plane, 1});
    Render({model});
    const auto& rows = g_fake.device->constants;  // the whole transform from the model to the screen
    auto depthOf = [&](const Vec3& p) { return rows[2][0] * p.x + rows[2][1] * p.y + rows[2][2] * p.z + rows[2][3]; };
    EXPECT_NEAR(depthOf({5, 2, 30}), 0, 1e-4f);
    EXPECT_NEAR(depthOf({-3, 7, 80}), 5, 1e-4f);
}

TEST_F(Stage, TexturesAreCountedMarkedAndUpdated) {
    ImgPicture picture(kImgArgb8888, {64, 32});
    picture.ZeroPixels();
    picture.levelCount = 7;
    HGrTexture texture = Keep(GrTextureCreate(picture, kGrTextureIsWritable));
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceFlush(device);
    GrDevicePreloadTextures(device, {&texture, 1});
    EXPECT_EQ(g_fake.Find("CreateTexture"), std::vector<std::string>{"CreateTexture 64x32 7 levels usage 0 format 21"});

    HGrTexture stamp = Keep(GrTextureCreate(picture));
    GrTextureBlt(texture, {8, 4}, stamp, {0, 0, 16, 8});
    GrDevicePreloadTextures(device, {&texture, 1});
    EXPECT_EQ(g_fake.Find("AddDirtyRect"), std::vector<std::string>{"AddDirtyRect 8 4 24 12"});
}

TEST_F(Stage, AFilesStageCanNameATextureThatItsMaterialLacks) {
    constexpr uint32_t kFile[] = {0x54414D56, 4,  0x544D5247, 24, 1,  0,  0, 0, 0,   0,    0x4E535247, 44,
                                  1,          20, 20,         20, 20, 20, 0, 0, ~0u, 0x31, 9};
    const std::span file(reinterpret_cast<const uint8_t*>(kFile), sizeof kFile);
    HGrTexture textures[] = {Keep(GrTextureCreateSolid(0xFF112233)), Keep(GrTextureCreateSolid(0xFF445566))};
    Render({Model(Triangle(kGrFvfPosition | 0x100), Keep(GrMaterialCreateFromData(file, textures)))});
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 1u);
    EXPECT_EQ(g_fake.Count("SetTexture 0 1"), 0u);
}

TEST_F(Stage, ATextureThatCantBeMadeShowsNothing) {
    GrDeviceClear(device, kGrClearColor, 0);
    GrDeviceFlush(device);
    const GrMaterialStage good = {Keep(GrTextureCreateSolid(0xFF112233))},
                          bad = {Keep(GrTextureCreateSolid(0xFF445566))};
    Render({Model(Triangle(kGrFvfPosition | 0x100), Keep(GrMaterialCreate({&good, 1})))});
    g_fake.textureResult = D3DERR_OUTOFVIDEOMEMORY;
    g_fake.Clear();
    Render({Model(Triangle(kGrFvfPosition | 0x100), Keep(GrMaterialCreate({&bad, 1})))});
    EXPECT_EQ(g_fake.Count("SetTexture 0 1"), 0u);
}

}  // namespace
