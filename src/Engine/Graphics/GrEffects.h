// Animated geometry, drawn as parts of models: particle clouds, lightning and streaks. Whoever creates an effect also
// places it, and updates it once a frame.
//
//     HGrCloud sparks = GrCloudCreate({.size = 2, .life = {0.5f, 1}, .flags = kGrCloudQuads});
//     uint32_t emitter = GrCloudAddEmitter(sparks, {.interval = 0.01f, .radius = {0, 5}});
//
//     GrCloudSetInstanceTransform(sparks, emitter);  // from the current world matrix
//     bool isAlive = GrCloudUpdate(sparks, seconds, isOn);
#pragma once

#include <span>

#include "Engine/Graphics/GrTypes.h"

struct GrRange {  // values are chosen from this range at random
    float min = 0;
    float max = 0;
};
template <class T>
struct GrKey {  // a value at an age in seconds; interpolated between two keys
    float time;
    T value;
};

// Clouds. Emitters send out particles, which face the camera and are moved by the cloud's forces until their life ends.
enum GrCloudFlags : uint32_t {
    kGrCloudQuads = 1,  // without this flag, particles are single triangles
    kGrCloudFlat = 2,   // particles lie flat on the ground, each turned at random
};
struct GrCloudDesc {
    uint32_t transformSlot = 0;
    float size = 1;
    Vec3 force = {};         // moves light particles more than heavy ones
    Vec3 acceleration = {};  // the same for all particles
    float drag = 0;          // the part of its speed that a particle loses in a second
    GrRange life = {1, 1};   // in seconds
    uint32_t flags = 0;
};
HGrCloud GrCloudCreate(const GrCloudDesc& desc);

enum class GrEmitterKind : uint32_t { kRing, kAxis, kModelSurface, kRectangle, kSphere };
struct GrEmitterDesc {
    GrEmitterKind kind = GrEmitterKind::kRing;
    float interval = 1;  // seconds between two particles
    // The distance from the emitter at which particles begin. For kRectangle, half its shorter and its longer side.
    GrRange radius = {};
    // A particle's velocity is the sum of `velocity`, `inherited`, `radialSpeedPerUnit` and `scatterSpeed`.
    Vec3 velocity = {};
    GrRange inherited = {};           // the emitter's velocity times this factor
    GrRange radialSpeedPerUnit = {};  // speed away from the emitter, per unit of distance from it
    GrRange scatterSpeed = {};        // in any direction
    GrRange mass = {1, 1};
};
uint32_t GrCloudAddEmitter(HGrCloud cloud, const GrEmitterDesc& desc);  // returns its index
// Lets particles of a kModelSurface emitter begin on these parts of the model.
void GrCloudBindMesh(HGrCloud cloud, uint32_t emitter, HGrModel model, std::span<const uint32_t> parts);
void GrCloudSetInstanceTransform(HGrCloud cloud, uint32_t emitter);  // places the emitter by the current world matrix

void GrCloudSetColorKeys(HGrCloud cloud, std::span<const GrKey<GrArgb>> keys);
void GrCloudSetSizeKeys(HGrCloud cloud, std::span<const GrKey<float>> keys);
struct GrCloudFrames {  // an animation: cells of the texture, shown one after another
    uint32_t columns, rows;
    uint32_t first, count;
    float perSecond;
};
void GrCloudSetTextureFrames(HGrCloud cloud, const GrCloudFrames& frames);
enum class GrPlaneResponse : uint32_t { kBounce, kSlide, kStop, kKill };
struct GrCloudPlane {  // what happens to particles that cross the plane from front to back
    GrPlane plane;
    GrPlaneResponse response;
    float friction;  // the part of its speed that a particle loses when it bounces or slides
};
void GrCloudSetPlanes(HGrCloud cloud, std::span<const GrCloudPlane> planes);

// `isOn` has an entry for each emitter. Returns false if no particles are left.
bool GrCloudUpdate(HGrCloud cloud, float seconds, std::span<const bool> isOn);
float GrCloudGetLife(HGrCloud cloud);  // removes the emitters; returns the seconds until the last particle is gone

// Lightning: sources throw bolts at targets.
enum GrLightningFlags : uint32_t { kGrLightningOwnPhase = 1 };  // the texture begins at a random place on each bolt
struct GrLightningDesc {
    uint32_t transformSlot = 0;
    GrRange life = {1, 1};  // in seconds
    uint32_t flags = 0;
    float reshapeRate = 0;  // how many times per second the bolts take new shapes
    uint32_t points = 1;    // bends between a bolt's ends
    float scrollRate = 0;   // texture lengths per second
    float textureLength = 1;
    float halfWidth = 1;
    float jitter = 0;  // how far the bends are off the straight line, as a fraction of the bolt's length
};
HGrLightning GrLightningCreate(const GrLightningDesc& desc);

// Where bolts can begin or end, around a source or target. A hemisphere is turned towards the bolt's other end.
enum class GrLightningEndShape : uint32_t { kDisc, kHemisphere, kBall };
struct GrLightningEnd {
    GrLightningEndShape shape = GrLightningEndShape::kDisc;
    GrRange radius = {};
    Vec3 position = {};
};
using GrLightningTarget = GrLightningEnd;
struct GrLightningSource : GrLightningEnd {
    float interval = 1;                // seconds between two bolts
    uint32_t targetMask = 0xFFFFFFFF;  // a bit for each target that it can strike
};
uint32_t GrLightningAddSource(HGrLightning lightning, const GrLightningSource& source);  // only the first 32 strike
void GrLightningAddTarget(HGrLightning lightning, const GrLightningTarget& target);      // at most 32
// Moves a source or a target. The bolts that begin or end there move with it.
void GrLightningSetSource(HGrLightning lightning, uint32_t index, const GrLightningSource& source);
void GrLightningSetTarget(HGrLightning lightning, uint32_t index, const GrLightningTarget& target);
void GrLightningSetColorKeys(HGrLightning lightning, std::span<const GrKey<GrArgb>> keys);
// Ends old bolts and throws new ones, from the sources in `sourceMask` to the targets in `targetMask`. Returns false if
// there are no bolts.
bool GrLightningStep(HGrLightning lightning, uint32_t sourceMask, float seconds, uint32_t targetMask);

// Streaks. Each ribbon is the trail of a moving edge, such as that of a blade.
enum GrStreakFlags : uint32_t {
    kGrStreakKeepsAlpha = 1,    // the trail doesn't fade out
    kGrStreakFixedTexture = 2,  // the texture stays where it was laid down, and doesn't follow the edge
    kGrStreakByDistance = 4,    // `life` and `interval` are distances, not seconds
};
struct GrRibbonDesc {
    uint32_t flags = 0;
    float life = 1;
    float interval = 0.1f;     // seconds between two cross-sections
    float textureRepeats = 1;  // how many times the texture fits into a trail of full length
};
HGrStreak GrStreakCreate(uint32_t transformSlot);
uint32_t GrStreakAddRibbon(HGrStreak streak, const GrRibbonDesc& desc);  // returns its index
// One end of the moving edge.
struct GrStreakPoint {
    Vec3 position;
    Vec3 velocity;  // how this part of the trail drifts
};
void GrStreakUpdate(HGrStreak streak, uint32_t ribbon, float seconds, const GrStreakPoint& a, const GrStreakPoint& b);
void GrStreakSetColor(HGrStreak streak, uint32_t ribbon, GrArgb color);
void GrStreakEndFrame(HGrStreak streak);  // call this after the ribbons' updates
