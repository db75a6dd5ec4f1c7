// Writes the binary code of vertex shaders, instruction by instruction.
#pragma once

#include <initializer_list>

#include "Base/rtl/Array.h"

enum DxOpcode : uint32_t {
    kMov = 1,
    kAdd = 2,
    kMad = 4,
    kMul = 5,
    kRcp = 6,
    kRsq = 7,
    kDp3 = 8,
    kDp4 = 9,
    kMin = 10,
    kMax = 11,
    kSlt = 12,
    kM4x4 = 20,
    kM4x3 = 21,
    kM3x3 = 23,
    kDcl = 31,
    kDef = 81,
};

enum DxWriteMask : uint32_t { kX = 1, kY = 2, kZ = 4, kW = 8, kXy = 3, kZw = 12, kXyz = 7, kXyzw = 15 };

struct DxRegister {
    enum Kind : uint32_t {
        kTemporary = 0,
        kInput = 1,
        kConstant = 2,
        kAddress = 3,
        kRaster = 4,
        kColor = 5,
        kCoords = 6
    };
    Kind kind = kTemporary;
    uint32_t number = 0;
    // Returns the register as an operand in Direct3D's code.
    uint32_t Token() const { return 0x80000000 | uint32_t(kind) << 28 | number; }
};

// A register from which an instruction reads, with its sign and the order of its components.
struct DxSource {
    DxSource() = default;
    DxSource(DxRegister from) : token(from.Token() | 0xE4 << 16) {}  // components in their normal order
    explicit operator bool() const { return token != 0; }

    DxSource operator-() const {
        DxSource negated = *this;
        negated.token ^= 1u << 24;
        return negated;
    }
    DxSource Swizzled(uint32_t x, uint32_t y, uint32_t z, uint32_t w) const {
        DxSource other = *this;
        other.token = (token & ~0xFF0000u) | (x | y << 2 | z << 4 | w << 6) << 16;
        return other;
    }
    DxSource X() const { return Swizzled(0, 0, 0, 0); }
    DxSource Y() const { return Swizzled(1, 1, 1, 1); }
    DxSource Z() const { return Swizzled(2, 2, 2, 2); }
    DxSource W() const { return Swizzled(3, 3, 3, 3); }

    uint32_t token = 0;
    int32_t literal = -1;  // index of a literal, whose register Dx9ShaderWriter chooses at the end; -1: none
};

// A register that an instruction writes, and which of its components.
struct DxDestination {
    DxDestination(DxRegister to, uint32_t mask = kXyzw) : token(to.Token() | mask << 16) {}
    uint32_t token;
};

class DxShaderWriter {
public:
    explicit DxShaderWriter(Array<uint32_t>& tokens);

    DxRegister Take();  // takes a free temporary register
    void Free(DxRegister temporary);
    void MarkTaken(uint32_t temporaryBits) { m_taken |= temporaryBits; }  // a bit for each temporary

    void Emit(DxOpcode opcode, DxDestination to, std::initializer_list<DxSource> from);
    void Normalize(DxRegister direction);  // overwrites w
    // Attenuates a point light: it fades with the distance, and ends sharply at its range. Before the call, `toLight`.w
    // must be the reciprocal of the distance, and `amount`.x the light that would arrive without attenuation.
    // `lightPlace`.w is the light's strength, and `lightColor`.w its range.
    void Attenuate(DxRegister amount, DxRegister toLight, DxSource lightPlace, DxSource lightColor);
    // Combines two kinds of haze: one that grows with the distance, and one near the ground. The thicker one is used,
    // but near the viewer, both stay thin. `haze` is a scratch register whose w must be 1. `params` and `heightParams`
    // are those of DxHaze.
    void MixHazes(DxDestination out, DxRegister haze, DxSource distance, DxSource height, DxSource params,
                  DxSource heightParams);
    void End();

    static DxSource FromAddress(uint32_t constant);  // the register at `constant` plus the address register

protected:
    Array<uint32_t>& m_tokens;

private:
    uint32_t m_taken = 0;  // a bit for each temporary
};
