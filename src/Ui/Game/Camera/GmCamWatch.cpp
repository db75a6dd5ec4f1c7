// The modes in which the player only watches: a cinematic, the player's own corpse, a match.
#include <algorithm>
#include <cmath>

#include "Client/Char/ChCliProgress.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Camera/GmCamMode.h"
#include "View/Agent/AvApi.h"
#include "View/Cinematic/CiCli.h"

namespace {

constexpr float FromDegrees(float angle) { return angle * kMathDegree; }
float FlatDistance(const Vec3& a, const Vec3& b) { return std::hypot(a.x - b.x, a.y - b.y); }

class Cinematic : public GmCamMode {
    using GmCamMode::GmCamMode;

    // Ignores the subject, because the script may remove it and still continue.
    bool Update(float seconds, AgentId) override {
        const CinematicView view = CiCliUpdate(seconds);
        const float fov = view.fieldOfView > 0 ? view.fieldOfView : kGmCamFov;
        m_state.FollowView({view.eye, view.lookAt, fov}, seconds, view.isLookAtMoving);
        if (view.isOver) GmCamSetModeRequest(kGmCamCinematic, false);
        return true;
    }
    void OnZoom(int32_t) override {}
};

class Orbit : public GmCamMode {
public:
    Orbit(GmCamState& state, AgentId corpse) : GmCamMode(state) {
        constexpr float kNear = 150, kFar = 700;
        // Sets out towards the corpse's facing. If that is more than half a turn away, the other way round is shorter.
        const float turn = GmAngleOf(AvGetAgentFacing(corpse)) - state.GetSeenYaw();
        m_direction = turn > 0 ? 1 : -1;
        if (std::abs(turn) >= kGmPi) m_direction = -m_direction;
        state.distanceLimits = {.least = kNear};
        state.OverridePlayerView({FromDegrees(15), FromDegrees(45), kNear, kFar}, kFar);
    }

private:
    bool Update(float seconds, AgentId subject) override {
        constexpr float kTurnSpeed = 0.04f, kRiseSpeed = 100, kRate = 0.2f;  // per second
        if (!AvAgentIsValid(subject)) return false;
        m_state.AddYaw(seconds * m_direction * kTurnSpeed, GmCamState::kEased);
        const bool lies = AvGetHealthMeter(subject).status & kStatusDead;
        const float wanted = lies ? 0 : -kGmCamEyeLevel * AvGetAgentHeight(subject);
        const float step = kRiseSpeed * seconds;
        m_state.target.height += std::clamp(wanted - m_state.target.height, -step, step);
        m_state.Update(seconds, kRate, AvGetAgentPosition(subject), AvGetAgentFacing(subject));
        return true;
    }
    void OnLeave() override { m_state.distanceLimits = {}; }
    void OnRotate(uint32_t buttons, Vec2 motion) override {
        HandOver();
        GmCamMode::OnRotate(buttons, motion);
    }
    void OnZoom(int32_t steps) override {
        HandOver();
        GmCamMode::OnZoom(steps);
    }
    void HandOver() {
        m_direction = 0;
        m_state.isPitchChosen = true;
    }

    float m_direction;
};

class Observing : public GmCamMode {
protected:
    static constexpr float kAboveFeet = 100;

    Observing(GmCamState& state, AgentId subject, uint32_t marker, const GmCamPitchCurve& curve, float distance)
        : GmCamMode(state) {
        state.avoidsObstacles = false;
        state.groundRule = GmCamState::kStaysHigh;
        if (state.remembersView) state.OverridePlayerView(curve, distance);
        // Needed if another mode for observers has overridden the player's view already.
        state.curve = curve;
        state.distanceLimits = {curve.nearDistance, curve.farDistance};

        Vec3 focus = AvGetAgentPosition(subject);
        const MapMarker* followed = subject ? nullptr : ChCliGetMapMarker(marker);
        if (followed) focus = {followed->location.x, followed->location.y, MapGetAltitude(followed->location, 0)};
        focus.z -= kAboveFeet;
        // If another mode for observers replaces this one before the first update, it begins at the same focus.
        if (!state.lookAt.IsSet()) state.lookAt.current = focus;
        m_focus = {state.lookAt.current, focus};
    }

    void OnLeave() override {
        m_state.distanceLimits = {};
        m_state.avoidsObstacles = true;
        m_state.groundRule = GmCamState::kLooksDownMore;
    }
    void LookAtFocus(float seconds) { m_state.Update(seconds, kGmCamUsualRate, m_focus.current, {0, 1}); }

