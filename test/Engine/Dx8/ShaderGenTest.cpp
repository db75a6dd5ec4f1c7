#include <bit>

#include "Engine/Dx8/Dx8ShaderGen.h"
#include "test/Host/D3D/Studio.h"

namespace {

using Matrix = std::array<std::array<float, 4>, 4>;
using Words = std::vector<uint32_t>;

constexpr uint32_t kPlainFormat = D3DFVF_XYZ | 1 << kD3DFvfTexCountShift;
constexpr uint32_t kNumber1 = From(kConstant, kDx8Numbers, kZ);

Words TokensOf(const Dx8ShaderCode& code) { return {code.tokens.begin(), code.tokens.end()}; }
Words WordsOf(std::initializer_list<Words> instructions) {
    Words words = {kVs11};
    for (const Words& instruction : instructions) words.insert(words.end(), instruction.begin(), instruction.end());
    words.push_back(kEnd);
    return words;
}
Words Dot(uint32_t mask, uint32_t source, uint32_t constant) {
    return {kD3DOpDp4, To(kRaster, 0, mask), source, From(kConstant, constant)};
}

TEST(Dx8ShaderGen, ReadsOnlyWhatItNeeds) {
    constexpr uint32_t kPosition = From(kInput, 0);
    Dx8ShaderCode code = Dx8ShaderGenerate({.format = kPlainFormat});
    EXPECT_EQ(TokensOf(code), WordsOf({Dot(1, kPosition, 0),
                                       Dot(2, kPosition, 1),
                                       Dot(4, kPosition, 2),
                                       Dot(8, kPosition, 3),
                                       {kD3DOpMov, To(kTextureOut, 0, 3), From(kInput, 7)}}));
    EXPECT_EQ(Words({code.constants.Count(), code.uses}), Words({4, kDx8UsesWorldViewProj}));
    for (uint32_t i = 0; i < code.constants.Count(); ++i) EXPECT_EQ(code.constants[i], (Dx8Constant{i, i}));

    // The sky lies on the far plane, where z equals w.
    code = Dx8ShaderGenerate({.format = D3DFVF_XYZ, .isFarthest = true});
    EXPECT_EQ(TokensOf(code), WordsOf({Dot(1, kPosition, 0), Dot(2, kPosition, 1), Dot(12, kPosition, 2)}));

    // The first texture has no coordinates. Its output is written all the same, because the second texture has some.
    Dx8VsKey key{.format = D3DFVF_XYZ};
    key.stages[1].source = D3DTSS_TCI_CAMERASPACEPOSITION;
    const Words tokens = TokensOf(Dx8ShaderGenerate(key));
    const Words unused = {kD3DOpMov, To(kTextureOut, 0, 3), kNumber1};
    EXPECT_NE(std::search(tokens.begin(), tokens.end(), unused.begin(), unused.end()), tokens.end());
}

// Draws the same thing twice: through a generated shader, and with the device's own transforms and lighting.
class Twins : public StudioBase<IDirect3D8, IDirect3DDevice8> {
public:
    Twins() : StudioBase(Direct3DCreate8, 32, 32, 0) {
        std::vector<uint32_t> texels;
        for (uint32_t i = 0; i < 64; ++i) texels.push_back(0xFF000000 | i % 8 * 32 << 16 | i / 8 * 32 << 8 | 0x40);
        m_texture = MakeTexture(8, 8, D3DFMT_A8R8G8B8, texels);
    }

    struct Corner {
        float x, y, z;
        uint32_t bone;
        float nx, ny, nz, u, v;
    };

    std::vector<uint32_t> Draw(Dx8VsKey key, bool hasShader, bool isSkinned);

private:
    // Returns what the game sends for a constant.
    static std::array<float, 4> ValueOf(uint32_t id, const Dx8VsKey& key);

