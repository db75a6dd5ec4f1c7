// Writes vertex shaders from Direct3D's compiled ones (D3DShaderText.h).
#include "Host/D3D/D3DShaderWriter.h"
#include "Host/D3D/D3DVertexLayout.h"

namespace {

class Writer : D3DShaderWriter {
public:
    explicit Writer(const D3DShaderCode& code) : D3DShaderWriter(code) {}

    D3DShaderText Write() {
        // The body is written first, because this also notes which registers the beginning has to declare.
        std::string body;
        for (const D3DInstruction& instruction : m_code.instructions) {
            std::string value = ScaleAndClamp(instruction.destination, WriteCommon(instruction));
            if (instruction.destination.kind == kD3DAddress) {
                const bool isRounded = instruction.opcode == kD3DOpMova;  // kD3DOpMov takes the next lower number
                value = D3DFill(isRounded ? "ivec4(floor($0 + 0.5))" : "ivec4(floor($0))", {value});
            }
            body += WriteAssignment(instruction.destination, value);
        }
        std::string text =
            kD3DShaderStart + WriteConstantArray() + WriteInputs() + kD3DVertexStart + WriteDefinitions();
        for (uint32_t i = 0; i < 32; ++i)
            if (m_temporaries >> i & 1) text += "    vec4 r" + std::to_string(i) + " = vec4(0.0);\n";
        return {text + "    ivec4 a0 = ivec4(0);\n" + body + kD3DVertexEnd, m_constantCount};
    }

private:
    std::string WriteRegister(const D3DOperand& operand, uint32_t row) override {
        constexpr const char* kRaster[] = {"oPos", "oFog", "oPts"};
        std::string index = std::to_string(operand.index + row);
        switch (operand.kind) {
            case D3DRegister::kTemporary: m_temporaries |= 1u << (operand.index + row); return "r" + index;
            case D3DRegister::kInput: return WriteInput(operand.index + row);
            case D3DRegister::kConstant: return WriteConstant(operand, row);
            case kD3DAddress: return "a0";
            case D3DRegister::kRaster: return kRaster[operand.index];
            case D3DRegister::kColorOut: return "oD" + index;
            default: return "oT" + index;
        }
    }

    std::string WriteInput(uint32_t index) {
        for (const D3DDeclaration& declaration : m_code.declarations) {
            if (declaration.index != index) continue;
            uint32_t attribute = D3DFindAttribute(declaration.usage, declaration.usageIndex);
            if (attribute == kD3DAttributes) break;
            m_attributes |= 1u << attribute;
            return "v" + std::to_string(attribute);
        }
        return "vec4(0.0, 0.0, 0.0, 1.0)";
    }

    std::string WriteInputs() const {
        std::string text;
        for (uint32_t i = 0; i < kD3DAttributes; ++i)
            if (m_attributes >> i & 1) text += D3DFill("layout(location = $0) in vec4 v$0;\n", {std::to_string(i)});
        return text;
    }

    uint32_t m_temporaries = 0, m_attributes = 0;
};

}  // namespace

D3DShaderText D3DWriteVertexShader(const D3DShaderCode& code) { return Writer(code).Write(); }
