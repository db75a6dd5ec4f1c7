#include "sample/pack/Material.h"

#include <algorithm>
#include <functional>
#include <map>
#include <optional>

#include "Base/rtl/ByteCursor.h"
#include "Host/D3D/D3DTypes.h"
#include "sample/pack/Blob.h"
#include "sample/pack/Lines.h"
#include "sample/pack/Shader.h"

namespace {

using Names = std::map<std::string, uint32_t>;

uint32_t Find(const Names& names, const std::string& name) {
    auto found = names.find(name);
    if (found == names.end()) Refuse("no such word here: " + name);
    return found->second;
}

// The words of the text format, and the codes that stand for them in material files.
const Names kOrders = {{"first", 0}, {"opaque", 1},      {"sky", 2},    {"clouds", 4},  {"plants", 11},
                       {"water", 5}, {"translucent", 8}, {"on-top", 9}, {"overlay", 10}};
const Names kHeaderFlags = {{"bump", 0x1},       {"lit", 0x2},          {"frame", 0x8},   {"colored", 0x20},
                            {"generated", 0x40}, {"translucent", 0x80}, {"sorted", 0x100}};
const Names kOps = {{"replace", 0}, {"cut", 1},           {"add", 3},       {"add-by-alpha", 4},   {"screen", 15},
                    {"blend", 6},   {"blend-inverse", 7}, {"modulate", 12}, {"modulate-twice", 13}};
constexpr uint32_t kModulates = 0x2, kModulatesTwice = 0x200000;
constexpr uint32_t kColorFromLight = 0x10, kAlphaFromLight = 0x20, kAlphaFromModel = 0x8;
const Names kStageFlags = {{"color", kModulates | kColorFromLight | kAlphaFromLight},
                           {"color-twice", kModulatesTwice | kColorFromLight | kAlphaFromLight},
                           {"color-and-fade", kModulates | kColorFromLight | kAlphaFromModel},
                           {"color-twice-and-fade", kModulatesTwice | kColorFromLight | kAlphaFromModel},
                           {"fade", kModulates | kAlphaFromModel},
                           {"clamp", 0x40 | 0x80},
                           {"transformed", 0x400},
                           {"projected", 0x800},
                           {"opaque", 0x20000}};
const Names kFactors = {{"zero", D3DBLEND_ZERO},           {"one", D3DBLEND_ONE},
                        {"srccolor", D3DBLEND_SRCCOLOR},   {"invsrccolor", D3DBLEND_INVSRCCOLOR},
                        {"srcalpha", D3DBLEND_SRCALPHA},   {"invsrcalpha", D3DBLEND_INVSRCALPHA},
                        {"destcolor", D3DBLEND_DESTCOLOR}, {"invdestcolor", D3DBLEND_INVDESTCOLOR}};
const Names kPassFlags = {{"cull-counterclockwise", 0x1}, {"cull-clockwise", 0x2}, {"tests-depth", 0x10},
                          {"ignores-depth", 0x20},        {"keeps-depth", 0x40},   {"haze-black", 0x80},
                          {"haze-gray", 0x100},           {"haze-white", 0x200},   {"bumps", 0x400},
                          {"transforms", 0x800}};
// The vectors that a vertex shader can pass to the pixel shader besides texture coordinates, and their variants.
const Names kVectors = {{"eye", 8}, {"half", 9}, {"light", 10}, {"normal", 11}, {"position", 12}};
const Names kVectorWords = {{"tangent", 0x10},    {"view", 0x20},    {"world", 0x30},
                            {"projected", 0x100}, {"sphere", 0x400}, {"reflected", 0x2000}};
const Names kLights = {{"main", 0x1}, {"others", 0x2}, {"all", 0x3}, {"view", 0x4}, {"wrapped", 0x8}};

// A parsed material.

using States = std::map<uint32_t, uint32_t>;  // Direct3D states (D3DRS or D3DSAMP) and their values
struct Stage {
    uint32_t op = 0, flags = 0;
    int32_t coordinates = 0, transform = -1, texture = 0;
};
struct Sampler {
    uint32_t texture = 0;
    States states;
    bool operator==(const Sampler&) const = default;
};
struct Pass {
    States states;
    std::vector<Sampler> samplers;
    std::vector<uint32_t> coordinates;  // for each texture, what it gets; see ReadCoordinates
    std::vector<int32_t> transforms;    // -1: none
    uint32_t flags = 0, lighting = 0;
    std::optional<Shader> vertex, pixel;
};
struct Technique {
    std::string name;
    std::vector<Pass> passes;
};
struct Material {
    uint32_t coordinates = 1, textures = 1, transforms = 0;  // how many of each the material needs
    uint32_t cubes = 0;                                      // a bit for each cube texture
    uint32_t order = 1;                                      // opaque
    uint32_t flags = 0;
    std::vector<Stage> stages;
    std::vector<Technique> techniques;
};

class Parser : LineReader {
public:
    explicit Parser(const MaterialReadPart& readPart) : m_readPart(readPart) {}

