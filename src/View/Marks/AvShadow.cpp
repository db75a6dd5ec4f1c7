#include "View/Marks/AvShadow.h"

#include <algorithm>
#include <memory>

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Map/Map.h"
#include "View/Marks/AvShadowShape.h"
#include "View/Stage/AvManager.h"

namespace {

constexpr uint32_t kBlobFile = 9087;
constexpr uint32_t kPicturesByQuality[kAvBestShadows + 1] = {0, 0, 1, 9};
constexpr ImgSize kPictureSize = {128, 128}, kFinePictureSize = {256, 256};
constexpr bool kHasAlpha = true, kHasDepth = true;  // for render targets
constexpr float kSwapSeconds = 0.25f;
constexpr float kNearest = 1.0f / 1024;  // the depth of a camera's near plane

// A value that moves to 0 or to 1.
struct Fade {
    void Advance(float seconds) {
        value = std::clamp(value + seconds * rate, 0.0f, 1.0f);
        const float end = rate < 0 ? 0 : 1;
        if (value == end) rate = 0;
    }
    bool IsOut() const { return value == 0 && rate == 0; }

    float value = 1, rate = 0;  // at first fully visible
};

class Shadow : public HandleObject {
public:
    Shadow(HModel model, const Vec3& at, bool isPlayers);
    ~Shadow() override;

    bool Update(HModel model, const AvShadowFrame& frame);
    void GivePictureBack();
    void BorrowPicture();

    Vec3 position;
    const bool comesFirst;
    Owned<HGrTexture> picture;  // the silhouette, taken from the pool; null: a blob
    Fade swap, fadeOut;
    GrArgb darkening = 0;

private:
    void Show(HGrTexture texture);
    MapOverlayLayer Layer() const;
    void ShapeAsBlob(HModel model);
    void CollectAndFit(HModel model, float seconds);
    void DrawSilhouette() const;

    Owned<HMapOverlay> m_overlay;
    AvShadowExtent m_extent;
    bool m_hasChangedLook = true;
};

// Draws silhouettes at twice the resolution of the stored ones, which softens their edges.
struct Studio {
    Studio();

    Owned<HGrTexture> finePicture;
    Owned<HGrModel> shrinker;
};

struct Shadows {
    AvShadowSun sun;
    Owned<HGrTexture> blob;
    std::optional<Studio> studio;
    std::vector<Owned<HGrTexture>> freePictures;
    uint32_t pictureCount = 0;        // free or not
    uint32_t reserved = 0;            // how many free pictures are reserved for shadows that will soon get one
    std::vector<Shadow*> assignable;  // all shadows that can get a picture; giants are too large for one
    std::vector<Shadow*> swapping;
    std::vector<HGrModel> drawn;
};
std::unique_ptr<Shadows> s_shadows;
uint32_t s_quality = kAvBestShadows;

Studio::Studio() : finePicture(GrTextureCreateRenderTarget(kFinePictureSize, !kHasAlpha)) {
    const GrMaterialStage stage = {.texture = finePicture};
    GrDevicePreloadTextures(nullptr, {&stage.texture, 1});
    const Owned material(GrMaterialCreate({&stage, 1}, kGrMaterialOnScreen));
    shrinker.Reset(GrModelCreateQuad({-0.5f, -0.5f, 0.5f, 0.5f}, GrMapping::kWhole, 0.5f, material));
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) {
        GrTransPush(stack);
        GrTransLoadIdentity(stack);
    }
    GrModelSetTransform(shrinker, 0);
    GrModelBindView(shrinker);
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) GrTransPop(stack);
}

Shadow::Shadow(HModel model, const Vec3& at, bool isPlayers) : position(at), comesFirst(isPlayers) {
    const ModelBounds bounds = ModelGetBounds(model);
    const float scale = ModelGetScale(model);
    if (bounds.radius * scale >= AvShadowExtent::kMostRadius || bounds.top * scale >= AvShadowExtent::kMostHeight)
        return;
    s_shadows->assignable.push_back(this);
    if (s_shadows->freePictures.size() > s_shadows->reserved) BorrowPicture();
}

Shadow::~Shadow() {
    m_overlay.Reset();  // first, so that it doesn't turn into a blob now
    GivePictureBack();
    std::erase(s_shadows->assignable, this);
    std::erase(s_shadows->swapping, this);
}

void Shadow::Show(HGrTexture texture) {
    if (m_overlay) MapOverlaySetTexture(m_overlay, 0, texture);
    m_hasChangedLook = true;
}

void Shadow::GivePictureBack() {
    if (!picture) return;
    s_shadows->freePictures.push_back(std::move(picture));
    Show(s_shadows->blob);
}

