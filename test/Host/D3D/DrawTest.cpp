#include <bit>

#include "test/Host/D3D/Studio.h"

namespace {

constexpr D3DColor kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kBlue = 0xFF0000FF, kBlack = 0xFF000000;

// Draws the way text is drawn: each texel covers exactly one pixel, and half a texel is added to the texture
// coordinates.
TEST(D3DDraw, PutsEachTexelOnItsPixelWithTheFirstRowOnTop) {
    constexpr uint32_t kSize = 16;
    Studio studio(kSize, kSize);
    std::vector<uint32_t> pattern;
    for (uint32_t i = 0; i < kSize * kSize; ++i)
        pattern.push_back(kBlack | i % kSize * 16 << 16 | i / kSize * 16 << 8 | i * 37 % 256);
    auto texture = studio.MakeTexture(kSize, kSize, D3DFMT_A8R8G8B8, pattern);
    auto target = studio.MakeTarget(kSize, kSize);
    auto surface = studio.GetSurface(*target);
    studio.device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_SELECTARG1);
    studio.device->SetSamplerState(0, D3DSAMP_MAXANISOTROPY, 16);
    studio.device->SetTexture(0, texture.get());
    for (bool isTexture : {true, false}) {
        if (isTexture)
            studio.device->SetRenderTarget(surface.get());
        else
            studio.UseBackBuffer();
        for (auto [filter, tolerance] :
             {std::pair{D3DTEXF_POINT, 0u}, {D3DTEXF_LINEAR, 2u}, {D3DTEXF_ANISOTROPIC, 2u}}) {
            studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kRed);
            studio.device->SetSamplerState(0, D3DSAMP_MAGFILTER, std::min(filter, D3DTEXF_LINEAR));
            studio.device->SetSamplerState(0, D3DSAMP_MINFILTER, filter);
            studio.DrawRectangle(0, 0, kSize, kSize, kRed, 0.5f, 0.5f / kSize);
            auto drawn = isTexture ? studio.Read(*surface) : studio.Read();
            for (uint32_t i = 0; i < kSize * kSize; ++i)
                ASSERT_LE(GetDistance(drawn[i], pattern[i]), tolerance) << isTexture << filter << " at " << i;
        }
    }
    studio.device->Present();
    EXPECT_LE(GetDistance(ReadWindow(3, 0), pattern[3]), 2u);
}

// Impostors share one sheet: each is cleared and drawn in its own region.
TEST(D3DDraw, KeepsToTheViewport) {
    Studio studio;
    auto target = studio.MakeTarget(64, 64);
    auto surface = studio.GetSurface(*target);
    studio.device->SetRenderTarget(surface.get());
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
    const D3DColor colors[] = {kRed, kGreen};
    for (uint32_t i = 0; i < 2; ++i) {
        studio.device->SetViewport({i * 32, 8, 32, 16});
        studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, colors[i]);
        studio.DrawRectangle(0, 0, 32, 128, kBlue);  // the left half of the viewport, and beyond its lower edge
    }
    auto pixels = studio.Read(*surface);
    const struct {
        uint32_t x, y;
        D3DColor color;
    } kCases[] = {{0, 7, kBlack}, {0, 8, kBlue},  {15, 23, kBlue}, {16, 23, kRed},   {0, 24, kBlack},
                  {31, 8, kRed},  {32, 8, kBlue}, {47, 23, kBlue}, {48, 23, kGreen}, {63, 8, kGreen}};
    for (const auto& [x, y, color] : kCases) EXPECT_EQ(pixels[y * 64 + x], color) << x << "," << y;
}

