#include <bit>

#include "test/Host/D3D/Studio.h"

namespace {

using Matrix = float[4][4];

constexpr D3DColor kRed = 0xFFFF0000, kBlue = 0xFF0000FF, kWhite = 0xFFFFFFFF, kBlack = 0xFF000000;

struct Corner {
    float x, y, z, nx, ny, nz, u0, v0, u1, v1;
};
constexpr uint32_t kCornerFormat = D3DFVF_XYZ | D3DFVF_NORMAL | 2 << kD3DFvfTexCountShift;

class Studio8 : public StudioBase<IDirect3D8, IDirect3DDevice8> {
public:
    explicit Studio8(uint32_t size = 8, uint32_t multisample = 0)
        : StudioBase(Direct3DCreate8, size, size, multisample) {
        Start();
    }
    void Start() {
        device->Reset(parameters);
        device->SetVertexShader(kCornerFormat);
        device->SetRenderState(D3DRS_LIGHTING, false);
        device->SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_MODULATE);
        device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, kBlack);
    }
    // Draws a square that has the same normal and texture coordinates everywhere, and returns its colour. The
    // projection enlarges the tiny square until it fills the screen.
    D3DColor DrawSquare(const Corner& middle) {
        constexpr float kHalf = 1.0f / 128;
        const Matrix projection = {
            {1 / kHalf, 0, 0, 0}, {0, 1 / kHalf, 0, 0}, {0, 0, 1, 0}, {-middle.x / kHalf, -middle.y / kHalf, 0, 1}};
        device->SetTransform(D3DTS_PROJECTION, projection);
        std::vector<Corner> corners;
        for (auto [x, y] : {std::pair{-1, 1}, {1, 1}, {-1, -1}, {-1, -1}, {1, 1}, {1, -1}}) {
            corners.push_back(middle);
            corners.back().x += float(x) * kHalf;
            corners.back().y += float(y) * kHalf;
        }
        EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 2, corners.data(), sizeof(Corner)), D3D_OK);
        return Read()[4 * 8 + 4];
    }
};

