#include "Ui/Controls/UiCharModel.h"

#include <string_view>

#include "Base/rtl/NameKey.h"
#include "Client/Item/ItCli.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

// Returns the letters of the stances that suit a type of item, the best first.
std::string_view StancesFor(uint32_t itemType) {
    switch (itemType) {
        case kItemTypeShield: return "stuhbcr";
        case 1:  // a type for the main hand that has no name
        case kItemTypeFocus:
        case kItemTypeAxe:
        case kItemTypeSword: return "wstuhcr";
        case kItemTypeHammer: return "hbwsucr";
        case kItemTypeBow: return "bswuhcr";
        case kItemTypeThrown: return "tsrcubh";
        case kItemTypeBundle: return "phbuscr";
        case kItemTypeWand: return "rswcubh";
        case kItemTypeStaff: return "crswuhb";
        case kItemTypeDaggers: return "dswtuhc";
        case kItemTypeScythe: return "yhcwsur";
        case kItemTypeSpear: return "atrswch";
        default: return "usthbcr";
    }
}

constexpr uint32_t kStanding = NameKey("stdidl");  // the stance that suits any item

uint32_t Known(uint32_t item) { return item && ItCliItemExists(item) ? item : 0; }

struct Rig {
    Owned<HGrLightZone> zone{GrLightZoneCreate(kGrZoneExclusive)};
    std::vector<Owned<HGrLight>> lights;
    uint32_t users = 0;
};
Rig* s_rig;

}  // namespace

void UiCharModelSetItem(HComposite composite, HModel model, std::span<const uint32_t> items,
                        std::span<const uint32_t> dyes, uint32_t slot, uint32_t flags) {
    auto put = [&](uint32_t where, uint32_t item) {
        CpsSetEquipment(composite, where, item, item && !dyes.empty() ? dyes[where] : 0);
    };
    const bool isHidden = (slot == kEquipHead && flags & kUiCharHidesHeadgear) ||
                          (slot == kEquipCostume && flags & kUiCharHidesCostume) ||
                          (slot == kEquipCostumeHead && flags & kUiCharHidesCostumeHead);
    if (slot != kEquipMainHand && slot != kEquipOffHand) return put(slot, isHidden ? 0 : Known(items[slot]));

    const uint32_t main = Known(items[kEquipMainHand]);
    const bool takesBoth = main && ItCliItemGetFlags(main) & kItemTwoHanded;
    put(kEquipOffHand, takesBoth ? 0 : Known(items[kEquipOffHand]));
    put(kEquipMainHand, main);
    const uint32_t held = main ? main : items[slot];  // an item in the off hand counts only if `slot` is that hand
    UiCharModelPlayStance(model, held, flags & kUiCharStandsAtOnce);
}

void UiCharModelPlayStance(HModel model, uint32_t item, bool isAtOnce) {
    const uint32_t type = Known(item) ? ItCliItemGetInfo(item).type : uint32_t(kItemTypeNone);
    ModelSequenceRange found = {};
    for (char stance : StancesFor(type))
        if (!found.count) found = ModelFindSequences(model, NameKeyWithPrefix(stance, kStanding));
    if (!found.count) found = ModelFindSequences(model, kStanding);
    ModelPlaySequenceIndex(model, found.count ? found.first : 0,
                           kModelPlayGoOn | (isAtOnce ? uint32_t(kModelPlayAtOnce) : 0));
}

// Some materials double the light that they receive, so they are given half of it.
void UiCharLight::ApplyColors(HGrLight light, float brightness) const {
    const float share = MdlGetMaterialVariant() ? 0.5f : 1;
    GrLightSetColor(light, color, intensity * share * brightness);
    GrLightSetSecondaryColor(light, secondaryColor, share);
}

void UiCharModelLightsAcquire() {
    if (!s_rig) {
        s_rig = new Rig;
        for (const UiCharLight& row : kUiCharLights) {
            const HGrLight light =
                s_rig->lights.emplace_back(GrLightCreateInZone(s_rig->zone, GrLightKind::kDirectional, {}, 0));
            row.ApplyColors(light);
            GrLightSetDirection(light, MathVec3Normalize(row.direction));
        }
    }
    ++s_rig->users;
}

void UiCharModelLightsRelease() {
    EdCheck(s_rig);
    if (!--s_rig->users) delete std::exchange(s_rig, nullptr);
}

void UiCharModelSetLightZone(std::span<const HGrModel> models) {
    EdCheck(s_rig && !models.empty());
    GrModelSetLightZone(models, s_rig->zone);
}
