// All kinds of items that the sample world has, and how the client is told of one.
#pragma once

#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/Outfit.h"

constexpr uint32_t kMainHand = 0, kOffHand = 1, kChest = 2, kHead = 4, kWornSlots = 9, kNotWorn = kWornSlots;
enum WareType : uint32_t {
    kWareAxe = 2,
    kWareBag = 3,
    kWareBoots = 4,
    kWareBow = 5,
    kWareCoat = 7,
    kWareUpgrade = 8,
    kWareProvisions = 9,
    kWareDye = 10,
    kWareMaterial = 11,
    kWareGloves = 13,
    kWareHammer = 15,
    kWareHeadgear = 16,
    kWareLeggings = 19,
    kWareCoins = 20,
    kWareWand = 22,
    kWareShield = 24,
    kWareStaff = 26,
    kWareSword = 27,
    kWareKit = 29,
    kWareTrophy = 30,
    kWareBook = 43,
};

struct Ware {
    uint32_t Slot() const;  // where it is worn
    bool IsTwoHanded() const;
    uint32_t Health() const;            // that it gives
    std::string_view Material() const;  // that salvage wins
    bool Stacks() const {
        return type == kWareProvisions || type == kWareDye || type == kWareMaterial || type == kWareTrophy;
    }

    std::string_view key;  // for commands
    uint32_t name;         // a text
    WareType type;
    uint32_t value;
    uint32_t flags;
    std::vector<uint32_t> modifiers = {};
    uint32_t dye = 0;  // that it is, or that it has
    ArmourSet set = ArmourSet::kNone;
    std::string_view upgrade = {};  // that a new one has
};
const Ware* FindWare(std::string_view key);  // null: there is none

struct Item {
    static Item Make(std::string_view ware, uint32_t quantity = 1);  // with a new id
    explicit operator bool() const { return id != 0; }
    Bytes Describe() const;

    uint32_t id = 0;
    const Ware* ware = nullptr;
    uint32_t quantity = 0;
    uint32_t dyes = 0;              // four bits each
    uint32_t profession = 1;        // that armour is cut for
    uint32_t pages = 0;             // of a book, that the player has filled
    bool isIdentified = false;      // with a kit
    const Ware* upgrade = nullptr;  // a weapon's hilt
};
