#include "Engine/Graphics/GrProgram.h"

#include <algorithm>
#include <sstream>
#include <vector>

#include "Engine/Graphics/GrDevice.h"

namespace {

struct Name {
    std::string_view text;
    uint32_t bits;
};

constexpr uint32_t kFirstMacro = 0xF000;  // from here on: code that the back-end inserts
constexpr uint32_t kEnd = 0xFFFF;
constexpr uint32_t kRunsWithPrevious = 1u << 30;  // runs at the same time as the instruction before
constexpr Name kInstructions[] = {
    {"mov", 1},
    {"add", 2},
    {"sub", 3},
    {"mad", 4},
    {"mul", 5},
    {"rcp", 6},
    {"rsq", 7},
    {"dp3", 8},
    {"dp4", 9},
    {"min", 10},
    {"max", 11},
    {"slt", 12},
    {"sge", 13},
    {"exp", 14},
    {"log", 15},
    {"lit", 16},
    {"dst", 17},
    {"lrp", 18},
    {"frc", 19},
    {"texcoord", 64},
    {"texkill", 65},
    {"tex", 66},
    {"texbem", 67},
    {"texbeml", 68},
    {"texm3x2pad", 71},
    {"texm3x2tex", 72},
    {"texm3x3pad", 73},
    {"texm3x3tex", 74},
    {"texm3x3vspec", 77},
    {"expp", 78},
    {"cnd", 80},
    {"haze", kFirstMacro},
    {"coords", kFirstMacro + 1},
    {"worldposition", kFirstMacro + 2},
    {"worldnormal", kFirstMacro + 3},
};
// A factor is stored as an exponent of four bits: 15 is -1, which halves the result.
constexpr Name kResultSuffixes[] = {{"_sat", 1u << 20}, {"_x2", 1u << 24}, {"_x4", 2u << 24}, {"_d2", 15u << 24}};
constexpr Name kSourceSuffixes[] = {{"_bias", 2u << 24}, {"_bx2", 4u << 24}};

constexpr uint32_t RegisterBits(uint32_t kind, uint32_t number = 0) { return 0x80000000 | kind << 28 | number; }
constexpr uint32_t kTemporary = RegisterBits(0), kConstant = RegisterBits(2);
constexpr Name kRegisters[] = {
    // Most names lack their number: for "r2", the assembler adds 2 to the entry of "r".
    {"r", kTemporary},
    {"v", RegisterBits(1)},
    {"t", RegisterBits(3)},
    {"position", RegisterBits(1, 0)},
    {"normal", RegisterBits(1, 3)},
    {"color", RegisterBits(1, 5)},
    {"texcoord", RegisterBits(1, 7)},
    {"oPos", RegisterBits(4, 0)},
    {"oFog", RegisterBits(4, 1)},
    {"oD", RegisterBits(5)},
    {"oT", RegisterBits(6)},
};

const Name* Find(std::span<const Name> names, std::string_view text) {
    auto found = std::ranges::find(names, text, &Name::text);
    return found == names.end() ? nullptr : &*found;
}

uint32_t TakeSuffix(std::string_view& text, std::span<const Name> suffixes) {
    for (const auto& [suffix, bits] : suffixes)
        if (text.ends_with(suffix)) {
            text.remove_suffix(suffix.size());
            return bits;
        }
    return 0;
}

bool TakePrefix(std::string_view& text, std::string_view prefix) {
    if (!text.starts_with(prefix)) return false;
    text.remove_prefix(prefix.size());
    return true;
}

std::string_view TakeComponents(std::string_view& text) {
    size_t dot = text.find('.');
    std::string_view components = dot == text.npos ? "xyzw" : text.substr(dot + 1);
    text = text.substr(0, dot);
    EdCheck(!components.empty());
    return components;
}

uint32_t ComponentOf(char letter) {
    size_t place = std::string_view("xyzwrgba").find(letter);
    EdCheck(place != std::string_view::npos);
    return uint32_t(place % 4);
}

uint32_t FindRegister(std::string_view text) {  // 0: not a register
    uint32_t number = 0;
    if (char last = text.back(); last >= '0' && last <= '9') {  // all numbers have one digit
        number = uint32_t(last - '0');
        text.remove_suffix(1);
    }
    const Name* name = Find(kRegisters, text);
    return name ? name->bits + number : 0;
}

struct Assembler {
    uint32_t Target(std::string_view text) {
        uint32_t mask = 0;
        for (char letter : TakeComponents(text)) mask |= 1u << ComponentOf(letter);
        uint32_t target = FindRegister(text);
        EdCheck(target);
        return target | mask << 16;
    }

    uint32_t Source(std::string_view text) {
        std::string_view components = TakeComponents(text);
        constexpr uint32_t kComplement = 6u << 24, kNegative = 1u << 24;
        uint32_t word = TakePrefix(text, "1-") ? kComplement : TakePrefix(text, "-") ? kNegative : 0;
        word += TakeSuffix(text, kSourceSuffixes);  // with kNegative, each suffix's code is one higher
        // If there are fewer than four letters, the last one is repeated.
        for (size_t i = 0; i < 4; ++i)
            word |= ComponentOf(components[std::min(i, components.size() - 1)]) << (16 + 2 * i);
        if (uint32_t found = FindRegister(text)) return word | found;
        auto constant = std::ranges::find(constants, text);
        if (constant == constants.end()) constant = constants.emplace(constant, text);
        return word | kConstant | uint32_t(constant - constants.begin());
    }

    void Add(std::string line) {
        std::ranges::replace(line, ',', ' ');
        std::istringstream parts(line.substr(0, line.find('#')));
        std::string first, operand;
        if (!(parts >> first)) return;
        uint32_t pairing = 0;
        if (first == "+") {
            pairing = kRunsWithPrevious;
            parts >> first;
        }
        std::string_view name = first;
        uint32_t resultBits = 0;
        while (uint32_t bits = TakeSuffix(name, kResultSuffixes)) resultBits |= bits;
        const Name* instruction = Find(kInstructions, name);
        EdCheck(instruction);
        words.push_back(instruction->bits | pairing);
        // The mask of temporaries stays 0: the back-end finds out which ones are used.
        if (instruction->bits >= kFirstMacro) words.push_back(0);
        uint32_t target = 0;
        if (parts >> operand) target = Target(operand) | resultBits;
        words.push_back(target);
        while (parts >> operand) words.push_back(Source(operand));
    }

    std::vector<uint32_t> words;
    std::vector<std::string> constants;
};

}  // namespace

bool GrDeviceHasCaps(uint32_t caps) {
    return GrDeviceExists() && (GrDeviceGetSetting(nullptr, GrDevSetting::kCaps) & caps) == caps;
}

HGrMaterialProgram GrProgramAssemble(GrProgramKind kind, std::string_view text) {
    constexpr uint32_t kPixelVersion = 0xFFFF0101, kVertexVersion = 0xFFFE0101;  // both are 1.1
    Assembler assembler = {{kind == GrProgramKind::kPixel ? kPixelVersion : kVertexVersion}};
    std::istringstream lines{std::string(text)};
    for (std::string line; std::getline(lines, line);) assembler.Add(line);
    assembler.words.push_back(kEnd);

    std::vector<const char*> names;
    for (const std::string& name : assembler.constants) names.push_back(name.c_str());
    return GrMaterialProgramCreate(
        kind, {reinterpret_cast<const uint8_t*>(assembler.words.data()), assembler.words.size() * sizeof(uint32_t)},
        names);
}