void Shadow::BorrowPicture() {
    EdCheck(!picture && !s_shadows->freePictures.empty());
    picture = std::move(s_shadows->freePictures.back());
    s_shadows->freePictures.pop_back();
    Show(picture);
}

MapOverlayLayer Shadow::Layer() const {
    return {picture ? picture : s_shadows->blob, kMapOverlayIsColored | kMapOverlayDarkens};
}

void Shadow::ShapeAsBlob(HModel model) {
    constexpr uint32_t kBody = 1;  // for ModelGetBounds
    const float bodyRadius = ModelGetBounds(model, kBody).radius * ModelGetScale(model);
    const float radius = std::min(bodyRadius * 0.75f, AvShadowExtent::kMostRadius);
    if (m_overlay) return MapOverlaySetRadius(m_overlay, radius);
    const MapOverlayLayer layer = Layer();
    m_overlay.Reset(MapOverlayCreate({&layer, 1}, radius));
}

void Shadow::CollectAndFit(HModel model, float seconds) {
    s_shadows->drawn.clear();
    ModelUpdate(model, &s_shadows->drawn, seconds, kModelKeepLod | kModelHideClouds);
    const GrModelsExtent measured = GrModelsGetExtentAround(s_shadows->drawn, {position.x, position.y});
    const bool hasChanged = m_extent.Fit(measured.radius, position.z - measured.low);
    if (!hasChanged || m_extent.IsEmpty()) return;

    const Vec4 rect = s_shadows->sun.GroundRect(m_extent);
    if (m_overlay) return MapOverlaySetRect(m_overlay, rect);
    const MapOverlayLayer layer = Layer();
    m_overlay.Reset(MapOverlayCreateRect(rect, {&layer, 1}));
}

void Shadow::DrawSilhouette() const {
    // 2.6 texels, as a share of the picture. They stay empty, because the edge of the picture is repeated all around
    // it.
    constexpr float kBorder = 2.6f / kFinePictureSize.width;
    const AvShadowCamera camera = s_shadows->sun.CameraFor(m_extent, position);
    for (GrStack stack : {kGrStackProjection, kGrStackView}) {
        GrTransPush(stack);
        GrTransLoadIdentity(stack);
    }
    GrTransOrtho(kGrStackProjection, camera.window, 2 * AvShadowSun::kDistance);
    GrTransLookAt(kGrStackView, camera.eye, camera.target, {0, 1, 0});
    GrModelBindViewList(s_shadows->drawn);
    for (GrStack stack : {kGrStackProjection, kGrStackView}) GrTransPop(stack);

    GrDevicePushHaze(nullptr);
    GrDeviceSetHaze(nullptr, 0xFFFFFFFF, kNearest, 1 + kNearest);  // so near that all models become white
    GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, s_shadows->studio->finePicture, !kHasDepth);
    GrDeviceClear(nullptr, kGrClearColor, 0);
    GrDeviceSetViewport(nullptr, {kBorder, kBorder, 1 - kBorder, 1 - kBorder});
    GrDeviceRenderModels(nullptr, s_shadows->drawn, kGrRenderPreviousOrder);
    GrDeviceSetViewport(nullptr, {0, 0, 1, 1});
    GrDeviceFlush(nullptr);

    const HGrModel shrinker = s_shadows->studio->shrinker;
    GrDeviceSetRenderTarget(nullptr, picture, !kHasDepth);
    GrDeviceRenderModels(nullptr, {&shrinker, 1}, kGrRenderPreviousOrder);
    GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, nullptr);
    GrDevicePopHaze(nullptr);
}

bool Shadow::Update(HModel model, const AvShadowFrame& frame) {
    position = frame.position;
    swap.Advance(frame.seconds);
    fadeOut.Advance(frame.seconds);
    const float strength = std::min({AvShadowStrengthAt(frame.cameraDistance), swap.value, fadeOut.value});
    darkening = AvShadowDarkening(MapGetEnvLight(MapEnvLightOf::kHere), strength);

    const bool isVisible = strength > 0, isDrawn = isVisible && picture;
    if (isVisible && std::exchange(m_hasChangedLook, false)) {
        m_extent = {};
        if (!picture) ShapeAsBlob(model);
    }
    if (isDrawn) CollectAndFit(model, frame.seconds * frame.timeFactor);
    if (!m_overlay) return isDrawn;

    MapOverlaySetColor(m_overlay, isVisible ? darkening : 0);
    MapOverlayUpdate(m_overlay, {position.x, position.y, frame.plane}, {0, 1});  // doesn't turn with the figure
    if (isDrawn && !m_extent.IsEmpty()) DrawSilhouette();
    return isDrawn;
}

Shadow& Get(HShadow shadow) { return *HandleGet<Shadow>(shadow, 0); }

