// Which drops a cell accepts, and other rules of the inventory.
#include "Client/Item/ItCli.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Game/Inventory/InvSlot.h"

namespace {

uint32_t Flags(uint32_t item) { return ItCliItemGetInfo(item).flags; }
uint32_t Type(uint32_t item) { return ItCliItemGetInfo(item).type; }
// Returns kBagPositions if there is no item, or if it isn't a bag in use.
uint32_t PositionIfBag(uint32_t item) { return item ? ItCliItemGetBagInfo(item).position : kBagPositions; }

// The equipment pack holds only what can be worn.
GmDropAnswer AnswerPut(const InvSlotFacts& slot, uint32_t item) {
    return PositionIfBag(slot.item) == kInvEquipmentPack && !ItCliItemHasClass(item) ? kGmDropRefused : kGmDropPut;
}

GmDropAnswer AnswerSalvage(uint32_t target, uint32_t kit) {
    constexpr uint32_t kNeverSalvaged[] = {kItemTypeBag, kItemTypeProvision, kItemTypeKey, kItemTypeKit,
                                           kItemTypeScroll};
    const uint32_t flags = Flags(target), kitKind = ItCliItemGetKitKind(kit);
    const bool isUpgrade = ItCliItemGetFittedType(target) != kItemTypeNone;
    if (flags & kItemPvp || std::ranges::count(kNeverSalvaged, Type(target)) || isUpgrade) return kGmDropRefused;
    const bool givesMaterials = InvGivesMaterials(target) && kitKind != kInvKitPerfect;
    const bool hasKnownUpgrades = flags & kItemHasUpgrades && !(flags & kItemUnidentified);
    if (!givesMaterials && !hasKnownUpgrades) return kGmDropRefused;
    // Uncommon and rare items open the salvage window even if they have no upgrades.
    const bool opensWindow = !givesMaterials || flags & (kItemHasUpgrades | kItemRare | kItemUncommon);
    return kitKind != kInvKitPlain && opensWindow ? kGmDropSalvageUpgrade : kGmDropSalvageMaterials;
}

GmDropAnswer AnswerTool(uint32_t target, uint32_t kind, uint32_t tool) {
    switch (kind) {
        case kGmDragUpgrade: {
            const bool hasRoom = !(Flags(tool) & kItemInscription) || Flags(target) & kItemInscribable;
            return hasRoom && ItCliUpgradeFits(target, tool) ? kGmDropUpgrade : kGmDropRefused;
        }
        case kGmDragDye: {
            const bool isOwn = InvIsOwn(ItCliItemGetOwner(target));
            return isOwn && !(Flags(target) & kItemTakesNoDye) && Type(target) != kItemTypeDye ? kGmDropDye
                                                                                               : kGmDropRefused;
        }
        case kGmDragIdentifyKit: return kGmDropIdentify;
        default: return AnswerSalvage(target, tool);
    }
}

}  // namespace

GmDropAnswer InvSlotAnswer(const InvSlotFacts& slot, uint32_t dragKind, uint32_t dragged) {
    if (dragKind == kGmDragPage) return slot.item ? kGmDropRefused : kGmDropPut;
    if (!dragged) return kGmDropRefused;

    // Even if a bag in use refuses the drop, it opens when the drag rests over it.
    const bool hasBagInUse = PositionIfBag(slot.item) != kBagPositions;
    const GmDropAnswer otherwise = hasBagInUse ? kGmDropOpenBag : kGmDropRefused;
    switch (dragKind) {
        case kGmDragItem: {
            if (ItCliItemGetClassMask(dragged) & slot.classes && !slot.isLocked) return kGmDropEquip;
            const bool swapsWorn = slot.item && ItCliItemGetEquipSlot(dragged) != kEquipNone;
            if (!(slot.state & kInvTakesItems) || dragged == slot.item) return otherwise;
            return swapsWorn && slot.state & kInvNeverSwapsWorn ? otherwise : AnswerPut(slot, dragged);
        }
        case kGmDragBag: {
            const uint32_t needed = PositionIfBag(dragged) == kBagPositions ? kInvTakesSpareBags : kInvTakesBagsInUse;
            return dragged != slot.item && slot.state & needed ? AnswerPut(slot, dragged) : otherwise;
        }
        case kGmDragUpgrade:
        case kGmDragDye:
        case kGmDragIdentifyKit:
        case kGmDragSalvageKit:
            if (hasBagInUse || !slot.item || dragged == slot.item) return otherwise;
            return AnswerTool(slot.item, dragKind, dragged);
        default: return kGmDropRefused;
    }
}

bool InvSlotHoldsUsualBag(const InvSlotFacts& slot) {
    return ItCliItemExists(slot.item) && PositionIfBag(slot.item) < kInvEquipmentPack;
}

bool InvGivesMaterials(uint32_t item) {
    return ItCliItemGetRecipe(item) != kRecipeNone && !(Flags(item) & (kItemUntradable | kItemGivesNoMaterials));
}

bool InvIsOwn(uint32_t owner) { return ItCliInventoryExists() && owner == ItCliInventoryGetOwner(); }

InvDropped InvGetDropped(const FrameDragMsg& drag) { return {GmDragGetItem(drag), (drag.modifiers & kEvtShift) != 0}; }

void InvRequestMove(InvDropped dropped, uint32_t position, uint32_t slot) {
    if (dropped.item)
        FrameBroadcast(kGmMoveItem,
                       {dropped.item, position, slot, dropped.isSplit && ItCliItemGetQuantity(dropped.item) > 1});
}