    D3DPtr<IDirect3DTexture> m_texture;
};

constexpr Matrix kWorld = {{{1.2f, 0.35f, 0, 0}, {-0.35f, 1.2f, 0, 0}, {0, 0, 1.25f, 0}, {0.1f, -0.1f, 2, 1}}};
constexpr Matrix kView = {{{0.96f, 0, 0.28f, 0}, {0, 1, 0, 0}, {-0.28f, 0, 0.96f, 0}, {0.6f, 0.1f, 0.5f, 1}}};
constexpr Matrix kProjection = {{{1.5f, 0, 0, 0}, {0, 1.5f, 0, 0}, {0, 0, 1.01f, 1}, {0, 0, -0.1f, 0}}};
constexpr Matrix kCoords = {{{0.3f, 0.1f, 0, 0}, {0, 0.4f, 0.2f, 0}, {0.2f, 0.1f, 0.5f, 0}, {0, 0, 1, 1}}};
constexpr float kHazeStart = 1, kHazeEnd = 4, kRange = 40;

const D3DLight kLights[] = {
    {.diffuse = {0.5f, 0.2f, 0}, .ambient = {0, 0.1f, 0}, .direction = {0.6f, 0, 0.8f}},
    {.diffuse = {0, 0.1f, 0.6f}, .ambient = {0.1f, 0, 0}, .direction = {-0.8f, 0.6f, 0}},
    {.isPoint = true,
     .diffuse = {0.5f, 0.5f, 0.5f},
     .position = {0, 1, 0},
     .range = kRange,
     .attenuation1 = 32 / kRange},
    {.isPoint = true, .diffuse = {1, 1, 1}, .position = {1, 0, 2}, .range = 0.7f, .attenuation1 = 32 / 0.7f},
};

Matrix Multiply(const Matrix& a, const Matrix& b) {
    Matrix product{};
    for (int i = 0; i < 64; ++i) product[i / 16][i / 4 % 4] += a[i / 16][i % 4] * b[i % 4][i / 4 % 4];
    return product;
}
std::array<float, 4> Column(const Matrix& matrix, uint32_t column) {
    return {matrix[0][column], matrix[1][column], matrix[2][column], matrix[3][column]};
}

std::array<float, 4> Twins::ValueOf(uint32_t id, const Dx8VsKey& key) {
    const struct {
        uint32_t first, count;
        Matrix matrix;
    } kMatrices[] = {
        {kDx8WorldViewProj, 4, Multiply(kWorld, Multiply(kView, kProjection))},
        {kDx8World, 3, kWorld},
        {kDx8View, 3, kView},
        {kDx8WorldView, 3, Multiply(kWorld, kView)},
        {kDx8ViewProj, 4, Multiply(kView, kProjection)},
        {kDx8TexTransform, 4, kCoords},
    };
    for (const auto& [first, count, matrix] : kMatrices)
        if (id - first < count) return Column(matrix, id - first);
    auto color = [](const float(&from)[4], float w) { return std::array{from[0], from[1], from[2], w}; };
    auto vector = [](const float(&from)[3], float w) { return std::array{from[0], from[1], from[2], w}; };
    if (id - kDx8LightDir < 2) return vector(kLights[id - kDx8LightDir].direction, 0);
    if (id - kDx8LightDirDiffuse < 2) return color(kLights[id - kDx8LightDirDiffuse].diffuse, 0);
    if (id - kDx8LightPoint < 2) {
        const D3DLight& light = kLights[2 + id - kDx8LightPoint];
        return vector(light.position, light.range / 32);
    }
    if (id - kDx8LightPointDiffuse < 2) {
        const D3DLight& light = kLights[2 + id - kDx8LightPointDiffuse];
        return color(light.diffuse, light.range);
    }
    constexpr float kSpan = kHazeEnd - kHazeStart;
    switch (id) {
        case kDx8LightAmbient:
            return key.directionalLights ? std::array{0.1f, 0.1f, 0.0f, 1.0f} : std::array{0.0f, 0.0f, 0.0f, 1.0f};
        case kDx8HazeParams: return {kHazeStart, kHazeEnd, 1 / kSpan, kHazeEnd / kSpan};
        case kDx8Numbers: return {0, 0.5f, 1, 2};
        case kDx8BoneScale: return {768, 768, 768, 768};
        default: ADD_FAILURE() << "constant " << id; return {};
    }
}

std::vector<uint32_t> Twins::Draw(Dx8VsKey key, bool hasShader, bool isSkinned) {
    device->Reset(parameters);
    device->Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0xFF202020);
    device->SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device->SetTexture(0, m_texture.get());
    device->SetTextureStageState(0, D3DTSS_MAGFILTER, D3DTEXF_LINEAR);
    device->SetTextureStageState(0, D3DTSS_ADDRESSU, D3DTADDRESS_MIRROR);
    device->SetTextureStageState(0, D3DTSS_ADDRESSV, D3DTADDRESS_MIRROR);
    device->SetRenderState(D3DRS_FOGENABLE, key.haze != Dx8Haze::kNone);
    device->SetRenderState(D3DRS_FOGCOLOR, 0xFFFF80FF);
    const auto [source, transform] = key.stages[0];
    device->SetTextureStageState(0, D3DTSS_TEXTURETRANSFORMFLAGS,
                                 hasShader ? transform & D3DTTFF_PROJECTED : transform);
    if (hasShader) {
        key.format = D3DFVF_XYZ | D3DFVF_NORMAL | 1 << kD3DFvfTexCountShift;
        std::vector<D3DVertexInput> inputs = {{D3DVSDE_POSITION, D3DDECLTYPE_FLOAT3},
                                              {D3DVSDE_BLENDINDICES, D3DDECLTYPE_D3DCOLOR},
                                              {D3DVSDE_NORMAL, D3DDECLTYPE_FLOAT3},
                                              {D3DVSDE_TEXCOORD0, D3DDECLTYPE_FLOAT2}};
        if (isSkinned) key.format |= kDxFvfSkinned;
        const Dx8ShaderCode code = Dx8ShaderGenerate(key);
        uint32_t shader = 0;
        EXPECT_EQ(device->CreateVertexShader(inputs, {code.tokens.Data(), code.tokens.Count()}, shader), D3D_OK);
        device->SetVertexShader(shader);
        for (const Dx8Constant& constant : code.constants)
            device->SetVertexShaderConstant(constant.registerNumber, ValueOf(constant.id, key));
        for (uint32_t row = 0; row < 3; ++row)  // the matrix of the last bone
            device->SetVertexShaderConstant(kDx8Bones + 6 * 3 + row, Column(kWorld, row));
    } else {
        device->SetVertexShader(D3DFVF_XYZB1 | D3DFVF_LASTBETA_D3DCOLOR | D3DFVF_NORMAL | 1 << kD3DFvfTexCountShift);
        auto set = [&](uint32_t kind, const Matrix& matrix) {
            device->SetTransform(kind, *reinterpret_cast<const float(*)[4][4]>(&matrix));
        };
        set(D3DTS_WORLD, kWorld);
        set(D3DTS_VIEW, kView);
        set(D3DTS_PROJECTION, kProjection);
        set(D3DTS_TEXTURE0, kCoords);
        device->SetRenderState(D3DRS_NORMALIZENORMALS, true);
        device->SetRenderState(D3DRS_LIGHTING, key.directionalLights + key.pointLights > 0);
        for (uint32_t i = 0; i < 4; ++i) {
            device->SetLight(i, kLights[i]);
            device->LightEnable(i, i % 2 < (i < 2 ? key.directionalLights : key.pointLights));
        }
        device->SetRenderState(D3DRS_AMBIENT, 0);
        device->SetRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_LINEAR);
        device->SetRenderState(D3DRS_FOGSTART, std::bit_cast<uint32_t>(kHazeStart));
        device->SetRenderState(D3DRS_FOGEND, std::bit_cast<uint32_t>(kHazeEnd));
        device->SetTextureStageState(0, D3DTSS_TEXCOORDINDEX, source);
    }
    constexpr uint32_t kBone = 6;  // the bone's index, in the colour's last byte
    constexpr Corner kCorners[] = {{-1, -1, 0, kBone, -0.3f, -0.3f, -0.9f, 0, 0},
                                   {1, -1, 0, kBone, 0.3f, -0.3f, -0.9f, 1, 0},
                                   {0, 1, 0.5f, kBone, 0, 0.5f, -0.8f, 0, 1}};
    EXPECT_EQ(device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, kCorners, sizeof(Corner)), D3D_OK);
    return Read();
}

