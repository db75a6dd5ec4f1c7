// Inventories, their bags, and the items in the bags.

#include "Base/rtl/Assign.h"
#include "Client/Item/ItCliContext.h"

using namespace ItemClient;
using namespace MsgTable;

namespace {

using Inventory = ItCliInventory;

// Wraps a handler whose message begins with an owner. The handler gets the owner's inventory instead.
template <auto Handler>
constexpr auto WithInventory = [](uint32_t owner, std::convertible_to<uint32_t> auto... fields) {
    if (Inventory* inventory = ItCliFindInventory(owner); GameMsgRequire(inventory, "An inventory's owner"))
        Handler(*inventory, fields...);
};

// Weapon sets. Whenever an item in the hands changes, both hands are stored in the chosen set. After another set has
// been chosen, it may differ from the hands until the server has exchanged the items.

void SetWeaponSet(Inventory& inventory, uint32_t set, Inventory::WeaponSet items) {
    if (inventory.isOthers) return;
    auto tell = [&](const CItem& item) {
        FrameBroadcast(kItemWeaponSetsChanged, {inventory.owner, item.id, item.weaponSets});
    };
    for (uint32_t hand : {kEquipMainHand, kEquipOffHand}) {
        CItem*& stored = inventory.weaponSets[set][hand];
        if (stored == items[hand]) continue;
        if (stored) {
            stored->weaponSets &= ~(1u << set);
            tell(*stored);
        }
        if (items[hand]) {
            items[hand]->weaponSets |= 1u << set;
            tell(*items[hand]);
        }
        stored = items[hand];
    }
    FrameBroadcast(kWeaponSetChanged, {inventory.owner, set});  // even without a change
}

void LeaveWeaponSets(Inventory& inventory, CItem& item) {
    for (uint32_t set = 0; set < kWeaponSets; ++set) {
        Inventory::WeaponSet rest = inventory.weaponSets[set];
        std::ranges::replace(rest, &item, nullptr);
        if (rest != inventory.weaponSets[set]) SetWeaponSet(inventory, set, rest);
    }
}

void TellHand(const Inventory& inventory, uint32_t hand) {
    if (const CItem* item = inventory.Worn(hand))
        FrameBroadcast(kItemEquipped, {inventory.owner, item->id, hand, inventory.IsInUse(*item)});
    // A bundle in both hands is reported for the main hand.
    if (const CItem* held = inventory.held; held && hand == kEquipMainHand && held->info.type == kItemTypeBundle)
        FrameBroadcast(kItemEquipped, {.owner = inventory.owner, .item = held->id, .slot = hand, .isInUse = true});
}

void Hold(Inventory& inventory, CItem* item) {
    inventory.held = item;
    TellHand(inventory, kEquipMainHand);
    TellHand(inventory, kEquipOffHand);
}

bool IsHand(const CBag& bag, uint32_t slot) {
    return bag.type == kEquipment && (slot == kEquipMainHand || slot == kEquipOffHand);
}
uint32_t OtherHand(uint32_t hand) { return hand == kEquipMainHand ? kEquipOffHand : kEquipMainHand; }

void StoreHandsInSet(Inventory& inventory) {
    SetWeaponSet(inventory, inventory.weaponSet, {inventory.Worn(kEquipMainHand), inventory.Worn(kEquipOffHand)});
}

// Slots.

// Returns false for a bag in use, and for an item whose bag OnBagDetached has detached.
bool LiesInBag(const CItem* item) { return item && item->holder && item->isInBag; }

// Whether the slot exists, and is empty or already contains `item`.
bool HasRoomAt(const CBag* bag, uint32_t slot, const CItem* item) {
    if (!bag || slot >= bag->slots.size()) return false;
    if (bag->type == kEquipment && slot >= kEquipSlots) return false;  // even if the server has made the bag larger
    return !bag->slots[slot] || bag->slots[slot] == item;
}

void RemoveFromSlot(Inventory& inventory, CItem& item) {
    const CBag& bag = *item.holder;
    const uint32_t slot = item.slot;
    ItCliLeaveSlot(item);
    if (bag.type == kEquipment) FrameBroadcast(kItemUnequipped, {inventory.owner, item.id, slot});
    if (IsHand(bag, slot)) TellHand(inventory, OtherHand(slot));
    FrameBroadcast(kItemRemoved, {inventory.owner, item.id, bag.position, slot});
    if (IsHand(bag, slot)) StoreHandsInSet(inventory);
}

void RemoveFromSlotAndSets(Inventory& inventory, CItem& item) {
    RemoveFromSlot(inventory, item);
    LeaveWeaponSets(inventory, item);
}

// Moves the item into the slot, and out of its old slot.
void Place(Inventory& inventory, CItem& item, CBag& bag, uint32_t slot) {
    if (LiesInBag(&item))
        RemoveFromSlot(inventory, item);
    else
        ItCliLeaveSlot(item);  // if its bag has been detached, the windows already know that it's gone
    bag.slots[slot] = &item;
    ++bag.used;
    item.holder = &bag;
    item.slot = slot;
    item.isInBag = true;
    if (bag.type != kEquipment) return FrameBroadcast(kItemPlaced, {inventory.owner, item.id, bag.position, slot});
    FrameBroadcast(kItemEquipped, {inventory.owner, item.id, slot, inventory.IsInUse(item)});
    if (!IsHand(bag, slot)) return;
    TellHand(inventory, OtherHand(slot));
    StoreHandsInSet(inventory);
}

// The item is new in this inventory.
void OnPlaced(Inventory& inventory, uint32_t id, uint32_t bagId, uint32_t slot) {
    CItem* item = ItCliFindItem(id);
    CBag* bag = ItCliFindBag(bagId);
    if (!GameMsgRequire(item && HasRoomAt(bag, slot, nullptr))) return;
    Place(inventory, *item, *bag, slot);
    if (item->info.flags & kItemIsComposite) ItCliPrefetchComposite(item->info.file);
}

void OnMoved(Inventory& inventory, uint32_t id, uint32_t bagId, uint32_t slot) {
    CItem* item = ItCliFindItem(id);
    CBag* bag = ItCliFindBag(bagId);
    if (!GameMsgRequire(item && HasRoomAt(bag, slot, item))) return;
    Place(inventory, *item, *bag, slot);
    if (bag->type == kStorage) LeaveWeaponSets(inventory, *item);
}

void OnTakenOut(Inventory& inventory, uint32_t id) {
    CItem* item = ItCliFindItem(id);
    // An unknown item is no error.
    if (item && GameMsgRequire(LiesInBag(item))) RemoveFromSlotAndSets(inventory, *item);
}

void OnSwapped(Inventory& inventory, uint32_t idA, uint32_t idB) {
    CItem *a = ItCliFindItem(idA), *b = ItCliFindItem(idB);
    // A spilled item is in a bag, but in no slot.
    auto hasSlot = [](const CItem* item) { return LiesInBag(item) && item->holder->At(item->slot) == item; };
    if (!GameMsgRequire(a != b && hasSlot(a) && hasSlot(b))) return;
    CBag &bagA = *a->holder, &bagB = *b->holder;
    const uint32_t slotA = a->slot, slotB = b->slot;
    // An item that is put into storage leaves its weapon sets.
    if (bagA.type == kStorage) LeaveWeaponSets(inventory, *b);
    if (bagB.type == kStorage) LeaveWeaponSets(inventory, *a);
    RemoveFromSlot(inventory, *a);
    RemoveFromSlot(inventory, *b);
    Place(inventory, *a, bagB, slotB);
    Place(inventory, *b, bagA, slotA);
}

// Bags.

bool IsAttached(const CBag* bag, const Inventory* inventory) {
    return bag && inventory && inventory->bags[bag->position] == bag;
}

void ReleaseItemOf(CBag& bag) {
    CItem* item = std::exchange(bag.item, nullptr);
    if (!item) return;
    item->standsFor = nullptr;
    if (!item->holder) item->isInBag = false;  // it only counted as in a bag because it was in use
}

void FreeBag(CBag& bag) {
    for (CItem* item : bag.slots)
        if (item) ItCliLeaveSlot(*item);
    while (!bag.spilled.empty()) ItCliLeaveSlot(*bag.spilled.back());
    ReleaseItemOf(bag);
    if (IsAttached(&bag, bag.inventory)) bag.inventory->bags[bag.position] = nullptr;
    const uint32_t id = bag.id;  // a copy, because `bag` is destroyed
    ItCliState::Get().bags.erase(id);
}

CBag& MakeBag(BagType type, uint32_t position, uint32_t id, uint32_t slots, CItem* item) {
    if (CBag* old = ItCliFindBag(id)) FreeBag(*old);
    if (item && item->standsFor) ReleaseItemOf(*item->standsFor);
    CBag& bag = ItCliState::Get().bags[id];
    bag = {id, type, position, item};
    bag.slots.resize(slots);
    if (item) {
        item->standsFor = &bag;
        item->isInBag = true;
    }
    return bag;
}

void Attach(Inventory& inventory, CBag& bag) {
    inventory.bags[bag.position] = &bag;
    bag.inventory = &inventory;
    if (bag.type == kCarried)
        FrameBroadcast(kBagAttached, {inventory.owner, bag.position, bag.item ? bag.item->id : 0});
}

void Detach(Inventory& inventory, CBag& bag) {
    inventory.bags[bag.position] = nullptr;
    for (const CItem* item : bag.slots)
        if (item) FrameBroadcast(kItemRemoved, {inventory.owner, item->id, bag.position, item->slot});
    if (bag.type == kCarried) FrameBroadcast(kBagDetached, {inventory.owner, bag.position});
}

// Returns nothing if the inventory has no such position.
std::optional<uint32_t> FindPosition(uint32_t type, uint32_t wanted) {
    switch (type) {
        case kEquipment: return kBagEquipment;
        case kUnclaimed: return kBagUnclaimed;
        case kMaterials: return kBagMaterials;
    }
    return wanted < kBagPositions ? std::optional(wanted) : std::nullopt;
}

void OnBag(Inventory& inventory, uint32_t type, uint32_t wanted, uint32_t id, uint32_t slots, uint32_t item) {
    if (!GameMsgRequire(type >= kCarried && type <= kMaterials)) return;
    const std::optional<uint32_t> position = FindPosition(type, wanted);
    const CBag* there = position ? inventory.bags[*position] : nullptr;
    if (!GameMsgRequire(!there || there->id == id)) return;
    CBag& bag = MakeBag(BagType(type), position.value_or(kBagPositions), id, slots, ItCliFindItem(item));
    if (position) Attach(inventory, bag);
}

void OnBagEquipped(Inventory& inventory, uint32_t position, uint32_t id, uint32_t slots, uint32_t itemId) {
    CItem* item = ItCliFindItem(itemId);
    if (!GameMsgRequire(LiesInBag(item))) return;
    RemoveFromSlotAndSets(inventory, *item);
    Attach(inventory, MakeBag(kCarried, position, id, slots, item));
}

void OnBagDetached(Inventory& inventory, uint32_t id) {
    CBag* bag = ItCliFindBag(id);
    if (!GameMsgRequire(IsAttached(bag, &inventory))) return;
    ReleaseItemOf(*bag);
    for (CItem* item : bag->slots) {
        if (!item) continue;
        item->isInBag = false;
        LeaveWeaponSets(inventory, *item);
    }
    Detach(inventory, *bag);
}

// Unlike OnBagDetached, this changes no items in the bag, because players can only take off an empty one.
void OnBagUnequipped(Inventory& inventory, uint32_t itemId, uint32_t targetId, uint32_t slot) {
    CItem* item = ItCliFindItem(itemId);
    CBag *bag = item ? item->standsFor : nullptr, *target = ItCliFindBag(targetId);
    if (!GameMsgRequire(IsAttached(bag, &inventory) && IsCarriedBag(bag->position) && HasRoomAt(target, slot, nullptr)))
        return;
    Detach(inventory, *bag);
    ReleaseItemOf(*bag);
    Place(inventory, *item, *target, slot);
}

void OnBagCompacted(Inventory& inventory, uint32_t id) {
    CBag* bag = ItCliFindBag(id);
    if (!GameMsgRequire(bag)) return;
    uint32_t next = 0;
    for (CItem*& slot : bag->slots) {
        CItem* item = std::exchange(slot, nullptr);
        if (!item) continue;
        item->slot = next;
        bag->slots[next] = item;
        ++next;
    }
    if (bag->type == kCarried) FrameBroadcast(kBagCompacted, {inventory.owner, bag->position});
}

void OnBagResized(Inventory& inventory, uint32_t id, uint32_t slots) {
    CBag* bag = ItCliFindBag(id);
    if (!GameMsgRequire(bag)) return;
    for (uint32_t slot = slots; slot < bag->slots.size(); ++slot)
        if (bag->slots[slot]) bag->spilled.push_back(bag->slots[slot]);
    bag->slots.resize(slots);
    FrameBroadcast(kBagResized, {inventory.owner, bag->position, slots});
}

void OnBagsSwapped(Inventory& inventory, uint32_t a, uint32_t b) {
    // There may be no bag at `b`.
    if (a == b || !GameMsgRequire(IsCarriedBag(a) && IsCarriedBag(b) && inventory.bags[a])) return;
    std::swap(inventory.bags[a], inventory.bags[b]);
    for (uint32_t position : {a, b})
        if (CBag* bag = inventory.bags[position]) bag->position = position;
    FrameBroadcast(kBagsSwapped, {inventory.owner, a, b});
}

// Inventories.

void OnInventory(uint32_t owner, uint32_t isOthers) {
    ItCliContext& context = ItCliState::Get();
    if (!GameMsgRequire(!ItCliFindInventory(owner))) return;
    Inventory& inventory = context.inventories[owner];
    inventory = {owner, isOthers != 0};
    if (!isOthers) context.own = &inventory;
}

void OnInventoryGone(Inventory& inventory) {
    ItCliContext& context = ItCliState::Get();
    for (CBag* bag : inventory.bags)
        if (bag) FreeBag(*bag);
    for (auto& [id, bag] : context.bags)
        if (bag.inventory == &inventory) bag.inventory = nullptr;
    for (const Inventory::WeaponSet& set : inventory.weaponSets)
        for (CItem* item : set)
            if (item) item->weaponSets = 0;
    if (context.own == &inventory) context.own = nullptr;
    const uint32_t owner = inventory.owner;  // a copy, because `inventory` is destroyed
    context.inventories.erase(owner);
}

void OnWeaponSet(Inventory& inventory, uint32_t set, uint32_t mainHand, uint32_t offHand) {
    SetWeaponSet(inventory, set, {ItCliFindItem(mainHand), ItCliFindItem(offHand)});
}

void OnWeaponSetChosen(Inventory& inventory, uint32_t set) {
    if (!inventory.isOthers && Assign(inventory.weaponSet, set))
        FrameBroadcast(kWeaponSetChosen, {inventory.owner, set});
}

void OnHeld(Inventory& inventory, uint32_t id) {
    if (CItem* item = ItCliFindItem(id); GameMsgRequire(item || !id)) Hold(inventory, item);
}

template <int Sign>
void OnGold(Inventory& inventory, uint32_t amount) {
    inventory.gold += Sign * amount;
    FrameBroadcast(kGoldChanged, {inventory.owner, inventory.gold});
}
template <int Sign>
void OnStoredGold(Inventory& inventory, uint32_t amount) {
    inventory.storedGold += Sign * amount;
    FrameBroadcast(kStoredGoldChanged, {inventory.owner, inventory.storedGold});
}

using PvpPieces = Repeat<7, U8, U16, U8, Times<3, U16>, U16>;
void OnPvpEquipment(uint32_t owner, PvpPieces::Type told) {
    Inventory* inventory = ItCliFindInventory(owner);
    if (!inventory || !inventory->hasAskedForPvp) return;
    std::vector<ItPvpPiece> pieces;
    for (auto [slot, item, count, upgrades, dye] : told) {
        if (!GameMsgRequire(count <= upgrades.size())) return;
        pieces.push_back({slot, item, {upgrades.begin(), upgrades.begin() + count}, dye});
    }
    inventory->pvpEquipment = std::move(pieces);
    FrameBroadcast(kItemPvpEquipmentArrived, owner);
}

using Set = Below<kWeaponSets, U8>;

constexpr MsgRecvDef kReceives[] = {
    R<319, WithInventory<OnPlaced>, U16, U32, U16, U8>,
    R<320, WithInventory<OnBag>, U16, U8, U8, U16, U8, U32>,
    R<321, WithInventory<OnGold<+1>>, U16, U32>,
    R<322, WithInventory<OnStoredGold<+1>>, U16, U32>,
    R<323, WithInventory<OnInventoryGone>, U16>,
    R<324, WithInventory<OnBagCompacted>, U16, U16>,
    R<325, OnInventory, U16, U8>,
    R<326, WithInventory<OnInventoryGone>, U16>,  // the same as 323
    R<327, WithInventory<OnBagEquipped>, U16, Below<kBagPositions, U8>, U16, U8, U32>,
    R<328, WithInventory<OnWeaponSet>, U16, Set, U32, U32>,
    R<329, WithInventory<OnWeaponSetChosen>, U16, Set>,
    R<330, WithInventory<OnBagResized>, U16, U16, U8>,
    R<332, WithInventory<OnMoved>, U16, U32, U16, U8>,
    R<333, WithInventory<OnBagsSwapped>, U16, U8, U8>,
    R<334, WithInventory<OnTakenOut>, U16, U32>,
    R<335, WithInventory<OnBagDetached>, U16, U16>,
    R<336, WithInventory<OnGold<-1>>, U16, U32>,
    R<337, WithInventory<OnStoredGold<-1>>, U16, U32>,
    R<338, WithInventory<OnHeld>, U16, U32>,
    R<339, WithInventory<OnSwapped>, U16, U32, U32>,
    R<341, WithInventory<OnBagUnequipped>, U16, U32, U16, U8>,
    R<350, OnPvpEquipment, U16, PvpPieces>,
};

}  // namespace

