// The windows for items that the player carries, stores, reads, takes apart or improves.
#include "Base/rtl/Log.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstChar.h"
#include "Engine/Frame/FrLayout.h"
#include "Settings/Pref.h"
#include "Ui/Game/Books/Bk.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Kit/UiDialogs.h"
#include "View/Marks/AvItem.h"

namespace {

// The salvage and the upgrade that the player has begun. They are kept here, because the server's answers name only
// some of the items.
GmItemPair s_salvage;
GmItemUpgrade s_upgrade;
uint32_t s_replacedUpgrade;  // set by each offer, before it is used

// Returns whether all these items exist. `optional` may also have zeros.
bool AreThere(std::initializer_list<uint32_t> items, std::span<const uint32_t> optional = {}) {
    if (std::ranges::all_of(items, ItCliItemExists) &&
        std::ranges::all_of(optional, [](uint32_t item) { return !item || ItCliItemExists(item); }))
        return true;
    LogPrintf(kLogProblem, "The server offers to work on items that aren't there.");
    return false;
}

void AskAbout(uint32_t item, GmChild box, TextId question) {
    const CodedString name = ItCliItemComposeText(item, kItTextsColored);
    const CodedString text = TextEncodeFormat(question, {{kCoded1, name ? name : TextEncodeId(kTextUnknown)}});
    UiDialogDelayKeys(GmViewAsk(box, text, kDlgMsgHasYesNo | kDlgMsgHasIcon1));
}

// Returns whether the server may have taken `item` from `stack`, and given it an id of its own. Doesn't compare
// ItItemInfo::key, which may not have arrived yet.
bool MayBeFromStack(uint32_t item, uint32_t stack) {
    const ItItemInfo &taken = ItCliItemGetInfo(item), &whole = ItCliItemGetInfo(stack);
    const bool isAlike = taken.file == whole.file && taken.type == whole.type;
    const bool isAnotherItem = !(whole.flags & kItemStacks) && ItCliItemIsInBag(item);  // such as a second sword
    return isAlike && !isAnotherItem;
}

void OnSalvageOffered(const ItChoices& offer) {
    constexpr TextId kTextNothingToWin = 2516, kTextIsPrecious = 31618, kTextIsUnidentified = 44178;
    if (!AreThere({offer.item, s_salvage.item, s_salvage.tool}, offer.choices)) return;
    // Drops a late offer for an earlier item. The answer names no item, so the server would salvage the latest one.
    if (offer.item != s_salvage.item && !MayBeFromStack(offer.item, s_salvage.item)) return;
    const uint32_t flags = ItCliItemGetInfo(offer.item).flags;
    const bool isPrecious = flags & (kItemRare | kItemUncommon), hasUpgrades = flags & kItemHasUpgrades;
    // The server has taken `offer.item` from the stack on which the player used the kit.
    const InvSalvage salvage = {offer.item, offer.choices, s_salvage.item, s_salvage.tool};
    if (!InvGivesMaterials(offer.item) && !hasUpgrades) {
        CommCliShowCodedText(kChatError, TextEncodeId(kTextNothingToWin));
        ItCliSalvageCancel();
    } else if (ItCliItemGetKitKind(s_salvage.tool) == kInvKitPlain) {
        if (isPrecious)  // this kit would leave only materials
            AskAbout(offer.item, kGmSalvageQuestion, kTextIsPrecious);
        else
            ItCliSalvageMaterials();
    } else if (flags & kItemUnidentified) {
        AskAbout(offer.item, kGmUnidentifiedQuestion, kTextIsUnidentified);
    } else if (isPrecious || hasUpgrades) {
        GmViewOpenWindow(kGmSalvage, &salvage);
    } else {
        ItCliSalvageMaterials();
    }
}

void BeginUpgrade(const GmItemUpgrade& upgrade) {
    s_upgrade = upgrade;
    ItCliUpgradeBegin(ItCliItemGetOwner(upgrade.target), upgrade.target);
}

void OnUpgradeOffered(const ItChoices& offer) {
    if (!AreThere({s_upgrade.target, s_upgrade.upgrade})) return;
    // The server lists the upgrade that would be lost. If there is none, the item itself takes its place.
    const auto listed = std::ranges::find_if(offer.choices, [](uint32_t item) { return item != 0; });
    s_replacedUpgrade = listed != offer.choices.end() ? *listed : offer.item;
    ItCliUpgradeApply(s_upgrade.kind, s_upgrade.upgrade);
}

void OnUpgradeOpened() {
    const InvUpgrade upgrade = {s_upgrade.target, s_upgrade.upgrade, s_replacedUpgrade};
    if (AreThere({upgrade.item, upgrade.upgrade, upgrade.replaced})) GmViewOpenWindow(kGmUpgrade, &upgrade);
}

constexpr uint32_t kBagKeyCount = kInvEquipmentPack;  // the equipment pack is the first bag without a key
void OpenBag(uint32_t position) {
    if (const HFrame inventory = GmViewOpenWindow(kGmInventory)) InventoryOpenBag(inventory, position);
}

// Shows beginners where their first item has gone.
void OpenBagForFirstItem(const AvItemTaken& taken) {
    constexpr uint32_t kShowsFirstItem = 48;
    if (!PrefGetFlag(kShowsFirstItem) || !ItCliItemExists(taken.item)) return;
    const uint32_t type = ItCliItemGetInfo(taken.item).type;
    if (type == kItemTypeBundle || type == kItemTypeGold) return;  // bundles and gold don't go into a bag
    if (MsCliGetMapRegionKind() == kRegionOfBeginners) OpenBag(0);
    PrefSetFlag(kShowsFirstItem, false);
}

void OnStorageOffered(const ChCliStorageOpening& opening) {
    if (ItCliInventoryExists() && ItCliInventoryGetStorageBagCount()) GmViewOpenWindow(kGmAccountStorage, &opening);
}

void OnBookOpened(const ItBookOpened& opened) {
    if (!BkIsBook(opened.book)) return LogPrintf(kLogProblem, "The server opens a book that is none.");
    GmViewCloseNpcWindows();
    if (!GmViewGet(kGmBook)) {
        GmViewAddChild(kGmBook, BkMainProc, kFrTopLevel, 0, u"Book");
        GmViewPlaceChildren(u"GmView-Book");
    }
    BkOpen(GmViewGet(kGmBook), opened);
}

template <void (*kFunction)()>
void Call(const FrNotify&) {
    kFunction();
}

}  // namespace

