#include "Engine/Controls/CtlImg.h"

#include <algorithm>
#include <vector>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

struct Image {
    Image() = default;
    Image(const Image&) = delete;
    ~Image() { HandleCloseSafe(picture.material); }
    void Set(const CtlImgPicture& shown) {
        HandleCloseSafe(picture.material);
        picture = shown;
        picture.material = HandleDuplicate(shown.material);
    }

    CtlImgPicture picture;
    FrRect drawn{};  // Fit::whole, when the picture was last drawn
    std::vector<CtlImgTransform> transforms;
};

// Where the picture is drawn, and which part of its texture is shown.
struct Fit {
    FrRect whole;  // the whole picture, including what is cut off
    FrRect quad;
    Vec2 partSize, partOrigin;
};
Fit FitInto(const CtlImgPicture& p, Vec2 frame, uint32_t style) {
    const FrRect all = {0, 0, frame.x, frame.y};
    Fit fit = {all, all, p.partSize, p.partOrigin};
    const float frameAspect = frame.x / frame.y, aspect = p.size.x / p.size.y;
    const bool isFrameWider = frameAspect > aspect;
    // The narrower aspect as a fraction of the wider one.
    const float ratio = std::min(frameAspect / aspect, aspect / frameAspect);
    if (!(ratio > 0)) return fit;  // an empty frame or picture has no proportions to keep
    if (style & (kCtlImgCovers | kCtlImgCoversFromCorner)) {
        const Vec2 seen = isFrameWider ? Vec2{1, ratio} : Vec2{ratio, 1};  // the visible fraction of the picture
        const Vec2 size = {frame.x / seen.x, frame.y / seen.y};
        Vec2 cut = {(size.x - frame.x) / 2, (size.y - frame.y) / 2};
        // The texture begins at the picture's upper left then, but `whole` at the frame's lower left. CtlImg.h says
        // what this means for a picture that is cut off below.
        if (style & kCtlImgCoversFromCorner) cut = {};
        fit.whole = {-cut.x, -cut.y, size.x - cut.x, size.y - cut.y};
        fit.partSize = p.partSize * seen;
        fit.partOrigin += Vec2{cut.x / size.x * p.partSize.x, cut.y / size.y * p.partSize.y};
    } else if (style & kCtlImgFits) {
        const Vec2 size = isFrameWider ? Vec2{frame.x * ratio, frame.y} : Vec2{frame.x, frame.y * ratio};
        const Vec2 place = (frame - size) * 0.5f;
        fit.quad = fit.whole = {place.x, place.y, place.x + size.x, place.y + size.y};
    }
    return fit;
}

void Draw(const FrameMsg& msg, Image& image, const FrPaint& paint) {
    if (!paint.Wants(kFrLayerImage) || !image.picture.material) return;
    const Fit fit = FitInto(image.picture, {paint.width, paint.height}, msg.style);
    image.drawn = fit.whole;
    HGrModel model =
        FrameContentAddQuad(msg.frame, fit.quad, image.picture.material, fit.partSize, fit.partOrigin, kFrLayerImage);
    if (!model) return;
    for (const CtlImgTransform& transform : image.transforms) {
        GrTransLoadIdentity(kGrStackTexture);
        GrTransMultiplyMatrix(kGrStackTexture, transform.matrix);
        GrModelCaptureTransform(model, transform.slot);
    }
}

Vec2 ShrinkInto(Vec2 size, const FrMeasure& offered) {
    if (size.x > offered.width) size *= offered.width / size.x;
    if (size.y > offered.height) size *= offered.height / size.y;
    return size;
}

// Notifies the parent of mouse messages that the picture gets.
void PassOnMouse(const FrameMsg& msg, void* data) {
    switch (msg.code) {
        case kFrMouseDown: return FrameNotifyParent(msg.frame, kCtlImgPressed, data);
        case kFrMouseOver: return FrameNotifyParent(msg.frame, kCtlImgHover, data);
        case kFrDragEnd: return FrameNotifyParent(msg.frame, kCtlImgDragEnd, data);
    }
}

