// The notices of the item client. Owners are agents. A single number is an item, unless its line says otherwise.
#pragma once

#include <array>

#include "Engine/Frame/FrNotice.h"

// Items.
constexpr UiEventCode<uint32_t> kItemChanged{0x10000103};
constexpr UiEventCode<uint32_t> kItemFilesArrived{0x10000104};
// The server has replaced an item, for example when a new character gets other clothes: kItemReplacedOld reports the
// old item, and kItemReplacedNew the new one. If they are the same item, kItemReplacedSame is posted instead.
constexpr UiEventCode<uint32_t> kItemReplacedOld{0x100000F6};
constexpr UiEventCode<uint32_t> kItemReplacedNew{0x100000F5};
constexpr UiEventCode<uint32_t> kItemReplacedSame{0x100000F8};
constexpr UiEventCode<uint32_t> kItemRenewed{0x100000F4};  // for example after it was dyed

// Bags. Only carried bags are reported as attached, detached or compacted.
struct ItBagAttached {
    uint32_t owner, position, item;
};
struct ItBag {
    uint32_t owner, position;
};
struct ItBagsSwapped {
    uint32_t owner, positionA, positionB;
};
struct ItBagResized {
    uint32_t owner, position, slots;
};
constexpr UiEventCode<ItBagAttached> kBagAttached{0x100000E0};
constexpr UiEventCode<ItBag> kBagCompacted{0x100000E1};
constexpr UiEventCode<ItBagsSwapped> kBagsSwapped{0x100000E2};
constexpr UiEventCode<ItBag> kBagDetached{0x100000E3};
constexpr UiEventCode<ItBagResized> kBagResized{0x100000E4};

// Slots.
struct ItSlot {
    uint32_t owner, item, position, slot;
};
struct ItEquipped {
    uint32_t owner, item, slot;
    bool isInUse;  // false: the item isn't held, because another one takes up both hands
};
struct ItUnequipped {
    uint32_t owner, item, slot;
};
constexpr UiEventCode<ItSlot> kItemPlaced{0x100000EB};  // in a bag; for equipment, see kItemEquipped
constexpr UiEventCode<ItSlot> kItemRemoved{0x100000EE};
constexpr UiEventCode<ItEquipped> kItemEquipped{0x100000EC};  // also posted when the item in the other hand has changed
constexpr UiEventCode<ItUnequipped> kItemUnequipped{0x100000EF};

// Weapon sets and gold.
struct ItWeaponSet {
    uint32_t owner, set;
};
struct ItWeaponSetMask {
    uint32_t owner, item, mask;
};
struct ItGold {
    uint32_t owner, gold;
};
constexpr UiEventCode<ItWeaponSet> kWeaponSetChosen{0x100000E6};
constexpr UiEventCode<ItWeaponSet> kWeaponSetRefused{0x100000E7};  // `owner` is 0
constexpr UiEventCode<ItWeaponSet> kWeaponSetChanged{0x100000E8};
constexpr UiEventCode<ItWeaponSetMask> kItemWeaponSetsChanged{0x100000ED};
constexpr UiEventCode<ItGold> kGoldChanged{0x100000E9};
constexpr UiEventCode<ItGold> kStoredGoldChanged{0x100000EA};
constexpr UiEventCode<uint32_t> kItemPvpEquipmentArrived{0x100000F7};  // the owner

struct ItMarketList {
    uint32_t list, count;
};
constexpr UiEventCode<ItMarketList> kMarketListChanged{0x100000F2};

// Windows that the server opens and closes. The numbers are passed on unchecked: test whether an item exists before you
// use it.
struct ItBookOpened {
    uint32_t book;
    uint32_t soundFile;  // 0: none
};
struct ItTomeOpened {
    uint32_t tome, profession, isElite;
};
struct ItChoices {
    uint32_t owner, item;
    std::array<uint32_t, 3> choices;  // items, or 0
};
struct ItUpgradeReplaceAsked {
    uint32_t kind, upgrade;  // as in ItCliUpgradeApply
};
constexpr UiEventCode<ItBookOpened> kBookOpened{0x100000F1};
constexpr UiEventCode<uint32_t> kBookClosed{0x100000F0};  // the file of a sound, or 0
constexpr UiEventCode<ItTomeOpened> kTomeOpened{0x10000100};
constexpr UiEventCode<ItChoices> kSalvageOffered{0x100000FA};
constexpr UiEventCode<> kSalvageClosed{0x100000FB};
constexpr UiEventCode<> kSalvageAcknowledged{0x100000FC};
constexpr UiEventCode<> kSalvagedMaterials{0x100000FD};
constexpr UiEventCode<uint32_t> kSalvagedUpgrade{0x100000FE};                   // which upgrade was salvaged
constexpr UiEventCode<ItChoices> kUpgradeOffered{0x10000105};                   // answers ItCliUpgradeBegin
constexpr UiEventCode<ItUpgradeReplaceAsked> kUpgradeReplaceAsked{0x10000106};  // asks whether to replace an upgrade
constexpr UiEventCode<> kUpgradeClosed{0x10000107};
constexpr UiEventCode<> kUpgradeAcknowledged{0x10000108};
constexpr UiEventCode<uint32_t> kUpgradeDone{0x10000109};  // the number in the server's message
