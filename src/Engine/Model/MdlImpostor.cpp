#include "Engine/Model/MdlImpostor.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrMaterialFiles.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlImpostorImage.h"
#include "Engine/Model/MdlKeys.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

constexpr uint32_t kSheets = 14, kSheetSide = 256;

struct ImpostorManager {
    std::vector<Owned<HGrTextureSheet>> sheets;  // empty: impostors aren't enabled
    // The key of an image: the file's two records, the octant that the model faces, and its variant.
    using Key = std::tuple<const ModelFileGeometry*, const ModelFileAnim*, uint32_t, uint32_t>;
    std::map<Key, std::weak_ptr<ImpostorImage>> images;
    uint32_t suppressions = 0;
    uint32_t targetGeneration = 0;  // from GrDeviceGetFrameCount
    uint32_t lastPass = 0;
    bool hasAllocated = false;  // a picture has been added since `lastPass`
};
ImpostorManager& Manager() {
    static auto& s_manager = *new ImpostorManager;
    return s_manager;
}

// The pictures in the sheets.

struct Picture {
    ImpostorView& View() const { return image->views[view]; }
    // How many models wanted the picture in the last frame.
    uint32_t Score() const { return View().lastUse == MdlClockTicks() ? View().requests : 0; }

    std::shared_ptr<ImpostorImage> image;
    size_t view;
};

std::vector<Picture> AllPictures() {
    std::vector<Picture> pictures;
    for (const auto& entry : Manager().images)
        for (size_t view = 0; view < kImpostorViews; ++view) pictures.push_back({entry.second.lock(), view});
    return pictures;
}

bool Fits(ImgSize size) {
    return std::ranges::any_of(Manager().sheets,
                               [&](HGrTextureSheet sheet) { return GrTextureSheetCanFit(sheet, size); });
}

// Takes space in a sheet, and draws the picture there. Returns false if there is no space.
bool DrawIntoSheet(const Picture& picture) {
    ImpostorView& view = picture.View();
    ImgRect rect = {};
    for (HGrTextureSheet sheet : Manager().sheets)
        if (!view.region) view.region.Reset(GrTextureSheetAlloc(sheet, picture.image->size, rect));
    if (!view.region) return false;
    auto fraction = [](uint32_t texels) { return float(texels) / kSheetSide; };
    view.rect = {fraction(rect.left), fraction(rect.top), fraction(rect.right), fraction(rect.bottom)};
    picture.image->Render(picture.view);
    const HGrTexture texture = view.region;
    const uint32_t transform = 0;
    view.material.Reset(
        GrMaterialCreateFromFile(FileIdToName(kGrFileImpostor), {&texture, 1}, {&transform, 1}, kGrMaterialKeepsDepth));
    Manager().hasAllocated = true;
    return true;
}

// Removes the least wanted pictures from the sheets, to make room for pictures that more models want. Each new picture
// replaces at least one old picture, so the number of pictures doesn't grow.
void Evict() {
    std::vector<Picture> pictures = AllPictures();
    std::ranges::stable_sort(pictures, std::greater(), &Picture::Score);
    const auto inSheets =
        size_t(std::ranges::count_if(pictures, [](const Picture& p) { return p.View().region.Get(); }));
    GrDeviceFlush(nullptr);        // draws the waiting quads while their pictures are still there
    size_t end = pictures.size();  // no picture from here on is in a sheet any more
    while (end > inSheets && !pictures[end - 1].Score()) {
        --end;
        pictures[end].View().Release();
    }
    if (end == inSheets) return;  // no other picture is wanted
    // The first inSheets - 1 pictures get a place. If necessary, later pictures lose theirs.
    for (size_t wanted = 0; wanted + 1 < inSheets; ++wanted)
        while (!pictures[wanted].View().region) {
            if (end < inSheets) return;  // only the most wanted pictures are left
            --end;
            if (!pictures[end].View().region) continue;
            pictures[end].View().Release();
            DrawIntoSheet(pictures[wanted]);
        }
}

// Draws all pictures again, after the render targets have lost their contents.
void RedrawAll() {
    if (!GrDeviceHasCaps(kGrCapsTargetsWithAlpha)) return ModelImpostorsShutdown();
    for (const Picture& picture : AllPictures())
        if (picture.View().region) picture.image->Render(picture.view);
}

// The impostors of single models.

Vec2 FacingOf(const Vec3& forward) {
    Vec2 facing = {forward.x, forward.y};
    return MathVec2NormalizeInPlace(facing) ? facing : Vec2{0, 1};
}

