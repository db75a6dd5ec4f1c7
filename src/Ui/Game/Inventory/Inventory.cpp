// The inventory's main window: equipment, the bar of bags with the trash, and one open bag.
#include "Client/Item/ItCli.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Frame/FrLayout.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Common/GmSelfOrHeroPicker.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

class InvTrash : public UiWindow {
    static constexpr uint32_t kAccepted = 4;  // not a GmDropAnswer, because only the trash gives this answer
    static constexpr int32_t kQuestion = 0;   // a child

    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        // While the question is open, the player may pick up more of the same kind.
        Listen(kItemChanged, [this](uint32_t item) {
            if (item == m_item && Get(kQuestion)) Ask();
        });
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiDrawPicture(Frame(), paint.Client(), {kArtTrash}, kFrLayerFace);
    }

    // A bag can be destroyed only when it is empty. The first bag can't be destroyed at all.
    static bool CanBeDestroyed(uint32_t item) {
        return ItCliItemExists(item) && ItCliItemGetBagInfo(item).position != 0 && !ItCliItemGetBagInfo(item).used;
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if ((drag.value == kGmDragItem || drag.value == kGmDragBag) && CanBeDestroyed(GmDragGetItem(drag)))
            *drag.result = kAccepted;
        return true;
    }
    void OnDrop(const FrameDragMsg& drag) override {
        m_item = GmDragGetItem(drag);
        if (m_item) Ask();
    }
    void Ask() const {
        constexpr TextId kTextDestroy = 793;
        const CodedString name = ItCliItemComposeText(m_item, kItTextsCounted);
        const CodedString question =
            TextEncodeFormat(kTextDestroy, {{kCoded1, name ? name : TextEncodeId(kTextUnknown)}});
        UiAsk(Frame(), kQuestion, question, kDlgMsgHasOk | kDlgMsgHasCancel | kDlgMsgHasIcon0);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kDlgMsgOk && CanBeDestroyed(m_item)) ItCliItemDestroy(m_item);
    }

    uint32_t m_item = 0;  // destroyed when the player confirms
};

// The bar of bags. A child's id is the position of its bag.
class InvBags : public UiWindow {
    void OnCreate(UserWord) override {
        constexpr const char16_t* kNames[kBagsCarried] = {u"Slot1", u"Slot2", u"Slot3", u"Slot4", u"Slot5"};
        FrameIgnoreMouse(Frame());
        for (uint32_t position = 0; position < kBagsCarried; ++position) {
            const HFrame slot = FrameCreate(Frame(), 0, int32_t(position), InvSlotProc, 0, kNames[position]);
            InvSlotSetState(slot, kInvTakesSpareBags | kInvTakesBagsInUse | kInvTakesItems);
            m_bags[position] = ItCliInventoryGetBagItemId(position);
        }
        FrameCreate(Frame(), 0, kBagsCarried, UiWindowProc<InvTrash>, 0, u"Trash");
        FrameSetForm(Frame(), u"Inventory-Bags");
        FrameSubscribe(Frame(), kFrKeysChanged);
        OnKeyBindingsChanged();
        Refresh();

        Listen(kBagAttached, [this](const ItBagAttached& bag) { Set(bag.owner, bag.position, bag.item); });
        Listen(kBagDetached, [this](const ItBag& bag) { Set(bag.owner, bag.position, 0); });
        Listen(kBagsSwapped, [this](const ItBagsSwapped& bags) {
            if (std::max(bags.positionA, bags.positionB) >= kBagsCarried) return;
            const uint32_t a = m_bags[bags.positionA], b = m_bags[bags.positionB];
            Set(bags.owner, bags.positionA, b);
            Set(bags.owner, bags.positionB, a);
        });
    }
    void OnKeyBindingsChanged() override {
        for (uint32_t position = 0; position < kInvEquipmentPack; ++position) {
            const OsKeyCode key = GmCommandGetKey(kCmdBag + position);
            InvSlotSetKey(Get(int32_t(position)), key < kKeyCount ? uint32_t(key) : 0);
        }
    }
    void Set(uint32_t owner, uint32_t position, uint32_t bag) {
        if (!InvIsOwn(owner) || position >= kBagsCarried) return;
        m_bags[position] = bag;
        Refresh();
    }
    void Refresh() const {
        constexpr InvPicture kPictures[kBagsCarried] = {kInvPictureBackpack, kInvPicturePouch, kInvPictureBag,
                                                        kInvPictureBag, kInvPicturePouch};
        for (uint32_t position = 0; position < kBagsCarried; ++position) {
            InvSlotSetItem(Get(int32_t(position)), m_bags[position]);
            InvSlotSetPicture(Get(int32_t(position)), position == m_open ? kInvPictureSelected : kPictures[position]);
        }
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == InvBagsMark && Assign(m_open, InvBagsMark.Read(data))) Refresh();
        return false;
    }

    void OnChildNotify(const FrNotify& notify) override {
        const auto position = uint32_t(notify.childId);
        if (notify.code == kInvSlotClicked) CtlNotify(Frame(), kInvBagsClicked, position);
        if (notify.code == kInvSlotHovered) CtlNotify(Frame(), kInvBagsHovered, position);
        if (notify.code == kInvSlotGotItem) Take(FrameData<InvDropped>(notify.data), position);
    }
    void Take(InvDropped dropped, uint32_t position) const {
        const uint32_t item = dropped.item;
        const ItBagInfo bag = ItCliItemGetBagInfo(item);
        const bool isBagInUse = bag.position != kBagPositions;
        if (isBagInUse) {
            const bool fitsIntoOther = !bag.used && m_bags[position];  // only an empty bag can lie in another bag
            if (fitsIntoOther)
                ItCliBagUnequip(item, position, kBagAny);  // here, kBagAny stands for any slot
            else
                ItCliBagSwap(bag.position, position);
        } else if (!m_bags[position]) {
            if (ItCliItemGetInfo(item).type == kItemTypeBag) ItCliBagEquip(item, position);
        } else if (const EquipSlot worn = ItCliItemGetEquipSlot(item); worn != kEquipNone) {
            if (const AgentId wearer = GmItemGetItemsAgent(ItCliItemGetOwner(item)))
                GmItemUnequip(wearer, worn, position, GmItemMovement::kFirstFreeSlot);
        } else {
            InvRequestMove(dropped, position, GmItemMovement::kFirstFreeSlot);
        }
    }

    std::array<uint32_t, kBagsCarried> m_bags;  // each bag's own item; 0: no bag
    uint32_t m_open = kBagPositions;
};