// Each bone moves its square to a different place. The bone's index arrives as a byte of a colour, and the shader
// multiplies this byte to get the bone's first register. The product has to be rounded down: rounding to the nearest
// would miss the register from bone 43 on.
TEST(D3DDraw, MovesVerticesWith67Bones) {
    constexpr uint32_t kBones = 67, kFirst = 53, kAcross = 16, kCell = 4;
    // clang-format off
    constexpr uint32_t kShader[] = {
        kVs11,
        kD3DOpDef, To(kConstant, 4), 0x44400000, 0x3F800000, 0, 0,  // 768, 1
        kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION), To(kInput, 0),
        kD3DOpDcl, Usage(D3DDECLUSAGE_BLENDINDICES), To(kInput, 1),
        kD3DOpMul, To(kTemporary, 0, 1), From(kInput, 1, kZ), From(kConstant, 4, kX),
        kD3DOpMov, To(kD3DAddress, 0, 1), From(kTemporary, 0, kX),
        kD3DOpM4x3, To(kTemporary, 1, 7), From(kInput, 0), From(kConstant, kFirst) | kRelative,
        kD3DOpMov, To(kTemporary, 1, 8), From(kConstant, 4, kY),
        kD3DOpM4x4, To(kRaster, 0), From(kTemporary, 1), From(kConstant, 0),
        kEnd,
    };
    // clang-format on
    Studio studio;
    auto shader = studio.MakeVertexShader(kShader);
    studio.device->SetVertexShader(shader.get());
    studio.device->SetFVF(D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR);
    const float toScreen[] = {2.0f / 64, 0, 0, -1, 0, -2.0f / 64, 0, 1, 0, 0, 0, 0.5f, 0, 0, 0, 1};
    studio.device->SetVertexShaderConstantF(0, toScreen);
    struct Corner {
        float x, y, z;
        uint32_t bone;
    };
    std::vector<float> bones;
    std::vector<Corner> corners;
    for (uint32_t i = 0; i < kBones; ++i) {
        float x = float(i % kAcross * kCell), y = float(i / kAcross * kCell);
        bones.insert(bones.end(), {1, 0, 0, x, 0, 1, 0, y, 0, 0, 1, 0});
        for (auto [right, down] : {std::pair{0, 0}, {1, 0}, {0, 1}, {0, 1}, {1, 0}, {1, 1}})
            corners.push_back({float(right) * kCell, float(down) * kCell, 0, i});
    }
    studio.device->SetVertexShaderConstantF(kFirst, bones);
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
    studio.device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, kBones * 2, corners.data(), sizeof(Corner));
    auto pixels = studio.Read();
    for (uint32_t i = 0; i < 64 * 64; ++i) {
        uint32_t cell = i / 64 / kCell * kAcross + i % 64 / kCell;
        ASSERT_EQ(pixels[i], cell < kBones ? 0xFFFFFFFF : kBlack) << "cell " << cell;
    }
}

// The colour seen after drawing an orange rectangle over a blue one at depth 0.5.
TEST(D3DDraw, FollowsTheStates) {
    constexpr D3DColor kOrange = 0xFFFF8000;
    constexpr uint32_t kMin = D3DCMP_GREATEREQUAL, kGreenOnly = 2;
    const struct {
        const char* what;
        std::vector<std::pair<uint32_t, uint32_t>> states;
        float z;
        D3DColor seen;
    } kCases[] = {
        {"in front", {}, 0.4f, kOrange},
        {"behind", {}, 0.6f, kBlue},
        {"behind, without depth", {{D3DRS_ZENABLE, 0}}, 0.6f, kOrange},
        {"at the same depth", {{D3DRS_ZFUNC, D3DCMP_EQUAL}}, 0.5f, kOrange},
        {"moved to the front", {{D3DRS_DEPTHBIAS, std::bit_cast<uint32_t>(-0.2f)}}, 0.6f, kOrange},
        {"blended",
         {{D3DRS_ALPHABLENDENABLE, 1}, {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA}, {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA}},
         0.4f,
         0xFF80407F},
        {"added", {{D3DRS_ALPHABLENDENABLE, 1}, {D3DRS_DESTBLEND, D3DBLEND_ONE}}, 0.4f, 0xFFFF80FF},
        {"darkened",
         {{D3DRS_ALPHABLENDENABLE, 1}, {D3DRS_SRCBLEND, D3DBLEND_ZERO}, {D3DRS_DESTBLEND, D3DBLEND_INVSRCCOLOR}},
         0.4f,
         kBlue},
        {"blended by the screen's alpha",
         {{D3DRS_ALPHABLENDENABLE, 1}, {D3DRS_SRCBLEND, D3DBLEND_DESTALPHA}},
         0.4f,
         kOrange},
        {"alpha reached", {{D3DRS_ALPHATESTENABLE, 1}, {D3DRS_ALPHAFUNC, kMin}, {D3DRS_ALPHAREF, 128}}, 0.4f, kOrange},
        {"alpha missed", {{D3DRS_ALPHATESTENABLE, 1}, {D3DRS_ALPHAFUNC, kMin}, {D3DRS_ALPHAREF, 129}}, 0.4f, kBlue},
        {"facing the viewer", {{D3DRS_CULLMODE, D3DCULL_CCW}}, 0.4f, kOrange},
        {"facing away", {{D3DRS_CULLMODE, D3DCULL_CW}}, 0.4f, kBlue},
        {"green only", {{D3DRS_COLORWRITEENABLE, kGreenOnly}}, 0.4f, 0xFF0080FF},
        {"states without a meaning", {{D3DRS_ZFUNC, 99}, {D3DRS_CULLMODE, ~0u}, {D3DRS_FILLMODE, 0}}, 0.4f, kOrange},
    };
    Studio studio(8, 8);
    for (const auto& [what, states, z, seen] : kCases) {
        studio.device->Reset(studio.parameters);
        studio.UsePlainShader();
        studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
        studio.DrawRectangle(0, 0, 8, 8, kBlue, 0.5f);
        for (auto [state, value] : states) studio.device->SetRenderState(state, value);
        studio.DrawRectangle(0, 0, 8, 8, kOrange & 0x80FFFFFF, z);
        EXPECT_LE(GetDistance(studio.Read()[9], seen), 1u) << what << std::hex << " " << studio.Read()[9];
    }
}

