// The modes in which the player steers a character.
#include <algorithm>
#include <cmath>

#include "Client/Char/ChCliRequests.h"
#include "Const/ConstChar.h"
#include "Engine/Event/EvtInput.h"
#include "Ui/Game/Camera/GmCamMode.h"
#include "View/Agent/AvApi.h"

namespace {

constexpr GmCamState::DistanceLimits kFirstPerson = {1, 2}, kMounted = {400, 550}, kDuel = {600, 800};

Vec3 Raised(Vec3 point, float height) { return {point.x, point.y, point.z - height}; }
// Returns whether the player has stopped moving the camera.
bool IsLeftAlone(const GmCamState& state) {
    constexpr float kPauseSeconds = 0.25f;
    return std::min(state.since.input, state.since.reset) >= kPauseSeconds;
}

// After the player has turned the character by keys, the camera turns along when attacks turn the character. This
// begins when both face the same way, and ends when the player moves the camera or gives an order.
class HeadingCoupling {
public:
    // `facing` is where the character looks now. ChCliOwnGetFacing returns where it should look.
    bool Update(GmCamState& state, Vec2 facing) {
        const bool isAlignedNow =
            std::abs(GmAngleWrapToPi(state.target.yaw - GmAngleOf(ChCliOwnGetFacing()))) <= kMathDegree;
        const bool wasTurnedLast = state.since.turn < std::min(state.since.input, state.since.order);
        m_isAligned = isAlignedNow || (wasTurnedLast && m_isAligned);
        if (!wasTurnedLast || !m_isAligned) return false;
        ChCliOwnCharSetFacing(facing);  // otherwise, the character would turn back after an attack
        const bool hasJustAttacked = ChCliOwnRecentlySourced();
        if (hasJustAttacked) state.SetYaw(GmAngleOf(facing));
        return true;
    }

private:
    bool m_isAligned = false;
};

class Following : public GmCamMode {
public:
    explicit Following(GmCamState& state) : GmCamMode(state) { state.RestorePlayerView(); }

protected:
    void OnLeave() override { SetLimits(); }  // for a cinematic, which has no limits of its own
    void SetEffectActive(uint32_t skill, bool isActive) override {
        if (skill == kGmSkillMounted) m_isMounted = isActive;
        if (skill == kGmSkillFixedEyeLevel) m_isEyeLevelFixed = isActive;
    }
    void OnRotate(uint32_t buttons, Vec2 motion) override {
        GmCamMode::OnRotate(buttons, motion);
        if (!m_state.isFreeLook) TurnCharacterWithView();
    }
    void OnZoom(int32_t steps) override {
        if (m_state.isFirstPerson)
            m_state.stepsOutward += float(std::max(-steps, 0));
        else
            GmCamMode::OnZoom(steps);
    }

    void Follow(float seconds, float rate, AgentId subject, float level = kGmCamEyeLevel) {
        constexpr float kAheadOfMount = 150, kAboveMount = 180, kFixedEyeLevel = 80;
        const Vec2 facing = AvGetAgentFacing(subject);
        Vec3 point = AvGetAgentPosition(subject);
        if (m_isMounted)
            point += Vec3{facing.x * kAheadOfMount, facing.y * kAheadOfMount, -kAboveMount};
        else
            point.z -= m_isEyeLevelFixed ? kFixedEyeLevel : level * AvGetAgentHeight(subject);
        SetLimits();
        m_state.Update(seconds, rate, point, facing);
    }

    // Leaves the first-person view after a few quick steps of the wheel. A single accidental step isn't enough.
    void LeaveFirstPerson(float seconds) {
        if (m_state.stepsOutward <= 2) {
            m_state.stepsOutward = std::max(m_state.stepsOutward - seconds / 2, 0.0f);
            return;
        }
        m_state.stepsOutward = 0;
        m_state.isFirstPerson = false;
        SetLimits();
        OnZoom(-1);
    }

    // Slowly moves the camera closer, if the player only walks and has never zoomed.
    void CreepCloser(float seconds) {
        constexpr float kPatienceSeconds = 60, kNear = 275, kSpeed = 5;
        const GmCamState::Timers& since = m_state.since;
        if (std::min(since.order, since.selection) >= kPatienceSeconds && since.zoom == kGmUnset &&
            m_state.target.distance > kNear)
            m_state.AddDistance(-std::min(m_state.target.distance - kNear, kSpeed * seconds), GmCamState::kEased);
    }

private:
    void SetLimits() {
        m_state.distanceLimits = m_state.isFirstPerson ? kFirstPerson
                                 : m_isMounted         ? kMounted
                                                       : GmCamState::DistanceLimits();
    }

    bool m_isMounted = false, m_isEyeLevelFixed = false;
};

class Standing : public Following {
    using Following::Following;

    bool Update(float seconds, AgentId subject) override {
        constexpr float kSeatedEyeLevel = 0.33f;
        if (!AvAgentIsValid(subject)) return false;
        LeaveFirstPerson(seconds);
        m_coupling.Update(m_state, AvGetAgentFacing(subject));
        Follow(seconds, kGmCamUsualRate, subject,
               AvGetAgentFlags(subject) & kStatusSits ? kSeatedEyeLevel : kGmCamEyeLevel);
        return true;
    }
    void OnZoom(int32_t steps) override {
        Following::OnZoom(steps);
        TurnCharacterWithView();
        const bool isClosest = m_state.target.distance == kGmCamNearest;
        if (isClosest) m_state.isFirstPerson = true;
    }

