// Generates GLSL shaders, from the compiled shaders of Direct3D, and from the texture stages of materials without
// shaders.
//
// Every vertex shader sets color0, color1, texture0 to texture7 and fog. These are the inputs of every pixel shader.
#pragma once

#include <string>

#include "Host/D3D/D3DShaderCode.h"
#include "Host/D3D/D3DTypes.h"

// Indices in the uniform array "settings". Shaders read this array in addition to their own constants.
enum D3DSetting : uint32_t {
    kD3DPixelSetting,     // x, y: the offset to OpenGL's pixel centres; z: depth bias; w: alpha reference, 0 to 255
    kD3DFactorSetting,    // the colour D3DRS_TEXTUREFACTOR
    kD3DFogSetting,       // the colour of the fog
    kD3DViewportSetting,  // the viewport: x, y, width, height
    kD3DBumpSetting,      // the first of the bump matrices, one for each stage
    kD3DSettings = kD3DBumpSetting + kD3DStages,
};

enum class D3DTextureKind : uint8_t { kNone, kFlat, kCube };

// Everything on which the text of a pixel shader depends, in addition to the shader's code.
struct D3DPixelKey {
    bool operator==(const D3DPixelKey&) const = default;

    struct Stage {
        bool operator==(const Stage&) const = default;

        D3DTextureKind texture;
        bool isProjected;
        // The members below are only used without a pixel shader.
        uint8_t colorOp, colorArg1, colorArg2;
        uint8_t alphaOp, alphaArg1, alphaArg2;
    };
    Stage stages[kD3DStages];
    uint8_t alphaFunction;  // a D3DCompare
    bool hasFog;
};

struct D3DShaderText {
    std::string text;
    uint32_t constantCount;  // the length of the uniform array "c" or, in pixel shaders, "p"
};

D3DShaderText D3DWriteVertexShader(const D3DShaderCode& code);
D3DShaderText D3DWritePixelShader(const D3DShaderCode& code, const D3DPixelKey& key);
D3DShaderText D3DWriteStages(const D3DPixelKey& key);
D3DShaderText D3DWritePixelVertices();  // writes the shader for vertices whose positions are already in pixels
