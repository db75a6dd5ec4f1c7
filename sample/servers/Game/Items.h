// The items of the sample world, and the message that describes one to the client.
#pragma once

#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/Outfit.h"

constexpr uint32_t kMainHand = 0, kOffHand = 1, kChest = 2, kLegs = 3, kHead = 4, kFeet = 5, kHands = 6;
constexpr uint32_t kWornSlots = 9, kNotWorn = kWornSlots;
// The order in which kWornItems lists them. The last two are for costumes.
constexpr uint32_t kSlotsAsTold[kWornSlots] = {kMainHand, kOffHand, kChest, kFeet, kLegs, kHands, kHead, 7, 8};
enum ItemKindType : uint32_t {
    kTypeAxe = 2,
    kTypeBag = 3,
    kTypeBoots = 4,
    kTypeBow = 5,
    kTypeCoat = 7,
    kTypeUpgrade = 8,
    kTypeProvisions = 9,
    kTypeDye = 10,
    kTypeMaterial = 11,
    kTypeGloves = 13,
    kTypeHammer = 15,
    kTypeHeadgear = 16,
    kTypeLeggings = 19,
    kTypeCoins = 20,
    kTypeWand = 22,
    kTypeShield = 24,
    kTypeStaff = 26,
    kTypeSword = 27,
    kTypeKit = 29,
    kTypeTrophy = 30,
    kTypeBook = 43,
};

struct ItemKind {
    uint32_t Slot() const;  // where it is worn
    bool IsTwoHanded() const;
    std::string_view SalvagedMaterial() const;  // what salvage yields
    bool Stacks() const {
        return type == kTypeProvisions || type == kTypeDye || type == kTypeMaterial || type == kTypeTrophy;
    }

    std::string_view key;  // the item's name in commands
    uint32_t name;         // the id of a text
    ItemKindType type;
    uint32_t value;
    uint32_t flags;  // Flags in Items.cpp
    std::vector<uint32_t> modifiers = {};
    uint32_t dye = 0;  // the colour of a dye, or of an item that comes dyed
    ArmourSet set = ArmourSet::kNone;
    std::string_view upgrade = {};  // the upgrade that a new item comes with
};
const ItemKind* FindItemKind(std::string_view key);  // returns null if there is none

// Lines of an item's description that matter in a fight.
enum ItemLine : uint32_t {
    kLineMoreDamage = 547,  // in percent
    kLineHealth = 564,
    kLineDamage = 584,
    kLineSkill = 600,
    kLineRequires = 633,  // the attribute that the item requires, and its lowest rank
    kLineDamageByRank = 634,
};

struct Item {
    static Item Make(std::string_view key, uint32_t quantity = 1);  // with a new id
    explicit operator bool() const { return id != 0; }
    bool operator==(const Item&) const = default;
    Bytes Describe() const;
    struct Numbers {  // the two numbers in a line of the description; in a range, `argument` is the higher one
        uint32_t argument = 0, low = 0;
    };
    Numbers Find(ItemLine line) const;  // returns zeros if the item has no such line

    uint32_t id = 0;
    const ItemKind* kind = nullptr;
    uint32_t quantity = 0;
    uint32_t dyes = 0;                  // four bits each
    uint32_t profession = 1;            // the profession that can wear this armour
    uint32_t pages = 0;                 // the pages of a book that the player has filled, a bit each
    bool isIdentified = false;          // a kit has revealed what the item can do
    const ItemKind* upgrade = nullptr;  // a weapon's hilt, or null

private:
    std::vector<uint32_t> Modifiers() const;
};
