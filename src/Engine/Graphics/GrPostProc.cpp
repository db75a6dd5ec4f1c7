#include "Engine/Graphics/GrPostProc.h"

#include <array>
#include <memory>
#include <numbers>

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrPostProcData.h"
#include "Engine/Graphics/GrProgram.h"

namespace {

constexpr float kInvisible = 1.0f / 512;  // effects up to this strength aren't drawn
constexpr float kFullColor = 0.98f;       // from here on, the picture counts as having all its own colour

// A critically damped spring: approaches its target smoothly, without overshooting.
template <size_t N>
struct Spring {
    using Values = std::array<float, N>;

    void Start(const Values& from) {
        value = from;
        velocity = {};
    }
    void Step(float dt) {
        if (!(time > 0)) return Start(target);
        const float omega = 2 / time, x = omega * dt;
        const float decay = 1 / (1 + x + x * x * 0.5f + x * x * x * 0.16666667f);  // about exp(-x)
        for (size_t i = 0; i < N; ++i) {
            const float distance = value[i] - target[i];
            const float pull = (omega * distance + velocity[i]) * dt;
            velocity[i] = (velocity[i] - omega * pull) * decay;
            value[i] = target[i] + (distance + pull) * decay;
        }
    }

    float time = 1;  // roughly how long it takes to reach the target, in seconds
    Values value = {}, target = {}, velocity = {};
};

// An effect begins at the value `from`, and stays on until the intensity has faded to 0.
template <size_t N>
struct Effect : Spring<N> {
    void Set(const std::array<float, N>& to, const std::array<float, N>& from) {
        this->target = to;
        if (!isOn) this->Start(from);
        isOn = true;
    }
    bool isOn = false;
};

struct State {
    Spring<1> level;  // the intensity of all effects
    uint32_t mode = 0;
    float restAmount = 0;
    Vec2 restTint = {0, 1};
    Vec3 restColor = {1, 1, 1};

    Effect<1> amount;  // the glow's strength
    Effect<3> distortion;
    Effect<2> motionBlur;
    Effect<2> tint;
    Effect<3> color;
    float phase = 0;  // of the distortion's waves
    PostProcLook look;
};
State s_state;
std::unique_ptr<PostProcPainter> s_painter;
bool s_isInitialized = false;
bool s_isAvailable = false;

float Mix(float a, float b, float t) { return a + (b - a) * t; }
Vec2 Mix(Vec2 a, const std::array<float, 2>& b, float t) { return {Mix(a.x, b[0], t), Mix(a.y, b[1], t)}; }
Vec3 ColorOf(GrArgb color) {
    return {float(color >> 16 & 0xFF) / 255, float(color >> 8 & 0xFF) / 255, float(color & 0xFF) / 255};
}

PostProcPainter& Painter() {
    if (!s_painter) s_painter = std::make_unique<PostProcPainter>();
    return *s_painter;
}

bool CanDraw() {
    constexpr uint32_t kNeeded = kGrCapsRenderTargets | kGrCapsAnyTextureSize;
    const uint32_t caps = GrDeviceGetSetting(nullptr, GrDevSetting::kCaps);
    return (caps & kNeeded) == kNeeded && !(caps & kGrCapsNeedsPrograms) &&
           GrDeviceGetSetting(nullptr, GrDevSetting::kVideoMemory) >= 32 << 20;
}

}  // namespace

bool PostProcInitialize() {
    s_isInitialized = true;
    s_isAvailable = CanDraw();
    if (s_isAvailable) Painter().PrepareTargets();
    return s_isAvailable;
}

void PostProcShutdown() {
    s_painter.reset();
    PostProcReset();
    s_isInitialized = s_isAvailable = false;
}

bool PostProcIsInitialized() { return s_isInitialized; }

static_assert(kGrSceneTarget == PostProcPainter::kFull);
HGrTexture GrGetRenderTarget(uint32_t target) { return s_painter ? s_painter->GetTarget(target) : nullptr; }

void PostProcReset() { s_state = {}; }

