#include "test/gallery/Look.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <map>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"

namespace {

struct Shape {
    Plate plate;
    uint32_t width, height;
    auto operator<=>(const Shape&) const = default;
};
std::map<Shape, HGrMaterial> s_shapes;

constexpr Plate kNothing = {0, 0, 0};

ImgSize TextureSize(const Shape& shape) {
    return {std::max(4u, std::bit_ceil(shape.width)), std::max(4u, std::bit_ceil(shape.height))};
}

GrArgb Blend(GrArgb from, GrArgb to, float share) {
    GrArgb mixed = 0;
    for (uint32_t shift = 0; shift < 32; shift += 8) {
        const auto a = float(from >> shift & 0xFF), b = float(to >> shift & 0xFF);
        mixed |= GrArgb(std::lrint(a + (b - a) * share)) << shift;
    }
    return mixed;
}

// Makes the shape at its exact size, so that its edges are sharp and it is a single model.
HGrMaterial MakeShape(const Shape& shape) {
    const ImgSize size = TextureSize(shape);
    ImgPicture picture(kImgArgb8888, size, 1);
    auto* pixels = reinterpret_cast<GrArgb*>(picture.levels[0]);
    const float width = float(shape.width) / 2, height = float(shape.height) / 2;
    const float radius = std::min({float(shape.plate.radius), width, height});
    for (uint32_t y = 0; y < size.height; ++y)
        for (uint32_t x = 0; x < size.width; ++x) {
            const float dx = std::abs(float(x) + 0.5f - width) - width + radius;
            const float dy = std::abs(float(y) + 0.5f - height) - height + radius;
            const float outside =
                std::hypot(std::max(dx, 0.0f), std::max(dy, 0.0f)) + std::min(std::max(dx, dy), 0.0f) - radius;
            const float inner = std::clamp(-0.5f - outside, 0.0f, 1.0f);
            GrArgb color = Blend(shape.plate.edge, shape.plate.fill, inner);
            constexpr float kAroundMark = 4;
            if (shape.plate.mark)
                color = Blend(color, shape.plate.mark, std::clamp(0.5f - kAroundMark - outside, 0.0f, 1.0f));
            const float body = std::clamp(0.5f - outside, 0.0f, 1.0f);
            pixels[y * size.width + x] = Blend(color & 0xFFFFFF, color, body);
        }
    HGrTexture texture = GrTextureCreate(std::move(picture), kGrTextureHasOneLevel | kGrTextureHasFullDetail);
    const GrMaterialStage stage = {.texture = texture, .op = kGrBlendByAlpha, .flags = kFrStageClamps | kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags);
    HandleClose(texture);
    return material;
}

void Paint(HFrame frame, const FrDrawElement& part, const Plate& plate) {
    HGrModel model = AddPlate(frame, part.rect, plate, part.layer);
    if (part.model) *part.model = model;
}

FrRect Shrink(const FrRect& r, float by) { return {r.x0 + by, r.y0 + by, r.x1 - by, r.y1 - by}; }

// Buttons.

Plate ButtonPlate(HFrame button, bool standsOut) {
    constexpr uint32_t kRadius = 5;
    if (!FrameIsEnabled(button)) return {0xFF1F2732, 0xFF29323F, kRadius};
    const bool isPressed = CtlBtnIsPressed(button), isOver = FrameIsMouseOver(button);
    if (standsOut) return {isPressed ? 0xFF3A301D : isOver ? 0xFF6E5C38 : 0xFF514326, kAccent, kRadius};
    return {isPressed ? 0xFF151B24 : isOver ? 0xFF364355 : 0xFF28313F, isOver ? 0xFF5B6B82 : 0xFF3C4859, kRadius};
}

void PaintIndicator(HFrame button, const FrDrawElement& part, bool isRadio) {
    const bool isEnabled = FrameIsEnabled(button);
    const GrArgb mark = !CtlBtnIsChecked(button) ? 0 : isEnabled ? kAccent : 0xFF4A4538;
    Paint(button, part, {kField.fill, isEnabled ? 0xFF4A576A : 0xFF29323F, isRadio ? 8u : 4u, mark});
}

void DrawCaption(HFrame button, const CtlCaption& caption) {
    if (caption.isHidden) return;
    FrText text = caption.text;
    text.color = FrameIsEnabled(button) ? kInk : kFaintInk;
    FrameContentAddText(button, text, {}, caption.models);
}

// An arrow is a stack of bars that get shorter.
struct ArrowLook {
    bool isHorizontal, isForward;  // forward: to the right, or down
};
void PaintArrow(HFrame bar, const FrDrawElement& part, ArrowLook look) {
    constexpr int kRows = 3;
    constexpr GrArgb kColor = 0xFF5B6B82;
    const float x = std::floor((part.rect.x0 + part.rect.x1) / 2), y = std::floor((part.rect.y0 + part.rect.y1) / 2);
    for (int row = 0; row < kRows; ++row) {
        const float half = float(kRows - row), along = float(look.isForward == look.isHorizontal ? row : -row);
        const FrRect rect = look.isHorizontal ? FrRect{x + along, y - half, x + along + 1, y + half}
                                              : FrRect{x - half, y + along, x + half, y + along + 1};
        AddPlate(bar, rect, {kColor, kColor, 0}, part.layer);
    }
}

}  // namespace

