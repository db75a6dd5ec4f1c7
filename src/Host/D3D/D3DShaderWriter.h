// What the writers of shaders share.
#pragma once

#include "Host/D3D/D3DShaderText.h"

// Replaces $0 to $9 by the parts.
std::string D3DFill(const char* text, std::initializer_list<std::string> parts);

constexpr char kD3DShaderStart[] =
    "#version 330 core\n"
    "uniform vec4 settings[12];\n";
static_assert(kD3DSettings == 12);

// Around what decides a pixel's color: its inputs, then the alpha test and the fog.
std::string D3DWritePixelStart(const D3DPixelKey& key);
std::string D3DWritePixelEnd(const D3DPixelKey& key, const char* color);
std::string D3DWriteSample(const D3DPixelKey& key, uint32_t stage, const std::string& coordinates,
                           const char* withoutTexture, const std::string& bias = {});

// The text of operands, of results, and of what most instructions compute.
class D3DShaderWriter {
protected:
    explicit D3DShaderWriter(const D3DShaderCode& code) : m_code(code) {}
    ~D3DShaderWriter() = default;

    virtual std::string WriteRegister(const D3DOperand& operand, uint32_t row) = 0;

    std::string WriteSource(const D3DOperand& source, uint32_t row = 0);
    std::string WriteCommon(const D3DInstruction& instruction);
    std::string WriteResult(const D3DOperand& destination, const std::string& value);  // shifted and saturated
    std::string WriteAssignment(const D3DOperand& destination, const std::string& value);
    std::string WriteConstant(const D3DOperand& operand, uint32_t row);
    std::string WriteDefinitions() const;
    std::string WriteConstantArray() const;

    const D3DShaderCode& m_code;
    uint32_t m_constantCount = 0;
};
