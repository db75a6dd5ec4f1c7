// What frames show: models in ten layers. A procedure draws when it gets kFrPaint, and only in the layers that
// this message asks for. What was in these layers before has been removed by then. FrText.h has the functions for text.
//
//     case kFrPaint: {
//         auto& paint = FrameData<FrPaint>(data);
//         if (paint.Wants(kFrLayerImage)) FrameContentAddImage(msg.frame, paint.Client(), icons, 3, kFrLayerImage);
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Image/Image.h"

// Layers 4 to 8 are clipped like the frame's children.
enum FrLayer : uint32_t {
    kFrLayerFace = 0,
    kFrLayerFill = 4,
    kFrLayerImage = 5,
    kFrLayerText = 6,
    kFrLayerCaret = 7,  // blinks, and shows only while the frame has the focus
    kFrLayerTop = 9,
    kFrLayerCount = 10,
};
constexpr uint32_t FrLayerBit(uint32_t layer) { return 1u << layer; }

// Requests new contents for the frame, or for some of its layers. The old contents stay until the new ones are drawn.
void FrameContentClear(HFrame frame);
void FrameContentClearLayers(HFrame frame, uint32_t layerBits);

// Drawing. The frame owns the returned model; to keep it, duplicate its handle. Null: the rectangle is empty. Texture
// coordinates run from 0 to 1, from the upper left.
HGrModel FrameContentAddQuad(HFrame frame, const FrRect& rect, HGrMaterial material, Vec2 partSize, Vec2 partOrigin,
                             uint32_t layer);
void FrameContentAddModels(HFrame frame, std::span<const HGrModel> models, uint32_t layer);

struct FrPicture {  // a texture file, and how it is drawn
    const char16_t* name;
    ImgSize size;
    uint32_t op = kGrBlendByAlpha;  // from kGrBlendModulate on, the picture is drawn above the rest of its layer
    uint32_t flags = 0;             // further GrStageFlags
};
HGrModel FrameContentAddTexture(HFrame frame, const FrRect& rect, const FrPicture& picture, const ImgRect& source,
                                uint32_t layer);
// A nine-patch: the borders keep their thickness, and the middle stretches. Each border is a third of the picture.
HGrModel FrameContentAddNinePatch(HFrame frame, const FrRect& rect, const FrPicture& picture, uint32_t layer);
HGrModel FrameContentAddNinePatchEx(HFrame frame, const FrRect& rect, const FrPicture& picture, const FrInsets& borders,
                                    uint32_t layer);
// An outline. Each bit of `pattern` stands for one frame unit along the line, which is visible where the bit is 1.
HGrModel FrameContentAddModel(HFrame frame, const FrRect& rect, GrArgb color, uint32_t pattern, uint32_t layer);

void FrameModelCacheClear();  // closes the textures that are kept for FrPicture

// The opacity of the frame and its children, from 0 to 1. It doesn't affect top-level children.
void FrameSetAlpha(HFrame frame, float alpha);
float FrameGetAlpha(HFrame frame);
enum FrFadeFlags : uint32_t {
    kFrFadeDestroys = 1,    // destroys the frame at the end
    kFrFadeTakesFocus = 2,  // gives the frame the focus at the end
    kFrFadeFromStart = 4,   // begins at `start`; otherwise the fade continues from the current alpha
};
void FrameFade(HFrame frame, uint32_t flags, float start, float target, float seconds);
// Between invisible and opaque. These continue from the current alpha.
inline void FrameFadeIn(HFrame frame, float seconds) { FrameFade(frame, 0, 0, 1, seconds); }
inline void FrameFadeOut(HFrame frame, float seconds) { FrameFade(frame, 0, 1, 0, seconds); }
inline void FrameFadeOutAndDestroy(HFrame frame, float seconds) { FrameFade(frame, kFrFadeDestroys, 1, 0, seconds); }

// Image lists: pictures of one size, such as icons. The pictures of a loaded list share its texture. In a list that was
// created empty, nearly every picture has a texture of its own.
struct HFrameImageListRec : HandleRec {};
using HFrameImageList = HFrameImageListRec*;
struct FrImageLook {
    ImgFormat format;
    uint32_t op = kGrBlendByAlpha;
    uint32_t flags = 0;  // further GrStageFlags
};
HFrameImageList FrameImageListCreate(const FrImageLook& look, ImgSize cell);
HFrameImageList FrameImageListLoad(const FrImageLook& look, ImgSize cell, ImgSize textureSize, const char16_t* name,
                                   uint32_t imageCount);
void FrameImageListAdd(HFrameImageList list, const FrImageLook& look);  // adds a second texture stage, over the first
// Changes how the images are drawn: GrMaterialFlags to add, and a GrSortOrder.
void FrameImageListUpdate(HFrameImageList list, uint32_t materialFlags, uint32_t sortOrder);
Vec2 FrameImageListGetCellSize(HFrameImageList list);
uint32_t FrameImageListAllocIndex(HFrameImageList list);
void FrameImageListFreeIndex(HFrameImageList list, uint32_t index);

// kFrImageBlend draws over the old image instead of replacing it. kFrImageSecondStage changes the second texture stage.
// `place` is the image's upper left corner in `source`, and `level` the mipmap level to copy from; 0 is the largest.
enum FrImageMode : uint32_t { kFrImageBlend = 1, kFrImageSecondStage = 2 };
void FrameImageListSetImage(HFrameImageList list, uint32_t index, HGrTexture source, ImgPoint place, uint32_t mode = 0,
                            uint32_t level = 0);
void FrameImageListSetImageEx(HFrameImageList list, uint32_t index, ImgPoint offset, HGrTexture source,
                              const ImgRect& rect, uint32_t mode = 0, uint32_t level = 0);
// Copies only the first texture stage of `from`.
void FrameImageListCopyImage(HFrameImageList list, uint32_t index, HFrameImageList from, uint32_t fromIndex,
                             uint32_t mode = 0);

// For drawing an image elsewhere. FrameImageListGetImage returns the material of the image's page,
// FrameImageListGetImageRect a texture with a copy of this image alone. The caller closes them.
struct FrTextureArea {
    Vec2 size, origin;  // in fractions of the texture
};
HGrMaterial FrameImageListGetImage(HFrameImageList list, uint32_t index, FrTextureArea& area);
HGrTexture FrameImageListGetImageRect(HFrameImageList list, uint32_t index, FrTextureArea& area);
HGrModel FrameContentAddImage(HFrame frame, const FrRect& rect, HFrameImageList list, uint32_t index, uint32_t layer);
