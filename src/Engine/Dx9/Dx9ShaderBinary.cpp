// Creates passes from the shaders in a material's file. A chunk of the file holds shaders, sampler states, and
// techniques that use them. The device's abilities and the player's settings decide which technique is used.
//
// The files come from the file servers, so a chunk is read and checked completely before any of it is used. If the
// chunk is invalid, the material is drawn with its texture stages.
//
// These are the records of a chunk. Every field is a 32-bit word. A list takes two: its length, and the offset of its
// elements. Fields in parentheses aren't read.
//
//     chunk        list of samplers, list of shaders, list of techniques
//     sampler      texture, list of states
//     shader       (2 words), list of tokens, number of constants, offsets of their registers and of their names
//     technique    "TECH", (1 word), offset of the name, (1 word), list of passes, shader versions
//     pass         "PASS", (1 word), list of states, list of samplers, pixel shader, vertex shader,
//                  number of outputs, offsets of their coordinates and of their transforms, lighting, flags
#include <algorithm>
#include <bit>
#include <cstring>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"
#include "Engine/Dx9/Dx9Dev.h"

namespace {

// A sampler's states, and the texture that it reads.
struct Sampler {
    int32_t texture;
    DxStateList states;
};
struct PassRecord {
    Dx9Pass pass;
    uint32_t samplers[kDx9MostCoords];  // indices in Chunk::samplers; each reads at its own coordinates
    uint32_t samplerCount;
    // Indices in Chunk::shaders. If `vertexShader` is beyond the end, a vertex shader is generated.
    uint32_t pixelShader, vertexShader;
    uint32_t flags;  // PassBits and DxPassFlags
};
struct Technique {
    char level;  // the first letter of the technique's name: h, m or l
    uint32_t pixelVersion, vertexVersion;
    std::vector<PassRecord> passes;
};
struct Chunk {
    std::vector<Sampler> samplers;
    std::vector<Dx9ShaderCode> shaders;
    std::vector<Technique> techniques;
};

enum PassBits : uint32_t {
    kCullCounterClockwise = 0x1,
    kCullClockwise = 0x2,
    kHazeBlack = 0x80,
    kHazeGray = 0x100,
    kHazeWhite = 0x200,
};

// Reads a chunk. Offsets are relative to the field that holds them. A list is stored as its length and, in the next
// field, the offset of its elements. After a read beyond the end of the chunk, everything else reads as zero.
class Reader {
public:
    explicit Reader(std::span<const uint8_t> data) : m_data(data) {}

    bool IsGood() const { return m_isGood; }
    bool Require(bool holds) { return m_isGood &= holds; }  // returns IsGood()

    uint32_t Word(int64_t at) {
        uint32_t word = 0;
        if (Has(at, sizeof word)) std::memcpy(&word, &m_data[size_t(at)], sizeof word);
        return word;
    }
    int64_t Follow(int64_t at) { return at + int32_t(Word(at)); }
    std::vector<uint32_t> Words(int64_t at, uint32_t count) {
        std::vector<uint32_t> words;
        if (!count || !Has(at, uint64_t{count} * 4)) return words;
        words.resize(count);
        std::memcpy(words.data(), &m_data[size_t(at)], size_t{count} * 4);
        return words;
    }
    std::string Text(int64_t at) {
        if (!Has(at, 1)) return {};
        const auto rest = m_data.subspan(size_t(at));
        const auto end = std::ranges::find(rest, 0);
        if (!Has(at, uint64_t(end - rest.begin()) + 1)) return {};
        return {rest.begin(), end};
    }
    // Reads each record of a table, which consists of `count` offsets to the records.
    template <class Read>
    void Table(int64_t table, uint32_t count, Read read) {
        if (!count || !Has(table, uint64_t{count} * 4)) return;
        for (uint32_t i = 0; i < count && m_isGood; ++i) read(Follow(table + 4 * int64_t{i}));
    }

private:
    // Several records may use the same data. The total of all reads is limited, because a faulty file could otherwise
    // keep the reader busy forever.
    bool Has(int64_t at, uint64_t size) {
        m_read += size;
        constexpr uint64_t kMostReads = 64;  // of each byte, on average: far more than a valid file needs
        m_isGood = m_isGood && at >= 0 && uint64_t(at) + size <= m_data.size() && m_read <= kMostReads * m_data.size();
        return m_isGood;
    }

