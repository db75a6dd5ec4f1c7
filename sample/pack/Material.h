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
//     sampler 0 clamp linear             # texture 0 as s0 and t0
//     vertex 1.1                         # left out, the game writes one: it puts out each `coordinates 0`
//         m4x4 oPos, position, grWorldViewProj
//     pixel 2.0
//         texld r0, t0, s0
//         mov oC0, r0
//
// sample/pack/Shader.h tells how shaders are written.
#pragma once

#include <string>

std::string MaterialCompile(const std::string& source);  // throws where a line makes no sense