// Finds the shadows that have to change from a silhouette to a blob, or the other way round.
void ChooseSwaps(const Vec3& around) {
    std::ranges::sort(s_shadows->assignable, {}, [&](const Shadow* shadow) {
        return shadow->comesFirst ? -1 : Vec3LengthSquared(shadow->position - around);
    });
    s_shadows->reserved = 0;
    for (size_t rank = 0; rank < s_shadows->assignable.size(); ++rank) {
        Shadow* shadow = s_shadows->assignable[rank];
        const bool deservesPicture = rank < s_shadows->pictureCount, hasPicture = shadow->picture;
        if (deservesPicture == hasPicture) continue;
        s_shadows->swapping.push_back(shadow);
        if (deservesPicture) ++s_shadows->reserved;
    }
}

void Swap(Fade fadeIn) {
    std::vector<Shadow*> gaining;  // wait until the other shadows have given back their pictures
    for (Shadow* shadow : std::exchange(s_shadows->swapping, {})) {
        if (!shadow->picture) gaining.push_back(shadow);
        shadow->GivePictureBack();
        shadow->swap = fadeIn;
    }
    for (Shadow* shadow : gaining) shadow->BorrowPicture();
}

void CancelSwaps() {
    for (Shadow* shadow : std::exchange(s_shadows->swapping, {})) shadow->swap = {};
}

void BuildPool() {
    const uint32_t pictures = GrDeviceHasCaps(kGrCapsRenderTargets) ? kPicturesByQuality[s_quality] : 0;
    if (pictures == s_shadows->pictureCount) return;
    CancelSwaps();
    for (Shadow* shadow : s_shadows->assignable) shadow->GivePictureBack();
    s_shadows->freePictures.clear();
    s_shadows->pictureCount = pictures;
    s_shadows->reserved = pictures;  // reserves all of them for the shadows that ChooseSwaps will find
    if (!pictures) return s_shadows->studio.reset();

    if (!s_shadows->studio) s_shadows->studio.emplace();
    std::vector<HGrTexture> made;
    while (made.size() < pictures)
        made.push_back(s_shadows->freePictures.emplace_back(GrTextureCreateRenderTarget(kPictureSize, !kHasAlpha)));
    GrDevicePreloadTextures(nullptr, made);
}

}  // namespace

void AvShadowStartup() {
    EdCheck(!s_shadows);
    s_shadows.reset(new Shadows{AvShadowSun(MapGetEnvLight(MapEnvLightOf::kBase).lightElevation)});
    s_shadows->blob.Reset(GrTextureLoad(FileIdToName(kBlobFile), kGrTextureHasOneLevel));
    BuildPool();
}

void AvShadowShutdown() {
    EdCheck(!s_shadows || s_shadows->assignable.empty());
    s_shadows.reset();
}

HShadow AvShadowCreate(HModel model, const Vec3& position, bool comesFirst) {
    const HShadow shadow = HandleCreate<HShadow>(new Shadow(model, position, comesFirst), "HShadow", 0);
    // Gives the player's character its silhouette at once, without waiting for another shadow to fade out.
    if (comesFirst) {
        CancelSwaps();
        ChooseSwaps(position);
        Swap({});
    }
    return shadow;
}

bool AvShadowUpdate(HShadow shadow, HModel model, const AvShadowFrame& frame) {
    return Get(shadow).Update(model, frame);
}

void AvShadowFadeOut(HShadow shadow, float seconds) {
    if (shadow) Get(shadow).fadeOut = {1, seconds > 0 ? -1 / seconds : 0};
}

bool AvShadowHasSilhouette(HShadow shadow) { return Get(shadow).picture; }
GrArgb AvShadowGetDarkening(HShadow shadow) { return Get(shadow).darkening; }

void AvShadowAssignTextures(AgentId around) {
    const AvAgentView* view = AvAgentLookup(around);
    AvShadowAssignTexturesAt(view ? view->Position() : Vec3{});
}

void AvShadowAssignTexturesAt(const Vec3& point) {
    if (s_shadows->assignable.empty() || !s_shadows->swapping.empty()) return;
    ChooseSwaps(point);
    for (Shadow* shadow : s_shadows->swapping) shadow->swap = {1, -1 / kSwapSeconds};
}

void AvShadowCommitSwaps() {
    // All swapping shadows fade at the same rate, so the first one stands for all.
    if (!s_shadows->swapping.empty() && s_shadows->swapping.front()->swap.IsOut()) Swap({0, 1 / kSwapSeconds});
}

uint32_t AvShadowGetQuality() { return s_quality; }

void AvShadowSetQuality(uint32_t quality) {
    EdCheck(quality <= kAvBestShadows);
    s_quality = quality;
    if (s_shadows) BuildPool();
}