std::shared_ptr<ImpostorImage> AcquireImage(const ModelFiles& files, const ModelPlacement& placement,
                                            uint32_t variant) {
    const Vec2 facing = FacingOf(placement.forward);
    const ImpostorManager::Key key = {files.geometry.get(), files.anim.get(), ImpostorOctantOf(facing.x, facing.y),
                                      variant};
    std::weak_ptr<ImpostorImage>& known = Manager().images[key];
    if (!known.expired()) return known.lock();
    const std::shared_ptr<ImpostorImage> image(new ImpostorImage(files, placement.position, facing, variant),
                                               [key](ImpostorImage* unused) {
                                                   Manager().images.erase(key);
                                                   delete unused;
                                               });
    known = image;
    return image;
}

// Tilts the quad if the model leans.
void Tilt(ImpostorInstance& instance, const ModelPlacement& placement) {
    const Vec2 up = {placement.up.x, placement.up.y},
               facing = MathVec2Normalize({placement.forward.x, placement.forward.y});
    // The tangent of half the angle, roughly. It is exact for a model that stands upright or lies down.
    auto signedSquare = [](float x) { return x * std::abs(x); };
    const float across = signedSquare(Vec2Cross(up, facing)), along = signedSquare(Vec2Dot(up, facing));
    const bool isUpsideDown = placement.up.z > 0;
    auto rotationFor = [&](float lean) {
        // The sine and the cosine of half the angle, for a rotation about the y axis.
        const Vec2 halfAngle = MathVec2Normalize(isUpsideDown ? Vec2{-1, lean} : Vec2{lean, -1});
        return Vec4{0, halfAngle.x, 0, halfAngle.y};
    };
    instance.tilts[0] = rotationFor(along);
    instance.tilts[1] = rotationFor(across);
}

void MakeQuad(ImpostorInstance& instance, HGrMaterial material) {
    constexpr uint32_t kImpostorLayer = 3;  // only for statistics
    constexpr uint32_t kImpostorTag = 0xC0000000;
    const Owned geoset(instance.image->MakeQuad());
    const GrModelPartDesc part = {geoset, material};
    instance.quad.Reset(GrModelCreate({&part, 1}));
    GrModelSetLayer(instance.quad, kImpostorLayer);
    GrModelSortByFarEdge(instance.quad);  // so that the model doesn't hide the quad while the two blend
    GrModelSetTag(instance.quad, FileNameGetId(instance.image->files.anim->name.c_str()) | kImpostorTag);
}

void Show(ImpostorInstance& instance, ImpostorView& view) {
    constexpr float kInset = 0.006f;  // about 1.5 texels; keeps neighbours in the sheet from bleeding in
    if (instance.shown) instance.shown->shownBy.erase(&instance);
    instance.shown = &view;
    view.shownBy.insert(&instance);
    if (instance.quad)
        GrModelSetPartMaterial(instance.quad, 0, view.material);
    else
        MakeQuad(instance, view.material);
    const float left = view.rect.left + kInset, top = view.rect.top + kInset;
    const float right = view.rect.right - kInset, bottom = view.rect.bottom - kInset;
    GrTransPush(kGrStackTexture);
    GrTransLoadIdentity(kGrStackTexture);
    // The transform counts v upwards, unlike `rect`.
    GrTransTranslate(kGrStackTexture, {left, 1 - top, 0});
    GrTransScale(kGrStackTexture, {right - left, top - bottom, 1});
    GrModelCaptureTransform(instance.quad, 0);
    GrTransPop(kGrStackTexture);
}

void StepFade(ImpostorInstance& instance, bool isUsable, bool isPaused) {
    if (!instance.fade) {
        instance.fade = isUsable ? kMdlImpostorFade : 0;
        instance.fadeTime = MdlClockTicks();
    }
    if (isPaused) return;
    const int64_t elapsed = MdlClockTicks() - instance.fadeTime;
    instance.fadeTime = MdlClockTicks();
    instance.fade = int32_t(std::clamp<int64_t>(*instance.fade + (isUsable ? elapsed : -elapsed), 0, kMdlImpostorFade));
}

}  // namespace

// Quads that show the picture get a blank material first, because their old one would keep the texture.
void ImpostorView::Release() {
    if (!shownBy.empty()) {
        const GrMaterialStage stage = {.texture = MdlFallbackTexture(MdlFallback::kWhite),
                                       .flags = kGrStageModulates | kGrStageAlphaFromTint};
        const Owned blank(GrMaterialCreate({&stage, 1}));
        for (ImpostorInstance* instance : std::exchange(shownBy, {})) {
            GrModelSetMaterial(instance->quad, blank);
            instance->shown = nullptr;
        }
    }
    material.Reset();
    region.Reset();
    requests = 0;
}

ImpostorInstance::~ImpostorInstance() {
    if (shown) shown->shownBy.erase(this);
}

std::unique_ptr<ImpostorInstance> ModelImpostorCreate(const ModelFiles& files, const ModelPlacement& placement,
                                                      uint32_t variant) {
    auto instance = std::make_unique<ImpostorInstance>();
    instance->image = AcquireImage(files, placement, variant);
    if (!instance->image->HasUsableSize()) return nullptr;
    instance->position = placement.position;
    Tilt(*instance, placement);
    return instance;
}

