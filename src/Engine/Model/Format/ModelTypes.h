// Records of model files that callers get as they are.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"

constexpr uint32_t kModelTextureSlots = 6;  // for textures that belong to one model, not to its file

struct ModelCue {    // marks a time in a sequence, for the code that plays it
    uint32_t value;  // what it means is up to that code
    float seconds;
};

struct ModelBounds {
    float radius = 36;
    float top = 72;  // `top` and `bottom` are heights above the model's position
    float bottom = 0;
};
struct ModelKindOfBounds {
    uint32_t kind;  // as for ModelGetBounds
    ModelBounds bounds;
};

// Outlines are lines on the ground that nobody can cross, or that lead onto another plane. Each point is joined to the
// next one.
enum ModelOutlineFlags : uint8_t {
    kModelOutlineAlone = 0x1,          // a single point, joined to no other
    kModelOutlineEnds = 0x2,           // the last point of its line
    kModelOutlineOpenBothWays = 0x18,  // `link` can be used from both sides; one bit for each side
};
struct ModelOutlinePoint {
    uint8_t plane;  // 0: the ground; else a collision mesh, counted from 1
    uint8_t flags;
    uint8_t link;  // not 0: the line that begins here leads onto `linkedPlane`, where a line has the same link
    uint8_t linkedPlane;
    Vec3 position;
};
static_assert(sizeof(ModelKindOfBounds) == 16 && sizeof(ModelOutlinePoint) == 16);

// A convex solid that blocks sight or sound: the space behind all of its planes.
struct ModelSightHull {
    uint32_t flags;  // SightHullFlags
    std::vector<GrPlane> planes;
};