// Later passes may use a vertex shader that multiplies by the product of the matrices. This shader has to give the same
// depth as the first pass.
TEST(D3DFixed, PutsVerticesWhereShadersPutThem) {
    const Matrix world = {{1.3f, 0.2f, 0, 0}, {-0.2f, 1.1f, 0.1f, 0}, {0.1f, 0, 0.9f, 0}, {0.03f, -0.07f, 1.7f, 1}};
    const Matrix view = {{0.9f, 0, 0.3f, 0}, {0, 1, 0, 0}, {-0.3f, 0, 0.9f, 0}, {0.5f, 0.1f, 1.1f, 1}};
    const Matrix projection = {{1.2f, 0, 0, 0}, {0, 1.6f, 0, 0}, {0, 0, 1.01f, 1}, {0, 0, -0.2f, 0}};
    // clang-format off
    constexpr uint32_t kShader[] = {
        kVs11,
        kD3DOpDp4, To(kRaster, 0, 1), From(kInput, 0), From(kConstant, 0),
        kD3DOpDp4, To(kRaster, 0, 2), From(kInput, 0), From(kConstant, 1),
        kD3DOpDp4, To(kRaster, 0, 4), From(kInput, 0), From(kConstant, 2),
        kD3DOpDp4, To(kRaster, 0, 8), From(kInput, 0), From(kConstant, 3),
        kD3DOpMov, To(kColorOut, 0), From(kInput, 7),
        kEnd,
    };
    // clang-format on
    auto multiply = [](const Matrix& a, const Matrix& b, Matrix& product) {
        for (int row = 0; row < 4; ++row)
            for (int column = 0; column < 4; ++column) {
                product[row][column] = 0;
                for (int i = 0; i < 4; ++i) product[row][column] += a[row][i] * b[i][column];
            }
    };
    Studio8 studio(64);
    studio.device->SetTransform(D3DTS_WORLD, world);
    studio.device->SetTransform(D3DTS_VIEW, view);
    studio.device->SetTransform(D3DTS_PROJECTION, projection);
    studio.device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    const Corner corners[] = {{-1, -1, 0, 0, 0, 0, 1, 0}, {1, -0.9f, 0.3f, 0, 0, 0, 1, 0}, {0.1f, 1, 0, 0, 0, 0, 1, 0}};
    studio.device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof(Corner));
    auto first = studio.Read();

    Matrix viewProjection, whole, columns;
    multiply(view, projection, viewProjection);
    multiply(world, viewProjection, whole);
    for (int i = 0; i < 16; ++i) columns[i % 4][i / 4] = whole[i / 4][i % 4];
    const D3DVertexInput inputs[] = {{D3DVSDE_POSITION, D3DDECLTYPE_FLOAT3},
                                     {D3DVSDE_NORMAL, D3DDECLTYPE_FLOAT3},
                                     {D3DVSDE_TEXCOORD0, D3DDECLTYPE_FLOAT2}};
    uint32_t shader = 0;
    ASSERT_EQ(studio.device->CreateVertexShader(inputs, kShader, shader), D3D_OK);
    EXPECT_EQ(studio.device->SetVertexShader(shader), D3D_OK);
    studio.device->SetVertexShaderConstant(0, {columns[0], 16});
    studio.device->SetRenderState(D3DRS_ZFUNC, D3DCMP_EQUAL);
    studio.device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof(Corner));
    EXPECT_EQ(studio.device->DeleteVertexShader(shader), D3D_OK);
    EXPECT_NE(studio.device->SetVertexShader(shader), D3D_OK);

    auto second = studio.Read();
    uint32_t covered = 0;
    for (size_t i = 0; i < first.size(); ++i) {
        const bool isCovered = first[i] == kWhite;
        ASSERT_EQ(second[i], isCovered ? kRed : kBlack) << i;
        if (isCovered) ++covered;
    }
    EXPECT_GT(covered, 500u);
}

TEST(D3DFixed, LightsSurfaces) {
    constexpr float kFar = 1e19f;
    constexpr D3DLight kLamp = {.isPoint = true, .diffuse = {1, 1, 1}, .position = {0, 0, -31.5f}, .range = kFar};
    auto lamp = [&](float range, float attenuation0, float attenuation1) {
        D3DLight light = kLamp;
        light.range = range;
        light.attenuation0 = attenuation0;
        light.attenuation1 = attenuation1;
        return light;
    };
    constexpr D3DLight kSun = {.diffuse = {1, 0.5f, 0}, .ambient = {0, 0, 0.25f}, .direction = {0, 0, 1}};
    auto sun = [&](float x, float z) {
        D3DLight light = kSun;
        light.direction[0] = x;
        light.direction[2] = z;
        return light;
    };
    const struct {
        const char* what;
        std::vector<D3DLight> lights;
        D3DColor seen;
    } kCases[] = {
        {"none", {}, kBlack},
        {"sun in front", {sun(0, 1)}, 0xFFFF8040},
        {"sun at the side", {sun(0.8f, 0.6f)}, 0xFF994D40},
        {"sun behind", {sun(0, -1)}, 0xFF000040},
        {"sun without a direction", {sun(0, 0)}, 0xFF000040},
        {"lamp at half its range", {lamp(64, 0, 0.5f)}, 0xFF101010},
        {"lamp out of range", {lamp(31, 0, 0.5f)}, kBlack},
        {"lamp that reaches everywhere", {lamp(kFar, 1, 0)}, kWhite},
        {"lamps and a sun", {lamp(64, 0, 0.5f), sun(0, -1), lamp(64, 0, 0.5f)}, 0xFF202060},
    };
    Studio8 studio;
    for (const auto& [what, lights, seen] : kCases) {
        studio.Start();
        studio.device->SetRenderState(D3DRS_LIGHTING, true);
        studio.device->SetRenderState(D3DRS_NORMALIZENORMALS, true);
        for (uint32_t i = 0; i < lights.size(); ++i) {
            EXPECT_EQ(studio.device->SetLight(31 - i, lights[i]), D3D_OK);
            studio.device->LightEnable(31 - i, true);
        }
        D3DColor drawn = studio.DrawSquare({.z = 0.5f, .nz = -2});
        EXPECT_LE(GetDistance(drawn, seen), 1u) << what << std::hex << " " << drawn;
    }
    EXPECT_NE(studio.device->SetLight(kD3DLights, kSun), D3D_OK);
}

