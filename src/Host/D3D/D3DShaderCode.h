// A compiled shader, taken apart and checked. Its words can come from any file: what is read here has only known
// instructions with all their operands, and registers that exist.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

enum class D3DRegister : uint8_t {
    kTemporary,
    kInput,
    kConstant,
    kTexture,  // of vertex shaders the address register
    kRaster,   // position, fog and point size
    kColorOut,
    kTextureOut,
    kTarget = 8,
    kDepth,
    kSampler,
};
constexpr D3DRegister kD3DAddress = D3DRegister::kTexture;

struct D3DOperand {
    D3DRegister kind;
    uint8_t modifier;   // of a source, of its value
    uint8_t selection;  // of a source, two bits for each component; of a destination, one: what is written
    int8_t relative;    // the component of a0 that is added to the index; -1: none
    uint16_t index;
    bool isSaturated;  // of a destination, as the next
    int8_t shift;      // a power of two to multiply with
};

enum D3DOpcode : uint16_t {
    kD3DOpMov = 1,
    kD3DOpAdd,
    kD3DOpSub,
    kD3DOpMad,
    kD3DOpMul,
    kD3DOpRcp,
    kD3DOpRsq,
    kD3DOpDp3,
    kD3DOpDp4,
    kD3DOpMin,
    kD3DOpMax,
    kD3DOpSlt,
    kD3DOpSge,
    kD3DOpExp,
    kD3DOpLog,
    kD3DOpLit,
    kD3DOpDst,
    kD3DOpLrp,
    kD3DOpFrc,
    kD3DOpM4x4,
    kD3DOpM4x3,
    kD3DOpM3x4,
    kD3DOpM3x3,
    kD3DOpM3x2,
    kD3DOpDcl = 31,
    kD3DOpPow,
    kD3DOpCrs,
    kD3DOpSgn,
    kD3DOpAbs,
    kD3DOpNrm,
    kD3DOpSinCos,
    kD3DOpMova = 46,
    kD3DOpTexCoord = 64,
    kD3DOpTexKill,
    kD3DOpTex,
    kD3DOpTexBem,
    kD3DOpTexBemL,
    kD3DOpTexReg2Ar,
    kD3DOpTexReg2Gb,
    kD3DOpTexM3x2Pad,
    kD3DOpTexM3x2Tex,
    kD3DOpTexM3x3Pad,
    kD3DOpTexM3x3Tex,
    kD3DOpTexM3x3Spec = 76,
    kD3DOpTexM3x3VSpec,
    kD3DOpExpP,
    kD3DOpLogP,
    kD3DOpCnd,
    kD3DOpDef,
    kD3DOpTexReg2Rgb,
    kD3DOpTexDp3Tex,
    kD3DOpTexDp3 = 85,
    kD3DOpTexM3x3,
    kD3DOpCmp = 88,
    kD3DOpBem,
    kD3DOpDp2Add,
};

struct D3DInstruction {
    D3DOpcode opcode;
    uint8_t sourceCount;
    bool isCoissued;             // reads its operands before the instruction above it writes
    bool isProjected, isBiased;  // of kD3DOpTex
    D3DOperand destination;
    D3DOperand sources[3];
    const char* text;  // what it computes; null: the shader's own writer knows
};

struct D3DDeclaration {  // of an input
    uint16_t index;
    uint8_t usage, usageIndex;
};

struct D3DDefinition {  // of a constant register
    uint16_t index;
    uint32_t values[4];  // the bits of floats
};

struct D3DShaderCode {
    bool isPixel;
    uint32_t version;  // 0x101 is 1.1
    std::vector<D3DDeclaration> declarations;
    std::vector<D3DDefinition> definitions;
    std::vector<D3DInstruction> instructions;
};

bool D3DReadShader(std::span<const uint32_t> words, D3DShaderCode& code);  // false: logged
