// Paints the texture of one kind of ground: four pictures of a terrain cell, which fit beside each other in any order
// and also turned by 180°. Each line paints over the lines before it. The first number of a line says how many of its
// features, such as pebbles, fit along a cell's side. Other sizes are fractions of the space that each feature has. Of
// two colours, each feature gets a random mixture.
//
//     fill 4A6428
//     clouds 4 7A9440 60                 # soft stains of a colour, and their highest opacity in percent
//     blades 30 3A5420 90A850 2.5 0.2    # their length and width
//     pebbles 12 706860 A09888 0.3 25    # their radius, and how many percent of the places have one
//     slabs 3 807870 A09888 0.05 0.3     # the width of the joints, which show the lines before; how irregular they are
//     cracks 3 302820 0.02 50            # their width, and how dark they are in percent
//     grain 56 12                        # varies the brightness by this many percent
//     edge 0.3 0.5                       # the border to other grounds: how soft and how frayed it is
#pragma once

#include <string>

std::string GroundCompileTexture(const std::string& source);  // throws if a line is wrong
