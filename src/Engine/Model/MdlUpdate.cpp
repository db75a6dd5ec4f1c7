#include <algorithm>
#include <utility>

#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

uint32_t s_clock;
int32_t s_sinceSweep;
Vec3 s_wind;
uint32_t s_lodBias;
std::vector<MdlView>& Views() {
    static auto& s_views = *new std::vector<MdlView>(1);
    return s_views;
}

// What a file says of how its models hang on others.
enum InfoFlags : uint32_t {
    kInfoAlwaysUpdated = 0x4,
    kInfoOnlyPosition = 0x40,  // where the parent stands, upright,
    kInfoParentPlace = 0x80,   // or turned as it is
    kInfoEffect = 0xF2,        // any of these: it is hidden with the parent's clouds
};

// All that makes a model different from what was last drawn.
bool HasChanged(const CIModel& model) {
    return model.isDirty || model.hasParticles || model.needsColors ||
           (model.isBuilt && (!model.anim->colorTracks.empty() || !model.geometry->constants.empty()));
}

void ShowParts(CIModel& model, uint32_t first, uint32_t end, bool isVisible) {
    for (uint32_t part = first; part < end; ++part) GrModelSetPartVisible(model.model, part, isVisible);
}

void SelectLod(CIModel& model, uint32_t flags) {
    if (!model.isBuilt) return;
    if (!(flags & kModelKeepLod)) {
        constexpr float kUsualSize = 72, kMiddle = 250000, kFar = 1562500;
        const ModelBounds& bounds = model.anim->bounds[0];
        const float size = std::max(2 * bounds.radius, bounds.top - bounds.bottom);
        const float distance = Vec3LengthSquared(Vec3Sub(model.position, MdlGetView().eye)) * kUsualSize / size;
        const uint32_t lod = s_lodBias || distance < kMiddle ? 0 : distance < kFar ? 1 : 2;
        if (lod != model.lod) {
            MdlShowLod(model, lod);
            model.isDirty = true;
        }
    }
    const MdlParts parts = MdlGetParts(*model.geometry);
    const bool hidesClouds = flags & kModelHideClouds, hidesMeshes = flags & kModelHideMeshes || model.emittersStopped;
    if (std::exchange(model.hidesClouds, hidesClouds) != hidesClouds)
        ShowParts(model, parts.clouds, parts.cloth, !hidesClouds);
    if (std::exchange(model.hidesMeshes, hidesMeshes) != hidesMeshes) ShowParts(model, 0, parts.clouds, !hidesMeshes);
}

// A model whose textures come late appears softly.
void FadeIn(CIModel& model) {
    constexpr uint32_t kFadeIn = 2 * kMdlTicksPerSecond / 5;
    if (!model.isReady) {
        model.isReady = MdlMaterialsReady(model);
        model.readyTime = s_clock;
        model.isFadingIn |= !model.isReady;
    }
    if (model.isReady && model.isFadingIn) {
        const uint32_t elapsed = s_clock - model.readyTime;
        model.isFadingIn = elapsed < kFadeIn;
        MdlSetAlphaNow(model,
                       model.isFadingIn ? uint8_t(model.requestedAlpha * elapsed / kFadeIn) : model.requestedAlpha);
    } else if (model.alpha != model.requestedAlpha) {
        MdlSetAlphaNow(model, model.requestedAlpha);
    }
}

void Add(std::vector<HGrModel>& drawn, const CIModel& model) {
    if (model.alpha != 0) drawn.push_back(model.model);
}

void AddAll(std::vector<HGrModel>& drawn, const CIModel& model) {
    Add(drawn, model);
    if (!model.isBuilt) return;
    for (const ModelLinkState& link : model.links)
        if (link.isActive)
            for (HModel child : link.children) AddAll(drawn, ModelGet(child));
}

bool Update(CIModel& model, int32_t ticks, std::vector<HGrModel>* drawn, uint32_t flags);

// Its parent's pose has put it at its link point.
bool UpdateChild(CIModel& parent, CIModel& child, int32_t ticks, std::vector<HGrModel>* drawn, uint32_t flags) {
    const uint32_t info = child.anim->infoFlags;
    if (flags & kModelHideClouds && info & kInfoEffect) flags |= kModelHideItself;
    GrTransPush(kGrStackWorld);
    GrModelLoadTransform(child.model, 0);
    if (info & kInfoParentPlace) {
        MdlLoadPlacement(parent);
    } else if (info & kInfoOnlyPosition) {
        GrTransLoadIdentity(kGrStackWorld);
        GrTransTranslate(kGrStackWorld, parent.position);
    }
    if (child.scale != 1) GrTransScaleUniform(kGrStackWorld, child.scale);
    child.position = parent.position;
    SelectLod(child, flags);
    const bool hasChanged = Update(child, ticks, drawn, flags);
    GrTransPop(kGrStackWorld);
    return hasChanged;
}

