// Draws the kit's pictures, which are given by their file numbers.
#pragma once

#include "Base/rtl/Owned.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Graphics/GrTexture.h"

// Colours of texts in the game's windows and controls. The screens before the game mostly use those of UiLook.h.
constexpr GrArgb kUiCaption = 0xFFFFFFFF, kUiCaptionDisabled = 0xFFA0A0A0;
constexpr GrArgb kUiPlainText = 0xFFF0F0F0, kUiLabelText = 0xFFFFEAB8;

// Pictures are blended by their alpha, and fade with their frame. Tinted ones also take their model's colour.
constexpr uint32_t kUiStageTinted = kFrStageFades | kGrStageColorFromTint | kFrStageClamps;
constexpr FrImageLook kUiTintedLook = {kImgArgb8888, kGrBlendByAlpha, kUiStageTinted};
constexpr FrImageLook kUiImageLook = {kImgArgb8888, kGrBlendByAlpha, kFrStageFades};

constexpr FrRect UiGrow(const FrRect& r, const FrInsets& by) {
    return {r.x0 - by.left, r.y0 - by.bottom, r.x1 + by.right, r.y1 + by.top};
}
constexpr FrRect UiGrow(const FrRect& r, float by) { return UiGrow(r, {by, by, by, by}); }

// Returns the message's data if the message asks the frame to draw this layer, otherwise null.
inline const FrPaint* UiPaints(const FrameMsg& msg, void* data, uint32_t layer) {
    return msg.code == kFrPaint && FrameData<FrPaint>(data).Wants(layer) ? &FrameData<FrPaint>(data) : nullptr;
}

struct UiPictureFile {
    uint32_t file;
    ImgSize size = {32, 32};
};
// UiDrawPatch keeps the size of the picture's corners. UiDrawPicture stretches the whole picture.
HGrModel UiDrawPatch(HFrame frame, const FrRect& rect, const UiPictureFile& ninePatch, uint32_t layer);
HGrModel UiDrawPicture(HFrame frame, const FrRect& rect, const UiPictureFile& picture, uint32_t layer);
Owned<HGrMaterial> UiMakeMaterial(HGrTexture texture, uint32_t stageFlags);  // blended by the texture's alpha
Owned<HGrMaterial> UiLoadMaterial(uint32_t file, uint32_t textureFlags, uint32_t stageFlags);
void UiTransformModel(HGrModel model, const GrMatrixRows& rows);  // in the coordinates of the model's frame
Owned<HGrModel> UiMakeModel(HGrGeometry geometry, HGrMaterial material);
// Stretches a model of the unit square over the whole frame, if `paint` asks for this layer.
void UiDrawStretched(HFrame frame, const FrPaint& paint, HGrModel unitSquare, uint32_t layer);
void UiDrawHover(HFrame frame, const FrRect& rect, uint32_t layer);  // highlights what the mouse is over
// Draws a caption, vertically centred. `effect` is one of GrTextFlags; `models` also gets the models of the text.
void UiDrawCaption(HFrame frame, const FrText& text, GrArgb color, Array<HGrModel>* models = nullptr,
                   uint32_t effect = 0);

enum UiMark : uint32_t { kUiMarkPassed = 1, kUiMarkFailed = 3 };  // cells of kUiMarksFile, which has four
constexpr uint32_t kUiMarksFile = 157942;

// The pictures of a control's states, side by side in one file. They stay loaded until the interface shuts down.
class UiImages {
public:
    constexpr UiImages(uint32_t file, ImgSize cell, ImgSize textureSize, uint32_t count,
                       FrImageLook look = kUiImageLook)
        : m_file(file), m_cell(cell), m_textureSize(textureSize), m_count(count), m_look(look) {}
    void Load();
    void Release();
    HGrModel Draw(HFrame frame, const FrRect& rect, uint32_t image, uint32_t layer) const;
    HFrameImageList List() const { return m_list; }

private:
    uint32_t m_file;
    ImgSize m_cell, m_textureSize;
    uint32_t m_count;
    FrImageLook m_look;
    HFrameImageList m_list = nullptr;
};

// Loads a procedure's images with kFrClassFirst, and releases them with kFrClassLast.
template <class... Images>
void UiKeepImages(uint32_t code, Images&... images) {
    if (code == kFrClassFirst) (images.Load(), ...);
    if (code == kFrClassLast) (images.Release(), ...);
}

// The square button in a frame's corner that closes it. UiCloseImage chooses one of its three images.
inline uint32_t UiCloseImage(const FrPaint& paint) {
    enum { kNormal, kHovered, kHeld };
    if (paint.hoveredPart != kFrPartClose) return kNormal;
    return paint.pressedPart == kFrPartClose ? kHeld : kHovered;
}
constexpr uint32_t kUiLayerClose = 2;  // between kFrLayerFace and kFrLayerFill
void UiRedrawClose(HFrame frame, const FrPartStateChanged& change);
inline bool UiIsInside(const FrHitTest& test, const FrRect& r) {
    return test.x >= r.x0 && test.x < r.x1 && test.y >= r.y0 && test.y < r.y1;
}
