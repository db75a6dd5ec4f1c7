// Turns the text of an effects file into the file that the game reads. A line holds a word and what belongs to it; '#'
// begins a comment, and indentation is for people.
//
//     effect 12 colored                  # its number. "colored": the model takes the colour that the game gives it;
//                                        # "projected": stages that ask for it lie as the camera sees them
//     effect 0x0C10                      # 16 and 12 together, the larger one last
//     stage modulate color 6080FF        # what is laid over the materials of a model, and how
//     stage blend color 8080C0FF lit     # by half; light falls on it. "tinted": it has the model's colour
//     stage add picture 1300104 lit coordinates -2
//
//     replace 1200050 with 1200051       # a material file and what stands in for it, with
//     texture picture 1300104            # its textures: the effect's,
//     texture own 0                      # or those that the material had
//     constant shine 1 0.5 0 1
//     animated shine 0                   # a constant that the model moves: its first
#pragma once

#include <string>

std::string EffectsCompile(const std::string& source);  // throws where a line makes no sense
