#include "Engine/Dx8/Dx8ShaderGen.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "Engine/Dx/DxShaderWriter.h"

namespace {

using Register = DxRegister;
using Source = DxSource;

constexpr struct {
    std::string_view name;
    uint32_t id;
    uint32_t rows = 0;  // for a matrix; each row's name ends in its number
} kBuiltIns[] = {
    {"grWorldViewProjT", kDx8WorldViewProj, 4},
    {"grWorldT", kDx8World, 3},
    {"grViewT", kDx8View, 3},
    {"grWorldViewT", kDx8WorldView, 3},
    {"grViewProjT", kDx8ViewProj, 4},
    {"grLightAmbient", kDx8LightAmbient},
    {"grLightDir0", kDx8LightDir},
    {"grLightDirDiffuse0", kDx8LightDirDiffuse},
    {"grTexTrans0T", kDx8TexTransform, 4},
    {"grTexTrans1T", kDx8TexTransform + 4, 4},
    {"grTexTrans2T", kDx8TexTransform + 8, 4},
    {"grTexTrans3T", kDx8TexTransform + 12, 4},
    {"grFogColor", kDx8HazeColor},
    {"grFogParams", kDx8HazeParams},
    {"grCamera", kDx8Camera},
    {"grConstColor", kDx8Color},
    {"grZhot", kDx8Numbers},  // zero, half, one, two
    {"grHalf", kDx8Half},
    {"grOne", kDx8One},
};

constexpr struct {
    uint32_t id, count, use;
} kUses[] = {
    {kDx8WorldViewProj, 4, kDx8UsesWorldViewProj}, {kDx8World, 3, kDx8UsesWorld},       {kDx8View, 3, kDx8UsesView},
    {kDx8WorldView, 3, kDx8UsesWorldView},         {kDx8ViewProj, 4, kDx8UsesViewProj}, {kDx8Camera, 1, kDx8UsesCamera},
};

// Returns kDx8BuiltInConstants if the constant isn't built in.
uint32_t FindBuiltIn(std::string_view name) {
    for (const auto& row : kBuiltIns) {
        if (!name.starts_with(row.name)) continue;
        std::string_view rest = name.substr(row.name.size());
        if (rest.empty() && !row.rows) return row.id;
        if (rest.size() == 1 && rest[0] >= '0' && rest[0] < char('0' + row.rows))
            return row.id + uint32_t(rest[0] - '0');
    }
    return kDx8BuiltInConstants;
}

// Assigns registers to constants. A constant gets the register of the same number as its id, modulo `preferredCount`.
// If that is taken, it gets the first free one.
class Constants {
public:
    Constants(Dx8ShaderCode& code, uint32_t preferredCount, uint32_t count)
        : m_code(code), m_preferredCount(preferredCount), m_isTaken(count) {}

    uint32_t RegisterFor(uint32_t id) {
        for (const Dx8Constant& constant : m_code.constants)
            if (constant.id == id) return constant.registerNumber;
        uint32_t number = id % m_preferredCount;
        if (m_isTaken[number]) number = uint32_t(std::ranges::find(m_isTaken, false) - m_isTaken.begin());
        EdCheck(number < m_isTaken.size());
        m_isTaken[number] = true;
        m_code.constants.Add(id, number);
        for (const auto& row : kUses)
            if (id >= row.id && id < row.id + row.count) m_code.uses |= row.use;
        return number;
    }

private:
    Dx8ShaderCode& m_code;
    uint32_t m_preferredCount;
    std::vector<bool> m_isTaken;
};

// Instructions in a material's program that the back-end replaces with its own code. Each is followed by two words: a
// mask of the temporaries that the program uses, and the register for the result.
enum Macro : uint32_t { kWriteHaze = 0xF000, kWriteCoords, kGetPosition, kGetNormal };

constexpr uint32_t kPixelVersion = 0xFFFF0101, kVertexVersion = 0xFFFE0101, kEnd = 0x0000FFFF;

// A material's own shader program. Its code refers to constants by their index in a list of names.
class Program {
public:
    Program(const GrProgramCode& code, uint32_t version, Dx8FindConstant find, Constants& constants)
        : m_names(code.constants), m_find(find), m_constants(constants), m_words(code.tokens.size() / 4) {
        std::memcpy(m_words.data(), code.tokens.data(), m_words.size() * 4);
        m_registers.resize(m_names.size(), kUnknown);
        EdCheck(!m_words.empty() && m_words[0] == version);
    }

