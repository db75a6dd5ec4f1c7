#include "Engine/Model/MdlMaterial.h"

#include <algorithm>
#include <bit>
#include <deque>

#include "Base/rtl/Assign.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Model/MdlAnim.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlGraphics.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

using Set = std::shared_ptr<const MdlMaterialSet>;

// Sets without users are kept for a while, in case their model comes back.
struct Released {
    Set set;
    uint32_t time;
};
std::deque<Released>& ReleasedSets() {
    static auto& s_released = *new std::deque<Released>;
    return s_released;
}

bool s_isBright;
uint32_t s_waitSuspensions;

uint32_t LookFlags(const CIModel& model) {
    uint32_t flags = 0;
    // A model that can already be seen doesn't disappear to wait for new textures.
    if (!model.HasBegunToShow() && s_waitSuspensions == 0) flags |= kGrMaterialWaitForTextures;
    if (model.createFlags & kModelOnlyPointLights) flags |= kGrMaterialOnlyPointLights;
    if (model.createFlags & kModelIgnoresHaze) flags |= kGrMaterialIgnoresHaze;
    if (model.createFlags & kModelWrapsLight) flags |= kGrMaterialWrapsLight;
    return flags;
}

Set FindOrMakeSet(const CIModel& model, uint32_t key) {
    MdlLook look = {key, LookFlags(model), {}};
    std::ranges::transform(model.textures, look.textures.begin(),
                           [](HGrTexture texture) { return texture ? texture->object : nullptr; });
    std::vector<std::weak_ptr<const MdlMaterialSet>>& known = model.geometry->graphics->materialSets;
    std::erase_if(known, [](const auto& set) { return set.expired(); });
    for (const auto& candidate : known)
        if (Set set = candidate.lock(); set->look == look) return set;
    auto set = std::make_shared<MdlMaterialSet>(look);
    MdlMakeMaterials(model, *set);
    known.push_back(set);
    return set;
}

void Release(Set& set) {
    if (set) ReleasedSets().push_back({std::exchange(set, nullptr), MdlClockTicks()});
}

// Surfaces are meshes and cloth. Only they get another material when the model's effects or its alpha change.
const MdlMaterialSet::Item& ItemOf(const CIModel& model, uint32_t part) {
    const MdlPartKindStarts starts = MdlGetPartKindStarts(*model.geometry);
    const MdlPartKind kind = starts.KindOf(part);
    const bool isSurface = kind == MdlPartKind::kMesh || kind == MdlPartKind::kCloth;
    const bool isTranslucent = isSurface && model.alpha < 255 && !model.showsEffectColor;
    return (isTranslucent ? model.translucent : model.opaque)->items[MdlPartMaterial(*model.geometry, part)];
}

template <class Action>
void ForEachSurface(const CIModel& model, Action action) {
    const MdlPartKindStarts starts = MdlGetPartKindStarts(*model.geometry);
    for (uint32_t part = 0; part < starts.clouds; ++part) action(part);
    for (uint32_t part = starts.cloth; part < starts.lightning; ++part) action(part);
}

void ApplyEffectColor(CIModel& model) {
    ForEachSurface(model, [&](uint32_t part) { GrModelSetPartColor(model.model, part, MdlColorWithoutTrack(model)); });
}

// Shows developers how many parts a model has: white for none, then green, yellow, and red for 15 or more.
GrArgb ColorOfCount(uint32_t parts) {
    // Rises from 0 at `first` parts to 255 at five more.
    auto ramp = [&](uint32_t first) { return 51 * (std::clamp(parts, first, first + 5) - first); };
    const uint32_t red = 255 - ramp(0) + ramp(5), green = 255 - ramp(10), blue = 255 - ramp(0);
    return 0xFF000000 | red << 16 | green << 8 | blue;
}

// Updates the model's materials after its textures or effects have changed.
void RenewMaterials(CIModel& model) {
    MdlMaterialsBuild(model);
    MdlSetEffectConstants(model);
    MdlApplyMaterials(model);
}

void SetEffects(CIModel& model, std::array<uint8_t, 4> ids) {
    std::ranges::sort(ids, std::greater());
    model.effects = ids;
    if (model.isBuilt) RenewMaterials(model);
}

}  // namespace

void MdlMaterialsBuild(CIModel& model) {
    MdlLoadTextures(model);
    MdlMaterialsRelease(model);
    const auto effectsKey = std::bit_cast<uint32_t>(model.effects);  // an id in each byte, as MdlLookKey says
    model.opaque = FindOrMakeSet(model, effectsKey);
    model.translucent = FindOrMakeSet(model, kMdlLookTranslucent);
    model.showsEffectColor = model.opaque->showsEffectColor;
    model.isColorDirty = model.isDirty = true;
}

void MdlSetEffectConstants(CIModel& model) {
    const uint32_t parts = MdlGetPartKindStarts(*model.geometry).count;
    for (uint32_t part = 0; part < parts; ++part)
        for (const auto& [constant, value] : model.opaque->items[MdlPartMaterial(*model.geometry, part)].fixedConstants)
            GrModelSetPartConstant(model.model, part, constant, value);
    if (model.showsEffectColor) ApplyEffectColor(model);
    if (model.opaque->projectsTexture) MdlSetGeneratedCoordsTransform(model);
}

