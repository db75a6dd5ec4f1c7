// The server only sends an item's base name. The rest of the name, and the description, are composed from its
// modifiers.
#pragma once

#include <string>

#include "Engine/Text/Text.h"

// A property of an item, in 32 bits. A group of modifiers makes one line of the description, and ends with EndsGroup().
struct ItemModifier {
    static constexpr uint32_t kEndOfList = 0xC0000000, kHiddenKind = 3;

    uint32_t Kind() const { return word >> 30; }
    uint32_t Id() const { return word >> 20 & 1023; }
    bool EndsGroup() const { return word >> 19 & 1; }
    bool IsHidden() const { return word >> 18 & 1 || Kind() == kHiddenKind; }
    uint32_t Value() const { return word & 0x3FFFF; }  // a modifier has either this, or Argument() and LowByte()
    uint32_t Argument() const { return word >> 8 & 1023; }
    uint32_t LowByte() const { return word & 255; }

    uint32_t word;
};

enum ItemModifierId : uint32_t {  // those that the code looks for; ItemLines.cpp has those that descriptions show
    kModifierRequires = 1,        // one property of the item requires an attribute; see kModifierRequirement
    kModifierAgainstCreatures = 8,
    kModifierAttributeBonus = 542,
    kModifierDamageKind = 587,
    kModifierDyes = 590,
    kModifierMaterial = 592,
    kModifierGrip = 598,
    kModifierSkillRank = 601,
    kModifierFits = 603,
    kModifierKit = 606,
    kModifierPvpItem = 630,
    kModifierRequirement = 633,  // the item itself requires an attribute
    kModifierBook = 647,
    kModifierBookPages = 648,
};

enum ItTextFlags : uint32_t {
    kItTextsColored = 0x1,
    kItTextsCounted = 0x2,  // the name contains the quantity
    kItTextsCustom = 0x4,   // the name of the player for whom the item was made
    kItTextsExtraValue = 0x8,
    kItTextsRemark = 0x10,
    kItTextsUse = 0x20,  // how the item is used
    kItTextsType = 0x40,
    kItTextsValue = 0x80,
    kItTextsAll = 0xFF,
    kItTextsNoNameParts = 0x100,
    kItTextsUnmet = 0x200,          // set if the owner doesn't meet the item's requirements
    kItTextsAlwaysCounted = 0x400,  // even for a single item
};

struct ItemFacts {
    CodedString baseName;
    uint32_t quantity = 1;
    uint32_t type = 0;
    uint32_t itemFlags = 0;
    uint32_t value = 0;       // of a single item, in gold
    uint32_t extraValue = 0;  // also in gold; has a line of its own, and a mark behind the name
    std::span<const uint32_t> modifiers;
};

// Coded strings. The description may be empty.
struct ItemWording {
    std::u16string fullName, singularName, description;
    bool isValid = true;  // false: a modifier refers to something that no table has, and is left out
};
ItemWording ItemWordingCompose(const ItemFacts& item, uint32_t flags, uint32_t level = 0);
constexpr bool kItOmitsAnd = true;  // for ItemNameFormatGold and ItCliFormatGold
std::u16string ItemNameFormatGold(uint32_t amount, bool omitsAnd);
