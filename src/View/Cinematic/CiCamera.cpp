#include "View/Cinematic/CiCamera.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Log.h"
#include "Client/AgentViews.h"
#include "Client/Mission/MsCli.h"
#include "Client/Service.h"

namespace {

using enum CiOpcode;

constexpr float kNarrowestView = 0.5235988f, kWidestView = 2.3561945f;  // 30 and 135 degrees

float Mix(float from, float to, float share) { return from + (to - from) * share; }

// Makes the next key the current one, if its time has come.
template <class Keys>
bool GoToNextKeyIfDue(Keys& keys, float clock) {
    if (keys.size() < 2 || keys[1].time > clock) return false;
    keys.pop_front();
    return true;
}

template <class Keys>
auto* Approached(Keys& keys) {
    return keys.size() >= 2 && keys[1].isApproached ? &keys[1] : nullptr;
}

}  // namespace

const CiActorsAndPlaces::Character* CiActorsAndPlaces::FindCharacter(uint32_t token) const {
    return ServiceFind(characters, token);
}
const Vec3* CiActorsAndPlaces::FindPosition(uint32_t token) const { return ServiceFind(positions, token); }

// Bits 1 and 2: the turn. Bits 3 and 4: the ease. Bit 0 only makes `flags` differ from 0, which stands for a jump.
CiCamera::Key CiCamera::Key::FromFlags(float time, uint32_t flags) {
    const uint32_t turn = flags >> 1 & 3, ease = flags >> 3 & 3;
    return {time, flags != 0, Ease(std::min(ease, uint32_t(kFastStart))), Turn(std::min(turn, uint32_t(kYawGrows)))};
}

float CiCamera::Key::Progress(const Key& from, float clock) const {
    const float share = (clock - from.time) / (time - from.time);
    constexpr float kThird = 0.333f;
    return ease == kSlowStart ? share * share * share : ease == kFastStart ? std::pow(share, kThird) : share;
}

void CiCamera::StartFromGameView() {
    CinematicView view = {Vec3Splat(INFINITY), Vec3Splat(INFINITY), INFINITY};  // stays infinite if nobody answers
    FrameBroadcast(kCinematicQueryGameCamera, view);
    const Vec3 offset = view.eye - view.lookAt;
    const float distance = Vec3Length(offset);
    m_capturedLookAt = std::isfinite(distance) ? view.lookAt : Vec3{};
    m_capturedOrbit = {1, 0, 0};
    if (std::isnormal(distance))
        m_capturedOrbit = {distance, std::atan2(offset.y, offset.x),
                           std::asin(std::clamp(-offset.z / distance, -1.f, 1.f))};
    m_orbit = m_capturedOrbit;
    m_lookAt = m_capturedLookAt;
    m_fieldOfView = kCiFieldOfView;  // not that of the game's camera
}

void CiCamera::ReturnToCapturedView() {
    m_orbitKeys.clear();
    m_fovKeys.clear();
    m_lookAtKeys.clear();
    m_orbit = m_capturedOrbit;
    m_lookAt = m_capturedLookAt;
    m_fieldOfView = kCiFieldOfView;
}

void CiCamera::AddStartKeys(float time) {
    m_orbitKeys.push_back({{time}, m_orbit});
    m_fovKeys.push_back({{time}, m_fieldOfView});
    m_lookAtKeys.push_back({{time}, kLookAtPosition, 0, 0, m_lookAt, true});
}

bool CiCamera::AddKey(const CinematicCommand& command, float time) {
    const auto& operands = command.operands;
    switch (command.opcode) {
        case kCameraPosition:
            m_orbitKeys.push_back(
                {Key::FromFlags(time, operands[3]), Orbit{command.Real(0), command.Real(1), command.Real(2)}});
            return true;
        case kCameraPositionReset: m_orbitKeys.push_back({Key::FromFlags(time, operands[3])}); return true;
        case kCameraFov: m_fovKeys.push_back({Key::FromFlags(time, operands[1]), command.Real(0)}); return true;
        case kCameraFovReset: m_fovKeys.push_back({Key::FromFlags(time, operands[1]), kCiFieldOfView}); return true;
        case kLookAtCharacter:
        case kLookAtPosition:
        case kLookAtPositionWithHeight:
        case kLookAtReset:
        case kLookAtFollowCharacter:
            m_lookAtKeys.push_back({Key::FromFlags(time, operands[1]), command.opcode, operands[0], operands[2]});
            return true;
        default: return false;
    }
}

void CiCamera::Advance(float clock, const CiActorsAndPlaces& actorsAndPlaces) {
    auto hasBegun = [clock](const auto& keys) { return !keys.empty() && keys.front().time <= clock; };
    if (hasBegun(m_orbitKeys)) AdvanceOrbit(clock);
    if (hasBegun(m_fovKeys)) AdvanceFov(clock);
    if (hasBegun(m_lookAtKeys)) AdvanceLookAt(clock, actorsAndPlaces);
}

