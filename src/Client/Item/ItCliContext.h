// The state of the item client, and the functions that its files share. Items, bags and inventories point to each
// other. For each of the three, there is one function that frees it, after removing all pointers to it.
#pragma once

#include <map>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "Client/Agent/AgTimer.h"
#include "Client/Agent/Agent.h"
#include "Client/Item/ItCli.h"
#include "Client/Item/ItMsg.h"
#include "Client/Service.h"

struct ItCliInventory;

namespace ItemClient {

struct CBag;
struct CItem;

// Runs while an item is reserved for one player. After that, anybody may pick it up.
struct ItemTimer final : AgTimerEntry {
    ItemTimer(CItem& itsItem, AgentId itsOwner);
    void OnDue() override;

    CItem& item;
    AgentId owner;
};

struct CItem {
    struct Details {
        std::u16string baseName;
        std::vector<uint32_t> modifiers;
        ItemWording wording;  // composed with kItTextsAll
    };

    ItemFacts Facts() const;  // only for an item with details
    std::optional<ItemModifier> FindModifier(uint32_t modifier) const;

    uint32_t id = 0;
    ItItemInfo info;
    uint32_t recipe = kRecipeNone, recipeByte = 0;  // see ItCliItemGetConstItemByte
    uint32_t profession = kConstProfessions;
    uint32_t extraValue = 0;
    std::optional<std::u16string> customText;
    std::optional<Details> details;
    bool hasLostDetails = false;  // windows are waiting for the new details

    CBag* holder = nullptr;  // the bag that contains it, even if that bag has been taken off
    uint32_t slot = 0;
    CBag* standsFor = nullptr;  // the bag in use that this item represents
    bool isInBag = false;       // false once OnBagDetached has detached its bag; true for a bag in use
    uint32_t weaponSets = 0;    // the sets that contain it, as bits

    AgentId agent = 0;  // while it is on the ground
    std::unique_ptr<ItemTimer> reservation;
};

enum BagType : uint32_t { kCarried = 1, kEquipment, kUnclaimed, kStorage, kMaterials };

struct CBag {
    CItem* At(uint32_t slot) const { return slot < slots.size() ? slots[slot] : nullptr; }

    uint32_t id = 0;
    BagType type = kCarried;
    uint32_t position = kBagPositions;
    CItem* item = nullptr;                // the item that represents the bag
    ItCliInventory* inventory = nullptr;  // stays set when the bag is taken off
    std::vector<CItem*> slots;
    std::vector<CItem*> spilled;  // their slots disappeared when the bag shrank
    uint32_t used = 0;            // the number of items, including `spilled`
};

}  // namespace ItemClient

struct ItCliInventory {
    using CItem = ItemClient::CItem;
    using WeaponSet = std::array<CItem*, 2>;  // by kEquipMainHand and kEquipOffHand

    CItem* Worn(uint32_t slot) const { return bags[kBagEquipment] ? bags[kBagEquipment]->At(slot) : nullptr; }
    bool IsInUse(const CItem& worn) const;  // false for a weapon while another item takes up both hands

    uint32_t owner = 0;
    bool isOthers = false;  // not the player's own
    std::array<ItemClient::CBag*, kBagPositions + 1> bags = {};
    CItem* held = nullptr;  // held in both hands, instead of the weapons
    std::array<WeaponSet, kWeaponSets> weaponSets = {};
    uint32_t weaponSet = 0;
    uint32_t gold = 0, storedGold = 0;
    bool hasAskedForPvp = false;
    std::optional<std::vector<ItPvpPiece>> pvpEquipment;
};

struct ItCliFiles {
    std::unordered_set<uint32_t> requested;
    std::vector<uint32_t> waiting;  // items whose files are on the way
    bool notifies = false;          // whether the windows are told when files have arrived
};

// Lists of items on offer, with the values of the server's messages.
struct ItCliMarket {
    struct Offer {
        uint32_t item, valueA, valueB;
        uint32_t time;  // when the item was offered, as TimeGetSeconds counts
    };
    struct List {
        std::vector<Offer> offers;
        uint32_t value;
    };
    std::vector<Offer> arriving;  // for the list whose number hasn't arrived yet
    std::array<std::optional<List>, 6> lists;
};

struct ItCliContext {
    ItCliContext();
    ~ItCliContext();

    std::unordered_map<uint32_t, ItemClient::CItem> items;
    std::unordered_map<uint32_t, ItemClient::CBag> bags;
    std::map<uint32_t, ItCliInventory> inventories;  // by owner
    ItCliInventory* own = nullptr;
    // The texts of each ItBookPage, by the kind of book and the page.
    std::map<std::pair<uint32_t, uint32_t>, std::array<std::u16string, 4>> bookPages;
    ItCliFiles files;
    ItCliMarket market;
};
using ItCliState = ServiceState<ItCliContext, kPropItem>;

// These return null if there is no such item, bag or inventory.
inline ItemClient::CItem* ItCliFindItem(uint32_t id) { return ServiceFind(ItCliState::Get().items, id); }
inline ItemClient::CBag* ItCliFindBag(uint32_t id) { return ServiceFind(ItCliState::Get().bags, id); }
inline ItCliInventory* ItCliFindInventory(uint32_t owner) { return ServiceFind(ItCliState::Get().inventories, owner); }
inline const ItemClient::CBag* ItCliFindOwnBag(uint32_t position) {
    // Without an inventory, the result is null: windows open before it arrives, and stay open after its removal.
    const ItCliInventory* own = ItCliState::Get().own;
    return own && position < own->bags.size() ? own->bags[position] : nullptr;
}
// These are fatal if there is no such item or inventory.
ItemClient::CItem& ItCliGetItem(uint32_t id);
ItCliInventory& ItCliGetInventory(uint32_t owner);
ItCliInventory& ItCliGetOwnInventory();

// Each of these registers the messages of one file.
void ItCliItemRegister();
void ItCliInvRegister();
void ItCliWorldRegister();
void ItCliMarketRegister();
void ItCliRequestsRegister();

void ItCliTakeFromAll(ItemClient::CItem& item);  // removes it from bags, hands and weapon sets; notifies the windows
void ItCliLeaveSlot(ItemClient::CItem& item);    // removes it only from its slot, and notifies nobody

void ItCliWorldRegisterKind();
void ItCliEndPickUpReservation(ItemClient::CItem& item);

void ItCliRequestFiles(uint32_t item, std::span<const uint32_t> files);
void ItCliPrefetchComposite(uint32_t composite);

void ItCliMarketRemove(uint32_t item);
void ItCliMarketReset();