void MdlMaterialsRelease(CIModel& model) {
    Release(model.opaque);
    Release(model.translucent);
}

HGrMaterial MdlMaterialOf(const CIModel& model, uint32_t part) { return ItemOf(model, part).material; }
std::span<const uint32_t> MdlAnimatedConstantsOf(const CIModel& model, uint32_t part) {
    return ItemOf(model, part).animatedConstants;
}

void MdlApplyMaterials(CIModel& model) {
    ForEachSurface(model,
                   [&](uint32_t part) { GrModelSetPartMaterial(model.model, part, MdlMaterialOf(model, part)); });
}

bool MdlMaterialsReady(const CIModel& model) {
    if (s_waitSuspensions) return true;
    for (const MdlMesh& mesh : model.geometry->meshes)
        if (!GrMaterialIsReady(model.opaque->items[mesh.material].material)) return false;
    return true;
}

void MdlMaterialsSweep() {
    constexpr int32_t kKept = 10 * kMdlTicksPerSecond;
    std::deque<Released>& released = ReleasedSets();
    while (!released.empty() && int32_t(MdlClockTicks() - released.front().time) >= kKept) released.pop_front();
}

void MdlMaterialsShutdown() {
    ReleasedSets().clear();
    MdlCloseFallbackTextures();
}

void MdlSetMaterialVariant(bool isOn) {
    // Sets in use keep their old brightness, and new models can still share them.
    if (Assign(s_isBright, isOn)) ReleasedSets().clear();
}
bool MdlGetMaterialVariant() { return s_isBright; }

void MdlSuspendReadiness(bool isOn) {
    if (isOn)
        ++s_waitSuspensions;
    else
        --s_waitSuspensions;
}

void ModelSetTexture(HModel handle, uint32_t slot, HGrTexture texture) {
    EdCheck(slot < kModelTextureSlots);
    CIModel& model = ModelGet(handle);
    HandleCloseSafe(std::exchange(model.textures[slot], HandleDuplicate(texture)));
    if (model.isBuilt) RenewMaterials(model);
}

ModelTextures ModelGetTexture(HModel handle, uint32_t slot) {
    EdCheck(slot < kModelTextureSlots);
    const CIModel& model = ModelGet(handle);
    const MdlGraphics* graphics = model.geometry->graphics.get();
    return {HandleDuplicate(model.textures[slot]),
            graphics ? HandleDuplicate(graphics->textureSlots[slot].mask) : nullptr};
}

void ModelResetTexture(HModel handle, uint32_t slot) {
    EdCheck(slot < kModelTextureSlots);
    const CIModel& model = ModelGet(handle);
    const MdlGraphics* graphics = model.geometry->graphics.get();
    if (model.textures[slot] && graphics && graphics->textureSlots[slot].texture)
        GrTextureBltAll(model.textures[slot], {0, 0}, graphics->textureSlots[slot].texture);
}

void ModelAddEffect(HModel handle, uint32_t id) {
    EdCheck(id < 256);
    CIModel& model = ModelGet(handle);
    std::array<uint8_t, 4> ids = model.effects;
    const bool isTooLow = id < ids.back();  // the model shows four effects already, and all have higher ids
    if (!model.CanChangeLook() || std::ranges::count(ids, id) || isTooLow) return;
    ids.back() = uint8_t(id);
    SetEffects(model, ids);
}

void ModelRemoveEffect(HModel handle, uint32_t id) {
    CIModel& model = ModelGet(handle);
    std::array<uint8_t, 4> ids = model.effects;
    const auto found = std::ranges::find(ids, id);
    if (!model.CanChangeLook() || id == 0 || found == ids.end()) return;
    *found = 0;
    SetEffects(model, ids);
}

void ModelSetMaterialMode(HModel handle, ModelMaterialMode mode) {
    CIModel& model = ModelGet(handle);
    if (!model.isBuilt || mode > ModelMaterialMode::kPartCount) return;
    if (mode == ModelMaterialMode::kUsual) return RenewMaterials(model);
    const bool isFlat = mode == ModelMaterialMode::kPartCount;
    Release(model.opaque);
    model.opaque = FindOrMakeSet(model, isFlat ? kMdlLookFlat : kMdlLookMipLevels);
    model.showsEffectColor = model.opaque->showsEffectColor;
    model.isColorDirty = model.isDirty = true;
    const GrArgb color = ColorOfCount(MdlGetPartKindStarts(*model.geometry).count);
    if (isFlat) ForEachSurface(model, [&](uint32_t part) { GrModelSetPartColor(model.model, part, color); });
    MdlApplyMaterials(model);
}

void ModelSetEffectParam(HModel handle, ModelParam param, const Vec4& value) {
    CIModel& model = ModelGet(handle);
    model.params[uint32_t(param)] = value;
    if (!model.isBuilt) return;
    if (param == ModelParam::kColor) model.isColorDirty = model.isDirty = true;
    if (param == ModelParam::kEffectColor && model.showsEffectColor) ApplyEffectColor(model);
}
