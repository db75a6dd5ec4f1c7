#include "Ui/Controls/GmDollStage.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "Base/rtl/Assign.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "View/Composite/Cps.h"

namespace {

constexpr float kTurn = 2 * std::numbers::pi_v<float>;
constexpr uint32_t kLinkGround = 0x2483CC;  // between the feet
constexpr float kDistance = 110;
constexpr float kWideAngle = 0.90757126f, kNarrowestAngle = 0.17453294f;  // in radians: 52° and 10°

struct Preset {
    uint32_t link;
    float above;        // how far the camera aims above the link point
    float fieldOfView;  // in radians; infinite: chosen to fit the figure's size
    float eyeBelow = 0;
    bool looksAlongLink = false;
};
// In the order of GmDollPreset.
constexpr Preset kPresets[] = {
    {kCpsLinkMiddle, 8.7f, 0.22f},             // kGmDollUpperBody
    {kCpsLinkMiddle, -13.5f, 0.51f, 0, true},  // kGmDollCape
    {kCpsLinkHead, -9.5f, 0.53f},              // kGmDollBust
    {kCpsLinkHead, 0.1f, INFINITY},            // kGmDollPortrait
    {kCpsLinkHead, 0, 0.09f},                  // kGmDollFace
    {kCpsLinkHead, 0.1f, 0.18f, -27.7f},       // kGmDollHair
    {kLinkGround, 34, kWideAngle},             // kGmDollWhole
    {kCpsLinkRightHand, 3.7f, 0.42f},          // kGmDollMainHand
    {kCpsLinkLeftHand, 3.7f, 0.42f},           // kGmDollOffHand
    {kCpsLinkMiddle, 0, 0.33f},                // kGmDollChest
    {kCpsLinkMiddle, -20, 0.5f},               // kGmDollLegs
    {kCpsLinkHead, 0, 0.22f},                  // kGmDollHead
    {kCpsLinkLeftFoot, 12, 0.4f},              // kGmDollFeet
    {kCpsLinkLeftHand, 0, 0.25f},              // kGmDollHands
};
static_assert(std::size(kPresets) == kGmDollNoPreset);

struct Framing {
    Vec3 target, direction;
    float fieldOfView;
};

// A model may have its own point for cameras. The point's radius says how much to show around it.
Framing FrameFigure(HModel figure, const Preset& preset) {
    const std::vector<ModelLinkPoint> points = ModelGetLinkPoints(figure, preset.link);
    const bool hasLink = !points.empty() && std::isfinite(points[0].position.x);
    const ModelLinkPoint link = hasLink ? points[0] : ModelLinkPoint{{}, kModelForward};
    const float scale = ModelGetScale(figure);
    Framing framing = {link.position - Vec3{0, 0, preset.above}, link.direction, preset.fieldOfView};
    // 0.7 of the way from the link point up to the top. A position's z points down, but `top` is a height.
    float height = 0.7f * std::abs(scale * ModelGetBounds(figure, kGmDollBodyBounds).top + link.position.z);
    if (const std::optional<ModelKeyPoint> own = ModelGetKeyPoint(figure)) {
        framing.target = own->position;
        height = scale * own->radius;
    }
    if (std::isinf(preset.fieldOfView))
        framing.fieldOfView = std::max(2 * std::atan2(height, kDistance), kNarrowestAngle);
    return framing;
}

void Jump(MathSmoothDamp& spring) {
    spring.current = spring.target;
    spring.velocity = 0;
}

// Turns `v` around a unit axis, in the direction in which kUiCharLights counts its angles. This is the opposite of the
// usual one: hence `v` x `axis`.
Vec3 Turned(const Vec3& v, const Vec3& axis, float angle) {
    const Vec3 around = v * std::cos(angle) + Vec3Cross(v, axis) * std::sin(angle);
    return around + axis * (Vec3Dot(axis, v) * (1 - std::cos(angle)));
}

// Makes the band for the glow. Its size suits the camera in GmDollBackdrop::Draw, and the seam of its texture is behind
// that camera.
HGrGeoset MakeBand() {
    constexpr uint32_t kSegments = 32;
    constexpr float kRadius = 184.36874f, kHalfHeight = 131.26253f;
    struct Vertex {
        Vec3 position;
        Vec2 texture;
    };
    std::vector<Vertex> vertices;
    std::vector<uint16_t> indices;
    for (uint32_t i = 0; i <= kSegments; ++i) {
        const float u = float(i) / kSegments, x = kRadius * std::sin(u * kTurn), y = kRadius * std::cos(u * kTurn);
        vertices.push_back({{x, y, -kHalfHeight}, {u, 0}});
        vertices.push_back({{x, y, kHalfHeight}, {u, 1}});
        if (i == kSegments) break;
        for (uint32_t corner : {0, 2, 1, 1, 2, 3}) indices.push_back(uint16_t(2 * i + corner));
    }
    return GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, uint32_t(vertices.size()), vertices.data(), indices);
}

}  // namespace