void ItCliInvRegister() { GameMsgJoin({}, kReceives); }

bool ItCliInventory::IsInUse(const CItem& worn) const {
    if (!worn.isInBag) return false;
    const bool isWeapon = worn.slot == kEquipMainHand || worn.slot == kEquipOffHand;
    if (!isWeapon) return true;
    if (held) return false;
    if (worn.slot == kEquipMainHand) return true;
    const CItem* mainHand = Worn(kEquipMainHand);
    return !mainHand || !(mainHand->info.flags & kItemTwoHanded);
}

void ItCliLeaveSlot(CItem& item) {
    CBag* bag = std::exchange(item.holder, nullptr);
    if (!bag) return;
    const bool wasSpilled = std::erase(bag->spilled, &item) != 0;
    if (!wasSpilled) bag->slots[item.slot] = nullptr;
    --bag->used;
    item.slot = 0;
    item.isInBag = false;
}

void ItCliTakeFromAll(CItem& item) {
    // Also notifies the windows if the bag has been taken off.
    if (item.holder && item.holder->inventory) RemoveFromSlot(*item.holder->inventory, item);
    ItCliLeaveSlot(item);  // if the item is in a bag without an inventory
    if (item.standsFor) ReleaseItemOf(*item.standsFor);
    for (auto& [owner, inventory] : ItCliState::Get().inventories) {
        LeaveWeaponSets(inventory, item);
        if (inventory.held == &item) Hold(inventory, nullptr);
    }
}
