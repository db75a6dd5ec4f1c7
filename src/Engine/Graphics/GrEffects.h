// Geometry that moves by itself: particle clouds, lightning and streaks. Models show them as parts; their owner places
// them and steps them once a frame.
//
//     HGrCloud sparks = GrCloudCreate({.size = 2, .life = {0.5f, 1}, .flags = kGrCloudQuads});
//     uint32_t emitter = GrCloudAddEmitter(sparks, {.interval = 0.01f, .radius = {0, 5}});
//
//     GrCloudSetInstanceTransform(sparks, emitter);  // from the current world matrix
//     bool isAlive = GrCloudUpdate(sparks, seconds, isOn);
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

struct GrRange {  // a new value is drawn from it each time
    float min = 0;
    float max = 0;
};
template <class T>
struct GrKey {  // a value at a time of a particle's or a bolt's life; in between it changes evenly
    float time;
    T value;
};

// Clouds: emitters send out particles, which live a while, fly under the forces, and face the camera.
enum GrCloudFlags : uint32_t {
    kGrCloudQuads = 1,  // without it, particles are single triangles
    kGrCloudFlat = 2,   // they lie on the ground, each turned its own way
};
struct GrCloudDesc {
    uint32_t transformSlot = 0;
    float size = 1;
    Vec3 force = {};         // light particles follow it more
    Vec3 acceleration = {};  // all follow it alike
    float drag = 0;
    GrRange life = {1, 1};  // seconds
    uint32_t flags = 0;
};
HGrCloud GrCloudCreate(const GrCloudDesc& desc);

enum class GrEmitterKind : uint32_t { kRing, kAxis, kModelSurface, kRectangle, kSphere };
struct GrEmitterDesc {
    GrEmitterKind kind = GrEmitterKind::kRing;
    float interval = 1;      // seconds between two particles
    GrRange radius = {};     // how far from the emitter they begin
    Vec3 velocity = {};      // their speed is the sum of this one,
    GrRange inherited = {};  // the emitter's own, by this factor,
    GrRange radial = {};     // away from the emitter, for each unit of the distance,
    GrRange random = {};     // and anywhere
    GrRange mass = {1, 1};
};
uint32_t GrCloudAddEmitter(HGrCloud cloud, const GrEmitterDesc& desc);  // its number in the cloud
void GrCloudBindMesh(HGrCloud cloud, uint32_t emitter, HGrModel model, std::span<const uint32_t> parts);
void GrCloudSetInstanceTransform(HGrCloud cloud, uint32_t emitter);

void GrCloudSetColorKeys(HGrCloud cloud, std::span<const GrKey<GrArgb>> keys);
void GrCloudSetSizeKeys(HGrCloud cloud, std::span<const GrKey<float>> keys);
struct GrCloudFrames {  // cells of a texture that the particles play one after the other
    uint32_t columns, rows;
    uint32_t first, count;
    float perSecond;
};
void GrCloudSetTextureFrames(HGrCloud cloud, const GrCloudFrames& frames);
enum class GrPlaneResponse : uint32_t { kBounce, kSlide, kStop, kKill };
struct GrCloudPlane {  // what happens to particles that fly from its front to its back
    GrPlane plane;
    GrPlaneResponse response;
    float friction;
};
void GrCloudSetPlanes(HGrCloud cloud, std::span<const GrCloudPlane> planes);

bool GrCloudUpdate(HGrCloud cloud, float seconds, std::span<const bool> isOn);  // false: no particle lives
float GrCloudGetLife(HGrCloud cloud);  // ends the emitters and tells how long their last particle will live

// Lightning: sources throw bolts at targets.
enum GrLightningFlags : uint32_t { kGrLightningOwnPhase = 1 };  // the texture begins elsewhere on each bolt
struct GrLightningDesc {
    uint32_t transformSlot = 0;
    GrRange life = {1, 1};  // seconds
    uint32_t flags = 0;
    float reshapeRate = 0;  // how often a second the bolts take new shapes
    uint32_t points = 1;    // between a bolt's ends
    float scrollRate = 0;   // textures a second
    float textureLength = 1;
    float halfWidth = 1;
    float jitter = 0;
};
HGrLightning GrLightningCreate(const GrLightningDesc& desc);

enum class GrLightningShape : uint32_t { kDisc, kHemisphere, kBall };  // around an end; a hemisphere faces the other
struct GrLightningTarget {
    GrLightningShape shape = GrLightningShape::kDisc;
    GrRange radius = {};
    Vec3 position = {};
};
struct GrLightningSource : GrLightningTarget {
    float interval = 1;                // seconds between two bolts
    uint32_t targetMask = 0xFFFFFFFF;  // a bit for each target that it can strike
};
uint32_t GrLightningAddSource(HGrLightning lightning, const GrLightningSource& source);
void GrLightningAddTarget(HGrLightning lightning, const GrLightningTarget& target);  // at most 32
// Bolts follow the ends that they hang on.
void GrLightningSetSource(HGrLightning lightning, uint32_t index, const GrLightningSource& source);
void GrLightningSetTarget(HGrLightning lightning, uint32_t index, const GrLightningTarget& target);
void GrLightningSetColorKeys(HGrLightning lightning, std::span<const GrKey<GrArgb>> keys);
// Sources and targets take part by their bits. False: there is no bolt.
bool GrLightningStep(HGrLightning lightning, uint32_t sourceMask, float seconds, uint32_t targetMask);

// Streaks: each ribbon is the trail of an edge that moves, as a blade does.
enum GrStreakFlags : uint32_t {
    kGrStreakKeepsAlpha = 1,
    kGrStreakFixedTexture = 2,  // it stays where it was laid down, and doesn't follow the edge
    kGrStreakByDistance = 4,    // life and interval are units of the way, not seconds
};
struct GrRibbonDesc {
    uint32_t flags = 0;
    float life = 1;
    float interval = 0.1f;  // between two cross-sections
    float textureScale = 1;
};
HGrStreak GrStreakCreate(uint32_t transformSlot);
uint32_t GrStreakAddRibbon(HGrStreak streak, const GrRibbonDesc& desc);  // its number
struct GrStreakPoint {
    Vec3 position;
    Vec3 velocity;  // with which the trail drifts from here
};
void GrStreakUpdate(HGrStreak streak, uint32_t ribbon, float seconds, const GrStreakPoint& a, const GrStreakPoint& b);
void GrStreakSetColor(HGrStreak streak, uint32_t ribbon, GrArgb color);
void GrStreakEndFrame(HGrStreak streak);  // once all its ribbons are up to date
