// The windows' requests to the server, and the answers that only the windows need.

#include "Client/Item/ItCliContext.h"
#include "Const/ConstColor.h"

using namespace ItemClient;
using namespace MsgTable;

namespace {

template <const auto& Notice>
void OnChoices(uint32_t owner, uint32_t item, std::span<const uint32_t> choices) {
    ItChoices record = {owner, item};
    std::ranges::copy(choices, record.choices.begin());
    FrameBroadcast(Notice, record);
}

void OnTome(uint32_t tome, uint32_t profession, uint32_t isElite) {
    if (GameMsgRequire(ItCliItemExists(tome) && profession < kConstProfessions))
        FrameBroadcast(kTomeOpened, {tome, profession, isElite});
}

void OnRefused(uint32_t what, uint32_t value) {
    constexpr uint32_t kWeaponSet = 3;
    if (what == kWeaponSet) FrameBroadcast(kWeaponSetRefused, {0, value});
}

constexpr MsgRecvDef kReceives[] = {
    R<311, GameMsgToNotice<kBookClosed>, U32>,
    R<312, GameMsgToNotice<kBookOpened>, U32, U32>,
    R<317, OnRefused, U8, U32>,
    R<342, OnTome, U32, U8, U8>,
    R<357, OnChoices<kSalvageOffered>, U16, U32, U32s<3>>,
    R<358, GameMsgToNotice<kSalvageClosed>>,
    R<359, GameMsgToNotice<kSalvageAcknowledged>>,
    R<360, GameMsgToNotice<kSalvagedMaterials>>,
    R<361, GameMsgToNotice<kSalvagedUpgrade>, U8>,
    R<363, GameMsgToNotice<kUpgradeReplaceAsked>, U8, U32>,
    R<364, OnChoices<kUpgradeOffered>, U16, U32, U32s<3>>,
    R<365, GameMsgToNotice<kUpgradeClosed>>,
    R<366, GameMsgToNotice<kUpgradeAcknowledged>>,
    R<367, GameMsgToNotice<kUpgradeDone>, U8>,
};

// Returns `item`. It is fatal if there is no such item.
uint32_t Required(uint32_t item) { return ItCliGetItem(item).id; }

// Compares with `!=`, because `used` may be larger than the number of slots in a bag that has shrunk. Whether there is
// room is then up to the server.
const CBag* FindCarriedBagWithRoom() {
    for (uint32_t position = 0; position < kBagsCarried; ++position)
        if (const CBag* bag = ItCliFindOwnBag(position); bag && bag->used != bag->slots.size()) return bag;
    return nullptr;
}

// Finds the bag that an item would move to. Null: there is none, or the item is already in that slot.
const CBag* FindTarget(uint32_t id, uint32_t position, uint32_t slot) {
    const CBag* target = position == kBagAny ? FindCarriedBagWithRoom() : ItCliFindOwnBag(position);
    if (!target) return nullptr;
    const CItem& item = ItCliGetItem(id);
    return item.holder == target && item.slot == slot ? nullptr : target;
}

}  // namespace

void ItCliRequestsRegister() { GameMsgJoin({}, kReceives); }

bool ItCliItemMove(uint32_t item, uint32_t position, uint32_t slot) {
    const CBag* target = FindTarget(item, position, slot);
    if (target) ItMsgSend<kItSendMove>(item, target->id, slot);
    return target;
}

bool ItCliItemMoveQuantity(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot) {
    const CBag* target = FindTarget(item, position, slot);
    if (!target || quantity > ItCliItemGetQuantity(item)) return false;
    ItMsgSend<kItSendSplit>(item, quantity, target->id, slot);
    return true;
}

void ItCliItemDestroy(uint32_t item) { ItMsgSend<kItSendDestroy>(Required(item)); }
void ItCliItemUse(uint32_t item) { ItMsgSend<kItSendUse>(Required(item)); }
void ItCliItemUseFromBag(uint32_t item) { ItMsgSend<kItSendUseFromBag>(Required(item)); }
void ItCliItemUseOnItem(uint32_t item, uint32_t target) { ItMsgSend<kItSendUseOn>(Required(item), Required(target)); }
void ItCliUseTome(uint32_t tome, uint32_t skill) { ItMsgSend<kItSendTome>(Required(tome), skill); }
void ItCliGoldTransfer(uint32_t carried, uint32_t stored) { ItMsgSend<kItSendGold>(carried, stored); }

void ItCliItemApplyDyes(uint32_t item, std::span<const uint32_t> dyes) {
    EdCheck(!dyes.empty() && dyes.size() <= 4 && std::ranges::all_of(dyes, ItCliItemExists));
    ItMsgSend<kItSendDye>(Required(item), dyes);
}