HGrModel AddPlate(HFrame frame, const FrRect& rect, const Plate& plate, uint32_t layer) {
    const float pixel = FrameGetPixelSize();
    const Shape shape = {plate, uint32_t(std::lrint(std::max(rect.Width(), 0.0f) / pixel)),
                         uint32_t(std::lrint(std::max(rect.Height(), 0.0f) / pixel))};
    if (!shape.width || !shape.height || plate == kNothing) return nullptr;
    HGrMaterial& material = s_shapes[shape];
    if (!material) material = MakeShape(shape);
    const ImgSize size = TextureSize(shape);
    const float width = float(size.width), height = float(size.height);
    // Adds half a texel to the texture coordinates, because the centres of pixels have whole coordinates.
    return FrameContentAddQuad(frame, rect, material, {float(shape.width) / width, float(shape.height) / height},
                               {0.5f / width, 0.5f / height}, layer);
}

UserWord LookBtn(const FrameMsg& msg, void* data, void* result) {
    const bool hasIndicator = msg.style & (kCtlBtnIsCheckBox | kCtlBtnIsRadio);
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlBtnProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind == kCtlBtnIndicator)
                PaintIndicator(msg.frame, part, msg.style & kCtlBtnIsRadio);
            else if (!hasIndicator)
                Paint(msg.frame, part, ButtonPlate(msg.frame, msg.style & kCtlBtnTakesEnter));
            return 0;
        }
        case kFrQueryInsets:
            if (!hasIndicator) break;
            FrameData<FrInsets>(result) = {};
            return 0;
        case CtlBtnDrawCaption: DrawCaption(msg.frame, CtlBtnDrawCaption.Read(data)); return 0;
        case CtlBtnGetIndicatorSize: CtlBtnGetIndicatorSize.Answer(result) = {16, 16, 10}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

