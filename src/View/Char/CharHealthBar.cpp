#include "View/Char/CharHealthBar.h"

#include <numbers>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDynaset.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "View/Stage/AvContext.h"

namespace {

constexpr uint32_t kBarFile = 95099, kArrowFile = 104587;
enum Row { kFrameRow, kHighlightedFrameRow, kFilledRow, kEmptyRow };  // rows of the bar's texture

constexpr float kHalfWidth = 13.5f, kHalfHeight = 1.5f;
constexpr uint16_t kQuad[] = {0, 1, 2, 2, 1, 3};

struct BarVertex {
    Vec3 position;
    Vec2 fill, frame;
};

HGrMaterial s_barMaterial;
HGrModel s_arrow;
float s_bobAngle;

// The texture has 256 by 128 pixels, and each row 32. Leaves out 2 pixels at each edge of a row.
Vec2 PlaceInPicture(float along, Row row, bool isLow) {
    return {(along * 252 + 2) / 256, (float(row) * 32 + (isLow ? 30.f : 2.f)) / 128};
}

// Turns a model towards the camera, and adds it to those that are drawn. The model's y axis points to the right of the
// screen, and its z axis down.
void Show(HGrModel model, const Vec3& place, float scale, GrArgb color, std::vector<HGrModel>& drawn) {
    const Vec2 ahead = AvCameraGetForward2d() * scale;
    GrMatrix matrix;
    GrMatrixSetRows(matrix,
                    {{-ahead.x, ahead.y, 0, place.x}, {-ahead.y, -ahead.x, 0, place.y}, {0, 0, scale, place.z}});
    GrTransPush(kGrStackWorld);
    GrTransLoadMatrix(kGrStackWorld, matrix);
    GrModelSetTransform(model, 0);
    GrTransPop(kGrStackWorld);
    GrModelSetPartColor(model, 0, color);
    drawn.push_back(model);
}

}  // namespace

void CharHealthBar::Startup() {
    constexpr uint32_t kClamped = kGrStageClampU | kGrStageClampV;
    constexpr uint32_t kColored = kClamped | kGrStageModulates | kGrStageColorFromTint | kGrStageAlphaFromTint;
    constexpr uint32_t kFlags = kGrMaterialTwoSided | kGrMaterialIgnoresHaze | kGrMaterialWaitForTextures;
    const Owned bar(GrTextureLoad(FileIdToName(kBarFile))), arrow(GrTextureLoad(FileIdToName(kArrowFile)));

    // The coloured bar, and its frame over it, are parts of the same texture (see BarVertex).
    const GrMaterialStage barStages[] = {{bar, kGrBlendByAlpha, kColored, 0}, {bar, kGrBlendByAlpha, kClamped, 1}};
    s_barMaterial = GrMaterialCreate(barStages, kFlags);

    constexpr struct {
        Vec3 position;
        Vec2 uv;
    } kCorners[] = {{{0, -5, -5}, {0, 0}}, {{0, 5, -5}, {1, 0}}, {{0, -5, 5}, {0, 1}}, {{0, 5, 5}, {1, 1}}};
    const GrMaterialStage arrowStage = {arrow, kGrBlendByAlpha, kColored};
    const Owned material(GrMaterialCreate({&arrowStage, 1}, kFlags));
    const GrFvf format = MakeFvf(false, 1, 0);  // without normals and bones
    const Owned quad(GrGeosetCreate(format, 4, kCorners, kQuad));
    const GrModelPartDesc part = {quad.Get(), material};
    s_arrow = GrModelCreate({&part, 1});
    s_bobAngle = 0;
}

void CharHealthBar::Shutdown() {
    HandleClose(std::exchange(s_barMaterial, nullptr));
    HandleClose(std::exchange(s_arrow, nullptr));
}

void CharHealthBar::AdvanceArrowBob(float seconds) {
    constexpr float kSpeed = 8;  // in radians per second
    s_bobAngle = std::fmod(s_bobAngle + kSpeed * seconds, 2 * std::numbers::pi_v<float>);
}

void CharHealthBar::Draw(const Vec3& head, const Look& look, std::vector<HGrModel>& drawn) {
    constexpr float kSeenChange = 0.005f;
    constexpr float kHighlightedScale = 2.25f, kArrowScale = 1.5f;
    constexpr float kBarAbove = 16, kArrowAbove = 29, kBobHeight = 2.5f;  // z points down
    if (!m_bar) {
        const GrFvf format = MakeFvf(false, 2, 0);  // without normals and bones
        m_vertices.Reset(GrDynasetCreate(format, 0));
        const GrModelPartDesc part = {m_vertices.Get(), s_barMaterial};
        m_bar.Reset(GrModelCreate({&part, 1}));
        m_targetArrow.Reset(GrModelClone(s_arrow));
    }
    const float fraction = std::clamp(look.fraction, 0.f, 1.f);
    const bool isNewlyEmpty = fraction == 0 && m_fraction != 0;
    if (std::abs(fraction - m_fraction) >= kSeenChange || isNewlyEmpty || look.isHighlighted != m_isHighlighted) {
        m_fraction = fraction;
        m_isHighlighted = look.isHighlighted;
        Fill();
    }
    Show(m_bar, {head.x, head.y, head.z - kBarAbove}, look.isHighlighted ? kHighlightedScale : 1, look.color, drawn);
    if (look.hasArrow)
        Show(m_targetArrow, {head.x, head.y, head.z - kArrowAbove + kBobHeight * std::sin(s_bobAngle)}, kArrowScale,
             look.color, drawn);
}

// The filled part keeps both of its round ends, however short it is.
void CharHealthBar::Fill() {
    constexpr float kCap = 1 / 63.f;  // the length of a round end: 4 of the picture's 252 pixels
    const float full = m_fraction, cap = std::min(kCap, full / 2);
    const struct {
        float from, width, pictureFrom;
        Row row;
    } pieces[] = {{0, cap, 0, kFilledRow},
                  {cap, full - 2 * cap, cap, kFilledRow},
                  {full - cap, cap, 1 - cap, kFilledRow},
                  {full, 1 - full, full, kEmptyRow}};

    auto* vertex = static_cast<BarVertex*>(GrDynasetLockVertices(m_vertices, 4 * std::size(pieces)));
    for (const auto& piece : pieces)
        for (bool isLow : {false, true})
            for (float along : {0.f, piece.width})
                *vertex++ = {
                    {0, (2 * (piece.from + along) - 1) * kHalfWidth, isLow ? kHalfHeight : -kHalfHeight},
                    PlaceInPicture(piece.pictureFrom + along, piece.row, isLow),
                    PlaceInPicture(piece.from + along, m_isHighlighted ? kHighlightedFrameRow : kFrameRow, isLow)};
    GrDynasetUnlockVertices(m_vertices, {0, -kHalfWidth, -kHalfHeight}, {0, kHalfWidth, kHalfHeight});

    uint16_t* index = GrDynasetLockIndices(m_vertices, std::size(kQuad) * std::size(pieces));
    for (size_t piece = 0; piece < std::size(pieces); ++piece)
        for (uint16_t corner : kQuad) *index++ = uint16_t(4 * piece + corner);
    GrDynasetUnlockIndices(m_vertices);
}
