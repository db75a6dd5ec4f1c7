// Trading, dropping, moving and dyeing items.
#include "Base/rtl/Time.h"
#include "Client/Account/Friend.h"
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Chat/Chat.h"
#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmSplit.h"
#include "Ui/Game/GmViewParts.h"
#include "Ui/Game/Looks/GmLooks.h"
#include "Ui/Game/Trade/GmTrade.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiSound.h"
#include "View/Agent/AvApi.h"

namespace {

enum : TextId { kTextTrade = 1094, kTextDropInTrade = 1111, kTextDropAfterTrade = 1112 };
constexpr GmSplitTexts kDropItems = {.prompt = 807, .ok = 806}, kDropGold = {.prompt = 809, .ok = 808},
                       kMoveItems = {.prompt = 32945, .ok = 32942};

// Trading.

// For this long after a trade, dropping an item needs a confirmation: swindlers ask their partners to drop things.
constexpr uint32_t kConfirmDropsForMs = 60'000;
uint32_t s_lastTradeMs;

void UpdateTradeButton(bool isTrading) {
    const AgentId target = AvSelectGetTarget();
    const bool isPartner =
        AvAgentIsPlayer(target) && target != ChCliGetOwnAgentId() && AvGetAllegiance(target) != kAllegianceHostile;
    GmViewSetChildHidden(kGmTradeButton, kGmHiddenForNow, isTrading || !isPartner);
}
void SetUpTradeButton(HFrame button) {
    CtlBtnSetText(button, TextEncodeId(kTextTrade));
    UpdateTradeButton(false);
}

void OpenBagsForTrade() {
    GmViewOpenWindow(kGmInventory);
    FrameActivate(GmViewGet(kGmTrade));  // in front of the inventory
    GmViewPlaceTradeAndBags();
    UpdateTradeButton(true);
}

void OpenTrade(const TrdOpened& opened) {
    constexpr uint32_t kSoundAsked = 134899;
    if (!ChCliPlayerGetAgentId(opened.partner)) {
        TrdCliCancel();  // an open trade would block the next one
        return;
    }
    if (const char16_t* name = ChCliPlayerGetName(opened.partner)) {
        const std::u16string nameWithoutTag = CtApiCopyUntilBracket(name);
        // The client doesn't know the partner's account, so the name stands in for it.
        FriendApiAdd(nameWithoutTag.c_str(), nameWithoutTag.c_str(), FriendType::kTradePartner);
    }
    GmViewOpenWindow(kGmTrade, &opened);
    if (!opened.partnerAsks) return OpenBagsForTrade();
    UiPlaySound(FileIdToName(kSoundAsked));
}

void RequestTrade(AgentId agent) {
    if (!AvAgentIsValid(agent)) return;
    // Also ends here if there is no trade and the agent is no player: both numbers are 0.
    if (GmViewSend(kGmTrade, GmTradeGetPartner) == AvGetAgentPlayerNumber(agent))
        return GmViewSend(kGmTrade, GmTradeView);
    if (GmViewGet(kGmTrade) && !TrdCliCancel()) return;  // the window stays as long as its trade does
    GmViewDestroy(kGmTrade);
    ChCliAskForTrade(agent);
}

// Dropping items, bags and gold on the ground.

// Most windows take no drops, and let them through to the view. But players who let go of an item over a window don't
// want it on the ground.
bool IsWindowUnderPointer() {
    HFrame frame = FrameFindUnderPointer();
    if (!frame || frame == GmViewFrame()) return false;
    while (frame && FrameGetParent(frame) != GmViewFrame()) frame = FrameGetParent(frame);
    const bool isOverhead = frame && FrameGetId(frame) >= kGmFloaters;  // such as a name
    return !isOverhead;
}
uint32_t AnswerGroundDrop(bool isDroppable) {
    const bool isPossible = MsCliGetInstanceType() == kInstanceField && !AvInCinematic() && !IsWindowUnderPointer();
    return isDroppable && isPossible ? kGmDropTakeOut : kGmDropRefused;
}
uint32_t AcceptItem(const FrameDragMsg& drag) {
    const uint32_t item = GmDragGetItem(drag);
    return AnswerGroundDrop(item && !(ItCliItemGetFlags(item) & kItemUntradable));
}
uint32_t AcceptBag(const FrameDragMsg& drag) {
    const uint32_t bag = GmDragGetItem(drag);
    return AnswerGroundDrop(bag && !ItCliItemGetBagInfo(bag).used);
}

void RequestGroundDrop(uint32_t item, uint32_t count) {
    if (ItCliItemExists(item)) ChCliDropItem(item, count);
}

void DropItemOnGround(const FrameDragMsg& drag) {
    const uint32_t item = GmDragGetItem(drag);
    if (ItCliItemGetQuantity(item) > 1) {
        GmItemSplitCreate(GmViewFrame(), kGmDropCount, item, kDropItems);
        return;
    }
    const bool isTrading = GmViewSend(kGmTrade, GmTradeIsViewed);
    if (!isTrading && TimeGetMs() - s_lastTradeMs >= kConfirmDropsForMs) return RequestGroundDrop(item, 1);
    const CodedString name = ItCliItemComposeText(item, kItTextsColored);
    const CodedString question = TextEncodeFormat(isTrading ? kTextDropInTrade : kTextDropAfterTrade,
                                                  {{kCoded1, name ? name : TextEncodeId(kTextUnknown)}});
    FrameSetUserData(GmViewAsk(kGmDropQuestion, question, kDlgMsgHasYesNo | kDlgMsgHasIcon0), item);
}

void DropGoldOnGround(const FrameDragMsg&) {
    if (GmGoldGetAvailable(kGmGoldCarried) < 2) return ChCliDropGold(1);  // no choice of amounts
    GmGoldSplitCreate(GmViewFrame(), kGmDropGold, kGmGoldCarried, kDropGold);
}

// Moving items between bags.
void MoveItem(const GmItemMovement& move) {
    if (!ItCliItemExists(move.item)) return;
    const uint32_t quantity = ItCliItemGetQuantity(move.item);
    const bool isWorn = ItCliItemGetEquipSlot(move.item) != kEquipNone;  // worn items only move as a whole stack
    if (move.isSplit && quantity > 1 && !isWorn)
        GmItemSplitSetTarget(GmItemSplitCreate(GmViewFrame(), kGmMoveCount, move.item, kMoveItems),
                             {move.bag, move.slot});
    else if (quantity)
        GmItemMove(move.item, quantity, move.bag, move.slot);
}

void MovePart(const FrNotify& notify) {
    const auto part = FrameData<GmItemCount>(notify.data);
    const GmSplitTarget target = GmItemSplitGetTarget(notify.child);
    if (ItCliItemExists(part.item)) GmItemMove(part.item, part.count, target.bag, target.slot);
}

}  // namespace

