#include "Ui/Characters/UiPregameCamera.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr float kPi = std::numbers::pi_v<float>;
constexpr float kNearest = 85, kFarthest = 250;  // distances from the target
constexpr float kLevelPitch = 0.0190058f;        // in radians; the camera is slightly higher than its target

void Jump(MathSmoothDamp& spring, float value) { spring.current = spring.target = value; }
float Wrap(float angle) { return std::remainder(angle, 2 * kPi); }

}  // namespace

// m_fieldOfView is the diagonal field of view of a 4:3 screen. Wider screens show more at the sides, not less of the
// character.
UiPregameCamera::View UiPregameCamera::GetView(float MathSmoothDamp::*value) const {
    const float yaw = m_yaw.*value, pitch = m_pitch.*value;
    const Vec3 target = {m_aimOffset.*value * std::sin(yaw), m_aimOffset.*value * std::cos(yaw), -(m_aimHeight.*value)};
    const Vec3 back = {std::sin(yaw) * std::cos(pitch), std::cos(yaw) * std::cos(pitch), -std::sin(pitch)};
    return {target + back * m_distance.*value, target,
            std::tan(m_fieldOfView.*value / 2) / std::hypot(std::min(m_aspect, 4.0f / 3), 1.0f)};
}

float UiPregameCamera::RestingClipY(float height) const {
    const float above = height - m_aimHeight.target, pitch = m_pitch.target;
    const float depth = m_distance.target - above * std::sin(pitch);
    return above * std::cos(pitch) / depth / GetView(&MathSmoothDamp::target).halfHeightPerDepth;
}

void UiPregameCamera::SetMode(UiCameraMode mode) {
    constexpr float kNarrow = 0.8726646f;  // 50 degrees
    constexpr float kBodyDistance = 120;
    const bool wasScenery = m_mode == UiCameraMode::kScenery;
    const bool keepsView = mode == UiCameraMode::kFree && !wasScenery;
    m_mode = mode;
    m_fieldOfView.target = mode == UiCameraMode::kFace ? kNarrow : kWide;
    if (!keepsView) {
        m_pitch.target = mode == UiCameraMode::kScenery ? 0 : kLevelPitch;
        m_distance.target = mode == UiCameraMode::kBody   ? kBodyDistance
                            : mode == UiCameraMode::kFace ? kNearest
                                                          : kUsualDistance;
    }
    if (wasScenery && mode != UiCameraMode::kScenery) m_yaw.target = 0;  // characters are first seen from the front
    ChooseAimPoint();
}

void UiPregameCamera::SetAspect(float aspect) {
    m_aspect = aspect;
    ChooseAimPoint();
}

void UiPregameCamera::SetHeights(const UiChModel::Heights& heights) {
    m_heights = heights;
    ChooseAimPoint();
}

// Aims at the middle of a character that fits into the picture. If the character is too tall, its head stays visible.
void UiPregameCamera::ChooseAimPoint() {
    constexpr float kHeadroom = 8, kBodyRoom = 0.8f;  // kBodyRoom: a part of the picture's height
    if (m_mode == UiCameraMode::kScenery) {
        m_aimOffset.target = kSceneryAimOffset;
        m_aimHeight.target = kSceneryAimHeight;
        return;
    }
    float height = m_heights.own + kHeadroom;
    float room = 2 * m_distance.target * GetView(&MathSmoothDamp::target).halfHeightPerDepth;
    if (m_mode == UiCameraMode::kBody) {
        height = m_heights.tallestPossible;
        room *= kBodyRoom;
    }
    m_aimOffset.target = 0;
    m_aimHeight.target = std::max(height / 2, height - room / 2);
}

void UiPregameCamera::TurnByDrag(Vec2 windowFraction) {
    constexpr float kYawPerDrag = 0.67f * kPi, kPitchPerDrag = kPi / 2;  // for a drag across the whole window
    constexpr float kLowestPitch = -0.078f * kPi, kHighestPitch = 0.3f * kPi;
    if (windowFraction.x && m_mode != UiCameraMode::kScenery)
        Jump(m_yaw, Wrap(m_yaw.current + windowFraction.x * kYawPerDrag));
    if (windowFraction.y && CanTiltAndZoom())
        Jump(m_pitch, std::clamp(m_pitch.current - windowFraction.y * kPitchPerDrag, kLowestPitch, kHighestPitch));
}

void UiPregameCamera::ZoomOut(float distance) {
    if (!CanTiltAndZoom()) return;
    Jump(m_distance, std::clamp(m_distance.current + distance, kNearest, kFarthest));
    ChooseAimPoint();
}

void UiPregameCamera::Advance(float seconds) {
    constexpr float kSceneryRate = 0.01f;  // in radians per second
    if (m_mode == UiCameraMode::kScenery) Jump(m_yaw, Wrap(m_yaw.current + seconds * kSceneryRate));
    for (MathSmoothDamp* spring : {&m_pitch, &m_aimOffset, &m_aimHeight, &m_distance, &m_fieldOfView, &m_yaw})
        MathSmoothDampUpdate(*spring, seconds);
}
