// Compiles the plants of a map into its zones layer, as servers deliver it. Parts in [brackets] are optional and may
// come in any order.
//
//     growth meadow                    # a mix of plants, which zones refer to by this name
//         group 5 [density 1.2] [spread patches] [clear 60] [vary 0.2] [fade 2]
//                                      # plants of this radius. Below 9.6 they are grass: at most five in a square
//                                      # of 96 x 96. Each doubling of the radius doubles that square.
//                                      # spread: random, mottled, patches, small-patches, rows;
//                                      # clear: smaller plants keep this distance; vary: the size, by up to 0.5;
//                                      # fade: over a short distance (0) or a long one (2)
//         plant 1340001 [share 3] [picture 128 64] ...
//                                      # a model, how often it is chosen, and for grass the size of its picture.
//                                      # It grows above the zone's height, or: anywhere, floats, below, deep.
//                                      # It may need one kind of ground: gentle, cliffs, barren, lush.
//                                      # Also: passable, tilts, tilts-a-little, shrinks
//         plant 1340007 shadow 200 90 400      # throws an ellipsoid's shadow: its width, and the heights of its ends
//     zone meadow 7 0  0 0  900 0  900 700     # its seed (0 to 255), its height above the sea, and its corners
#pragma once

#include <map>

#include "sample/pack/Terrain.h"

struct ZonesLayer {
    std::string bytes;
    std::vector<uint32_t> models;                     // the numbers of the files that the layer refers to
    std::map<uint32_t, TerrainShadowCaster> shadows;  // by model: the shadow of a plant at the origin
};
ZonesLayer ZonesCompile(const std::string& source);  // throws if a line is wrong

// Returns the shadows of the plants, in the places where the game will plant them.
std::vector<TerrainShadowCaster> ZonesFindShadows(const ZonesLayer& zones, const TerrainLayer& terrain);
