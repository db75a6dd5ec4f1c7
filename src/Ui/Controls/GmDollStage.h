// The surroundings of a doll: its camera, its lights, and the glow behind it.
#pragma once

#include <numbers>

#include "Engine/Graphics/GrKept.h"
#include "Ui/Controls/GmDoll.h"
#include "Ui/Controls/UiCharModel.h"

constexpr uint32_t kGmDollBodyBounds = 1;  // for ModelGetBounds: the body of a character

// Circles the figure at a fixed distance, and zooms between the whole figure and a preset.
class GmDollCamera {
public:
    void Request(const GmDollView& view);
    void SetGoalOfNextZoom(GmDollPreset preset);
    void Restart();  // call this for a new figure
    void TurnBy(float radians);
    void ZoomBy(float shareOfRange);
    void Advance(HModel figure, float seconds);

    float Angle() const { return m_angle.current; }
    Vec3 Target() const { return {m_target[0].current, m_target[1].current, m_target[2].current}; }
    Vec3 Eye() const;
    float FieldOfView() const { return m_fieldOfView.current; }

private:
    static constexpr float kSmoothTime = 0.25f, kFront = std::numbers::pi_v<float> / 2;
    static constexpr MathSmoothDamp Resting(float value) { return {kSmoothTime, value, value, 0}; }

    GmDollPreset m_preset = kGmDollWhole;
    // Whether the view is new, and whether the camera jumps to it. Both remain set until the figure has a pose.
    bool m_isViewNew = true, m_jumps = true;
    MathSmoothDamp m_angle = Resting(kFront), m_zoom = Resting(0), m_fieldOfView = Resting(1);
    std::array<MathSmoothDamp, 3> m_target = {Resting(0), Resting(0), Resting(0)};
};

// The doll's lights. They turn with the camera.
class GmDollLights {
public:
    GmDollLights();
    void Render(std::span<const HGrModel> models, float cameraAngle) const;

private:
    Owned<HGrLightZone> m_zone;
    std::array<Owned<HGrLight>, std::size(kUiCharLights)> m_lights;
};

// The glow: a band around the figure, on which two veils drift in opposite directions.
class GmDollBackdrop {
public:
    GmDollBackdrop();
    void SetColor(const GmDollGlow& glow);
    void Draw(HFrame frame, float seconds, float alpha);  // leaves its own camera on the matrix stacks

private:
    Owned<HGrModel> m_model;
    GrKeptDrawing m_drawing;
    std::array<MathSmoothDamp, 3> m_color;  // blue, green, red
    GrArgb m_drawnColor = 0;
    Vec2 m_slopes{};  // the slopes of the projection with which the glow was last drawn
    float m_phase = 0;
};
