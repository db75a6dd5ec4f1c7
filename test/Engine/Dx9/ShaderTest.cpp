#include <array>
#include <cstring>

#include "test/Engine/Dx9/Stage9.h"

namespace {

std::vector<std::array<uint32_t, 3>> ConstantsOf(const Array<Dx9Constant>& constants) {
    std::vector<std::array<uint32_t, 3>> list;
    for (const Dx9Constant& c : constants) list.push_back({c.id, c.first, c.count});
    return list;
}

TEST(VertexShaders, ConstantsLieInTheOrderOfTheirFirstUse) {
    constexpr DxFvf kPlain = 0x112, kSkinned = 0x8116;
    const struct {
        uint32_t key;
        DxFvf format;
        std::vector<uint32_t> coords;
        std::vector<std::array<uint32_t, 3>> constants;
    } cases[] = {
        {0x80, kPlain, {}, {{5, 0, 4}}},
        {0x182, kPlain, {}, {{5, 0, 4}, {6, 4, 1}, {3, 5, 3}, {15, 8, 1}, {7, 9, 1}, {16, 10, 1}, {8, 11, 1}}},
        {0x282, kPlain, {}, {{5, 0, 4}, {6, 4, 1}, {3, 5, 3}, {16, 8, 1}, {8, 9, 1}}},  // all lights except the first
        {0x80, kSkinned, {}, {{53, 53, 42}, {2, 0, 4}}},
        {0x80, kPlain, {0x8000, 0xA028}, {{5, 0, 4}, {39, 4, 3}, {4, 7, 3}, {40, 10, 3}}},
        {0x00, kPlain, {}, {{5, 0, 4}, {4, 4, 3}, {52, 7, 1}}},
    };
    Array<uint32_t> tokens;
    Array<Dx9Constant> constants;
    for (const auto& c : cases) {
        ASSERT_TRUE(Dx9ShaderGenerate(tokens, constants, c.key, c.format, c.coords, 14));
        EXPECT_EQ(ConstantsOf(constants), c.constants) << std::hex << c.key << " " << c.format;
    }

    // The simplest shader, word by word.
    Dx9ShaderGenerate(tokens, constants, 0x80, kPlain, {}, 0);
    const uint32_t expected[] = {0xFFFE0101, 31,         0x80000000, 0x900F0000, 31,         0x80000003, 0x900F0002, 31,
                                 0x80000005, 0x900F0007, 20,         0xC00F0000, 0x90E40000, 0xA0E40000, 0xFFFF};
    EXPECT_TRUE(std::ranges::equal(tokens, expected));

    // Two literals share the register after the constants.
    Dx9ShaderGenerate(tokens, constants, 0x182, kPlain, {}, 0);
    const uint32_t literals[] = {81, 0xA00F000C, 0, 0x3F800000, 0, 0};
    EXPECT_TRUE(std::equal(literals, literals + 6, tokens.Data() + 1));
}

TEST(VertexShaders, TooManyLightsAndTransformsAreRefused) {
    Array<uint32_t> tokens;
    Array<Dx9Constant> constants;
    const std::vector<uint32_t> coords(5, kDx9CoordTransform2);
    EXPECT_FALSE(Dx9ShaderGenerate(tokens, constants, 0x17F, 0x112, coords, 0));
    EXPECT_TRUE(Dx9ShaderGenerate(tokens, constants, 0x16F, 0x112, coords, 0));
}

TEST_F(Bench, RefusedShadersGetSimpler) {
    g_fake.refusedShaders = 11;
    const Dx9VsCacheKey key{.key = 0x13B, .format = 0x112};
    const Dx9Shader& shader = Dx9ShaderCacheGetVertexShader(device, key);
    EXPECT_TRUE(shader.vertexObject);
    EXPECT_EQ(g_fake.Count("CreateVertexShader"), 12u);
    EXPECT_EQ(ConstantsOf(shader.constants), (std::vector<std::array<uint32_t, 3>>{{5, 0, 4}, {6, 4, 1}}));
    EXPECT_EQ(&Dx9ShaderCacheGetVertexShader(device, key), &shader);
}

TEST_F(Bench, OnlyChangedStatesAreSent) {
    DxResetStates(device);
    g_fake.Clear();
    const DxStateList blending = {{D3DRS_SRCBLEND, 5}, {D3DRS_DESTBLEND, 6}, {D3DRS_ALPHABLENDENABLE, 1}};
    DxReplaceRenderStates(device, blending);
    DxReplaceRenderStates(device, blending);
    EXPECT_EQ(g_fake.calls.size(), 3u);
    g_fake.Clear();
    DxReplaceRenderStates(device, {{D3DRS_ALPHABLENDENABLE, 1}});
    EXPECT_EQ(g_fake.calls, (std::vector<std::string>{"SetRenderState 19 2", "SetRenderState 20 1"}));
    g_fake.Clear();
    DxReplaceStageStates(device, 3, {{D3DTSS_TEXCOORDINDEX, 0}});
    DxReplaceStageStates(device, 3, {});
    EXPECT_EQ(g_fake.calls.back(), "SetTextureStageState 3 11 3");
}

TEST_F(Bench, OnlyChangedConstantsAreSentEvenIfTheyOverlap) {
    const float a[4] = {1}, b[16] = {2};
    Dx9SetVsConstants(device, 50, a);
    Dx9SetVsConstants(device, 50, b);
    Dx9SetVsConstants(device, 50, b);
    Dx9SetVsConstants(device, 50, a);
    EXPECT_EQ(g_fake.Count("SetVertexShaderConstantF"), 3u);
}

// The shaders of a material file, as content tools write them. A field that points to something holds the distance from
// itself.
class Chunk {
public:
    size_t Word(uint32_t value) {
        m_words.push_back(value);
        return m_words.size() - 1;
    }
    void Words(std::initializer_list<uint32_t> values) { m_words.insert(m_words.end(), values); }
    void PointHere(size_t field) { m_words[field] = uint32_t((m_words.size() - field) * 4); }
    void Text(const char* text) {
        std::vector<uint32_t> words(std::strlen(text) / 4 + 1);
        std::memcpy(words.data(), text, std::strlen(text));
        m_words.insert(m_words.end(), words.begin(), words.end());
    }
    std::span<uint32_t> All() { return m_words; }

private:
    std::vector<uint32_t> m_words;
};

// Makes techniques with these names. Each has a texture, a pixel shader and a vertex shader. If `made` says where the
// texture coordinates come from, there is no vertex shader, and the game has to generate one.
Chunk MakeChunk(std::initializer_list<const char*> names, const std::vector<uint32_t>& made = {}) {
    Chunk chunk;
    chunk.Word(1);
    const size_t samplers = chunk.Word(0);
    chunk.Word(2);
    const size_t shaders = chunk.Word(0);
    chunk.Word(uint32_t(names.size()));
    const size_t techniques = chunk.Word(0);

    chunk.PointHere(samplers);
    const size_t sampler = chunk.Word(0);
    chunk.PointHere(sampler);
    chunk.Words({0, 3});  // texture 0, three words of states
    const size_t samplerStates = chunk.Word(0);
    chunk.PointHere(samplerStates);
    chunk.Words({1 << D3DSAMP_MAGFILTER | 1 << D3DSAMP_MINFILTER, 2, 2});

    chunk.PointHere(shaders);
    const size_t shaderPlaces[] = {chunk.Word(0), chunk.Word(0)};
    const uint32_t versions[] = {0xFFFF0101, 0xFFFE0101};
    for (int i = 0; i < 2; ++i) {
        chunk.PointHere(shaderPlaces[i]);
        chunk.Words({0, 0, 2});
        const size_t tokens = chunk.Word(0);
        chunk.Word(1);
        const size_t registers = chunk.Word(0), constants = chunk.Word(0);
        chunk.PointHere(tokens);
        chunk.Words({versions[i], 0xFFFF});
        chunk.PointHere(registers);
        chunk.Word(1 << 16);
        chunk.PointHere(constants);
        const size_t name = chunk.Word(0);
        chunk.PointHere(name);
        chunk.Text("grLightAmbient");
    }

    chunk.PointHere(techniques);
    const size_t table = chunk.All().size();
    for (size_t i = 0; i < names.size(); ++i) chunk.Word(0);
    for (size_t i = 0; i < names.size(); ++i) {
        chunk.PointHere(table + i);
        chunk.Words({0x48434554, 0});
        const size_t name = chunk.Word(0);
        chunk.Words({0, 1});
        const size_t passes = chunk.Word(0);
        chunk.Word(0x101 | 0x101 << 16);
        chunk.PointHere(name);
        chunk.Text(names.begin()[i]);
        chunk.PointHere(passes);
        const size_t pass = chunk.Word(0);
        chunk.PointHere(pass);
        chunk.Words({0x53534150, 0, 3});
        const size_t states = chunk.Word(0);
        chunk.Word(1);
        const size_t stages = chunk.Word(0);
        chunk.Words({0, made.empty() ? 1 : ~0u, std::max(uint32_t(made.size()), 1u)});
        const size_t coords = chunk.Word(0), transforms = chunk.Word(0);
        chunk.Words({0, uint32_t(i) << 7});  // the kind of haze, by which the tests recognise the technique
        chunk.PointHere(states);
        chunk.Words({1u << D3DRS_ALPHABLENDENABLE, 0, 1});
        chunk.PointHere(stages);
        chunk.Word(0);
        chunk.PointHere(coords);
        if (made.empty()) chunk.Word(0);
        for (uint32_t source : made) chunk.Word(source);
        chunk.PointHere(transforms);
        for (size_t j = 0; j < std::max<size_t>(made.size(), 1); ++j) chunk.Word(~0u);
    }
    return chunk;
}

std::span<const uint8_t> s_chunk;

class MaterialFiles : public Bench {
protected:
    MaterialFiles() {
        device.layer.materialGetChunk = [](GrMaterialDescId, uint32_t) { return GrMaterialChunk{s_chunk, 0, {}}; };
        DxAdapterGet(Dx9GetBackEnd(), 0, device.adapter);
    }
    Dx9Material Create(std::span<const uint32_t> words) {
        s_chunk = {reinterpret_cast<const uint8_t*>(words.data()), words.size_bytes()};
        return Dx9ShaderBinaryCreate(device, {1});
    }
};

TEST_F(MaterialFiles, TheTechniqueFollowsThePlayersSetting) {
    const struct {
        std::initializer_list<const char*> names;
        uint32_t level;
        int expected;  // the technique that is chosen; -1: none
    } cases[] = {
        {{"high", "medium", "low"}, 3, 0}, {{"high", "medium", "low"}, 2, 1}, {{"high", "medium", "low"}, 1, 2},
        {{"low", "high"}, 3, 0},           {{"high", "medium"}, 1, 1},        {{"high"}, 0, -1},
        {{"other", "high"}, 3, 0},
    };
    for (const auto& c : cases) {
        device.shaderLevel = c.level;
        const Dx9Material material = Create(MakeChunk(c.names).All());
        ASSERT_EQ(material.size(), c.expected < 0 ? 0u : 1u);
        if (c.expected < 0) continue;
        EXPECT_EQ(int(material[0].hazeColor), c.expected) << c.names.begin()[0] << c.level;
    }
    // Equal shaders are made once.
    EXPECT_EQ(g_fake.Count("CreatePixelShader"), 6u);
}

TEST_F(MaterialFiles, AVertexHasTwoColors) {
    for (uint32_t colors : {2u, 3u})
        EXPECT_EQ(Create(MakeChunk({"high"}, std::vector(colors, uint32_t(kDx9CoordAsColor))).All()).empty(),
                  colors > 2);
}

TEST_F(MaterialFiles, DamagedOnesAreRefusedOrHarmless) {
    Chunk chunk = MakeChunk({"high", "low"});
    const std::vector<uint32_t> good(chunk.All().begin(), chunk.All().end());
    for (size_t length = 0; length < good.size(); ++length)
        EXPECT_TRUE(Create(std::vector(good.begin(), good.begin() + ptrdiff_t(length))).empty()) << length;
    DxResetStates(device);
    for (size_t i = 0; i < good.size(); ++i)
        for (uint32_t value : {0xFFFFFFFFu, 0x7FFFFFFFu, 0u}) {
            std::vector<uint32_t> damaged = good;
            damaged[i] = value;
            for (const Dx9Pass& pass : Create(damaged)) Dx9BeginPass(device, pass);
        }
    g_fake.refusedShaders = 1;
    EXPECT_TRUE(Create(good).empty());
}

}  // namespace
