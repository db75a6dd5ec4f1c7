#include "Engine/Dx9/Dx9ShaderWriter.h"

#include <algorithm>
#include <bit>

Dx9ShaderWriter::Dx9ShaderWriter(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t boneCapacity)
    : DxShaderWriter(tokens), m_constants(constants), m_boneCapacity(boneCapacity) {
    m_constants.Clear();
}

DxSource Dx9ShaderWriter::Constant(uint32_t id, uint32_t count, uint32_t row) {
    for (const Dx9Constant& constant : m_constants)
        if (constant.id == id) return DxRegister{DxRegister::kConstant, constant.first + row};
    uint32_t first = m_nextConstant;
    m_constants.Add(id, uint16_t(first), uint16_t(count));
    m_nextConstant += count;
    return DxRegister{DxRegister::kConstant, first + row};
}

DxSource Dx9ShaderWriter::Literal(float value) {
    const float* known = std::ranges::find(m_literals, value);
    if (known == m_literals.end()) known = &m_literals.Add(value);
    DxSource source = DxRegister{DxRegister::kConstant};
    source.literal = int32_t(known - m_literals.begin());
    return source;
}

DxSource Dx9ShaderWriter::BoneRow(uint32_t row) {
    if (!m_usesBones) m_constants.Add(kDx9Bones, uint16_t(kDx9FirstBoneRegister), uint16_t(3 * m_boneCapacity));
    m_usesBones = true;
    return FromAddress(kDx9FirstBoneRegister + row);
}

void Dx9ShaderWriter::Declare(D3DDeclUsage usage, DxRegister input, uint32_t index) {
    m_tokens.Add(kDcl);
    m_tokens.Add(0x80000000 | usage | index << 16);
    m_tokens.Add(DxDestination(input).token);
}

void Dx9ShaderWriter::Emit(DxOpcode opcode, DxDestination to, std::initializer_list<DxSource> from) {
    uint32_t tokenIndex = m_tokens.Count() + 2;  // the sources follow the opcode and the destination
    for (const DxSource& source : from) {
        if (source.literal >= 0) m_literalUses.Add(tokenIndex, uint32_t(source.literal));
        ++tokenIndex;
    }
    DxShaderWriter::Emit(opcode, to, from);
}

// Puts the literals behind the constants, four in a register, and their definitions at the beginning of the code.
bool Dx9ShaderWriter::Finish() {
    End();
    m_literals.SetCount((m_literals.Count() + 3) & ~3u);
    uint32_t end = m_nextConstant + m_literals.Count() / 4;
    // Other constants never use the registers for bones. Literals do if there are no bones.
    const uint32_t limit = m_usesBones ? kDx9FirstBoneRegister : kD3DVertexConstants;
    if (m_nextConstant > kDx9FirstBoneRegister || end > limit) return false;
    for (const auto& [tokenIndex, literal] : m_literalUses) {
        constexpr uint32_t kKindAndSign = 0xFF000000;
        const uint32_t swizzle = literal % 4 * 0x55;  // the literal's component, four times
        m_tokens[tokenIndex] = (m_tokens[tokenIndex] & kKindAndSign) | swizzle << 16 | (m_nextConstant + literal / 4);
    }
    uint32_t body = m_tokens.Count();
    for (uint32_t i = 0; i < m_literals.Count(); ++i) {
        if (i % 4 == 0) {
            m_tokens.Add(kDef);
            m_tokens.Add(DxDestination({DxRegister::kConstant, m_nextConstant + i / 4}).token);
        }
        m_tokens.Add(std::bit_cast<uint32_t>(m_literals[i]));
    }
    std::rotate(m_tokens.begin() + 1, m_tokens.begin() + body, m_tokens.end());
    return true;
}
