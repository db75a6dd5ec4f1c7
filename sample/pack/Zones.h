// Turns the text of what grows on a map into its zones layer, as servers deliver it. What is in [brackets] may be left
// out, and may come in any order.
//
//     growth meadow                    # a mix of plants, for zones to name
//         group 5 [density 1.2] [spread patches] [clear 60] [vary 0.2] [fade 2]
//                                      # plants of this radius. Below 9.6 they are grass, five at most to 96 x 96; each
//                                      # doubling doubles that square. spread: random, mottled, patches, small-patches,
//                                      # rows; clear: smaller plants keep this far away; vary: in size, up to 0.5;
//                                      # fade: over a short way (0) or a long one (2)
//         plant 1340001 [share 3] [picture 128 64] ...
//                                      # a model of the group, how often it is chosen, and for grass its picture's size
//                                      # where it grows, if not above the zone's height: anywhere, floats, below, deep
//                                      # on which ground: gentle, cliffs, barren, lush
//                                      # and: passable, tilts, tilts-a-little, shrinks
//         plant 1340007 shadow 200 90 400      # it shades the ground as an egg does: so wide, between these heights
//     zone meadow 7 0  0 0  900 0  900 700     # its seed (0 to 255), its height above the sea, and its corners
#pragma once

#include <map>

#include "sample/pack/Terrain.h"

struct ZonesLayer {
    std::string bytes;
    std::vector<uint32_t> models;               // the layer's list of files, by their numbers
    std::map<uint32_t, TerrainCaster> shadows;  // by model, around the origin
};
ZonesLayer ZonesCompile(const std::string& source);  // throws where a line makes no sense

// Where the game will plant what throws a shadow.
std::vector<TerrainCaster> ZonesFindShadows(const ZonesLayer& zones, const TerrainLayer& terrain);
