// Writes the shaders for vertices that have none of their own (D3DFixedVertices.h).
#include "Host/D3D/D3DFixedVertices.h"
#include "Host/D3D/D3DShaderWriter.h"

namespace {

std::string Constant(uint32_t index) { return "c[" + std::to_string(index) + "]"; }

// Writes the product of a vector and a matrix, which has a constant register for each of its columns.
std::string Product(const char* vector, uint32_t firstRegister, int columns) {
    std::string text;
    for (int i = 0; i < columns; ++i)
        text += D3DFill(i ? ", dot($0, $1)" : "dot($0, $1)", {vector, Constant(firstRegister + uint32_t(i))});
    return text;
}

// Writes the sum of all lights. Missing normals are 0, so such vertices only get ambient light. `seen` is the vertex's
// position relative to the viewer, and $0 to $2 are the light's registers (kD3DFixedLights).
std::string WriteLights(const D3DFixedKey& key) {
    std::string text = "    vec3 light = " + Constant(kD3DFixedAmbient) + ".rgb, way;\n    float far, strength;\n";
    for (uint32_t i = 0; i < key.directionalLights + key.pointLights; ++i) {
        uint32_t first = kD3DFixedLights + i * kD3DFixedLightSize;
        const char* form = i < key.directionalLights
                               ? "    light += max(dot(normal, $0.xyz), 0.0) * $1.rgb + $2.rgb;\n"
                               : "    way = $0.xyz - seen.xyz;\n"
                                 "    far = length(way);\n"
                                 "    strength = far > $0.w ? 0.0 : 1.0 / max($1.w + $2.w * far, 1e-6);\n"
                                 "    light += strength * (max(dot(normal, way) / max(far, 1e-6), 0.0) * $1.rgb + "
                                 "$2.rgb);\n";
        text += D3DFill(form, {Constant(first), Constant(first + 1), Constant(first + 2)});
    }
    return text + "    oD0 = vec4(light, 1.0);\n";
}

std::string WriteStage(const D3DFixedKey::Stage& stage, uint32_t index) {
    // These comparisons aren't for equality, because the lowest bits may also name a set of coordinates.
    std::string source;
    if (stage.source >= D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR) {
        source = "vec4(reflect(seen.xyz * inversesqrt(max(dot(seen.xyz, seen.xyz), 1e-37)), normal), 1.0)";
    } else if (stage.source >= D3DTSS_TCI_CAMERASPACEPOSITION) {
        source = "seen";
    } else if (stage.source >= D3DTSS_TCI_CAMERASPACENORMAL) {
        source = "vec4(normal, 1.0)";
    } else {
        // The vertex has two coordinates. A transform then has its translation in the third row, so the third is 1.
        const char* form = stage.transformedCount ? "vec4(v$0.xy, 1.0, 0.0)" : "vec4(v$0.xy, 0.0, 1.0)";
        source = D3DFill(form, {std::to_string(kD3DTexture0 + stage.source % kD3DStages)});
    }
    std::string text = "    coords = " + source + ";\n";
    if (stage.transformedCount)
        text += "    coords = vec4(" + Product("coords", kD3DFixedTextures + 3 * index, 3) + ", 1.0);\n";
    // The pixel shader divides by the last coordinate, which it expects in w.
    if (stage.isProjected && stage.transformedCount)
        text += stage.transformedCount == 2 ? "    coords.w = coords.y;\n" : "    coords.w = coords.z;\n";
    return text + D3DFill("    oT$0 = coords;\n", {std::to_string(index)});
}

}  // namespace

D3DShaderText D3DWriteFixedVertices(const D3DFixedKey& key) {
    uint32_t constantCount = kD3DFixedLights + kD3DFixedLightSize * (key.directionalLights + key.pointLights);
    std::string text = std::string(kD3DShaderStart) + "uniform vec4 c[" + std::to_string(constantCount) + "];\n";
    for (uint32_t i = 0; i < kD3DAttributes; ++i)
        text += D3DFill("layout(location = $0) in vec4 v$0;\n", {std::to_string(i)});
    text += kD3DVertexStart;
    // v0 is the position, v2 the normal, and v5 the colour.
    text += "    oPos = vec4(" + Product("v0", kD3DFixedToScreen, 4) + ");\n";
    text += "    vec4 seen = vec4(" + Product("v0", kD3DFixedToViewer, 3) + ", 1.0), coords;\n";
    text += "    vec3 normal = vec3(" + Product("vec4(v2.xyz, 0.0)", kD3DFixedNormals, 3) + ");\n";
    if (key.isNormalized) text += "    normal *= inversesqrt(max(dot(normal, normal), 1e-37));\n";
    text += key.isLit ? WriteLights(key) : "    oD0 = v5;\n";
    for (uint32_t i = 0; i < key.stageCount; ++i) text += WriteStage(key.stages[i], i);
    if (key.hasFog) text += D3DFill("    oFog.x = seen.z * $0.x + $0.y;\n", {Constant(kD3DFixedFog)});
    return {text + kD3DVertexEnd, constantCount};
}

D3DShaderText D3DWriteVerticesInPixels() {
    // settings[3] is the viewport, v0 the position in pixels with the reciprocal of w, v5 the colour, and v7 the
    // texture coordinates.
    constexpr char kBody[] =
        "    vec2 place = (v0.xy - settings[3].xy) / settings[3].zw * 2.0 - 1.0;\n"
        "    oPos = vec4(place.x, -place.y, v0.z, 1.0) / (v0.w == 0.0 ? 1.0 : v0.w);\n"
        "    oD0 = v5;\n"
        "    oT0.xy = v7.xy;\n";
    return {std::string(kD3DShaderStart) +
                "layout(location = 0) in vec4 v0;\n"
                "layout(location = 5) in vec4 v5;\n"
                "layout(location = 7) in vec4 v7;\n" +
                kD3DVertexStart + kBody + kD3DVertexEnd,
            0};
}
