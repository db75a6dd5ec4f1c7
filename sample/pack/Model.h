// Turns the text of a model into the file that the game reads. A line holds a word and what belongs to it; '#' begins a
// comment, and indentation is for people. Lengths are those of the world, in which a person is 72 high; x goes to the
// right, y forward, and z up. Colours are RRGGBB, angles degrees, times seconds.
//
//     material wood 1300101                 # a picture's number; and any of: two-sided, glowing, clear, unlit
//     material spark 1300104 glowing
//     material lake 1030009 shader 1200043  # drawn as that material file says. These come after all others. With
//                                           # "mirrors", its next texture is what a prop that mirrors has around it
//     colors spark 0 FFE0A0 0.6 C02000      # how it changes over the time of the sequence, or of a particle's life
//
//     bone post 0 0 0                       # where it turns
//     bone lamp 0 0 60 post                 # ... and on which bone it hangs
//     link 0x8EBF lamp 0 0 50               # other models can hang here
//     light lamp FFC080 1.5 200             # its brightness, and how far it reaches
//
//     use wood post                         # what comes next is made of this, and moves with these bones
//     box 0 0 0 6 6 60                      # the middle of its foot; width, depth and height
//     lathe 0 0 60 8 0 0 5 0 5 9 0 12       # its foot and its sides; then the radius and the height of each ring
//     ball 0 0 66 4                         # its lowest point and its radius
//     face -9 0 0 9 0 0 9 0 40 -9 0 40      # corners, against the clock as seen from the front
//
//     rod 0 0 60 20 0 80 4                  # a beam from here to there, so thick
//     lump 0 0 90 40 40 30 7                # an uneven ball, as a stone or a crown: its middle, radii and seed
//     roof 0 0 200 300 240 100              # as a box: two slopes whose ridge runs along x; "gable" is the walls
//     hip 0 0 200 300 240 100               # below such a one, and this has four slopes
//     tile 120                              # from here on, the picture of this material repeats after that length
//     swatch door wood 0 0 50 100           # a name for a part of a material's picture, in percent; with "plain" it
//     paint door post                       # is one colour, which is lighter at its top; with "sheer", light shines
//                                           # through it, and it has no dark side. As "use", for such a part
//     at 0 110 0 [180 [1.2]]                # the next shapes count from there, turned against the clock, and scaled
//     put window 40 0 90 [180 [1.2]]        # the lines of window.txt, with their shapes placed in that way
//
//     cloth wood post 0 4 60 40 50 8 10     # the middle of its upper edge; width and height, in so many squares
//                                           # of a material that isn't two-sided: cloth has a back of its own
//     particles spark size 2 life 0.4 1 rise 60 drag 0.5
//     emitter sphere lamp 0 0 64 every 0.05 radius 0 2 speed 0 0 20 random 0 9
//
//     sequence sstdidl 2                    # its name (Base/rtl/NameKey.h) or number, and its length
//     turn lamp 0 0 0 0                     # the time, and the angles around x, y and z
//     turn lamp 1 10 0 0
//     move lamp 0.5 0 0 2
//     cue 0.5 7                             # at this time of the sequence, for whoever plays it
//     event 0.5 1300020                     # ... a model appears, at the link that it asks for; "always 1300020"
//     merge 1300005                         # it has the sequences of this file, too, whose bones are the same
//     sound 2 0.3 1600001 600 0 0 0         # in a sequence, at a time: the file, how far it is heard, and where
//     ambient 1600010 400 22 0 64           # for as long as the model is there
//     keyed gswing 1600005                  # for its owner, under a name or a number
//
//     reduce 0.5 2                          # how much its two coarser levels may differ from it
//     impostor 3000                         # from here on a picture stands in; without a number: by its size
//     bounds 36 72 0                        # radius, top and bottom; else those of its shapes
//     trunk 20 300                          # radius and top of what blocks the way, where zones plant it
//     attach 0x8EBF                         # the link of others at which it hangs
//     scale 1.2                             # these three are for its owner
//     flags 0x40
//     info 0x10
//     icon vest vest-mask                   # vest.picture of this folder, for the interface; and where dyes take
//     include figure                        # the lines of figure.txt of this folder
//
//     skeleton 1                            # it is, or is a piece for, the skeleton of this number: the same bones
//     whole                                 # ... but it is shown as it is; else nothing could hang on it
//     seam 43                               # its vertices at this height are joined to those of other pieces
//     material vest 1300106 slot 0 mask 1300110    # its owner can put another picture there
//
//     material coat 1351100 slot 1 region 0.5 0 1 0.5    # of that picture, lofts use only this part
//     patch 0 0 50 100                      # ... and the next ones this part of that, in percent
//     loft 12 pair                          # a skin of 12 sides over the rings that follow; words: see ModelLoft.h
//     ring 8 0 57 2.5 2.7 2.4 chest right-arm     # centre; half width, front and back; "rise" or "jag"; its bones.
//     ring 9 0 45 1.8                       # What is left out is like the number or the ring before
//     fit right-arm 0.8 0.8 -1              # from here on, rings on this bone are so wide and deep, and so far out
//     swell chest 3 4 53 2.5 0 1.5 0        # lofts on this bone are pushed around a place, within a radius, this way
//     wear 1350030-coat 1351140             # that .piece, with textures of its own; its first may be another
//
//     leg right-ankle right-foot 0 1 0      # a limb ("arm" is the other kind): its last bone, and where it bends to
//     pose bow chest -40 0 0 right-wrist 0 9 -9 20 shift 0 -2 0    # angles, places of limbs with a twist, the body's
//     motion walk wlkfor u 0.9 loop         # a sequence, by its kind and stance or by its whole name, made of keys
//     key 0.2 bow mirrored head 5 0 0       # at this time: as the key before, but for these poses and values
//     mirror                                # the second half is the first, with left for right
//     gait 0 70 0.6 4 40                    # see ModelMotion.h; "step right-ankle 0.5" tells when a leg comes down
//     like walk                             # all of that motion, in this one's time; "hold" changes all its keys
//     footfall 1600001                      # the sound of steps
//
//     walk 1 -9 0 5 9 0 5 9 40 5 -9 40 5    # a face of plane 1, on which one can walk; against the clock from above
//     solid 1 0 0 0 34 34 32                # a box of that plane
//     outline 0 -9 0 0 link 1 1 9 0 0 9 40 0  # a line on a plane (0: the ground) that nobody crosses. After a point,
//                                           # a link's number and the plane onto which the line from there leads
//                                           # It leaves 50 before a wall: nothing nearer to the eye is drawn
//     inside 1 0 20 5                       # one can walk on a plane where one can get to from this point
//     obstacle 0 0 0 34 34 32 0             # a box that hides what is behind it; its type, 0 to 4, may be left out
#pragma once

#include <functional>

#include "sample/pack/ModelFile.h"

// Gives what the game would read of another file in the model's folder.
using ModelFolder = std::function<std::string(const std::string& fileName)>;

// Both throw where a line makes no sense.
std::string ModelCompile(const std::string& source, const ModelFolder& folder = {});
ModelRecords ModelParse(const std::string& source, const ModelFolder& folder = {});