    HeadingCoupling m_coupling;
};

class WalkingByKeys : public Following {
    using Following::Following;

    bool Update(float seconds, AgentId subject) override {
        if (!AvAgentIsValid(subject)) return false;
        LeaveFirstPerson(seconds);
        // The keys decide where the character should face. Its figure turns more slowly.
        if (IsLeftAlone(m_state) && !m_state.isFreeLook) m_state.SetYaw(GmAngleOf(ChCliOwnGetFacing()));
        CreepCloser(seconds);
        constexpr float kFastRate = 8;
        Follow(seconds, kFastRate, subject);
        return true;
    }
};

class WalkingByMouse : public Following {
    using Following::Following;

    bool Update(float seconds, AgentId subject) override {
        if (!AvAgentIsValid(subject)) return false;
        if (IsLeftAlone(m_state)) m_state.SetYaw(GmAngleOf(AvGetAgentFacing(subject)));
        CreepCloser(seconds);
        constexpr float kSlowRate = 0.8f;
        Follow(seconds, kSlowRate, subject);
        return true;
    }
    // The player can't move the camera. So free look doesn't matter in Update, either.
    void OnRotate(uint32_t, Vec2) override {}
    void OnZoom(int32_t) override {}
};

class Duel : public GmCamMode {
    using GmCamMode::GmCamMode;

    bool Update(float seconds, AgentId subject) override {
        constexpr float kAside = -0.2007129f;  // turned by 11.5°, so that neither fighter hides the other
        if (!AvAgentIsValid(subject)) return false;
        Vec3 point = AvGetAgentPosition(subject);
        Vec2 facing = AvGetAgentFacing(subject);
        const bool isCoupled = m_coupling.Update(m_state, facing);
        m_state.distanceLimits = {};
        if (const AgentId other = FindOpponent()) {
            m_state.distanceLimits = kDuel;
            const Vec3 way = AvGetAgentPosition(other) - point;
            point += way * 0.5f;
            const float yaw = GmAngleWrapToPi(GmAngleOf(GmFlat(way)) + kAside);
            facing = {std::cos(yaw), std::sin(yaw)};
            if (isCoupled && IsLeftAlone(m_state)) m_state.SetYaw(yaw);
        }
        m_state.Update(seconds, kGmCamUsualRate, Raised(point, kGmCamEyeLevel * AvGetAgentHeight(subject)), facing);
        return true;
    }
    // In this mode, the pitch no longer depends on the distance after the player has moved the camera in any way.
    void OnRotate(uint32_t buttons, Vec2 motion) override {
        m_state.isPitchChosen = true;
        GmCamMode::OnRotate(buttons, motion);
    }
    void OnZoom(int32_t steps) override {
        m_state.isPitchChosen = true;
        GmCamMode::OnZoom(steps);
    }

    // Prefers non-combatants, because a fighter in the boxing rings can be one.
    static AgentId FindOpponent() {
        for (AgentId agent : AvEnumAgents(kAvBystanders))
            if (AgAgentExists(agent) && AgGetAgentAllegiance(agent) == kConstNonCombatantTag) return agent;
        auto foes = AvEnumAgents(kAvHostiles);
        return foes.empty() ? 0 : foes.front();
    }

    HeadingCoupling m_coupling;
};

}  // namespace

void GmCamMode::OnRotate(uint32_t buttons, Vec2 motion) {
    if (buttons & kEvtRightHeld) {
        constexpr float kYawSpeed = -0.67f * kGmPi, kPitchSpeed = -kGmPi / 2;
        m_state.AddYaw(motion.x * kYawSpeed, GmCamState::kAtOnce);
        m_state.AddPitch(motion.y * kPitchSpeed, GmCamState::kAtOnce);
    } else if (buttons & kEvtMiddleHeld && motion.y) {
        constexpr float kBrakingWay = 375, kSpeed = 750;
        // Moving closer becomes slower near the character.
        const float way = m_state.target.distance - kGmCamNearest;
        const float brake = motion.y <= 0 ? 1 : std::clamp(way / kBrakingWay, 0.2f, 1.0f);
        m_state.AddDistance(brake * motion.y * -kSpeed, GmCamState::kAtOnce);
        m_state.since.zoom = 0;
    }
}

void GmCamMode::OnZoom(int32_t steps) {
    constexpr float kStep = kGmCamFarthest / 8;
    if (!steps) return;
    m_state.AddDistance(float(-steps) * kStep, GmCamState::kAtOnce);
    m_state.since.zoom = 0;
}

void GmCamMode::TurnCharacterWithView() const {
    const float yaw = m_state.target.yaw;
    if (yaw != kGmUnset) ChCliOwnCharSetFacing({std::cos(yaw), std::sin(yaw)});
}

std::unique_ptr<GmCamMode> GmCamModeFollow(GmCamState& state) { return std::make_unique<Standing>(state); }
std::unique_ptr<GmCamMode> GmCamModeFastFollow(GmCamState& state) { return std::make_unique<WalkingByKeys>(state); }
std::unique_ptr<GmCamMode> GmCamModeLockedFollow(GmCamState& state) { return std::make_unique<WalkingByMouse>(state); }
std::unique_ptr<GmCamMode> GmCamModeDuel(GmCamState& state) { return std::make_unique<Duel>(state); }