    Material Parse(const std::string& source) {
        ParseLines(source);
        EndShader();
        if (m_material.stages.empty() && m_material.techniques.empty()) Refuse("there is nothing to draw with");
        return m_material;
    }

private:
    void ParseLine(const std::string& word, const std::string& line) override {
        if (word == "include") {
            const auto name = Read<std::string>();
            return IncludeLines(name, m_readPart(name));
        }
        auto read = kLines.find(word);
        if (read == kLines.end()) {
            if (!m_shader) Refuse("no such line: " + word);
            SkipRest();
            return m_shader->Add(line);  // an instruction
        }
        EndShader();
        (this->*read->second)();
    }

    uint32_t ReadNames(const Names& names) {
        uint32_t bits = 0;
        for (std::string word; m_words >> word;) bits |= Find(names, word);
        return bits;
    }

    uint32_t ReadNumber() {
        constexpr uint32_t kHighest = 15;
        const auto number = Read<uint32_t>();
        if (number > kHighest) Refuse("the highest number here is 15");
        return number;
    }
    void ReadTextures() { m_material.textures = ReadNumber(); }
    void ReadCubes() {
        while (HasMoreWords()) m_material.cubes |= 1u << ReadNumber();
    }
    void ReadSets() { m_material.coordinates = ReadNumber(); }
    void ReadTransforms() { m_material.transforms = ReadNumber(); }
    void ReadOrder() { m_material.order = Find(kOrders, Read<std::string>()); }
    void ReadFlags() { m_material.flags = ReadNames(kHeaderFlags); }
    void ReadStage() {
        Stage& stage = m_material.stages.emplace_back();
        stage.texture = int32_t(m_material.stages.size()) - 1;  // by default, each stage has its own
        stage.op = Find(kOps, Read<std::string>());
        for (std::string word; m_words >> word;) {
            if (word == "texture")
                stage.texture = Read<int32_t>();
            else if (word == "coordinates")
                stage.coordinates = Read<int32_t>();
            else if (word == "transform") {
                stage.transform = Read<int32_t>();
                stage.flags |= Find(kStageFlags, "transformed");
            } else
                stage.flags |= Find(kStageFlags, word);
        }
    }

