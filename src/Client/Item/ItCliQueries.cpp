// The functions with which windows read items and inventories.

#include "Client/Item/ItCliContext.h"

using namespace ItemClient;

namespace {

uint32_t IdOf(const CItem* item) { return item ? item->id : 0; }

uint32_t ValueOf(uint32_t item, uint32_t modifier, uint32_t otherwise) {
    const auto found = ItCliGetItem(item).FindModifier(modifier);
    return found ? found->Value() : otherwise;
}
uint32_t ArgumentOf(uint32_t item, uint32_t modifier, uint32_t otherwise) {
    const auto found = ItCliGetItem(item).FindModifier(modifier);
    return found ? found->Argument() : otherwise;
}

std::optional<uint32_t> KeyOf(uint32_t id, bool wantsAltKey) {
    const CItem* item = ItCliFindItem(id);
    if (!item || !item->details) return {};
    const bool hasAltKey = item->info.flags & kItemAltKey;
    if (hasAltKey != wantsAltKey) return {};
    return item->info.key;
}

// Whether the target has a place for this kind of upgrade.
bool HasPlaceFor(const ItItemInfo& target, uint32_t upgradeFlags) {
    const uint32_t traits = ConstItemGetType(target.type).traits, flags = target.flags;
    // Among pieces of armour, these two flags tell which take no prefix.
    const bool isFixedArmor = flags & kItemIsArmor && flags & kItemAltKey && !(flags & kItemTakesSuffix);
    switch (upgradeFlags & (kItemPrefixUpgrade | kItemSuffixUpgrade | kItemInscription)) {
        case kItemInscription: return traits & kItemTraitInscription && flags & kItemInscribable;
        case kItemPrefixUpgrade: return traits & kItemTraitPrefix && !(flags & kItemNoPrefix) && !isFixedArmor;
        case kItemSuffixUpgrade:
            return traits & kItemTraitSuffix && !(flags & kItemNoSuffix) &&
                   (flags & kItemTakesSuffix || !(traits & kItemTraitSuffixIfFlagged));
    }
    return false;
}

const CBag& OwnBagOrBlank(uint32_t position) {
    static const CBag kNone;
    const CBag* bag = ItCliFindOwnBag(position);
    return bag ? *bag : kNone;
}

}  // namespace

bool ItCliItemExists(uint32_t item) { return ItCliFindItem(item); }
const ItItemInfo& ItCliItemGetInfo(uint32_t item) { return ItCliGetItem(item).info; }
uint32_t ItCliItemGetQuantity(uint32_t item) { return ItCliItemGetInfo(item).quantity; }
uint32_t ItCliItemGetFlags(uint32_t item) { return ItCliItemGetInfo(item).flags; }
uint32_t ItCliItemGetRecipe(uint32_t item) { return ItCliGetItem(item).recipe; }
uint32_t ItCliItemGetConstItemByte(uint32_t item) { return ItCliGetItem(item).recipeByte; }
uint32_t ItCliItemGetProfession(uint32_t item) { return ItCliGetItem(item).profession; }
bool ItCliItemHasCustomText(uint32_t item) { return ItCliGetItem(item).customText.has_value(); }
std::optional<uint32_t> ItCliItemGetCollectionKey(uint32_t item) { return KeyOf(item, false); }
std::optional<uint32_t> ItCliItemGetCollectionKeyAlt(uint32_t item) { return KeyOf(item, true); }

bool ItCliItemIsPlain(uint32_t item) {
    return ItCliItemGetQuantity(item) <= 1 && !ItCliItemHasCustomText(item) &&
           !(ItCliItemGetFlags(item) & kItemNotPlain);
}

bool ItCliUpgradeFits(uint32_t targetId, uint32_t upgradeId) {
    const CItem &target = ItCliGetItem(targetId), &upgrade = ItCliGetItem(upgradeId);
    if (!target.details || !upgrade.details || upgrade.info.type != kItemTypeUpgrade) return false;
    if (upgrade.profession != kConstProfessions && upgrade.profession != target.profession) return false;
    return HasPlaceFor(target.info, upgrade.info.flags) &&
           std::ranges::any_of(upgrade.details->modifiers, [&](uint32_t word) {
               const ItemModifier modifier{word};
               return modifier.Id() == kModifierFits && ConstItemTypeMatches(modifier.Argument(), target.info.type);
           });
}

