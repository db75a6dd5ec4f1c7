// Writes pixel shaders from Direct3D's compiled ones (D3DShaderText.h).
#include "Host/D3D/D3DShaderWriter.h"

namespace {

constexpr const char* kCompares[] = {"", "", "<", "==", "<=", ">", "!=", ">="};  // indexed by D3DCompare

class Writer : D3DShaderWriter {
public:
    Writer(const D3DShaderCode& code, const D3DPixelKey& key) : D3DShaderWriter(code), m_key(key) {}

    D3DShaderText Write() {
        // The body is written first, because this also notes which registers the beginning has to declare.
        std::string body;
        const auto& instructions = m_code.instructions;
        for (size_t i = 0; i < instructions.size(); ++i) {
            const D3DInstruction& instruction = instructions[i];
            if (instruction.opcode == kD3DOpTexKill) {
                body += "    isKilled = isKilled || any(lessThan(" + WriteRegister(instruction.destination, 0) +
                        ".xyz, vec3(0.0)));\n";
                continue;
            }
            std::string value = ScaleAndClamp(instruction.destination, WriteValue(instruction));
            const bool isPair = i + 1 < instructions.size() && instructions[i + 1].isCoissued;
            if (isPair) {
                // Neither instruction may read the other's result, so the first result is assigned last.
                ++i;
                const D3DInstruction& second = instructions[i];
                body += "    together = " + value + ";\n";
                body += WriteAssignment(second.destination, ScaleAndClamp(second.destination, WriteValue(second)));
                value = "together";
            }
            body += WriteAssignment(instruction.destination, value);
        }
        const bool isVersion1 = m_code.version < 0x200;
        if (isVersion1) m_temporaries |= 1;  // the shader's result is in r0
        std::string text = D3DWritePixelStart(m_key) + WriteConstantArray() + "void main() {\n" + WriteDefinitions();
        for (int i = 0; i < 32; ++i)
            if (m_temporaries >> i & 1) text += "    vec4 r" + std::to_string(i) + " = vec4(0.0);\n";
        for (int i = 0; i < int(kD3DStages); ++i)
            if (m_textures >> i & 1) text += D3DFill("    vec4 t$0 = texture$0;\n", {std::to_string(i)});
        // A killed pixel is discarded only at the end, because its neighbours need it to choose their texture levels.
        text += "    bool isKilled = false;\n    vec4 together, oC0 = vec4(0.0);\n" + body;
        text += "    if (isKilled) discard;\n";
        if (isVersion1) text += "    oC0 = r0;\n";
        return {text + D3DWritePixelEnd(m_key, "oC0"), m_constantCount};
    }

private:
    std::string WriteRegister(const D3DOperand& operand, uint32_t row) override {
        uint32_t index = operand.index + row;
        switch (operand.kind) {
            case D3DRegister::kTemporary: m_temporaries |= 1u << index; return "r" + std::to_string(index);
            case D3DRegister::kInput: return "color" + std::to_string(index);
            case D3DRegister::kTexture: m_textures |= 1u << index; return "t" + std::to_string(index);
            case D3DRegister::kTarget: return "oC0";
            case D3DRegister::kDepth: return "gl_FragDepth";
            default: break;
        }
        // Before version 2, constants range from -1 to 1.
        std::string constant = WriteConstant(operand, row);
        return m_code.version < 0x200 ? "clamp(" + constant + ", -1.0, 1.0)" : constant;
    }

    // The texture coordinates that the vertex shader has set.
    std::string WriteCoordinates(uint32_t stage) const {
        return D3DFill(m_key.stages[stage].isProjected ? "(texture$0.xyz / texture$0.w)" : "texture$0.xyz",
                       {std::to_string(stage)});
    }

