// Lofts, the shapes of living things: a skin is stretched over rings, each of which moves with its own bones. Heights
// count upwards.
#pragma once

#include <vector>

#include "sample/pack/ModelShape.h"

struct ModelLoft {
    enum class Axis { kUp, kForward, kBent };  // perpendicular to its rings; kBent follows the line through them
    struct Ring {
        Vec3 center;
        float width, front, back;  // distances from the centre; an upright ring has its front at the top
        float rise = 0;            // tilts the ring: how far the front is moved along the axis, and the back against it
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
    // Adds a mirrored copy. Otherwise the loft itself is symmetrical, and its left half moves with the twins of the
    // bones.
    bool isPair = false;
    // The picture spans the whole width. Otherwise it runs from front to back, mirrored on the other side.
    bool isFlat = false;
    bool isSideways = false;  // the picture is turned: its width runs along the loft
    Vec4 patch = {0, 0, 1, 1};
    std::vector<Ring> rings;
};

// `twins` has for each bone its counterpart on the other side, or the bone itself.
void ModelAddLoft(ModelShape& shape, const ModelLoft& loft, const std::vector<ModelLoft::Swell>& swells,
                  const std::vector<uint32_t>& twins);