    // Returns a bit for each temporary that the program may use. Some numbers in the code look like temporaries, too,
    // which does no harm.
    uint32_t GetTemporaries() const {
        uint32_t temporaries = 0;
        for (uint32_t word : m_words)
            if (word >> 28 == 8) temporaries |= 1u << (word & 31);  // see DxRegister::Token
        return temporaries;
    }

    template <class Expand>
    void Copy(Array<uint32_t>& to, Expand expand) {
        for (m_at = 1;;) {  // after the version
            uint32_t word = Take(), opcode = word & 0xFFFF;
            constexpr uint32_t kComment = 0xFFFE;
            if (opcode == kEnd) return;
            if (opcode == kComment) {
                m_at += word >> 16 & 0x7FFF;  // the comment's length
            } else if (opcode >= kWriteHaze) {
                uint32_t temporaries = Take(), result = Take();
                expand(opcode, temporaries, Register{Register::Kind(result >> 28 & 7), result & 0x7FF});
            } else {
                to.Add(word);
                if (opcode == kDef) {
                    to.Add(Relocate(Take()));
                    for (int i = 0; i < 4; ++i) to.Add(Take());
                }
                // In operands, the highest bit is set.
                while (m_at < m_words.size() && m_words[m_at] >> 31) to.Add(Relocate(Take()));
            }
        }
    }

private:
    static constexpr uint32_t kUnknown = ~0u;

    uint32_t Take() {
        EdCheck(m_at < m_words.size());
        return m_words[m_at++];
    }

    uint32_t Relocate(uint32_t operand) {
        constexpr uint32_t kNumber = 0x1FFF;  // wider than for other registers, because there can be many names
        if ((operand >> 28 & 7) != Register::kConstant) return operand;
        uint32_t name = operand & kNumber;
        EdCheck(name < m_names.size());
        if (m_registers[name] == kUnknown) {
            uint32_t id = FindBuiltIn(m_names[name]);
            if (id == kDx8BuiltInConstants) id += m_find(m_names[name], 1);  // the ids of the game's constants follow
            m_registers[name] = m_constants.RegisterFor(id);
        }
        return (operand & ~kNumber) | m_registers[name];
    }

    std::span<const char* const> m_names;
    Dx8FindConstant m_find;
    Constants& m_constants;
    std::vector<uint32_t> m_words;
    std::vector<uint32_t> m_registers;  // the register for each name
    size_t m_at = 0;
};

class Generator : DxShaderWriter {
public:
    Generator(Dx8ShaderCode& code, const Dx8VsKey& key)
        : DxShaderWriter(code.tokens),
          m_key(key),
          m_isSkinned(DxFvfIsSkinned(key.format)),
          // Without bones, their registers are free for other constants.
          m_constants(code, kDx8Bones, m_isSkinned ? kDx8Bones : kD3DVertexConstants8) {
        EdCheck(DxFvfTextureCount(key.format) < kD3DStages);
    }

