// Compiles a landscape into a map's terrain layer, as servers deliver it. Places are the world's x and y; heights count
// upwards from the sea. Each line changes what the lines before it made.
//
//     sun 38                          # degrees above the western horizon
//     view 8                          # how many chunks around the viewer are drawn
//     shine 70 0.4                    # ground up to this height is wet, and reflects this much
//     ground sand 1400002 16          # its name, texture and surface code. The first ground covers everything.
//     ground grass 1400001 4          # Where two meet, the later one is drawn over the earlier
//
//     seed 7                          # for the noise of the following lines
//     level 150
//     rough 60 2500                   # rolling land: the height and length of its waves
//     hill -2000 3000 1800 600        # its centre, radius and height; a negative height makes a hollow
//     ridge 900 700 0 4000 2500 5000  # half its width, its height, and the points that it connects
//     coast 900 200 -9000 -2000 0 -3000 9000 -1500   # the width of the shore, the depth of the sea, and the shoreline.
//                                     # The sea is on its right, and begins with a shelf on which people can wade
//     flat 500 0 700 180              # a level place to build on: its centre, radius and height
//     block -960 -960 960 0 60        # x0, y0, x1, y1 and height, with steep sides: for a quay
//     path dirt 110 0 0 900 1500      # its ground, half its width, and its points; it levels the land that it crosses
//
//     cover sand below 45             # a ground, and the conditions under which it covers the land
//     cover rock steeper 32 above 100 # degrees
//     cover marsh within 3000 -900 800 patches 40    # a disc with a frayed edge, and 40 percent of it
//     cover paving box 200 -300 800 300              # x0, y0, x1, y1
//
// The sample's grounds are in sample/content/grounds; test/Engine/Terrain/TerrainStage.h has a whole landscape.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "Base/rtl/RtlMath.h"

// The shape of something that throws a shadow on the ground: an upright box, or an ellipsoid that fills it.
struct TerrainShadowCaster {
    Vec2 place;
    Vec2 half;        // half the lengths of the sides, before the shape is rotated
    float low, high;  // above the ground at `place`
    float angle = 0;  // counter-clockwise, in radians
    bool isRound = false;
};

struct TerrainLayer {
    std::string bytes;
    std::vector<uint32_t> textures;  // the numbers of the files that the layer refers to

    // The ground as the game will see it.
    float GroundZ(Vec2 place) const;  // counts downwards: negative above the sea
    const std::string& GroundName(Vec2 place) const;

    Vec4 rect;
    // The grid of samples, one for each cell, row by row from the north-west.
    uint32_t columns, rows;
    std::vector<float> sampleZ;
    std::vector<uint8_t> types;  // indices in `grounds`
    std::vector<std::string> grounds;
};

// Compiles the landscape in `rect`: x0, y0, x1, y1, with sides that are multiples of 3072. Throws if a line is wrong.
TerrainLayer TerrainCompile(const std::string& source, const Vec4& rect,
                            std::span<const TerrainShadowCaster> casters = {});