// The square is at (0.875, 0.625, 0.5) and faces (0.6, 0, -0.8). Its two sets of texture coordinates are (0.125, 0.125)
// and (1.375, 0.125).
TEST(D3DFixed, FindsTextureCoordinates) {
    const struct {
        const char* what;
        std::vector<std::pair<uint32_t, uint32_t>> states;
        uint32_t x, y;  // the position of the texel that is drawn
    } kCases[] = {
        {"first set", {}, 0, 0},
        {"second set", {{D3DTSS_TEXCOORDINDEX, 1}}, 1, 0},
        {"clamped", {{D3DTSS_TEXCOORDINDEX, 1}, {D3DTSS_ADDRESSU, D3DTADDRESS_CLAMP}}, 3, 0},
        {"moved", {{D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT2}}, 2, 1},
        {"normal", {{D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACENORMAL}}, 2, 0},
        {"position", {{D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACEPOSITION}}, 3, 2},
        {"reflection", {{D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR}}, 2, 2},
        {"projected",  // (0.875 + 0.25, 0.625 + 0.125) / (0.5 + 3.5)
         {{D3DTSS_TEXCOORDINDEX, D3DTSS_TCI_CAMERASPACEPOSITION},
          {D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3 | D3DTTFF_PROJECTED}},
         1,
         0},
    };
    const Matrix transform = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0.5f, 0.25f, 1, 0}, {0, 0, 3.5f, 1}};
    Studio8 studio;
    std::vector<uint32_t> texels;
    for (uint32_t i = 0; i < 16; ++i) texels.push_back(kBlack | (i % 4 + 1) << 8 | (i / 4 + 1));
    auto texture = studio.MakeTexture(4, 4, D3DFMT_A8R8G8B8, texels);
    for (const auto& [what, states, x, y] : kCases) {
        studio.Start();
        studio.device->SetTexture(0, texture.get());
        studio.device->SetTransform(D3DTS_TEXTURE0, transform);
        for (auto [state, value] : states) studio.device->SetTextureStageState(0, state, value);
        EXPECT_EQ(studio.DrawSquare({0.875f, 0.625f, 0.5f, 0.6f, 0, -0.8f, 0.125f, 0.125f, 1.375f, 0.125f}),
                  texels[y * 4 + x])
            << what;
    }
}

TEST(D3DFixed, FadesIntoTheFog) {
    const struct {
        D3DFogMode mode;
        float start, end;
        D3DColor seen;  // the colour at depth 0.5
    } kCases[] = {{D3DFOG_LINEAR, 0, 1, 0xFF8080FF},
                  {D3DFOG_LINEAR, 1000, 1000, kWhite},
                  {D3DFOG_LINEAR, -1, -1, kBlue},
                  {D3DFOG_NONE, 0, 1, kWhite}};
    Studio8 studio;
    for (const auto& [mode, start, end, seen] : kCases) {
        studio.Start();
        studio.device->SetRenderState(D3DRS_FOGENABLE, true);
        studio.device->SetRenderState(D3DRS_FOGCOLOR, kBlue);
        studio.device->SetRenderState(D3DRS_FOGVERTEXMODE, mode);
        studio.device->SetRenderState(D3DRS_FOGSTART, std::bit_cast<uint32_t>(start));
        studio.device->SetRenderState(D3DRS_FOGEND, std::bit_cast<uint32_t>(end));
        EXPECT_LE(GetDistance(studio.DrawSquare({.z = 0.5f}), seen), 1u) << start << " to " << end;
    }
}