// The equipment, and below it one open bag. While another window shows the bags, only the equipment pack is open here.
class Inventory : public UiStackWindow {
    enum Child { kBagBar = 6, kEquipment, kRule, kRoster };  // a bag's id is its position
    static constexpr uint32_t kNoBag = kBagPositions;
    static constexpr float kBagGap = 8;

    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameCreate(Frame(), kUiStacked, kBagBar, InvBagsProc);
        FrameCreate(Frame(), kUiStacked, kEquipment, InvEquipmentProc);
        FrameCreate(Frame(), kUiStacked, kRule, UiCtlSeparatorProc);
        const HFrame roster = FrameCreate(Frame(), kUiStacked, kRoster, GmSelfOrHeroPickerProc);
        ShowAgent(GmSelfOrHeroPickerGetAgent(roster));
        if (AreBagsElsewhere())
            Yield();
        else
            Restore();
        for (uint32_t position = 0; position < kInvEquipmentPack; ++position)
            FrameKeyRegister(Frame(), kCmdBag + position, kFrKeyAnyModifiers);

        // The open bag's frame destroys itself when its bag is detached or swapped.
        Listen(kBagDetached, [this](const ItBag& bag) {
            if (InvIsOwn(bag.owner) && bag.position == m_open) SetOpen(kNoBag);
        });
        Listen(kBagsSwapped, [this](const ItBagsSwapped& bags) {
            if (InvIsOwn(bags.owner) && (bags.positionA == m_open || bags.positionB == m_open)) SetOpen(kNoBag);
        });
    }
    void ShowAgent(AgentId agent) const {
        constexpr TextId kTextInventory = 849, kTextOfAgent = 51772;
        const CodedString title = TextEncodeId(kTextInventory);
        InvEquipmentSetAgent(Get(kEquipment), agent);
        FrameSetTitle(
            Frame(),
            agent ? TextEncodeFormat(kTextOfAgent, {{kCoded1, title}, {kCoded2, GmTextAgentName(agent)}}) : title);
    }

    static bool HasBag(uint32_t position) { return position < kBagsCarried && ItCliInventoryGetBagItemId(position); }
    bool AreBagsElsewhere() const {
        uint32_t answer = 0;
        FrameNotifyParent(Frame(), kInventoryAsksForBags, &answer);
        return answer;
    }
    void SetOpen(uint32_t position) {
        m_open = position;
        InvBagsMark(Get(kBagBar), position);
        Rearrange();
    }
    void Toggle(uint32_t position) {
        DestroyChild(int32_t(m_open));
        if (position == m_open || !HasBag(position)) return SetOpen(kNoBag);
        SetOpen(position);
        if (const HFrame hidden = Get(int32_t(position)))
            FrameShow(hidden, true);
        else
            FrameCreate(Frame(), kUiStacked, int32_t(position), InvBagProc, position);
        // 0 stands for no bag. Closing a bag doesn't change this, so the bag opens again with the next window.
        PrefSetValue(kPrefInventoryBag, position + 1);
        CtlNotify(Frame(), kInventoryBagOpened, position);
    }
    void Open(uint32_t position) {
        if (position != m_open) Toggle(position);
    }
    void Restore() {
        if (const uint32_t remembered = PrefGetValue(kPrefInventoryBag)) Open(remembered - 1);
    }
    // Opens the equipment pack instead of the bag that the player chose. The player's choice stays saved.
    void Yield() {
        const uint32_t remembered = PrefGetValue(kPrefInventoryBag);
        Open(kInvEquipmentPack);
        PrefSetValue(kPrefInventoryBag, remembered);
    }
    void OpenForPlayer(uint32_t position) {
        if (position != kInvEquipmentPack) FrameNotifyParent(Frame(), kInventoryWantsBags);
        Open(position);
    }
    // Hides the open bag instead of destroying it, because the drag may have begun there.
    void OpenUnderDrag(uint32_t position) {
        if (position == m_open || !HasBag(position) || AreBagsElsewhere()) return;
        if (const HFrame open = Get(int32_t(m_open))) FrameShow(open, false);
        m_open = kNoBag;
        Toggle(position);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == InventoryYieldBags && m_open != kNoBag) Yield();  // if no bag is open, there is none to replace
        if (code == InventoryRestoreBag) Restore();
        if (code == InventoryOpenBag && !AreBagsElsewhere()) Open(InventoryOpenBag.Read(data));
        if (code == InventoryToggleBag && !AreBagsElsewhere()) Toggle(InventoryToggleBag.Read(data));
        return false;
    }
    void OnKeyDown(const FrameKeyMsg& key) override {
        if (key.code < kCmdBag || key.code >= kCmdBag + kInvEquipmentPack) return;
        const uint32_t position = key.code - kCmdBag;
        if (HasBag(position)) OpenForPlayer(position);
    }
    void OnChildNotify(const FrNotify& notify) override {
        const auto value = uint32_t(FrameValue(notify.data));
        switch (notify.childId) {
            case kRule: return;
            case kRoster:
                if (notify.code == kGmSelfOrHeroPicked) ShowAgent(value);
                return;
            case kBagBar:
                if (notify.code == kInvBagsClicked) OpenForPlayer(value);
                if (notify.code == kInvBagsHovered) OpenUnderDrag(value);
                return;
            case kEquipment:
                if (notify.code == kInvEquipSetsClicked) FrameNotifyParent(Frame(), kInventoryWantsEquipSets);
                if (notify.code == kInvItemCreationClicked) FrameNotifyParent(Frame(), kInventoryWantsItemCreation);
                return;
            default:
                if (notify.code == kInvBagResized) Rearrange();
                if (notify.code == kInvBagDragEnded) FrameSubscribe(Frame(), kFrUpdate);
        }
    }
    // Destroys the bags that OpenUnderDrag has hidden. This can't be done when the drag ends, because the bag itself
    // may have ended it by changing its slots.
    void OnUpdate(const FrUpdate&) override {
        FrameUnsubscribe(Frame(), kFrUpdate);
        for (uint32_t position = 0; position < kBagsCarried; ++position)
            if (position != m_open) DestroyChild(int32_t(position));
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        // The storage window, where the drag began, moves the gold.
        if (drag.value == kGmDragStoredGold) *drag.result = kGmDropTakeOut;
        return true;
    }

    void StackEquipment(UiStack& stack) const {
        const MarginsSize width = {kMarginsFixedWidth, FrameMeasure(Get(kEquipment), {0, 0}).x};
        stack.Place(Get(kRoster), kUiCenteredLine, width);
        stack.Gap(kMarginsTop, 2);
        stack.Place(Get(kRule), kUiCenteredLine, width);
        stack.Place(Get(kEquipment), kUiCenteredLine);
        stack.Gap(kMarginsTop, 5);
        stack.Place(Get(kBagBar), kUiCenteredLine);
    }
    void StackBelow(UiStack& stack) const {
        StackEquipment(stack);
        stack.Gap(kMarginsTop, kBagGap);
        stack.Place(Get(int32_t(m_open)), kUiCenteredLine);
    }
    // Returns false if the open bag would cover the bars along the lower edge of the screen.
    bool HasRoomBelow() const {
        constexpr float kReserved = 150;  // for the bars, and for some space above the window
        UiStack whole = UiStack::ForTightMeasuring(0);
        StackBelow(whole);
        const FrInsets around = FrameGetInsets(Frame());
        const float height = whole.neededSize.y + around.top + around.bottom;
        return height + kReserved <= FrameGetPlacement(Frame()).parentSize.y;
    }
    // The open bag is below the equipment, or beside it if there is no room.
    void StackChildren(UiStack& stack) const override {
        const HFrame bag = Get(int32_t(m_open));
        if (!bag || !FrameIsVisible(bag) || HasRoomBelow()) return StackBelow(stack);
        stack.PlaceBeside(bag, {}, kBagGap, [this](UiStack& beside) { StackEquipment(beside); });
    }

    uint32_t m_open = kNoBag;
};

}  // namespace

UserWord InvBagsProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<InvBags>(msg, data, result); }
UserWord InventoryProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Inventory>(msg, data, result);
}
