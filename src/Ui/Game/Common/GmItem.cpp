#include "Ui/Game/Common/GmItem.h"

#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Ui/Kit/UiSound.h"

namespace {

constexpr uint32_t kSoundEquip = 91608, kSoundUnequip = 91625;
constexpr uint32_t kHands = 1 << kEquipMainHand | 1 << kEquipOffHand;

uint32_t Checked(uint32_t mask) {
    EdCheck(mask < 1u << kEquipSlots);
    return mask;
}

bool IsOwn(AgentId agent) { return agent == ChCliGetOwnAgentId(); }
// Returns false for heroes that aren't in the party: windows show them, too, but they can't be equipped.
bool CanDress(AgentId agent) { return agent && (IsOwn(agent) || ChCliHeroFindByAgent(agent)); }

uint32_t GetOwnInventory() { return ItCliInventoryExists() ? ItCliInventoryGetOwner() : 0; }

}  // namespace

bool GmItemSlotMaskHasHeld(uint32_t mask) { return Checked(mask) & kHands; }
bool GmItemSlotMaskHasWorn(uint32_t mask) { return Checked(mask) & ~kHands; }

uint32_t GmItemGetAgentItems(AgentId agent) {
    if (agent && IsOwn(agent)) return GetOwnInventory();
    const HeroEntry* hero = ChCliHeroFindByAgent(agent);
    return hero ? hero->inventory : 0;
}

AgentId GmItemGetItemsAgent(uint32_t owner) {
    if (!owner) return 0;
    if (owner == GetOwnInventory()) return ChCliGetOwnAgentId();
    uint32_t cursor = 0;
    while (const HeroEntry* hero = ChCliHeroEnumNext(cursor))
        if (hero->inventory == owner) return hero->agent;
    return 0;
}

void GmItemUse(uint32_t item, AgentId agent) {
    EdCheck(item);
    if (!CanDress(agent)) return;
    UiPlaySound(FileIdToName(kSoundEquip));
    if (IsOwn(agent))
        ChCliEquip(item);
    else
        ChCliHeroEquip(agent, item);
}

void GmItemUnequip(AgentId agent, uint32_t equipSlot, uint32_t position, uint32_t slot) {
    EdCheck(CanDress(agent));
    UiPlaySound(FileIdToName(kSoundUnequip));
    const uint32_t bag = position == kBagAny ? 0 : ItCliInventoryGetBagId(position);
    if (IsOwn(agent))
        ChCliUnequip(equipSlot, bag, slot);
    else
        ChCliHeroUnequip(agent, equipSlot, bag, slot);
}

uint32_t GmItemMove(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot) {
    EdCheck(ItCliItemExists(item) && quantity && (position < kBagPositions || position == kBagAny));
    const ItBagInfo bag = ItCliItemGetBagInfo(item);
    const bool isEquippedBag = bag.position != kBagPositions;
    if (isEquippedBag && bag.used) return bag.used;

    const bool isWhole = quantity == ItCliItemGetQuantity(item);
    if (const EquipSlot worn = ItCliItemGetEquipSlot(item); worn != kEquipNone) {
        const AgentId wearer = GmItemGetItemsAgent(ItCliItemGetOwner(item));
        if (isWhole && wearer) GmItemUnequip(wearer, worn, position, slot);
    } else if (isEquippedBag) {
        ItCliBagUnequip(item, position, slot);
    } else if (isWhole) {
        ItCliItemMove(item, position, slot);
    } else {
        ItCliItemMoveQuantity(item, quantity, position, slot);
    }
    return 0;
}
