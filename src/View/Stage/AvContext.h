// What all that is shown of the agents needs to know: where the camera is, and what kind of map this is.
#pragma once

#include <optional>
#include <string_view>

#include "Engine/Model/Model.h"
#include "Engine/Services/MapPoint.h"
#include "Engine/Text/Text.h"

constexpr float kAvViewDistance = 5000;  // nothing of an agent is seen from further away

void AvCameraSet(const Vec3& eye, const Vec3& target);
const Vec3& AvCameraGetEye();
Vec2 AvCameraGetForward2d();  // a unit vector
float AvCameraDistance(const Vec3& point);

enum AvInstanceType : int32_t { kAvInTown, kAvInField, kAvInNoMap };
void AvMapStartup();
void AvMapShutdown();
void AvMapAdvance(float seconds);
AvInstanceType AvMapGetInstanceType();
uint32_t AvMapGetMapType();
uint32_t AvMapGetMapFlags();
bool AvMapShowsTeamColors();
bool AvMapAppears();  // it is just being shown: a picture may take longer, if nothing has to change afterwards
Vec3 AvMapGroundPoint(const MapPoint& point);

// Null: there is no such file, or it can't be shown. For effects, which are better left out than shown as a pillar.
HModel AvCreateEffectModel(uint32_t file, const Vec3& position, uint32_t flags = kModelNoImpostor);
bool AvPreloadModelFile(uint32_t file);  // false: it is still being read

// Where a model's link points were last drawn.
std::optional<Vec3> AvGetLinkPoint(HModel model, uint32_t key);
bool AvGetLinkPoints(HModel model, uint32_t key, std::span<Vec3> points);  // false: it has fewer; none is written

void AvLogAgent(CodedString name, std::string_view message);  // as a warning

float AvWrapAngle(float angle);  // by one turn at most

struct AvRay {
    Vec3 origin, direction;
};
struct AvCylinder {  // upright; its top has the smaller z
    Vec2 center;
    float radius, top, bottom;
};
// `limit` is how far to look, and is shortened by a hit: below 0, from inside. A vertical ray misses.
bool AvSegmentHitsCylinder(const AvRay& ray, const AvCylinder& cylinder, float& limit);