    void ReadTechnique() { m_material.techniques.push_back({Read<std::string>(), {}}); }
    void ReadPass() {
        if (m_material.techniques.empty()) Refuse("a pass belongs to a technique");
        m_material.techniques.back().passes.emplace_back().flags = ReadNames(kPassFlags);
    }
    Pass& CurrentPass() {
        if (m_material.techniques.empty() || m_material.techniques.back().passes.empty())
            Refuse("this belongs to a pass");
        return m_material.techniques.back().passes.back();
    }
    void ReadBlend() {
        States& states = CurrentPass().states;
        states[D3DRS_ALPHABLENDENABLE] = 1;
        states[D3DRS_SRCBLEND] = Find(kFactors, Read<std::string>());
        states[D3DRS_DESTBLEND] = Find(kFactors, Read<std::string>());
    }
    void ReadTest() {
        States& states = CurrentPass().states;
        states[D3DRS_ALPHATESTENABLE] = 1;
        states[D3DRS_ALPHAREF] = Read<uint32_t>();
        states[D3DRS_ALPHAFUNC] = D3DCMP_GREATEREQUAL;
    }
    void ReadLights() { CurrentPass().lighting = ReadNames(kLights); }
    void ReadSampler() {
        Sampler sampler = {Read<uint32_t>(), {}};
        for (std::string word; m_words >> word;) {
            if (word == "clamp") {
                sampler.states[D3DSAMP_ADDRESSU] = sampler.states[D3DSAMP_ADDRESSV] = D3DTADDRESS_CLAMP;
            } else if (word == "clamp-v") {
                sampler.states[D3DSAMP_ADDRESSV] = D3DTADDRESS_CLAMP;
            } else if (word == "linear" || word == "smooth") {
                sampler.states[D3DSAMP_MAGFILTER] = sampler.states[D3DSAMP_MINFILTER] = D3DTEXF_LINEAR;
                if (word == "smooth") sampler.states[D3DSAMP_MIPFILTER] = D3DTEXF_LINEAR;
            } else {
                Refuse("samplers are: clamp, linear, or smooth between the levels too");
            }
        }
        CurrentPass().samplers.push_back(sampler);
    }
    // Reads which coordinates a texture gets: those of the vertices, or a vector. A transform of the model can change
    // them.
    void ReadCoordinates() {
        Pass& pass = CurrentPass();
        constexpr uint32_t kThreeComponents = 0x200, kTransformedSet = 0x8000, kTransformedVector = 0x10000;
        constexpr int32_t kBumped = 0x100;
        const std::string source = Read<std::string>();
        const bool isCoordSet = source.find_first_not_of("01234567") == source.npos;
        uint32_t coordinates = isCoordSet ? uint32_t(std::stoul(source)) : Find(kVectors, source);
        int32_t transform = -1;
        for (std::string word; m_words >> word;) {
            if (word == "transform") {
                transform = Read<int32_t>();
                coordinates |= isCoordSet ? kTransformedSet : kTransformedVector;
                pass.flags |= Find(kPassFlags, "transforms");
            } else if (word == "bumped" && transform != -1) {
                transform |= kBumped;
                pass.flags |= Find(kPassFlags, "bumps");
                m_material.flags |= Find(kHeaderFlags, "bump");
            } else {
                coordinates |= Find(kVectorWords, word);
            }
        }
        // A vector has three components, not two. With a transform, kTransformedVector already says so.
        if (!isCoordSet && transform == -1) coordinates |= kThreeComponents;
        pass.coordinates.push_back(coordinates);
        pass.transforms.push_back(transform);
    }

    void ReadVertex() { BeginShader(ShaderKind::kVertex); }
    void ReadPixel() { BeginShader(ShaderKind::kPixel); }
    void BeginShader(ShaderKind kind) {
        CurrentPass();  // refuses a shader that doesn't belong to a pass
        m_shaderKind = kind;
        m_shader.emplace(kind, Read<std::string>());
    }
    void EndShader() {
        if (!m_shader) return;
        if (m_shaderKind == ShaderKind::kPixel)
            CurrentPass().pixel = m_shader->Finish();
        else
            CurrentPass().vertex = m_shader->Finish();
        m_shader.reset();
    }

    // The function that reads a line, by the line's first word.
    static const std::map<std::string, void (Parser::*)()> kLines;

