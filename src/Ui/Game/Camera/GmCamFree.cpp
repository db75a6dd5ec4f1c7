// The developers' free flight.
#include <algorithm>
#include <cmath>

#include "Base/rtl/Str.h"
#include "Client/ChatLine.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Map/Map.h"
#include "Ui/Game/Camera/GmCamMode.h"

namespace {

enum GmCamFlightKey : uint32_t {
    kForward = 0x1,
    kBack = 0x2,
    kLeft = 0x4,
    kRight = 0x8,
    kUp = 0x10,
    kDown = 0x20,
    kReport = 0x40,
    kTurnLeft = 0x80,
    kTurnRight = 0x100,
    kPitchUp = 0x200,
    kPitchDown = 0x400,
};
constexpr uint32_t kMoveKeys = kForward | kBack | kLeft | kRight | kUp | kDown;
constexpr uint32_t kTurnKeys = kTurnLeft | kTurnRight | kPitchUp | kPitchDown;

constexpr struct {
    uint32_t key, bit, opposite;
    float speedFactor = 1;
} kKeys[] = {
    {'W', kForward, kBack},       {'S', kBack, kForward},       {'A', kLeft, kRight},
    {'D', kRight, kLeft},         {kKeyPageUp, kUp, kDown},     {kKeyPageDown, kDown, kUp},
    {'Q', kTurnLeft, kTurnRight}, {'E', kTurnRight, kTurnLeft}, {'2', kPitchUp, kPitchDown},
    {'Z', kPitchDown, kPitchUp},  {kKeyAlt, kReport, 0},        {kKeyMinus, 0, 0, 0.75f},
    {kKeyEquals, 0, 0, 4.0f / 3},
};

class Flight : public GmCamMode {
public:
    explicit Flight(GmCamState& state) : GmCamMode(state), m_position(GmCamGetCurrentView().eye) {
        state.avoidsObstacles = false;
        state.groundRule = GmCamState::kIgnoresGround;
        state.flightKeys = 0;
        state.RestorePlayerView();
        MapSetTerrainBudgetMode(MapTerrainBudget::kCinematic);
    }

private:
    static constexpr float kSlowest = 50, kFastest = 5000;

    bool Update(float seconds, AgentId) override {
        constexpr float kTurnUnit = 0.0008726647f;  // 0.05°
        constexpr float kClimbing = 0.2f;           // up and down are slower than the other directions
        const float turn = seconds * m_turnSpeed * kTurnUnit, step = seconds * m_moveSpeed;
        if (const float axis = Axis(kTurnLeft, kTurnRight)) m_state.AddYaw(axis * turn, GmCamState::kAtOnce);
        if (const float axis = Axis(kPitchUp, kPitchDown)) m_state.AddPitch(axis * turn, GmCamState::kAtOnce);

        const Vec3 ahead = MathVec3Normalize(GmCamGetViewVector());
        m_position += ahead * (Axis(kForward, kBack) * step);
        m_position += Vec3{-ahead.y, ahead.x, 0} * (Axis(kLeft, kRight) * step);
        m_position.z -= Axis(kUp, kDown) * step * kClimbing;
        Throttle(m_moveSpeed, kMoveKeys, seconds);
        Throttle(m_turnSpeed, kTurnKeys, seconds);

        const bool wasReporting = std::exchange(m_isReporting, m_state.flightKeys & kReport);
        if (m_isReporting && !wasReporting) Report();
        m_state.distanceLimits = {};
        m_state.Update(seconds, kGmCamUsualRate, m_position, {1, 0});
        return true;
    }

    void OnLeave() override {
        if (MapIsLoaded()) MapSetTerrainBudgetMode(MapTerrainBudget::kPlay);
        m_state.avoidsObstacles = true;
        m_state.groundRule = GmCamState::kLooksDownMore;
    }
    void OnRotate(uint32_t buttons, Vec2 motion) override {
        GmCamMode::OnRotate(buttons, motion);
        if (!m_state.isFreeLook) TurnCharacterWithView();
    }
    void OnZoom(int32_t steps) override {
        GmCamMode::OnZoom(steps);
        TurnCharacterWithView();
    }

    float Axis(uint32_t more, uint32_t less) const {
        return m_state.flightKeys & more ? 1 : m_state.flightKeys & less ? -1 : 0;
    }
    void Throttle(float& speed, uint32_t keys, float seconds) const {
        constexpr float kSpeedingUp = 1750, kSlowingDown = 3500;  // per second
        const float scale = m_state.flightSpeedScale;
        speed = m_state.flightKeys & keys ? std::min(speed + scale * seconds * kSpeedingUp, scale * kFastest)
                                          : std::max(speed - scale * seconds * kSlowingDown, scale * kSlowest);
    }

    static void Report() {
        const auto [eye, lookAt, fov] = GmCamGetCurrentView();
        const Vec3 way = lookAt - eye;
        // The report has the direction from the look-at point to the eye, from 0° to 360°.
        const float distance = Vec3Length(way), yaw = (GmAngleOf(GmFlat(way)) - kGmPi) / kMathDegree;
        char16_t text[256];
        StrPrintfW(text, std::size(text),
                   u"TargetPos: (%.0f, %.0f, %.0f)    CameraPos: (%.0f, %.0f, %.0f)    Angle: (%.0f, %.0f)    "
                   u"ViewDistance: (%.0f)    Fov: (%.0f)",
                   lookAt.x, lookAt.y, lookAt.z, eye.x, eye.y, eye.z, yaw < 0 ? yaw + 360 : yaw,
                   std::asin(way.z / distance) / kMathDegree, distance, fov / kMathDegree);
        CommCliShowCodedText(kChatSystem, TextEncodePlain(text));
    }

    Vec3 m_position;
    float m_moveSpeed = kSlowest, m_turnSpeed = kSlowest;
    bool m_isReporting = false;
};

}  // namespace

std::unique_ptr<GmCamMode> GmCamModeFree(GmCamState& state) { return std::make_unique<Flight>(state); }

void GmCamRegisterFreeCamKeys(HFrame frame) {
    for (const auto& row : kKeys) FrameKeyRegister(frame, row.key, kFrKeyAnyModifiers);
}

bool GmCamFlightOnKey(GmCamState& state, uint32_t key, bool isDown) {
    for (const auto& row : kKeys) {
        if (row.key != key) continue;
        if (isDown) {
            state.flightKeys = (state.flightKeys | row.bit) & ~row.opposite;
            state.flightSpeedScale *= row.speedFactor;
        } else {
            state.flightKeys &= ~row.bit;
        }
        return row.bit != kReport;  // Alt keeps its usual effect, too
    }
    return false;
}
