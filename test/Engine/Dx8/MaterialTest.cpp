#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"
#include "test/Engine/Dx8/Stage8.h"

namespace {

// A material with the stages in s_stages and the blend code in s_blend. The graphics layer isn't there, so the test
// itself splits the stages into passes when the device asks for them.
class Materials8 : public Bench8 {
protected:
    Materials8() {
        s_blend = s_descFlags = 0;
        device.adapter.textureStages = 8;
        device.layer.idMarkCopied = [](GrDeviceId, GrIdType, uint32_t) {};
        device.layer.materialGetPass = [](GrMaterialDescId, uint32_t pass, uint32_t* counts, GrStageRecord* records) {
            size_t first = 0;
            for (uint32_t i = 0; i < pass; ++i) first += counts[i] - 1;
            const size_t count = std::min(s_stages.size() - first, size_t{counts[pass]} - 1);
            std::ranges::copy(std::span(s_stages).subspan(first, count), records);
            records[count] = {.colorOp = s_blend, .alphaOp = kGrStagePassEnd, .texture = -1};
            counts[pass] = uint32_t(count) + 1;
            return GrPassInfo{s_descFlags, first + count == s_stages.size(), count > 0};
        };
    }
    const Dx8Material& Compile() {
        device.ReleaseMaterialsAndShaders();
        return Dx8GetMaterial(device, {1});
    }