bool UpdateChildren(CIModel& model, int32_t ticks, std::vector<HGrModel>& drawn, uint32_t flags) {
    bool hasChanged = false;
    for (size_t i = 0; i < model.links.size(); ++i) {
        for (size_t k = 0; k < model.links[i].children.size(); ++k) {
            CIModel& child = ModelGet(model.links[i].children[k]);
            const bool isUpdated = model.links[i].isActive || child.linkFlags & kModelLinkAlwaysUpdated ||
                                   child.anim->infoFlags & kInfoAlwaysUpdated;
            if (!isUpdated || child.linkFlags & kModelLinkOwnUpdate) continue;
            const bool childChanged = UpdateChild(model, child, ticks, &drawn, flags);
            if (child.linkFlags & kModelLinkUntilDone && !child.isDirty)
                MdlUnlink(model, model.links[i], k--);
            else
                hasChanged |= childChanged;
        }
    }
    return hasChanged;
}

// On top of the current world matrix. True: it will look different next time.
bool Update(CIModel& model, int32_t ticks, std::vector<HGrModel>* drawn, uint32_t flags) {
    if (!model.isBuilt || (!model.isDirty && !model.isAnimated)) {
        if (!drawn) return HasChanged(model);
        GrModelSetTransform(model.model, 0);
        if (!(flags & kModelHideItself)) Add(*drawn, model);
        return HasChanged(model);
    }
    if (drawn) model.isDirty = false;
    const float blendWeight = MdlAdvance(model, ticks);
    if (model.linkFlags & kModelLinkUntilDone && !model.isDirty) {
        if (MdlStopEmitters(model, true) <= 0) return HasChanged(model);
        model.isDirty = true;
    }
    if (!drawn) return HasChanged(model);

    FadeIn(model);
    if (!(flags & kModelHideItself) && model.isReady) Add(*drawn, model);
    GrTransPush(kGrStackWorld);
    MdlComputePose(model, blendWeight);
    GrTransPop(kGrStackWorld);
    MdlApplyTracks(model);
    model.hasParticles = MdlStepClouds(model, ticks);
    MdlStepCloth(model, ticks, flags & kModelKeepLod);
    MdlStepLightning(model, ticks);
    MdlStepStreaks(model, ticks);
    model.isDirty |= UpdateChildren(model, ticks, *drawn, flags);
    return HasChanged(model);
}

}  // namespace

uint32_t MdlClock() { return s_clock; }
Vec3 MdlGetWind() { return s_wind; }
const MdlView& MdlGetView() { return Views().back(); }

void ModelAdvanceTime(float seconds) {
    constexpr int32_t kSweep = 10 * kMdlTicksPerSecond;
    const auto ticks = int32_t(seconds * float(kMdlTicksPerSecond));
    s_clock += uint32_t(ticks);
    s_sinceSweep += ticks;
    if (s_sinceSweep >= kSweep) {
        s_sinceSweep = 0;
        ModelFileSweep();
    }
    MdlMaterialsSweep();
}

void ModelViewChanged(const Vec3& eye, const Vec3& direction) {
    if (direction.x == 0 && direction.y == 0) return;  // straight down there is no side to turn to
    const Vec3 n = MathVec3Normalize(Vec3Scale(direction, -1));
    const Vec2 side = MathVec2Normalize({n.y, -n.x});
    Views().back() = {.eye = eye,
                      .facing = {{side.x, n.x, n.z * side.y, 0},
                                 {side.y, n.y, -n.z * side.x, 0},
                                 {0, n.z, side.x * n.y - side.y * n.x, 0}},
                      .upright = {{side.x, -side.y, 0, 0}, {side.y, side.x, 0, 0}, {0, 0, 1, 0}}};
}

void ModelPushView() {
    constexpr size_t kMost = 9;
    Views().push_back(Views().back());
    EdCheck(Views().size() <= kMost);
}

void ModelPopView() {
    EdCheck(Views().size() > 1);
    Views().pop_back();
}

void ModelSetWind(const Vec3& wind) { s_wind = wind; }
uint32_t ModelSetLodBias(bool isOn) { return isOn ? ++s_lodBias : --s_lodBias; }

void ModelUpdate(HModel handle, std::vector<HGrModel>* drawn, float seconds, uint32_t flags) {
    CIModel& model = ModelGet(handle);
    SelectLod(model, flags);
    if (HasChanged(model)) {
        GrTransPush(kGrStackWorld);
        MdlLoadPlacement(model);
        if (drawn) GrModelSetTransform(model.model, 0);
        Update(model, int32_t(seconds * float(kMdlTicksPerSecond)), drawn, flags);
        GrTransPop(kGrStackWorld);
    } else if (drawn) {
        AddAll(*drawn, model);
    }
}
