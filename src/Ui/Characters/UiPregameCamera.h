// The camera of the screens before the game. It circles the place where the characters stand, and glides from one view
// to the next.
#pragma once

#include "Ui/Characters/UiChModel.h"

enum class UiCameraMode : uint32_t {
    kScenery,  // the camera turns by itself
    kBody,     // with room for the tallest possible character
    kFace,
    kFree,
};

class UiPregameCamera {
public:
    struct View {
        Vec3 eye, target;          // relative to the place of the characters
        float halfHeightPerDepth;  // half of the visible height, per unit of distance
    };
    View GetView() const { return GetView(&MathSmoothDamp::current); }
    // Returns where a point at this height above the characters' place will be on the screen, from -1 to 1, when the
    // camera has come to rest.
    float RestingClipY(float height) const;

    UiCameraMode Mode() const { return m_mode; }
    void SetMode(UiCameraMode mode);
    void SetAspect(float aspect);
    void SetHeights(const UiChModel::Heights& heights);  // the character must have been drawn

    // The player turns and zooms the camera with the mouse, as far as the camera's mode allows.
    void TurnByDrag(Vec2 windowFraction);
    void ZoomOut(float distance);

    void Advance(float seconds);

private:
    View GetView(float MathSmoothDamp::*value) const;  // from the springs' current values, or from their targets
    void ChooseAimPoint();
    bool CanTiltAndZoom() const { return m_mode == UiCameraMode::kFace || m_mode == UiCameraMode::kFree; }

    static constexpr float kWide = 1.3089969f;  // 75 degrees
    static constexpr float kUsualHeight = 70, kUsualDistance = 100;
    static constexpr float kSceneryAimOffset = -50, kSceneryAimHeight = 75;  // looks past the characters' place
    static constexpr MathSmoothDamp At(float value) {
        return {.smoothTime = 1, .current = value, .target = value, .velocity = 0};
    }

    UiCameraMode m_mode = UiCameraMode::kScenery;
    float m_aspect = 4.0f / 3;
    UiChModel::Heights m_heights = {kUsualHeight, kUsualHeight, kUsualHeight};
    MathSmoothDamp m_pitch = At(0), m_yaw = At(0), m_distance = At(kUsualDistance), m_fieldOfView = At(kWide);
    // The point that the camera looks at: how far it is in front of the characters' place, and how high.
    MathSmoothDamp m_aimOffset = At(kSceneryAimOffset), m_aimHeight = At(kSceneryAimHeight);
};
