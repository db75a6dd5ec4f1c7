#include "Ui/Kit/UiPicture.h"

#include "Engine/Archive/File.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

HGrModel Draw(HFrame frame, const FrRect& rect, const UiPictureFile& patch, uint32_t op, uint32_t flags,
              uint32_t layer) {
    const FileName name = FileIdToName(patch.file);
    return FrameContentAddNinePatch(frame, rect, {name, patch.size, op, flags}, layer);
}

}  // namespace

HGrModel UiDrawPatch(HFrame frame, const FrRect& rect, const UiPictureFile& patch, uint32_t layer) {
    return Draw(frame, rect, patch, kGrBlendByAlpha, 0, layer);
}

HGrModel UiDrawPicture(HFrame frame, const FrRect& rect, const UiPictureFile& picture, uint32_t layer) {
    const FileName name = FileIdToName(picture.file);
    return FrameContentAddTexture(frame, rect, {name, picture.size}, {0, 0, picture.size.width, picture.size.height},
                                  layer);
}

Owned<HGrMaterial> UiMakeMaterial(HGrTexture texture, uint32_t stageFlags) {
    const GrMaterialStage stage = {texture, kGrBlendByAlpha, stageFlags};
    return Owned(GrMaterialCreate({&stage, 1}, kFrMaterialFlags));
}

Owned<HGrMaterial> UiLoadMaterial(uint32_t file, uint32_t textureFlags, uint32_t stageFlags) {
    return UiMakeMaterial(Owned(GrTextureLoad(FileIdToName(file), textureFlags)), stageFlags);
}

void UiTransformModel(HGrModel model, const GrMatrixRows& rows) {
    GrMatrix matrix;
    GrMatrixSetRows(matrix, rows);
    GrTransPush(kGrStackWorld);
    GrTransLoadMatrix(kGrStackWorld, matrix);
    GrModelSetTransform(model, 0);  // copies the matrix that was just loaded
    GrTransPop(kGrStackWorld);
}

Owned<HGrModel> UiMakeModel(HGrGeometry geometry, HGrMaterial material) {
    constexpr uint32_t kInterfaceLayer = 6;
    const GrModelPartDesc part = {geometry, material};
    Owned model(GrModelCreate({&part, 1}));
    GrModelSetLayer(model, kInterfaceLayer);
    return model;
}

void UiDrawStretched(HFrame frame, const FrPaint& paint, HGrModel unitSquare, uint32_t layer) {
    const Vec2 size = FrameSnapSizeToPixel({paint.width, paint.height});
    if (!paint.Wants(layer) || size.x <= 0 || size.y <= 0) return;
    UiTransformModel(unitSquare, {{size.x, 0, 0, 0}, {0, size.y, 0, 0}, {0, 0, 1, 0}});
    FrameContentAddModels(frame, {&unitSquare, 1}, layer);
}

void UiDrawHover(HFrame frame, const FrRect& rect, uint32_t layer) {
    constexpr uint32_t kFile = 134700;
    Draw(frame, rect, {kFile}, kGrBlendModulateTwice, kGrStageOverBlack, layer);
}

void UiDrawCaption(HFrame frame, const FrText& text, GrArgb color, Array<HGrModel>* models, uint32_t effect) {
    FrText caption = text;
    caption.flags |= kFrTextMiddle;
    caption.glyphFlags |= effect;
    caption.color = color;
    FrameContentAddText(frame, caption, {}, models);
}

void UiImages::Load() {
    EdCheck(!m_list);
    m_list = FrameImageListLoad(m_look, m_cell, m_textureSize, FileIdToName(m_file), m_count);
}
void UiImages::Release() { HandleCloseSafe(std::exchange(m_list, nullptr)); }
HGrModel UiImages::Draw(HFrame frame, const FrRect& rect, uint32_t image, uint32_t layer) const {
    return FrameContentAddImage(frame, rect, m_list, image, layer);
}

void UiRedrawClose(HFrame frame, const FrPartStateChanged& change) {
    if (change.changed & FrPartBit(kFrPartClose)) FrameContentClearLayers(frame, FrLayerBit(kUiLayerClose));
}
