// Living shapes: a skin stretched over rings, each of which moves with its own bones. Heights count upwards.
#pragma once

#include <vector>

#include "sample/pack/ModelShape.h"

struct ModelLoft {
    enum class Axis { kUp, kForward, kBent };  // at right angles to its rings; the last: the line through them
    struct Ring {
        Vec3 center;
        float width, front, back;  // from the centre; on a ring that stands upright, the front is the top
        float rise = 0;            // how much its front lies further along the axis, and its back less far
        float jag = 0;             // how much every other corner does
        std::vector<uint32_t> bones;
    };
    struct Swell {  // on both sides of the body
        uint32_t bone;
        Vec3 center;
        float radius;
        Vec3 push;
    };

    uint32_t sides = 8;
    Axis axis = Axis::kUp;
    bool isPair = false;  // it has a mirror image. Else it is one, and its left half follows the twins of its bones
    bool isFlat = false;  // the picture lies across it. Else it goes from the front to the back, on both sides alike
    bool isSideways = false;  // the picture's width lies along it
    Vec4 patch = {0, 0, 1, 1};
    std::vector<Ring> rings;
};

// `twins` has for each bone that on the other side, or itself.
void ModelAddLoft(ModelShape& shape, const ModelLoft& loft, const std::vector<ModelLoft::Swell>& swells,
                  const std::vector<uint32_t>& twins);