TEST(Dx8ShaderGen, ShowsWhatTheDeviceItselfWouldShow) {
    constexpr uint32_t kReflection = D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR;
    const struct {
        const char* what;
        Dx8VsKey key;
    } kCases[] = {
        {"plain", {}},
        {"two suns", {.directionalLights = 2}},
        {"lamps", {.pointLights = 2}},
        {"suns and lamps in haze", {.haze = Dx8Haze::kDistance, .directionalLights = 2, .pointLights = 2}},
        {"a moved texture", {.stages = {{0, D3DTTFF_COUNT2}}}},
        {"a texture by position", {.stages = {{D3DTSS_TCI_CAMERASPACEPOSITION, 0}}}},
        {"a texture by direction", {.stages = {{D3DTSS_TCI_CAMERASPACENORMAL, D3DTTFF_COUNT2}}}},
        {"a mirror", {.stages = {{kReflection, 0}}}},
        {"a projected texture", {.stages = {{D3DTSS_TCI_CAMERASPACEPOSITION, D3DTTFF_COUNT3 | D3DTTFF_PROJECTED}}}},
    };
    Twins twins;
    for (auto [what, key] : kCases) {
        for (uint32_t i = 1; i < kDx8MostStages; ++i) key.stages[i] = {i, 0};
        const auto expected = twins.Draw(key, false, false);
        ASSERT_GT(std::ranges::count_if(expected, [](uint32_t pixel) { return pixel != 0xFF202020; }), 150) << what;
        for (bool isSkinned : {false, true}) {
            const auto drawn = twins.Draw(key, true, isSkinned);
            for (size_t i = 0; i < drawn.size(); ++i)
                ASSERT_LE(GetDistance(drawn[i], expected[i]), 2u) << what << isSkinned << " at " << i;
        }
    }
}