TEST(D3DFixed, MovesLaterPassesTowardsTheViewer) {
    Studio8 studio;
    studio.DrawSquare({.z = 0.5f});
    studio.device->SetRenderState(D3DRS_TEXTUREFACTOR, kRed);
    studio.device->SetTextureStageState(0, D3DTSS_COLORARG1, D3DTA_TFACTOR);
    EXPECT_EQ(studio.DrawSquare({.z = 0.5001f}), kWhite);
    studio.device->SetRenderState(D3DRS_ZBIAS, 16);
    EXPECT_EQ(studio.DrawSquare({.z = 0.5001f}), kRed);
}

// The overlay's vertices have positions in pixels, whatever viewport and lighting the previous drawing has left.
TEST(D3DFixed, TakesVerticesInPixelsAsTheyAre) {
    struct Pixel {
        float x, y, z, rhw;
        D3DColor color;
    };
    constexpr Pixel kCorners[] = {{5, 4, 0, 1, kRed}, {7, 4, 0, 1, kRed}, {5, 7, 0, 1, kRed},
                                  {5, 7, 0, 1, kRed}, {7, 4, 0, 1, kRed}, {7, 7, 0, 1, kRed}};
    Studio8 studio(8, 4);
    studio.device->SetViewport({3, 3, 5, 5});
    studio.device->SetRenderState(D3DRS_MULTISAMPLEANTIALIAS, false);
    studio.device->SetRenderState(D3DRS_LIGHTING, true);
    studio.device->SetVertexShader(D3DFVF_XYZRHW | D3DFVF_DIFFUSE);
    studio.device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 2, kCorners, sizeof(Pixel));
    auto pixels = studio.Read();
    for (uint32_t i = 0; i < 64; ++i) {
        bool isInside = i % 8 >= 5 && i % 8 < 7 && i / 8 >= 4 && i / 8 < 7;
        ASSERT_EQ(pixels[i], isInside ? kRed : kBlack) << i % 8 << "," << i / 8;
    }
}

// The game draws into a texture with the depth buffer of the screen, copies from it, and comes back to the screen.
TEST(D3DFixed, DrawsIntoTextures) {
    Studio8 studio;
    IDirect3DSurface *screen = nullptr, *depth = nullptr;
    studio.device->GetRenderTarget(screen);
    studio.device->GetDepthStencilSurface(depth);
    D3DPtr<IDirect3DSurface> screenOwner(screen), depthOwner(depth);
    auto first = studio.MakeTarget(4, 4), second = studio.MakeTarget(4, 4);
    auto firstSurface = studio.GetSurface(*first), secondSurface = studio.GetSurface(*second);
    EXPECT_EQ(studio.device->SetRenderTarget(firstSurface.get(), depth), D3D_OK);
    studio.device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0x40FF0000);
    EXPECT_EQ(studio.device->SetRenderTarget(screen, depth), D3D_OK);
    studio.device->Clear(D3DCLEAR_TARGET, kBlue);
    EXPECT_EQ(studio.device->CopyRects(firstSurface.get(), secondSurface.get()), D3D_OK);
    EXPECT_EQ(studio.Read(*secondSurface), std::vector<uint32_t>(16, 0x40FF0000));
    EXPECT_EQ(studio.Read(), std::vector<uint32_t>(64, kBlue));

    IDirect3DTexture* refused = nullptr;  // refused, so the graphics layer takes another format
    EXPECT_NE(studio.device->CreateTexture(4, 4, 1, D3DUSAGE_RENDERTARGET, D3DFMT_R5G6B5, D3DPOOL_DEFAULT, refused),
              D3D_OK);
}

}  // namespace
