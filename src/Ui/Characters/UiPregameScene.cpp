#include "Ui/Characters/UiPregameScene.h"

#include <cmath>

#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrPostProc.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlMaterial.h"
#include "Engine/Sound/Sound.h"
#include "Ui/Kit/UiCamera.h"

namespace {

constexpr uint32_t kFiles[] = {301007, 301072, 300852, 300851, 229360, 164377, 301069, 301016, 301026};  // by Piece
constexpr GrArgb kNight = 0xFF111523;
constexpr GrColorBytes kSunColor = {70, 73, 80};
// Just beyond the sky. A larger distance would also move the near plane away.
constexpr float kFarPlane = 35000;

// Makes a direction horizontal, with length 1. A vertical one becomes `ifVertical`.
Vec3 Horizontal(Vec3 direction, const Vec3& ifVertical) {
    direction.z = 0;
    return MathVec3NormalizeInPlace(direction) ? direction : ifVertical;
}

bool HasFineWater() {
    constexpr uint32_t kCapsPixelShader14 = 0x10000, kMediumShaders = 2;
    return GrDeviceHasCaps(kCapsPixelShader14) &&
           GrDeviceGetSetting(nullptr, GrDevSetting::kShaderLevel) >= kMediumShaders;
}

}  // namespace

UiPregameScene::UiPregameScene() : m_figureZone(GrLightZoneCreate(0)) {
    constexpr float kSunHeight = 0.278309f, kSunDirection = 1;  // in radians
    // The direction in which the sun shines. That is downwards, since z points down.
    const Vec3 sunlight = {std::cos(kSunHeight) * std::cos(kSunDirection),
                           std::cos(kSunHeight) * std::sin(kSunDirection), std::sin(kSunHeight)};
    m_sun.Reset(GrLightCreate(GrLightKind::kDirectional, kSunColor, 0.8f));
    GrLightSetSecondaryColor(m_sun, {99, 77, 52}, 0.35f);
    GrLightSetDirection(m_sun, sunlight);
    m_figureLight.Reset(GrLightCreateInZone(m_figureZone, GrLightKind::kDirectional, {87, 146, 183}, 0.553554f));
    GrLightSetSecondaryColor(m_figureLight, {139, 85, 43}, 0.503504f);
    GrLightSetDirection(m_figureLight, MathVec3Normalize({-0.263263f, -0.801802f, -0.177177f}));
    m_figureSun.Reset(GrLightCreateInZone(m_figureZone, GrLightKind::kDirectional, kSunColor, 0.6182184f));
    GrLightSetDirection(m_figureSun, sunlight);

    PostProcReset();
    ModelViewChanged({}, kModelForward);  // Update already updates a model, which needs a view
    DnRequestFiles(kFiles, kDnFetchFirst);
    Update(0);
}

UiPregameScene::~UiPregameScene() {
    MdlSetMaterialVariant(false);
    PostProcReset();
}

bool UiPregameScene::Update(float seconds) {
    constexpr uint32_t kSoftGlow = 1;
    // In every update: maps change both, and the last one may still be there when this scene begins.
    PostProcSetMode(kSoftGlow, 0.5f);
    MdlSetMaterialVariant(true);
    PostProcUpdate(seconds);
    bool hasMoved = false;
    for (uint32_t piece = 0; piece < kPieces; ++piece) {
        if (m_pieces[piece] || !FileExists(kFiles[piece])) continue;
        const uint32_t flags = kModelNoImpostor | kModelShowsAtOnce | (piece == kSky ? uint32_t(kModelIgnoresHaze) : 0);
        m_pieces[piece].Reset(ModelCreate(FileIdToName(kFiles[piece]), {}, flags));
        if (piece == kMain) hasMoved = UpdateStage();
    }
    return hasMoved;
}

bool UiPregameScene::UpdateStage() {
    std::vector<HGrModel> unseen;
    UpdateAndAdd(kMain, unseen, 0);  // updates the model, which moves its link points to their places
    const std::vector<ModelLinkPoint> points = ModelGetLinkPoints(m_pieces[kMain], kCpsLinkMiddle);
    if (!points.empty()) m_stage = {points[0].position, Horizontal(points[0].direction, kModelForward)};
    return !points.empty();
}

