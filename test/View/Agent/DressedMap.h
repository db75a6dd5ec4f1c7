// A map with people who wear armour. They need the sample's content.
#pragma once

#include "sample/servers/Common/Outfit.h"
#include "test/Client/InMap.h"

class DressedMap : public InMap {
public:
    // `slot` is the server's number, not an EquipSlot.
    void Equip(AgentId agent, uint32_t slot, uint32_t file, uint32_t type, uint32_t flags = 0, uint32_t dye = 0) {
        const uint32_t item = ++m_lastItem;
        Say(kItemDescribed, {item, file, type, kArmourDyeMode, dye, 0, 0, flags, 1, 1, 1, u"\x0200", 0});
        Say(kWornItem, {agent, slot, item});
    }
    void Dress(AgentId agent) { Dress(agent, agent); }
    void Dress(AgentId agent, uint32_t outfit) {  // `outfit` can be any number
        constexpr std::pair<uint32_t, ItemType> kPieces[] = {
            {6, kItemTypeHead}, {2, kItemTypeChest}, {3, kItemTypeFeet}, {5, kItemTypeHands}, {4, kItemTypeLegs}};
        for (uint32_t piece = 0; piece < std::size(kPieces); ++piece)
            Equip(agent, kPieces[piece].first, ArmourComposite(ArmourSet(1 + outfit / 2 % 2), ArmourPiece(piece), 1),
                  kPieces[piece].second, kItemIsComposite | kItemDyed, 2 + outfit % 11);
    }
    void AddDressedPlayer(AgentId agent, Vec2 at, const char16_t* name = u"Bob") {
        const AppearanceWord looks = CharDataPackField(kAppearanceProfession, 1) |
                                     CharDataPackField(kAppearanceBodyType, agent % 2) |
                                     CharDataPackField(kAppearanceHairStyle, agent % 3);
        Say(kPlayerDescribed, {agent, agent, looks, 0, 0, 0, name});
        Tell(Spawn{agent, at, kOwnerPlayer + agent, AgKind::kCharacter, kOwnSide, 0x5}.ToMessage());
        AgWorldAdvance(0);
        Dress(agent);
    }

private:
    uint32_t m_lastItem = 0;
};