void CiCamera::AdvanceOrbit(float clock) {
    while (GoToNextKeyIfDue(m_orbitKeys, clock)) continue;
    OrbitKey& current = m_orbitKeys.front();
    if (!current.orbit) current.orbit = m_capturedOrbit;
    m_orbit = *current.orbit;
    OrbitKey* next = Approached(m_orbitKeys);
    if (!next) return;
    if (!next->orbit) next->orbit = m_capturedOrbit;

    const float fromYaw = CiWrapAngle(m_orbit.yaw);
    float toYaw = CiWrapAngle(next->orbit->yaw);
    const bool isGrowingShorter = fromYaw > toYaw ? fromYaw - toYaw > kCiHalfTurn : toYaw - fromYaw <= kCiHalfTurn;
    const bool yawGrows = next->turn == Key::kShorter ? isGrowingShorter : next->turn == Key::kYawGrows;
    if (yawGrows && toYaw < fromYaw) toYaw += kCiFullTurn;
    if (!yawGrows && toYaw > fromYaw) toYaw -= kCiFullTurn;

    const float share = next->Progress(current, clock);
    m_orbit = {Mix(m_orbit.distance, next->orbit->distance, share), Mix(fromYaw, toYaw, share),
               Mix(m_orbit.pitch, next->orbit->pitch, share)};
}

void CiCamera::AdvanceFov(float clock) {
    while (GoToNextKeyIfDue(m_fovKeys, clock)) continue;
    const FovKey &current = m_fovKeys.front(), *next = Approached(m_fovKeys);
    m_fieldOfView = next ? Mix(current.value, next->value, next->Progress(current, clock)) : current.value;
    // Half a turn is the most that makes sense. GetView also replaces what is wider than kWidestView.
    if (m_fieldOfView < kNarrowestView || m_fieldOfView > kCiHalfTurn) m_fieldOfView = kCiFieldOfView;
}

// Characters move. So if the camera follows a character, or is turning towards one, the position is looked up in every
// frame.
void CiCamera::AdvanceLookAt(float clock, const CiActorsAndPlaces& actorsAndPlaces) {
    while (GoToNextKeyIfDue(m_lookAtKeys, clock)) {  // m_lookAt follows each key, because Resolve may fall back to it
        if (!m_lookAtKeys.front().isResolved) Resolve(m_lookAtKeys.front(), actorsAndPlaces);
        m_lookAt = m_lookAtKeys.front().point;
    }
    LookAtKey &current = m_lookAtKeys.front(), *next = Approached(m_lookAtKeys);
    const bool follows = current.opcode == kLookAtFollowCharacter;
    if (!current.isResolved || follows) Resolve(current, actorsAndPlaces);
    m_isLookAtMoving = next != nullptr;
    if (!next || follows) {
        m_lookAt = current.point;
        return;
    }

    // The key of kLookAtFollowCharacter needs no test: the camera jumps to it.
    if (!next->isResolved || next->opcode == kLookAtCharacter) Resolve(*next, actorsAndPlaces);
    m_lookAt = current.point + (next->point - current.point) * next->Progress(current, clock);
}

// Finds the point that the key means. If it isn't available yet, the camera keeps looking at the same point, and the
// next frame tries again. The z axis points down.
void CiCamera::Resolve(LookAtKey& key, const CiActorsAndPlaces& actorsAndPlaces) const {
    constexpr float kChestHeight = 0.75f;
    auto findAgent = [&](uint32_t token, const char* role) -> std::optional<AgentId> {
        const CiActorsAndPlaces::Character* character = actorsAndPlaces.FindCharacter(token);
        if (!character) LogPrintf(kLogProblem, "%s token %d unavailable for resolution", role, token);
        if (!character || !Views().AvAgentIsValid(character->agent)) return {};
        return character->agent;
    };

    key.point = m_lookAt;
    if (key.opcode == kLookAtReset) {
        key.point = m_capturedLookAt;
    } else if (key.opcode == kLookAtCharacter || key.opcode == kLookAtFollowCharacter) {
        const std::optional<AgentId> agent = findAgent(key.token, "Character");
        if (!agent) return;
        key.point = Views().AvGetAgentPosition(*agent);
        key.point.z -= kChestHeight * Views().AvGetAgentHeight(*agent);
    } else {
        const Vec3* position = actorsAndPlaces.FindPosition(key.token);
        if (!position) return LogPrintf(kLogProblem, "Position token %d unavailable for resolution", key.token);
        key.point = *position;
        if (key.opcode == kLookAtPositionWithHeight) {
            const std::optional<AgentId> agent = findAgent(key.heightToken, "Relative");
            if (!agent) return;
            key.point.z -= Views().AvGetAgentHeight(*agent);
        }
    }
    key.isResolved = true;
}

CinematicView CiCamera::GetView(float clockForLog) const {
    // The 0 in the message stands for flags that this camera lacks, the 2 for a moving point.
    if (m_orbit.distance == 0)
        LogPrintfOnce(
            kLogProblem, __FILE__, __LINE__,
            "Cinematic Camera: mission=%d, t=%g, lookAt=(%g,%g,%g) cam=(%g,%g,%d) lookAtStart=(%g,%g,%g), flags=%x",
            MsCliGetMapId(), clockForLog, m_lookAt.x, m_lookAt.y, m_lookAt.z, m_orbit.yaw, m_orbit.pitch, 0,
            m_capturedLookAt.x, m_capturedLookAt.y, m_capturedLookAt.z, m_isLookAtMoving ? 2 : 0);
    // A field of view that is too wide isn't shown, but later keys may still start from it.
    const float fieldOfView = m_fieldOfView > kWidestView ? kCiFieldOfView : m_fieldOfView;
    const float distance = std::max(m_orbit.distance, 1.f), across = distance * std::cos(m_orbit.pitch);
    const Vec3 offset = {across * std::cos(m_orbit.yaw), across * std::sin(m_orbit.yaw),
                         -distance * std::sin(m_orbit.pitch) - eyeHeightOffset};
    return {m_lookAt + offset, m_lookAt, fieldOfView, m_isLookAtMoving};
}