// Later passes over a model are drawn only where the depth is equal, so their shaders have to give the same depth as
// the first one.
TEST(D3DDraw, FindsTheSameDepthWithAnotherShader) {
    // clang-format off
    constexpr uint32_t kFirstPass[] = {
        kVs11,
        kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION), To(kInput, 0),
        kD3DOpM4x4, To(kRaster, 0), From(kInput, 0), From(kConstant, 0),
        kEnd,
    };
    constexpr uint32_t kSecondPass[] = {
        kVs11,
        kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION), To(kInput, 0),
        kD3DOpDcl, Usage(D3DDECLUSAGE_COLOR), To(kInput, 5),
        kD3DOpM4x3, To(kTemporary, 1, 7), From(kInput, 0), From(kConstant, 4),
        kD3DOpDp3, To(kTemporary, 1, 8), From(kTemporary, 1), From(kTemporary, 1),
        kD3DOpM4x4, To(kTemporary, 0), From(kInput, 0), From(kConstant, 0),
        kD3DOpMov, To(kRaster, 0), From(kTemporary, 0),
        kD3DOpMad, To(kColorOut, 0), From(kTemporary, 1, kW), From(kConstant, 7, kX), From(kInput, 5),
        kEnd,
    };
    // clang-format on
    Studio studio;
    auto first = studio.MakeVertexShader(kFirstPass), second = studio.MakeVertexShader(kSecondPass);
    const float matrices[] = {0.71f, 0.13f, -0.3f, 0.01f, -0.2f, 0.83f, 0.11f, 0.02f, 0.17f, 0.29f, 0.4f,
                              0.5f,  0.07f, 0.31f, 0.2f,  1.1f,  0.3f,  0.1f,  0.7f,  0.2f,  0.9f,  0.4f,
                              0.3f,  0.1f,  0.2f,  0.6f,  0.5f,  0.3f,  0,     0,     0,     0};
    studio.device->SetVertexShaderConstantF(0, matrices);
    studio.device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
    studio.device->SetVertexShader(first.get());
    studio.DrawRectangle(3, 5, 61, 58);
    studio.device->SetVertexShader(second.get());
    studio.device->SetRenderState(D3DRS_ZFUNC, D3DCMP_EQUAL);
    studio.DrawRectangle(3, 5, 61, 58, kRed);
    uint32_t redCount = 0;
    for (uint32_t pixel : studio.Read()) {
        ASSERT_NE(pixel, 0xFFFFFFFF);
        if (pixel == kRed) ++redCount;
    }
    EXPECT_GT(redCount, 1000u);
}

TEST(D3DDraw, MixesInTheFogButNotIntoAlpha) {
    // clang-format off
    constexpr uint32_t kShader[] = {
        kVs11,
        kD3DOpDcl, Usage(D3DDECLUSAGE_POSITION), To(kInput, 0),
        kD3DOpDcl, Usage(D3DDECLUSAGE_COLOR), To(kInput, 5),
        kD3DOpMov, To(kRaster, 0), From(kInput, 0),
        kD3DOpMov, To(kColorOut, 0), From(kInput, 5),
        kD3DOpMov, To(kRaster, 1), From(kInput, 0, kZ),
        kEnd,
    };
    // clang-format on
    Studio studio(8, 8);
    auto shader = studio.MakeVertexShader(kShader);
    auto target = studio.MakeTarget(8, 8);
    auto surface = studio.GetSurface(*target);
    studio.device->SetRenderTarget(surface.get());
    studio.device->SetVertexShader(shader.get());
    studio.device->SetRenderState(D3DRS_FOGENABLE, 1);
    studio.device->SetRenderState(D3DRS_FOGCOLOR, 0xFF0000FF);
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0);
    studio.DrawRectangle(0, 0, 8, 8, 0x40FF0000, 0.25f);
    EXPECT_LE(GetDistance(studio.Read(*surface)[9], 0x404000BF), 1u);
}

