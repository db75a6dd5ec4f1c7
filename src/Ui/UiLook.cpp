#include "Ui/UiLook.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

HGrMaterial s_backdrop;

HGrMaterial MakeMaterial(ImgPicture&& picture) {
    HGrTexture texture = GrTextureCreate(std::move(picture), kGrTextureHasOneLevel | kGrTextureHasFullDetail);
    const GrMaterialStage stage = {.texture = texture, .op = 7, .flags = kFrStageClamps | kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags);
    HandleClose(texture);
    return material;
}

struct Color {
    explicit Color(GrArgb c)
        : a(float(c >> 24) / 255), r(float(c >> 16 & 255)), g(float(c >> 8 & 255)), b(float(c & 255)) {}
    GrArgb Pack() const {
        auto byte = [](float v) { return GrArgb(std::lrint(std::clamp(v, 0.0f, 255.0f))); };
        return byte(a * 255) << 24 | byte(r) << 16 | byte(g) << 8 | byte(b);
    }
    float a, r, g, b;
};
Color Mix(const Color& from, const Color& to, float share) {
    Color mixed = from;
    auto mix = [&](float& v, float other) { v += (other - v) * share; };
    mix(mixed.a, to.a);
    mix(mixed.r, to.r);
    mix(mixed.g, to.g);
    mix(mixed.b, to.b);
    return mixed;
}

// Dusk: a little light above the horizon. Noise hides the steps between such dark colours.
HGrMaterial MakeBackdrop() {
    constexpr uint32_t kSide = 512;
    const Color top(0xFF0E131B), middle(0xFF253245), low(0xFF0B0E13);
    constexpr float kHorizon = 0.42f;
    ImgPicture picture(kImgArgb8888, {kSide, kSide}, 1);
    auto* pixels = reinterpret_cast<GrArgb*>(picture.levels[0]);
    uint32_t noise = 1;
    for (uint32_t y = 0; y < kSide; ++y)
        for (uint32_t x = 0; x < kSide; ++x) {
            const float down = float(y) / kSide, across = float(x) / kSide * 2 - 1;
            const float near = down < kHorizon ? down / kHorizon : (1 - down) / (1 - kHorizon);
            const float light = near * near * (3 - 2 * near) * (1 - 0.55f * across * across);
            Color color = Mix(Mix(top, low, down), middle, light);
            noise = noise * 1664525 + 1013904223;
            const float grain = float(noise >> 8) / float(1 << 24) - 0.5f;
            color.r += grain;
            color.g += grain;
            color.b += grain;
            pixels[y * kSide + x] = color.Pack();
        }
    return MakeMaterial(std::move(picture));
}

}  // namespace

void UiAddBackdrop(HFrame frame, const FrRect& rect, uint32_t layer) {
    if (!s_backdrop) s_backdrop = MakeBackdrop();
    FrameContentAddQuad(frame, rect, s_backdrop, {1, 1}, {0, 0}, layer);
}

void UiLookShutdown() { HandleCloseSafe(std::exchange(s_backdrop, nullptr)); }
