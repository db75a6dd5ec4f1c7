// Lofts, the shapes of living things: a skin is stretched over rings, each of which moves with its own bones. Heights
// count upwards.
#pragma once

#include <vector>

#include "sample/pack/ModelShape.h"

struct ModelLoft {
    enum class Axis { kUp, kForward, kBent };  // the direction of the loft; kBent follows the line through its rings
    struct Ring {
        Vec3 center;
        float width, front, back;  // distances from the centre; an upright ring has its front at the top
        float frontRise = 0;       // tilts the ring: how far the front is moved along the axis, and the back against it
        float jag = 0;             // how far every other corner is moved along the axis
        std::vector<uint32_t> bones;
    };
    struct Swell {  // applies to both sides of the body
        uint32_t bone;
        Vec3 center;
        float radius;
        Vec3 push;
    };

    uint32_t sides = 8;
    Axis axis = Axis::kUp;
    // True: the loft is on the right of the body, and gets a mirrored copy on the left. False: the loft is in the
    // middle, and its left half moves with the left twins of its bones.
    bool isPair = false;
    // "flat": the picture spans the loft's whole width. Without it, the picture runs from front to back, and the other
    // side shows it mirrored.
    bool textureSpansWidth = false;
    bool hasTurnedTexture = false;  // "sideways": the picture's width runs along the loft
    Vec4 picturePart = {0, 0, 1, 1};
    std::vector<Ring> rings;
};

// `twinBones` contains each bone's counterpart on the other side of the body, or the bone itself if it has none.
void ModelAddLoft(ModelShape& shape, const ModelLoft& loft, const std::vector<ModelLoft::Swell>& swells,
                  const std::vector<uint32_t>& twinBones);
