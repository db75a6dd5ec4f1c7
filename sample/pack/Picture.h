// Draws a picture for the interface from a few lines of text. Lengths are in pixels from the upper left. The picture
// has twice as many pixels in each direction, for screens on which the interface is larger.
//
//     size 32 32
//     shadow 2 3 28 26 5 4 40           # x, y, width, height, radius of the corners; how wide, and how dark in percent
//     plate 1 1 29 28 5 face 1E2632     # the same from x to radius; the colour at the top, and, if it differs, below
//     rim 1 1 29 28 5 edge              # a line of one pixel inside such a plate's edge
//     line 1.5 accent 5 8 16 19 27 8    # its width and colour, and the points that it connects
//     shape accent 5 8 16 19 27 8       # the area between such points, filled
//     arc 1 accent 16 16 7 90 180       # its width, colour, centre and radius; the angles go clockwise from the right
//     glow gold/30 40 20 30 10          # its colour and centre, and how far it reaches sideways and upwards
//     stars ink/80 90 0 0 64 20         # their colour and number, and the place, width and height of their sky
//     land face panel 32 5 2 0 9 64 12  # the colours at the top and at the ground, and the ground's y; how rough the
//                                       # skyline is, how wide its firs are (0: none), and the skyline's points
//     courses 4 8 0.5 stone moss        # stones or tiles all over the picture: columns, rows, joints, and two colours
//     grain                             # fine noise, which hides the steps between dark colours
//     at 32 0 [0.5]                     # from here on, places are relative to this point, and scaled
//     color accent E2B866               # a name for a colour
//     include digits                    # the lines of digits.txt in the same folder, or of a file with an extension
//     oval gold 16 16 7 5               # its colour, centre and radii
//     weave 8 1 20                      # varies the brightness by this many percent, in specks 1 wide and 20 high
//     dyed 100                          # from here on, shapes take dyes, by this many percent
//     packed                            # stored in blocks (DXT5), which pictures that are dyed in the game need
//     mask                              # makes the mask instead of the picture: where it takes dyes
//
// A colour is RRGGBB, or a name from a file "colors" in this folder or the one above. "edge/40" is 40 percent opaque.
#pragma once

#include <filesystem>
#include <string>

std::string PictureCompile(const std::filesystem::path& path);

// The clothes of figures are four packed files: the picture, the same at half size, its mask, and the mask at half
// size.
constexpr uint32_t kPictureDressFiles = 4;
std::string PictureCompileDress(const std::filesystem::path& path, uint32_t fileIndex);
