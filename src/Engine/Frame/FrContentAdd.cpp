// The functions of FrContent.h that add models to a frame, and FrameDecorationProc.
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"

namespace {

bool IsPowerOfTwo(uint32_t n) { return n && !(n & (n - 1)); }

void CheckPicture(const FrPicture& picture) {
    EdCheck(picture.name && IsPowerOfTwo(picture.size.width) && IsPowerOfTwo(picture.size.height));
    EdCheck(picture.size.width >= picture.size.height);  // a rule for the interface's textures
}

FrRect Snap(const FrRect& r) {
    return {FrameSnapToPixel(r.x0), FrameSnapToPixel(r.y0), FrameSnapToPixel(r.x1), FrameSnapToPixel(r.y1)};
}

template <class Make>
HGrModel Add(HFrame frame, const FrRect& rect, uint32_t layer, Make make) {
    FrameRecord& record = IFrameGetRecord(frame);
    EdCheck(layer < kFrLayerCount);
    const FrRect snapped = Snap(rect);
    if (!snapped.Width() || !snapped.Height()) return nullptr;
    HGrModel model = make(snapped);
    IFrameContentAddAndOwn(record, {&model, 1}, layer);
    return model;
}

}  // namespace

HGrModel FrameContentAddQuad(HFrame frame, const FrRect& rect, HGrMaterial material, Vec2 partSize, Vec2 partOrigin,
                             uint32_t layer) {
    return Add(frame, rect, layer, [&](const FrRect& snapped) {
        return FrModelMakeQuad(snapped, partOrigin, partOrigin + partSize, material);
    });
}

void FrameContentAddModels(HFrame frame, std::span<const HGrModel> models, uint32_t layer) {
    FrameRecord& record = IFrameGetRecord(frame);
    EdCheck(layer < kFrLayerCount);
    if (models.empty()) return;
    std::vector<HGrModel> copies;
    for (HGrModel model : models) copies.push_back(HandleDuplicate(model));
    IFrameContentAddAndOwn(record, copies, layer);
}

HGrModel FrameContentAddTexture(HFrame frame, const FrRect& rect, const FrPicture& picture, const ImgRect& source,
                                uint32_t layer) {
    CheckPicture(picture);
    return Add(frame, rect, layer,
               [&](const FrRect& snapped) { return FrModelMakeTextured(snapped, picture, source); });
}

HGrModel FrameContentAddNinePatch(HFrame frame, const FrRect& rect, const FrPicture& picture, uint32_t layer) {
    const float width = float(picture.size.width) / 3, height = float(picture.size.height) / 3;
    return FrameContentAddNinePatchEx(frame, rect, picture, {width, height, width, height}, layer);
}

HGrModel FrameContentAddNinePatchEx(HFrame frame, const FrRect& rect, const FrPicture& picture, const FrInsets& borders,
                                    uint32_t layer) {
    CheckPicture(picture);
    return Add(frame, rect, layer,
               [&](const FrRect& snapped) { return FrModelMakeNinePatch(snapped, picture, borders); });
}

HGrModel FrameContentAddModel(HFrame frame, const FrRect& rect, GrArgb color, uint32_t pattern, uint32_t layer) {
    return Add(frame, rect, layer, [&](const FrRect& snapped) { return FrModelMakeOutline(snapped, color, pattern); });
}

HGrModel FrameContentAddImage(HFrame frame, const FrRect& rect, HFrameImageList list, uint32_t index, uint32_t layer) {
    FrTextureArea area;
    HGrMaterial material = FrameImageListGetImage(list, index, area);
    HGrModel model = FrameContentAddQuad(frame, rect, material, area.size, area.origin, layer);
    HandleClose(material);
    return model;
}

UserWord FrameDecorationProc(const FrameMsg& msg, void* data, void* result) {
    static constexpr GrArgb kColors[kFrLayerCount] = {0xFF000000, 0xFF202020, 0xFF808080, 0xFFFFFFFF, 0xFF808080,
                                                      0xFF808080, 0xFFFFFFFF, 0xFFFFFFFF, 0x20000000, 0x20000000};
    if (msg.code != kFrDrawElement) return FrameDefaultProc(msg, data, result);
    const auto& part = FrameData<FrDrawElement>(data);
    EdCheck(part.layer < kFrLayerCount);
    HGrMaterial material = GrMaterialCreateFromColor(kColors[part.layer], kFrMaterialFlags);
    HGrModel model = FrameContentAddQuad(msg.frame, part.rect, material, {1, 1}, {0, 0}, part.layer);
    if (part.model) *part.model = model;
    HandleClose(material);
    return 0;
}
