#include "Ui/Game/Inventory/InvBag.h"

#include "Client/Item/ItCli.h"
#include "Client/Trade/TrdCli.h"
#include "Const/ConstColor.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Frame/FrLayout.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Inventory/Inv.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

bool IsOffered(uint32_t item) { return std::ranges::count(TrdCliGetOwnOffer().items, item, &TrdOffer::Item::id); }

// Turns the slot's item into a cursor, with which the player chooses what to use it on.
void Aim(HFrame slot, GmDragKind kind, uint32_t cursorFile, const GrColorChange& color = {}) {
    const Owned cursor(GrTextureLoad(FileIdToName(cursorFile), kGrTextureIsCursor | kGrTextureIsWritable |
                                                                   kGrTextureHasFullDetail | kGrTextureHasOneLevel));
    if (color != GrColorChange{}) GrTextureAdjustColor(cursor, color);
    InvSlotAim(slot, {kind, cursor});
}

void UseKit(HFrame slot, uint32_t kit) {
    switch (ItCliItemGetKitKind(kit)) {
        case kInvKitNone: return;
        case kInvKitIdentify: Aim(slot, kGmDragIdentifyKit, kArtCursorIdentify); break;
        case kInvKitExpert:
        case kInvKitPlain:
        case kInvKitPerfect: InvSlotAim(slot, {kGmDragSalvageKit, nullptr}); break;
        case kInvKitConsumed: ItCliItemUseFromBag(kit); break;
        default: Aim(slot, kGmDragIdentifyKit, kArtCursorKit); break;  // works like kInvKitIdentify
    }
    UiPlaySound(FileIdToName(kSoundKit));
}

void UseByType(HFrame slot, uint32_t item) {
    const ItItemInfo& info = ItCliItemGetInfo(item);
    switch (info.type) {
        case kItemTypeUpgrade: return Aim(slot, kGmDragUpgrade, kArtCursorUpgrade);
        case kItemTypeQuest: return Aim(slot, kGmDragQuestItem, kArtCursorQuestItem);
        case kItemTypeKit: return UseKit(slot, item);
        case kItemTypeDye: {
            GrColorChange color;
            if (!ConstItemColorIsDefault(info.dye, info.flags))
                color = ConstItemColorGet(info.dye, info.flags, info.tint);
            Aim(slot, kGmDragDye, kArtCursorDye, color);
            return UiPlaySound(FileIdToName(kSoundDye));
        }
        case kItemTypeProvision:
        case kItemTypeScroll:
        case kItemTypePresent:
        case kItemTypeCompanion:
        case kItemTypeBook: return ItCliItemUseFromBag(item);
    }
}

void Use(HFrame slot, uint32_t item) {
    const ItItemInfo& info = ItCliItemGetInfo(item);
    if (info.flags & kItemUsable) return UseByType(slot, item);
    if (ItCliItemTypeGetClass(info.type) != kEquipNone) {
        AgentId wearer = ChCliGetOwnAgentId();
        FrameBroadcast(kInvQueryShownAgent, wearer);  // may change it to a hero
        if (wearer) FrameBroadcast(kGmUseItem, {item, wearer});
    } else if (info.type == kItemTypeBag) {
        ItCliBagEquip(item, kBagAny);
    }
}

class InvBag : public UiWindow {
    static constexpr InvGrid kGrid = {.columns = 5, .cell = kInvSlotSize, .step = {41, 50}, .margin = 4};

