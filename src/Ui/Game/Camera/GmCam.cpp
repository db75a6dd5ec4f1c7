#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "Base/rtl/Assign.h"
#include "Base/rtl/Random.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Camera/GmCamMode.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"

namespace {

Vec3 RandomOffset(float size) {
    return Vec3{RandomGetFloat() - 0.5f, RandomGetFloat() - 0.5f, RandomGetFloat() - 0.5f} * size;
}

// A shake along a smooth curve through random offsets.
class SmoothShake {
public:
    SmoothShake(float amplitude, float period) : m_amplitude(amplitude), m_period(period) {
        for (Vec3& key : m_keys) key = RandomOffset(amplitude);
    }
    void Advance(float seconds) {
        m_phase += seconds / m_period;
        // Replaces a key for each period that has passed. After three periods, all keys are new.
        for (size_t i = 0; i < m_keys.size() && float(i + 1) <= m_phase; ++i)
            m_keys = {m_keys[1], m_keys[2], RandomOffset(m_amplitude)};
        m_phase = std::isfinite(m_phase) ? m_phase - std::floor(m_phase) : 0;  // a tiny period makes it infinite
    }
    // Moves from the second key to the third while the phase grows from 0 to 1. The keys' weights add up to 1.
    Vec3 Offset() const {
        const float t = m_phase, bend = t * t * (0.75f - 0.25f * t);
        const Vec3 outer = m_keys[0] * (bend - t / 2) + m_keys[2] * (bend + t / 2);
        return outer + m_keys[1] * (1 - 2 * bend);
    }

private:
    float m_amplitude, m_period, m_phase = 0;
    std::array<Vec3, 3> m_keys;
};

constexpr uint8_t kOpaque = 255;
constexpr GmCamRequest kNoRequest = kGmCamRequests;
// The first of these requests that is set decides the mode.
constexpr GmCamRequest kPrecedence[] = {kGmCamFree, kGmCamOverview, kGmCamObserving,      kGmCamCinematic,
                                        kGmCamDead, kGmCamDuel,     kGmCamWalkingByMouse, kGmCamWalkingByKeys};

struct GmCamera {
    AgentId subject = 0;
    uint32_t marker = 0;
    std::array<bool, kGmCamRequests> requests = {};
    GmCamRequest deciding = kNoRequest;
    std::shared_ptr<GmCamMode> mode;      // shared with GmCamUpdate, because a mode's own update may replace it
    bool showsCinematic = false;          // `mode` is the cinematic
    std::map<uint32_t, uint32_t> skills;  // the skills that affect the player's character, by buff number
    bool isReversed = false;
    GmCamView lastValid = {{1, 1, 1}, {}, kGmCamFov};

    float shakeSeconds = 0, shakeMagnitude = 0;
    std::optional<SmoothShake> smoothShake;

