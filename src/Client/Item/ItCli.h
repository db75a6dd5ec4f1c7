// The items that the server has described, and who has them. An inventory has 16 positions for bags, and one more bag
// for what is worn. An item is in a slot of a bag, on the ground (as an agent), or nowhere, like a merchant's offers.
//
//     for (uint32_t item : ItCliInventoryBagQuery(position))
//         if (item) Show(ItCliItemGetInfo(item), ItCliItemGetTextsDefault(item, kItTextsAll));
//     ItCliItemMove(item, position, slot);  // only a request: kItemPlaced reports that the item has moved
//
// It is fatal to pass an item or an owner that doesn't exist, unless a comment says otherwise. An item's details (its
// name and modifiers) may arrive after the item. Until then, the item has the default values and no texts.
// ItCliNotices.h has the notices for the windows.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "Client/Item/ItCliNotices.h"
#include "Client/Item/ItemName.h"
#include "Const/ConstItem.h"

void ItCliRegister();
bool ItCliIsConsistent();  // for tests: whether items, bags and inventories point to each other correctly

// Items.
struct ItItemInfo {
    uint32_t file = 0;  // its model, or the number of its composite
    uint32_t type = 0;
    uint32_t tint = 0;  // `tint` and `dye` are for ConstItemColorGet
    uint32_t dye = 0;
    uint32_t value = 0;  // of a single item, in gold
    uint32_t flags = 0;  // ItemFlags
    uint32_t key = 0;    // the same for all items of one model
    uint32_t quantity = 1;
};
bool ItCliItemExists(uint32_t item);
const ItItemInfo& ItCliItemGetInfo(uint32_t item);
uint32_t ItCliItemGetQuantity(uint32_t item);
uint32_t ItCliItemGetFlags(uint32_t item);
uint32_t ItCliItemGetRecipe(uint32_t item);         // or kRecipeNone
uint32_t ItCliItemGetConstItemByte(uint32_t item);  // arrives with the recipe
uint32_t ItCliItemGetProfession(uint32_t item);     // the profession that it is for; kConstProfessions: any
bool ItCliItemHasCustomText(uint32_t item);
bool ItCliItemIsPlain(uint32_t item);  // a single item, not customised, and without kItemNotPlain
bool ItCliUpgradeFits(uint32_t target, uint32_t upgrade);
// Each item has only one of these two keys: the second if it has the flag kItemAltKey, otherwise the first. Both
// functions accept any item number.
std::optional<uint32_t> ItCliItemGetCollectionKey(uint32_t item);
std::optional<uint32_t> ItCliItemGetCollectionKeyAlt(uint32_t item);

// Where an item is, and where it can be worn.
enum BagPosition : uint32_t {
    kBagsCarried = 5,  // positions 0 to 4
    kBagMaterials = 5,
    kBagUnclaimed = 6,  // higher positions are the storage
    kBagPositions = 16,
    kBagEquipment = kBagPositions,  // for worn items; ItCliItemGetBagIndex also returns this for an item in no bag
    kBagAny = 0xFFFFFFFF,           // in requests: the first carried bag with room
};
constexpr bool IsCarriedBag(uint32_t position) { return position < kBagsCarried; }
bool ItCliItemIsInBag(uint32_t item);  // also true for a bag in use
uint32_t ItCliItemGetBagIndex(uint32_t item);
uint32_t ItCliItemGetSlot(uint32_t item);
EquipSlot ItCliItemGetEquipSlot(uint32_t item);
uint32_t ItCliItemGetWeaponSetMask(uint32_t item);
uint32_t ItCliItemGetOwner(uint32_t item);  // 0: none; accepts any number
struct ItBagInfo {
    uint32_t position = kBagPositions;  // kBagPositions: the item isn't a bag in use
    uint32_t used = 0;                  // the number of items in the bag
};
ItBagInfo ItCliItemGetBagInfo(uint32_t item);
// An item's class is the slot in which items of its type are worn.
bool ItCliItemHasClass(uint32_t item);          // whether it can be put on
uint32_t ItCliItemGetClassMask(uint32_t item);  // 1 << class, or 0
EquipSlot ItCliItemTypeGetClass(uint32_t type);

// What an item's modifiers say. Without the modifier, these return the number for "none".
uint32_t ItCliItemGetDamageKind(uint32_t item);
std::optional<uint32_t> ItCliItemGetDyes(uint32_t item);  // 4 bits each
uint32_t ItCliItemGetMaterialKind(uint32_t item);
uint32_t ItCliItemGetGrip(uint32_t item);        // for bundles; not 0: the bundle is held like a hammer
uint32_t ItCliItemGetFittedType(uint32_t item);  // the type of item that an upgrade fits
uint32_t ItCliItemGetKitKind(uint32_t item);
uint32_t ItCliItemGetModifier614(uint32_t item);
uint32_t ItCliItemGetBookKind(uint32_t item);
uint32_t ItCliItemGetBookPages(uint32_t item);  // the filled pages, as bits
uint32_t ItCliItemGetPvpItemId(uint32_t item);
struct ItBookPage {  // a text that the page lacks is null
    CodedString title, emptyTitle, text, description;
};
std::optional<ItBookPage> ItCliItemGetStrings(uint32_t book, uint32_t page);

// Texts, with the parts that ItTextFlags lists. A `quantity` of 0 stands for the item's own quantity. `level` is the
// level of the item's owner; 0 gives the range over all levels, as ItCliItemGetTextsDefault does.
struct ItTexts {
    CodedString name, description;  // may be null
};
ItTexts ItCliItemGetTexts(uint32_t item, uint32_t flags, uint32_t quantity, uint32_t level);
ItTexts ItCliItemGetTextsDefault(uint32_t item, uint32_t flags, uint32_t quantity = 0);
CodedString ItCliItemComposeText(uint32_t item, uint32_t flags = 0, uint32_t quantity = 0);  // only the name
CodedString ItCliItemGetDescription(uint32_t item, uint32_t flags, uint32_t level);
CodedString ItCliItemKindGetName(uint32_t kind);
CodedString ItCliFormatGold(uint32_t amount, bool omitsAnd = false);