void PostProcSetIntensity(float time) {
    s_state.level.target = {1};
    s_state.level.time = time;
}
void PostProcReleaseIntensity(float time) {
    s_state.level.target = {0};
    if (time != 0)
        s_state.level.time = time;
    else
        s_state.level.Start({0});  // now, so that effects set before the next update fade in from 0
}

void PostProcSetMode(uint32_t mode, float amount) {
    s_state.mode = mode;
    s_state.restAmount = amount;
}
void PostProcSetTintRest(GrArgb color, Vec2 tint) {
    s_state.restTint = tint;
    s_state.restColor = ColorOf(color);
}

void PostProcSetAmount(float amount) { s_state.amount.Set({amount}, {s_state.restAmount}); }
void PostProcSetDistortion(const Vec3& distortion) {
    if (!s_state.distortion.isOn) s_state.phase = 0;
    s_state.distortion.Set({distortion.x, distortion.y, distortion.z}, {0, distortion.y, distortion.z});
}
// Motion blur and tint begin at their full values, so only the intensity fades them in.
void PostProcSetMotionBlur(Vec2 blur) { s_state.motionBlur.Set({blur.x, blur.y}, {blur.x, blur.y}); }
void PostProcSetTint(GrArgb color, Vec2 tint) {
    const Vec3 rgb = ColorOf(color);
    s_state.tint.Set({tint.x, tint.y}, {tint.x, tint.y});
    s_state.color.Set({rgb.x, rgb.y, rgb.z}, {rgb.x, rgb.y, rgb.z});
}

void PostProcUpdate(float dt) {
    State& state = s_state;
    const Vec3 lastColor = state.look.tintColor;
    state.look = {.mode = state.mode, .amount = state.restAmount, .tint = state.restTint, .tintColor = state.restColor};
    PostProcLook& look = state.look;

    state.level.Step(dt);
    if (state.level.value[0] <= kInvisible && state.level.target[0] <= 0) {
        state.amount.isOn = state.distortion.isOn = state.motionBlur.isOn = state.tint.isOn = state.color.isOn = false;
    } else {
        state.level.Step(dt);  // the second step in this frame, so the effects fade at twice the speed
        const float level = state.level.value[0];
        if (state.distortion.isOn) {
            state.distortion.Step(dt);
            const auto& [strength, waves, speed] = state.distortion.value;
            state.phase += speed * dt;
            look.isDistorted = true;
            look.distortion = {level * strength, waves * std::numbers::pi_v<float>, state.phase, 0};
        }
        if (state.amount.isOn) {
            state.amount.Step(dt);
            look.amount = Mix(look.amount, state.amount.value[0], level);
        }
        if (state.motionBlur.isOn) {
            state.motionBlur.Step(dt);
            look.motionBlur = Mix(look.motionBlur, state.motionBlur.value, level);
        }
        if (state.tint.isOn) {
            state.tint.Step(dt);
            state.color.Step(dt);
            look.tint = Mix(look.tint, state.tint.value, level);
            const auto& [r, g, b] = state.color.value;
            // Unlike the other values, the colour starts from the last frame's, not from the one without effects.
            look.tintColor = lastColor + (Vec3{r, g, b} - lastColor) * level;
        }
    }
    if (look.amount > kInvisible) look.passes |= kPostProcGlow;
    if (look.motionBlur.x > kInvisible) look.passes |= kPostProcMotion;
    if (look.tint.x > kInvisible || look.tint.y < kFullColor) look.passes |= kPostProcTint;
}

const PostProcLook& PostProcGetLook() { return s_state.look; }

void PostProcManagerRender(std::span<const HGrModel> models, std::span<const HGrModel> overlay, bool clearsColor,
                           GrArgb color) {
    PostProcLook look = s_state.look;
    if (!overlay.empty()) look.passes |= kPostProcOverlay;
    if (!s_isAvailable) look.passes = 0;
    Painter().Draw(look, models, overlay, kGrClearDepth | (clearsColor ? uint32_t(kGrClearColor) : 0), color);
}
