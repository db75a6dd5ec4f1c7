// Writes the words of a vertex shader: instructions, registers, and the constants that they read.
#pragma once

#include <initializer_list>

#include "Engine/Dx9/Dx9ShaderGen.h"

enum Dx9Opcode : uint32_t {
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

enum Dx9WriteMask : uint32_t { kX = 1, kY = 2, kZ = 4, kW = 8, kXy = 3, kZw = 12, kXyz = 7, kXyzw = 15 };

struct Dx9Register {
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
    uint32_t Token() const { return 0x80000000 | uint32_t(kind) << 28 | number; }
};

// A register as it is read.
struct Dx9Source {
    Dx9Source() = default;
    Dx9Source(Dx9Register from) : token(from.Token() | 0xE4 << 16) {}  // components in their own order
    explicit operator bool() const { return token != 0; }

    Dx9Source operator-() const {
        Dx9Source negated = *this;
        negated.token ^= 1u << 24;
        return negated;
    }
    Dx9Source Swizzled(uint32_t x, uint32_t y, uint32_t z, uint32_t w) const {
        Dx9Source other = *this;
        other.token = (token & ~0xFF0000u) | (x | y << 2 | z << 4 | w << 6) << 16;
        return other;
    }
    Dx9Source X() const { return Swizzled(0, 0, 0, 0); }
    Dx9Source Y() const { return Swizzled(1, 1, 1, 1); }
    Dx9Source Z() const { return Swizzled(2, 2, 2, 2); }
    Dx9Source W() const { return Swizzled(3, 3, 3, 3); }

    uint32_t token = 0;
    int32_t literal = -1;  // its number; the register is found in the end
};

struct DxTarget {
    DxTarget(Dx9Register to, uint32_t mask = kXyzw) : token(to.Token() | mask << 16) {}
    uint32_t token;
};

class Dx9ShaderWriter {
public:
    Dx9ShaderWriter(Array<uint32_t>& tokens, Array<Dx9Constant>& constants, uint32_t boneCapacity);

    Dx9Register Take();  // a temporary
    void Free(Dx9Register temporary);

    // Constants get their registers in the order in which they are first asked for.
    Dx9Source Constant(uint32_t id, uint32_t count = 1, uint32_t row = 0);
    Dx9Source Literal(float value);
    Dx9Source BoneRow(uint32_t row);  // of the matrix that the address register points to

    void Declare(D3DDeclUsage usage, Dx9Register input, uint32_t index = 0);
    void Emit(Dx9Opcode opcode, DxTarget to, std::initializer_list<Dx9Source> from);
    bool Finish();  // false: too many constants

private:
    struct LiteralUse {
        uint32_t place, literal;
    };
    Array<uint32_t>& m_tokens;
    Array<Dx9Constant>& m_constants;
    uint32_t m_boneCapacity;
    bool m_usesBones = false;
    uint32_t m_nextConstant = 0;
    Array<float> m_literals;
    Array<LiteralUse> m_literalUses;
    uint32_t m_taken = 0;  // a bit for each temporary
};