    void OnCreate(UserWord position) override {
        m_position = uint32_t(position);
        FrameIgnoreMouse(Frame());
        FrameSubscribe(Frame(), kFrKeysChanged);
        MakeSlots();
        ShowTitle();

        Listen(kItemPlaced, [this](const ItSlot& placed) { OnSlotChanged(placed, placed.item); });
        Listen(kItemRemoved, [this](const ItSlot& removed) { OnSlotChanged(removed, 0); });
        Listen(kItemChanged, &InvBag::Refresh);
        Listen(kItemWeaponSetsChanged, [this](const ItWeaponSetMask& change) { Refresh(change.item); });
        Listen(kTrdItemOffered, [this](uint32_t item) { Lock(item, true); });
        Listen(kTrdItemReleased, [this](uint32_t item) { Lock(item, false); });
        Listen(kBagCompacted, [this](const ItBag& bag) {
            if (IsThis(bag.owner, bag.position)) MakeSlots();
        });
        Listen(kBagResized, [this](const ItBagResized& bag) {
            if (!IsThis(bag.owner, bag.position)) return;
            MakeSlots();
            FrameNotifyParent(Frame(), kInvBagResized);
        });
        // If another bag takes this one's place, the parent creates a new frame for it.
        Listen(kBagsSwapped, [this](const ItBagsSwapped& bags) {
            if (IsThis(bags.owner, bags.positionA) || IsThis(bags.owner, bags.positionB)) FrameDestroy(Frame());
        });
        // The storage's bags stay, because each of its tabs needs its page.
        Listen(kBagDetached, [this](const ItBag& bag) {
            if (IsCarriedBag(m_position) && IsThis(bag.owner, bag.position)) FrameDestroy(Frame());
        });
    }
    void OnCreated() override {
        if (!FrameGetStyle(Frame(), kInvBagIsBare)) FrameHandlerPush(Frame(), UiCtlTitledPanelProc, 0);
    }
    void OnKeyBindingsChanged() override { ShowTitle(); }
    void ShowTitle() const {
        if (m_position >= kBagsCarried) return;
        if (const uint32_t bag = ItCliInventoryGetBagItemId(m_position))
            if (const CodedString name = ItCliItemComposeText(bag, kItTextsCounted)) FrameSetTitle(Frame(), name);
        if (m_position < kInvEquipmentPack) FrameSetShortcutText(Frame(), GmCommandGetKeyName(kCmdBag + m_position));
    }

    bool IsThis(uint32_t owner, uint32_t position) const { return InvIsOwn(owner) && position == m_position; }
    HFrame Slot(size_t slot) const { return Get(int32_t(slot)); }

    void MakeSlots() {
        const size_t before = m_items.size();
        m_items = ItCliInventoryBagQuery(m_position);
        for (size_t slot = m_items.size(); slot < before; ++slot) FrameDestroy(Slot(slot));
        for (size_t slot = 0; slot < m_items.size(); ++slot) {
            if (slot >= before) FrameCreate(Frame(), 0, int32_t(slot), InvSlotProc);
            Show(slot);
        }
        Rearrange();
    }
    void Show(size_t slot) const {
        const uint32_t item = m_items[slot];
        uint32_t state = kInvTakesSpareBags | kInvTakesItems | kInvNeverSwapsWorn | kInvShowsQuantity;
        if (item && ItCliItemGetWeaponSetMask(item)) state |= kInvIsInWeaponSet;
        InvSlotSetItem(Slot(slot), item);
        InvSlotSetState(Slot(slot), state);
        if (IsOffered(item)) InvSlotSetLocked(Slot(slot), true);
    }
    void OnSlotChanged(const ItSlot& place, uint32_t item) {
        if (!IsThis(place.owner, place.position) || place.slot >= m_items.size()) return;
        m_items[place.slot] = item;
        Show(place.slot);
    }
    size_t Find(uint32_t item) const { return size_t(std::ranges::find(m_items, item) - m_items.begin()); }
    void Refresh(uint32_t item) {
        if (Find(item) < m_items.size()) Show(Find(item));
        if (m_position < kBagsCarried && item == ItCliInventoryGetBagItemId(m_position)) ShowTitle();
    }
    void Lock(uint32_t item, bool isLocked) const {
        if (Find(item) < m_items.size()) InvSlotSetLocked(Slot(Find(item)), isLocked);
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == InvBagTake) InvRequestMove(InvBagTake.Read(data), m_position, GmItemMovement::kFirstFreeSlot);
        return false;
    }
    void OnChildNotify(const FrNotify& notify) override {
        const auto slot = uint32_t(notify.childId);
        switch (notify.code) {
            case kInvSlotGotItem: return InvRequestMove(FrameData<InvDropped>(notify.data), m_position, slot);
            case kInvSlotDragEnded: return FrameNotifyParent(Frame(), kInvBagDragEnded);
            case kInvSlotDoubleClicked:
                if (ItCliItemExists(m_items[slot]) && !IsOffered(m_items[slot])) Use(notify.child, m_items[slot]);
                return;
            case kInvSlotGotPage: {
                const auto& taken = FrameData<GmBookPageDrag>(notify.data);
                if (ItCliItemExists(taken.book)) ItCliBookTakeItem(taken.book, taken.page, m_position, slot);
            }
        }
    }

    void OnPaint(const FrPaint& paint) override { InvDrawBagBorder(Frame(), paint); }
    void OnArrange(const FrArrange& arrange) override {
        for (uint32_t slot = 0; slot < m_items.size(); ++slot)
            FrameSetRect(Slot(slot), kGrid.Place(slot, arrange.height), kGrid.cell);
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = kGrid.Size(m_items.size()); }

    uint32_t m_position;
    std::vector<uint32_t> m_items;
};

