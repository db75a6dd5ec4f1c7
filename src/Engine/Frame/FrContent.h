// What frames show: models in ten layers. A procedure draws when it is asked to, and only in the layers that it is
// asked for; what it had there before is gone by then. FrText.h has the texts.
//
//     case kFrBuildContent: {
//         auto& build = FrameData<FrBuildContent>(data);
//         if (build.Wants(kFrLayerImage)) FrameContentAddImage(msg.frame, build.Client(), icons, 3, kFrLayerImage);
#pragma once

#include <span>

#include "Engine/Frame/FrTypes.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Image/Image.h"

// Layers 4 to 8 are cut off where the frame's children are.
enum FrLayer : uint32_t {
    kFrLayerFace = 0,
    kFrLayerFill = 4,
    kFrLayerImage = 5,
    kFrLayerText = 6,
    kFrLayerCaret = 7,  // it blinks, and only shows while the frame has the focus
    kFrLayerTop = 9,
    kFrLayerCount = 10,
};
constexpr uint32_t FrLayerBit(uint32_t layer) { return 1u << layer; }

// To be drawn anew; until then it shows what it did.
void FrameContentClear(HFrame frame);
void FrameContentClearLayers(HFrame frame, uint32_t layerBits);

// Drawing. The model stays the frame's; who keeps it duplicates it. Null: the rectangle is empty.
HGrModel FrameContentAddQuad(HFrame frame, const FrRect& rect, HGrMaterial material, Vec2 textureSize,
                             Vec2 textureOrigin, uint32_t layer);  // in fractions, from the upper left
void FrameContentAddModels(HFrame frame, std::span<const HGrModel> models, uint32_t layer);

struct FrPicture {  // a texture file, and how it is drawn
    const char16_t* name;
    ImgSize size;
    uint32_t op = kGrBlendByAlpha;  // from kGrBlendModulate on, it is drawn above the others of its layer
    uint32_t flags = 0;             // besides the usual ones
};
HGrModel FrameContentAddTexture(HFrame frame, const FrRect& rect, const FrPicture& picture, const ImgRect& source,
                                uint32_t layer);
// A frame around a middle that stretches; its borders are a third of the picture.
HGrModel FrameContentAddNinePatch(HFrame frame, const FrRect& rect, const FrPicture& picture, uint32_t layer);
HGrModel FrameContentAddNinePatchEx(HFrame frame, const FrRect& rect, const FrPicture& picture, const FrInsets& borders,
                                    uint32_t layer);
// An outline. Each bit of the pattern is a unit of its line that shows.
HGrModel FrameContentAddModel(HFrame frame, const FrRect& rect, GrArgb color, uint32_t pattern, uint32_t layer);

void FrameModelCacheClear();  // the textures of these

// How much of the frame, and of all that stands in it, can be seen: from 0 to 1.
void FrameSetAlpha(HFrame frame, float alpha);
float FrameGetAlpha(HFrame frame);
enum FrFadeFlags : uint32_t {
    kFrFadeDestroys = 1,  // the frame goes at the end
    kFrFadeTakesFocus = 2,
    kFrFadeFromStart = 4,  // if not, it goes on from where it is
};
void FrameFade(HFrame frame, uint32_t flags, float start, float target, float seconds);

// Image lists: many pictures of one size, such as icons, in few textures.
struct HFrameImageListRec : HandleRec {};
using HFrameImageList = HFrameImageListRec*;
struct FrImageLook {
    ImgFormat format;
    uint32_t op = kGrBlendByAlpha;
    uint32_t flags = 0;
};
HFrameImageList FrameImageListCreate(const FrImageLook& look, ImgSize cell);
HFrameImageList FrameImageListLoad(const FrImageLook& look, ImgSize cell, ImgSize texture, const char16_t* name,
                                   uint32_t imageCount);
void FrameImageListAdd(HFrameImageList list, const FrImageLook& look);  // a second stage, laid over the first
void FrameImageListUpdate(HFrameImageList list, uint32_t materialFlags, uint32_t sortOrder);
Vec2 FrameImageListGetCellSize(HFrameImageList list);
uint32_t FrameImageListAllocIndex(HFrameImageList list);
void FrameImageListFreeIndex(HFrameImageList list, uint32_t index);

enum FrImageMode : uint32_t { kFrImageBlend = 1, kFrImageSecondStage = 2 };
void FrameImageListSetImage(HFrameImageList list, uint32_t index, HGrTexture source, ImgPoint place, uint32_t mode = 0,
                            uint32_t level = 0);
void FrameImageListSetImageEx(HFrameImageList list, uint32_t index, ImgPoint offset, HGrTexture source,
                              const ImgRect& rect, uint32_t mode = 0, uint32_t level = 0);
void FrameImageListCopyImage(HFrameImageList list, uint32_t index, HFrameImageList from, uint32_t fromIndex,
                             uint32_t mode = 0);

// What shows an image elsewhere. The caller closes the material or texture.
struct FrImagePlace {
    Vec2 size, origin;  // in fractions of the texture
};
HGrMaterial FrameImageListGetImage(HFrameImageList list, uint32_t index, FrImagePlace& place);
HGrTexture FrameImageListGetImageRect(HFrameImageList list, uint32_t index, FrImagePlace& place);
HGrModel FrameContentAddImage(HFrame frame, const FrRect& rect, HFrameImageList list, uint32_t index, uint32_t layer);
