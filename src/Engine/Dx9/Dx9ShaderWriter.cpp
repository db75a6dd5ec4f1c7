#include "Engine/Dx9/Dx9ShaderWriter.h"

#include <algorithm>
#include <bit>

namespace {

constexpr uint32_t kVersion = 0xFFFE0101, kEnd = 0x0000FFFF;

}  // namespace

Dx9ShaderWriter::Dx9ShaderWriter(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t boneCapacity)
    : m_tokens(tokens), m_constants(constants), m_boneCapacity(boneCapacity) {
    m_tokens.Clear();
    m_tokens.Reserve(512);
    m_constants.Clear();
    m_tokens.Add(kVersion);
}

Dx9Register Dx9ShaderWriter::Take() {
    uint32_t number = uint32_t(std::countr_one(m_taken));
    EdCheck(number < 32);
    m_taken |= 1u << number;
    return {Dx9Register::kTemporary, number};
}
void Dx9ShaderWriter::Free(Dx9Register temporary) {
    EdCheck(m_taken >> temporary.number & 1);
    m_taken &= ~(1u << temporary.number);
}

Dx9Source Dx9ShaderWriter::Constant(uint32_t id, uint32_t count, uint32_t row) {
    for (const Dx9Constant& constant : m_constants)
        if (constant.id == id) return Dx9Register{Dx9Register::kConstant, constant.first + row};
    uint32_t first = m_nextConstant;
    m_constants.Add(id, uint16_t(first), uint16_t(count));
    m_nextConstant += count;
    return Dx9Register{Dx9Register::kConstant, first + row};
}

Dx9Source Dx9ShaderWriter::Literal(float value) {
    const float* known = std::ranges::find(m_literals, value);
    if (known == m_literals.end()) known = &m_literals.Add(value);
    Dx9Source source = Dx9Register{Dx9Register::kConstant};
    source.literal = int32_t(known - m_literals.begin());
    return source;
}

Dx9Source Dx9ShaderWriter::BoneRow(uint32_t row) {
    constexpr uint32_t kFromAddress = 1u << 13;
    if (!m_usesBones) m_constants.Add(kDx9Bones, uint16_t(kDx9FirstBone), uint16_t(3 * m_boneCapacity));
    m_usesBones = true;
    Dx9Source bone = Dx9Register{Dx9Register::kConstant, kDx9FirstBone + row};
    bone.token |= kFromAddress;
    return bone;
}

void Dx9ShaderWriter::Declare(D3DDeclUsage usage, Dx9Register input, uint32_t index) {
    m_tokens.Add(kDcl);
    m_tokens.Add(0x80000000 | usage | index << 16);
    m_tokens.Add(DxTarget(input).token);
}

void Dx9ShaderWriter::Emit(Dx9Opcode opcode, DxTarget to, std::initializer_list<Dx9Source> from) {
    m_tokens.Add(opcode);
    m_tokens.Add(to.token);
    for (const Dx9Source& source : from) {
        EdCheck(bool(source));
        if (source.literal >= 0) m_literalUses.Add(m_tokens.Count(), uint32_t(source.literal));
        m_tokens.Add(source.token);
    }
}

// The literals lie behind the constants, four in a register, and are defined right after the version.
bool Dx9ShaderWriter::Finish() {
    m_tokens.Add(kEnd);
    m_literals.SetCount((m_literals.Count() + 3) & ~3u);
    uint32_t end = m_nextConstant + m_literals.Count() / 4;
    if (m_nextConstant > kDx9FirstBone || end > (m_usesBones ? kDx9FirstBone : kD3DVertexConstants)) return false;
    for (const auto& [place, literal] : m_literalUses) {
        constexpr uint32_t kModifiers = 0xFF000000;
        m_tokens[place] = (m_tokens[place] & kModifiers) | literal % 4 * 0x55 << 16 | (m_nextConstant + literal / 4);
    }
    uint32_t body = m_tokens.Count();
    for (uint32_t i = 0; i < m_literals.Count(); ++i) {
        if (i % 4 == 0) {
            m_tokens.Add(kDef);
            m_tokens.Add(DxTarget({Dx9Register::kConstant, m_nextConstant + i / 4}).token);
        }
        m_tokens.Add(std::bit_cast<uint32_t>(m_literals[i]));
    }
    std::rotate(m_tokens.begin() + 1, m_tokens.begin() + body, m_tokens.end());
    return true;
}
