#include "Host/D3D/D3DShaderWriter.h"
#include "Host/D3D/D3DVertexLayout.h"

namespace {

// Passes after the first are drawn where the depth is equal, so the same vertex must always land on the same depth.
constexpr char kOutputs[] =
    "invariant gl_Position;\n"
    "out vec4 color0, color1, texture0, texture1, texture2, texture3, texture4, texture5, texture6, texture7;\n"
    "out float fog;\n"
    "void main() {\n"
    "    vec4 oPos = vec4(0.0, 0.0, 0.0, 1.0), oFog = vec4(1.0), oPts, oD0 = vec4(1.0), oD1 = vec4(0.0);\n"
    "    vec4 oT0 = vec4(0.0, 0.0, 0.0, 1.0), oT1 = oT0, oT2 = oT0, oT3 = oT0;\n"
    "    vec4 oT4 = oT0, oT5 = oT0, oT6 = oT0, oT7 = oT0;\n";

// Direct3D's rows run downward and its depth from 0 to 1. Targets keep their first row first, so y is turned round.
constexpr char kEnd[] =
    "    vec3 moved = oPos.w * settings[0].xyz;\n"
    "    gl_Position = vec4(oPos.x + moved.x, moved.y - oPos.y, 2.0 * (oPos.z + moved.z) - oPos.w, oPos.w);\n"
    "    color0 = clamp(oD0, 0.0, 1.0);\n"
    "    color1 = clamp(oD1, 0.0, 1.0);\n"
    "    fog = clamp(oFog.x, 0.0, 1.0);\n"
    "    texture0 = oT0; texture1 = oT1; texture2 = oT2; texture3 = oT3;\n"
    "    texture4 = oT4; texture5 = oT5; texture6 = oT6; texture7 = oT7;\n"
    "}\n";

class Writer : D3DShaderWriter {
public:
    explicit Writer(const D3DShaderCode& code) : D3DShaderWriter(code) {}

    D3DShaderText Write() {
        std::string body;
        for (const D3DInstruction& instruction : m_code.instructions) {
            std::string value = WriteResult(instruction.destination, WriteCommon(instruction));
            if (instruction.destination.kind == kD3DAddress)
                value =
                    D3DFill(instruction.opcode == kD3DOpMova ? "ivec4(floor($0 + 0.5))" : "ivec4(floor($0))", {value});
            body += WriteAssignment(instruction.destination, value);
        }
        std::string text = kD3DShaderStart + WriteConstantArray() + WriteInputs() + kOutputs + WriteDefinitions();
        for (uint32_t i = 0; i < 32; ++i)
            if (m_temporaries >> i & 1) text += "    vec4 r" + std::to_string(i) + " = vec4(0.0);\n";
        return {text + "    ivec4 a0 = ivec4(0);\n" + body + kEnd, m_constantCount};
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

D3DShaderText D3DWritePixelVertices() {
    constexpr char kBody[] =
        "    vec2 place = (v0.xy - settings[3].xy) / settings[3].zw * 2.0 - 1.0;\n"
        "    oPos = vec4(place.x, -place.y, v0.z, 1.0) / (v0.w == 0.0 ? 1.0 : v0.w);\n"
        "    oD0 = v5;\n"
        "    oT0.xy = v7.xy;\n";
    return {std::string(kD3DShaderStart) +
                "layout(location = 0) in vec4 v0;\n"
                "layout(location = 5) in vec4 v5;\n"
                "layout(location = 7) in vec4 v7;\n" +
                kOutputs + kBody + kEnd,
            0};
}