bool ItCliItemIsInBag(uint32_t item) { return ItCliGetItem(item).isInBag; }
uint32_t ItCliItemGetSlot(uint32_t item) { return ItCliGetItem(item).slot; }
uint32_t ItCliItemGetWeaponSetMask(uint32_t item) { return ItCliGetItem(item).weaponSets; }

uint32_t ItCliItemGetBagIndex(uint32_t item) {
    const CBag* holder = ItCliGetItem(item).holder;
    return holder ? holder->position : kBagPositions;
}

EquipSlot ItCliItemGetEquipSlot(uint32_t id) {
    const CItem& item = ItCliGetItem(id);
    const bool isWorn = item.holder && item.holder->type == kEquipment && item.slot < kEquipSlots;
    return isWorn ? EquipSlot(item.slot) : kEquipNone;
}

uint32_t ItCliItemGetOwner(uint32_t id) {
    const CItem* item = ItCliFindItem(id);
    const CBag* bag = !item ? nullptr : item->holder ? item->holder : item->standsFor;
    return bag && bag->inventory ? bag->inventory->owner : 0;
}

ItBagInfo ItCliItemGetBagInfo(uint32_t id) {
    const CItem& item = ItCliGetItem(id);
    if (item.info.type != kItemTypeBag || !item.standsFor) return {};
    return {item.standsFor->position, item.standsFor->used};
}

EquipSlot ItCliItemTypeGetClass(uint32_t type) { return ConstItemGetType(type).slot; }

uint32_t ItCliItemGetClassMask(uint32_t item) {
    const EquipSlot slot = ItCliItemTypeGetClass(ItCliItemGetInfo(item).type);
    return slot == kEquipNone ? 0 : 1u << slot;
}

bool ItCliItemHasClass(uint32_t item) {
    return ItCliItemGetBagIndex(item) != kBagUnclaimed && ItCliItemGetClassMask(item) &&
           ItCliItemGetInfo(item).type != kItemTypeSalvageArmor;
}

uint32_t ItCliItemGetDamageKind(uint32_t item) { return ArgumentOf(item, kModifierDamageKind, kConstDamageKinds); }
uint32_t ItCliItemGetMaterialKind(uint32_t item) { return ArgumentOf(item, kModifierMaterial, kConstMaterials); }
uint32_t ItCliItemGetGrip(uint32_t item) { return ValueOf(item, kModifierGrip, 0); }
uint32_t ItCliItemGetModifier614(uint32_t item) { return ValueOf(item, 614, 0); }
uint32_t ItCliItemGetBookKind(uint32_t item) { return ValueOf(item, kModifierBook, kBookNone); }
uint32_t ItCliItemGetBookPages(uint32_t item) { return ValueOf(item, kModifierBookPages, 0); }

std::optional<uint32_t> ItCliItemGetDyes(uint32_t item) {
    const auto found = ItCliGetItem(item).FindModifier(kModifierDyes);
    return found ? std::optional(found->Value()) : std::nullopt;
}

uint32_t ItCliItemGetFittedType(uint32_t item) {
    return ItCliItemGetInfo(item).type == kItemTypeUpgrade ? ArgumentOf(item, kModifierFits, kItemTypeNone)
                                                           : kItemTypeNone;
}

uint32_t ItCliItemGetKitKind(uint32_t item) {
    constexpr uint32_t kNoKit = 8;
    return ArgumentOf(item, kModifierKit, kNoKit);
}

uint32_t ItCliItemGetPvpItemId(uint32_t item) {
    const uint32_t row = ItCliItemGetFlags(item) & kItemPvp ? ValueOf(item, kModifierPvpItem, 0) : 0;
    return row < kConstPvpItems && ConstItemPvpGetItem(row).file ? row : 0;
}

std::optional<ItBookPage> ItCliItemGetStrings(uint32_t book, uint32_t page) {
    const auto* texts = ServiceFind(ItCliState::Get().bookPages, {ItCliItemGetBookKind(book), page});
    if (!texts) return {};
    auto text = [&](size_t index) { return (*texts)[index].empty() ? nullptr : (*texts)[index].c_str(); };
    return ItBookPage{text(0), text(1), text(2), text(3)};
}

ItRequirement ItCliPvpItemGetRequirement(uint32_t pvpItem) {
    ItRequirement requirement;
    for (uint32_t word : ConstItemPvpGetItem(pvpItem).modifiers) {
        const ItemModifier modifier{word};
        if (modifier.Id() == kModifierRequirement)
            return {.attribute = modifier.Argument(), .rank = modifier.LowByte(), .isOfItem = true};
        if (modifier.Id() == kModifierRequires)
            requirement = {.attribute = modifier.Argument(), .rank = modifier.LowByte(), .isOfItem = false};
    }
    return requirement;
}

