#include "Engine/Dx/DxShaderWriter.h"

#include <bit>

DxShaderWriter::DxShaderWriter(Array<uint32_t>& tokens) : m_tokens(tokens) {
    constexpr uint32_t kVersion = 0xFFFE0101;
    m_tokens.Clear();
    m_tokens.Reserve(512);
    m_tokens.Add(kVersion);
}

DxRegister DxShaderWriter::Take() {
    uint32_t number = uint32_t(std::countr_one(m_taken));
    EdCheck(number < 32);
    m_taken |= 1u << number;
    return {DxRegister::kTemporary, number};
}
void DxShaderWriter::Free(DxRegister temporary) {
    EdCheck(m_taken >> temporary.number & 1);
    m_taken &= ~(1u << temporary.number);
}

void DxShaderWriter::Emit(DxOpcode opcode, DxTarget to, std::initializer_list<DxSource> from) {
    m_tokens.Add(opcode);
    m_tokens.Add(to.token);
    for (const DxSource& source : from) {
        EdCheck(bool(source));
        m_tokens.Add(source.token);
    }
}

void DxShaderWriter::Normalize(DxRegister direction) {
    DxSource length = DxSource(direction).W();
    Emit(kDp3, {direction, kW}, {direction, direction});
    Emit(kRsq, {direction, kW}, {length});
    Emit(kMul, {direction, kXyz}, {direction, length});
}

void DxShaderWriter::End() { m_tokens.Add(0x0000FFFF); }

DxSource DxShaderWriter::FromAddress(uint32_t constant) {
    DxSource source = DxRegister{DxRegister::kConstant, constant};
    source.token |= 1u << 13;
    return source;
}
