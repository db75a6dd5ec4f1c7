#include "Ui/UiLook.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

std::map<UiPlate, HGrMaterial> s_plates;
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

// Half of a plate's texture is one of its corners; what lies between them is stretched.
uint32_t CornerSize(const UiPlate& plate) { return std::bit_ceil(plate.radius + plate.shadow + 2); }

HGrMaterial MakePlate(const UiPlate& plate) {
    const uint32_t corner = CornerSize(plate), side = corner * 2;
    const auto radius = float(plate.radius), shadow = float(plate.shadow);
    ImgPicture picture(kImgArgb8888, {side, side}, 1);
    auto* pixels = reinterpret_cast<GrArgb*>(picture.levels[0]);
    auto beyond = [&](uint32_t at) {  // the round part of the edge
        const float way = std::abs(float(at) + 0.5f - float(corner));
        return std::max(0.0f, way - (float(corner) - shadow - radius));
    };
    for (uint32_t y = 0; y < side; ++y)
        for (uint32_t x = 0; x < side; ++x) {
            const float outside = std::hypot(beyond(x), beyond(y)) - radius;
            const float body = std::clamp(0.5f - outside, 0.0f, 1.0f), inner = std::clamp(-0.5f - outside, 0.0f, 1.0f);
            Color color = Mix(Color(plate.edge), Color(plate.fill), inner);
            if (shadow > 0) {
                constexpr float kDarkness = 0.5f;
                const float left = std::clamp(1 - outside / shadow, 0.0f, 1.0f);
                color = Mix(Color(GrArgb(std::lrint(255 * kDarkness * left * left * left)) << 24), color, body);
            } else {
                color.a *= body;
            }
            pixels[y * side + x] = color.Pack();
        }
    return MakeMaterial(std::move(picture));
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

UiPlate ButtonPlate(HFrame button, bool standsOut) {
    constexpr uint32_t kRadius = 6;
    if (!FrameIsEnabled(button)) return {0xFF222A36, 0xFF2C3644, kRadius};
    const bool isPressed = CtlBtnIsPressed(button), isOver = FrameIsMouseOver(button);
    if (standsOut) return {isPressed ? 0xFFC29A4E : isOver ? 0xFFF0CB80 : kUiAccent, 0xFFF0D08C, kRadius};
    return {isPressed ? 0xFF1E2632 : isOver ? 0xFF333F50 : 0xFF28313F, isOver ? 0xFF56657B : 0xFF3C4859, kRadius};
}

void DrawCaption(HFrame button, bool standsOut, const CtlCaption& caption) {
    constexpr GrArgb kOnAccent = 0xFF241B0C, kDisabled = 0xFF39414B;
    if (caption.isHidden) return;
    FrText text = caption.text;
    const bool isEnabled = FrameIsEnabled(button);
    text.color = !isEnabled ? kDisabled : standsOut ? kOnAccent : kUiText;
    if (isEnabled && standsOut) text.style = kUiFontOnLight;
    FrameContentAddText(button, text, {}, caption.models);
}

void DrawCheck(HFrame button, const FrPaintPart& part) {
    const bool isChecked = CtlBtnIsChecked(button), isOver = FrameIsMouseOver(button);
    UiAddPlate(button, part.rect, {isChecked ? kUiAccent : 0xFF10151D, isOver ? kUiAccent : 0xFF465366, 4}, part.layer);
}

}  // namespace

void UiAddPlate(HFrame frame, const FrRect& rect, const UiPlate& plate, uint32_t layer) {
    HGrMaterial& material = s_plates[plate];
    if (!material) material = MakePlate(plate);
    const float pixel = FrameGetPixelSize(), out = float(plate.shadow) * pixel;
    const float corner = float(CornerSize(plate)) * pixel;
    const FrRect all = {rect.x0 - out, rect.y0 - out, rect.x1 + out, rect.y1 + out};
    const float wide = std::min(corner, all.Width() / 2), high = std::min(corner, all.Height() / 2);
    const float xs[] = {all.x0, all.x0 + wide, all.x1 - wide, all.x1};
    const float ys[] = {all.y1, all.y1 - high, all.y0 + high, all.y0};
    const float u = wide / corner / 2, v = high / corner / 2;
    const float us[] = {0, u, 1 - u, 1}, vs[] = {0, v, 1 - v, 1};
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column) {
            const FrRect part = {xs[column], ys[row + 1], xs[column + 1], ys[row]};
            if (part.Width() <= 0 || part.Height() <= 0) continue;
            FrameContentAddQuad(frame, part, material, {us[column + 1] - us[column], vs[row + 1] - vs[row]},
                                {us[column], vs[row]}, layer);
        }
}

void UiAddBackdrop(HFrame frame, const FrRect& rect, uint32_t layer) {
    if (!s_backdrop) s_backdrop = MakeBackdrop();
    FrameContentAddQuad(frame, rect, s_backdrop, {1, 1}, {0, 0}, layer);
}

UserWord UiCtlBtnProc(const FrameMsg& msg, void* data, void* result) {
    const bool standsOut = msg.style & kCtlBtnTakesEnter;
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlBtnProc); break;
        case kFrPaintPart: {
            const auto& part = FrameData<FrPaintPart>(data);
            if (part.kind == kCtlBtnIndicator) {
                DrawCheck(msg.frame, part);
            } else if (!(msg.style & kCtlBtnIsCheckBox)) {
                UiAddPlate(msg.frame, part.rect, ButtonPlate(msg.frame, standsOut), part.layer);
            }
            return 0;
        }
        case kFrQueryInsets:
            if (msg.style & kCtlBtnIsCheckBox) {
                FrameData<FrInsets>(result) = {};
                return 0;
            }
            break;
        case CtlBtnDrawCaption: DrawCaption(msg.frame, standsOut, CtlBtnDrawCaption.Read(data)); return 0;
        case CtlBtnGetIndicatorSize: CtlBtnGetIndicatorSize.Answer(result) = {16, 16, 10}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiCtlEditFieldProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlEditProc); break;
        case kFrPaintPart: {
            const auto& part = FrameData<FrPaintPart>(data);
            if (part.kind == kCtlEditBackground) {
                const bool hasFocus = FrameHasFocus(msg.frame);
                UiAddPlate(msg.frame, part.rect, {0xFF10151D, hasFocus ? kUiAccent : 0xFF343F4F, 6}, part.layer);
                return 0;
            }
            if (part.kind == kCtlEditCaret) {
                CtlPaintSolid(msg.frame, part, kUiAccent);
                return 0;
            }
            if (part.kind == kCtlEditSelection) {
                CtlPaintSolid(msg.frame, part, 0x50E2B866);
                return 0;
            }
            break;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {12, 9, 12, 9}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

void UiLookShutdown() {
    for (auto& [plate, material] : s_plates) HandleClose(material);
    s_plates.clear();
    HandleCloseSafe(std::exchange(s_backdrop, nullptr));
}
