#include "Engine/Dx/DxShaderWriter.h"

#include <bit>

DxShaderWriter::DxShaderWriter(Array<uint32_t>& tokens) : m_tokens(tokens) {
    constexpr uint32_t kVersion = 0xFFFE0101;  // vertex shader 1.1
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

void DxShaderWriter::Emit(DxOpcode opcode, DxDestination to, std::initializer_list<DxSource> from) {
    m_tokens.Add(opcode);
    m_tokens.Add(to.token);
    for (const DxSource& source : from) {
        EdCheck(bool(source));
        m_tokens.Add(source.token);
    }
}

void DxShaderWriter::Normalize(DxRegister direction) {
    DxSource w = DxSource(direction).W();
    Emit(kDp3, {direction, kW}, {direction, direction});
    Emit(kRsq, {direction, kW}, {w});  // w is now the reciprocal of the length
    Emit(kMul, {direction, kXyz}, {direction, w});
}

void DxShaderWriter::Attenuate(DxRegister amount, DxRegister toLight, DxSource lightPlace, DxSource lightColor) {
    DxSource w = DxSource(toLight).W(), x = DxSource(amount).X();
    DxRegister isNear = Take();
    Emit(kMul, {amount, kX}, {x, w});
    Emit(kRcp, {toLight, kW}, {w});  // w is now the distance
    Emit(kMul, {amount, kX}, {x, lightPlace.W()});
    Emit(kSlt, {isNear, kX}, {w, lightColor.W()});
    Emit(kMul, {amount, kX}, {x, DxSource(isNear).X()});
    Free(isNear);
}

void DxShaderWriter::MixHazes(DxDestination out, DxRegister haze, DxSource distance, DxSource height, DxSource params,
                              DxSource heightParams) {
    DxSource h = haze;  // x, y and z: how clear the view is, from 0 (only haze) to 1
    Emit(kMad, {haze, kX}, {-distance, params.Z(), params.W()});
    Emit(kMad, {haze, kY}, {-height, heightParams.Z(), heightParams.W()});
    Emit(kMad, {haze, kZ}, {-distance, heightParams.Y(), h.W()});
    Emit(kMin, {haze, kX}, {h.X(), h.Y()});
    Emit(kMax, out, {h.X(), h.Z()});
}

void DxShaderWriter::End() {
    constexpr uint32_t kEnd = 0x0000FFFF;
    m_tokens.Add(kEnd);
}

DxSource DxShaderWriter::FromAddress(uint32_t constant) {
    constexpr uint32_t kRelative = 1u << 13;
    DxSource source = DxRegister{DxRegister::kConstant, constant};
    source.token |= kRelative;
    return source;
}
