// What model files hold and their users are handed as it is.
#pragma once

#include <vector>

#include "Engine/Graphics/GrTypes.h"

constexpr uint32_t kModelTextureSlots = 6;  // textures that each model can have of its own

struct ModelCue {  // what happens at a time of a sequence, for whoever plays it
    uint32_t value;
    float seconds;
};

struct ModelBounds {
    float radius = 36;
    float top = 72;  // heights above its place
    float bottom = 0;
};
struct ModelKindOfBounds {
    uint32_t kind;  // as for ModelGetBounds
    ModelBounds bounds;
};

// Outlines are the lines on the ground that nobody can cross, or only onto another plane. Each point is joined to the
// next one.
enum ModelOutlineFlags : uint8_t {
    kModelOutlineAlone = 0x1,          // it is joined to nothing
    kModelOutlineEnds = 0x2,           // the last one of its chain
    kModelOutlineOpenBothWays = 0x18,  // its link; a bit for each side
};
struct ModelOutlinePoint {
    uint8_t plane;  // 0: the ground; else a collision mesh, counted from 1
    uint8_t flags;
    uint8_t link;  // not 0: the line that begins here leads onto `linkedPlane`
    uint8_t linkedPlane;
    Vec3 position;
};
static_assert(sizeof(ModelKindOfBounds) == 16 && sizeof(ModelOutlinePoint) == 16);

// A convex solid that stands in the way of sight or sound: what lies behind all of its planes.
struct ModelObstacle {
    uint32_t flags;  // 4, 8, 12, 13 or 14
    std::vector<GrPlane> planes;
};