    std::span<const uint8_t> m_data;
    uint64_t m_read = 0;
    bool m_isGood = true;
};

// Reads a list of states: a mask that says which ones it contains, and then their values.
DxStateList ReadStates(Reader& reader, int64_t at, uint32_t length, DxStateKind kind) {
    DxStateList list;
    if (!length) return list;
    const uint32_t maskWords = kind == DxStateKind::kRender ? 2 : 1;
    const std::vector<uint32_t> words = reader.Words(at, length);
    if (!reader.Require(words.size() >= maskWords)) return list;
    size_t next = maskWords;
    for (uint32_t state = 0; state < 32 * maskWords; ++state) {
        if (!(words[state / 32] >> state % 32 & 1)) continue;
        uint32_t unused;
        const bool isAllowed = DxStateGetDefault(kind, 0, state, unused);
        if (!reader.Require(next < words.size() && isAllowed)) return list;
        uint32_t value = words[next++];
        // The haze's colour in the file is ignored, because it depends on the game's haze.
        const bool isHazeColor = kind == DxStateKind::kRender && state == D3DRS_FOGCOLOR;
        if (!isHazeColor) list.push_back({state, value});
    }
    reader.Require(next == words.size());
    return list;
}

Sampler ReadSampler(Reader& reader, int64_t at) {
    return {int32_t(reader.Word(at)),
            ReadStates(reader, reader.Follow(at + 8), reader.Word(at + 4), DxStateKind::kSampler)};
}

Dx9ShaderCode ReadShader(Reader& reader, int64_t at) {
    Dx9ShaderCode code;
    code.tokens = reader.Words(reader.Follow(at + 12), reader.Word(at + 8));
    constexpr uint32_t kEnd = 0x0000FFFF;
    if (!reader.Require(std::ranges::find(code.tokens, kEnd) != code.tokens.end())) return code;
    const uint32_t count = reader.Word(at + 16);
    if (!count) return code;
    code.registers = reader.Words(reader.Follow(at + 20), count);
    reader.Table(reader.Follow(at + 24), count, [&](int64_t name) { code.names.push_back(reader.Text(name)); });
    const uint32_t available = code.IsPixelShader() ? kD3DPixelConstants : kD3DVertexConstants;
    for (uint32_t word : code.registers) {
        const uint32_t first = word & 0xFFFF, registers = word >> 16;
        reader.Require(registers > 0 && first + registers <= available);
    }
    return code;
}

PassRecord ReadPass(Reader& reader, int64_t at, const Chunk& chunk, uint32_t descFlags) {
    PassRecord record{};
    reader.Require(reader.Word(at) == ByteCursorTag("PASS"));
    record.pass.states = ReadStates(reader, reader.Follow(at + 12), reader.Word(at + 8), DxStateKind::kRender);

    const auto samplers = reader.Words(reader.Follow(at + 20), reader.Word(at + 16));
    if (!reader.Require(samplers.size() <= std::size(record.samplers))) return record;
    std::ranges::copy(samplers, record.samplers);
    record.samplerCount = uint32_t(samplers.size());
    for (uint32_t sampler : samplers) reader.Require(sampler < chunk.samplers.size());

    record.pixelShader = reader.Word(at + 24);
    record.vertexShader = reader.Word(at + 28);
    reader.Require(record.pixelShader < chunk.shaders.size() && chunk.shaders[record.pixelShader].IsPixelShader());
    const bool isGenerated = record.vertexShader >= chunk.shaders.size();
    reader.Require(isGenerated || !chunk.shaders[record.vertexShader].IsPixelShader());

    const uint32_t coordCount = reader.Word(at + 32);
    if (!reader.Require(coordCount <= kDx9MostCoords)) return record;
    if (coordCount) {
        record.pass.coords = reader.Words(reader.Follow(at + 36), coordCount);
        for (uint32_t transform : reader.Words(reader.Follow(at + 40), coordCount))
            record.pass.transforms.push_back(int32_t(transform));
    }
    // A generated shader only computes the depth if one of the outputs is exactly kDx9CoordDepth.
    const bool knowsDepth = std::ranges::count(record.pass.coords, uint32_t(kDx9CoordDepth)) > 0;
    constexpr uint32_t kMostColors = 2;  // how many colours a vertex shader can write
    uint32_t colorCount = 0;
    for (uint32_t coords : record.pass.coords) {
        if (coords == kDx9NoCoords || !isGenerated) continue;
        if (coords & kDx9CoordAsColor) ++colorCount;
        uint32_t source = coords & kDx9CoordSource;
        reader.Require(source < kDx9CoordDepth || (source == kDx9CoordDepth && knowsDepth));
    }
    reader.Require(colorCount <= kMostColors);

    constexpr uint32_t kLighting = 0x1F;  // kDx9VsMainLight to kDx9VsHalfColors, before the shift
    record.pass.lighting = (reader.Word(at + 44) & kLighting) << kDx9VsLightingShift;
    record.flags = reader.Word(at + 48);
    bool hasTransform = std::ranges::any_of(record.pass.transforms, [](int32_t transform) { return transform != -1; });
    // Only models of materials with bump maps have the matrices for them.
    if (record.flags & kDxPassBump && hasTransform) reader.Require(descFlags & kGrDescBump);
    return record;
}

Technique ReadTechnique(Reader& reader, int64_t at, const Chunk& chunk, uint32_t descFlags) {
    Technique technique{};
    reader.Require(reader.Word(at) == ByteCursorTag("TECH"));
    const std::string name = reader.Text(reader.Follow(at + 8));
    technique.level = name.empty() ? '\0' : name[0];
    const uint32_t versions = reader.Word(at + 24);
    technique.pixelVersion = versions & 0xFFFF;
    technique.vertexVersion = versions >> 16;
    reader.Table(reader.Follow(at + 20), reader.Word(at + 16),
                 [&](int64_t pass) { technique.passes.push_back(ReadPass(reader, pass, chunk, descFlags)); });
    return technique;
}

// `data` is the chunk without its tag and size.
bool ReadChunk(std::span<const uint8_t> data, uint32_t descFlags, Chunk& chunk) {
    Reader reader(data);
    reader.Table(reader.Follow(4), reader.Word(0),
                 [&](int64_t at) { chunk.samplers.push_back(ReadSampler(reader, at)); });
    reader.Table(reader.Follow(12), reader.Word(8),
                 [&](int64_t at) { chunk.shaders.push_back(ReadShader(reader, at)); });
    reader.Table(reader.Follow(20), reader.Word(16),
                 [&](int64_t at) { chunk.techniques.push_back(ReadTechnique(reader, at, chunk, descFlags)); });
    return reader.IsGood();
}

// Returns the first technique that the device can draw and that the player's setting allows. If the setting allows none
// of them, the last one that the device can draw is used.
const Technique* ChooseTechnique(const Dx9Device& device, const Chunk& chunk, GrMaterialDescId material) {
    const Technique* chosen = nullptr;
    if (!device.shaderLevel) return nullptr;
    for (const Technique& technique : chunk.techniques) {
        if (technique.pixelVersion > (device.adapter.pixelShaderVersion & 0xFFFF) ||
            technique.vertexVersion > (device.adapter.vertexShaderVersion & 0xFFFF))
            continue;
        chosen = &technique;
        uint32_t needed = technique.level == 'h' ? 3 : technique.level == 'm' ? 2 : technique.level == 'l' ? 1 : 0;
        // A technique with an invalid name is used, too: every setting allows it.
        if (!needed) LogPrintf(kLogProblem, "Invalid shader technique name for %u.", material.value);
        if (device.shaderLevel >= needed) break;
    }
    return chosen;
}

// Adds the anisotropic filtering that the player has chosen, unless the file asks for unfiltered textures, or for even
// more anisotropy.
void AddAnisotropy(DxStateList& states, uint32_t most) {
    // Defaults for what the file doesn't set.
    uint32_t minFilter = D3DTEXF_LINEAR, mipFilter = D3DTEXF_LINEAR, wanted = 1;
    for (const auto& [state, value] : states) {
        if (state == D3DSAMP_MINFILTER) minFilter = value;
        if (state == D3DSAMP_MIPFILTER) mipFilter = value;
        if (state == D3DSAMP_MAXANISOTROPY) wanted = value;
    }
    const bool isUnfiltered = minFilter == D3DTEXF_POINT || mipFilter == D3DTEXF_POINT || mipFilter == D3DTEXF_NONE;
    if (isUnfiltered || wanted > most) return;
    DxStateListSet(states, D3DSAMP_MINFILTER, D3DTEXF_ANISOTROPIC);
    DxStateListSet(states, D3DSAMP_MIPFILTER, D3DTEXF_LINEAR);
    DxStateListSet(states, D3DSAMP_MAXANISOTROPY, most);
}

// Returns false if the device refuses a shader.
bool BuildPass(Dx9Device& device, const Chunk& chunk, const GrMaterialChunk& material, const PassRecord& record,
               Dx9Pass& pass) {
    pass = record.pass;
    constexpr uint32_t kPassFlags = 0xC7C;  // all of DxPassFlags except kDxPassSameDepth, whose bit is kHazeBlack here
    pass.flags = record.flags & kPassFlags;
    pass.hazeColor = record.flags & kHazeBlack   ? DxHazeColor::kBlack
                     : record.flags & kHazeGray  ? DxHazeColor::kGray
                     : record.flags & kHazeWhite ? DxHazeColor::kWhite
                                                 : DxHazeColor::kOwn;
    if (material.descFlags & kGrDescHalfLight) pass.lighting |= kDx9VsHalfColors;

    uint32_t cull = material.descFlags & kGrDescFrontClockwise          ? D3DCULL_CCW
                    : material.descFlags & kGrDescFrontCounterClockwise ? D3DCULL_CW
                    : material.descFlags & kGrDescTwoSided              ? D3DCULL_NONE
                    : record.flags & kCullCounterClockwise              ? D3DCULL_CCW
                    : record.flags & kCullClockwise                     ? D3DCULL_CW
                                                                        : D3DCULL_NONE;
    DxStateListSet(pass.states, D3DRS_CULLMODE, cull);

    // Replaces the file's own numbers for transforms with the indices of the model's transforms.
    for (int32_t& transform : pass.transforms) {
        if (transform == -1) continue;
        uint32_t index = transform & 0xFF, bump = transform & kDxTransformBump;
        transform = index < material.transforms.size() ? int32_t(material.transforms[index] | bump) : -1;
    }

    const bool isAnisotropic = DxGetSetting(device, GrDevSetting::kAnisotropy) == 1;
    const uint32_t anisotropy = isAnisotropic ? DxMaxAnisotropy(device) : 1;
    for (uint32_t i = 0; i < record.samplerCount; ++i) {
        const Sampler& sampler = chunk.samplers[record.samplers[i]];
        DxStage& stage = pass.stages.emplace_back();
        stage.texture = sampler.texture;
        stage.samplerStates = sampler.states;
        if (anisotropy > 1) AddAnisotropy(stage.samplerStates, anisotropy);
        bool isProjected =
            i < pass.coords.size() && pass.coords[i] != kDx9NoCoords && pass.coords[i] & kDx9CoordProjected;
        if (isProjected) stage.states = {{D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_PROJECTED}};
    }

    pass.pixelShader = Dx9ShaderCacheAddShader(device, chunk.shaders[record.pixelShader]);
    if (!pass.pixelShader) return false;
    if (record.vertexShader >= chunk.shaders.size()) return true;
    pass.vertexShader = Dx9ShaderCacheAddShader(device, chunk.shaders[record.vertexShader]);
    return pass.vertexShader != nullptr;
}

}  // namespace

Dx9Material Dx9ShaderBinaryCreate(Dx9Device& device, GrMaterialDescId material) {
    const GrMaterialChunk source = device.layer.materialGetChunk(material, ByteCursorTag("DX9S"));
    if (source.data.empty()) return {};
    Chunk chunk;
    Dx9Material passes;
    bool isGood = ReadChunk(source.data, source.descFlags, chunk);
    const Technique* technique = isGood ? ChooseTechnique(device, chunk, material) : nullptr;
    if (technique) {
        for (const PassRecord& record : technique->passes) {
            isGood = BuildPass(device, chunk, source, record, passes.emplace_back());
            if (!isGood) break;
        }
    }
    if (isGood) return passes;
    LogPrintf(kLogProblem, "Invalid shader data for %u.", material.value);
    return {};
}