    void Generate() {
        WriteSkinning();
        WritePosition();
        WriteLight();
        if (m_key.haze != Dx8Haze::kNone) WriteHaze(kOutFog);
        WriteCoords();
        End();
    }
    void Link(const GrProgramCode& program, Dx8FindConstant find) {
        Program source(program, kVertexVersion, find, m_constants);
        MarkTaken(source.GetTemporaries());
        WriteSkinning();
        source.Copy(m_tokens, [&](uint32_t macro, uint32_t temporaries, Register to) {
            MarkTaken(temporaries);  // in case GetTemporaries has missed any
            switch (macro) {
                case kWriteHaze: return WriteHaze(to);
                case kWriteCoords: return WriteCoords();
                case kGetPosition: return Emit(kMov, to, {WorldPosition()});
                case kGetNormal: return Emit(kMov, {to, kXyz}, {WorldNormal()});
                default: EdCheck(false);
            }
        });
        End();
    }

private:
    static constexpr Register kPosition{Register::kInput, D3DVSDE_POSITION},
        kBoneIndex{Register::kInput, D3DVSDE_BLENDINDICES}, kNormal{Register::kInput, D3DVSDE_NORMAL},
        kDiffuse{Register::kInput, D3DVSDE_DIFFUSE};
    static constexpr Register kOutPosition{Register::kRaster, 0}, kOutFog{Register::kRaster, 1};

    Source Constant(uint32_t id) { return Register{Register::kConstant, m_constants.RegisterFor(id)}; }
    Source Zero() { return Constant(kDx8Numbers).X(); }
    Source One() { return Constant(kDx8Numbers).Z(); }

    // A row of the vertex's world matrix: its bone's or, without bones, the model's.
    Source WorldRow(uint32_t row) { return m_isSkinned ? FromAddress(kDx8Bones + row) : Constant(kDx8World + row); }

    template <class Row>
    void Multiply(DxOpcode opcode, Register to, Source from, Row getRow, uint32_t count = 3) {
        for (uint32_t i = 0; i < count; ++i) Emit(opcode, {to, 1u << i}, {from, getRow(i)});
    }
    auto Rows(uint32_t id) {
        return [=, this](uint32_t row) { return Constant(id + row); };
    }

    void WriteSkinning() {
        if (!m_isSkinned) return;
        // Selects the bone's matrix, which has three registers. The bone's index arrives as a fraction of 255, in z: it
        // is the lowest byte of a colour, which is blue.
        Register index = Take();
        Emit(kMul, {index, kX}, {Source(kBoneIndex).Z(), Constant(kDx8BoneScale).X()});
        Emit(kMov, {Register{Register::kAddress}, kX}, {Source(index).X()});
        Free(index);
    }

    // Positions and directions. Each is computed when it is first needed, and then kept.

    Source WorldPosition() {
        if (m_worldPosition) return m_worldPosition;
        Register place = Take();
        Multiply(kDp4, place, kPosition, [&](uint32_t row) { return WorldRow(row); });
        Emit(kMov, {place, kW}, {One()});
        return m_worldPosition = place;
    }
    Source ViewPosition() {
        if (m_viewPosition) return m_viewPosition;
        Source from = m_isSkinned ? WorldPosition() : Source(kPosition);
        Register place = Take();
        Multiply(kDp4, place, from, Rows(m_isSkinned ? kDx8View : kDx8WorldView));
        Emit(kMov, {place, kW}, {One()});
        return m_viewPosition = place;
    }
    Source WorldNormal() {
        if (m_worldNormal) return m_worldNormal;
        Register normal = Take();
        Multiply(kDp3, normal, kNormal, [&](uint32_t row) { return WorldRow(row); });
        Normalize(normal);
        return m_worldNormal = normal;
    }
    Source ViewNormal() {
        if (m_viewNormal) return m_viewNormal;
        Source from = m_isSkinned ? WorldNormal() : Source(kNormal);
        Register normal = Take();
        Multiply(kDp3, normal, from, Rows(m_isSkinned ? kDx8View : kDx8WorldView));
        Normalize(normal);
        return m_viewNormal = normal;
    }

    // The shader's outputs.

    void WritePosition() {
        Source from = m_isSkinned ? WorldPosition() : Source(kPosition);
        uint32_t matrix = m_isSkinned ? kDx8ViewProj : kDx8WorldViewProj;
        Multiply(kDp4, kOutPosition, from, Rows(matrix), m_key.isFarthest ? 2 : 4);
        // Writes z to w, too: if they are equal, the depth is 1. So far away, z and w hardly differ anyway.
        if (m_key.isFarthest) Emit(kDp4, {kOutPosition, kZw}, {from, Constant(matrix + 2)});
    }