    AgentId faded = 0;
    std::optional<uint8_t> opacity;  // none: unknown, because other code may have changed it
};
GmCamera s_camera;
GmCamState s_state;

std::unique_ptr<GmCamMode> MakeMode() {
    const AgentId subject = s_camera.subject;
    switch (s_camera.deciding) {
        case kGmCamFree: return GmCamModeFree(s_state);
        case kGmCamOverview:
            return subject || s_camera.marker ? GmCamModeOverview(s_state, subject, s_camera.marker) : nullptr;
        case kGmCamObserving:
            return subject || s_camera.marker ? GmCamModeSpectate(s_state, subject, s_camera.marker) : nullptr;
        default: break;
    }
    if (!AvAgentIsValid(subject)) return GmCamModeFollow(s_state);  // shows nothing until there is an agent
    switch (s_camera.deciding) {
        case kGmCamCinematic: return GmCamModeCinematic(s_state);
        case kGmCamDead: return GmCamModeOrbit(s_state, subject);
        case kGmCamDuel: return GmCamModeDuel(s_state);
        case kGmCamWalkingByMouse: return GmCamModeLockedFollow(s_state);
        case kGmCamWalkingByKeys: return GmCamModeFastFollow(s_state);
        default: return GmCamModeFollow(s_state);
    }
}

void RebuildMode() {
    if (s_camera.mode) s_camera.mode->OnLeave();
    s_camera.opacity.reset();
    s_camera.showsCinematic = s_camera.deciding == kGmCamCinematic && AvAgentIsValid(s_camera.subject);
    s_camera.mode = MakeMode();
    if (s_camera.mode)
        for (const auto& [buff, skill] : s_camera.skills) s_camera.mode->SetEffectActive(skill, true);
}

GmCamView GetView(bool mayBeReversed) {
    const GmCamPointSmoother& eye = mayBeReversed && s_camera.isReversed ? s_state.reverseEye : s_state.eye;
    GmCamView view = {eye.current, s_state.lookAt.current, s_state.fov};
    if (s_camera.shakeSeconds) {
        const Vec3 offset =
            s_camera.smoothShake ? s_camera.smoothShake->Offset() : RandomOffset(s_camera.shakeMagnitude);
        view.eye += offset;
        view.lookAt += offset;
    }
    // A view straight up or down has no upward direction, so the last valid one stays.
    if (eye.IsSet() && GmFlat(view.eye) != GmFlat(view.lookAt)) s_camera.lastValid = view;
    return {s_camera.lastValid.eye, s_camera.lastValid.lookAt, view.fov};
}

// Fades the player's character if the eye comes too close to it.
void FadeCharacter(const GmCamView& view) {
    constexpr float kGone = 55, kWhole = 65;
    for (const auto& [buff, skill] : s_camera.skills)
        if (skill == kGmSkillMounted) return;  // the camera then looks at a point ahead of the character
    const float distance = Vec3Length(view.lookAt - view.eye);
    const AgentId agent = distance < kWhole ? AvGetControlledAgent() : 0;
    const auto opacity = uint8_t(std::lround(std::clamp((distance - kGone) / (kWhole - kGone), 0.0f, 1.0f) * kOpaque));
    if (agent == s_camera.faded && opacity == s_camera.opacity) return;

    const auto apply = [](AgentId to, uint8_t alpha) {
        if (!AvAgentIsValid(to)) return;
        AvSetAgentAlphaLimit(to, alpha);
        // An invisible character turns along with the player's view. In a cinematic, it stands as the scene wants it.
        ChCliSetAutoFace(alpha == 0 && !AvInCinematic());
    };
    if (s_camera.faded != agent) apply(s_camera.faded, kOpaque);
    s_camera.faded = agent;
    s_camera.opacity = opacity;
    apply(agent, opacity);
}

// In the boxing rings, these skills make the camera show both fighters.
bool IsDuelSkillHere(uint32_t skill) {
    const uint32_t map = MsCliGetMapId();
    return map >= 686 && map <= 688 &&
           ((skill >= 2310 && skill <= 2327) || (skill >= 2401 && skill <= 2408) || skill == 2410);
}

}  // namespace

void GmCamUpdate(float seconds, GmCamView& view) {
    // Updates a cinematic even if it isn't shown, as for observers and for players without a character. Otherwise it
    // would never end.
    if (GmCamGetModeRequest(kGmCamCinematic) && !s_camera.showsCinematic) CiCliUpdate(seconds);
    if (s_camera.shakeSeconds) {
        s_camera.shakeSeconds = std::max(s_camera.shakeSeconds - seconds, 0.0f);
        if (s_camera.smoothShake) s_camera.smoothShake->Advance(seconds);
    } else {
        s_camera.smoothShake.reset();
    }
    const std::shared_ptr<GmCamMode> mode = s_camera.mode;
    if (!mode || !mode->Update(seconds, s_camera.subject)) return;
    view = GetView(true);
    FadeCharacter(view);
}

GmCamView GmCamGetCurrentView() { return GetView(true); }

Vec3 GmCamGetViewVector() {
    const GmCamView view = GetView(false);
    return view.lookAt - view.eye;
}

