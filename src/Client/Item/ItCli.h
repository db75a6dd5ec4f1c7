// The items that the server has told of, and who has them. An inventory has bags in 16 positions and one for what is
// worn; an item lies in a slot of a bag, on the ground (as an agent), or nowhere, as those of a merchant's list.
//
//     for (uint32_t item : ItCliInventoryBagQuery(position))
//         if (item) Show(ItCliItemGetInfo(item), ItCliItemGetTextsDefault(item, kItTextsAll));
//     ItCliItemMove(item, position, slot);  // only asks: kItemPlaced tells that it has happened
//
// It is fatal to name an item or an owner that isn't there, unless a line says otherwise. An item's details, its name
// and modifiers, may come later than the item: until then it has the defaults and no texts. ItCliNotices.h has what the
// windows hear.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "Client/Item/ItCliNotices.h"
#include "Client/Item/ItemName.h"
#include "Const/ConstItem.h"

void ItCliRegister();
bool ItCliIsConsistent();  // items, bags and inventories agree about each other, as they always should

// Items.
struct ItItemInfo {
    uint32_t file = 0;  // of its model, or the number of its composite
    uint32_t type = 0;
    uint32_t tint = 0;  // these two are for ConstItemColorGet
    uint32_t dye = 0;
    uint32_t value = 0;
    uint32_t flags = 0;  // ItemFlags
    uint32_t key = 0;    // the same for all items of one model
    uint32_t quantity = 1;
};
bool ItCliItemExists(uint32_t item);
const ItItemInfo& ItCliItemGetInfo(uint32_t item);
uint32_t ItCliItemGetQuantity(uint32_t item);
uint32_t ItCliItemGetFlags(uint32_t item);
uint32_t ItCliItemGetRecipe(uint32_t item);  // its recipe, or kRecipeNone
uint32_t ItCliItemGetConstItemByte(uint32_t item);
uint32_t ItCliItemGetProfession(uint32_t item);  // the profession that it is for; kConstProfessions: any
bool ItCliItemHasCustomText(uint32_t item);
bool ItCliItemIsPlain(uint32_t item);
bool ItCliUpgradeFits(uint32_t target, uint32_t upgrade);
// These two take any number. An item answers one of them, by kItemAltKey.
std::optional<uint32_t> ItCliItemGetCollectionKey(uint32_t item);
std::optional<uint32_t> ItCliItemGetCollectionKeyAlt(uint32_t item);

// Where it is, and where it can be worn.
enum BagPosition : uint32_t {
    kBagsCarried = 5,  // the positions before this one
    kBagMaterials = 5,
    kBagUnclaimed = 6,  // those after it are the storage
    kBagPositions = 16,
    kBagEquipment = kBagPositions,  // of an item: it is in no position
    kBagAny = 0xFFFFFFFF,           // in requests: the first with room
};
constexpr bool IsCarriedBag(uint32_t position) { return position < kBagsCarried; }
bool ItCliItemIsInBag(uint32_t item);  // or is one that is carried
uint32_t ItCliItemGetBagIndex(uint32_t item);
uint32_t ItCliItemGetSlot(uint32_t item);
EquipSlot ItCliItemGetEquipSlot(uint32_t item);
uint32_t ItCliItemGetWeaponSetMask(uint32_t item);
uint32_t ItCliItemGetOwner(uint32_t item);  // its owner, or 0; takes any number
struct ItBagInfo {
    uint32_t position = kBagPositions, used = 0;
};
ItBagInfo ItCliItemGetBagInfo(uint32_t item);  // of the bag that it is
bool ItCliItemHasClass(uint32_t item);         // it can be put on
uint32_t ItCliItemGetClassMask(uint32_t item);
EquipSlot ItCliItemTypeGetClass(uint32_t type);

// What its modifiers say; the defaults are the numbers for "none".
uint32_t ItCliItemGetDamageKind(uint32_t item);  // its kind of damage
std::optional<uint32_t> ItCliItemGetDyes(uint32_t item);
uint32_t ItCliItemGetMaterialKind(uint32_t item);  // its kind of material
uint32_t ItCliItemGetGrip(uint32_t item);
uint32_t ItCliItemGetFittedType(uint32_t item);  // the type that an upgrade fits
uint32_t ItCliItemGetKitKind(uint32_t item);     // its kind of kit
uint32_t ItCliItemGetModifier614(uint32_t item);
uint32_t ItCliItemGetBookKind(uint32_t item);   // its kind of book
uint32_t ItCliItemGetBookPages(uint32_t item);  // the book's pages that are filled, as bits
uint32_t ItCliItemGetPvpItemId(uint32_t item);
struct ItBookPage {  // any may be null
    CodedString title, emptyTitle, text, description;
};
std::optional<ItBookPage> ItCliItemGetStrings(uint32_t book, uint32_t page);