    static constexpr GrStageRecord kTexture = {.inputs = kGrInputTextureColor, .alphaOp = 16, .transform = -1};
    static inline std::vector<GrStageRecord> s_stages;
    static inline uint32_t s_blend, s_descFlags;
};

// A fifth texture can't have a transform in the same pass, because the haze uses the registers for it.
TEST_F(Materials8, APassMovesAtMostFourTextures) {
    s_stages.assign(5, kTexture);
    EXPECT_EQ(Compile().size(), 1u);
    for (GrStageRecord& stage : s_stages) stage.transform = 0;
    const Dx8Material& material = Compile();
    ASSERT_EQ(material.size(), 2u);
    EXPECT_EQ(material[0].coords.size(), 4u);
}

TEST_F(Materials8, AreMadeAgainAfterTheDeviceWasLost) {
    s_stages.assign(3, kTexture);
    g_fake.validateResult = D3DERR_DEVICELOST;
    EXPECT_EQ(device.GetPassCount({1}), 0u);
    EXPECT_TRUE(device.isLost);
    g_fake.validateResult = D3D_OK;
    device.isLost = false;
    device.AfterReset();
    EXPECT_EQ(device.GetPassCount({1}), 1u);
}

TEST_F(Materials8, FaintPixelsAreLeftOutAsTheBlendCodeSays) {
    constexpr uint32_t kAtLeast = D3DCMP_GREATEREQUAL, kAtMost = D3DCMP_LESSEQUAL;
    const struct {
        uint32_t blend, descFlags, function, reference;  // function 0: no test
    } kCases[] = {
        {0, 0, 0, 0},  {0, kGrDescTestsAlpha, kAtLeast, 1},   {1, 0, kAtLeast, 128}, {8, 0, kAtMost, 254},
        {12, 0, 0, 0}, {12, kGrDescTestsAlpha, kAtMost, 254},
    };
    s_stages = {kTexture};
    for (const auto& [blend, descFlags, function, reference] : kCases) {
        s_blend = blend;
        s_descFlags = descFlags;
        const DxStateList& states = Compile()[0].states;
        auto get = [&](uint32_t wanted) {
            for (const auto& [state, value] : states)
                if (state == wanted) return value;
            return 0u;
        };
        EXPECT_EQ(get(D3DRS_ALPHAFUNC), function) << blend;
        EXPECT_EQ(get(D3DRS_ALPHAREF), reference) << blend;
    }
}

// A vertex shader computes the coordinates itself. Only the projective division is left to the stage.
TEST_F(Materials8, StagesSayWhereCoordinatesComeFrom) {
    s_stages = {kTexture, kTexture};
    s_stages[0].coordSet = 1;
    s_stages[0].transform = 0;
    s_stages[1].coordSet = -2;
    s_stages[1].flags = kGrStageProjected;
    const Dx8Pass& pass = Compile()[0];
    DxResetStates(device);
    auto apply = [&](bool hasVertexShader) {
        g_fake.Clear();
        Dx8ApplyPass(device, pass, hasVertexShader);
        std::vector<std::string> calls;
        for (const std::string& call : g_fake.Find("SetTextureStageState"))
            if (call.find(" 11 ") != call.npos || call.find(" 24 ") != call.npos) calls.push_back(call.substr(21));
        return calls;
    };
    EXPECT_EQ(apply(false), (std::vector<std::string>{"0 11 1", "0 24 2", "1 11 65536", "1 24 259"}));
    EXPECT_EQ(apply(true), (std::vector<std::string>{"0 24 0", "1 24 256"}));
    s_stages = {kTexture};
    Dx8ApplyPass(device, Compile()[0], false);
    EXPECT_EQ(g_fake.Find("SetTextureStageState 1 1 ").back(), "SetTextureStageState 1 1 1");
}

TEST_F(Materials8, ARefusedShaderGetsFewerLights) {
    const Dx8VsKey key = {.format = D3DFVF_XYZ | D3DFVF_NORMAL, .directionalLights = 2, .pointLights = 3};
    g_fake.refusedShaders = 4;
    const Dx8Shader& shader = Dx8GetVertexShader(device, key);
    EXPECT_EQ(g_fake.Count("CreateVertexShader"), 5u);
    for (const Dx8Constant& constant : shader.constants)
        EXPECT_TRUE(constant.id <= kDx8LightDir || constant.id == kDx8LightDirDiffuse || constant.id == kDx8Numbers)
            << constant.id;
    EXPECT_EQ(&Dx8GetVertexShader(device, key), &shader);
    device.ReleaseMaterialsAndShaders();
    g_fake.refusedShaders = 5;
    EXPECT_EXIT(Dx8GetVertexShader(device, key), testing::ExitedWithCode(1), "");
}

TEST_F(Stage8, MaterialsBringTheirOwnPrograms) {
    constexpr uint32_t kPixel[] = {0xFFFF0101, 1, 0x800F0000, 0xA0E40000, 0xFFFF};  // mov r0, c0
    constexpr uint32_t kVertex[] = {0xFFFE0101, 0xF002, 0, 0x800F0000, 1, 0xC00F0000, 0x80E40000, 0xFFFF};
    auto make = [&](GrProgramKind kind, std::span<const uint32_t> words, std::span<const char* const> names) {
        return GrMaterialProgramCreate(kind, {reinterpret_cast<const uint8_t*>(words.data()), words.size_bytes()},
                                       names);
    };
    const char* const kName = "grHalf";
    HGrMaterialProgram pixel = make(GrProgramKind::kPixel, kPixel, {&kName, 1}),
                       vertex = make(GrProgramKind::kVertex, kVertex, {});
    const GrMaterialProgramPass pass = {.pixel = pixel, .vertex = vertex};
    HGrMaterial material = GrMaterialCreateFromPrograms({&pass, 1}, kGrMaterialTwoSided);
    HGrModel model = Model(Triangle(), material);
    Render({model});
    EXPECT_EQ(g_fake.Count("CreatePixelShader 5"), 1u);
    EXPECT_EQ(g_fake.Count("CreateVertexShader"), 1u);
    EXPECT_EQ(g_fake.Find("SetPixelShaderConstant").back(), "SetPixelShaderConstant 0 1");
    EXPECT_EQ(g_fake.Count("DrawIndexed"), 1u);

    HandleClose(model);
    std::erase(handles, model);
    for (HandleRec* handle : std::initializer_list<HandleRec*>{material, pixel, vertex}) HandleClose(handle);
    Render({Model(Triangle(), Plain())});
    EXPECT_EQ(g_fake.Count("DeletePixelShader"), 1u);
    EXPECT_EQ(g_fake.Count("DeleteVertexShader"), 1u);
}

}  // namespace