extern const GmTopic kGmInventoryTopic = {
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmInventory, InventoryProc, u"Inventory", kGmFixed, kGmRemembered, kTextNone, kCmdInventory,
             kGmEntryInventory, kGmPrefInventory},
            {kGmAccountStorage, InvAccountProc, u"InvAccount", kGmFixed, kGmPassing, 795, kCmdNone, kGmEntryNone,
             kGmPrefAccountStorage},
            {kGmAllBags, InvAggregateProc, u"InvAggregate", kGmFixed, kGmRemembered, 843, kCmdAllBags, kGmEntryAllBags,
             kGmPrefAllBags},
            {kGmAuxiliaryBag, InvAuxiliaryProc, u"InvAuxiliary", kGmFixed, kGmDocked, 802, kCmdNone, kGmEntryNone,
             kGmPrefAuxiliaryBag},
            {kGmEquipSets, InvEquipSetProc, u"InvEquipSet", kGmFixed, kGmPassing, 1161},
            {kGmUpgrade, InvUpgradeProc, u"InvUpgrade", kGmFixed, kGmModal, 39909, kCmdNone, kGmEntryNone,
             kGmPrefUpgrade},
            {kGmSalvage, SalvageProc, u"Salvage", kGmFixed, kGmModal, 38526, kCmdNone, kGmEntryNone, kGmPrefSalvage},
        },
    // The inventory handles the bags' keys itself while it is open. Maps that give skills also give equipment, so the
    // player's own bags stay closed there.
    .commands = {{{kCmdBag, kBagKeyCount},
                  kGmPlaying,
                  [](GmKey key) {
                      if (!GmViewGet(kGmInventory) && !MsCliMapGivesSkills()) OpenBag(key.index);
                  }}},
    .children =
        {
            {kGmInventory, kInventoryWantsBags, [](const FrNotify&) { GmViewCloseWindow(kGmAllBags); }},
            {kGmInventory, kInventoryAsksForBags,
             [](const FrNotify& notify) { FrameData<uint32_t>(notify.data) = GmViewGet(kGmAllBags) != 0; }},
            {kGmInventory, kInventoryWantsEquipSets, [](const FrNotify&) { GmViewToggleWindow(kGmEquipSets); }},
            {kGmInventory, kInventoryWantsItemCreation, [](const FrNotify&) { GmViewToggleWindow(kGmItemCreation); }},
            {kGmAllBags, kFrNotifyCreated, [](const FrNotify&) { GmViewSend(kGmInventory, InventoryYieldBags); }},
            {kGmAllBags, kFrNotifyDestroyed, [](const FrNotify&) { GmViewSend(kGmInventory, InventoryRestoreBag); }},
            {kGmSalvageQuestion, kDlgMsgYes, Call<ItCliSalvageMaterials>},
            // For an unidentified item, the server salvages the materials when it gets this answer.
            {kGmUnidentifiedQuestion, kDlgMsgYes, Call<ItCliSalvageFinish>},
            {kGmSalvageQuestion, kDlgMsgNo, Call<ItCliSalvageCancel>},
            {kGmUnidentifiedQuestion, kDlgMsgNo, Call<ItCliSalvageCancel>},
        },
    .notices =
        {
            GmOn(kChCliOpenStorage, OnStorageOffered),
            GmOn(kBookOpened, OnBookOpened),
            GmOn(kAvItemTaken, OpenBagForFirstItem),
            GmOn(kGmSalvageChanged, [](const GmItemPair& salvage) { s_salvage = salvage; }),
            GmOn(kSalvageOffered, OnSalvageOffered),
            GmOn(kSalvagedMaterials, ItCliSalvageFinish),
            GmOn(kSalvagedUpgrade, ItCliSalvageFinish),
            GmClosesOn(kSalvageClosed, kGmSalvage),
            GmOn(kGmUpgradeItem, BeginUpgrade),
            GmOn(kUpgradeOffered, OnUpgradeOffered),
            GmOn(kUpgradeReplaceAsked, OnUpgradeOpened),
            GmClosesOn(kUpgradeClosed, kGmUpgrade),
        },
    .prepare =
        [] {
            s_salvage = {};
            s_upgrade = {};
        },
    .begin =
        [] {
            if (MsCliGetInstanceType() == kInstanceTown && ItCliInventoryExists() &&
                ItCliInventoryGetBagId(kBagUnclaimed))
                GmViewOpenWindow(kGmAuxiliaryBag);
        },
};