    std::string WriteValue(const D3DInstruction& instruction) {
        if (instruction.text) return WriteCommon(instruction);
        const bool namesSampler = instruction.opcode == kD3DOpTex && instruction.sourceCount == 2;
        uint32_t stage = namesSampler ? instruction.sources[1].index : instruction.destination.index;
        if (stage >= kD3DStages) stage = 0;  // only in faulty shaders, for which any stage will do
        std::string number = std::to_string(stage);
        std::string source = instruction.sourceCount ? WriteSource(instruction.sources[0]) : "";
        auto sample = [&](const std::string& coordinates) {
            return D3DWriteSample(m_key, stage, coordinates, "vec4(0.0, 0.0, 0.0, 1.0)");
        };
        // Returns a row of a matrix product, which an earlier instruction has put into the register `before` places
        // below this one's.
        auto row = [&](uint32_t before) { return WriteEarlier(instruction.destination, before) + ".x"; };
        std::string dot = D3DFill("dot(texture$0.xyz, $1.xyz)", {number, source});

        switch (instruction.opcode) {
            case kD3DOpTexCoord: return D3DFill("clamp(texture$0, 0.0, 1.0)", {number});
            case kD3DOpTex:
                if (instruction.sourceCount == 0) return sample(WriteCoordinates(stage));  // up to version 1.3
                if (instruction.sourceCount == 1) return sample(source + ".xyz");          // version 1.4
                if (instruction.isProjected) return sample(D3DFill("($0.xyz / $0.w)", {source}));
                return D3DWriteSample(m_key, stage, source + ".xyz", "vec4(0.0, 0.0, 0.0, 1.0)",
                                      instruction.hasLevelBias ? source + ".w" : "");
            case kD3DOpTexBem:
            case kD3DOpTexBemL:
                return sample(D3DFill("($0 + vec3(Bump($1, $2.xy), 0.0))", {WriteCoordinates(stage), number, source}));
            case kD3DOpBem:
                return D3DFill("vec4($0.xy + Bump($1, $2.xy), 0.0, 0.0)",
                               {source, number, WriteSource(instruction.sources[1])});
            case kD3DOpTexReg2Ar: return sample(source + ".wxx");
            case kD3DOpTexReg2Gb: return sample(source + ".yzz");
            case kD3DOpTexReg2Rgb: return sample(source + ".xyz");
            case kD3DOpTexM3x2Pad:
            case kD3DOpTexM3x3Pad:
            case kD3DOpTexDp3: return "vec4(" + dot + ")";
            case kD3DOpTexDp3Tex: return sample("vec3(" + dot + ", 0.0, 0.0)");
            case kD3DOpTexM3x2Tex: return sample(D3DFill("vec3($0, $1, 0.0)", {row(1), dot}));
            default: break;
        }
        std::string product = D3DFill("vec3($0, $1, $2)", {row(2), row(1), dot});
        if (instruction.opcode == kD3DOpTexM3x3) return "vec4(" + product + ", 1.0)";
        if (instruction.opcode == kD3DOpTexM3x3Tex) return sample(product);
        // The direction to the eye is in the second source, or in the last coordinates of the matrix's three rows. Only
        // faulty shaders have too few stages before this one.
        std::string eye = instruction.opcode == kD3DOpTexM3x3Spec
                              ? WriteSource(instruction.sources[1]) + ".xyz"
                              : D3DFill("vec3(texture$0.w, texture$1.w, texture$2.w)",
                                        {std::to_string(stage > 1 ? stage - 2 : 0),
                                         std::to_string(stage > 0 ? stage - 1 : 0), number});
        return sample(D3DFill("reflect(-$0, normalize($1))", {eye, product}));
    }

    std::string WriteEarlier(D3DOperand destination, uint32_t before) {
        destination.index = destination.index > before ? uint16_t(destination.index - before) : 0;
        return WriteRegister(destination, 0);
    }

    const D3DPixelKey& m_key;
    uint32_t m_temporaries = 0, m_textures = 0;
};

}  // namespace

std::string D3DWritePixelStart(const D3DPixelKey& key) {
    std::string text = kD3DShaderStart;
    text +=
        "in vec4 color0, color1, texture0, texture1, texture2, texture3, texture4, texture5, texture6, texture7;\n"
        "in float fog;\n"
        "out vec4 target;\n"
        "vec2 Bump(int stage, vec2 by) { return by.x * settings[4 + stage].xy + by.y * settings[4 + stage].zw; }\n";
    for (uint32_t i = 0; i < kD3DStages; ++i) {
        if (key.stages[i].texture == D3DTextureKind::kNone) continue;
        text +=
            D3DFill("uniform $0 sampler$1;\n",
                    {key.stages[i].texture == D3DTextureKind::kCube ? "samplerCube" : "sampler2D", std::to_string(i)});
    }
    return text;
}

std::string D3DWritePixelEnd(const D3DPixelKey& key, const char* color) {
    std::string text = D3DFill("    target = clamp($0, 0.0, 1.0);\n", {color});
    if (key.alphaFunction == D3DCMP_NEVER)
        text += "    discard;\n";
    else if (key.alphaFunction != D3DCMP_ALWAYS)
        text += D3DFill("    if (!(floor(target.a * 255.0 + 0.5) $0 settings[0].w)) discard;\n",
                        {kCompares[key.alphaFunction]});
    if (key.hasFog) text += "    target.rgb = mix(settings[2].rgb, target.rgb, fog);\n";
    return text + "}\n";
}

std::string D3DWriteSample(const D3DPixelKey& key, uint32_t stage, const std::string& coordinates,
                           const char* withoutTexture, const std::string& levelBias) {
    D3DTextureKind kind = key.stages[stage].texture;
    if (kind == D3DTextureKind::kNone) return withoutTexture;
    return D3DFill("texture(sampler$0, ($1)$2$3)",
                   {std::to_string(stage), coordinates, kind == D3DTextureKind::kCube ? "" : ".xy",
                    levelBias.empty() ? "" : ", " + levelBias});
}

D3DShaderText D3DWritePixelShader(const D3DShaderCode& code, const D3DPixelKey& key) {
    return Writer(code, key).Write();
}