GmCamView GmCamDefaultEye(Vec2 point, float yaw) {
    constexpr float kEyeLevel = 80;
    const GmCamState::Orbit orbit;
    const Vec3 lookAt = {point.x, point.y, MapQueryTerrainAltitude(point, 0) - kEyeLevel};
    const float flat = std::cos(orbit.pitch);
    const Vec3 ahead = {std::cos(yaw) * flat, std::sin(yaw) * flat, std::sin(orbit.pitch)};
    return {lookAt - ahead * orbit.distance, lookAt, kGmCamFov};
}

void GmCamReset() {
    if (s_camera.mode) s_camera.mode->OnLeave();
    s_camera = {};
    s_state.Reset();
}

void GmCamFollowAgent(AgentId agent) {
    s_camera.subject = agent;
    s_camera.marker = 0;
    RebuildMode();
}

void GmCamFollowMarker(uint32_t marker) {
    s_camera.subject = 0;
    s_camera.marker = marker;
    RebuildMode();
}

void GmCamForgetAgent(AgentId agent) {
    if (agent != s_camera.subject) return;
    s_camera.subject = 0;
    if (s_camera.deciding != kGmCamCinematic) RebuildMode();  // a cinematic goes on without its subject
}

void GmCamSetModeRequest(GmCamRequest request, bool isSet) {
    s_camera.requests.at(request) = isSet;
    const auto first = std::ranges::find_if(kPrecedence, GmCamGetModeRequest);
    const GmCamRequest deciding = first == std::end(kPrecedence) ? kNoRequest : *first;
    if (Assign(s_camera.deciding, deciding)) RebuildMode();
}

bool GmCamGetModeRequest(GmCamRequest request) { return s_camera.requests.at(request); }

void GmCamRotate(uint32_t buttons, Vec2 motion) {
    if (s_camera.mode) s_camera.mode->OnRotate(buttons, {motion.x, s_state.invertsY ? -motion.y : motion.y});
    s_state.since.input = 0;
}

void GmCamZoom(int32_t steps) {
    if (s_camera.mode) s_camera.mode->OnZoom(steps);
    s_state.since.input = 0;
}

void GmCamSetFreeLook(bool isOn) { s_state.isFreeLook = isOn; }
bool GmCamIsFreeLook() { return s_state.isFreeLook; }
void GmCamSetInvertY(bool isOn) { s_state.invertsY = isOn; }
void GmCamSetReverseView(bool isOn) {
    if (isOn && GmCamGetModeRequest(kGmCamFree)) return;
    s_camera.isReversed = isOn;
}
void GmCamResetTurnTimer() { s_state.since.turn = 0; }
void GmCamResetOrderTimer() { s_state.since.order = 0; }
void GmCamResetInteractTimer() { s_state.since.selection = 0; }

void GmCamOnSkillStarted(uint32_t skill, uint32_t buff) {
    if (IsDuelSkillHere(skill)) GmCamSetModeRequest(kGmCamDuel, true);
    s_camera.skills[buff] = skill;
    if (s_camera.mode) s_camera.mode->SetEffectActive(skill, true);
}

void GmCamOnSkillEnded(uint32_t buff) {
    const auto entry = s_camera.skills.extract(buff);
    if (!entry) return;
    if (s_camera.mode) s_camera.mode->SetEffectActive(entry.mapped(), false);
    if (IsDuelSkillHere(entry.mapped())) GmCamSetModeRequest(kGmCamDuel, false);
}

void GmCamForgetSkills() {
    while (!s_camera.skills.empty()) GmCamOnSkillEnded(s_camera.skills.begin()->first);
}

// Doesn't end a smooth shake, but only changes how long it lasts.
void GmCamShake(float magnitude, float seconds) {
    s_camera.shakeMagnitude = magnitude;
    s_camera.shakeSeconds = seconds;
}

void GmCamShakeSmooth(float amplitude, float period, float seconds) {
    GmCamShake(0, seconds);
    s_camera.smoothShake.reset();
    if (period > 0) s_camera.smoothShake.emplace(amplitude, period);
}

bool GmCamFreeCamKeyDown(uint32_t key) { return GmCamFlightOnKey(s_state, key, true); }
bool GmCamFreeCamKeyUp(uint32_t key) { return GmCamFlightOnKey(s_state, key, false); }
