// What all code that shows agents needs to know: where the camera is, and what kind of map this is.
#pragma once

#include <optional>
#include <string_view>

#include "Engine/Model/Model.h"
#include "Engine/Services/MapPoint.h"
#include "Engine/Text/Text.h"

constexpr float kAvViewDistance = 5000;  // agents that are further away aren't drawn

void AvCameraSet(const Vec3& eye, const Vec3& target);
const Vec3& AvCameraGetEye();
Vec2 AvCameraGetForward2d();  // a unit vector
float AvCameraDistance(const Vec3& point);

enum AvInstanceType : int32_t { kAvInTown, kAvInField, kAvInNoMap };  // numbered like InstanceType (MsCli.h)
void AvMapStartup();
void AvMapShutdown();
void AvMapAdvanceAge(float seconds);
AvInstanceType AvMapGetInstanceType();
uint32_t AvMapGetMapType();
uint32_t AvMapGetMapFlags();
bool AvMapShowsTeamColors();
// Returns whether the map has only just appeared. Composites are then finished at once, even if that makes frames slow.
bool AvMapHasJustAppeared();
Vec3 AvMapGroundPoint(const MapPoint& point);

// Returns null if the file is missing or can't be shown: it is better to leave out an effect than to show a pillar in
// its place.
HModel AvCreateEffectModel(uint32_t file, const Vec3& position, uint32_t flags = kModelNoImpostor);
bool AvPreloadModelFile(uint32_t file);  // returns false if the file is still being read

// The positions at which a model's link points were last drawn.
std::optional<Vec3> AvGetLinkPoint(HModel model, uint32_t key);
// Returns false, and leaves `points` unchanged, if the model has fewer link points with this key.
bool AvGetLinkPoints(HModel model, uint32_t key, std::span<Vec3> points);

void AvLogAgent(CodedString name, std::string_view message);  // logs a problem with this agent

float AvWrapAngle(float angle);  // returns the same angle from -pi to pi; `angle` may be at most one turn off

struct AvRay {
    Vec3 origin, direction;
};
struct AvCylinder {  // upright; `top` is smaller than `bottom`, since z points down
    Vec2 center;
    float radius, top, bottom;
};
// `limit` is how far to look. A hit lowers it to the distance of the hit, which is negative if the ray begins inside
// the cylinder. Vertical rays never hit.
bool AvSegmentHitsCylinder(const AvRay& ray, const AvCylinder& cylinder, float& limit);
