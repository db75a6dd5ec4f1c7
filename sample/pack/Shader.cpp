#include "sample/pack/Shader.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <sstream>
#include <stdexcept>

#include "Host/D3D/D3DShaderCode.h"
#include "Host/D3D/D3DTypes.h"

namespace {

[[noreturn]] void Refuse(const std::string& reason) { throw std::runtime_error(reason); }

constexpr uint32_t kVertexShader = 0xFFFE0000, kPixelShader = 0xFFFF0000;  // in the first word, with the version
constexpr uint32_t kEnd = 0x0000FFFF;
constexpr uint32_t kIsOperand = 0x80000000;      // tells operands from instructions
constexpr uint32_t kAllComponents = 0xE4 << 16;  // xyzw, with two bits for each
constexpr uint32_t kAllWritten = 0xF << 16;

constexpr struct {
    const char* name;
    D3DOpcode opcode;
    uint8_t rows = 1;  // how many registers its last operand takes up
} kInstructions[] = {
    {"mov", kD3DOpMov},      {"add", kD3DOpAdd},           {"sub", kD3DOpSub},         {"mad", kD3DOpMad},
    {"mul", kD3DOpMul},      {"rcp", kD3DOpRcp},           {"rsq", kD3DOpRsq},         {"dp3", kD3DOpDp3},
    {"dp4", kD3DOpDp4},      {"min", kD3DOpMin},           {"max", kD3DOpMax},         {"slt", kD3DOpSlt},
    {"sge", kD3DOpSge},      {"exp", kD3DOpExp},           {"log", kD3DOpLog},         {"lit", kD3DOpLit},
    {"dst", kD3DOpDst},      {"lrp", kD3DOpLrp},           {"frc", kD3DOpFrc},         {"m4x4", kD3DOpM4x4, 4},
    {"m4x3", kD3DOpM4x3, 3}, {"m3x4", kD3DOpM3x4, 4},      {"m3x3", kD3DOpM3x3, 3},    {"m3x2", kD3DOpM3x2, 2},
    {"pow", kD3DOpPow},      {"crs", kD3DOpCrs},           {"abs", kD3DOpAbs},         {"nrm", kD3DOpNrm},
    {"cnd", kD3DOpCnd},      {"cmp", kD3DOpCmp},           {"dp2add", kD3DOpDp2Add},   {"tex", kD3DOpTex},
    {"texld", kD3DOpTex},    {"texcoord", kD3DOpTexCoord}, {"texkill", kD3DOpTexKill}, {"texbem", kD3DOpTexBem},
};

// Results are scaled by a power of two. Its exponent has four bits, so 15 stands for -1. The suffixes of sources are
// the numbers of Direct3D's modifiers.
constexpr struct {
    const char* name;
    uint32_t bits;
} kResultSuffixes[] = {{"_sat", 1u << 20}, {"_x2", 1u << 24}, {"_x4", 2u << 24}, {"_d2", 15u << 24}},
  kSourceSuffixes[] = {{"_bias", 2u << 24}, {"_bx2", 4u << 24}, {"_x2", 7u << 24}, {"_abs", 11u << 24}};

enum RegisterUse : uint32_t { kForVertices = 1, kForPixels = 2, kForBoth = 3 };
constexpr struct {
    const char* name;
    D3DRegister kind;
    RegisterUse use;
} kRegisters[] = {
    {"r", D3DRegister::kTemporary, kForBoth},       {"v", D3DRegister::kInput, kForPixels},
    {"t", D3DRegister::kTexture, kForPixels},       {"s", D3DRegister::kSampler, kForPixels},
    {"oC", D3DRegister::kTarget, kForPixels},       {"oD", D3DRegister::kColorOut, kForVertices},
    {"oT", D3DRegister::kTextureOut, kForVertices},
};

constexpr struct {
    const char* name;
    D3DDeclUsage usage;
} kUsages[] = {{"position", D3DDECLUSAGE_POSITION}, {"normal", D3DDECLUSAGE_NORMAL},
               {"texcoord", D3DDECLUSAGE_TEXCOORD}, {"color", D3DDECLUSAGE_COLOR},
               {"tangent", D3DDECLUSAGE_TANGENT},   {"binormal", D3DDECLUSAGE_BINORMAL}};

// The lower three bits of the kind and its upper two are stored apart.
uint32_t MakeRegister(D3DRegister kind, uint32_t number) {
    return kIsOperand | (uint32_t(kind) & 7) << 28 | (uint32_t(kind) & 0x18) << 8 | number;
}

// Splits "texcoord12" into "texcoord" and 12. Returns false if anything else follows the name.
bool SplitNumber(const std::string& text, std::string_view name, uint32_t& number) {
    if (!text.starts_with(name)) return false;
    const std::string digits = text.substr(name.size());
    if (digits.size() > 3 || digits.find_first_not_of("0123456789") != digits.npos) return false;
    number = digits.empty() ? 0 : uint32_t(std::stoul(digits));
    return true;
}

uint32_t ComponentOf(char letter) {
    const size_t index = std::string_view("xyzwrgba").find(letter);
    if (index == std::string_view::npos) Refuse(std::string("no such component: ") + letter);
    return uint32_t(index % 4);
}

// Cuts the components off an operand such as "corner.xxzz", and returns them.
std::string TakeComponents(std::string& text) {
    const size_t dot = text.rfind('.');
    if (dot == text.npos) return {};
    std::string components = text.substr(dot + 1);
    text.erase(dot);
    if (components.empty() || components.size() > 4) Refuse("these are not components: " + components);
    return components;
}

// Cuts a known suffix off, and returns its bits. Returns 0 if there is none.
template <class Suffixes>
uint32_t TakeSuffix(std::string& text, const Suffixes& suffixes) {
    for (const auto& [name, bits] : suffixes) {
        if (!text.ends_with(name)) continue;
        text.erase(text.size() - std::strlen(name));
        return bits;
    }
    return 0;
}

}  // namespace