namespace {

UserWord LookPopup(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrQueryBase) return LookList(msg, data, result);
    CtlSetBase(data, CtlDropListPopupProc);
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

UserWord LookDropList(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDropListProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind) break;
            Paint(msg.frame, part, kField);
            return 0;
        }
        case kFrPaint: {
            const auto& paint = FrameData<FrPaint>(data);
            const FrRect& r = paint.outer;
            if (paint.Wants(kFrLayerTop))
                PaintArrow(msg.frame, {0, 0, {r.x1 - 20, r.y0, r.x1 - 8, r.y1}, kFrLayerTop, nullptr},
                           {.isHorizontal = false, .isForward = true});
            break;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {9, 3, 24, 3}; return 0;
        case CtlDropListDrawText: {
            FrText text = CtlDropListDrawText.Read(data);
            text.color = FrameIsEnabled(msg.frame) ? kInk : kFaintInk;
            text.flags |= kFrTextMiddle;
            FrameContentAddText(msg.frame, text);
            return 0;
        }
        case CtlDropListGetPopup:
            CtlDropListGetPopup.Answer(result) = {.proc = LookPopup, .yOffsetWhenBelow = 2};
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord LookEdit(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlEditProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind == kCtlEditBackground)
                Paint(msg.frame, part, {kField.fill, FrameHasFocus(msg.frame) ? kAccent : kField.edge, kField.radius});
            else if (part.kind == kCtlEditCaret || part.kind == kCtlEditSelection)
                CtlDrawSolid(msg.frame, part, part.kind == kCtlEditCaret ? kAccent : 0x50E2B866);
            else if (part.kind == kCtlEditRun)  // a line under the text that is being composed
                CtlDrawSolid(msg.frame,
                             {0, 0, {part.rect.x0, part.rect.y0, part.rect.x1, part.rect.y0 + 2}, part.layer}, kAccent);
            else if (part.kind == kCtlEditIndicator)
                Paint(msg.frame, part, {0xFF28313F, 0xFF3C4859, 4, kAccent});
            else
                break;
            return 0;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {9, 3, 9, 3}; return 0;
        case CtlEditGetWindows: CtlEditGetWindows.Answer(result) = {nullptr, nullptr, LookScroll}; return 0;
        case CtlEditDrawText: {
            FrText text = CtlEditDrawText.Read(data);
            const bool isHint = !CtlEditGetTextLength(msg.frame);
            text.color = !FrameIsEnabled(msg.frame) ? kFaintInk : isHint ? kQuietInk : kInk;
            FrameContentAddText(msg.frame, text);
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord LookItem(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlTextSelectableProc); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {8, 1, 8, 2}; return 0;
        case CtlTextSelectableDrawSelection: {
            const auto& paint = CtlTextSelectableDrawSelection.Read(data);
            const bool isSelected = CtlTextSelectableIsSelected(msg.frame), isOver = FrameIsMouseOver(msg.frame);
            if (!paint.Wants(kFrLayerFace) || (!isSelected && !isOver)) return 0;
            const GrArgb color = isSelected ? 0xFF4A4230 : 0xFF28313F;
            AddPlate(msg.frame, paint.outer, {color, color, 4}, kFrLayerFace);
            return 0;
        }
        case CtlTextSelectableDrawText:
        case CtlTextSelectableDrawNumber: {
            CtlCaption caption = CtlTextSelectableDrawText.Read(data);
            const bool isNumber = msg.code == CtlTextSelectableDrawNumber;
            caption.text.color = !FrameIsEnabled(msg.frame) ? kFaintInk : isNumber ? kQuietInk : kInk;
            FrameContentAddText(msg.frame, caption.text, {}, caption.models);
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

namespace {

UserWord LookCandidate(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrQueryBase) return LookItem(msg, data, result);
    CtlSetBase(data, CtlImeRowProc);
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

UserWord LookCandidates(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlImeCandProc);
    const UserWord answer = FrameDefaultProc(msg, data, result);
    if (msg.code == CtlImeCandGetParts) {
        CtlImeCandParts& parts = CtlImeCandGetParts.Answer(result);
        parts.row = LookCandidate;
        parts.scrollBar = LookScroll;
    } else if (msg.code == kFrCreated) {
        for (int32_t id : {kCtlImeNextPage, kCtlImePreviousPage})
            FrameHandlerPush(FrameGetChild(msg.frame, id), LookBtn, 0);
    }
    return answer;
}

UserWord LookList(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlListProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind)
                AddPlate(msg.frame, {part.rect.x0 - 5, part.rect.y0 - 1, part.rect.x1 + 5, part.rect.y1 + 1},
                         {0xFF4A4230, 0xFF4A4230, 4}, part.layer);
            else
                Paint(msg.frame, part, kField);
            return 0;
        }
        case kFrQueryInsets: FrameData<FrInsets>(result) = {3, 3, 3, 3}; return 0;
        case CtlListGetMetrics: CtlListGetMetrics.Answer(result) = {LookScroll, 6, 2, 2, 2, 3, 4}; return 0;
        case CtlListDrawDisabledText: {
            CtlListText text = CtlListDrawDisabledText.Read(data);
            if (!text.text.color) text.text.color = kFaintInk;
            FrameMsg plain = msg;
            plain.code = CtlListDrawText;
            return FrameDefaultProc(plain, &text, result);
        }
    }
    return FrameDefaultProc(msg, data, result);
}

