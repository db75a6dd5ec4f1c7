#include "Host/D3D/D3DShaderCode.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Host/D3D/D3DTypes.h"

namespace {

constexpr uint32_t kVertexShader = 0xFFFE, kPixelShader = 0xFFFF;  // the upper half of the first word
constexpr uint32_t kEnd = 0x0000FFFF;
constexpr uint32_t kComment = 0xFFFE;
constexpr uint32_t kNop = 0;
constexpr uint32_t kPhase = 0xFFFD;
constexpr uint32_t kIsOperand = 0x80000000;
constexpr uint8_t kLastModifier = 12;  // see kModifiers in D3DShaderWriter.cpp

// Bits for the shader versions that have an instruction.
enum Language : uint8_t {
    kVertex1 = 1,
    kVertex2 = 2,
    kPixel1 = 4,
    kPixel14 = 8,
    kPixel2 = 16,
    kVertex = kVertex1 | kVertex2,
    kPixel = kPixel1 | kPixel14 | kPixel2,
    kAll = kVertex | kPixel,
};

// What each instruction computes, in GLSL. $0 to $2 are its sources; @0 to @3 are the rows of a matrix that starts with
// the second source. Vectors are often zero, so the results of dividing by zero must be finite. The last two sources of
// kD3DOpSgn and kD3DOpSinCos only help graphics cards to compute the result.
constexpr struct {
    D3DOpcode opcode;
    uint8_t languages;
    uint8_t sourceCount;
    const char* text;  // null: D3DPixelText.cpp writes the code
} kOperations[] = {
    {kD3DOpMov, kAll, 1, "$0"},
    {kD3DOpAdd, kAll, 2, "$0 + $1"},
    {kD3DOpSub, kAll, 2, "$0 - $1"},
    {kD3DOpMad, kAll, 3, "$0 * $1 + $2"},
    {kD3DOpMul, kAll, 2, "$0 * $1"},
    {kD3DOpRcp, kVertex | kPixel2, 1, "vec4($0.x == 0.0 ? 3.4e38 : 1.0 / $0.x)"},
    {kD3DOpRsq, kVertex | kPixel2, 1, "vec4(inversesqrt(max(abs($0.x), 1e-37)))"},
    {kD3DOpDp3, kAll, 2, "vec4(dot($0.xyz, $1.xyz))"},
    {kD3DOpDp4, kAll, 2, "vec4(dot($0, $1))"},
    {kD3DOpMin, kVertex | kPixel2, 2, "min($0, $1)"},
    {kD3DOpMax, kVertex | kPixel2, 2, "max($0, $1)"},
    {kD3DOpSlt, kVertex, 2, "vec4(lessThan($0, $1))"},
    {kD3DOpSge, kVertex, 2, "vec4(greaterThanEqual($0, $1))"},
    {kD3DOpExp, kVertex | kPixel2, 1, "vec4(exp2($0.x))"},
    {kD3DOpLog, kVertex | kPixel2, 1, "vec4(log2(max(abs($0.x), 1e-37)))"},
    {kD3DOpLit, kVertex, 1,
     "vec4(1.0, max($0.x, 0.0), $0.x > 0.0 && $0.y > 0.0 ? pow($0.y, clamp($0.w, -127.99, 127.99)) : 0.0, 1.0)"},
    {kD3DOpDst, kVertex, 2, "vec4(1.0, $0.y * $1.y, $0.z, $1.w)"},
    {kD3DOpLrp, kVertex2 | kPixel, 3, "mix($2, $1, $0)"},
    {kD3DOpFrc, kVertex | kPixel2, 1, "fract($0)"},
    {kD3DOpM4x4, kVertex | kPixel2, 2, "vec4(dot($0, @0), dot($0, @1), dot($0, @2), dot($0, @3))"},
    {kD3DOpM4x3, kVertex | kPixel2, 2, "vec4(dot($0, @0), dot($0, @1), dot($0, @2), 0.0)"},
    {kD3DOpM3x4, kVertex | kPixel2, 2,
     "vec4(dot($0.xyz, @0.xyz), dot($0.xyz, @1.xyz), dot($0.xyz, @2.xyz), dot($0.xyz, @3.xyz))"},
    {kD3DOpM3x3, kVertex | kPixel2, 2, "vec4(dot($0.xyz, @0.xyz), dot($0.xyz, @1.xyz), dot($0.xyz, @2.xyz), 0.0)"},
    {kD3DOpM3x2, kVertex | kPixel2, 2, "vec4(dot($0.xyz, @0.xyz), dot($0.xyz, @1.xyz), 0.0, 0.0)"},
    {kD3DOpPow, kVertex2 | kPixel2, 2, "vec4(pow(abs($0.x), $1.x))"},
    {kD3DOpCrs, kVertex2 | kPixel2, 2, "vec4(cross($0.xyz, $1.xyz), 0.0)"},
    {kD3DOpSgn, kVertex2, 3, "sign($0)"},
    {kD3DOpAbs, kVertex2 | kPixel2, 1, "abs($0)"},
    {kD3DOpNrm, kVertex2 | kPixel2, 1, "$0 * inversesqrt(max(dot($0.xyz, $0.xyz), 1e-37))"},
    {kD3DOpSinCos, kVertex2 | kPixel2, 3, "vec4(cos($0.x), sin($0.x), 0.0, 0.0)"},
    {kD3DOpMova, kVertex2, 1, "$0"},
    {kD3DOpExpP, kVertex1, 1, "vec4(exp2(floor($0.x)), fract($0.x), exp2($0.x), 1.0)"},
    {kD3DOpExpP, kVertex2, 1, "vec4(exp2($0.x))"},
    {kD3DOpLogP, kVertex, 1, "vec4(log2(max(abs($0.x), 1e-37)))"},
    {kD3DOpCnd, kPixel1 | kPixel14, 3, "mix($2, $1, greaterThan($0, vec4(0.5)))"},
    {kD3DOpCmp, kPixel, 3, "mix($2, $1, greaterThanEqual($0, vec4(0.0)))"},
    {kD3DOpDp2Add, kPixel2, 3, "vec4(dot($0.xy, $1.xy) + $2.x)"},
    {kD3DOpBem, kPixel14, 2},
    {kD3DOpTexKill, kPixel, 0},
    {kD3DOpTexCoord, kPixel1, 0},
    {kD3DOpTexCoord, kPixel14, 1, "$0"},
    {kD3DOpTex, kPixel1, 0},
    {kD3DOpTex, kPixel14, 1},
    {kD3DOpTex, kPixel2, 2},
    {kD3DOpTexBem, kPixel1, 1},
    {kD3DOpTexBemL, kPixel1, 1},
    {kD3DOpTexReg2Ar, kPixel1, 1},
    {kD3DOpTexReg2Gb, kPixel1, 1},
    {kD3DOpTexReg2Rgb, kPixel1, 1},
    {kD3DOpTexM3x2Pad, kPixel1, 1},
    {kD3DOpTexM3x2Tex, kPixel1, 1},
    {kD3DOpTexM3x3Pad, kPixel1, 1},
    {kD3DOpTexM3x3Tex, kPixel1, 1},
    {kD3DOpTexM3x3Spec, kPixel1, 2},
    {kD3DOpTexM3x3VSpec, kPixel1, 1},
    {kD3DOpTexM3x3, kPixel1, 1},
    {kD3DOpTexDp3Tex, kPixel1, 1},
    {kD3DOpTexDp3, kPixel1, 1},
};

constexpr uint8_t kMatrixRows[] = {4, 3, 4, 3, 2};  // for kD3DOpM4x4 and the opcodes after it

// Returns 0 if the version is unknown.
uint8_t FindLanguage(bool isPixel, uint32_t version) {
    if (!isPixel) return version == 0x101 ? kVertex1 : version == 0x200 ? kVertex2 : 0;
    return version >= 0x100 && version <= 0x103 ? kPixel1
           : version == 0x104                   ? kPixel14
           : version == 0x200                   ? kPixel2
                                                : 0;
}

class Reader {
public:
    Reader(std::span<const uint32_t> words, D3DShaderCode& code) : m_words(words), m_code(code) {}

