// Pictures: CtlImg fits one into its frame, CtlImageList shows one of an image list. They get no mouse messages unless
// FrameSetMouseFlags turns them on.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrMatrix.h"

enum CtlImgNotify : uint32_t {  // sent by CtlImg and CtlImageList
    kCtlImgHover = 6,           // data: 1 when the pointer enters the picture, 0 when it leaves it
    kCtlImgPressed = 7,         // data: FrameMouseMsg
    kCtlImgDragEnd = 8,         // data: FrameDragMsg
};

struct CtlImgPicture {
    HGrMaterial material = nullptr;  // null: nothing is shown
    Vec2 size{};                     // the size that the control asks for, and the picture's proportions
    // The part of the texture to show, in fractions of the whole texture. The origin is the part's upper left corner.
    Vec2 partSize{1, 1};
    Vec2 partOrigin{};
};
FrameProcedure CtlImgProc;  // creation parameter: a CtlImgPicture*, or nothing

enum CtlImgStyle : uint32_t {          // without any of these, the picture is stretched
    kCtlImgCovers = 0x800,             // fills the frame; the excess is cut off equally on both sides
    kCtlImgCoversFromCorner = 0x1000,  // fills the frame, but keeps the upper left corner of the picture
    kCtlImgFits = 0x2000,              // shows the whole picture, with its proportions
};

// Convert between frame coordinates and fractions of the picture, which count from its upper left corner. With
// kCtlImgCoversFromCorner, they take the picture's lower left corner to be that of the frame. So if the picture's lower
// part is cut off, CtlImgToFrame returns points that are too high by the height of that part.
constexpr CtlMessage<Vec2(Vec2)> CtlImgToFrame{64};
constexpr CtlMessage<Vec2(Vec2)> CtlImgFromFrame{65};
constexpr CtlMessage<void(CtlImgPicture)> CtlImgSetImage{66};

struct CtlImgTransform {
    uint32_t slot;  // the number of the model's texture transform
    GrMatrixRows matrix;
};
constexpr CtlMessage<void(std::span<const CtlImgTransform>)> CtlImgSetTransforms{67};

struct CtlImageListPicture {
    static constexpr uint32_t kNone = 0xFFFFFFFF;

    HFrameImageList list = nullptr;
    uint32_t index = kNone;
};
FrameProcedure CtlImageListProc;  // creation parameter: a CtlImageListPicture*, or nothing

constexpr CtlMessage<CtlImageListPicture()> CtlImageListGetImage{64};  // the caller closes the returned image list
constexpr CtlMessage<uint32_t()> CtlImageListGetIndex{65};
constexpr CtlMessage<void(uint32_t)> CtlImageListSetIndex{66};
constexpr CtlMessage<void(CtlImageListPicture)> CtlImageListSetImage{67};