namespace {

UserWord LookTab(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind) break;
            if (CtlBtnIsChecked(msg.frame))
                CtlAddSolid(msg.frame, {part.rect.x0, part.rect.y0, part.rect.x1, part.rect.y0 + 2}, kAccent,
                            part.layer);
            return 0;
        }
        case CtlBtnDrawCaption: {
            const CtlCaption caption = CtlBtnDrawCaption.Read(data);
            FrText text = caption.text;
            const bool isLit = CtlBtnIsChecked(msg.frame) || FrameIsMouseOver(msg.frame);
            text.color = !FrameIsEnabled(msg.frame) ? kFaintInk : isLit ? kInk : kQuietInk;
            FrameContentAddText(msg.frame, text, {}, caption.models);
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

UserWord LookPage(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlPageProc);
    if (msg.code != CtlPageGetMetrics) return FrameDefaultProc(msg, data, result);
    CtlPageGetMetrics.Answer(result) = {.tabSkin = LookTab, .spacing = 12, .gap = 8, .tabHeight = 26};
    return 0;
}

UserWord LookProgress(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlProgressProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            Paint(msg.frame, part, part.kind ? Plate{0xFF65552F, 0xFF65552F, kField.radius} : kField);
            return 0;
        }
        case CtlProgressDrawText: {
            FrText text = CtlProgressDrawText.Read(data);
            text.color = kInk;
            text.glyphFlags = 0;
            FrameContentAddText(msg.frame, text);
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord LookScroll(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            const bool isHeld = CtlScrollGetPressedPart(msg.frame) == kCtlScrollThumb;
            const GrArgb thumb = isHeld ? kAccent : 0xFF455166;
            if (part.kind == kCtlScrollPaintThumb)
                Paint(msg.frame, {part.kind, 0, Shrink(part.rect, 2), part.layer, part.model}, {thumb, thumb, 4});
            else if (part.kind == kCtlScrollPaintTrack)
                Paint(msg.frame, part, {kField.fill, kField.fill, 5});
            else if (part.kind)
                PaintArrow(msg.frame, part,
                           {.isHorizontal = bool(msg.style & kCtlScrollIsHorizontal),
                            .isForward = part.kind == kCtlScrollPaintForwardArrow});
            return 0;
        }
        case kFrQueryBase: CtlSetBase(data, CtlScrollProc); break;
        case CtlScrollGetSize: CtlScrollGetSize.Answer(result) = {12, 14}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord LookSlider(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlSliderProc); break;
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            const GrArgb thumb = FrameIsEnabled(msg.frame) ? kAccent : 0xFF39434F;
            if (part.kind) Paint(msg.frame, part, part.kind == kCtlSliderThumb ? Plate{thumb, thumb, 7} : kField);
            return 0;
        }
        case CtlSliderGetSize: CtlSliderGetSize.Answer(result) = {6, 14, 14}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord LookView(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlViewProc); break;
        case kFrDrawElement: Paint(msg.frame, FrameData<FrDrawElement>(data), kField); return 0;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {4, 4, 4, 4}; return 0;
        case CtlViewGetBarSkin: CtlViewGetBarSkin.Answer(result) = LookScroll; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

void LookShutdown() {
    for (auto& [shape, material] : s_shapes) HandleClose(material);
    s_shapes.clear();
}
