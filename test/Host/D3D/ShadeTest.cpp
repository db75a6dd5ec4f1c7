#include <bit>

#include "test/Host/D3D/Studio.h"

namespace {

constexpr uint32_t F(float value) { return std::bit_cast<uint32_t>(value); }

// Draws a single pixel, and reads its colour and alpha.
class Booth : public Studio {
public:
    Booth() : Studio(8, 8), m_target(MakeTarget(8, 8)), m_surface(GetSurface(*m_target)) {
        device->SetRenderTarget(m_surface.get());
        device->SetRenderState(D3DRS_ZENABLE, 0);
    }
    D3DColor Draw(D3DColor diffuse) {
        device->Clear(D3DCLEAR_TARGET, 0x12345678);
        DrawRectangle(0, 0, 8, 8, diffuse);
        return Read(*m_surface)[3 * 8 + 3];
    }

private:
    D3DPtr<IDirect3DTexture> m_target;
    D3DPtr<IDirect3DSurface> m_surface;
};

TEST(D3DShade, ShowsEachFormatsColors) {
    const struct {
        D3DFormat format;
        std::vector<uint8_t> bytes;
        D3DColor seen;
    } kCases[] = {
        {D3DFMT_A8R8G8B8, {0x10, 0x20, 0x30, 0x40}, 0x40302010},
        {D3DFMT_X8R8G8B8, {0x10, 0x20, 0x30, 0x40}, 0xFF302010},
        {D3DFMT_A4R4G4B4, {0x21, 0x43}, 0x44332211},
        {D3DFMT_A1R5G5B5, {0x1F, 0x80}, 0xFF0000FF},
        {D3DFMT_X1R5G5B5, {0x00, 0x7C}, 0xFFFF0000},
        {D3DFMT_R5G6B5, {0xE0, 0x07}, 0xFF00FF00},
        {D3DFMT_R32F, {0x00, 0x00, 0x00, 0x3F}, 0xFF80FFFF},
        {D3DFMT_A8L8, {0x10, 0x20}, 0x20101010},
        {D3DFMT_L8, {0x10}, 0xFF101010},
        {D3DFMT_A8, {0x10}, 0x10000000},
        {D3DFMT_V8U8, {0x7F, 0x40}, 0xFFFF81FF},
        {D3DFMT_DXT1, {0x00, 0xF8, 0x00, 0xF8, 0, 0, 0, 0}, 0xFFFF0000},
        {D3DFMT_DXT3, {0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x88, 0x1F, 0, 0x1F, 0, 0, 0, 0, 0}, 0x880000FF},
        {D3DFMT_DXT5, {0x40, 0x40, 0, 0, 0, 0, 0, 0, 0x1F, 0, 0x1F, 0, 0, 0, 0, 0}, 0x400000FF},
    };
    Booth booth;
    booth.device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    booth.device->SetTextureStageState(0, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
    for (const auto& [format, bytes, seen] : kCases) {
        auto texture = booth.MakeTexture(1, 1, format, bytes);
        booth.device->SetTexture(0, texture.get());
        EXPECT_LE(GetDistance(booth.Draw(0), seen), 1u) << format << std::hex << " " << booth.Draw(0);
    }
}

// Texture 0x80402060, diffuse colour 0xC0806020, factor 0x40FF8000.
TEST(D3DShade, CombinesTheStagesOfAMaterial) {
    constexpr uint32_t kDiffuse = D3DTA_DIFFUSE, kCurrent = D3DTA_CURRENT, kTexel = D3DTA_TEXTURE,
                       kFactor = D3DTA_TFACTOR;
    struct Stage {
        uint32_t colorOp, colorArg1, colorArg2, alphaOp, alphaArg1, alphaArg2;
    };
    const struct {
        std::vector<Stage> stages;
        D3DColor seen;
    } kCases[] = {
        {{{D3DTOP_MODULATE, kTexel, kDiffuse, D3DTOP_MODULATE, kTexel, kDiffuse}}, 0x60200C0C},
        {{{D3DTOP_MODULATE2X, kTexel, kDiffuse, D3DTOP_SELECTARG2, kTexel, kDiffuse}}, 0xC0401818},
        {{{D3DTOP_ADD, kTexel, kDiffuse, D3DTOP_ADD, kTexel, kDiffuse}}, 0xFFC08080},
        {{{D3DTOP_ADDSMOOTH, kTexel, kDiffuse, D3DTOP_SELECTARG1, kFactor, kDiffuse}}, 0x40A07474},
        {{{D3DTOP_BLENDTEXTUREALPHA, kTexel, kDiffuse, D3DTOP_SELECTARG1, kTexel, kDiffuse}}, 0x80604040},
        {{{D3DTOP_BLENDTEXTUREALPHAPM, kTexel, kDiffuse, D3DTOP_SELECTARG1, kTexel, kDiffuse}}, 0x80805070},
        {{{D3DTOP_BLENDCURRENTALPHA, kTexel, kDiffuse, D3DTOP_SELECTARG1, kTexel, kDiffuse}}, 0x80503050},
        {{{D3DTOP_MODULATEALPHA_ADDCOLOR, kTexel, kDiffuse, D3DTOP_SELECTARG1, kTexel, kDiffuse}}, 0x80805070},
        {{{D3DTOP_SELECTARG1, kTexel | D3DTA_COMPLEMENT, kDiffuse, D3DTOP_SELECTARG1, kTexel | D3DTA_COMPLEMENT,
           kDiffuse}},
         0x7FBFDF9F},
        {{{D3DTOP_SELECTARG1, kTexel, kDiffuse, D3DTOP_SELECTARG1, kTexel, kDiffuse},
          {D3DTOP_ADD, kCurrent, kFactor, D3DTOP_DISABLE, kDiffuse, kDiffuse}},
         0x80FFA060},
        {{{D3DTOP_SELECTARG1, kTexel, kDiffuse, D3DTOP_SELECTARG1, kTexel, kDiffuse},
          {D3DTOP_DISABLE, kDiffuse, kDiffuse, D3DTOP_MODULATE, kDiffuse, kDiffuse},
          {D3DTOP_ADD, kFactor, kFactor, D3DTOP_ADD, kFactor, kFactor}},
         0x80402060},
        {{{0x12345678, kTexel, kDiffuse, 99, kTexel, kDiffuse}}, 0x80200C0C},
    };
    Booth booth;
    auto texture = booth.MakeTexture<uint32_t>(1, 1, D3DFMT_A8R8G8B8, {0x80402060});
    booth.device->SetTexture(0, texture.get());
    booth.device->SetRenderState(D3DRS_TEXTUREFACTOR, 0x40FF8000);
    for (const auto& [stages, seen] : kCases) {
        for (uint32_t i = 0; i < stages.size(); ++i) {
            const Stage& stage = stages[i];
            const uint32_t values[] = {stage.colorOp, stage.colorArg1, stage.colorArg2,
                                       stage.alphaOp, stage.alphaArg1, stage.alphaArg2};
            for (uint32_t j = 0; j < 6; ++j) booth.device->SetTextureStageState(i, D3DTSS_COLOROP + j, values[j]);
        }
        booth.device->SetTextureStageState(uint32_t(stages.size()), D3DTSS_COLOROP, D3DTOP_DISABLE);
        EXPECT_LE(GetDistance(booth.Draw(0xC0806020), seen), 2u)
            << &stages - &kCases[0].stages << std::hex << " " << booth.Draw(0xC0806020);
    }
}

// The game's water uses this: bumps in the first texture shift the place where the second one is read. Stages and a
// shader give the same result.
TEST(D3DShade, MovesATextureByTheBumpsOfAnother) {
    // clang-format off
    constexpr uint32_t kShader[] = {
        kPs11,
        kD3DOpTex, To(kTexture, 0),
        kD3DOpTexBem, To(kTexture, 1), From(kTexture, 0),
        kD3DOpMov, To(kTemporary, 0), From(kTexture, 1),
        kEnd,
    };
    // clang-format on
    Booth booth;
    auto bumps = booth.MakeTexture<int8_t>(1, 1, D3DFMT_V8U8, {127, -127});
    auto picture = booth.MakeTexture<uint32_t>(2, 2, D3DFMT_A8R8G8B8, {0xFF000001, 0xFF000002, 0xFF000003, 0xFF000004});
    booth.device->SetTexture(0, bumps.get());
    booth.device->SetTexture(1, picture.get());
    auto shader = booth.MakePixelShader(kShader);
    for (bool hasShader : {false, true}) {
        booth.device->SetPixelShader(hasShader ? shader.get() : nullptr);
        booth.device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_BUMPENVMAP);
        booth.device->SetTextureStageState(1, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
        booth.device->SetTextureStageState(1, D3DTSS_ALPHAOP, D3DTOP_SELECTARG1);
        const struct {
            float matrix[4];
            D3DColor seen;
        } kCases[] = {{{}, 0xFF000001},
                      {{0.5f}, 0xFF000002},
                      {{0, 0.5f}, 0xFF000003},
                      {{0, 0, 0.5f}, 0xFF000002},
                      {{0, 0, 0, 0.5f}, 0xFF000003}};
        // A shader uses the matrix of the stage whose texture is moved. The stages use that of the bumps.
        const uint32_t matrixStage = hasShader ? 1 : 0;
        for (const auto& [matrix, seen] : kCases) {
            for (uint32_t i = 0; i < 4; ++i)
                booth.device->SetTextureStageState(matrixStage, D3DTSS_BUMPENVMAT00 + i, F(matrix[i]));
            EXPECT_EQ(booth.Draw(0), seen) << hasShader << std::hex << " " << booth.Draw(0);
        }
    }
}

// Texture 0 is 0x80402060, texture 1 has the texels 1 to 4 in blue, the diffuse colour is 0xC0806020, and the constant
// registers hold (0.25, 0.5, 0.75, 1) and (2, -2, 0, 0.5).
TEST(D3DShade, RunsPixelShaders) {
    constexpr uint32_t kHalved = 15 << 24, kDoubled = 1 << 24, kSaturated = 1 << 20, kTogether = 1 << 30;
    constexpr uint32_t kComplement = 6, kBias2 = 4, kRgb = 7, kAlpha = 8;
    constexpr uint32_t r0 = From(kTemporary, 0), r1 = From(kTemporary, 1), t0 = From(kTexture, 0), v0 = From(kInput, 0),
                       c0 = From(kConstant, 0), c1 = From(kConstant, 1);
    // clang-format off
    const struct {
        const char* what;
        std::vector<uint32_t> words;
        D3DColor seen;
    } kCases[] = {
        {"modulates", {kPs11, kD3DOpTex, To(kTexture, 0), kD3DOpMul, To(kTemporary, 0), t0, v0}, 0x60200C0C},
        {"halves", {kPs11, kD3DOpMov, To(kTemporary, 0) | kHalved, v0}, 0x60403010},
        {"doubles and saturates", {kPs11, kD3DOpMov, To(kTemporary, 0) | kDoubled | kSaturated, v0,
                                   kD3DOpMul, To(kTemporary, 0), r0, c0}, 0xFF406030},
        {"complements", {kPs11, kD3DOpMov, To(kTemporary, 0), From(kInput, 0, kXyzw, kComplement)}, 0x3F7F9FDF},
        {"expands signs", {kPs11, kD3DOpMov, To(kTemporary, 0), From(kInput, 0, kXyzw, kBias2)}, 0x81010000},
        {"limits constants", {kPs11, kD3DOpMul, To(kTemporary, 0), c1, v0}, 0x60800000},
        {"defines constants", {kPs11, kD3DOpDef, To(kConstant, 0), F(1), F(0), F(0.5f), F(0.25f),
                               kD3DOpMov, To(kTemporary, 0), c0}, 0x40FF0080},
        {"blends", {kPs11, kD3DOpLrp, To(kTemporary, 0), From(kConstant, 0, kY), v0, c0}, 0xE0607070},
        {"chooses by sign", {kPs11, kD3DOpCmp, To(kTemporary, 0), c1, v0, c0}, 0xC0808020},
        {"chooses by alpha", {kPs11, kD3DOpMov, To(kTemporary, 0), v0,
                              kD3DOpCnd, To(kTemporary, 0), From(kTemporary, 0, kW), c0, v0}, 0xFF4080BF},
        {"multiplies vectors", {kPs11, kD3DOpDp3, To(kTemporary, 0), v0, c0}, 0x68686868},
        {"works on color and alpha together", {kPs11, kD3DOpMov, To(kTemporary, 0), v0,
                              kD3DOpMov, To(kTemporary, 0, kRgb), From(kTemporary, 0, kW),
                              kD3DOpMov | kTogether, To(kTemporary, 0, kAlpha), From(kTemporary, 0, kZ)}, 0x20C0C0C0},
        {"gives coordinates as colors", {kPs11, kD3DOpTexCoord, To(kTexture, 0), kD3DOpMov, To(kTemporary, 0), t0}, 0xFF606000},
        {"reads where another texture says", {kPs11, kD3DOpTex, To(kTexture, 0), kD3DOpTexReg2Ar, To(kTexture, 1), t0,
                              kD3DOpMov, To(kTemporary, 0), From(kTexture, 1)}, 0xFF000002},
        {"reads where a matrix says", {kPs11, kD3DOpTex, To(kTexture, 0), kD3DOpTexM3x2Pad, To(kTexture, 1), t0,
                              kD3DOpTexM3x2Tex, To(kTexture, 2), t0, kD3DOpMov, To(kTemporary, 0), From(kTexture, 2)}, 0xFF000001},
        {"1.4 reads twice", {kPs14, kD3DOpTex, To(kTemporary, 0), t0, 0xFFFD,
                             kD3DOpTex, To(kTemporary, 1), From(kTemporary, 0, 0b11111111),
                             kD3DOpMov, To(kTemporary, 0), r1}, 0xFF000004},
        {"2.0", {kPs20, 0x02000000 | kD3DOpDcl, 0x80000000, To(kTexture, 0), 0x02000000 | kD3DOpDcl, 0x90000000, To(kSampler, 0),
                 0x0002FFFE, 0x12345678, 0xFFFFFFFF,  // a comment in the shader
                 0x03000000 | kD3DOpTex, To(kTemporary, 0), t0, From(kSampler, 0),
                 0x04000000 | kD3DOpMad, To(kTemporary, 0), r0, c0, v0,
                 0x02000000 | kD3DOpMov, To(kTarget, 0), r0}, 0xFF907068},
    };
    // clang-format on
    Booth booth;
    auto texture = booth.MakeTexture<uint32_t>(1, 1, D3DFMT_A8R8G8B8, {0x80402060});
    auto texels = booth.MakeTexture<uint32_t>(2, 2, D3DFMT_A8R8G8B8, {0xFF000001, 0xFF000002, 0xFF000003, 0xFF000004});
    booth.device->SetTexture(0, texture.get());
    booth.device->SetTexture(1, texels.get());
    booth.device->SetTexture(2, texels.get());
    const float constants[] = {0.25f, 0.5f, 0.75f, 1, 2, -2, 0, 0.5f};
    booth.device->SetPixelShaderConstantF(0, constants);
    for (auto [what, words, seen] : kCases) {
        words.push_back(kEnd);
        auto shader = booth.MakePixelShader(words);
        ASSERT_TRUE(shader) << what;
        booth.device->SetPixelShader(shader.get());
        D3DColor drawn = booth.Draw(0xC0806020);
        EXPECT_LE(GetDistance(drawn, seen), 1u) << what << std::hex << " " << drawn;
    }
}

// The constant registers hold (0.25, 0.5, 0.75, 1), (2, -2, 0, 0.5), (0.5, 0, 0, 0.5) and (0, 0.5, 0, 1).
TEST(D3DShade, RunsVertexShaders) {
    constexpr uint32_t r0 = From(kTemporary, 0), c0 = From(kConstant, 0), c1 = From(kConstant, 1),
                       c2 = From(kConstant, 2), c3 = From(kConstant, 3);
    constexpr uint32_t kResult = To(kTemporary, 0), kYxzw = 0b11100001;
    auto c = [](uint32_t index, uint32_t selection) { return From(kConstant, index, selection); };
    const struct {
        uint32_t version;
        std::vector<uint32_t> words;
        D3DColor seen;
    } kCases[] = {
        {kVs11, {kD3DOpAdd, kResult, c0, c2}, 0xFFBF80BF},
        {kVs11, {kD3DOpSub, kResult, c0, c2}, 0x800080BF},
        {kVs11, {kD3DOpRcp, kResult, c(1, kX)}, 0x80808080},
        {kVs11, {kD3DOpRcp, kResult, c(1, kZ), kD3DOpMad, kResult, r0, c(1, kZ), c0}, 0xFF4080BF},
        {kVs11, {kD3DOpRsq, kResult, c(0, kX), kD3DOpMul, kResult, r0, c(0, kX)}, 0x80808080},
        {kVs11, {kD3DOpRsq, kResult, c(1, kZ), kD3DOpMad, kResult, r0, c(1, kZ), c0}, 0xFF4080BF},
        {kVs11, {kD3DOpDp4, kResult, c0, c2}, 0xA0A0A0A0},
        {kVs11, {kD3DOpMin, kResult, c0, c2}, 0x80400000},
        {kVs11, {kD3DOpMax, kResult, c0, c1}, 0xFFFF80BF},
        {kVs11, {kD3DOpSlt, kResult, c1, c0}, 0xFF00FFFF},
        {kVs11, {kD3DOpSge, kResult, c1, c0}, 0x00FF0000},
        {kVs11, {kD3DOpExp, kResult, c(1, kY)}, 0x40404040},
        {kVs11, {kD3DOpLog, kResult, c(1, kX), kD3DOpMul, kResult, r0, c0}, 0xFF4080BF},
        {kVs11, {kD3DOpExpP, kResult, c(1, kW), kD3DOpMul, kResult, r0, c2}, 0x80800000},
        {kVs11, {kD3DOpLit, kResult, c(0, kYxzw)}, 0xFFFF8040},
        {kVs11, {kD3DOpDst, kResult, c0, c0}, 0xFFFF40BF},
        {kVs11, {kD3DOpFrc, kResult, c0}, 0x004080BF},
        {kVs11, {kD3DOpM4x3, kResult, c0, c1}, 0x0000A0FF},
        {kVs11, {kD3DOpM3x2, kResult, c0, c2}, 0x00204000},
        {kVs11, {kD3DOpM3x3, kResult, c0, c1}, 0x00002040},
        {kVs20, {kD3DOpLrp, kResult, c2, c1, c0}, 0xBFFF80BF},
        {kVs20, {kD3DOpPow, kResult, c(0, kX), c(1, kX)}, 0x10101010},
        {kVs20, {kD3DOpCrs, To(kTemporary, 0, 7), c2, c3}, 0x00000040},
        {kVs20, {kD3DOpNrm, kResult, c2}, 0xFFFF0000},
        {kVs20, {kD3DOpAbs, kResult, c1, kD3DOpMul, kResult, r0, c0}, 0x8080FF00},
        {kVs20, {kD3DOpSgn, kResult, c1, r0, r0, kD3DOpMul, kResult, r0, c0}, 0xFF400000},
        {kVs20, {kD3DOpSinCos, To(kTemporary, 0, 3), c(1, kZ), c2, c3}, 0x00FF0000},
        {kVs20,
         {kD3DOpMova, To(kD3DAddress, 0, 2), c(1, kW), kD3DOpMov, kResult, c1 | kRelative, From(kD3DAddress, 0, kY)},
         0x80800000},
    };
    Booth booth;
    const float constants[] = {0.25f, 0.5f, 0.75f, 1, 2, -2, 0, 0.5f, 0.5f, 0, 0, 0.5f, 0, 0.5f, 0, 1};
    booth.device->SetVertexShaderConstantF(0, constants);
    for (const auto& [version, body, seen] : kCases) {
        std::vector<uint32_t> words = {version,        kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION),
                                       To(kInput, 0),  kD3DOpMov, To(kRaster, 0),
                                       From(kInput, 0)};
        words.insert(words.end(), body.begin(), body.end());
        words.insert(words.end(), {kD3DOpMov, To(kColorOut, 0), r0, kEnd});
        auto shader = booth.MakeVertexShader(words);
        ASSERT_TRUE(shader) << &body - &kCases[0].words;
        booth.device->SetVertexShader(shader.get());
        D3DColor drawn = booth.Draw(0);
        EXPECT_LE(GetDistance(drawn, seen), 1u) << "operation " << body[0] << std::hex << " gives " << drawn;
    }
}

// Shaders come from downloaded files, so damaged ones have to be refused.
TEST(D3DShade, RefusesInvalidShaders) {
    // clang-format off
    const std::vector<uint32_t> kValid[] = {
        {kPlainShader, std::end(kPlainShader)},
        {kVs11, kD3DOpDef, To(kConstant, 4), 0, 0, 0, 0, kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION), To(kInput, 0),
         kD3DOpMov, To(kD3DAddress, 0, 1), From(kConstant, 4, kX),
         kD3DOpM4x4, To(kRaster, 0), From(kInput, 0), From(kConstant, 250) | kRelative, kEnd},
        {kPs20, 0x03000000 | kD3DOpTex, To(kTemporary, 0), From(kTexture, 0), From(kSampler, 0),
         0x02000000 | kD3DOpMov, To(kTarget, 0), From(kTemporary, 0), kEnd},
    };
    // clang-format on
    Studio studio(8, 8);
    auto isTaken = [&](std::span<const uint32_t> words) {
        return studio.MakeVertexShader(words) || studio.MakePixelShader(words);
    };
    EXPECT_FALSE(isTaken(std::vector<uint32_t>{kPs20, kD3DOpTex, To(kTemporary, 0), From(kTexture, 0),
                                               From(kConstant, 31), kEnd}));  // no such sampler
    for (const auto& words : kValid) {
        EXPECT_TRUE(isTaken(words));
        for (size_t size = 0; size < words.size(); ++size) EXPECT_FALSE(isTaken({words.data(), size})) << size;
        // Some changes leave the shader valid, but none may cause a crash.
        for (size_t bit = 0; bit < words.size() * 32; ++bit) {
            auto damaged = words;
            damaged[bit / 32] ^= 1u << bit % 32;
            isTaken(damaged);
        }
    }
}

}  // namespace
