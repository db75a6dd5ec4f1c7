#include "Host/D3D/D3DShaderWriter.h"

#include <algorithm>
#include <utility>

namespace {

// Indexed by D3DOperand::modifier.
constexpr const char* kModifiers[] = {
    "$0",         "(-$0)",       "($0 - 0.5)",  "(0.5 - $0)",  "(2.0 * $0 - 1.0)", "(1.0 - 2.0 * $0)", "(1.0 - $0)",
    "(2.0 * $0)", "(-2.0 * $0)", "($0 / $0.z)", "($0 / $0.w)", "abs($0)",          "(-abs($0))",
};
constexpr char kComponents[] = "xyzw";
constexpr uint8_t kAllComponents = 0xF;
constexpr uint8_t kInOrder = 0b11100100;  // the swizzle xyzw

std::string WriteMask(uint8_t mask) {
    if (mask == kAllComponents) return {};
    std::string text = ".";
    for (int i = 0; i < 4; ++i)
        if (mask >> i & 1) text += kComponents[i];
    return text;
}

}  // namespace

std::string D3DFill(const char* text, std::initializer_list<std::string> parts) {
    std::string filled;
    for (; *text; ++text) {
        if (*text == '$') {
            ++text;
            filled += parts.begin()[*text - '0'];
        } else {
            filled += *text;
        }
    }
    return filled;
}

std::string D3DShaderWriter::WriteSource(const D3DOperand& source, uint32_t row) {
    std::string text = WriteRegister(source, row);
    if (source.selection != kInOrder) {
        text += '.';
        for (int i = 0; i < 4; ++i) text += kComponents[source.selection >> 2 * i & 3];
    }
    return D3DFill(kModifiers[source.modifier], {text});
}

// Fills in the sources ($) and the rows of a matrix (@), as described in D3DShaderCode.cpp.
std::string D3DShaderWriter::WriteCommon(const D3DInstruction& instruction) {
    std::string filled;
    for (const char* text = instruction.text; *text; ++text) {
        const char mark = *text;
        if (mark != '$' && mark != '@') {
            filled += mark;
            continue;
        }
        ++text;
        const int number = *text - '0';
        filled += mark == '$' ? WriteSource(instruction.sources[number])
                              : WriteSource(instruction.sources[1], uint32_t(number));
    }
    return filled;
}

std::string D3DShaderWriter::ScaleAndClamp(const D3DOperand& destination, const std::string& value) {
    std::string text = value;
    // "$1.0" becomes a number such as 4.0.
    if (destination.shift > 0) text = D3DFill("($0) * $1.0", {text, std::to_string(1 << destination.shift)});
    if (destination.shift < 0) text = D3DFill("($0) / $1.0", {text, std::to_string(1 << -destination.shift)});
    return destination.isSaturated ? D3DFill("clamp($0, 0.0, 1.0)", {text}) : text;
}

std::string D3DShaderWriter::WriteAssignment(const D3DOperand& destination, const std::string& value) {
    if (!destination.selection) return {};
    std::string mask = WriteMask(destination.selection);
    return D3DFill("    $0$1 = ($2)$1;\n", {WriteRegister(destination, 0), mask, value});
}

// Constants that the shader defines itself aren't in the array of registers, so relative addresses don't reach them.
std::string D3DShaderWriter::WriteConstant(const D3DOperand& operand, uint32_t row) {
    uint32_t index = operand.index + row;
    if (operand.relative >= 0) {
        m_constantCount = kD3DVertexConstants;
        return D3DFill("c[clamp(a0.$0 + $1, 0, 255)]",
                       {std::string(1, kComponents[operand.relative]), std::to_string(index)});
    }
    for (const D3DDefinition& definition : m_code.definitions)
        if (definition.index == index) return "defined" + std::to_string(index);
    m_constantCount = std::max(m_constantCount, index + 1);
    return (m_code.isPixel ? "p[" : "c[") + std::to_string(index) + "]";
}

std::string D3DShaderWriter::WriteDefinitions() const {
    std::string text;
    bool isDefined[kD3DVertexConstants]{};
    for (const D3DDefinition& definition : m_code.definitions) {
        if (std::exchange(isDefined[definition.index], true)) continue;
        std::string values;
        for (uint32_t value : definition.values)
            values += (values.empty() ? "uintBitsToFloat(" : ", uintBitsToFloat(") + std::to_string(value) + "u)";
        text += D3DFill("    vec4 defined$0 = vec4($1);\n", {std::to_string(definition.index), values});
    }
    return text;
}

std::string D3DShaderWriter::WriteConstantArray() const {
    if (!m_constantCount) return {};
    return D3DFill("uniform vec4 $0[$1];\n", {m_code.isPixel ? "p" : "c", std::to_string(m_constantCount)});
}
