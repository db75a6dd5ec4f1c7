// Cloth: geometry that hangs on a model's bones and swings. Pinned particles follow their bones; the others fall, keep
// their distances from one another, and are pushed out of simple shapes on other bones.
//
//     HGrCloth cape = GrClothCreate(desc);
//     GrClothSetConstraints(cape, 0, pairs, lengths);
//     GrClothAddCollider(cape, {.shape = GrClothShape::kSphere, .bone = 4, .size = 9});
//     ...
//     GrClothUpdate(cape, {.model = model, .part = 2, .seconds = dt, .acceleration = gravity});
#pragma once

#include "Engine/Graphics/GrGeoset.h"

enum GrClothFlags : uint32_t {
    kGrClothTwoSided = 1,
    kGrClothUnitNormals = 2,
    kGrClothPerParticleBones = 4,  // each particle also follows a bone of its own, by its weight
};

struct GrClothDesc {
    uint32_t textureSets = 1;  // 1 to 4
    uint32_t particleCount = 0;
    const void* particles = nullptr;  // each a position and its texture coordinates
    std::span<const uint16_t> indices;
    uint32_t pinnedCount = 0;          // the first ones
    std::span<const uint32_t> groups;  // of the pinned particles, or of all; the first one's bone carries the cloth
    GrGeosetGroups bones;              // the transform slots of each group
    uint32_t flags = 0;
};
HGrCloth GrClothCreate(const GrClothDesc& desc);

// `pairs` holds two particles for each length. Level 1 is the coarse one.
void GrClothSetConstraints(HGrCloth cloth, uint32_t level, std::span<const uint16_t> pairs,
                           std::span<const float> lengths);
// How much each particle that isn't pinned follows its own bone.
void GrClothSetWeights(HGrCloth cloth, std::span<const float> weights);

enum class GrClothShape : uint32_t { kHalfCylinder, kPlane, kSphere };
struct GrClothCollider {
    GrClothShape shape;
    uint32_t bone;  // transform slot of the model
    Vec3 point;
    Vec3 direction;  // of the half cylinder's axis or the plane's front
    float size;
};
void GrClothAddCollider(HGrCloth cloth, const GrClothCollider& collider);

// A second level for the distance, of the first `particleCount` particles. The others are found again between three of
// these, by three weights.
void GrClothSetLowDetail(HGrCloth cloth, uint32_t particleCount, std::span<const uint16_t> indices,
                         std::span<const float> weights, std::span<const uint16_t> triangles);
void GrClothSetDetail(HGrCloth cloth, uint32_t level);

struct GrClothStep {
    HGrModel model;
    uint32_t part;
    float seconds;
    uint32_t iterations = 1;
    Vec3 acceleration = {};
    float mass = 1;  // heavy cloth lags less behind its model
};
void GrClothUpdate(HGrCloth cloth, const GrClothStep& step);
void GrClothEnable(bool isEnabled);  // all cloth; without it, none is drawn
