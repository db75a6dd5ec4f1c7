// Compiles a material. Each line holds a keyword and its values; '#' begins a comment, and indentation is ignored.
//
//     textures 1
//     order opaque
//     stage modulate texture 0 color     # for devices that draw without shaders
//
//     technique high                     # the shader quality that it is for: high, medium or low
//     pass
//     blend srcalpha invsrcalpha
//     sampler 0 clamp linear             # texture 0 as s0 and t0; "clamp-v" still repeats horizontally
//     coordinates 0 transform 1          # the vertex's texture coordinates 0, changed by a transform of the model
//     coordinates normal world           # or a vector: eye, half, light, normal or position
//     vertex 1.1                         # optional: the game has a vertex shader that passes these coordinates on
//         m4x4 oPos, position, grWorldViewProj
//     pixel 2.0
//         texld r0, t0, s0
//         mov oC0, r0
//
// `include NAME` stands for lines that several materials share. sample/pack/Shader.h explains how shaders are written.
#pragma once

#include <functional>
#include <string>

using MaterialReadPart = std::function<std::string(const std::string& name)>;

std::string MaterialCompile(const std::string& source, const MaterialReadPart& readPart);  // throws if a line is wrong
