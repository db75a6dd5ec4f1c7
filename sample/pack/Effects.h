// Compiles an effects file, which says how models look under an effect. Each line holds a keyword and its values; '#'
// begins a comment, and indentation is ignored.
//
//     effect 12 colored                  # its number. "colored": the model takes the colour that the game sets;
//                                        # "projected": generated coordinates are projected from the camera
//     effect 0x0C10                      # for models under effects 12 and 16 at once; the larger number comes last
//     stage modulate color 6080FF        # drawn over the model's materials: a blend mode, and a colour or picture
//     stage blend color 8080C0FF lit     # half transparent, and shaded by light; "tinted": in the model's colour
//     stage add picture 1300104 lit coordinates -2
//
//     replace 1200050 with 1200051       # a material file, and the one that replaces it. Its textures are
//     texture picture 1300104            # pictures that the effect brings along,
//     texture own 0                      # or textures of the replaced material
//     constant shine 1 0.5 0 1
//     animated shine 0                   # a constant that changes like the replaced material's first animated one
#pragma once

#include <string>

std::string EffectsCompile(const std::string& source);  // throws if a line is wrong
