// Draws a picture for the interface from a few lines of text. Lengths are pixels from the upper left; the picture is
// made twice as fine, for screens on which the interface is larger.
//
//     size 32 32
//     shadow 2 3 28 26 5 4 40           # x, y, width, height, radius of the corners; how wide and how dark in percent
//     plate 1 1 29 28 5 face 1E2632     # the same; the colour at the top, and at the bottom if it is another
//     rim 1 1 29 28 5 edge              # a line of one pixel inside of its edge
//     line 1.5 accent 5 8 16 19 27 8    # its width and colour, and the points that it goes through
//     arc 1 accent 16 16 7 90 180       # ... and its centre, its radius, and the angles from the right, clockwise
//     at 32 0                           # from here on, places count from there: pictures with many cells
//
// A colour is RRGGBB, or a name that the file "colors" of the same folder explains. "edge/40" is 40 percent opaque.
#pragma once

#include <filesystem>
#include <string>

std::string PictureCompile(const std::filesystem::path& path);