// The next two messages count positions and slots from 1. kBagAny wraps to 0, which stands for any.

void ItCliBagEquip(uint32_t item, uint32_t position) {
    EdCheck(ItCliGetItem(item).info.type == kItemTypeBag);
    if (!ItCliGetItem(item).standsFor) ItMsgSend<kItSendEquipBag>(item, position + 1);  // not while the bag is in use
}

void ItCliBagUnequip(uint32_t item, uint32_t position, uint32_t slot) {
    EdCheck(ItCliGetItem(item).info.type == kItemTypeBag && ItCliGetItem(item).standsFor);
    ItMsgSend<kItSendUnequipBag>(item, ItCliInventoryGetBagId(position), slot + 1);
}

void ItCliBagSwap(uint32_t positionA, uint32_t positionB) {
    EdCheck(positionB != kBagAny);
    if (ItCliFindOwnBag(positionA)) ItMsgSend<kItSendSwapBags>(positionA, positionB);
}

void ItCliAcceptUnclaimedItems() {
    if (const CBag* bag = ItCliFindOwnBag(kBagUnclaimed)) ItMsgSend<kItSendAcceptAll>(bag->id);
}

void ItCliBookAction(uint32_t book) { ItMsgSend<kItSendBookAction>(Required(book)); }
void ItCliBookPutItem(uint32_t book, uint32_t item, uint32_t page) {
    ItMsgSend<kItSendBookPut>(Required(book), Required(item), page);
}

void ItCliBookTakeItem(uint32_t book, uint32_t page, uint32_t position, uint32_t slot) {
    constexpr uint32_t kMostPages = 18;
    EdCheck(ItCliItemExists(book) && page < kMostPages);
    const bool isAnywhere = position == kBagAny || position == kBagPositions;  // not the equipment, in this message
    if (const CBag* bag = ItCliFindOwnBag(position); bag || isAnywhere)
        ItMsgSend<kItSendBookTake>(book, page, isAnywhere ? 0 : bag->id, slot);
}

void ItCliSalvageBegin(uint32_t kit, uint32_t owner, uint32_t item) {
    if (ItCliOwnerExists(owner)) ItMsgSend<kItSendSalvage>(owner, Required(kit), Required(item));
}
void ItCliSalvageMaterials() { ItMsgSend<kItSendSalvageMaterials>(); }
void ItCliSalvageUpgrade(uint32_t which) { ItMsgSend<kItSendSalvageUpgrade>(which); }
void ItCliSalvageFinish() { ItMsgSend<kItSendSalvageFinish>(); }
void ItCliSalvageCancel() { ItMsgSend<kItSendSalvageCancel>(); }

void ItCliUpgradeBegin(uint32_t owner, uint32_t target) {
    if (ItCliOwnerExists(owner)) ItMsgSend<kItSendUpgrade>(owner, Required(target));
}
void ItCliUpgradeApply(uint32_t kind, uint32_t upgrade) { ItMsgSend<kItSendUpgradeApply>(kind, Required(upgrade)); }
void ItCliUpgradeCancel() { ItMsgSend<kItSendUpgradeCancel>(); }
void ItCliUpgradeConfirm() { ItMsgSend<kItSendUpgradeConfirm>(); }

void ItCliSendDyePreview(uint32_t slot, uint32_t dye) {
    EdCheck(slot < kEquipSlots && dye < kConstDyes);
    ItMsgSend<kItSendDyePreview>(slot, dye);
}

void ItCliPvpEquipmentRequest(uint32_t owner) {
    ItCliInventory& inventory = ItCliGetInventory(owner);
    inventory.hasAskedForPvp = true;
    inventory.pvpEquipment.reset();
    ItMsgSend<kItSendListPvp>(owner);
}

void ItCliRequestPvpItem(uint32_t owner, uint32_t pvpItem, std::span<const uint32_t> upgrades, uint32_t dye,
                         uint32_t slot, uint32_t option) {
    constexpr size_t kMostUpgrades = 3;  // although the message has room for four
    EdCheck(pvpItem < kConstPvpItems && upgrades.size() <= kMostUpgrades && slot <= kEquipNone);
    EdCheck(std::ranges::all_of(upgrades, Below<kConstPvpUpgrades, U32>::Accepts));
    const std::vector<uint16_t> sent(upgrades.begin(), upgrades.end());  // the message has 16 bits for each upgrade
    if (ItCliOwnerExists(owner)) ItMsgSend<kItSendOrderPvp>(owner, pvpItem, sent, dye, slot, option);
}
