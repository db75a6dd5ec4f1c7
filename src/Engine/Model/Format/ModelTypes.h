// Records of model files that the functions for models also pass to their callers.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"

constexpr uint32_t kModelTextureSlots = 6;  // the number of textures that a model can have of its own

struct ModelCue {  // marks a time in a sequence, for the code that plays the sequence
    uint32_t value;
    float seconds;
};

struct ModelBounds {
    float radius = 36;
    float top = 72;  // `top` and `bottom` are heights above the model's position
    float bottom = 0;
};
struct ModelKindOfBounds {
    uint32_t kind;  // the number that ModelGetBounds takes
    ModelBounds bounds;
};

// Outlines are lines on the ground that nobody can cross, or that lead onto another plane. Each point is joined to the
// next one.
enum ModelOutlineFlags : uint8_t {
    kModelOutlineAlone = 0x1,          // the point isn't joined to any other
    kModelOutlineEnds = 0x2,           // the point is the last one of its line
    kModelOutlineOpenBothWays = 0x18,  // one bit for each side from which `link` can be used
};
struct ModelOutlinePoint {
    uint8_t plane;  // 0 is the ground; other numbers are collision meshes, counted from 1
    uint8_t flags;
    uint8_t link;  // if not 0, the line that begins here leads onto `linkedPlane`
    uint8_t linkedPlane;
    Vec3 position;
};
static_assert(sizeof(ModelKindOfBounds) == 16 && sizeof(ModelOutlinePoint) == 16);

// A convex solid that blocks sight or sound: the space behind all of its planes.
struct ModelObstacle {
    uint32_t flags;  // SightHullFlags
    std::vector<GrPlane> planes;
};
