// Turns the text of a model into the file that the game reads. A line holds a word and what belongs to it; '#' begins a
// comment, and indentation is for people. Lengths are those of the world, in which a person is 72 high; x goes to the
// right, y forward, and z up. Colours are RRGGBB, angles degrees, times seconds.
//
//     material wood 1300101                 # a picture's number; and any of: two-sided, glowing, clear, unlit
//     material spark 1300104 glowing
//     colors spark 0 FFE0A0 0.6 C02000      # how it changes over the time of the sequence, or of a particle's life
//
//     bone post 0 0 0                       # where it turns
//     bone lamp 0 0 60 post                 # ... and on which bone it hangs
//     link 0x8EBF lamp 0 0 50               # other models can hang here
//     light lamp FFC080 1.5 200             # its brightness, and how far it reaches
//
//     use wood post                         # what comes next is made of this, and moves with these bones
//     box 0 0 0 6 6 60                      # the middle of its foot; width, depth and height
//     lathe 0 0 60 8 0 0 5 0 5 9 0 12       # its foot and its sides; then the radius and the height of each ring
//     ball 0 0 66 4                         # its lowest point and its radius
//     face -9 0 0 9 0 0 9 0 40 -9 0 40      # corners, against the clock as seen from the front
//
//     cloth wood post 0 4 60 40 50 8 10     # the middle of its upper edge; width and height, in so many squares
//                                           # of a material that isn't two-sided: cloth has a back of its own
//     particles spark size 2 life 0.4 1 rise 60 drag 0.5
//     emitter sphere lamp 0 0 64 every 0.05 radius 0 2 speed 0 0 20 random 0 9
//
//     sequence 0x8985FC36 2                 # its number and its length
//     turn lamp 0 0 0 0                     # the time, and the angles around x, y and z
//     turn lamp 1 10 0 0
//     move lamp 0.5 0 0 2
#pragma once

#include "sample/pack/ModelFile.h"

std::string ModelCompile(const std::string& source);  // throws where a line makes no sense
ModelRecords ModelParse(const std::string& source);
