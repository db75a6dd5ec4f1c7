// The backdrop of a modal frame: it covers the whole screen, and darkens everything below the frame.
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr float kDarkness = 0.2f;  // the backdrop's alpha in the end
constexpr float kSeconds = 0.25f;  // how long the backdrop takes to reach its full darkness

struct Backdrop {
    uint8_t Alpha() const {  // grows more slowly towards the end
        const float remaining = std::max(0.0f, kSeconds - seconds) / kSeconds;
        return uint8_t(std::lrint(255 * kDarkness * (1 - remaining * remaining)));
    }

    void SetAlpha() {
        for (HGrModel model : layer.models) GrModelSetAlpha(model, Alpha());
    }

    float seconds = 0;
    FrLayerModels layer;
};
std::unordered_map<HFrame, Backdrop> s_backdrops;
HGrMaterial s_material = nullptr;

HGrMaterial MakeMaterial() {
    constexpr uint32_t kSortOrder = kGrSortTranslucent - 1;  // below everything else in its layer
    HGrTexture black = GrTextureCreateSolid(0xFF000000);
    const GrMaterialStage stage = {.texture = black, .op = kGrBlendByAlpha, .flags = kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags, kSortOrder);
    HandleClose(black);
    return material;
}

Backdrop* Find(const FrameRecord& frame) {
    auto found = s_backdrops.find(frame.handle);
    return found == s_backdrops.end() ? nullptr : &found->second;
}

void CloseModels(Backdrop& backdrop) {
    IFrameCacheForgetModels(backdrop.layer);
    for (HGrModel model : backdrop.layer.models) HandleClose(model);
    backdrop.layer.models.Clear();
}

}  // namespace

void IFrameModalBackdropInitFromStyle(FrameRecord& frame) {
    if (!(frame.style & kFrModal)) return;
    if (s_backdrops.empty()) s_material = MakeMaterial();
    s_backdrops.try_emplace(frame.handle);
}

void IFrameModalBackdropRebuild(FrameRecord& frame) {
    Backdrop* backdrop = Find(frame);
    if (!backdrop) return;
    CloseModels(*backdrop);
    backdrop->layer.models.Add(FrModelMakeQuad(IFrameGetScreen(), {0, 0}, {1, 1}, s_material));
    backdrop->SetAlpha();
    IFrameCacheUseNewModels(backdrop->layer);
    IFrameModalBackdropUpdateView(frame);
}

void IFrameModalBackdropUpdateView(FrameRecord& frame) {
    Backdrop* backdrop = Find(frame);
    if (!backdrop || backdrop->layer.models.IsEmpty()) return;
    IRectSetDrawTransforms(IRectGetParentClip(frame), {0, 0});  // from the screen's corner, wherever the frame is
    GrModelBindViewList(backdrop->layer.All());
}

void IFrameModalBackdropTick(float seconds) {
    for (auto& [frame, backdrop] : s_backdrops) {
        if (backdrop.seconds >= kSeconds) continue;
        backdrop.seconds += seconds;
        backdrop.SetAlpha();
    }
}

void IFrameModalBackdropRelease(FrameRecord& frame) {
    if (Backdrop* backdrop = Find(frame)) {
        CloseModels(*backdrop);
        s_backdrops.erase(frame.handle);
        if (s_backdrops.empty()) HandleClose(std::exchange(s_material, nullptr));
    }
}

FrLayerModels* IFrameModalBackdropGetModels(const FrameRecord& frame) {
    Backdrop* backdrop = s_backdrops.empty() ? nullptr : Find(frame);
    return backdrop ? &backdrop->layer : nullptr;
}