    // Adds a light to `sum`. The first light sets it.
    void Add(Source amount, Source color, Register& sum, bool isFirst) {
        if (isFirst) {
            sum = Take();
            Emit(kMul, sum, {amount, color});
        } else {
            Emit(kMad, sum, {amount, color, sum});
        }
    }

    void AddDirectionalLight(uint32_t light, Register& sum) {
        Source normal = WorldNormal();
        Register amount = Take();
        Source x = Source(amount).X();
        Emit(kDp3, {amount, kX}, {normal, -Constant(kDx8LightDir + light)});
        Emit(kMax, {amount, kX}, {x, Zero()});
        Add(x, Constant(kDx8LightDirDiffuse + light), sum, light == 0);
        Free(amount);
    }

    void AddPointLight(uint32_t light, Register& sum) {
        Source place = WorldPosition(), normal = WorldNormal();
        Register toLight = Take(), amount = Take();
        Source x = Source(amount).X();
        Source lightPlace = Constant(kDx8LightPoint + light), color = Constant(kDx8LightPointDiffuse + light);
        Emit(kAdd, toLight, {lightPlace, -place});
        Normalize(toLight);
        Emit(kDp3, {amount, kX}, {normal, toLight});
        Emit(kMax, {amount, kX}, {x, Zero()});
        Attenuate(amount, toLight, lightPlace, color);
        Add(x, color, sum, light == 0);
        Free(toLight);
        Free(amount);
    }

    void WriteLight() {
        const Register out{Register::kColor, 0}, outSecond{Register::kColor, 1};
        if (!m_key.directionalLights && !m_key.pointLights) {
            if (m_key.format & D3DFVF_DIFFUSE) Emit(kMov, out, {kDiffuse});
            return;
        }
        Register sum, points;
        for (uint32_t i = 0; i < m_key.directionalLights; ++i) AddDirectionalLight(i, sum);
        for (uint32_t i = 0; i < m_key.pointLights; ++i) AddPointLight(i, points);
        if (m_key.directionalLights && m_key.pointLights)
            Emit(kAdd, sum, {sum, points});
        else if (m_key.pointLights)
            sum = points;
        Emit(kAdd, out, {sum, Constant(kDx8LightAmbient)});
        if (!m_key.hasSecondColor) return;
        if (m_key.pointLights)
            Emit(kAdd, outSecond, {points, Constant(kDx8LightAmbient)});
        else
            Emit(kMov, outSecond, {Constant(kDx8LightAmbient)});
    }

    // Writes the vertex's distance to `to`.w. The haze grows with this distance.
    void WriteDistance(Register to) {
        if (m_key.haze == Dx8Haze::kRadial) {
            Source seen = ViewPosition(), w = Source(to).W();
            Emit(kDp3, {to, kW}, {seen, seen});
            Emit(kRsq, {to, kW}, {w});
            Emit(kRcp, {to, kW}, {w});
        } else if (m_isSkinned || m_worldPosition) {
            Emit(kDp4, {to, kW}, {WorldPosition(), Constant(kDx8View + 2)});
        } else {
            Emit(kDp4, {to, kW}, {kPosition, Constant(kDx8WorldView + 2)});
        }
    }

    void WriteHaze(Register out) {
        if (m_key.haze == Dx8Haze::kNone) return Emit(kMov, {out, kX}, {One()});
        Register scratch = Take();
        Source distance = Source(scratch).W(), params = Constant(kDx8HazeParams);
        WriteDistance(scratch);
        if (m_key.haze != Dx8Haze::kHeight) {
            Emit(kMad, {out, kX}, {-distance, params.Z(), params.W()});
        } else {
            Source place = WorldPosition();
            Register haze = Take();
            Emit(kMov, {haze, kW}, {One()});
            MixHazes({out, kX}, haze, distance, place.Z(), params, Constant(kDx8HazeHeight));
            Free(haze);
        }
        Free(scratch);
    }

