// Writes pixel shaders from texture stages, for materials without shaders (D3DShaderText.h).
#include "Host/D3D/D3DShaderWriter.h"

namespace {

// What each D3DTextureOp computes from its arguments $0 and $1. Null: it doesn't exist, or has more than two arguments.
// The two rows for bump maps only apply to the alpha, because D3DWriteStages treats their colours itself.
constexpr const char* kOperations[] = {
    nullptr,
    nullptr,          // D3DTOP_DISABLE
    "$0",             // D3DTOP_SELECTARG1
    "$1",             // D3DTOP_SELECTARG2
    "$0 * $1",        // D3DTOP_MODULATE
    "$0 * $1 * 2.0",  // D3DTOP_MODULATE2X
    "$0 * $1 * 4.0",
    "$0 + $1",  // D3DTOP_ADD
    "$0 + $1 - 0.5",
    "($0 + $1 - 0.5) * 2.0",
    "$0 - $1",
    "$0 + $1 - $0 * $1",  // D3DTOP_ADDSMOOTH
    "mix($1, $0, color0.a)",
    "mix($1, $0, texel.a)",  // D3DTOP_BLENDTEXTUREALPHA
    "mix($1, $0, settings[1].a)",
    "$0 + $1 * (1.0 - texel.a)",  // D3DTOP_BLENDTEXTUREALPHAPM
    "mix($1, $0, current.a)",     // D3DTOP_BLENDCURRENTALPHA
    nullptr,
    "$0 + $0.a * $1",  // D3DTOP_MODULATEALPHA_ADDCOLOR
    "$0 * $1 + $0.a",
    "$0 + (1.0 - $0.a) * $1",
    "(1.0 - $0) * $1 + $0.a",
    "current",                                      // D3DTOP_BUMPENVMAP
    "current",                                      // D3DTOP_BUMPENVMAPLUMINANCE
    "vec4(4.0 * dot($0.rgb - 0.5, $1.rgb - 0.5))",  // D3DTOP_DOTPRODUCT3
};

// Indexed by D3DTextureArg, which has no name for the last one, the second colour.
constexpr const char* kArguments[] = {"color0", "current", "texel", "settings[1]", "color1"};

std::string WriteArgument(uint8_t argument) {
    constexpr uint8_t kKindMask = 0xF;
    uint32_t kind = argument & kKindMask;
    if (kind >= std::size(kArguments)) kind = D3DTA_CURRENT;
    std::string text = kArguments[kind];
    if (argument & D3DTA_ALPHAREPLICATE) text += ".aaaa";
    return argument & D3DTA_COMPLEMENT ? "(1.0 - " + text + ")" : text;
}

std::string WriteOperation(uint8_t operation, uint8_t argument1, uint8_t argument2) {
    const char* text = operation < std::size(kOperations) ? kOperations[operation] : nullptr;
    if (!text) text = kOperations[D3DTOP_MODULATE];
    return D3DFill(text, {WriteArgument(argument1), WriteArgument(argument2)});
}

}  // namespace

D3DShaderText D3DWriteStages(const D3DPixelKey& key) {
    std::string text = D3DWritePixelStart(key) +
                       "void main() {\n"
                       "    vec4 current = color0, texel, color;\n"
                       "    vec3 bump = vec3(0.0);\n";
    for (uint32_t i = 0; i < kD3DStages && key.stages[i].colorOp != D3DTOP_DISABLE; ++i) {
        const D3DPixelKey::Stage& stage = key.stages[i];
        std::string number = std::to_string(i);
        const char* coordinates = stage.isProjected ? "(texture$0.xyz / texture$0.w + bump)" : "(texture$0.xyz + bump)";
        text += "    texel = " + D3DWriteSample(key, i, D3DFill(coordinates, {number}), "vec4(1.0)") + ";\n";
        if (stage.colorOp == D3DTOP_BUMPENVMAP || stage.colorOp == D3DTOP_BUMPENVMAPLUMINANCE) {
            // A bump map only shifts the texture coordinates of the next stage.
            text += D3DFill("    bump = vec3(Bump($0, texel.xy), 0.0);\n", {number});
            continue;
        }
        text += "    bump = vec3(0.0);\n";
        text += "    color = " + WriteOperation(stage.colorOp, stage.colorArg1, stage.colorArg2) + ";\n";
        const bool hasOwnAlpha =
            stage.alphaOp != stage.colorOp || stage.alphaArg1 != stage.colorArg1 || stage.alphaArg2 != stage.colorArg2;
        if (stage.alphaOp == D3DTOP_DISABLE)
            text += "    color.a = current.a;\n";
        else if (hasOwnAlpha)
            text += "    color.a = (" + WriteOperation(stage.alphaOp, stage.alphaArg1, stage.alphaArg2) + ").a;\n";
        text += "    current = clamp(color, 0.0, 1.0);\n";
    }
    return {text + D3DWritePixelEnd(key, "current"), 0};
}