// A white surface at (3, 0, 4), in a black haze from 0 to 10 that also lies on the ground up to a height of 8.
TEST(Dx8ShaderGen, HazeFollowsDepthDistanceOrHeight) {
    const struct {
        Dx8Haze haze;
        uint32_t seen;  // the brightness, from 0 to 255
    } kCases[] = {{Dx8Haze::kNone, 255}, {Dx8Haze::kDistance, 153}, {Dx8Haze::kRadial, 128}, {Dx8Haze::kHeight, 191}};
    constexpr float kHalf = 1.0f / 64;
    const Vec3 corners[] = {{3 - kHalf, -kHalf, 4}, {3, 3 * kHalf, 4}, {3 + kHalf, -kHalf, 4}};
    const D3DVertexInput input = {D3DVSDE_POSITION, D3DDECLTYPE_FLOAT3};
    auto valueOf = [&](uint32_t id) -> std::array<float, 4> {
        switch (id) {
            case kDx8WorldViewProj: return {1 / kHalf, 0, 0, -3 / kHalf};  // fills the screen
            case kDx8WorldViewProj + 1: return {0, 1 / kHalf, 0, 0};
            case kDx8WorldViewProj + 2: return {0, 0, 0, 0.5f};
            case kDx8WorldViewProj + 3: return {0, 0, 0, 1};
            case kDx8World:
            case kDx8WorldView: return {1, 0, 0, 0};
            case kDx8World + 1:
            case kDx8WorldView + 1: return {0, 1, 0, 0};
            case kDx8World + 2:
            case kDx8View + 2:
            case kDx8WorldView + 2: return {0, 0, 1, 0};
            case kDx8HazeParams: return {0, 10, 0.1f, 1};
            case kDx8HazeHeight: return {0, 1.0f / 16, 1.0f / 8, 1};
            case kDx8Numbers: return {0, 0.5f, 1, 2};
            default: ADD_FAILURE() << "constant " << id; return {};
        }
    };
    StudioBase<IDirect3D8, IDirect3DDevice8> studio(Direct3DCreate8, 8, 8, 0);
    IDirect3DDevice8& device = *studio.device;
    device.SetRenderState(D3DRS_FOGENABLE, true);
    for (const auto& [haze, seen] : kCases) {
        const Dx8ShaderCode code = Dx8ShaderGenerate({.format = D3DFVF_XYZ, .haze = haze});
        uint32_t shader = 0;
        ASSERT_EQ(device.CreateVertexShader({&input, 1}, {code.tokens.Data(), code.tokens.Count()}, shader), D3D_OK);
        device.SetVertexShader(shader);
        for (const Dx8Constant& constant : code.constants)
            device.SetVertexShaderConstant(constant.registerNumber, valueOf(constant.id));
        device.Clear(D3DCLEAR_TARGET | D3DCLEAR_ZBUFFER, 0xFFFF0000);
        device.DrawPrimitiveUP(D3DPT_TRIANGLELIST, 1, corners, sizeof(Vec3));
        EXPECT_LE(GetDistance(studio.Read()[4 * 8 + 4], 0xFF000000 | seen * 0x10101), 1u) << int(haze);
    }
}

