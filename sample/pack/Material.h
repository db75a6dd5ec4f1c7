// Turns the text of a material into the file that the game reads. A line holds a word and what belongs to it; '#'
// begins a comment, and indentation is for people.
//
//     textures 1
//     order opaque
//     stage modulate texture 0 color     # for devices that draw without shaders
//
//     technique high                     # high, medium or low: the shader quality it is for
//     pass
//     blend srcalpha invsrcalpha
//     sampler 0 clamp linear             # texture 0 as s0 and t0; "clamp-v" still repeats across
//     coordinates 0 transform 1          # a set of the vertex, moved by a transform of the model
//     coordinates normal world           # or a vector: eye, half, light, normal or position
//     vertex 1.1                         # left out, the game writes one that puts out these coordinates
//         m4x4 oPos, position, grWorldViewProj
//     pixel 2.0
//         texld r0, t0, s0
//         mov oC0, r0
//
// `include NAME` stands for lines that materials share. sample/pack/Shader.h tells how shaders are written.
#pragma once

#include <functional>
#include <string>

using MaterialReadPart = std::function<std::string(const std::string& name)>;

std::string MaterialCompile(const std::string& source, const MaterialReadPart& readPart);  // throws where it is wrong
