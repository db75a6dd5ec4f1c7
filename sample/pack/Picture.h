// Draws a picture for the interface from a few lines of text. Lengths are pixels from the upper left; the picture is
// made twice as fine, for screens on which the interface is larger.
//
//     size 32 32
//     shadow 2 3 28 26 5 4 40           # x, y, width, height, radius of the corners; how wide and how dark in percent
//     plate 1 1 29 28 5 face 1E2632     # the same; the colour at the top, and at the bottom if it is another
//     rim 1 1 29 28 5 edge              # a line of one pixel inside of its edge
//     line 1.5 accent 5 8 16 19 27 8    # its width and colour, and the points that it goes through
//     shape accent 5 8 16 19 27 8        # the same points, filled
//     arc 1 accent 16 16 7 90 180       # ... and its centre, its radius, and the angles from the right, clockwise
//     glow gold/30 40 20 30 10          # its colour and centre, and how far it reaches to the sides and up
//     stars ink/80 90 0 0 64 20         # their colour and number, and the place, width and height of their sky
//     land face panel 32 5 2 0 9 64 12  # the colours at the top and on the ground, and where that is; how rough the
//                                       # skyline is, how wide its firs are (0: none), and the points of it
//     courses 4 8 0.5 stone moss        # stones or tiles all over it: columns, rows, joints, and two colours
//     grain                             # hides the steps between dark colours
//     at 32 0 [0.5]                     # from here on, places count from there, and are scaled: for cells
//     color accent E2B866               # a name for a colour
//     include digits                    # the lines of digits.txt in the same folder, or of a file with its extension
//     oval gold 16 16 7 5               # its centre, and its radii
//     weave 8 1 20                      # makes all lighter and darker by so many percent, in specks of this size
//     dyed 100                          # from here on, what is drawn takes dyes, by so many percent
//     packed                            # it is stored in blocks (DXT5), as all must be that is dyed in place
//     mask                              # in its place, the picture of where it takes dyes
//
// A colour is RRGGBB, or a name that a file "colors" here or one folder up explains. "edge/40" is 40 percent opaque.
#pragma once

#include <filesystem>
#include <string>

std::string PictureCompile(const std::filesystem::path& path);

// What figures wear is four packed files: the picture, the same at half size, its mask, and that at half size.
constexpr uint32_t kPictureDressFiles = 4;
std::string PictureCompileDress(const std::filesystem::path& path, uint32_t part);
