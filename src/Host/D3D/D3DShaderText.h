// Generates GLSL shaders: from Direct3D's compiled shaders, and from the texture stages of materials without shaders.
//
// Every vertex shader sets color0, color1, texture0 to texture7 and fog. These are the inputs of every pixel shader.
#pragma once

#include <string>

#include "Host/D3D/D3DShaderCode.h"
#include "Host/D3D/D3DTypes.h"

// Indices in the uniform array "settings", which shaders read besides their own constants. The shaders' texts contain
// these numbers.
enum D3DSetting : uint32_t {
    kD3DPixelSetting = 0,     // x, y: the offset to OpenGL's pixel centres; z: depth bias; w: alpha reference, 0 to 255
    kD3DFactorSetting = 1,    // the colour D3DRS_TEXTUREFACTOR
    kD3DFogSetting = 2,       // the fog's colour
    kD3DViewportSetting = 3,  // x, y, width, height
    kD3DBumpSetting = 4,      // the first of the bump matrices, one for each stage
    kD3DSettings = kD3DBumpSetting + kD3DStages,
};

enum class D3DTextureKind : uint8_t { kNone, kFlat, kCube };

// Everything that a pixel shader's text depends on, besides the shader's code.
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
    uint32_t constantCount;  // the length of the uniform array "c", or "p" in pixel shaders
};

D3DShaderText D3DWriteVertexShader(const D3DShaderCode& code);
D3DShaderText D3DWritePixelShader(const D3DShaderCode& code, const D3DPixelKey& key);
D3DShaderText D3DWriteStages(const D3DPixelKey& key);
D3DShaderText D3DWriteVerticesInPixels();  // for vertices whose positions are already in pixels
