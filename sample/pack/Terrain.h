// Turns the text of a landscape into a map's terrain layer, as servers deliver it. Places are the world's x and y;
// heights count upward from the sea. Each line works on what those before it made.
//
//     sun 38                          # degrees above the western horizon
//     view 8                          # so many chunks around the viewer are drawn
//     shine 70 0.4                    # ground up to this height is wet, and mirrors so much
//     ground sand 1400002 8           # its name, its texture, its surface code. The first one lies everywhere;
//     ground grass 1400001 4          # where two meet, the later one is drawn over the earlier
//
//     seed 7                          # for the noise of the lines that follow
//     level 150
//     rough 60 2500                   # rolling land: how high and how long its waves are
//     hill -2000 3000 1800 600        # its middle, radius and height; a negative one makes a hollow
//     ridge 900 700 0 4000 2500 5000  # its half width and height, and the points that it goes through
//     coast 900 200 -9000 -2000 0 -3000 9000 -1500   # how wide the shore and how deep the sea is, right of the line
//                                     # beyond a shelf, on which one can wade
//     flat 500 0 700 180              # a square to build on: its middle, radius and height
//     block -960 -960 960 0 60        # x0, y0, x1, y1 and height, with steep sides: for a quay
//     path dirt 110 0 0 900 1500      # its ground and half width, and the points; it evens out what it crosses
//
//     cover sand below 45             # a ground, and where it lies: all that is named must hold
//     cover rock steeper 32 above 100 # degrees
//     cover marsh within 3000 -900 800 patches 40    # a disc with a frayed edge; so many percent of it
//     cover paving box 200 -300 800 300              # x0, y0, x1, y1
//
// The sample's grounds are in sample/content/grounds; test/Engine/Terrain/TerrainStage.h has a whole landscape.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Base/rtl/RtlMath.h"

// What stands on the ground and throws a shadow: an upright box, or an egg that fills it.
struct TerrainCaster {
    Vec2 place;
    Vec2 half;        // of its sides, before it is turned
    float low, high;  // above the ground at its place
    float angle = 0;  // counter-clockwise, in radians
    bool isRound = false;
};

struct TerrainLayer {
    std::string bytes;
    std::vector<uint32_t> textures;  // the layer's list of files, by their numbers

    // As the game will have them.
    float Altitude(Vec2 place) const;             // a z: negative above the sea
    const std::string& Ground(Vec2 place) const;  // its name

    Vec4 rect;
    uint32_t columns, rows;
    std::vector<float> altitudes;  // row by row from the north-west
    std::vector<uint8_t> types;
    std::vector<std::string> grounds;
};

// The rectangle is x0, y0, x1, y1, with sides that are multiples of 3072. Throws where the text is wrong.
TerrainLayer TerrainCompile(const std::string& source, const Vec4& rect, std::span<const TerrainCaster> casters = {});
