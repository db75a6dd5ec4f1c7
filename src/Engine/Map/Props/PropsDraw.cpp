// The functions of Props.h that are called in each frame.
#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Map/Props/PropsLayer.h"

namespace {

// How fast the props' animations run. The speeds differ, so that neighbours with the same model don't move in step.
constexpr float kSpeeds[] = {1.00f, 1.04f, 1.01f, 1.05f, 1.02f, 1.06f, 1.03f};
constexpr float kTooLowToBlockView = 36;

bool HidesTarget(const PropsLayer& layer, const Prop& prop) {
    const PropModelFile& file = *prop.file;
    // The height and the radius are those of the file, without the prop's scale.
    const bool isTall = file.bounds.top > kTooLowToBlockView;
    if (!layer.fadesForView || file.staysOpaque || !isTall) return false;
    const Circle around = {{prop.placement.position.x, prop.placement.position.y}, file.bounds.radius};
    float enters, leaves;
    if (!MathIntersectLineCircle2d(around, {layer.eye.x, layer.eye.y}, {layer.toTarget.x, layer.toTarget.y}, enters,
                                   leaves))
        return false;
    float distance = Vec3Length(layer.toTarget);
    return distance > 0 && std::ranges::any_of(layer.DrawnOf(prop), [&](HGrModel model) {
               return GrModelIntersectRay(model, layer.eye, Vec3DivScalar(layer.toTarget, distance), 0, distance);
           });
}

void UpdateOpacity(const PropsLayer& layer, Prop& prop, float seconds) {
    float before = prop.opacity.alpha;
    prop.opacity.Update(HidesTarget(layer, prop), seconds);
    if (prop.opacity.alpha != before) ModelSetAlpha(prop.model, uint8_t(MathRoundUInt(prop.opacity.alpha * 255)));
}

// Advances the prop's animation once per frame, in whichever pass comes first.
void Advance(PropsLayer& layer, Prop& prop, float seconds, uint32_t frame, uint32_t flags,
             std::vector<HGrModel>& drawn) {
    if (!prop.model) PropCreateModel(layer, prop);
    const bool isFirstPass = Assign(prop.lastFrame, frame);
    ModelUpdate(prop.model, &drawn, isFirstPass ? seconds : 0, flags);
}

void DrawMainPass(PropsLayer& layer, float seconds, uint32_t frame, std::vector<HGrModel>& drawn,
                  std::vector<HGrModel>* overlay) {
    ++layer.currentMainPass;
    layer.drawn.clear();
    size_t nextSpeed = frame;  // each frame begins with another speed, so that no prop is always the fastest
    for (Prop* prop : layer.visible[size_t(PropsPass::kMain)]) {
        prop->firstModel = uint32_t(layer.drawn.size());
        const float speed = kSpeeds[nextSpeed++ % std::size(kSpeeds)];
        Advance(layer, *prop, seconds * speed, frame, 0, layer.drawn);
        prop->modelCount = uint32_t(layer.drawn.size()) - prop->firstModel;
        prop->lastMainPass = layer.currentMainPass;  // now DrawnOf returns the models, for UpdateOpacity
        UpdateOpacity(layer, *prop, seconds);
        if (overlay && prop->placement.flags & kPropBendsPicture)
            overlay->insert(overlay->end(), layer.drawn.begin() + prop->firstModel, layer.drawn.end());
    }
    drawn.insert(drawn.end(), layer.drawn.begin(), layer.drawn.end());
}

}  // namespace

void PropOpacity::Update(bool hidesTarget, float seconds) {
    constexpr float kFaintest = 0.2f, kShortDelaySeconds = 0.5f;
    constexpr float kFadeOutRate = 2, kFadeInRate = 4;  // per second
    if (hidesTarget && delay != 0)
        delay = std::max(delay - seconds, 0.0f);
    else if (hidesTarget)
        alpha = std::max(alpha - kFadeOutRate * seconds, kFaintest);
    else if (delay < kShortDelaySeconds)
        delay = std::min(delay + seconds, kShortDelaySeconds);
    else {
        alpha += kFadeInRate * seconds;
        if (alpha >= 1) *this = {};  // also restores the full delay
    }
}

void PropsUpdate(PropsLayer& layer, const Vec3& eye, const Vec3& target, float farDistance,
                 const PartitionVisibleBits& bits) {
    layer.eye = eye;
    layer.toTarget = target - eye;
    for (std::vector<Prop*>& set : layer.visible) set.clear();
    layer.partition.GatherVisible({eye.x, eye.y}, std::min(farDistance, layer.drawDistance), bits, layer.visible[0],
                                  layer.visible[1]);
    for (std::vector<Prop*>& set : layer.visible)
        set.insert(set.end(), layer.alwaysVisible.begin(), layer.alwaysVisible.end());
}

void PropsDraw(PropsLayer& layer, PropsPass pass, float seconds, uint32_t frame, std::vector<HGrModel>& drawn,
               std::vector<HGrModel>* overlay) {
    PropsBindScenePicture(layer);
    if (pass == PropsPass::kMain) return DrawMainPass(layer, seconds, frame, drawn, overlay);
    // The main pass chooses the levels of detail.
    for (Prop* prop : layer.visible[size_t(pass)]) Advance(layer, *prop, seconds, frame, kModelKeepLod, drawn);
}
