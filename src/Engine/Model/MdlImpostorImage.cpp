#include "Engine/Model/MdlImpostorImage.h"

#include <cmath>

#include "Base/rtl/NameKey.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

// The cameras look at a person's head, from the middle of each octant and a bit above. They are as near to the model as
// if they looked 15 degrees downwards, though their height is fixed.
constexpr float kCos15 = 0.9659258f, kEyeHeight = 205.4f, kTargetHeight = 76;
constexpr float kCos = 0.892399f, kSin = 0.369644f;  // cosine and sine of half an octant, times kCos15
constexpr Vec2 ImpostorViewDirections[kImpostorViews] = {{kCos, -kSin}, {kSin, -kCos}, {-kSin, -kCos}, {-kCos, -kSin},
                                                         {-kCos, kSin}, {-kSin, kCos}, {kSin, kCos},   {kCos, kSin}};
constexpr uint32_t kPose = NameKey("sstdidl");  // standing idle

void LookAt(GrStack stack, const Vec3& center, Vec2 from) {
    GrTransLoadIdentity(stack);
    GrTransLookAt(stack, center + Vec3{from.x, from.y, -kEyeHeight}, center + Vec3{0, 0, -kTargetHeight}, kModelUp);
}

ImgSize SizeFor(const ModelBounds& bounds) {
    const float radius = bounds.radius, height = std::abs(bounds.top - bounds.bottom);
    if (radius <= 45 && height <= 90) return {32, 32};
    // Wide pictures are for models over four times as wide as high, tall ones for models over twice as high as wide.
    if (2 * height < radius) return {64, 32};
    if (4 * radius < height) return {32, 64};
    return {64, 64};
}

// While this object exists, the device draws into the view's region, without haze.
class Studio {
public:
    explicit Studio(const ImpostorView& view) : m_debugView(GrDeviceGetDebugView(nullptr)) {
        GrDeviceFlush(nullptr);  // ends the scene, because the target can't change in the middle of one
        GrDeviceSetRenderTarget(nullptr, view.region);
        GrDevicePushHaze(nullptr);
        GrDeviceSetHaze(nullptr, 0, 0, 0);
        GrDeviceSetHazeHeight(nullptr, 0, 0);
        if (m_debugView != kPerformance) GrDeviceSetDebugView(nullptr, 0);
        GrDeviceSetViewport(nullptr, view.rect);
        GrDeviceClear(nullptr, kGrClearColor | kGrClearDepth, 0);
    }
    Studio(const Studio&) = delete;
    ~Studio() {
        GrDeviceSetRenderTarget(nullptr, nullptr);
        GrDeviceSetViewport(nullptr, {0, 0, 1, 1});
        GrDevicePopHaze(nullptr);
        if (m_debugView != kPerformance) GrDeviceSetDebugView(nullptr, m_debugView);
    }
    void Draw(std::span<const HGrModel> models) const {
        GrDeviceRenderModels(nullptr, models);
        GrDeviceFlush(nullptr);
    }

private:
    static constexpr uint32_t kPerformance = 1;  // the debug view that changes no colours
    const uint32_t m_debugView;
};

}  // namespace

// Counts in the order of ImpostorViewDirections. These say where the cameras are, so each looks the opposite way: the
// first one along the negative x axis, and a bit towards positive y.
uint32_t ImpostorOctantOf(float x, float y) {
    const bool isAlongX = std::abs(x) > std::abs(y);
    const uint32_t positive = isAlongX ? 3 : 2, negative = isAlongX ? 0 : 1;
    const uint32_t inHalf = x >= 0 ? positive : negative;
    return y > 0 ? inHalf : 7 - inHalf;
}

