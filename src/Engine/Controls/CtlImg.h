// Pictures: one that fits itself into its frame (CtlImg), or one of an image list (CtlImageList). The mouse sees them
// only after FrameSetMouseFlags.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrMatrix.h"

enum CtlImgNotify : uint32_t {  // of both
    kCtlImgHover = 6,           // data: 1 or 0
    kCtlImgPressed = 7,         // data: FrameMouseMsg
    kCtlImgDragEnd = 8,         // data: FrameDragMsg
};

struct CtlImgPicture {
    HGrMaterial material = nullptr;  // null: nothing is shown
    Vec2 size{};                     // that it wants, and so its proportions
    Vec2 textureSize{1, 1};          // the part of the texture to show, in fractions, from the upper left
    Vec2 textureOrigin{};
};
FrameProcedure CtlImgProc;  // create parameter: a CtlImgPicture*, or nothing

enum CtlImgStyle : uint32_t {          // none of them: it is stretched
    kCtlImgCovers = 0x800,             // it fills the frame; what is too much is cut off on both sides
    kCtlImgCoversFromCorner = 0x1000,  // the same, but its upper left corner stays
    kCtlImgFits = 0x2000,              // all of it is seen
};

constexpr CtlMessage<Vec2(Vec2)> CtlImgToFrame{64};    // from fractions of the picture
constexpr CtlMessage<Vec2(Vec2)> CtlImgFromFrame{65};  // to such
constexpr CtlMessage<void(CtlImgPicture)> CtlImgSetImage{66};

struct CtlImgTransform {
    uint32_t slot;  // of the model's texture transforms
    GrMatrixRows matrix;
};
constexpr CtlMessage<void(std::span<const CtlImgTransform>)> CtlImgSetTransforms{67};

struct CtlImageListPicture {
    HFrameImageList list = nullptr;
    uint32_t index = 0xFFFFFFFF;  // none
};
FrameProcedure CtlImageListProc;  // create parameter: a CtlImageListPicture*, or nothing

constexpr CtlMessage<CtlImageListPicture()> CtlImageListGetImage{64};  // the caller closes the list
constexpr CtlMessage<uint32_t()> CtlImageListGetIndex{65};
constexpr CtlMessage<void(uint32_t)> CtlImageListSetIndex{66};
constexpr CtlMessage<void(CtlImageListPicture)> CtlImageListSetImage{67};