ShaderAssembler::ShaderAssembler(ShaderKind kind, const std::string& version)
    : m_isPixel(kind == ShaderKind::kPixel), m_version(version == "1.1" ? 0x101 : 0x200) {
    const bool isKnown = version == "1.1" || (version == "2.0" && m_isPixel);
    if (!isKnown) Refuse("no such version: " + version);
}

void ShaderAssembler::Add(std::string line) {
    std::ranges::replace(line, ',', ' ');
    std::istringstream words(line);
    std::string name;
    words >> name;
    if (name == "define") {
        Constant constant;
        words >> name;
        for (float value; words >> value;) constant.values.push_back(value);
        if (constant.values.size() != 4) Refuse("a constant has four values");
        m_constants.emplace_back(name, constant);
        return;
    }
    uint32_t together = 0;  // set if this instruction is paired with the one above
    if (name == "+") {
        together = 1u << 30;
        words >> name;
    }
    uint32_t resultModifiers = 0;
    while (uint32_t bits = TakeSuffix(name, kResultSuffixes)) resultModifiers |= bits;
    auto instruction = std::ranges::find_if(kInstructions, [&](const auto& known) { return name == known.name; });
    if (instruction == std::end(kInstructions)) Refuse("no such instruction: " + name);

    const size_t start = m_words.size();
    m_words.push_back(instruction->opcode | together);
    std::vector<std::string> operands;
    for (std::string operand; words >> operand;) operands.push_back(operand);
    if (operands.empty()) Refuse("an instruction has operands");
    m_words.push_back(ReadTarget(operands[0]) | resultModifiers);
    for (size_t i = 1; i < operands.size(); ++i) {
        const bool isLast = i + 1 == operands.size();
        AddSourceOperand(operands[i], isLast ? instruction->rows : 1);
    }
    m_words[start] |= LengthBits(uint32_t(m_words.size() - start - 1));
}

uint32_t ShaderAssembler::ReadTarget(std::string text) {
    uint32_t mask = 0;
    for (char letter : TakeComponents(text)) mask |= 1u << 16 << ComponentOf(letter);
    const uint32_t target = UseRegister(text);
    if (!target) Refuse("no such register: " + text);
    return target | (mask ? mask : kAllWritten);
}