    bool Read() {
        uint32_t first = Take();
        uint32_t kind = first >> 16;
        m_code = {.isPixel = kind == kPixelShader, .version = first & 0xFFFF};
        if (kind != kPixelShader && kind != kVertexShader) return false;
        m_language = FindLanguage(m_code.isPixel, m_code.version);
        if (!m_language) return false;
        while (m_at < m_words.size()) {
            uint32_t word = Take();
            if (word == kEnd) return m_isValid;
            if (!ReadInstruction(word)) return false;
        }
        return false;
    }

    size_t GetPosition() const { return m_at; }

private:
    uint32_t Take() {
        if (m_at < m_words.size()) return m_words[m_at++];
        m_isValid = false;
        return 0;
    }
    bool HasOperand() const { return m_at < m_words.size() && m_words[m_at] & kIsOperand; }

    bool ReadInstruction(uint32_t word) {
        uint32_t opcode = word & 0xFFFF;
        switch (opcode) {
            case kNop:
            case kPhase: return true;
            case kComment: {
                uint32_t length = word >> 16 & 0x7FFF;
                m_at += length;
                return m_at <= m_words.size();
            }
            case kD3DOpDcl: return ReadDeclaration();
            case kD3DOpDef: return ReadDefinition();
        }
        for (const auto& operation : kOperations) {
            if (operation.opcode != opcode || !(operation.languages & m_language)) continue;
            D3DInstruction instruction{.opcode = operation.opcode,
                                       .sourceCount = operation.sourceCount,
                                       .isCoissued = m_code.isPixel && m_code.version < 0x200 && word >> 30 & 1,
                                       .isProjected = bool(word >> 16 & 1),
                                       .hasLevelBias = bool(word >> 17 & 1),
                                       .text = operation.text};
            instruction.destination = ReadDestination();
            for (int i = 0; i < operation.sourceCount; ++i) instruction.sources[i] = ReadSource();
            if (opcode >= kD3DOpM4x4 && opcode <= kD3DOpM3x2) {
                const D3DOperand& matrix = instruction.sources[1];  // takes a register for each row
                if (matrix.index + kMatrixRows[opcode - kD3DOpM4x4] > CountRegisters(matrix.kind)) return false;
            }
            if (opcode == kD3DOpTex && m_language == kPixel2 && instruction.sources[1].kind != D3DRegister::kSampler)
                return false;
            m_code.instructions.push_back(instruction);
            const bool hasTooManyOperands = HasOperand();
            return m_isValid && !hasTooManyOperands;
        }
        return false;
    }