bool ItCliPvpEquipmentHas(uint32_t owner) { return ItCliFindInventory(owner) && ItCliPvpEquipmentGet(owner); }

const std::vector<ItPvpPiece>* ItCliPvpEquipmentGet(uint32_t owner) {
    const auto& pieces = ItCliGetInventory(owner).pvpEquipment;
    return pieces ? &*pieces : nullptr;
}

bool ItCliInventoryExists() { return ItCliState::Get().own; }
uint32_t ItCliInventoryGetOwner() { return ItCliGetOwnInventory().owner; }
uint32_t ItCliInventoryGetGold() { return ItCliGetOwnInventory().gold; }
uint32_t ItCliInventoryGetStorageGold() { return ItCliGetOwnInventory().storedGold; }
uint32_t ItCliInventoryGetWeaponSet() { return ItCliGetOwnInventory().weaponSet; }
uint32_t ItCliInventoryGetBagId(uint32_t position) { return OwnBagOrBlank(position).id; }
uint32_t ItCliInventoryGetBagItemId(uint32_t position) { return IdOf(OwnBagOrBlank(position).item); }
uint32_t ItCliInventoryGetBagUsed(uint32_t position) { return OwnBagOrBlank(position).used; }
uint32_t ItCliInventoryGetBagSlots(uint32_t position) { return uint32_t(OwnBagOrBlank(position).slots.size()); }

uint32_t ItCliInventoryGetStorageBagCount() {
    auto isStorage = [](const CBag* bag) { return bag && bag->type == kStorage; };
    return uint32_t(std::ranges::count_if(ItCliGetOwnInventory().bags, isStorage));
}

std::array<uint32_t, 2> ItCliInventoryGetWeaponSetItems(uint32_t set) {
    EdCheck(set < kWeaponSets);
    const auto [mainHand, offHand] = ItCliGetOwnInventory().weaponSets[set];
    const bool isTwoHanded = mainHand && mainHand->info.flags & kItemTwoHanded;
    return {IdOf(mainHand), isTwoHanded ? 0 : IdOf(offHand)};
}

std::vector<uint32_t> ItCliInventoryBagQuery(uint32_t position) {
    std::vector<uint32_t> items;
    for (const CItem* item : OwnBagOrBlank(position).slots) items.push_back(IdOf(item));
    return items;
}

uint32_t ItCliFindItemByKey(uint32_t key, uint32_t after) {
    uint32_t position = 0, slot = 0;
    if (after) {
        EdCheck(ItCliItemGetOwner(after) == ItCliInventoryGetOwner());
        position = ItCliItemGetBagIndex(after);
        slot = ItCliItemGetSlot(after) + 1;
    }
    // The search ends at a bag of another type. For a position without a bag, OwnBagOrBlank returns an empty carried
    // one.
    for (; position < kBagPositions && OwnBagOrBlank(position).type == kCarried; ++position, slot = 0)
        for (const CBag& bag = OwnBagOrBlank(position); slot < bag.slots.size(); ++slot)
            if (const CItem* item = bag.slots[slot]; item && item->info.key == key) return item->id;
    return 0;
}

std::vector<uint32_t> ItCliInventoryGetItemIds(uint32_t owner, size_t most) {
    const auto& bags = ItCliGetInventory(owner).bags;
    std::vector<uint32_t> items;
    for (uint32_t position = 0; position < bags.size(); ++position) {
        if (!bags[position] || (!IsCarriedBag(position) && position != kBagEquipment)) continue;
        for (const CItem* item : bags[position]->slots)
            if (item && items.size() < most) items.push_back(item->id);
    }
    return items;
}

bool ItCliHasInventory(uint32_t owner) { return ItCliFindInventory(owner); }

bool ItCliOwnerExists(uint32_t owner) { return ItCliFindInventory(owner); }

uint32_t ItCliGetEquippedItemId(uint32_t owner, uint32_t slot, bool* isInUse) {
    // Null if the server hasn't sent the inventory, for example a hero's.
    const ItCliInventory* inventory = ItCliFindInventory(owner);
    const CItem* item = inventory ? inventory->Worn(slot) : nullptr;
    if (isInUse) *isInUse = item && inventory->IsInUse(*item);
    return IdOf(item);
}
