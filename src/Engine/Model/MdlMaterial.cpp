#include "Engine/Model/MdlMaterial.h"

#include <algorithm>
#include <deque>

#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Model/MdlBuild.h"
#include "Engine/Model/MdlGraphics.h"
#include "Engine/Model/MdlMaterialSet.h"

namespace {

using Set = std::shared_ptr<const MdlMaterialSet>;

// A model that comes back soon finds its materials still there.
struct Released {
    Set set;
    uint32_t time;
};
std::deque<Released>& ReleasedSets() {
    static auto& s_released = *new std::deque<Released>;
    return s_released;
}

bool s_isBright;
uint32_t s_suspensions;

uint32_t LookFlags(const CIModel& model) {
    uint32_t flags = 0;
    // What is seen already doesn't go away because its new textures are late.
    if (!model.hasPose && s_suspensions == 0) flags |= kGrMaterialWaitForTextures;
    if (model.createFlags & kModelOnlyPointLights) flags |= kGrMaterialOnlyPointLights;
    if (model.createFlags & kModelIgnoresHaze) flags |= kGrMaterialIgnoresHaze;
    if (model.createFlags & kModelWrapsLight) flags |= kGrMaterialWrapsLight;
    return flags;
}

Set Take(const CIModel& model, uint32_t key) {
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
    if (set) ReleasedSets().push_back({std::exchange(set, nullptr), MdlClock()});
}

const MdlMaterialSet::Item& ItemOf(const CIModel& model, uint32_t part) {
    const MdlParts parts = MdlGetParts(*model.geometry);
    const bool isSurface = part < parts.clouds || (part >= parts.cloth && part < parts.lightning);
    const bool isTranslucent = isSurface && model.alpha < 255 && !model.isOpaqueAlways;
    return (isTranslucent ? model.translucent : model.opaque)->items[MdlPartMaterial(*model.geometry, part)];
}

}  // namespace

void MdlMaterialsBuild(CIModel& model) {
    MdlLoadTextures(model);
    MdlMaterialsRelease(model);
    model.opaque = Take(model, model.effects);
    model.translucent = Take(model, kMdlLookTranslucent);
    model.isOpaqueAlways = model.opaque->isOpaqueAlways;
    model.needsColors = true;
}

void MdlMaterialsRelease(CIModel& model) {
    Release(model.opaque);
    Release(model.translucent);
}

HGrMaterial MdlMaterialOf(const CIModel& model, uint32_t part) { return ItemOf(model, part).material; }
std::span<const uint32_t> MdlConstantsOf(const CIModel& model, uint32_t part) { return ItemOf(model, part).constants; }

void MdlApplyMaterials(CIModel& model) {
    const MdlParts parts = MdlGetParts(*model.geometry);
    auto apply = [&](uint32_t first, uint32_t end) {
        for (uint32_t part = first; part < end; ++part)
            GrModelSetPartMaterial(model.model, part, MdlMaterialOf(model, part));
    };
    apply(0, parts.clouds);
    apply(parts.cloth, parts.lightning);
}

bool MdlMaterialsReady(const CIModel& model) {
    if (s_suspensions) return true;
    for (const MdlMesh& mesh : model.geometry->meshes)
        if (!GrMaterialIsReady(model.opaque->items[mesh.material].material)) return false;
    return true;
}

void MdlMaterialsSweep() {
    constexpr int32_t kKept = 10 * kMdlTicksPerSecond;
    std::deque<Released>& released = ReleasedSets();
    while (!released.empty() && int32_t(MdlClock() - released.front().time) >= kKept) released.pop_front();
}

void MdlMaterialsShutdown() {
    ReleasedSets().clear();
    MdlCloseSpareTextures();
}

void MdlSetMaterialVariant(bool isOn) {
    if (std::exchange(s_isBright, isOn) != isOn) ReleasedSets().clear();
}
bool MdlGetMaterialVariant() { return s_isBright; }

void MdlSuspendReadiness(bool isOn) { isOn ? ++s_suspensions : --s_suspensions; }
