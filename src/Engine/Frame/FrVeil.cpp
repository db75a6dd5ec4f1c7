#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"

namespace {

constexpr float kSeconds = 0.25f;  // until it is as dark as it gets

struct Veil {
    uint8_t Alpha() const {
        const float left = std::max(0.0f, kSeconds - seconds) / kSeconds;
        return uint8_t(std::lrint(255 * 0.2f * (1 - left * left)));
    }

    float seconds = 0;
    HGrModel model = nullptr;
};
std::unordered_map<HFrame, Veil> s_veils;
HGrMaterial s_material = nullptr;

HGrMaterial MakeMaterial() {
    constexpr uint32_t kSortOrder = 10;  // below everything else in its layer
    HGrTexture black = GrTextureCreateSolid(0xFF000000);
    const GrMaterialStage stage = {.texture = black, .op = 7, .flags = kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags, kSortOrder);
    HandleClose(black);
    return material;
}

Veil* Find(const FrameRecord& frame) {
    auto found = s_veils.find(frame.handle);
    return found == s_veils.end() ? nullptr : &found->second;
}

void CloseModel(Veil& veil) {
    if (!veil.model) return;
    IFrameCacheDropCommands();
    HandleClose(std::exchange(veil.model, nullptr));
}

}  // namespace

void IFrameVeilSettleStyle(FrameRecord& frame) {
    if (!(frame.style & kFrModal)) return;
    if (s_veils.empty()) s_material = MakeMaterial();
    s_veils[frame.handle] = {};
}

void IFrameVeilRebuild(FrameRecord& frame) {
    Veil* veil = Find(frame);
    if (!veil) return;
    CloseModel(*veil);
    veil->model = FrModelMakeQuad(IFrameGetScreen(), {0, 0}, {1, 1}, s_material);
    GrModelSetAlpha(veil->model, veil->Alpha());
    IFrameCacheDropCommands();
    IFrameVeilRebind(frame);
}

// It covers the screen wherever its frame is.
void IFrameVeilRebind(FrameRecord& frame) {
    Veil* veil = Find(frame);
    if (!veil || !veil->model) return;
    IRectSetDrawTransforms(IRectGetFrameClip(frame), {0, 0});
    GrModelBindView(veil->model);
}

void IFrameVeilTick(float seconds) {
    for (auto& [frame, veil] : s_veils) {
        if (veil.seconds >= kSeconds) continue;
        veil.seconds += seconds;
        if (veil.model) GrModelSetAlpha(veil.model, veil.Alpha());
    }
}

void IFrameVeilRelease(FrameRecord& frame) {
    if (Veil* veil = Find(frame)) {
        CloseModel(*veil);
        s_veils.erase(frame.handle);
        if (s_veils.empty()) HandleClose(std::exchange(s_material, nullptr));
    }
}

HGrModel IFrameVeilGetModel(const FrameRecord& frame) {
    const Veil* veil = s_veils.empty() ? nullptr : Find(frame);
    return veil ? veil->model : nullptr;
}
