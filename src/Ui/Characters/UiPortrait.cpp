#include "Ui/Characters/UiPortrait.h"

#include <cmath>

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/Model.h"
#include "Ui/Kit/UiCamera.h"
#include "Ui/Kit/UiPicture.h"

std::optional<UiPortrait> UiPortrait::Create(ImgSize size) {
    if (!GrDeviceHasCaps(kGrCapsRenderTargets)) return {};
    UiPortrait portrait;
    portrait.m_aspect = float(size.width) / float(size.height);
    portrait.m_target.Reset(GrTextureCreateRenderTargetEx(size, kImgXrgb8888));
    if (!portrait.m_target) return {};
    // Some devices make the texture, but can't draw into it. An attempt shows that.
    GrDeviceSetRenderTarget(nullptr, portrait.m_target);
    const bool canDraw = GrDeviceFlush(nullptr);
    GrDeviceSetRenderTarget(nullptr, nullptr);
    if (!canDraw) return {};
    portrait.m_material = UiCardMakeMaterial(portrait.m_target);
    return portrait;
}

Owned<HGrModel> UiPortrait::MakeBackground(uint32_t file) {
    Owned model = UiCardMakeFace({1, 1}, UiCardLoadMaterial(file));
    const UiCameraScope camera;
    GrTransOrtho(kGrStackProjection, {-1, -1, 1, 1}, 2);
    GrTransTranslate(kGrStackView, {0, 0, 1});
    UiTransformModel(model, {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}});
    GrModelBindView(model);
    return model;
}

void UiPortrait::Draw(std::span<const HGrModel> models, HGrModel background, const View& view) const {
    constexpr float kFarPlane = 1000;
    const float up = std::tan(view.angle / 2) * kFarPlane, side = up * m_aspect;
    // Submits the queued models here and at the end, because the same models may be drawn with another camera.
    GrDeviceFlush(nullptr);
    const UiCameraScope camera;
    GrTransFrustum(kGrStackProjection, {-side, -up, side, up}, kFarPlane);
    GrTransLookAt(kGrStackView, view.eye, view.target, kModelUp);
    GrModelBindViewList(models);

    GrDeviceSetRenderTarget(nullptr, m_target);
    GrDeviceClear(nullptr, kGrClearColor | kGrClearDepth, 0xFF000000);
    GrDeviceRenderModels(nullptr, {&background, 1});
    GrDeviceClear(nullptr, kGrClearDepth, 0);
    GrDeviceRenderModels(nullptr, models);
    GrDeviceSetRenderTarget(nullptr, nullptr);
    GrDeviceFlush(nullptr);
}
