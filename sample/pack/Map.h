// Turns the text of a map into the file that servers deliver. A line holds a word and what belongs to it; '#' begins a
// comment, and indentation is for people. x goes east and y north; a person is 72 high and runs 288 in a second.
// Heights count upward, from the ground where something stands on it, else from the sea. Colours are RRGGBB, bearings
// degrees clockwise from north. What is in [brackets] may be left out, and may come in any order.
//
//     area -6144 -6144 6144 6144           # x0, y0, x1, y1: multiples of 3072
//     include isles                        # the lines of isles.txt of this folder
//     level 150                            # ... and all other lines of a landscape, as Terrain.h tells them. Its
//     sun 38                               # sun is the weather's, too
//
// Props. A model gets a name, and tells what shadow it throws on the ground: the sides of a box or of an egg, and
// between which heights. What follows that holds for all its props, unless they say otherwise.
//
//     model house 1310001 [shadow box 300 240 0 260] [shadow round 200 200 90 380] [scale 1.2] ...
//     model lantern 1300002 lamp 62 FFB060 1.5 60 400      # it gives light from this height, as the lamps below do
//     prop house 500 -200 [facing 90] [scale 1.2] [lift 4] [at 130] [lean 5 0] [id 7] [texture 1310101]
//                                          # lift: above the ground; at: above the sea; lean: forward and to the side;
//                                          # id: by which the server names it; texture: for the model's slot 3.
//                                          # Also: passable, see-through, always-visible, mirrors, bends, lamplit
//     row lantern 6 0 0 900 0 [...]        # so many, evenly from the first place to the last, facing along the row
//     scatter rock 20 3000 -900 800 [apart 150] [on grass]... [sizes 0.7 1.3] [...]
//                                          # so many at random in a disc, on dry land, each facing its own way
//
// Plants.
//
//     zone meadow 7 0 0 0 900 0 900 700    # ... and the lines that say what grows there, as Zones.h tells them
//
// Walking. One can walk wherever the ground isn't too steep or too deep, and no model's outline is in the way.
//
//     walkable 0 0                         # ... and where one can get to from here. One line for each island
//     wall 0 900 500 900 500 1400          # a line that nobody sees, and nobody crosses
//     mesh 120 0 0 900 0 900 700           # a level floor of this height, on which all walk in place of the ground;
//     hole 500 100 600 200 600 100         # its corners against the clock, those of its holes with it
//     point 0 100 200 [facing 90] [value 3]    # for the game, in one of its lists 0 to 2
//     preview 0 -2000 900 0 0 100          # the loading screen's camera and what it looks at, above the sea
//
// Weather. The first is the map's. Each of the others tells only the lines in which it differs, and is found in
// regions.
//
//     weather day
//         light 99B2CC 0.6 FFE2C4 0.9      # from all around, and from the sun: colour and strength; 0.5 is full
//         haze C8D8E8 3000 14000 [mist 70 5]   # where it begins and hides all; the same for heights
//         sky 1310201 [clouds 1310202 0.2] [dome 1310203 0.4 0.8] [sun 1310204 0.1] [horizon 0.2 0]
//                                          # clouds and their speed; on a lower dome, and its size; the sun's size;
//                                          # how high the haze reaches into the sky, and how much of it is haze alone
//         deck 1310205 900 [opacity 0.6] [band 0.25] [tiling 4] [drift 0.5]    # low clouds at this height
//         grade [glow 0.2] [colors 0.9] [tint FFC080 0.1]
//         wind 70 300 [gust 0.3]           # towards this bearing, and how strong, below 1000
//         water 2A5A68 0.75 [level 0] [swell 1] [waves 1 1 1] [pattern 1310206 FFFFFF 0.3 1 1] [slopes 1310207]
//                                          # its colour and how opaque; the waves' scale, strength and speed; the
//                                          # pattern's colour, opacity, scale and speed. Also: fresnel 0.5, glint 1
//                                          0.5, # kind 1, mirrors 7 (1 figures, 2 props, 4 the ground)
//     weather marsh
//         haze 98A890 300 5000
//     region marsh 3000 -900 700 1400 [tag 1]  # whole within the first radius, gone at the second
//     region marsh edge 300 0 0 900 0 900 700  # in a polygon, whole from so far inside it
//     region dusk nowhere tag 2                # the server can give its weather to another tag's region, or to the map
//
// All else that is seen and heard.
//
//     lamp 500 0 90 FFB060 1.5 60 400      # its place and height, colour and strength, and how it fades with distance
//     foam 1310208 [height 1] [opacity 0.8] [waves 0.2]    # along the sea, up to that height; waves a second
//     mirror 0 0 100 3060B0 C8D8E8 506040  # what shines here mirrors this: above, at the horizon, and below
//     occluder 0 900 400 900 0 250         # a wall inside something solid, between two heights, that hides all behind
//     sounds [around 1600030] [music 1600080]  # the map's own
//     sound 0 -3000 500 1500 [around 1600040] [music 1600081 900]  # full within the first radius; music ends earlier
#pragma once

#include <functional>
#include <span>
#include <string>

struct MapFolder {
    std::function<std::string(const std::string& name)> include;
    // The paths' checksum depends on the models' outlines: when this returns, the default archive must have these.
    std::function<void(std::span<const uint32_t> files)> provide;
};
std::string MapCompile(const std::string& source, const MapFolder& folder = {});  // throws where a line makes no sense
std::string MapCompileMinimap(const std::string& source, const MapFolder& folder);  // its picture for the compass
