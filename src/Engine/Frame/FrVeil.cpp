// The veil that darkens everything below a modal frame.
#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr float kDarkness = 0.2f;  // the veil's alpha in the end
constexpr float kSeconds = 0.25f;  // how long the veil takes to reach its full darkness

struct Veil {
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
std::unordered_map<HFrame, Veil> s_veils;
HGrMaterial s_material = nullptr;

HGrMaterial MakeMaterial() {
    constexpr uint32_t kSortOrder = kGrSortTranslucent - 1;  // below everything else in its layer
    HGrTexture black = GrTextureCreateSolid(0xFF000000);
    const GrMaterialStage stage = {.texture = black, .op = kGrBlendByAlpha, .flags = kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags, kSortOrder);
    HandleClose(black);
    return material;
}

Veil* Find(const FrameRecord& frame) {
    auto found = s_veils.find(frame.handle);
    return found == s_veils.end() ? nullptr : &found->second;
}

void CloseModels(Veil& veil) {
    IFrameCacheForgetModels(veil.layer);
    for (HGrModel model : veil.layer.models) HandleClose(model);
    veil.layer.models.Clear();
}

}  // namespace

void IFrameVeilSettleStyle(FrameRecord& frame) {
    if (!(frame.style & kFrModal)) return;
    if (s_veils.empty()) s_material = MakeMaterial();
    s_veils.try_emplace(frame.handle);
}

void IFrameVeilRebuild(FrameRecord& frame) {
    Veil* veil = Find(frame);
    if (!veil) return;
    CloseModels(*veil);
    veil->layer.models.Add(FrModelMakeQuad(IFrameGetScreen(), {0, 0}, {1, 1}, s_material));
    veil->SetAlpha();
    IFrameCacheReplaceModels(veil->layer);
    IFrameVeilRebind(frame);
}

void IFrameVeilRebind(FrameRecord& frame) {
    Veil* veil = Find(frame);
    if (!veil || veil->layer.models.IsEmpty()) return;
    IRectSetDrawTransforms(IRectGetFrameClip(frame), {0, 0});  // from the screen's corner, wherever the frame is
    GrModelBindViewList(veil->layer.All());
}

void IFrameVeilTick(float seconds) {
    for (auto& [frame, veil] : s_veils) {
        if (veil.seconds >= kSeconds) continue;
        veil.seconds += seconds;
        veil.SetAlpha();
    }
}

void IFrameVeilRelease(FrameRecord& frame) {
    if (Veil* veil = Find(frame)) {
        CloseModels(*veil);
        s_veils.erase(frame.handle);
        if (s_veils.empty()) HandleClose(std::exchange(s_material, nullptr));
    }
}

FrLayerModels* IFrameVeilGetModels(const FrameRecord& frame) {
    Veil* veil = s_veils.empty() ? nullptr : Find(frame);
    return veil ? &veil->layer : nullptr;
}