    Source ReflectedEye() {
        Source place = ViewPosition(), normal = ViewNormal();
        Register eye = Take(), r = Take();
        Emit(kMov, {eye, kXyz}, {-place});
        Normalize(eye);
        // Reflects `eye`: 2 * dot(eye, normal) * normal - eye
        Emit(kDp3, r, {eye, normal});
        Emit(kAdd, r, {r, r});
        Emit(kMad, {r, kXyz}, {r, normal, -Source(eye)});
        Free(eye);
        return r;
    }

    void WriteStage(uint32_t index) {
        const auto [source, transform] = m_key.stages[index];
        constexpr uint32_t kSet = 0xFFFF, kCount = 0xFF;
        const uint32_t computed = source & ~kSet;
        bool isComputed = computed && computed <= D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR;
        Source value = computed == D3DTSS_TCI_CAMERASPACENORMAL     ? ViewNormal()
                       : computed == D3DTSS_TCI_CAMERASPACEPOSITION ? ViewPosition()
                       : computed == D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR
                           ? ReflectedEye()
                           : Source(Register{Register::kInput, D3DVSDE_TEXCOORD0 + (source & kSet)});
        uint32_t written = isComputed ? kXyz : kXy;
        if (transform) {
            bool isThree = isComputed || (transform & kCount) == D3DTTFF_COUNT3;
            Register whole = Take(), moved = Take();
            Emit(kMov, {whole, isThree ? kXyz : kXy}, {value});
            Emit(kMov, {whole, isThree ? kW : kZw}, {One()});
            Multiply(kDp4, moved, whole, Rows(kDx8TexTransform + 4 * index), 2);
            // Writes z to w, too, because the device divides projected coordinates by w.
            if (isThree) Emit(kDp4, {moved, kZw}, {whole, Constant(kDx8TexTransform + 4 * index + 2)});
            if (isThree && transform & D3DTTFF_PROJECTED) written = kXyzw;
            value = moved;
            Free(whole);
            Free(moved);  // only the next instruction still reads it
        }
        Emit(kMov, {{Register::kCoords, index}, written}, {value});
    }

    void WriteCoords() {
        uint32_t next = 0;
        for (uint32_t i = 0; i < kDx8MostStages; ++i) {
            // Skips unused stages: their source is the set of their own number, which the vertices don't have. If
            // another stage follows, the skipped ones get constant coordinates.
            if (i >= DxFvfTextureCount(m_key.format) && m_key.stages[i].source == i) continue;
            for (; next < i; ++next) Emit(kMov, {{Register::kCoords, next}, kXy}, {One()});
            WriteStage(next++);
        }
    }

    const Dx8VsKey& m_key;
    bool m_isSkinned;
    Constants m_constants;
    Source m_worldPosition, m_viewPosition, m_worldNormal, m_viewNormal;
};

void Sort(Dx8ShaderCode& code) { std::ranges::sort(code.constants, {}, &Dx8Constant::registerNumber); }

}  // namespace

Dx8ShaderCode Dx8ShaderGenerate(const Dx8VsKey& key) {
    Dx8ShaderCode code;
    Generator(code, key).Generate();
    Sort(code);
    return code;
}

Dx8ShaderCode Dx8ShaderLink(const Dx8VsKey& key, const GrProgramCode& program, Dx8FindConstant find) {
    Dx8ShaderCode code;
    Generator(code, key).Link(program, find);
    Sort(code);
    return code;
}

Dx8ShaderCode Dx8ShaderLinkPixel(const GrProgramCode& program, Dx8FindConstant find) {
    Dx8ShaderCode code;
    Constants constants(code, kD3DPixelConstants8, kD3DPixelConstants8);
    Program source(program, kPixelVersion, find, constants);
    code.tokens.Add(kPixelVersion);
    source.Copy(code.tokens, [](uint32_t, uint32_t, Register) { EdCheck(false); });
    code.tokens.Add(kEnd);
    Sort(code);
    return code;
}
