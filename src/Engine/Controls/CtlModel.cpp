#include "Engine/Controls/CtlModel.h"

#include <vector>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"

namespace {

class ModelView {
public:
    ModelView() = default;
    ModelView(const ModelView&) = delete;
    ~ModelView() {
        SetLight({});
        SetModel(nullptr);
    }

    void SetLight(const Ctl3dModelLight& light);
    void SetModel(const char16_t* file);
    void Play(const Ctl3dModelSequence& sequence) const;
    void Draw(HFrame frame, float seconds);

    Vec3 eye{}, target{};
    float fieldOfView = 0.5235988f;  // 30 degrees

private:
    HGrLightZone m_zone = nullptr;
    HGrLight m_light = nullptr;
    HModel m_model = nullptr;
    std::vector<HGrModel> m_drawn;
};

void ModelView::SetLight(const Ctl3dModelLight& light) {
    HandleCloseSafe(std::exchange(m_light, nullptr));
    HandleCloseSafe(std::exchange(m_zone, nullptr));
    if (light.intensity == 0 && light.ambientIntensity == 0) return;
    m_zone = GrLightZoneCreate(kGrZoneExclusive);
    m_light = GrLightCreateInZone(m_zone, GrLightKind::kDirectional, light.color, light.intensity);
    GrLightSetDirection(m_light, light.direction);
    GrLightSetSecondaryColor(m_light, light.ambientColor, light.ambientIntensity);
    GrLightDisable(m_light);  // until Draw needs it
}

void ModelView::SetModel(const char16_t* file) {
    HandleCloseSafe(std::exchange(
        m_model, file ? ModelCreate(file, {}, kModelFullDetail | kModelNoImpostor | kModelShowsAtOnce) : nullptr));
}

void ModelView::Play(const Ctl3dModelSequence& sequence) const {
    if (m_model) ModelPlaySequence(m_model, sequence.id, sequence.flags);
}

void ModelView::Draw(HFrame frame, float seconds) {
    constexpr float kFarPlane = 1000;
    if (!m_model || eye == target) return;
    ModelPushView();
    ModelViewChanged(eye, MathVec3Normalize(target - eye));
    m_drawn.clear();
    ModelUpdate(m_model, &m_drawn, seconds);
    ModelPopView();

    GrTransPush(kGrStackProjection);
    GrTransPush(kGrStackView);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, eye, target, kModelUp);
    FrameSetFieldOfView(frame, fieldOfView, kFarPlane);
    GrModelBindViewList(m_drawn);
    GrModelSetLightZone(m_drawn, m_zone);

    // Clears the depth and turns off the haze, so that neither the interface behind the model nor the world's weather
    // affects it. The light is on only while the model is drawn, because few lights can be on at once, and the world
    // needs them.
    GrDeviceClear(nullptr, kGrClearDepth, 0);
    GrDevicePushHaze(nullptr);
    GrDeviceSetHaze(nullptr, 0, 0, 0);
    GrDeviceSetHazeHeight(nullptr, 0, 0);
    if (m_light) GrLightEnable(m_light);
    GrDeviceRenderModels(nullptr, m_drawn);
    if (m_light) GrLightDisable(m_light);
    GrDevicePopHaze(nullptr);
    GrTransPop(kGrStackView);
    GrTransPop(kGrStackProjection);
}

struct DraggedModel {
    DraggedModel() = default;
    DraggedModel(const DraggedModel&) = delete;
    ~DraggedModel() { HandleCloseSafe(model); }
    void Set(HFrame frame, HGrModel shown) {
        HandleCloseSafe(std::exchange(model, shown ? HandleDuplicate(shown) : nullptr));
        FrameContentClear(frame);
    }

    HGrModel model = nullptr;
};

}  // namespace

UserWord Ctl3dModelProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> ModelView& { return CtlInstance<ModelView>(msg); };
    switch (msg.code) {
        case kFrCreate:
            EdCheck(msg.style & kFrView);
            CtlInstanceCreate<ModelView>(msg);
            break;
        case kFrDetached: CtlInstanceDelete<ModelView>(msg); break;
        case kFrRender: self().Draw(msg.frame, FrameData<FrRender>(data).seconds); break;
        case Ctl3dModelSetFieldOfView: self().fieldOfView = Ctl3dModelSetFieldOfView.Read(data); break;
        case Ctl3dModelSetEye: self().eye = Ctl3dModelSetEye.Read(data); break;
        case Ctl3dModelSetLight: self().SetLight(Ctl3dModelSetLight.Read(data)); break;
        case Ctl3dModelSetModel: self().SetModel(Ctl3dModelSetModel.Read(data)); break;
        case Ctl3dModelPlaySequence: self().Play(Ctl3dModelPlaySequence.Read(data)); break;
        case Ctl3dModelSetTarget: self().target = Ctl3dModelSetTarget.Read(data); break;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord CtlDragModelProc(const FrameMsg& msg, void* data, void*) {
    auto self = [&]() -> DraggedModel& { return CtlInstance<DraggedModel>(msg); };
    switch (msg.code) {
        case kFrCreate:
            CtlInstanceCreate<DraggedModel>(msg).Set(msg.frame, CtlCreateParam<HGrModel>(data));
            FrameIgnoreMouse(msg.frame);
            break;
        case kFrDetached: CtlInstanceDelete<DraggedModel>(msg); break;
        case kFrPaint:
            if (self().model && FrameData<FrPaint>(data).Wants(kFrLayerFill))
                FrameContentAddModels(msg.frame, {&self().model, 1}, kFrLayerFill);
            break;
        case CtlDragModelSetModel: self().Set(msg.frame, CtlDragModelSetModel.Read(data)); break;
    }
    return 0;
}
