// Reads and checks compiled Direct3D shaders. They can come from any file, so a shader is accepted only if all its
// instructions are known and complete, and its registers exist.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

enum class D3DRegister : uint8_t {
    kTemporary,
    kInput,
    kConstant,
    kTexture,  // in vertex shaders, the address register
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
    uint8_t modifier;   // sources only: how to change the value, such as its sign
    uint8_t selection;  // a source's swizzle, two bits per component; a destination's write mask
    int8_t relative;    // the component of a0 that is added to the index; -1: none
    uint16_t index;
    bool isSaturated;  // destinations only: clamp the result to 0 to 1
    int8_t shift;      // destinations only: multiply the result by 2 to this power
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
    // Runs together with the previous instruction: reads its operands before that one writes its result.
    bool isCoissued;
    bool isProjected, hasLevelBias;  // kD3DOpTex only
    D3DOperand destination;
    D3DOperand sources[3];
    const char* text;  // the GLSL code for the instruction; null: D3DPixelText.cpp writes the code
};

struct D3DDeclaration {  // declares an input
    uint16_t index;
    uint8_t usage, usageIndex;
};

struct D3DDefinition {  // sets a constant register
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

bool D3DReadShader(std::span<const uint32_t> words, D3DShaderCode& code);  // false: invalid, which is logged
