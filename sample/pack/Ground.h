// Paints the texture of one kind of ground: four pictures of a terrain's cell that all fit beside each other, also when
// turned round. Each line paints over those before it. Its first number is how many of its things lie along a cell's
// side; sizes are shares of the room that each then has. Two colours are the range that single things have.
//
//     fill 4A6428
//     clouds 4 7A9440 60                 # soft stains of a colour, so many percent opaque at most
//     blades 30 3A5420 90A850 2.5 0.2    # their length and width
//     pebbles 12 706860 A09888 0.3 25    # their radius; so many percent of the places have one
//     slabs 3 807870 A09888 0.05 0.3     # the width of the joints, through which the lines before show; how irregular
//     cracks 3 302820 0.02 50            # their width, and how dark in percent
//     grain 56 12                        # brighter and darker by so many percent
//     edge 0.3 0.5                       # where it ends on another ground: how soft and how frayed
#pragma once

#include <string>

std::string GroundCompile(const std::string& source);  // throws where it is wrong