// Texts, by ItTextFlags. Quantity 0 is the item's own; the level is its owner's, or 0 for the range over all levels.
struct ItTexts {
    CodedString name, description;  // may be null
};
ItTexts ItCliItemGetTexts(uint32_t item, uint32_t flags, uint32_t quantity, uint32_t level);
ItTexts ItCliItemGetTextsDefault(uint32_t item, uint32_t flags, uint32_t quantity = 0);
CodedString ItCliItemComposeText(uint32_t item, uint32_t flags, uint32_t quantity = 0);  // its name
CodedString ItCliItemGetDescription(uint32_t item, uint32_t flags, uint32_t level);
CodedString ItCliItemKindGetName(uint32_t kind);
CodedString ItCliFormatGold(uint32_t amount, bool isShort);

// Equipment for fights between players, by the rows of its tables.
ItTexts ItCliPvpItemGetTexts(uint32_t pvpItem, uint32_t flags);
ItTexts ItCliPvpUpgradeGetTexts(uint32_t upgrade, uint32_t flags, std::span<const uint32_t> modifiers);
struct ItRequirement {
    uint32_t attribute = kAttributeNone, rank = 0;
    bool isOfItem = false;  // else only of one of its properties
};
ItRequirement ItCliPvpItemGetRequirement(uint32_t pvpItem);
struct ItPvpPiece {
    uint32_t slot, pvpItem;
    std::vector<uint32_t> upgrades;
    uint32_t dye;
};
void ItCliPvpEquipmentRequest(uint32_t owner);                        // ends with kItemPvpEquipmentArrived
bool ItCliPvpEquipmentHas(uint32_t owner);                            // takes any owner
const std::vector<ItPvpPiece>* ItCliPvpEquipmentGet(uint32_t owner);  // null: it hasn't arrived

// The player's own inventory. A position without a bag gives 0, or nothing.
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
uint32_t ItCliFindItemByKey(uint32_t key, uint32_t after = 0);    // in the carried bags

// Anybody's.
bool ItCliOwnerExists(uint32_t owner);
bool ItCliHasInventory(uint32_t owner);
std::vector<uint32_t> ItCliInventoryGetItemIds(uint32_t owner, size_t most = SIZE_MAX);  // carried, then worn
uint32_t ItCliGetEquippedItemId(uint32_t owner, uint32_t slot, bool* isActive = nullptr);

// Requests. Those with a result tell whether there was anything to ask for. None goes out about a bag or an inventory
// that the server has taken away.
bool ItCliItemMove(uint32_t item, uint32_t position, uint32_t slot);
bool ItCliItemMoveQuantity(uint32_t item, uint32_t quantity, uint32_t position, uint32_t slot);
void ItCliItemDestroy(uint32_t item);
void ItCliItemUse(uint32_t item);
void ItCliItemConsume(uint32_t item);  // provisions, scrolls, presents, books
void ItCliItemUseOnItem(uint32_t item, uint32_t target);
void ItCliItemApplyDyes(uint32_t item, std::span<const uint32_t> dyes);  // 1 to 4
void ItCliUseTome(uint32_t tome, uint32_t choice);
void ItCliGoldTransfer(uint32_t carried, uint32_t stored);

void ItCliBagEquip(uint32_t item, uint32_t position);
void ItCliBagUnequip(uint32_t item, uint32_t position, uint32_t slot);
void ItCliBagSwap(uint32_t positionA, uint32_t positionB);
void ItCliBagAcceptAll(uint32_t position);  // kBagUnclaimed

void ItCliBookAction(uint32_t book);
void ItCliBookPutItem(uint32_t book, uint32_t item, uint32_t page);
void ItCliBookTakeItem(uint32_t book, uint32_t page, uint32_t position, uint32_t slot);

void ItCliSalvageBegin(uint32_t kit, uint32_t owner, uint32_t item);
void ItCliSalvageMaterials();
void ItCliSalvageUpgrade(uint32_t which);
void ItCliSalvageFinish();
void ItCliSalvageCancel();

void ItCliUpgradeBegin(uint32_t owner, uint32_t item);
void ItCliUpgradeApply(uint32_t kind, uint32_t item);
void ItCliUpgradeEnd();
void ItCliEquipmentSetEnd();

void ItCliSendDyePreview(uint32_t slot, uint32_t dye);  // for a character that is being made
void ItCliRequestPvpItem(uint32_t owner, uint32_t pvpItem, std::span<const uint32_t> upgrades, uint32_t dye,
                         uint32_t slot, uint32_t option);
