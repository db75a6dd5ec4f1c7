#include "View/Stage/AvContext.h"

#include <algorithm>
#include <numbers>

#include "Base/rtl/Log.h"
#include "Base/rtl/Owned.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMission.h"
#include "Engine/Archive/File.h"
#include "Engine/Map/Map.h"

namespace {

Vec3 s_eye = {};
Vec2 s_forward = {1, 0};

AvInstanceType s_instanceType = kAvInNoMap;
uint32_t s_mapType = kMapTypeNone, s_mapFlags = 0;
float s_mapAge = 0;

}  // namespace

void AvCameraSet(const Vec3& eye, const Vec3& target) {
    s_eye = eye;
    const Vec2 ahead = {target.x - eye.x, target.y - eye.y};
    // A camera that looks straight down keeps its last direction.
    if (Vec2Dot(ahead, ahead) > 1e-12f) s_forward = MathVec2Normalize(ahead);
}

const Vec3& AvCameraGetEye() { return s_eye; }
Vec2 AvCameraGetForward2d() { return s_forward; }
float AvCameraDistance(const Vec3& point) { return Vec3Length(point - s_eye); }

void AvMapStartup() {
    s_instanceType = AvInstanceType(MsCliGetInstanceType());
    const MapRecord& map = ConstMissionGet(MsCliGetMapId());
    s_mapType = map.type;
    s_mapFlags = map.flags;
    s_mapAge = 0;
}

void AvMapShutdown() {
    s_instanceType = kAvInNoMap;
    s_mapType = kMapTypeNone;
    s_mapFlags = 0;
}

AvInstanceType AvMapGetInstanceType() { return s_instanceType; }
uint32_t AvMapGetMapType() { return s_mapType; }
uint32_t AvMapGetMapFlags() { return s_mapFlags; }
bool AvMapShowsTeamColors() { return AvMapGetMapFlags() & kMapIsPvp; }
void AvMapAdvanceAge(float seconds) {
    // A slow frame counts as no longer than this. Otherwise, the slow frames at the start would end
    // AvMapHasJustAppeared too soon.
    constexpr float kMostSeconds = 0.1f;
    s_mapAge += std::min(seconds, kMostSeconds);
}
bool AvMapHasJustAppeared() {
    constexpr float kSeconds = 3;
    return s_mapAge <= kSeconds;
}
Vec3 AvMapGroundPoint(const MapPoint& point) {
    constexpr float kRadius = 1;
    return {point.x, point.y, MapGetAltitude(point, kRadius)};
}

HModel AvCreateEffectModel(uint32_t file, const Vec3& position, uint32_t flags) {
    if (!file) return nullptr;
    Owned model(ModelCreate(FileIdToName(file), position, flags));
    return ModelIsBuilt(model) ? model.Release() : nullptr;
}

bool AvPreloadModelFile(uint32_t file) { return !file || ModelPreloadFile(FileIdToName(file)); }

std::optional<Vec3> AvGetLinkPoint(HModel model, uint32_t key) {
    Vec3 point;
    return AvGetLinkPoints(model, key, {&point, 1}) ? std::optional(point) : std::nullopt;
}

bool AvGetLinkPoints(HModel model, uint32_t key, std::span<Vec3> points) {
    const std::vector<ModelLinkPoint> found = ModelGetLinkPoints(model, key);
    if (found.size() < points.size()) return false;
    for (size_t i = 0; i < points.size(); ++i) points[i] = found[i].position;
    return true;
}

void AvLogAgent(CodedString name, std::string_view message) {
    constexpr TextId kNameAndMessage = 1864;
    const std::u16string wide(message.begin(), message.end());
    TextDecode(
        TextEncodeFormat(kNameAndMessage, {{kCoded1, name}, {kStr2, wide.c_str()}}),
        [](UserWord, const char16_t* line) { LogDispatch(kLogProblem, line); }, 0);
}

float AvWrapAngle(float angle) {
    constexpr float kPi = std::numbers::pi_v<float>;
    return angle > kPi ? angle - 2 * kPi : angle < -kPi ? angle + 2 * kPi : angle;
}

bool AvSegmentHitsCylinder(const AvRay& ray, const AvCylinder& cylinder, float& limit) {
    const Vec2 along = {ray.direction.x, ray.direction.y};
    if (Vec2Dot(along, along) == 0) return false;
    float enters, leaves;  // the distances at which the ray crosses the cylinder's side
    const bool crossesSide = MathIntersectLineCircle2dRoots({cylinder.center, cylinder.radius},
                                                            {ray.origin.x, ray.origin.y}, along, enters, leaves);
    if (!crossesSide || enters > limit) return false;
    const float zIn = ray.origin.z + enters * ray.direction.z, zOut = ray.origin.z + leaves * ray.direction.z;
    if (std::max(zIn, zOut) <= cylinder.top || std::min(zIn, zOut) >= cylinder.bottom) return false;
    limit = enters;
    return true;
}
