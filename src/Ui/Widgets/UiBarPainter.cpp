#include "Ui/Widgets/UiBarPainter.h"

#include <cmath>

#include "Engine/Archive/File.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr uint32_t kTinted = kFrStageFades | kGrStageColorFromTint;

UiImages s_arrows(31522, {10, 16}, {32, 16}, 2);  // falling, rising
uint32_t s_arrowUsers;

}  // namespace

float UiCtlProgressFade(float left, float length) {
    const float done = length > 0 ? std::clamp(1 - left / length, 0.0f, 1.0f) : 1;
    return done * done * (3 - 2 * done);
}

GrArgb UiCtlProgressBlendColor(float weight, GrArgb from, GrArgb to) {
    GrArgb mixed = 0;
    for (int shift = 0; shift < 32; shift += 8)
        mixed |= GrArgb(std::lerp(float(from >> shift & 255), float(to >> shift & 255), weight)) << shift;
    return mixed;
}

Owned<HGrMaterial> UiLoadFill(uint32_t file, std::optional<GrColorChange> change) {
    constexpr uint32_t kAsItIs = kGrTextureHasFullDetail | kGrTextureHasOneLevel;
    if (!change) return UiLoadMaterial(file, kAsItIs, kTinted | kFrStageClamps);
    const Owned texture(GrTextureLoad(FileIdToName(file), kAsItIs | kGrTextureIsWritable));
    GrTextureAdjustColor(texture, *change);
    return UiMakeMaterial(texture, kTinted | kFrStageClamps);
}

// The bar can be longer than the picture. The picture's outermost columns then fill the rest, since the texture is
// clamped.
Vec2 UiFillImageTextureRange(const UiFillImage& image, float length, float fraction) {
    const float cap = image.capEnd - image.capStart;  // -1 if the picture has no end of the fill
    const float start = std::round(fraction * (length - cap)), end = start + cap;  // where the cap is on the bar
    const float left = std::min(start, end) - image.capStart;                      // the picture's left edge
    const float right = std::max(start, end) + image.width - image.capEnd;
    return {-left / (right - left), (length - left) / (right - left)};
}

void UiCtlProgressMarksAcquire() {
    if (s_arrowUsers++ == 0) s_arrows.Load();
}

void UiCtlProgressMarksRelease() {
    if (--s_arrowUsers == 0) s_arrows.Release();
}

UiBarPainter::UiBarPainter(HFrame frame, const CtlProgressBar& bar, float frameAlpha)
    : rect(bar.paint.Client()),
      value(bar.value),
      maximum(bar.maximum),
      text(bar.text),
      alpha(frameAlpha),
      m_frame(frame),
      m_paint(bar.paint),
      m_isUpright(rect.Height() > rect.Width()) {
    // Lays the bar on its side. TintAndTurn turns what was drawn upright again.
    if (m_isUpright) rect = {rect.y0, -rect.x1, rect.y1, -rect.x0};
}

bool UiBarPainter::HasRoomForText() const {
    constexpr float kEnoughOfLine = 0.85f;  // a line has some free space above and below its letters
    return !m_isUpright && rect.Height() >= kEnoughOfLine * FrameGetFontHeight(m_frame);
}

void UiBarPainter::TintAndTurn(HGrModel model, float opacity, GrArgb color) const {
    if (!model) return;
    if (color != kWhite) GrModelSetColor(model, color);
    GrModelSetAlpha(model, uint8_t(std::round(alpha * opacity * float(color >> 24))));
    if (!m_isUpright) return;
    static constexpr GrMatrixRows kQuarterTurn = {{0, -1, 0, 0}, {1, 0, 0, 0}, {0, 0, 1, 0}};
    UiTransformModel(model, kQuarterTurn);
}

void UiBarPainter::Fill(uint32_t layer, const UiFillImage* image, uint32_t upTo, float opacity, GrArgb color) {
    if (!m_paint.Wants(layer)) return;
    if (image) {
        const Vec2 range = UiFillImageTextureRange(*image, rect.Width(), Fraction(upTo));
        const Vec2 textureSize = {range.y - range.x, 1}, textureOrigin = {range.x, 0};
        return TintAndTurn(FrameContentAddQuad(m_frame, rect, image->material, textureSize, textureOrigin, layer),
                           opacity, color);
    }
    constexpr GrArgb kFilled = 0xFFFF00FF, kEmpty = 0xFF800080;
    const float end = rect.x0 + Fraction(upTo) * rect.Width();
    Solid(layer, {rect.x0, rect.y0, end, rect.y1}, kFilled, opacity);
    Solid(layer, {end, rect.y0, rect.x1, rect.y1}, kEmpty, opacity);
}

void UiBarPainter::Patch(uint32_t layer, const FrRect& around, const UiPictureFile& patch, float border, float opacity,
                         uint32_t op, GrArgb color) {
    if (!m_paint.Wants(layer)) return;
    const FileName name = FileIdToName(patch.file);
    TintAndTurn(FrameContentAddNinePatchEx(m_frame, around, {name, patch.size, op, kTinted},
                                           {border, border, border, border}, layer),
                opacity, color);
}

void UiBarPainter::Solid(uint32_t layer, const FrRect& area, GrArgb color, float opacity) {
    if (m_paint.Wants(layer) && area.Width() > 0) TintAndTurn(CtlAddSolid(m_frame, area, color, layer), opacity);
}

float UiBarPainter::Text(uint32_t layer, const FrRect& area, uint32_t glyphFlags) {
    if (!m_paint.Wants(layer) || text.empty()) return 0;
    FrRect bounds = {};
    Array<HGrModel> models;
    // The text is 1 below the middle.
    FrameContentAddText(m_frame,
                        {.text = text,
                         .rect = {area.x0, area.y0 - 1, area.x1, area.y1 - 1},
                         .flags = kFrTextCenter | kFrTextMiddle | kFrTextOneLine,
                         .glyphFlags = glyphFlags,
                         .color = kUiPlainText},
                        {.bounds = &bounds}, &models, layer);
    for (HGrModel model : models) TintAndTurn(model);
    return bounds.Width();
}

void UiBarPainter::Arrows(uint32_t layer, int32_t count, float textWidth) {
    if (!m_paint.Wants(layer) || count == 0) return;
    const bool rises = count > 0;
    const float arrows = std::abs(float(count));
    const float height = FrameGetFontHeight(m_frame), width = height * 10 / 16;  // the picture is 10 x 16
    const float half = rect.Width() / 2, middle = rect.x0 + half, y = (rect.y0 + rect.y1 - height) / 2;
    // An arrow's width stays free on each side of the text. Without a text, three stay free in the middle. All
    // arrows are nearer to the middle if they would otherwise come too close to the end of the bar.
    const float freeMiddle = textWidth > 0 ? 2 * width + textWidth : 3 * width;
    float distance = std::min(freeMiddle / 2, half - (arrows + 1) * width);
    // Draws the arrows from the middle outwards, as long as they fit on the bar.
    for (float i = 0; i < arrows && distance >= -half && distance + width <= half; ++i, distance += width) {
        const float x = rises ? middle + distance : middle - distance - width;
        TintAndTurn(s_arrows.Draw(m_frame, {x, y, x + width, y + height}, rises ? 1 : 0, layer));
    }
}
