// The window of the account's storage: panes of items, and gold.
#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Item/ItCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlPage.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmGold.h"
#include "Ui/Game/Common/GmSplit.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr uint32_t kMaterialPane = 9, kFirstStorageBag = kBagUnclaimed + 1;
constexpr Vec2 kTabSize = {43, 32};

// Push this onto a pane's tab, with the number of the tab's picture as the flags. It draws the picture, and opens the
// pane if a dragged item rests on the tab.
UserWord InvAccountTabProc(const FrameMsg& msg, void* data, void* result) {
    static UiImages s_pictures(kArtStorageTabs, {32, 32}, {128, 128}, kMaterialPane + 1, kUiTintedLook);
    UiKeepImages(msg.code, s_pictures);
    const auto pane = [&] { return ~FrameGetId(msg.frame); };  // CtlPage.h explains the ids of tabs
    switch (msg.code) {
        case kFrQueryInsets: FrameData<FrInsets>(result) = {}; return 0;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = kTabSize; return 0;
        case CtlBtnDrawCaption: return 0;
        case kFrPaint:
            if (const FrPaint* paint = UiPaints(msg, data, kFrLayerImage)) {
                const float side = std::min(paint->width, paint->height), left = (paint->width - side) / 2;
                s_pictures.Draw(msg.frame, {left, 0, left + side, side}, uint8_t(msg.flags), kFrLayerImage);
            }
            break;
        case kFrQueryDrop: {
            const auto& drag = FrameData<FrameDragMsg>(data);
            const uint32_t item = drag.value == kGmDragItem ? GmDragGetItem(drag) : 0;
            const bool isForMaterials = pane() == int32_t(kMaterialPane);
            const auto isMaterial = [&] { return ItCliItemGetMaterialKind(item) != kConstMaterials; };
            if (item && (!isForMaterials || isMaterial())) *drag.result = kGmDropTakeOut;  // out of the bag
            return 0;
        }
        case kFrDropOver:
            FrameKillTimer(msg.frame, 0);
            if (data) FrameSetTimer(msg.frame, 0, 0.5f);  // the drag has arrived, not left
            return 0;
        case kFrTimer: CtlBtnActivate(msg.frame); return 0;
        case kFrDrop: {
            const InvDropped dropped = InvGetDropped(FrameData<FrameDragMsg>(data));
            FrameKillTimer(msg.frame, 0);
            if (dropped.isSplit) CtlBtnActivate(msg.frame);  // shows the pane while the player is asked how many
            InvBagTake(CtlPageGetPage(FrameGetParent(msg.frame), pane()), dropped);
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord InvAccountPagesProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, UiCtlPageProc);
    const UserWord answer = FrameDefaultProc(msg, data, result);
    if (msg.code == CtlPageGetMetrics) CtlPageGetMetrics.Answer(result).tabHeight = kTabSize.y;
    return answer;
}

class InvAccount : public UiStackWindow {
    enum Child { kPanes, kGold, kDeposit, kWithdraw, kDepositAmount, kWithdrawAmount };

    void OnCreate(UserWord record) override {
        constexpr TextId kTextDeposit = 796, kTextWithdraw = 799;
        const auto& opening = *reinterpret_cast<const ChCliStorageOpening*>(record);
        AddPanes(opening.hasMaterials, opening.hasExtraPane);
        FrameHandlerPush(FrameCreate(Frame(), kUiStacked | kGmGoldShowsStored, kGold, GmGoldProc), UiCtlImageBorderProc,
                         0);
        FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, kDeposit, UiCtlBtnProc, UserWord(TextEncodeId(kTextDeposit)));
        FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, kWithdraw, UiCtlBtnProc,
                    UserWord(TextEncodeId(kTextWithdraw)));
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        Listen(kGoldChanged, [this] { EnableButtons(); });
        Listen(kStoredGoldChanged, [this] { EnableButtons(); });
        EnableButtons();
    }

    void AddPanes(bool hasMaterials, bool hasExtraPane) const {
        constexpr TextId kTextStorage = 18434;
        // By InvPaneLook::picture.
        constexpr TextId kNames[] = {47760, 47761, 47762, 47763, 87534, 87535, 87536, 87537, 87538, 18435};
        constexpr uint32_t kFeaturePanes = 100;
        const HFrame panes = FrameCreate(Frame(), kUiStacked | kCtlPageWrapsTabs, kPanes, InvAccountPagesProc);
        const bool isAlone = !hasMaterials && ItCliInventoryGetStorageBagCount() == 1;
        const uint32_t paneCount = hasMaterials ? kMaterialPane + 1 : kMaterialPane;
        for (uint32_t pane = 0; pane < paneCount; ++pane) {
            const bool isForMaterials = pane == kMaterialPane;
            const InvPaneLook look = InvAccountGetPaneLook(pane, AcctCliFeatureGetAmount(kFeaturePanes), hasExtraPane);
            const uint32_t position = isForMaterials ? uint32_t(kBagMaterials) : kFirstStorageBag + pane;
            const bool hasBag = ItCliInventoryGetBagId(position);
            const FrameProc proc = !hasBag ? GmBlankProc : isForMaterials ? InvElementBagProc : InvBagProc;
            const HFrame page =
                CtlPageAddPage(panes, {nullptr, isAlone ? 0 : kInvBagIsBare, int32_t(pane), proc, position});
            if (isAlone) FrameSetTitle(page, TextEncodeId(kTextStorage));

            const HFrame tab = FrameGetChild(panes, ~int32_t(pane));
            FrameHandlerPush(tab, InvAccountTabProc, look.picture);
            UiSetTip(tab, TextEncodeId(kNames[look.picture]));
            FrameSetTooltipPlacement(tab, kFrTipLeft | kFrTipTop, kFrTipBottom | kFrTipRight);
            if (hasBag && look.isUsable) {
                FrameSetMouseFlags(tab, kFrTakesDrops, 0);
                if (pane == PrefGetValue(kPrefStorageBagPage)) CtlPageShow(panes, int32_t(pane));
            } else {
                CtlPageDisable(panes, int32_t(pane));
                FrameSetAlpha(tab, 0.5f);
            }
        }
    }

    void EnableButtons() const {
        FrameEnable(Get(kDeposit), GmGoldGetAvailable(kGmGoldDeposit));
        FrameEnable(Get(kWithdraw), GmGoldGetAvailable(kGmGoldWithdraw));
    }
    static void Transfer(GmGoldMode mode, uint32_t amount) {
        amount = std::min(amount, GmGoldGetAvailable(mode));
        if (!amount) return;
        const uint32_t carried = ItCliInventoryGetGold(), stored = ItCliInventoryGetStorageGold();
        if (mode == kGmGoldDeposit)
            ItCliGoldTransfer(carried - amount, stored + amount);
        else
            ItCliGoldTransfer(carried + amount, stored - amount);
    }
    void AskAmount(GmGoldMode mode) const {
        constexpr GmSplitTexts kDepositTexts = {.prompt = 797, .ok = 798}, kWithdrawTexts = {.prompt = 800, .ok = 801};
        if (GmGoldGetAvailable(mode) <= 1)
            Transfer(mode, 1);
        else if (mode == kGmGoldDeposit)
            GmGoldSplitCreate(Frame(), kDepositAmount, mode, kDepositTexts);
        else
            GmGoldSplitCreate(Frame(), kWithdrawAmount, mode, kWithdrawTexts);
    }

    void OnChildNotify(const FrNotify& notify) override {
        const auto value = uint32_t(FrameValue(notify.data));
        const auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        if (is(kPanes, kCtlPagePicked)) PrefSetValue(kPrefStorageBagPage, value);
        if (is(kDeposit, kCtlBtnActivated)) AskAmount(kGmGoldDeposit);
        if (is(kWithdraw, kCtlBtnActivated)) AskAmount(kGmGoldWithdraw);
        const bool wasGoldTaken = is(kGold, kGmGoldDragEnded) && *FrameData<FrameDragMsg>(notify.data).result;
        if (wasGoldTaken) AskAmount(kGmGoldWithdraw);
        if (is(kDepositAmount, kGmSplitChosen)) Transfer(kGmGoldDeposit, value);
        if (is(kWithdrawAmount, kGmSplitChosen)) Transfer(kGmGoldWithdraw, value);
    }
    // Accepts the character's gold, which is taken out of the inventory.
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if (drag.value == kGmDragCarriedGold && GmGoldGetAvailable(kGmGoldDeposit)) *drag.result = kGmDropTakeOut;
        return true;
    }
    void OnDrop(const FrameDragMsg&) override { AskAmount(kGmGoldDeposit); }

    void StackChildren(UiStack& stack) const override {
        constexpr float kWidth = 232, kGap = 4;
        const MarginsSize half = {kMarginsFixedWidth, (kWidth - kGap) / 2};
        stack.Place(Get(kPanes), kUiLeftLine, {kMarginsFixedWidth, kWidth});
        stack.Gap(kMarginsTop, kGap);
        stack.Place(Get(kGold), kUiLeftLine, UiFixed(kWidth, 24));
        stack.Gap(kMarginsTop, kGap);
        stack.PlaceBeside(Get(kDeposit), half, kGap,
                          [&](UiStack& beside) { beside.Place(Get(kWithdraw), kUiLeftLine, half); });
    }
};

}  // namespace

// The extra pane comes after those that the account owns, and always has the same picture.
InvPaneLook InvAccountGetPaneLook(uint32_t pane, uint32_t panesBought, bool hasExtraPane) {
    constexpr uint32_t kFreePanes = 4, kMostBought = 4, kExtraPicture = 8;
    const uint32_t owned = kFreePanes + std::min(panesBought, kMostBought);
    if (pane == kMaterialPane || pane < owned) return {pane, true};
    if (!hasExtraPane) return {pane, false};
    if (pane == owned) return {kExtraPicture, true};
    return {pane - 1, false};  // numbered without the extra pane
}

UserWord InvAccountProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvAccount>(msg, data, result);
}