// The camera.

// Between two close views, the zoom starts again at the whole figure. The camera still moves smoothly, since its target
// and its field of view follow the zoom with a delay.
void GmDollCamera::Request(const GmDollView& view) {
    const bool hasPreset = view.preset < kGmDollNoPreset;
    const GmDollPreset preset = hasPreset ? view.preset : kGmDollWhole;
    const bool isClose = m_zoom.current > 0.9f;
    if (preset != m_preset && isClose) m_zoom = Resting(0);
    m_zoom.target = hasPreset ? 1 : 0;
    m_preset = preset;
    m_isViewNew = true;
    m_jumps |= view.isAtOnce;
}

void GmDollCamera::SetGoalOfNextZoom(GmDollPreset preset) {
    const bool showsWholeFigure = m_zoom.target == 0;
    if (preset < kGmDollNoPreset && showsWholeFigure) m_preset = preset;
}

void GmDollCamera::Restart() {
    m_angle = Resting(kFront);
    m_isViewNew = m_jumps = true;
}

void GmDollCamera::TurnBy(float radians) { m_angle = Resting(m_angle.current + radians); }
void GmDollCamera::ZoomBy(float shareOfRange) { m_zoom.target = std::clamp(m_zoom.target + shareOfRange, 0.0f, 1.0f); }

void GmDollCamera::Advance(HModel figure, float seconds) {
    if (!ModelHasPose(figure)) return;
    const Preset& preset = kPresets[m_preset];
    const Framing whole = FrameFigure(figure, kPresets[kGmDollWhole]), close = FrameFigure(figure, preset);
    const bool isNewView = std::exchange(m_isViewNew, false);
    if (isNewView && preset.looksAlongLink) {
        m_angle.current = std::fmod(m_angle.current, kTurn);
        const float wanted = std::atan2(-close.direction.y, -close.direction.x);
        // Turns whichever way is shorter.
        m_angle.target = m_angle.current + std::remainder(wanted - m_angle.current, kTurn);
    }
    const bool jumps = std::exchange(m_jumps, false);
    auto follow = [&](MathSmoothDamp& spring) {
        if (jumps)
            Jump(spring);
        else
            MathSmoothDampUpdate(spring, seconds);
    };
    follow(m_angle);
    follow(m_zoom);
    auto blend = [&](MathSmoothDamp& spring, float ofWhole, float ofClose) {
        spring.target = std::lerp(ofWhole, ofClose, m_zoom.current);
        follow(spring);
    };
    blend(m_fieldOfView, whole.fieldOfView, close.fieldOfView);
    blend(m_target[0], whole.target.x, close.target.x);
    blend(m_target[1], whole.target.y, close.target.y);
    blend(m_target[2], whole.target.z, close.target.z);
}

Vec3 GmDollCamera::Eye() const {
    // The whole figure is seen from 7° above, also at kDistance.
    constexpr float kReachOfWhole = 109.18008f, kBelowOfWhole = -13.405627f;
    const float reach = std::lerp(kReachOfWhole, kDistance, m_zoom.current);
    const float below = std::lerp(kBelowOfWhole, kPresets[m_preset].eyeBelow, m_zoom.current);
    return Target() + Vec3{reach * std::cos(Angle()), reach * std::sin(Angle()), below};
}

// The lights. They are on only while the doll is drawn, so that they don't take the place of lights in the world.

GmDollLights::GmDollLights() : m_zone(GrLightZoneCreate(kGrZoneExclusive)) {
    for (Owned<HGrLight>& light : m_lights) {
        light.Reset(GrLightCreateInZone(m_zone, GrLightKind::kDirectional, {}, 0));
        GrLightDisable(light);
    }
}