// Equipment for PvP. `pvpItem` and `upgrade` are rows of the tables in ConstItem.h.
ItTexts ItCliPvpItemGetTexts(uint32_t pvpItem, uint32_t flags);
ItTexts ItCliPvpUpgradeGetTexts(uint32_t upgrade, uint32_t flags, std::span<const uint32_t> modifiers);
struct ItRequirement {
    uint32_t attribute = kAttributeNone, rank = 0;
    bool isOfItem = false;  // true: the item itself requires the rank; false: only one of its properties does
};
ItRequirement ItCliPvpItemGetRequirement(uint32_t pvpItem);
struct ItPvpPiece {
    uint32_t slot, pvpItem;
    std::vector<uint32_t> upgrades;
    uint32_t dye;
};
void ItCliPvpEquipmentRequest(uint32_t owner);                        // ends with kItemPvpEquipmentArrived
bool ItCliPvpEquipmentHas(uint32_t owner);                            // accepts any owner
const std::vector<ItPvpPiece>* ItCliPvpEquipmentGet(uint32_t owner);  // null: it hasn't arrived

// The player's inventory. For a position without a bag, the result is 0 or empty.
constexpr uint32_t kWeaponSets = 4;
bool ItCliInventoryExists();
uint32_t ItCliInventoryGetOwner();
uint32_t ItCliInventoryGetGold();
uint32_t ItCliInventoryGetStorageGold();
uint32_t ItCliInventoryGetStorageBagCount();
uint32_t ItCliInventoryGetWeaponSet();
std::array<uint32_t, 2> ItCliInventoryGetWeaponSetItems(uint32_t set);  // main hand, off hand
uint32_t ItCliInventoryGetBagId(uint32_t position);
uint32_t ItCliInventoryGetBagItemId(uint32_t position);
uint32_t ItCliInventoryGetBagUsed(uint32_t position);
uint32_t ItCliInventoryGetBagSlots(uint32_t position);
std::vector<uint32_t> ItCliInventoryBagQuery(uint32_t position);  // the item of each slot, or 0
// Returns the next item with this key in the carried bags, or 0. The search begins after the item `after`, if given.
uint32_t ItCliFindItemByKey(uint32_t key, uint32_t after = 0);

// Anybody's inventory. The first two functions are the same: the server has sent this owner's inventory.
bool ItCliOwnerExists(uint32_t owner);
bool ItCliHasInventory(uint32_t owner);
std::vector<uint32_t> ItCliInventoryGetItemIds(uint32_t owner, size_t most = SIZE_MAX);   // carried, then worn
uint32_t ItCliGetEquippedItemId(uint32_t owner, uint32_t slot, bool* isInUse = nullptr);  // see ItEquipped

// Requests. Those with a result return whether there was anything to ask for. Nothing is sent about a bag or an
// inventory that the server has removed.
bool ItCliItemMove(uint32_t item, uint32_t position, uint32_t slot);
bool ItCliItemMoveQuantity(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot);
void ItCliItemDestroy(uint32_t item);
void ItCliItemUse(uint32_t item);
void ItCliItemUseFromBag(uint32_t item);  // provisions, scrolls, presents, books
void ItCliItemUseOnItem(uint32_t item, uint32_t target);
void ItCliItemApplyDyes(uint32_t item, std::span<const uint32_t> dyes);  // 1 to 4 dyes
void ItCliUseTome(uint32_t tome, uint32_t skill);
void ItCliGoldTransfer(uint32_t carried, uint32_t stored);  // the amounts after the transfer

void ItCliBagEquip(uint32_t item, uint32_t position);
void ItCliBagUnequip(uint32_t item, uint32_t position, uint32_t slot);
void ItCliBagSwap(uint32_t positionA, uint32_t positionB);
void ItCliAcceptUnclaimedItems();  // everything in kBagUnclaimed

void ItCliBookAction(uint32_t book);  // the player has clicked the button in the book
void ItCliBookPutItem(uint32_t book, uint32_t item, uint32_t page);
void ItCliBookTakeItem(uint32_t book, uint32_t page, uint32_t position, uint32_t slot);

void ItCliSalvageBegin(uint32_t kit, uint32_t owner, uint32_t item);
void ItCliSalvageMaterials();
void ItCliSalvageUpgrade(uint32_t which);  // its index in ItChoices::choices
void ItCliSalvageFinish();
void ItCliSalvageCancel();

// The server answers ItCliUpgradeBegin with kUpgradeOffered. It answers ItCliUpgradeApply with kUpgradeReplaceAsked if
// the item would lose another upgrade.
void ItCliUpgradeBegin(uint32_t owner, uint32_t target);
void ItCliUpgradeApply(uint32_t kind, uint32_t upgrade);  // `kind` 0: a prefix, 1: a suffix, 2: an inscription
void ItCliUpgradeCancel();   // when the player closes the question whether to replace an upgrade
void ItCliUpgradeConfirm();  // when the player answers it with yes

void ItCliSendDyePreview(uint32_t slot, uint32_t dye);  // while a character is being created
// `option` is only passed on to the server.
void ItCliRequestPvpItem(uint32_t owner, uint32_t pvpItem, std::span<const uint32_t> upgrades, uint32_t dye,
                         uint32_t slot, uint32_t option);