struct ListImage {
    ListImage() = default;
    ListImage(const ListImage&) = delete;
    ~ListImage() { HandleCloseSafe(picture.list); }
    void Set(const CtlImageListPicture& shown) {
        HandleCloseSafe(picture.list);
        picture = shown;
        picture.list = HandleDuplicate(shown.list);
    }
    bool IsShown() const { return picture.list && picture.index != CtlImageListPicture::kNone; }

    CtlImageListPicture picture;
};

}  // namespace

UserWord CtlImgProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Image& { return CtlInstance<Image>(msg); };
    switch (msg.code) {
        case kFrCreate: {
            auto& image = CtlInstanceCreate<Image>(msg);
            FrameIgnoreMouse(msg.frame);
            if (auto* picture = CtlCreateParam<const CtlImgPicture*>(data)) image.Set(*picture);
            break;
        }
        case kFrDetached: CtlInstanceDelete<Image>(msg); break;
        case kFrPaint: Draw(msg, self(), FrameData<FrPaint>(data)); break;
        case kFrMeasure: {
            auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = ShrinkInto(self().picture.size, measure);
            break;
        }
        case CtlImgToFrame: {
            const Vec2 place = CtlImgToFrame.Read(data);
            const FrRect& r = self().drawn;
            CtlImgToFrame.Answer(result) = {r.x0 + r.Width() * place.x, r.y0 + (1 - place.y) * r.Height()};
            break;
        }
        case CtlImgFromFrame: {
            const Vec2 place = CtlImgFromFrame.Read(data);
            const FrRect& r = self().drawn;
            if (!r.Width() || !r.Height()) break;
            CtlImgFromFrame.Answer(result) = {(place.x - r.x0) / r.Width(), 1 - (place.y - r.y0) / r.Height()};
            break;
        }
        case CtlImgSetImage:
            self().Set(CtlImgSetImage.Read(data));
            CtlRefresh(msg.frame);
            break;
        case CtlImgSetTransforms: {
            const auto transforms = CtlImgSetTransforms.Read(data);
            self().transforms.assign(transforms.begin(), transforms.end());
            FrameContentClear(msg.frame);
            break;
        }
        default: PassOnMouse(msg, data);
    }
    return 0;  // there is no procedure below
}

UserWord CtlImageListProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> ListImage& { return CtlInstance<ListImage>(msg); };
    switch (msg.code) {
        case kFrCreate: {
            auto& image = CtlInstanceCreate<ListImage>(msg);
            FrameIgnoreMouse(msg.frame);
            if (auto* picture = CtlCreateParam<const CtlImageListPicture*>(data)) image.Set(*picture);
            break;
        }
        case kFrDetached: CtlInstanceDelete<ListImage>(msg); break;
        case kFrPaint: {
            const auto& paint = FrameData<FrPaint>(data);
            const CtlImageListPicture& picture = self().picture;
            if (paint.Wants(kFrLayerImage) && self().IsShown())
                FrameContentAddImage(msg.frame, paint.Client(), picture.list, picture.index, kFrLayerImage);
            break;
        }
        case kFrMeasure:
            *FrameData<FrMeasure>(data).wanted =
                self().IsShown() ? FrameImageListGetCellSize(self().picture.list) : Vec2{};
            break;
        case CtlImageListGetImage: {
            CtlImageListPicture& picture = CtlImageListGetImage.Answer(result);
            picture = self().picture;
            picture.list = HandleDuplicate(picture.list);
            break;
        }
        case CtlImageListGetIndex: CtlImageListGetIndex.Answer(result) = self().picture.index; break;
        case CtlImageListSetIndex:
            EdCheck(self().picture.list);
            self().picture.index = CtlImageListSetIndex.Read(data);
            FrameContentClearLayers(msg.frame, FrLayerBit(kFrLayerImage));
            break;
        case CtlImageListSetImage:
            EdCheck(CtlImageListSetImage.Read(data).list);
            self().Set(CtlImageListSetImage.Read(data));
            // The frame isn't measured again, even if the cells of the new list have another size.
            FrameContentClearLayers(msg.frame, FrLayerBit(kFrLayerImage));
            break;
        default: PassOnMouse(msg, data);
    }
    return FrameDefaultProc(msg, data, result);
}