void ModelImpostorPlace(ImpostorInstance& instance, const ModelPlacement& placement) {
    instance.position = placement.position;
    instance.image = AcquireImage(instance.image->files, placement, instance.image->variant);
    Tilt(instance, placement);
}

bool ModelImpostorSelect(ImpostorInstance& instance, const Vec3& eye, float squaredDistance, uint32_t flags) {
    const Vec3 way = instance.position - eye;
    const size_t octant = ImpostorOctantOf(way.x, way.y);
    ImpostorView& view = instance.image->views[octant];
    const bool isFar = Vec3LengthSquared(way) >= squaredDistance, isPaused = flags & kModelKeepLod;
    const bool canShow = view.region || Fits(instance.image->size);
    StepFade(instance, isFar && canShow, isPaused);
    if (flags & kModelNoImpostorFade && !isFar) return false;
    if (!isPaused && (isFar || instance.fade != 0)) {
        const bool isFirstInFrame = Assign(view.lastUse, MdlClockTicks());
        if (isFirstInFrame) view.requests = 0;
        ++view.requests;
    }
    if (!canShow) return false;
    if (!view.region && !DrawIntoSheet({instance.image, octant})) return false;
    if (instance.shown != &view) Show(instance, view);
    return instance.fade != 0;
}

void ModelImpostorSetTransform(ImpostorInstance& instance, const Vec3& eye, const GrMatrixRows& toView, float scale) {
    const Vec2 way = MathVec2Normalize({instance.position.x - eye.x, instance.position.y - eye.y});
    Vec4 alongY = instance.tilts[1];
    if (way.y > 0) alongY.y = -alongY.y;  // from the other side, the model seems to lean the other way
    GrMatrixRows tilt;
    QuatToMatrix(tilt, QuatNlerp(instance.tilts[0], alongY, way.y * way.y), {});
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrTransTranslate(kGrStackWorld, instance.position);
    GrTransMultiplyMatrix(kGrStackWorld, toView);
    GrTransMultiplyMatrix(kGrStackWorld, tilt);
    if (scale != 1) GrTransScaleUniform(kGrStackWorld, scale);
    GrModelSetTransform(instance.quad, 0);
    GrTransPop(kGrStackWorld);
}

std::optional<uint8_t> ModelImpostorUpdateFade(ImpostorInstance& instance, uint8_t alpha) {
    const auto ofQuad = uint8_t(alpha * *instance.fade / kMdlImpostorFade);
    GrModelSetPartColor(instance.quad, 0, GrArgb(ofQuad) << 24 | 0xFFFFFF);
    if (instance.fade == kMdlImpostorFade) return {};
    return uint8_t(alpha - ofQuad);
}

// Functions for all impostors at once.

void ModelImpostorsInitialize() {
    ImpostorManager& manager = Manager();
    EdCheck(manager.sheets.empty());
    if (!GrDeviceHasCaps(kGrCapsTargetsWithAlpha)) return;
    std::vector<HGrTexture> textures;
    while (textures.size() < kSheets) {
        manager.sheets.emplace_back(GrTextureSheetCreate({kSheetSide, kSheetSide}));
        textures.push_back(GrTextureSheetGetTexture(manager.sheets.back()));
    }
    GrDevicePreloadTextures(nullptr, textures);
    for (HGrTexture texture : textures) HandleClose(texture);
    manager.targetGeneration = GrDeviceGetFrameCount(nullptr);
    manager.lastPass = MdlClockTicks();
}

void ModelImpostorsShutdown() {
    for (const Picture& picture : AllPictures()) picture.View().Release();
    Manager().sheets.clear();
}

bool ModelImpostorsEnabled() { return !Manager().sheets.empty(); }
uint32_t ModelSuppressImpostors(bool isOn) {
    uint32_t& suppressions = Manager().suppressions;
    if (isOn)
        ++suppressions;
    else
        --suppressions;
    return suppressions;
}
bool MdlImpostorsAreShown() { return ModelImpostorsEnabled() && !Manager().suppressions; }

void ModelImpostorsTick() {
    constexpr int32_t kInterval = kMdlTicksPerSecond / 2;
    constexpr ImgSize kSmallest = {32, 32};
    ImpostorManager& manager = Manager();
    if (!ModelImpostorsEnabled()) return;
    const uint32_t generation = GrDeviceGetFrameCount(nullptr);
    if (Assign(manager.targetGeneration, generation)) RedrawAll();
    if (int32_t(MdlClockTicks() - manager.lastPass) <= kInterval) return;
    manager.lastPass = MdlClockTicks();
    if (manager.hasAllocated && !Fits(kSmallest)) Evict();
    manager.hasAllocated = false;
}