class InvAggregate : public UiStackWindow {
    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        // Creates new frames only in the next update, because the old ones get these notices as well, and may destroy
        // themselves.
        const auto outdate = [this] { FrameSubscribe(Frame(), kFrUpdate); };
        Listen(kBagAttached, outdate);
        Listen(kBagsSwapped, outdate);
        Listen(kBagDetached, outdate);
        OnUpdate({});
    }
    void OnUpdate(const FrUpdate&) override {
        FrameUnsubscribe(Frame(), kFrUpdate);
        for (uint32_t position = 0; position < kInvEquipmentPack; ++position)
            if (ItCliInventoryGetBagId(position) && !Get(int32_t(position)))
                FrameCreate(Frame(), kUiStacked, int32_t(position), InvBagProc, position);
        Rearrange();
    }
    void StackChildren(UiStack& stack) const override {
        for (int32_t position = 0; position < int32_t(kInvEquipmentPack); ++position) {
            if (Get(position) && stack.neededSize.y > 0) stack.Gap(kMarginsTop, 4);
            stack.Place(Get(position), kUiCenteredLine);
        }
    }
};

// The items in kBagUnclaimed.
class InvAux : public UiWindow {
    static constexpr InvGrid kGrid = {.columns = 4, .cell = kInvSlotSize, .step = {41, 50}, .margin = 0};
    enum Child { kAcceptAll, kFirstSlot };

    void OnCreate(UserWord) override {
        constexpr TextId kTextAcceptAll = 803;
        m_items = ItCliInventoryBagQuery(kBagUnclaimed);
        for (size_t i = 0; i < m_items.size(); ++i) {
            const HFrame slot = FrameCreate(Frame(), 0, kFirstSlot + int32_t(i), InvSlotProc);
            InvSlotSetItem(slot, m_items[i]);
            InvSlotSetState(slot, kInvShowsQuantity);
        }
        FrameCreate(Frame(), kUiBtnHasFace, kAcceptAll, UiCtlBtnProc, UserWord(TextEncodeId(kTextAcceptAll)),
                    u"AcceptAll");
        FrameSetForm(Frame(), u"Inventory-Aux");
        Listen(kItemRemoved, [this](const ItSlot& removed) {
            if (!InvIsOwn(removed.owner) || removed.position != kBagUnclaimed || removed.slot >= m_items.size()) return;
            m_items[removed.slot] = 0;
            InvSlotSetItem(Get(kFirstSlot + int32_t(removed.slot)), 0);
            if (!HasItems()) FrameDestroy(Frame());
        });
    }
    bool HasItems() const { return std::ranges::any_of(m_items, std::identity()); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kAcceptAll && notify.code == kCtlBtnActivated && HasItems()) ItCliAcceptUnclaimedItems();
    }
    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kButtonHeight = 32, kGap = 8;
        *measure.wanted = {kGrid.step.x * float(kGrid.columns),
                           kGrid.step.y * float(kGrid.Rows(m_items.size())) + kGap + kButtonHeight};
    }
    void OnArrange(const FrArrange& arrange) override {
        for (uint32_t slot = 0; slot < m_items.size(); ++slot)
            FrameSetRect(Get(kFirstSlot + int32_t(slot)), kGrid.Place(slot, arrange.height), kGrid.cell);
    }

    std::vector<uint32_t> m_items;
};

}  // namespace

void InvDrawBagBorder(HFrame bag, const FrPaint& paint) {
    if (paint.Wants(kFrLayerImage)) UiDrawPatch(bag, paint.Client(), {kArtBagBorder}, kFrLayerImage);
}

UserWord InvBagProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<InvBag>(msg, data, result); }
UserWord InvAggregateProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvAggregate>(msg, data, result);
}
UserWord InvAuxiliaryProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvAux>(msg, data, result);
}
