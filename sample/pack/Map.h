// Compiles a map into the file that servers deliver. Each line holds a keyword and its values; '#' begins a comment,
// and indentation is ignored. x points east and y north; a person is 72 high and runs 288 per second. Heights count
// upwards, from the ground for things that stand on it, otherwise from the sea. Colours are RRGGBB, and bearings
// degrees clockwise from north. Parts in [brackets] are optional and may come in any order.
//
//     area -6144 -6144 6144 6144           # x0, y0, x1, y1: multiples of 3072
//     include isles                        # the lines of isles.txt in this folder
//     level 150                            # ... and all other lines of a landscape; see Terrain.h
//     sun 38                               # also sets the sun of the weather
//
// Props. Each model gets a name, and can throw a shadow on the ground: that of a box or an ellipsoid, given by its
// width, its depth, and the heights of its lower and upper end. A model's options apply to all its props, but a prop
// can override them.
//
//     model house 1310001 [shadow box 300 240 0 260] [shadow round 200 200 90 380] [scale 1.2] ...
//     model lantern 1300002 lamp 62 FFB060 1.5 60 400      # gives light from this height; for the rest see "lamp"
//     prop house 500 -200 [facing 90] [scale 1.2] [lift 4] [at 130] [lean 5 0] [id 7] [texture 1310101]
//                                          # lift: above the ground; at: above the sea; lean: forward and to the side;
//                                          # id: the server's number for it; texture: for slot 3 of the model.
//                                          # Also: passable, see-through, always-visible, mirrors, bends, lamplit
//     row lantern 6 0 0 900 0 [...]        # this many, evenly spaced between two points, facing along the row
//     scatter rock 20 3000 -900 800 [apart 150] [on grass]... [sizes 0.7 1.3] [...]
//                                          # this many at random places in a disc, on dry land, each turned at random
//
// Plants.
//
//     zone meadow 7 0 0 0 900 0 900 700    # ... and all other lines for plants; see Zones.h
//
// Walking. People can walk wherever the ground isn't too steep or too deep, and no model's outline is in the way.
//
//     walkable 0 0                         # ... if they can get there from this point. One line for each island
//     wall 0 900 500 900 500 1400          # an invisible line that nobody can cross
//     mesh 120 0 0 900 0 900 700           # a level floor at this height, on which people walk instead of the ground.
//     hole 500 100 600 200 600 100         # Its corners are counter-clockwise, those of its holes clockwise
//     point 0 100 200 [facing 90] [value 3]    # for the game: the number of a list, from 0 to 2, and a place.
//                                          # Developers can walk to the places in list 1
//     preview 0 -2000 900 0 0 100          # the loading screen's camera and what it looks at; heights above the sea
//
// Weather. The first one is the map's. The others only have lines for what differs from it, and apply in regions.
//
//     weather day
//         light 99B2CC 0.6 FFE2C4 0.9      # ambient light and sunlight: colour and strength; 0.5 is full
//         haze C8D8E8 3000 14000 [mist 70 5]   # where it begins and hides everything; mist: the same by height
//         sky 1310201 [clouds 1310202 0.2] [dome 1310203 0.4 0.8] [sun 1310204 0.1] [horizon 0.2 0]
//                                          # clouds: with their speed; dome: lower clouds, their speed and the dome's
//                                          # size; sun: with its size; horizon: how high the haze reaches into the sky,
//                                          # and how much of that is nothing but haze
//         deck 1310205 900 [opacity 0.6] [band 0.25] [tiling 4] [drift 0.5]    # low clouds at this height
//         grade [glow 0.2] [colors 0.9] [tint FFC080 0.1]
//         wind 70 300 [gust 0.3]           # the bearing towards which it blows, and its strength, up to 1000
//         water 2A5A68 0.75 [level 0] [swell 1] [waves 1 1 1] [pattern 1310206 FFFFFF 0.3 1 1] [slopes 1310207]
//                                          # its colour and opacity; the waves' scale, strength and speed; the
//                                          # pattern's colour, opacity, scale and speed. Also: fresnel 0.5,
//                                          # glint 1 0.5, kind 1, mirrors 7 (1 figures, 2 props, 4 the ground)
//     weather marsh
//         haze 98A890 300 5000
//     region marsh 3000 -900 700 1400 [tag 1]  # full within the first radius, gone at the second
//     region marsh edge 300 0 0 900 0 900 700  # in a polygon, full from this distance inside its edge
//     region dusk nowhere tag 2            # the server can give its weather to another tag's region, or to the map
//
// Lamps, coasts, reflections and sounds.
//
//     lamp 500 0 90 FFB060 1.5 60 400      # its place and height, colour and strength; the distances where it fades
//     foam 1310208 [height 1] [opacity 0.8] [waves 0.2]    # along the sea, up to this height; waves per second
//     mirror 0 0 100 3060B0 C8D8E8 506040  # what shiny things near this point reflect: above, at the horizon and below
//     occluder 0 900 400 900 0 250         # a wall inside something solid, between two heights. The game doesn't
//                                          # draw what is behind it
//     sounds [around 1600030] [music 1600080]  # heard where the sounds below are faint or silent
//     sound 0 -3000 500 1500 [around 1600040] [music 1600081 900]  # full within 500, silent beyond 1500
//                                          # (the music beyond 900)
#pragma once

#include <functional>
#include <span>
#include <string>

struct MapFolder {
    std::function<std::string(const std::string& name)> include;  // returns the lines of the file with this name
    // Puts the models among these files into the default archive. MapCompile needs their outlines to find out where
    // people can walk.
    std::function<void(std::span<const uint32_t> files)> provide;
};
std::string MapCompile(const std::string& source, const MapFolder& folder = {});    // throws if a line is wrong
std::string MapCompileMinimap(const std::string& source, const MapFolder& folder);  // the picture for the compass
