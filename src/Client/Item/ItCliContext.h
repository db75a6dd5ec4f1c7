// The state of the item client, and what its files ask of each other. Items, bags and inventories point to each other;
// each kind has one function that frees it, and that takes it out of everything first.
#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "Client/Item/ItCli.h"
#include "Client/Item/ItMsg.h"
#include "Client/Service.h"
#include "Engine/Agent/AgTimer.h"
#include "Engine/Agent/Agent.h"

struct ItCliInventory;

namespace ItemClient {

struct CBag;
struct CItem;

// For some time only one player may pick an item up.
struct ItemTimer final : AgTimerEntry {
    ItemTimer(CItem& itsItem, AgentId itsOwner);
    void Fire() override;

    CItem& item;
    AgentId owner;
};

struct CItem {
    struct Details {
        std::u16string baseName;
        std::vector<uint32_t> modifiers;
        ItemWording wording;  // with kItTextsAll
    };

    ItemFacts Facts() const;  // it must have details
    std::optional<ItemModifier> FindModifier(uint32_t modifier) const;

    uint32_t id = 0;
    ItItemInfo info;
    uint32_t recipe = kRecipeNone, recipeByte = 0;
    uint32_t profession = kConstProfessions;
    uint32_t extraValue = 0;
    std::optional<std::u16string> customText;
    std::optional<Details> details;
    bool hasLostDetails = false;  // windows wait for them

    CBag* holder = nullptr;  // stays when that bag is taken off
    uint32_t slot = 0;
    CBag* standsFor = nullptr;
    bool isInBag = false;
    uint32_t weaponSets = 0;  // as bits

    AgentId agent = 0;  // on the ground
    std::unique_ptr<ItemTimer> reservation;
};

enum BagType : uint32_t { kCarried = 1, kEquipment, kUnclaimed, kStorage, kMaterials };

struct CBag {
    CItem* At(uint32_t slot) const { return slot < slots.size() ? slots[slot] : nullptr; }

    uint32_t id = 0;
    BagType type = kCarried;
    uint32_t position = kBagPositions;
    CItem* item = nullptr;                // that stands for it
    ItCliInventory* inventory = nullptr;  // stays when it is taken off
    std::vector<CItem*> slots;
    std::vector<CItem*> spilled;  // their slots went when the bag shrank
    uint32_t used = 0;            // counts those too
};

}  // namespace ItemClient

struct ItCliInventory {
    using CItem = ItemClient::CItem;
    using WeaponSet = std::array<CItem*, 2>;

    CItem* Worn(uint32_t slot) const { return bags[kBagEquipment] ? bags[kBagEquipment]->At(slot) : nullptr; }
    bool IsActive(const CItem& worn) const;

    uint32_t owner = 0;
    bool isOthers = false;
    std::array<ItemClient::CBag*, kBagPositions + 1> bags = {};
    CItem* held = nullptr;  // in both hands, over what they have
    std::array<WeaponSet, kWeaponSets> weaponSets = {};
    uint32_t weaponSet = 0;
    uint32_t gold = 0, storedGold = 0;
    bool hasAskedForPvp = false;
    std::optional<std::vector<ItPvpPiece>> pvpEquipment;
};

struct ItCliFiles {
    std::unordered_set<uint32_t> requested;
    std::vector<uint32_t> waiting;  // items
    bool notifies = false;
};

struct ItCliMarket {
    struct Offer {
        uint32_t item, valueA, valueB, time;
    };
    struct List {
        std::vector<Offer> offers;
        uint32_t value;
    };
    std::vector<Offer> coming;
    std::array<std::optional<List>, 6> lists;
};

struct ItCliContext {
    ItCliContext();
    ~ItCliContext();

    std::unordered_map<uint32_t, ItemClient::CItem> items;
    std::unordered_map<uint32_t, ItemClient::CBag> bags;
    std::map<uint32_t, ItCliInventory> inventories;  // by owner
    ItCliInventory* own = nullptr;
    std::map<std::pair<uint32_t, uint32_t>, std::array<std::u16string, 4>> bookPages;  // by the kind of book and page
    ItCliFiles files;
    ItCliMarket market;
};
using ItCliState = ServiceState<ItCliContext, kPropItem>;

// Null: there is none.
inline ItemClient::CItem* ItCliFindItem(uint32_t id) { return ServiceFind(ItCliState::Get().items, id); }
inline ItemClient::CBag* ItCliFindBag(uint32_t id) { return ServiceFind(ItCliState::Get().bags, id); }
inline ItCliInventory* ItCliFindInventory(uint32_t owner) { return ServiceFind(ItCliState::Get().inventories, owner); }
inline const ItemClient::CBag* ItCliFindOwnBag(uint32_t position) {
    const ItCliInventory* own = ItCliState::Get().own;  // windows open before the server has sent it, and outlast it
    return own && position < own->bags.size() ? own->bags[position] : nullptr;
}
// For the program's own callers.
ItemClient::CItem& ItCliGetItem(uint32_t id);
ItCliInventory& ItCliGetInventory(uint32_t owner);
ItCliInventory& ItCliGetOwnInventory();

// Each topic joins the channel with its own messages.
void ItCliItemJoin();
void ItCliInvJoin();
void ItCliWorldJoin();
void ItCliMarketJoin();
void ItCliWindowsJoin();

void ItCliTakeFromAll(ItemClient::CItem& item);  // bags, hands and weapon sets; windows hear of it
void ItCliLeaveSlot(ItemClient::CItem& item);    // only its slot, and nobody hears of it

void ItCliWorldRegisterKind();
void ItCliEndReservation(ItemClient::CItem& item);

void ItCliRequestFiles(uint32_t item, std::span<const uint32_t> files);
void ItCliPrefetchComposite(uint32_t composite);

void ItCliMarketRemove(uint32_t item);
void ItCliMarketReset();
