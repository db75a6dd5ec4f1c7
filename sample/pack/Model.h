// Compiles a model. Each line holds a keyword and its values; '#' begins a comment, and indentation is ignored. Lengths
// are in the world's units, in which a person is 72 high; x points to the right, y forward, and z up. Colours are
// RRGGBB, angles are in degrees, and times in seconds.
//
//     material wood 1300101                 # a picture's number; and any of: two-sided, glowing, clear, unlit
//     material spark 1300104 glowing
//     material lake 1030009 shader 1200043  # drawn with that material file. List such materials last. "mirrors":
//                                           # reflects the surroundings if the map says so for the prop
//     colors spark 0 FFE0A0 0.6 C02000      # its colours over the time of the sequence, or of a particle's life
//
//     bone post 0 0 0                       # its pivot
//     bone lamp 0 0 60 post                 # ... and its parent
//     link 0x8EBF lamp 0 0 50               # other models can be attached here
//     light lamp FFC080 1.5 200             # light from this bone: its colour, its brightness, and how far it reaches
//
//     use wood post                         # the next shapes are made of this material, and move with these bones
//     box 0 0 0 6 6 60                      # the centre of its base; its width, depth and height
//     lathe 0 0 60 8 0 0 5 0 5 9 0 12       # the centre of its base; how many sides; each ring's radius and height
//     ball 0 0 66 4                         # its lowest point and its radius
//     face -9 0 0 9 0 0 9 0 40 -9 0 40      # its corners, counter-clockwise as seen from the front
//
//     rod 0 0 60 20 0 80 4                  # a beam between two points, and its thickness
//     lump 0 0 90 40 40 30 7                # an uneven ball, such as a stone or a treetop: its centre, radii and seed
//     roof 0 0 200 300 240 100              # two slopes that fill such a box, with the ridge along x
//     gable 0 0 200 300 240 100             # the two walls below the ends of that roof
//     hip 0 0 200 300 240 100               # a roof with four slopes
//     tile 120                              # from here on, this material's picture repeats after this length
//     swatch door wood 0 0 50 100           # names a part of a material's picture, in percent. "plain": the part is
//                                           # one colour, lighter at its top; "sheer": light shines through the
//                                           # surface, so it has no dark side
//     paint door post                       # like "use", but the next shapes only show this part of the picture
//     at 0 110 0 [180 [1.2]]                # places the next shapes here, turned counter-clockwise, and scaled
//     put window 40 0 90 [180 [1.2]]        # the lines of window.txt, with their shapes placed in the same way
//
//     cloth wood post 0 4 60 40 50 8 10     # the middle of its upper edge; its width and height, and the number of
//                                           # squares in each. Don't make its material two-sided: it has its own back
//     particles spark size 2 life 0.4 1 rise 60 drag 0.5
//     emitter sphere lamp 0 0 64 every 0.05 radius 0 2 speed 0 0 20 random 0 9
//
//     sequence sstdidl 2                    # its name (Base/rtl/NameKey.h) or number, and its length
//     turn lamp 0 0 0 0                     # the time, and the angles around x, y and z
//     turn lamp 1 10 0 0
//     move lamp 0.5 0 0 2
//     cue 0.5 7                             # at this time, the code that plays the sequence gets this number
//     event 0.5 1300020                     # at this time, attaches a model; "always 1300020": from the beginning
//     merge 1300005                         # adds the sequences of this file, which must have the same bones
//     sound 2 0.3 1600001 600 0 0 0         # the sequence and the time; the file, how far it is heard, and its place
//     ambient 1600010 400 22 0 64           # plays as long as the model exists
//     keyed gswing 1600005                  # for code that looks the sound up by this name or number
//
//     reduce 0.5 2                          # how much its two coarser levels of detail may differ from it
//     impostor 3000                         # beyond this distance, a picture replaces it. By default, its size decides
//     bounds 36 72 0                        # radius, top and bottom; by default those of its shapes
//     trunk 20 300                          # radius and top of the part that blocks the way, for plants
//     attach 0x8EBF                         # other models hold it at this link
//     scale 1.2                             # scale, flags and info are for the code that uses the model
//     flags 0x40
//     info 0x10
//     icon vest vest-mask                   # its picture in the interface (vest.picture), and where that takes dyes
//     include figure                        # the lines of figure.txt in this folder
//
//     skeleton 1                            # for models that are combined from pieces, all with this skeleton's bones
//     whole                                 # ... but this one is complete by itself, and others can be attached to it
//     seam 43                               # its vertices at this height are joined to those of other pieces
//     material vest 1300106 slot 0 mask 1300110    # the code that uses the model can replace the picture in this slot
//
//     material coat 1351100 slot 1 region 0.5 0 1 0.5    # lofts use only this part of the picture
//     patch 0 0 50 100                      # ... and the next lofts only this part of the region, in percent
//     loft 12 pair                          # a skin with 12 sides over the following rings; options: see ModelLoft.h
//     ring 8 0 57 2.5 2.7 2.4 chest right-arm     # centre; how far it reaches sideways, to the front and back; bones.
//     ring 9 0 45 1.8                       # Missing numbers repeat the last one, missing bones those of the last ring
//                                           # "rise" and "jag" can follow the numbers: see ModelLoft.h
//     fit right-arm 0.8 0.8 -1              # scales this bone's next rings in width and depth, and moves those of a
//                                           # pair outwards
//     swell chest 3 4 53 2.5 0 1.5 0        # pushes lofts on this bone outwards: around this point, within a radius
//     wear 1350030-coat 1351140             # adds this .piece. The number is optional, and replaces its first picture
//
//     leg right-ankle right-foot 0 1 0      # a limb: its name, its last bone, and where its middle joint points.
//                                           # "arm" is the other kind
//     pose bow chest -40 0 0 right-wrist 0 9 -9 20 shift 0 -2 0    # angles of bones; place and twist of limbs; "shift"
//                                           # moves the body
//     motion walk wlkfor u 0.9 loop         # a sequence made of keys: its kind and stance or whole name; its length
//     key 0.2 bow mirrored head 5 0 0       # the pose at this time: that of the key before, changed by these
//     mirror                                # the second half repeats the first, with left and right swapped
//     gait 0 70 0.6 4 40                    # ModelMotion::Gait; "step right-ankle 0.5" says when that foot comes down
//     like walk                             # copies that motion, stretched to this length; "hold" changes all its keys
//     footfall 1600001                      # the sound of steps
//
//     walk 1 -9 0 5 9 0 5 9 40 5 -9 40 5    # a face of plane 1 to walk on, counter-clockwise as seen from above
//     solid 1 0 0 0 34 34 32                # a box that belongs to that plane
//     outline 0 -9 0 0 link 1 1 9 0 0 9 40 0  # a line on a plane (0: the ground) that nobody can cross. After a point,
//                                           # "link" gives a link's number, and the plane to which the line from there
//                                           # leads. Keep it 50 from walls: nothing closer to the camera is drawn
//     inside 1 0 20 5                       # people can walk on the part of a plane that can be reached from here
//     obstacle 0 0 0 34 34 32 0             # a box that hides what is behind it; its type, 0 to 4, is optional
#pragma once

#include <functional>

#include "sample/pack/ModelFile.h"

// Returns another file in the model's folder: pictures in the form that the game reads, text as it is.
using ModelReadFile = std::function<std::string(const std::string& fileName)>;

// Both throw if a line is wrong.
std::string ModelCompile(const std::string& source, const ModelReadFile& readFile = {});
ModelRecords ModelParse(const std::string& source, const ModelReadFile& readFile = {});