void ShaderAssembler::AddSourceOperand(std::string text, uint32_t rows) {
    uint32_t modifier = 0;
    const std::string components = TakeComponents(text);
    if (text.starts_with("1-")) {
        modifier = 6u << 24;  // the complement
        text.erase(0, 2);
    }
    const bool isNegative = text.starts_with('-');
    if (isNegative) text.erase(0, 1);
    modifier |= TakeSuffix(text, kSourceSuffixes);
    if (isNegative) modifier += 1u << 24;  // the negative form of each modifier has the next number

    uint32_t swizzle = kAllComponents;
    if (!components.empty()) {
        swizzle = 0;
        for (uint32_t i = 0; i < 4; ++i) {
            const size_t index = std::min<size_t>(i, components.size() - 1);  // the last component fills the rest
            swizzle |= ComponentOf(components[index]) << (16 + 2 * i);
        }
    }

    uint32_t source = UseRegister(text);
    if (!source) {
        uint32_t row = 0;
        if (const size_t bracket = text.find('['); bracket != text.npos) {
            const std::string index = text.substr(bracket, text.size() - bracket - 1);  // such as "[1"
            if (!SplitNumber(index, "[", row)) Refuse("no such row: " + text);
            text.erase(bracket);
        }
        auto constant = std::ranges::find(m_constants, text, &std::pair<std::string, Constant>::first);
        if (constant == m_constants.end()) constant = m_constants.insert(constant, {text, {}});
        constant->second.count = std::max(constant->second.count, row + rows);
        constant->second.readers.push_back(m_words.size());
        source = MakeRegister(D3DRegister::kConstant, row);
    }
    m_words.push_back(source | swizzle | modifier);
}

uint32_t ShaderAssembler::UseRegister(const std::string& name) {
    uint32_t number;
    if (!m_isPixel && name == "oPos") return MakeRegister(D3DRegister::kRaster, 0);
    if (!m_isPixel && name == "oFog") return MakeRegister(D3DRegister::kRaster, 1);
    for (const auto& known : kRegisters) {
        const bool isAvailable = known.use & (m_isPixel ? kForPixels : kForVertices);
        if (!isAvailable) continue;
        const bool hasNumber = name != known.name;
        if (!hasNumber || !SplitNumber(name, known.name, number)) continue;
        const uint32_t found = MakeRegister(known.kind, number);
        const bool isInput = known.kind == D3DRegister::kInput || known.kind == D3DRegister::kTexture ||
                             known.kind == D3DRegister::kSampler;
        if (isInput && m_version >= 0x200) {
            constexpr uint32_t kFlatTexture = 2u << 27;
            const bool isNew = m_inputs.try_emplace(name, found).second;
            if (isNew) Declare(known.kind == D3DRegister::kSampler ? kFlatTexture : 0, found);
        }
        return found;
    }
    if (m_isPixel) return 0;
    for (const auto& [usageName, usage] : kUsages) {
        if (!SplitNumber(name, usageName, number)) continue;
        auto [input, isNew] = m_inputs.try_emplace(name, MakeRegister(D3DRegister::kInput, uint32_t(m_inputs.size())));
        if (isNew) Declare(usage | number << 16, input->second);
        return input->second;
    }
    return 0;
}

void ShaderAssembler::Declare(uint32_t usage, uint32_t target) {
    m_declarations.insert(m_declarations.end(), {kD3DOpDcl | LengthBits(2), kIsOperand | usage, target | kAllWritten});
}

Shader ShaderAssembler::Finish() {
    Shader shader;
    shader.words = {(m_isPixel ? kPixelShader : kVertexShader) | m_version};
    std::vector<uint32_t>& words = shader.words;
    uint32_t next = 0;
    for (auto& [name, constant] : m_constants) {
        if (constant.readers.empty()) Refuse("nothing reads this constant: " + name);
        for (size_t reader : constant.readers) m_words[reader] += next;  // the register's number is in the lowest bits
        if (constant.values.empty()) {
            shader.constants.push_back({name, next, constant.count});
        } else {
            words.push_back(kD3DOpDef | LengthBits(5));
            words.push_back(MakeRegister(D3DRegister::kConstant, next) | kAllWritten);
            for (float value : constant.values) words.push_back(std::bit_cast<uint32_t>(value));
        }
        next += constant.count;
    }
    words.insert(words.end(), m_declarations.begin(), m_declarations.end());
    words.insert(words.end(), m_words.begin(), m_words.end());
    words.push_back(kEnd);

    D3DShaderCode code;
    if (!D3DReadShader(words, code)) Refuse("no device accepts this shader");
    return shader;
}
