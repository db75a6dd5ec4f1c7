// Cloth: geometry that hangs on a model's bones and swings. Pinned particles follow their bones; the others fall, keep
// their distances from one another, and are pushed out of simple shapes on other bones.
//
//     HGrCloth cape = GrClothCreate(desc);
//     GrClothSetConstraints(cape, 0, pairs, lengths);
//     GrClothAddCollider(cape, {.shape = GrClothShape::kSphere, .bone = 4, .radius = 9});
//     ...
//     GrClothUpdate(cape, {.model = model, .part = 2, .seconds = dt, .acceleration = gravity});
#pragma once

#include "Engine/Graphics/GrGeoset.h"

enum GrClothFlags : uint32_t {
    kGrClothTwoSided = 1,
    kGrClothUnitNormals = 2,       // without this flag, normals are longer where triangles are larger
    kGrClothPerParticleBones = 4,  // each free particle also follows a bone (GrClothSetWeights)
};

struct GrClothDesc {
    uint32_t textureSets = 1;  // 1 to 4
    uint32_t particleCount = 0;
    const void* particles = nullptr;  // the position and the texture coordinates of each particle
    std::span<const uint16_t> indices;
    uint32_t pinnedCount = 0;  // how many of the first particles are pinned
    // For each pinned particle, the index in `groups` of the bones that it follows. With kGrClothPerParticleBones,
    // there is an entry for every particle. The cloth as a whole moves with the group of the first particle.
    std::span<const uint32_t> particleGroups;
    GrGeosetGroups groups;
    uint32_t flags = 0;
};
HGrCloth GrClothCreate(const GrClothDesc& desc);

// For each of the `lengths`, `pairs` names two particles that keep this distance. Level 0 is the full detail, 1 the low
// one.
void GrClothSetConstraints(HGrCloth cloth, uint32_t level, std::span<const uint16_t> pairs,
                           std::span<const float> lengths);
// For each particle that isn't pinned: how much it follows its bone, from 0 to 1.
void GrClothSetWeights(HGrCloth cloth, std::span<const float> weights);

enum class GrClothShape : uint32_t { kHalfCylinder, kPlane, kSphere };
struct GrClothCollider {
    GrClothShape shape;
    uint32_t bone;  // transform slot of the model
    Vec3 point;
    Vec3 direction;  // the half cylinder's axis, or the plane's normal
    float radius;    // of the half cylinder or sphere
};
void GrClothAddCollider(HGrCloth cloth, const GrClothCollider& collider);

// Adds level 1, with less detail, for cloth that is far away. It simulates only the first `particleCount` particles.
// When the cloth returns to full detail, each of the others is placed between three of these: `triangles` names them,
// and `weights` says how much each counts.
void GrClothSetLowDetail(HGrCloth cloth, uint32_t particleCount, std::span<const uint16_t> indices,
                         std::span<const float> weights, std::span<const uint16_t> triangles);
void GrClothSetDetail(HGrCloth cloth, uint32_t level);

struct GrClothStep {
    HGrModel model;
    uint32_t part;
    float seconds;
    uint32_t iterations = 1;  // with more, particles keep their distances and stay out of colliders more exactly
    Vec3 acceleration = {};
    float mass = 1;  // heavy cloth lags less behind its model
};
void GrClothUpdate(HGrCloth cloth, const GrClothStep& step);
void GrClothEnable(bool isEnabled);  // all cloth; while disabled, it isn't drawn
