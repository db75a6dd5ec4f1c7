// Shaders in OpenGL's language, written from Direct3D's: from compiled shaders, and from the texture stages that
// materials without shaders are drawn with.
//
// A vertex shader's results are the inputs color0, color1, texture0 to texture7 and fog of every pixel shader.
#pragma once

#include <string>

#include "Host/D3D/D3DShaderCode.h"
#include "Host/D3D/D3DTypes.h"

// What shaders read besides their own constants: the registers of the uniform "settings".
enum D3DSetting : uint32_t {
    kD3DPixelSetting,  // x, y: the step to OpenGL's pixel centres; z: depth bias; w: alpha reference, 0 to 255
    kD3DFactorSetting,
    kD3DFogSetting,
    kD3DViewportSetting,  // x, y, width, height
    kD3DBumpSetting,      // and the following: a matrix for each stage
    kD3DSettings = kD3DBumpSetting + kD3DStages,
};

enum class D3DTextureKind : uint8_t { kNone, kFlat, kCube };

// All that a pixel shader's text depends on besides its code.
struct D3DPixelKey {
    bool operator==(const D3DPixelKey&) const = default;

    struct Stage {
        bool operator==(const Stage&) const = default;

        D3DTextureKind texture;
        bool isProjected;
        uint8_t colorOp, colorArg1, colorArg2;  // without a shader, as the next three
        uint8_t alphaOp, alphaArg1, alphaArg2;
    };
    Stage stages[kD3DStages];
    uint8_t alphaFunction;  // a D3DCompare
    bool hasFog;
};

struct D3DShaderText {
    std::string text;
    uint32_t constantCount;  // registers that it reads: the uniform "c", of pixel shaders "p"
};

D3DShaderText D3DWriteVertexShader(const D3DShaderCode& code);
D3DShaderText D3DWritePixelShader(const D3DShaderCode& code, const D3DPixelKey& key);
D3DShaderText D3DWriteStages(const D3DPixelKey& key);
D3DShaderText D3DWritePixelVertices();  // for vertices that are already in pixels