void GmDollLights::Render(std::span<const HGrModel> models, float cameraAngle) const {
    constexpr float kBrightness = 1.5f;
    for (size_t i = 0; i < m_lights.size(); ++i) {
        const UiCharLight& row = kUiCharLights[i];
        const Vec3 level = Turned({-std::cos(cameraAngle), -std::sin(cameraAngle), 0}, kModelUp, row.yaw);
        row.ApplyColors(m_lights[i], kBrightness);
        GrLightSetDirection(m_lights[i], Turned(level, MathVec3Normalize({-level.y, level.x, 0}), row.pitch));
        GrLightEnable(m_lights[i]);
    }
    GrModelSetLightZone(models, m_zone);
    GrDeviceRenderModels(nullptr, models);
    for (HGrLight light : m_lights) GrLightDisable(light);
}

// The glow.

GmDollBackdrop::GmDollBackdrop() {
    constexpr uint32_t kVeilFile = 122669, kShapeFile = 122670;
    constexpr uint32_t kTinted = kGrStageModulates | kGrStageColorFromTint;
    const Owned veil(GrTextureLoad(FileIdToName(kVeilFile))), shape(GrTextureLoad(FileIdToName(kShapeFile)));
    constexpr float kFadeTime = 0.25f;
    // Each veil has a texture transform of its own, which Draw moves.
    const GrMaterialStage stages[] = {{veil, kGrBlendAdd, kGrStageHasTransform | kTinted, 0, 0},
                                      {veil, kGrBlendAdd, kGrStageHasTransform | kTinted, 0, 1},
                                      {shape, kGrBlendAdd, kGrStageClampV | kTinted}};
    const Owned material(GrMaterialCreate(stages, kGrMaterialIgnoresDepth | kGrMaterialKeepsDepth));
    const Owned band(MakeBand());
    const GrModelPartDesc part = {band.Get(), material};
    m_model.Reset(GrModelCreate({&part, 1}));
    m_color.fill({kFadeTime, 0, 0, 0});
}

void GmDollBackdrop::SetColor(const GmDollGlow& glow) {
    for (uint32_t shift = 0; MathSmoothDamp & channel : m_color) {
        channel.target = float(glow.color >> shift & 0xFF);
        if (glow.isAtOnce) Jump(channel);
        shift += 8;
    }
}

void GmDollBackdrop::Draw(HFrame frame, float seconds, float alpha) {
    constexpr float kFarPlane = 48000;
    constexpr Vec3 kBandMiddle = {0, 110, 0}, kEye = {0, 220.22021f, 0};
    constexpr struct { float speed, scale; } kVeils[] = {{0.4f, 6.1414142f}, {-0.6f, 3.878788f}};
    m_phase = std::fmod(m_phase + 0.1f * seconds, 4096.0f);  // limited, so that it stays precise
    GrArgb color = 0xFF000000;  // fades to black, because the glow is added to the background
    for (uint32_t shift = 0; MathSmoothDamp & channel : m_color) {
        MathSmoothDampUpdate(channel, seconds);
        color |= uint32_t(std::clamp(channel.current, 0.0f, 255.0f) * alpha) << shift;
        shift += 8;
    }
    const bool isBlack = !(color & 0xFFFFFF);
    if (isBlack) return;
    if (Assign(m_drawnColor, color)) GrModelSetColor(m_model, color);
    for (uint32_t slot = 0; const auto& veil : kVeils) {
        GrTransLoadIdentity(kGrStackTexture);
        GrTransTranslate(kGrStackTexture, {veil.speed * m_phase, 0, 0});
        GrTransScaleUniform(kGrStackTexture, veil.scale);
        GrModelCaptureTransform(m_model, slot++);
    }

    FrameSetFieldOfView(frame, kWideAngle, kFarPlane);
    const Vec2 slopes = GrTransGetProjectionSlopes();
    if (Assign(m_slopes, slopes)) {
        GrTransLoadIdentity(kGrStackWorld);
        // Puts the glow's band around the camera, so that its far side fills the view.
        GrTransTranslate(kGrStackWorld, kBandMiddle);
        GrModelSetTransform(m_model, 0);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, kEye, {}, kModelUp);
        GrModelBindView(m_model);
    }
    const HGrModel model = m_model;
    GrDeviceRenderOrRepeat(nullptr, {&model, 1}, m_drawing);
}
