// Items: their types and where they are worn, books, recipes, what characters begin with or can get for PvP, and the
// store's catalogue.
#pragma once

#include <array>
#include <vector>

#include "Const/ConstChar.h"

enum EquipSlot : uint32_t {
    kEquipMainHand,
    kEquipOffHand,
    kEquipChest,
    kEquipLegs,
    kEquipHead,
    kEquipFeet,
    kEquipHands,
    kEquipCostume,
    kEquipCostumeHead,
    kEquipSlots,
    kEquipNone = kEquipSlots,
};

enum ItemType : uint32_t {
    kItemTypeSalvageArmor = 0,  // armour that nobody can wear
    kItemTypeAxe = 2,
    kItemTypeBag = 3,
    kItemTypeFeet = 4,
    kItemTypeBow = 5,
    kItemTypeBundle = 6,  // held with both hands
    kItemTypeChest = 7,
    kItemTypeUpgrade = 8,
    kItemTypeProvision = 9,
    kItemTypeDye = 10,
    kItemTypeMaterial = 11,
    kItemTypeFocus = 12,  // for a caster's off hand
    kItemTypeHands = 13,
    kItemTypeSigil = 14,
    kItemTypeHammer = 15,
    kItemTypeHead = 16,
    kItemTypeSalvageItem = 17,  // anything else that is only good for salvage
    kItemTypeKey = 18,
    kItemTypeLegs = 19,
    kItemTypeGold = 20,
    kItemTypeQuest = 21,
    kItemTypeWand = 22,
    kItemTypeShield = 24,
    kItemTypeStaff = 26,
    kItemTypeSword = 27,
    kItemTypeThrown = 28,
    kItemTypeKit = 29,
    kItemTypeScroll = 31,
    kItemTypeDaggers = 32,
    kItemTypePresent = 33,
    kItemTypeCompanion = 34,
    kItemTypeScythe = 35,
    kItemTypeSpear = 36,
    // For ConstItemTypeMatches: all types with a trait. There, 0 stands for any armour.
    kItemTypeAnyArmor = 0,
    kItemTypeAnyMainHand = 37,
    kItemTypeAnyMartial = 38,
    kItemTypeAnyOffHand = 39,
    kItemTypeAnyWeapon = 40,
    kItemTypeAnyCaster = 41,
    kItemTypeOtherThrown = 42,  // held like kItemTypeThrown
    kItemTypeBook = 43,
    kItemTypes = 46,
    kItemTypeNone = kItemTypes,
};

enum ItemFlags : uint32_t {
    kItemValueKnown = 0x1,  // its texts show its value
    kItemIsArmor = 0x2,
    kItemIsComposite = 0x4,  // its file is the number of a composite
    kItemIsGreyed = 0x8,     // shown in grey on the ground, like an item that is reserved for somebody else
    kItemUnique = 0x10,
    kItemCommonMaterial = 0x20,
    kItemAltKey = 0x40,    // the item's key comes from ItCliItemGetCollectionKeyAlt, not from ItCliItemGetCollectionKey
    kItemNotPlain = 0x80,  // only changes the answer of ItCliItemIsPlain; players see no difference
    kItemUntradable = 0x100,
    kItemTakesNoDye = 0x200,
    kItemTakesSuffix = 0x400,
    kItemGivesNoMaterials = 0x1000,
    kItemReserved = 0x2000,  // has no marker on the ground; cleared when somebody picks it up
    kItemNoPrefix = 0x4000,
    kItemNoSuffix = 0x8000,
    kItemPrefixUpgrade = 0x10000,
    kItemRare = 0x20000,
    kItemStacks = 0x80000,
    kItemSuffixUpgrade = 0x100000,
    kItemTwoHanded = 0x200000,
    kItemUncommon = 0x400000,
    kItemUnidentified = 0x800000,
    kItemUsable = 0x1000000,
    kItemCanStrike = 0x2000000,  // a weapon to attack with
    kItemInscription = 0x4000000,
    kItemInscribable = 0x8000000,
    kItemPvp = 0x10000000,
    kItemDyed = 0x20000000,
    kItemHasRemark = 0x40000000,
    // Upgrades have one of these flags. Other items have one for each of their upgrades.
    kItemHasUpgrades = kItemPrefixUpgrade | kItemSuffixUpgrade | kItemInscription,
};

