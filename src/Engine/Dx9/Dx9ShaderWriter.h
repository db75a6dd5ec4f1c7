// Writes the binary code of vertex shaders, and lists the constants that they read.
#pragma once

#include "Engine/Dx/DxShaderWriter.h"
#include "Engine/Dx9/Dx9ShaderGen.h"

class Dx9ShaderWriter : protected DxShaderWriter {
public:
    Dx9ShaderWriter(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t boneCapacity);

    // Constants get their registers in the order of their first use.
    DxSource Constant(uint32_t id, uint32_t count = 1, uint32_t row = 0);
    DxSource Literal(float value);
    DxSource BoneRow(uint32_t row);  // a row of the bone matrix that the address register selects

    void Declare(D3DDeclUsage usage, DxRegister input, uint32_t index = 0);
    void Emit(DxOpcode opcode, DxDestination to, std::initializer_list<DxSource> from);
    bool Finish();  // false: too many constants

private:
    struct LiteralUse {
        uint32_t tokenIndex, literal;
    };
    Array<Dx9Constant>& m_constants;
    uint32_t m_boneCapacity;
    bool m_usesBones = false;
    uint32_t m_nextConstant = 0;
    Array<float> m_literals;
    Array<LiteralUse> m_literalUses;
};