    GmCamPointSmoother m_focus;
};

class Spectate : public Observing {
public:
    Spectate(GmCamState& state, AgentId subject, uint32_t marker)
        : Observing(state, subject, marker, {FromDegrees(15), FromDegrees(36), 150, 1400}, 700) {}

private:
    bool Update(float seconds, AgentId subject) override {
        const bool isThere = AvAgentIsValid(subject);
        m_focus.Approach(isThere ? AvGetAgentPosition(subject) - Vec3{0, 0, kAboveFeet} : m_focus.goal, seconds, 2.5f);
        LookAtFocus(seconds);
        return true;
    }
};

// Looks at the crowd around the subject, from a side that also shows the subject's next opponents.
class Overview : public Observing {
public:
    Overview(GmCamState& state, AgentId subject, uint32_t marker)
        : Observing(state, subject, marker, {FromDegrees(22.5f), FromDegrees(45), kNear, kFar}, kNear) {}

private:
    static constexpr float kNear = 500, kFar = 2250;
    // Radii: of the crowd around the subject, and of the ring in which the opponents are.
    static constexpr float kCrowd = 168, kOpponentsFrom = 1000, kOpponentsTo = 2000;
    static constexpr float kLongWay = 2000;  // while the focus has this far to go, the camera looks from afar

    bool Update(float seconds, AgentId subject) override {
        const bool isThere = AvAgentIsValid(subject) && AgAgentExists(subject);
        Vec3 crowd = Average(isThere ? AvGetAgentPosition(subject) : m_focus.goal, 0, kCrowd, 0);
        if (crowd != m_focus.goal) crowd.z -= kAboveFeet;  // the goal is above the feet already
        const Vec3 opponents =
            Average(crowd, kOpponentsFrom, kOpponentsTo, isThere ? AgGetAgentAllegiance(subject) : 0);

        Vec2 aim = GmFlat(crowd);
        if (FlatDistance(opponents, crowd) > kOpponentsFrom) {
            constexpr float kAimAhead = 600;  // from the crowd towards the opponents
            const float eighth = kGmPi / 4;
            const float angle = std::round(GmAngleOf(GmFlat(opponents - crowd)) / eighth) * eighth;
            aim += Vec2{kAimAhead * std::cos(angle), kAimAhead * std::sin(angle)};
        }
        const float way = FlatDistance(crowd, m_focus.current);
        if (m_state.eye.IsSet()) TurnTowards(seconds, aim, way >= kLongWay ? kFar : kNear);

        Throttle(m_focusSpeed, way > kCrowd, seconds);
        // From farther away, the focus may move faster.
        const float zoom = m_state.target.distance / kNear, mostSpeed = std::min(6.0f, zoom * zoom) * 300;
        m_focus.Approach(crowd, seconds, m_focusSpeed * 0.8f, mostSpeed);
        LookAtFocus(seconds);
        return true;
    }

    void TurnTowards(float seconds, Vec2 aim, float distance) {
        if (m_state.target.yaw == kGmUnset) return;
        const float turn = GmAngleWrapToPi(GmAngleOf(aim - GmFlat(m_state.eye.current)) - m_state.target.yaw);
        Throttle(m_turnSpeed, std::abs(turn) > kGmPi / 16, seconds);
        // If the player moves the camera, the overview waits two seconds, and then slowly takes control again.
        const float control = std::clamp((m_state.since.input - 2) / 5, 0.0f, 1.0f);
        const float share = std::min(1.0f, control * seconds);
        m_state.AddYaw(turn * std::min(1.0f, control * m_turnSpeed * seconds), GmCamState::kEased);
        m_state.AddPitch((m_state.curve.At(distance) - m_state.target.pitch) * share, GmCamState::kEased);
        m_state.AddDistance((distance - m_state.target.distance) * share, GmCamState::kEased);
    }

    // Speeds up while there is need, and slows down afterwards.
    static void Throttle(float& speed, bool isNeeded, float seconds) {
        speed = std::clamp(speed + (isNeeded ? seconds : -seconds), 0.0f, 2.0f);
    }

    // Returns the average position of the agents in a ring around `point`, except those on `side`. If there are none,
    // returns `point`.
    static Vec3 Average(const Vec3& point, float inner, float outer, uint32_t side) {
        const Vec4 square = {point.x - outer, point.y - outer, point.x + outer, point.y + outer};
        Vec3 sum = {};
        float count = 0;
        for (AgentId agent : AvEnumAgentsInRect(square, kAvBystanders | kAvHostiles)) {
            if (side && AgAgentExists(agent) && AgGetAgentAllegiance(agent) == side) continue;
            const Vec3 position = AvGetAgentPosition(agent);
            const float distance = FlatDistance(position, point);
            if (distance < inner || distance > outer) continue;
            sum += position;
            ++count;
        }
        return count ? Vec3DivScalar(sum, count) : point;
    }

    float m_turnSpeed = 0, m_focusSpeed = 0;
};

}  // namespace

std::unique_ptr<GmCamMode> GmCamModeCinematic(GmCamState& state) { return std::make_unique<Cinematic>(state); }
std::unique_ptr<GmCamMode> GmCamModeOrbit(GmCamState& state, AgentId corpse) {
    return std::make_unique<Orbit>(state, corpse);
}
std::unique_ptr<GmCamMode> GmCamModeSpectate(GmCamState& state, AgentId subject, uint32_t marker) {
    return std::make_unique<Spectate>(state, subject, marker);
}
std::unique_ptr<GmCamMode> GmCamModeOverview(GmCamState& state, AgentId subject, uint32_t marker) {
    return std::make_unique<Overview>(state, subject, marker);
}
