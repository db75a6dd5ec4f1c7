// Helpers for the source files that generate shaders.
#pragma once

#include "Host/D3D/D3DShaderText.h"

// Replaces $0 to $9 by the parts.
std::string D3DFill(const char* text, std::initializer_list<std::string> parts);

// Shaders name the vertex attributes v0 to v14 by their D3DAttribute, and index `settings` by D3DSetting.
constexpr char kD3DShaderStart[] =
    "#version 330 core\n"
    "uniform vec4 settings[12];\n";
static_assert(kD3DSettings == 12);

// The beginning of every vertex shader. Passes after the first are drawn only where the depth is equal, so the same
// vertex must always get the same depth. The variables have the names of Direct3D's output registers.
constexpr char kD3DVertexStart[] =
    "invariant gl_Position;\n"
    "out vec4 color0, color1, texture0, texture1, texture2, texture3, texture4, texture5, texture6, texture7;\n"
    "out float fog;\n"
    "void main() {\n"
    "    vec4 oPos = vec4(0.0, 0.0, 0.0, 1.0), oFog = vec4(1.0), oPts, oD0 = vec4(1.0), oD1 = vec4(0.0);\n"
    "    vec4 oT0 = vec4(0.0, 0.0, 0.0, 1.0), oT1 = oT0, oT2 = oT0, oT3 = oT0;\n"
    "    vec4 oT4 = oT0, oT5 = oT0, oT6 = oT0, oT7 = oT0;\n";

// The end of every vertex shader. It adds the depth bias and the offset to OpenGL's pixel centres. It converts
// Direct3D's depth of 0 to 1 into OpenGL's of -1 to 1. It also negates y, because render targets have their top row
// first.
constexpr char kD3DVertexEnd[] =
    "    vec3 moved = oPos.w * settings[0].xyz;\n"
    "    gl_Position = vec4(oPos.x + moved.x, moved.y - oPos.y, 2.0 * (oPos.z + moved.z) - oPos.w, oPos.w);\n"
    "    color0 = clamp(oD0, 0.0, 1.0);\n"
    "    color1 = clamp(oD1, 0.0, 1.0);\n"
    "    fog = clamp(oFog.x, 0.0, 1.0);\n"
    "    texture0 = oT0; texture1 = oT1; texture2 = oT2; texture3 = oT3;\n"
    "    texture4 = oT4; texture5 = oT5; texture6 = oT6; texture7 = oT7;\n"
    "}\n";

// The beginning and end of every pixel shader: its inputs, and the alpha test and fog.
std::string D3DWritePixelStart(const D3DPixelKey& key);
std::string D3DWritePixelEnd(const D3DPixelKey& key, const char* color);
// Writes a texture lookup, or `withoutTexture` if the stage has no texture. In Direct3D, a missing texture is white for
// texture stages, but black for pixel shaders. `levelBias` is added to the number of the texture's level.
std::string D3DWriteSample(const D3DPixelKey& key, uint32_t stage, const std::string& coordinates,
                           const char* withoutTexture, const std::string& levelBias = {});

// Writes the parts that vertex and pixel shaders have in common: operands, results and some instructions.
class D3DShaderWriter {
protected:
    explicit D3DShaderWriter(const D3DShaderCode& code) : m_code(code) {}
    ~D3DShaderWriter() = default;

    // For a row of a matrix, which takes several registers, `row` is added to the operand's index.
    virtual std::string WriteRegister(const D3DOperand& operand, uint32_t row) = 0;

    std::string WriteSource(const D3DOperand& source, uint32_t row = 0);
    std::string WriteCommon(const D3DInstruction& instruction);
    std::string ScaleAndClamp(const D3DOperand& destination, const std::string& value);  // as `destination` says
    std::string WriteAssignment(const D3DOperand& destination, const std::string& value);
    std::string WriteConstant(const D3DOperand& operand, uint32_t row);
    std::string WriteDefinitions() const;
    std::string WriteConstantArray() const;

    const D3DShaderCode& m_code;
    uint32_t m_constantCount = 0;  // the length of the array that the constants written so far need
};