    const MaterialReadPart& m_readPart;
    Material m_material;
    std::optional<ShaderAssembler> m_shader;
    ShaderKind m_shaderKind = ShaderKind::kVertex;  // of m_shader
};

const std::map<std::string, void (Parser::*)()> Parser::kLines = {
    {"textures", &Parser::ReadTextures},
    {"cubes", &Parser::ReadCubes},
    {"coordinate-sets", &Parser::ReadSets},
    {"order", &Parser::ReadOrder},
    {"is", &Parser::ReadFlags},
    {"transforms", &Parser::ReadTransforms},
    {"stage", &Parser::ReadStage},
    {"technique", &Parser::ReadTechnique},
    {"pass", &Parser::ReadPass},
    {"blend", &Parser::ReadBlend},
    {"test", &Parser::ReadTest},
    {"lights", &Parser::ReadLights},
    {"sampler", &Parser::ReadSampler},
    {"coordinates", &Parser::ReadCoordinates},
    {"vertex", &Parser::ReadVertex},
    {"pixel", &Parser::ReadPixel},
};

// Returns bit masks of the states that are set, and then their values.
std::vector<uint32_t> ListStates(const States& states, uint32_t maskWords) {
    if (states.empty()) return {};
    std::vector<uint32_t> words(maskWords);
    for (const auto& [state, value] : states) {
        words[state / 32] |= 1u << state % 32;
        words.push_back(value);
    }
    return words;
}

void AddShader(Blob& blob, const Shader& shader) {
    const uint32_t start = blob.Add(0u), size = blob.Add(0u);
    blob.Add(uint32_t(shader.words.size()));
    const uint32_t words = blob.Add(0u);
    blob.Add(uint32_t(shader.constants.size()));
    const uint32_t registers = blob.Add(0u), names = blob.Add(0u);
    blob.PointHere(words);
    blob.Add(shader.words);
    blob.PointHere(registers);
    for (const ShaderConstant& constant : shader.constants) blob.Add(constant.first | constant.count << 16);
    blob.PointToNewTable(names, shader.constants.size(), [&](size_t i) { blob.AddText(shader.constants[i].name); });
    blob.bytes.resize((blob.bytes.size() + 3) & ~size_t{3});  // the next data begins at a multiple of 4
    blob.Set(size, blob.Size() - start - 8);                  // without the first two words
}

constexpr uint32_t kUnused = 0;  // for words that the game doesn't read

void AddPass(Blob& blob, const Pass& pass, std::vector<Sampler>& samplers, std::vector<const Shader*>& shaders) {
    if (!pass.pixel) Refuse("a pass needs a pixel shader");
    const std::vector<uint32_t> states = ListStates(pass.states, 2);
    blob.Add({ByteCursorTag("PASS"), kUnused, uint32_t(states.size())});
    const uint32_t statesAt = blob.Add(0u);
    blob.Add(uint32_t(pass.samplers.size()));
    const uint32_t samplersAt = blob.Add(0u);
    // Returns the shader's number.
    auto addShader = [&](const std::optional<Shader>& shader) {
        if (!shader) return 0xFFFFFFFF;  // the game uses a shader of its own
        shaders.push_back(&*shader);
        return uint32_t(shaders.size() - 1);
    };
    blob.Add({addShader(pass.pixel), addShader(pass.vertex), uint32_t(pass.coordinates.size())});
    const uint32_t coordinatesAt = blob.Add(0u), transformsAt = blob.Add(0u);
    blob.Add({pass.lighting, pass.flags});

    blob.PointHere(statesAt);
    blob.Add(states);
    blob.PointHere(samplersAt);
    for (const Sampler& sampler : pass.samplers) {
        auto known = std::ranges::find(samplers, sampler);
        if (known == samplers.end()) known = samplers.insert(known, sampler);
        blob.Add(uint32_t(known - samplers.begin()));
    }
    blob.PointHere(coordinatesAt);
    blob.Add(pass.coordinates);
    blob.PointHere(transformsAt);
    for (int32_t transform : pass.transforms) blob.Add(uint32_t(transform));
}

std::string MakeShaderChunk(const std::vector<Technique>& techniques) {
    Blob blob;
    const uint32_t samplerCount = blob.Add(0u), samplerTable = blob.Add(0u);
    const uint32_t shaderCount = blob.Add(0u), shaderTable = blob.Add(0u);
    blob.Add(uint32_t(techniques.size()));
    const uint32_t techniqueTable = blob.Add(0u);
    // The techniques come first, because they collect the samplers and shaders.
    std::vector<Sampler> samplers;
    std::vector<const Shader*> shaders;
    blob.PointToNewTable(techniqueTable, techniques.size(), [&](size_t i) {
        const Technique& technique = techniques[i];
        uint32_t pixelVersion = 0, vertexVersion = 0;
        for (const Pass& pass : technique.passes) {
            if (pass.pixel) pixelVersion = std::max(pixelVersion, pass.pixel->Version());
            if (pass.vertex) vertexVersion = std::max(vertexVersion, pass.vertex->Version());
        }
        blob.Add({ByteCursorTag("TECH"), kUnused});
        const uint32_t name = blob.Add(0u);
        blob.Add({kUnused, uint32_t(technique.passes.size())});
        const uint32_t passes = blob.Add(0u);
        blob.Add(pixelVersion | vertexVersion << 16);
        blob.PointHere(name);
        blob.AddText(technique.name);
        blob.PointToNewTable(passes, technique.passes.size(),
                             [&](size_t pass) { AddPass(blob, technique.passes[pass], samplers, shaders); });
    });
    blob.Set(samplerCount, uint32_t(samplers.size()));
    blob.PointToNewTable(samplerTable, samplers.size(), [&](size_t i) {
        const std::vector<uint32_t> states = ListStates(samplers[i].states, 1);
        blob.Add({samplers[i].texture, uint32_t(states.size())});
        blob.PointHere(blob.Add(0u));
        blob.Add(states);
    });
    blob.Set(shaderCount, uint32_t(shaders.size()));
    blob.PointToNewTable(shaderTable, shaders.size(), [&](size_t i) { AddShader(blob, *shaders[i]); });
    return blob.bytes;
}

std::string MakeHeaderChunk(const Material& material) {
    Blob blob;
    const uint32_t allTextures = (1u << material.textures) - 1;  // a bit for each
    // The list of textures is repeated for each of the game's four shader levels.
    blob.Add({material.coordinates | material.textures << 8 | material.transforms << 16 | material.order << 24,
              material.flags | material.cubes << 16, allTextures, allTextures, allTextures, allTextures});
    return blob.bytes;
}

std::string MakeStageChunk(const std::vector<Stage>& stages) {
    Blob blob;
    blob.Add(uint32_t(stages.size()));
    const uint32_t fields = blob.Size();
    blob.Add({0, 0, 0, 0, 0});  // pointers to the fields
    auto addField = [&](uint32_t field, auto Stage::*member) {
        blob.PointHere(fields + 4 * field);
        for (const Stage& stage : stages) blob.Add(uint32_t(stage.*member));
    };
    addField(0, &Stage::op);
    addField(1, &Stage::coordinates);
    addField(2, &Stage::transform);
    addField(3, &Stage::flags);
    addField(4, &Stage::texture);
    return blob.bytes;
}

}  // namespace

std::string MaterialCompile(const std::string& source, const MaterialReadPart& readPart) {
    constexpr uint32_t kVersion = 4;
    const Material material = Parser(readPart).Parse(source);
    Blob file;
    file.Add({ByteCursorTag("VMAT"), kVersion});
    auto addChunk = [&](uint32_t tag, const std::string& data) {
        file.Add({tag, uint32_t(data.size())});
        file.bytes += data;
    };
    addChunk(ByteCursorTag("GRMT"), MakeHeaderChunk(material));
    if (!material.stages.empty()) addChunk(ByteCursorTag("GRSN"), MakeStageChunk(material.stages));
    if (!material.techniques.empty()) addChunk(ByteCursorTag("DX9S"), MakeShaderChunk(material.techniques));
    return file.bytes;
}