// Linking gives the constants in a material's shader their registers, and replaces placeholders by generated code.
TEST(Dx8ShaderGen, LinksThePrograms) {
    constexpr uint32_t kHaze = 0xF000, kCoords = 0xF001, kWorldPosition = 0xF002;
    const char* const kNames[] = {"grWorldViewProjT2", "mine", "yours", "grCamera"};
    // Returns a constant's position in the material. The linker turns the positions 4 and 79 into the ids 100 and 175.
    const Dx8FindConstant find = [](const char* name, uint32_t) { return name[0] == 'm' ? 4u : 79u; };
    auto link = [&](const Words& words, const Dx8VsKey& key) {
        return Dx8ShaderLink(key, {{reinterpret_cast<const uint8_t*>(words.data()), words.size() * 4}, kNames}, find);
    };
    const Words own = {kVs11,     0x0001FFFE,        0xFFFFFFFF,  // a comment in the shader
                       kD3DOpMad, To(kTemporary, 1), From(kConstant, 1),  From(kConstant, 2, kX, 1), From(kConstant, 0),
                       kD3DOpAdd, To(kRaster, 0),    From(kTemporary, 1), From(kConstant, 1),        kEnd};
    const Dx8ShaderCode plain = link(own, {.format = D3DFVF_XYZ});
    EXPECT_EQ(TokensOf(plain),
              Words({kVs11, kD3DOpMad, To(kTemporary, 1), From(kConstant, 25), From(kConstant, 0, kX, 1),
                     From(kConstant, 2), kD3DOpAdd, To(kRaster, 0), From(kTemporary, 1), From(kConstant, 25), kEnd}));
    EXPECT_EQ(plain.uses, kDx8UsesWorldViewProj);
    const Dx8Constant sorted[] = {{175, 0}, {2, 2}, {100, 25}};
    EXPECT_TRUE(std::ranges::equal(plain.constants, sorted));

    const Words whole = {kVs11, kWorldPosition, 0, To(kTemporary, 0), kCoords, 1, 0, kHaze, 1, To(kTemporary, 2), kEnd};
    const Words tokens = TokensOf(link(whole, {.format = kPlainFormat}));
    const Words row = {kD3DOpDp4, To(kTemporary, 1, 1), From(kInput, 0), From(kConstant, kDx8World)};
    const Words moved = {kD3DOpMov,       To(kTemporary, 0), From(kTemporary, 1),  kD3DOpMov, To(kTextureOut, 0, 3),
                         From(kInput, 7), kD3DOpMov,         To(kTemporary, 2, 1), kNumber1,  kEnd};
    EXPECT_TRUE(std::ranges::equal(row, std::span(tokens).subspan(1, row.size())));
    EXPECT_TRUE(std::ranges::equal(moved, std::span(tokens).last(moved.size())));
}

TEST(Dx8ShaderGen, LinksPixelPrograms) {
    const char* const kNames[] = {"grConstColor", "mine"};
    const Words words = {kPs11, kD3DOpMul, To(kTemporary, 0), From(kConstant, 0), From(kConstant, 1), kEnd};
    const Dx8ShaderCode code =
        Dx8ShaderLinkPixel({{reinterpret_cast<const uint8_t*>(words.data()), words.size() * 4}, kNames},
                           [](const char*, uint32_t) { return 6u; });
    EXPECT_EQ(TokensOf(code),
              Words({kPs11, kD3DOpMul, To(kTemporary, 0), From(kConstant, 6), From(kConstant, 0), kEnd}));
}

}  // namespace