// During a frame, the game fills a buffer part by part, and draws each part right after writing it. In the next frame,
// it begins again at the start of the buffer.
TEST(D3DDraw, ReadsWhatWasWrittenIntoItsBuffers) {
    Studio studio(8, 8);
    constexpr uint32_t kSize = 4096, kUsage = D3DUSAGE_WRITEONLY | D3DUSAGE_DYNAMIC;
    IDirect3DBuffer *vertices = nullptr, *indices = nullptr;
    ASSERT_EQ(studio.device->CreateVertexBuffer(kSize, kUsage, D3DPOOL_DEFAULT, vertices), D3D_OK);
    ASSERT_EQ(studio.device->CreateIndexBuffer(kSize, kUsage, D3DPOOL_DEFAULT, indices), D3D_OK);
    D3DPtr<IDirect3DBuffer> vertexOwner(vertices), indexOwner(indices);
    studio.device->SetStreamSource(vertices, sizeof(Vertex));
    studio.device->SetIndices(indices);
    auto write = [](IDirect3DBuffer* buffer, uint32_t offset, const auto& items, uint32_t flags) {
        void* bytes = nullptr;
        ASSERT_EQ(buffer->Lock(offset, sizeof items, bytes, flags), D3D_OK);
        std::memcpy(bytes, items, sizeof items);
        buffer->Unlock();
    };
    for (uint32_t frame = 0; frame < 3; ++frame) {
        studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
        uint32_t flags = frame == 2 ? 0u : D3DLOCK_DISCARD;
        for (uint32_t half = 0; half < 2; ++half) {
            for (uint32_t i = half * 4; i < half * 4 + 4; ++i) {
                float left = float(i) / 4 - 1, right = left + 0.25f;
                D3DColor color = kBlack | (i + 1) * 16 | frame << 16;
                const Vertex corners[] = {
                    {left, 1, 0, color}, {right, 1, 0, color}, {left, -1, 0, color}, {right, -1, 0, color}};
                const uint16_t order[] = {0, 1, 2, 2, 1, 3};
                write(vertices, i * sizeof corners, corners, flags);
                write(indices, i * sizeof order, order, flags);
                flags = frame == 2 ? 0u : D3DLOCK_NOOVERWRITE;
            }
            for (uint32_t i = half * 4; i < half * 4 + 4; ++i)
                studio.device->DrawIndexedPrimitive(D3DPT_TRIANGLELIST, i * 4, 4, i * 6, 2);
        }
        auto pixels = studio.Read();
        for (uint32_t i = 0; i < 8; ++i) EXPECT_EQ(pixels[i], kBlack | (i + 1) * 16 | frame << 16) << frame << i;
    }
    void* bytes;
    EXPECT_NE(vertices->Lock(kSize - 8, 16, bytes, 0), D3D_OK);
}

TEST(D3DDraw, SmoothsEdgesWithSeveralSamples) {
    Studio studio(8, 8, 4);
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
    studio.DrawRectangle(0, 0, 4, 8);
    auto target = studio.MakeTarget(8, 8);
    auto surface = studio.GetSurface(*target);
    IDirect3DSurface* backBuffer = nullptr;
    studio.device->GetBackBuffer(backBuffer);
    EXPECT_EQ(studio.device->StretchRect(backBuffer, surface.get()), D3D_OK);
    backBuffer->Release();
    auto pixels = studio.Read(*surface);
    EXPECT_EQ(pixels[3 * 8 + 3], 0xFFFFFFFF);
    EXPECT_EQ(pixels[3 * 8 + 4], 0xFF808080);  // pixel centres have whole coordinates
    EXPECT_EQ(pixels[3 * 8 + 5], kBlack);
    studio.device->Present();
}

}  // namespace