ImpostorImage::ImpostorImage(const ModelFiles& itsFiles, const Vec3& itsCenter, Vec2 itsFacing, uint32_t itsVariant)
    : files(itsFiles), variant(itsVariant), center(itsCenter), facing(itsFacing), size(SizeFor(files.anim->bounds[0])) {
    const ModelBounds& box = files.anim->bounds[0];
    std::vector<Vec3> corners;
    for (float z : {-box.bottom, -box.top})
        for (float y : {-box.radius, box.radius})
            for (float x : {-box.radius, box.radius}) corners.push_back({x, y, z});
    GrTransPush(kGrStackWorld);
    LookAt(kGrStackWorld, {}, {files.anim->impostorDistance * kCos15, 0});
    GrTransTransformPoints(kGrStackWorld, corners);
    GrTransPop(kGrStackWorld);

    depth = std::ranges::max(corners, {}, &Vec3::z).z;
    bounds = {INFINITY, INFINITY, -INFINITY, -INFINITY};
    for (const Vec3& corner : corners) {
        const float x = corner.x * depth / corner.z, y = corner.y * depth / corner.z;
        bounds = {std::min(bounds.left, x), std::min(bounds.top, y), std::max(bounds.right, x),
                  std::max(bounds.bottom, y)};
    }
}

ImpostorImage::~ImpostorImage() {
    for (ImpostorView& view : views) view.Release();
}

bool ImpostorImage::HasUsableSize() const {
    auto isUsable = [](float length) { return length > 1e-9f && length < 1e9f; };
    return isUsable(depth) && isUsable(bounds.right - bounds.left) && isUsable(bounds.bottom - bounds.top);
}

void ImpostorImage::Render(size_t view) const {
    const Owned model(
        MdlCreate(files, center, kModelNoImpostor | kModelIsSilent | kModelFullDetail | kModelShowsAtOnce | variant));
    ModelSetPosition(model, center, {facing.x, facing.y, 0});
    ModelPlaySequence(model, kPose, kModelPlayAtOnce);
    std::vector<HGrModel> drawn;
    ModelUpdate(model, &drawn, 0);

    for (GrStack stack : {kGrStackProjection, kGrStackView}) GrTransPush(stack);
    GrTransLoadIdentity(kGrStackProjection);
    GrTransFrustum(kGrStackProjection, bounds, depth);
    LookAt(kGrStackView, center, ImpostorViewDirections[view] * files.anim->impostorDistance);
    GrModelBindViewList(drawn);
    for (GrStack stack : {kGrStackProjection, kGrStackView}) GrTransPop(stack);

    // Shaders don't write a useful alpha. So the model is drawn a second time, only to write how much it covers. If all
    // its materials come from material files, this second pass also draws the colours.
    const Studio studio(views[view]);
    const bool needsAlphaPass = GrDeviceHasCaps(kGrCapsPixelShaders);
    if (!needsAlphaPass || !files.geometry->materials.empty()) studio.Draw(drawn);
    if (!needsAlphaPass) return;
    ModelAddEffect(model, kMdlLookOnlyAlpha);  // this effect id stands for the look
    studio.Draw(drawn);
}

HGrGeoset ImpostorImage::MakeQuad() const {
    const ModelBounds& box = files.anim->bounds[0];
    // `bounds` are measured at `depth`, but the quad stands where the model does, which is nearer.
    const float scale = files.anim->impostorDistance * kCos15 / depth;
    const float left = scale * bounds.left, right = scale * bounds.right;
    const float middle = -(box.top + box.bottom) / 2, half = scale * (bounds.bottom - bounds.top) / 2;
    // The x axis of the quad points to the left on the screen, so the picture's u runs the other way.
    const struct {
        Vec3 position;
        Vec2 texture;
    } vertices[] = {{{left, 0, middle - half}, {1, 1}},
                    {{right, 0, middle - half}, {0, 1}},
                    {{left, 0, middle + half}, {1, 0}},
                    {{right, 0, middle + half}, {0, 0}}};
    static constexpr uint16_t kIndices[] = {0, 2, 1, 1, 2, 3};
    return GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, std::size(vertices), vertices, kIndices);
}