void GmViewPlaceTradeAndBags() {
    if (!GmViewGet(kGmTrade)) return;
    if (!GmViewSend(kGmTrade, GmTradeIsViewed)) return FrameSetForm(GmViewFrame(), u"GmView-Trade-Prompt");
    GmViewPlaceChildren(u"GmView-Trade");
}

extern const GmTopic kGmTradeTopic = {
    .hud =
        {
            // id, procedure, name, title, role, preference, options
            {kGmBundle, GmDropBundleProc, u"Bundle", 734, kGmPlaying, kGmPrefBundle,
             GmHudOptions{.sortKey = 2, .isRequired = true}},
            {kGmTradeButton, UiCtlBtnProc, u"BtnTrade", 39368, kGmPlaying, kGmPrefTradeButton,
             GmHudOptions{.style = kUiBtnHasFace, .setUp = SetUpTradeButton}},
        },
    .windows =
        {
            // id, procedure, name, flags, kind, title, command, start menu entry, preference
            {kGmDye, GmDyeProc, u"Dye", kGmSizable, kGmPassing, 56399, kCmdNone, kGmEntryNone, kGmPrefDye},
            {kGmTrade, GmTradeProc, u"DlgTrade", kGmFixed, kGmPassing, kTextNone, kCmdNone, kGmEntryNone, kGmPrefTrade},
        },
    .children =
        {
            {kGmTradeButton, kCtlBtnActivated,
             [](const FrNotify&) { FrameBroadcast(kGmRequestTrade, AvSelectGetTarget()); }},
            {kGmTrade, kFrNotifyDestroyed, [](const FrNotify&) { UpdateTradeButton(false); }},
            {kGmTrade, kGmTradeEnded, [](const FrNotify&) { s_lastTradeMs = TimeGetMs(); }},
            {kGmTrade, kGmTradeViewed, [](const FrNotify&) { OpenBagsForTrade(); }},
            {kGmDropQuestion, kDlgMsgYes,
             [](const FrNotify& box) { RequestGroundDrop(uint32_t(FrameGetUserData(box.child)), 1); }},
            {kGmDropGold, kGmSplitChosen, [](const FrNotify& gold) { ChCliDropGold(uint32_t(FrameValue(gold.data))); }},
            {kGmDropCount, kGmSplitChosen,
             [](const FrNotify& part) {
                 RequestGroundDrop(FrameData<GmItemCount>(part.data).item, FrameData<GmItemCount>(part.data).count);
             }},
            {kGmMoveCount, kGmSplitChosen, MovePart},
        },
    .drops =
        {
            {kGmDragCarriedGold, [](const FrameDragMsg&) { return AnswerGroundDrop(true); }, DropGoldOnGround},
            {kGmDragItem, AcceptItem, DropItemOnGround},
            {kGmDragBag, AcceptBag, DropItemOnGround},
            {kGmDragCartItem, [](const FrameDragMsg&) -> uint32_t { return kGmDropTakeOut; }},
        },
    .notices =
        {
            GmOn(kTrdOpened, OpenTrade),
            GmOn(kGmRequestTrade, RequestTrade),
            GmOn(kAvTargetChanged, [] { UpdateTradeButton(GmViewSend(kGmTrade, GmTradeIsViewed)); }),
            GmOn(kGmUseItem, [](const GmItemUsage& usage) { GmItemUse(usage.item, usage.agent); }),
            GmOn(kGmMoveItem, MoveItem),
            GmOpensOn(kGmDyeItem, kGmDye),
        },
    .prepare =
        [] {
            s_lastTradeMs = TimeGetMs() - kConfirmDropsForMs;  // as if the last trade were long ago
            TrdCliCancel();  // a trade that began before the view existed would block the next trade
        },
};