enum ItemTraits : uint32_t {
    kItemTraitWeapon = 0x1,
    kItemTraitArmor = 0x2,
    kItemTraitCaster = 0x4,
    kItemTraitMartial = 0x8,
    kItemTraitOffHand = 0x10,
    kItemTraitMainHand = 0x20,
    kItemTraitInscription = 0x40,       // can have an inscription
    kItemTraitPrefix = 0x80,            // can have a prefix upgrade
    kItemTraitSuffix = 0x100,           // can have a suffix upgrade
    kItemTraitSuffixIfFlagged = 0x200,  // limits kItemTraitSuffix to items with the flag kItemTakesSuffix
    kItemTraitOther = 0x400,            // no rule depends on it
};
struct ConstItemType {
    EquipSlot slot = kEquipNone;
    TextId name = kTextNone;
    uint32_t traits = 0;
};
ConstItemType ConstItemGetType(uint32_t type);              // accepts any number
bool ConstItemTypeMatches(uint32_t wanted, uint32_t type);  // `wanted` may also be a kItemTypeAny...

// Crafting materials.
constexpr uint32_t kConstMaterials = 41;
struct ConstMaterial {
    enum Flags : uint32_t { kCommon = 1, kNeverStored = 2 };  // kNeverStored: has no cell in the material storage

    TextId name;
    uint32_t flags;
    uint32_t position;  // of the material's cell in the storage
};
const ConstMaterial& ConstItemGetKindEntry(uint32_t material);

constexpr uint32_t kConstNameParts = 549, kConstRemarks = 354;
TextId ConstItemGetNamePartText(uint32_t part);  // may be kTextNone
TextId ConstItemGetRemark(uint32_t remark);

constexpr uint32_t kConstBooks = 33, kBookNone = kConstBooks;
enum BkKind : uint32_t { kBkTurning, kBkCodex, kBkGrid, kBkSheet, kBkKinds };  // how a book shows its pages
struct ConstBook {
    enum Flags : uint32_t { kHasAction = 2 };  // its left pages have a button for ItCliBookAction
    struct Page {
        enum Flags : uint32_t { kImageIsIcon = 1, kImageIsSmall = 2, kRemovable = 4 };
        int32_t itemKey;  // ItCliItemGetCollectionKey of the item that fills the page; -1: the page is only text
        uint32_t index;   // in `pages`
        uint32_t flags;
        uint32_t image;
    };

    uint32_t id = 0;
    uint32_t pageKind = kBkKinds;  // BkKind; kBkKinds: the book can't be opened
    uint32_t flags = 0;
    TextId contents = kTextNone;
    uint32_t picture = 0;
    std::vector<Page> pages;
};
const ConstBook& ConstBookGet(uint32_t book);

constexpr uint32_t kConstRecipes = 1513, kRecipeNone = kConstRecipes;
struct ConstRecipe {
    struct Component {
        uint32_t material, quantity;
    };
    uint32_t gold = 0;
    uint32_t secondCost = 0;  // besides the gold; in the file, but nothing reads it
    std::vector<Component> components;
};
const ConstRecipe& ConstRecipeGet(uint32_t recipe);

struct ConstStartItem {
    uint32_t model = 0;  // 0: none
    uint32_t tint = 0;   // how it takes dyes
};
// `campaign` is 1 to 5. `slot` is 0 for the chest, 1 for the legs, 2 for the feet and 3 for the hands. The table has
// room for two more.
ConstStartItem ConstItemGetStartItem(uint32_t campaign, uint32_t profession, uint32_t slot);

constexpr uint32_t kConstPvpItems = 340, kConstPvpUpgrades = 390;
struct ConstPvpItem {
    uint32_t file = 0;  // 0: the row is empty
    TextId name = kTextNone;
    uint32_t type = kItemTypeNone;
    uint32_t tint = 0;
    uint32_t profession = kConstProfessions;
    uint32_t campaign = 0;
    uint32_t flags = 0;  // ItemFlags
    std::vector<uint32_t> modifiers;
};
struct ConstPvpUpgrade : ConstPvpItem {
    uint32_t kind = 0, identifier = 0;  // in the file, but nothing reads them
};
const ConstPvpItem& ConstItemPvpGetItem(uint32_t item);
const ConstPvpUpgrade& ConstItemPvpGetUpgrade(uint32_t upgrade);

constexpr uint32_t kConstStoreRows = 100;
struct ConstStoreRow {
    uint32_t id = 0;
    uint8_t category = 0;
    uint32_t kind = 0;  // for ConstStoreGetPageKind
    uint32_t variant = 0;
    TextId name = kTextNone, description = kTextNone, remark = kTextNone;
    std::array<uint32_t, 4> images = {};  // the first is the picture of the row itself
};
const ConstStoreRow& ConstStoreGet(uint32_t row);
// Returns the rows of one category. `group` is the category's index among those that have rows.
std::vector<const ConstStoreRow*> ConstStoreGetGroup(uint32_t group);
uint32_t ConstStoreGetPageKind(uint32_t mode, uint32_t kind);  // the layout of a row's page
