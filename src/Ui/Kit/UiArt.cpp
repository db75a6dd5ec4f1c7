#include "Ui/Kit/UiArt.h"

#include "Base/rtl/Owned.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Ui/Kit/UiPicture.h"

namespace {

constexpr uint32_t kBannerFile = 164426, kBulletFile = 192402, kPanelFile = 164437, kImageButtonFile = 151338;
UiImages s_imageButton(kImageButtonFile, {32, 16}, {64, 32}, 3);  // normal, lit, disabled

}  // namespace

HGrModel UiArtDrawFrame(HFrame frame, const FrRect& rect, uint32_t layer, bool isSelected, bool isHovered) {
    constexpr uint32_t kBoth = 122683, kSelected = 122681, kHovered = 122679;
    if (!isSelected && !isHovered) return nullptr;
    const uint32_t file = isSelected && isHovered ? kBoth : isSelected ? kSelected : kHovered;
    return UiDrawPatch(frame, UiGrow(rect, 2), {file, {16, 16}}, layer);
}

void UiArtBandModel(HFrame frame, Vec2 size, uint32_t layer) {
    constexpr uint32_t kFile = 205455;
    constexpr float kEnd = 384, kHeight = 128, kTop = 1.0f / 256, kBottom = 255.0f / 256;
    const float end = std::min(kEnd, size.x / 2);
    // Each end shows three quarters of the texture. In a narrow frame the ends are shorter, and their share of the
    // texture follows from their width instead, up to the whole texture.
    const float u = end < kEnd ? end / kEnd : 0.75f;
    const float top = FrameSnapToPixel(size.y), bottom = FrameSnapToPixel(size.y - kHeight);
    // Only the first column leaves out the texture's edge.
    const struct {
        float x, u;
    } columns[] = {{0, 1.0f / 1024}, {end, u}, {size.x - end, u}, {FrameSnapToPixel(size.x), 0}};
    const Owned material = UiLoadMaterial(kFile, kGrTextureHasOneLevel, kFrStageFades);
    for (size_t i = 0; i + 1 < std::size(columns); ++i) {
        const auto &left = columns[i], &right = columns[i + 1];
        FrameContentAddQuad(frame, {left.x, bottom, right.x, top}, material, {right.u - left.u, kBottom - kTop},
                            {left.u, kTop}, layer);
    }
}

void UiArtBanner(HFrame frame, float width, uint32_t layer) {
    UiDrawPicture(frame, {0, 0, width, 64}, {kBannerFile, {256, 64}}, layer);
}

HGrGeoset UiArtTexturedQuad(Vec2 size, std::span<const Vec2> offsets, std::span<const Vec2> extents) {
    EdCheck(offsets.size() == extents.size());
    std::vector<float> vertices;
    for (const Vec2 corner : {Vec2{0, 0}, {0, 1}, {1, 0}, {1, 1}}) {
        vertices.insert(vertices.end(), {corner.x * size.x, corner.y * size.y, 0});
        for (size_t i = 0; i < offsets.size(); ++i)  // textures begin at the top, frames at the bottom
            vertices.insert(vertices.end(),
                            {offsets[i].x + corner.x * extents[i].x, offsets[i].y + (1 - corner.y) * extents[i].y});
    }
    constexpr uint16_t kIndices[] = {0, 1, 2, 1, 3, 2};
    GrFvf format = kGrFvfPosition;
    for (size_t i = 0; i < offsets.size(); ++i) format |= kGrFvfTexture0 << i;
    return GrGeosetCreate(format, 4, vertices.data(), kIndices);
}

UserWord UiArtMarker(const FrameMsg& msg, void* data, void* result) {
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFill)) {
        const FrRect r = paint->Client();
        const float middle = r.y1 - FrameGetFontHeight(msg.frame) / 2;
        UiDrawPicture(msg.frame, {r.x0 - 16, middle - 8, r.x0, middle + 8}, {kBulletFile, {16, 16}}, kFrLayerFill);
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiArtImageButton(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_imageButton);
    switch (msg.code) {
        case kFrDrawElement: {
            const auto& part = FrameData<FrDrawElement>(data);
            if (part.kind != kCtlBtnFace) break;
            const bool isLit = FrameIsMouseOver(msg.frame) || CtlBtnIsPressed(msg.frame) || CtlBtnIsChecked(msg.frame);
            const uint32_t image = !FrameIsEnabled(msg.frame) ? 2 : isLit ? 1 : 0;
            s_imageButton.Draw(msg.frame, part.rect, image, part.layer);
            return 0;
        }
        case kFrQueryInsets: return 0;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = {32, 16}; return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord UiArtPanel(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryInsets) {
        FrameData<FrInsets>(result) = {8, 14, 16, 10};
        return 0;
    }
    if (msg.code == kFrHitTestOuter) return 0;  // the border ignores the mouse
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace))
        UiDrawPatch(msg.frame, paint->outer, {kPanelFile, {128, 128}}, kFrLayerFace);
    return FrameDefaultProc(msg, data, result);
}