    bool ReadDeclaration() {
        uint32_t usage = Take();
        D3DOperand input = ReadDestination();
        if (input.kind == D3DRegister::kInput && !m_code.isPixel)
            m_code.declarations.push_back({input.index, uint8_t(usage & 0xF), uint8_t(usage >> 16 & 0xF)});
        return m_isValid;
    }

    bool ReadDefinition() {
        D3DOperand constant = ReadDestination();
        D3DDefinition definition{constant.index, {}};
        for (uint32_t& value : definition.values) value = Take();
        m_code.definitions.push_back(definition);
        return m_isValid && constant.kind == D3DRegister::kConstant;
    }

    D3DOperand ReadRegister(uint32_t word) {
        const uint32_t kind = (word >> 28 & 7) | (word >> 8 & 0x18);  // 3 bits, and 2 more elsewhere
        D3DOperand operand{.kind = D3DRegister(kind), .relative = -1, .index = uint16_t(word & 0x7FF)};
        if (!(word & kIsOperand) || operand.index >= CountRegisters(operand.kind)) m_isValid = false;
        return operand;
    }

    D3DOperand ReadDestination() {
        uint32_t word = Take();
        D3DOperand operand = ReadRegister(word);
        operand.selection = word >> 16 & 0xF;
        operand.isSaturated = word >> 20 & 1;
        operand.shift = int8_t(int32_t(word << 4) >> 28);  // bits 24 to 27, of which the highest is the sign
        return operand;
    }

    D3DOperand ReadSource() {
        uint32_t word = Take();
        D3DOperand operand = ReadRegister(word);
        operand.selection = word >> 16 & 0xFF;
        operand.modifier = word >> 24 & 0xF;
        const bool isRelative = word >> 13 & 1;
        if (isRelative) {
            operand.relative = 0;
            if (m_code.isPixel || operand.kind != D3DRegister::kConstant) m_isValid = false;
            if (m_language == kVertex2) operand.relative = Take() >> 16 & 3;  // a further word names the component
        }
        if (operand.modifier > kLastModifier) m_isValid = false;
        return operand;
    }

    uint32_t CountRegisters(D3DRegister kind) const {
        switch (kind) {
            case D3DRegister::kTemporary: return 32;
            case D3DRegister::kInput: return m_code.isPixel ? 2 : 16;
            case D3DRegister::kConstant: return m_code.isPixel ? kD3DPixelConstants : kD3DVertexConstants;
            case D3DRegister::kTexture: return m_code.isPixel ? kD3DStages : 1;
            case D3DRegister::kRaster: return m_code.isPixel ? 0 : 3;
            case D3DRegister::kColorOut: return m_code.isPixel ? 0 : 2;
            case D3DRegister::kTextureOut: return m_code.isPixel ? 0 : kD3DStages;
            case D3DRegister::kTarget:
            case D3DRegister::kDepth: return m_language == kPixel2 ? 1 : 0;
            case D3DRegister::kSampler: return m_language == kPixel2 ? kD3DStages : 0;
        }
        return 0;
    }

    std::span<const uint32_t> m_words;
    D3DShaderCode& m_code;
    uint8_t m_language = 0;
    size_t m_at = 0;
    bool m_isValid = true;  // false: a word is missing, or an operand is invalid
};

}  // namespace

bool D3DReadShader(std::span<const uint32_t> words, D3DShaderCode& code) {
    Reader reader(words, code);
    if (reader.Read()) return true;
    size_t at = std::min(reader.GetPosition(), words.size());
    LogPrintf(kLogProblem, "Shader refused at word %u of %u: 0x%08x", uint32_t(at), uint32_t(words.size()),
              at ? words[at - 1] : 0);
    return false;
}