void UiPregameScene::UpdateAndAdd(Piece piece, std::vector<HGrModel>& models, float seconds) const {
    if (m_pieces[piece] && ModelIsBuilt(m_pieces[piece])) ModelUpdate(m_pieces[piece], &models, seconds);
}

void UiPregameScene::AddCharacterWithHaloAndGround(const UiChModel& character, std::vector<HGrModel>& models,
                                                   float seconds) const {
    if (HModel ground = m_pieces[kFigureGround]) {
        ModelSetPosition(ground, m_stage.position, m_stage.direction);
        ModelSetScale(ground, character.GetScale());
    }
    if (HModel halo = m_pieces[kFigureHalo]) {
        // Without a head, the halo is 60 above the origin.
        const ModelLinkPoint head = character.GetLinkPoint(kCpsLinkHead).value_or(ModelLinkPoint{{0, 0, -60}, {}});
        ModelSetPosition(halo, head.position, Horizontal(head.direction, {1, 0, 0}));
    }
    for (Piece piece : {kFigureGround, kFigureHalo}) UpdateAndAdd(piece, models, seconds);
    models.insert(models.end(), character.DrawnModels().begin(), character.DrawnModels().end());
}

void UiPregameScene::Draw(const UiPregameCamera::View& view, float aspect, const UiChModel* character, float seconds) {
    constexpr uint32_t kMirrorSlot = 5;  // the mirror's texture that shows the scene
    constexpr bool kClearsColor = true;
    m_clock += seconds;
    // The wind keeps changing its direction, but not its strength.
    const Vec3 wind = {std::sin(2.223f * m_clock), std::sin(3.223f * m_clock + 0.1243123f), 0};
    ModelSetWind(Horizontal(wind, kModelForward) * 5.6f);
    const Vec3 eye = m_stage.position + view.eye, target = m_stage.position + view.target;
    const Vec3 direction = MathVec3Normalize(target - eye);
    SndSetListener(eye, direction);
    GrDeviceFlush(nullptr);  // submits what was drawn before, because the effects change the render target

    const UiCameraScope camera;
    const float up = view.halfHeightPerDepth * kFarPlane;
    GrTransFrustum(kGrStackProjection, {-up * aspect, -up, up * aspect, up}, kFarPlane);
    GrTransLookAt(kGrStackView, eye, target, kModelUp);
    ModelViewChanged(eye, direction);

    std::vector<HGrModel> models, overlay, sky;
    const Piece water = HasFineWater() ? kFineWater : kPlainWater;
    for (Piece piece : {kMain, kShores, kMist, water}) UpdateAndAdd(piece, models, seconds);
    if (character) AddCharacterWithHaloAndGround(*character, models, seconds);
    if (const HGrTexture picture = GrGetRenderTarget(kGrSceneTarget); picture && m_pieces[kMirror]) {
        if (Assign(m_mirrored, picture)) ModelSetTexture(m_pieces[kMirror], kMirrorSlot, picture);
        UpdateAndAdd(kMirror, overlay, seconds);
    }
    GrModelBindViewList(models);
    GrModelBindViewList(overlay);

    // The sky moves sideways with the camera, so that it never gets closer.
    UpdateAndAdd(kSky, sky, seconds);
    // Draws the sky before the translucent models in front of it.
    for (HGrModel model : sky) GrModelSortByFarEdge(model);
    const Vec3 underEye = {eye.x, eye.y, 0};
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, eye - underEye, target - underEye, kModelUp);
    GrModelBindViewList(sky);
    models.insert(models.end(), sky.begin(), sky.end());

    GrDeviceSetHaze(nullptr, kNight, 1190, 13503);
    GrDeviceSetHazeHeight(nullptr, 4999, 5000);  // z counts down: only far below the scene
    PostProcManagerRender(models, overlay, kClearsColor, kNight);
}
