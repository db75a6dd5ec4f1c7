#include "Ui/Game/Inventory/InvSlot.h"

#include "Client/CharData.h"
#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Kit/UiSound.h"
#include "View/Composite/Cps.h"

namespace {

void Play(uint32_t sound) { UiPlaySound(FileIdToName(sound)); }

void ApplyUpgrade(uint32_t target, uint32_t upgrade) {
    constexpr uint32_t kWeapons[] = {kItemTypeAxe,   kItemTypeBow,     kItemTypeHammer, kItemTypeStaff,
                                     kItemTypeSword, kItemTypeDaggers, kItemTypeScythe, kItemTypeSpear};
    constexpr uint32_t kKinds[] = {kItemPrefixUpgrade, kItemSuffixUpgrade, kItemInscription};
    const uint32_t flags = ItCliItemGetInfo(upgrade).flags;
    const auto kind = uint32_t(std::ranges::find_if(kKinds, [=](uint32_t flag) { return flags & flag; }) - kKinds);
    const auto weapon = uint32_t(std::ranges::find(kWeapons, ItCliItemGetFittedType(upgrade)) - kWeapons);
    const bool hasOwnSound = weapon < std::size(kWeapons) && kind < 2;  // a weapon's prefix or suffix
    Play(hasOwnSound ? kSoundWeaponUpgrade + 2 * weapon + kind : kSoundUpgrade);
    FrameBroadcast(kGmUpgradeItem, {kind, target, upgrade});
}

// Dyes an item. If it can be worn, opens a window that shows the result first.
void ApplyDye(uint32_t target, uint32_t dye) {
    if (ItCliItemTypeGetClass(ItCliItemGetInfo(target).type) != kEquipNone)
        return FrameBroadcast(kGmDyeItem, {.item = target, .tool = dye});
    ItCliItemApplyDyes(target, {&dye, 1});
    Play(kSoundDye);
}

void Identify(uint32_t target, uint32_t kit) {
    ItCliItemUseOnItem(kit, target);
    Play(kSoundKit);
}

void Salvage(uint32_t target, uint32_t kit) {
    FrameBroadcast(kGmSalvageChanged, {.item = target, .tool = kit});
    ItCliSalvageBegin(kit, ItCliItemGetOwner(target), target);
    Play(kSoundSalvage);
}

class InvSlot : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = GmCtlItemImageProc; }

private:
    static constexpr uint32_t kHoverTimer = 0;
    // Loaded again after all slots have been destroyed, because the next character may have the other sex.
    static inline std::optional<UiImages> s_pictures;
    static inline uint32_t s_count = 0;

    void OnCreate(UserWord) override {
        if (!s_count++) s_pictures.emplace(InvSlotImagesForOwnSex()).Load();
        FrameSetMouseFlags(Frame(), kFrTakesLeft | kFrTakesHover | kFrTakesDrops, 0);
        Listen(kItemRemoved, [this](const ItSlot& removed) { LetGoOf(removed.item); });
        Listen(kItemUnequipped, [this](const ItUnequipped& removed) { LetGoOf(removed.item); });
        Listen(kUiItemIconChanged, [this](uint32_t item) {
            if (item == m_facts.item) FrameContentClear(Frame());
        });
    }
    void OnDestroy() override {
        if (!--s_count) s_pictures->Release();
    }
    void LetGoOf(uint32_t item) const {
        if (item == m_facts.item && m_isDragged) FrameDragCancel();
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case InvSlotAim: Aim(InvSlotAim.Read(data)); return true;
            case InvSlotSetKey: ItemImageMsgSetKey(Frame(), InvSlotSetKey.Read(data)); return true;
            case InvSlotSetClasses: m_facts.classes = InvSlotSetClasses.Read(data); return true;
            case InvSlotSetPicture: m_picture = InvSlotSetPicture.Read(data); break;
            case InvSlotSetState: m_facts.state = InvSlotSetState.Read(data); break;
            case InvSlotSetLocked: m_facts.isLocked = InvSlotSetLocked.Read(data); break;
            case InvSlotSetItem:
                if (InvSlotSetItem.Read(data) != m_facts.item) LetGoOf(m_facts.item);
                m_facts.item = InvSlotSetItem.Read(data);
                m_facts.isLocked = false;
                ItemImageMsgSetItem(Frame(), {m_facts.item});
                if (!m_isDragged) InvShowHand(Frame(), m_facts.item);
                break;
            default: return false;
        }
        UpdateLook();
        return true;
    }

    // How the cell looks.

    bool IsAway() const { return m_isDragged || m_facts.isLocked; }
    bool HasOwnBackground() const { return m_picture == kInvPictureSelected || m_picture == kInvPictureWorn; }

    void UpdateLook() const {
        constexpr std::pair<uint32_t, uint32_t> kFlags[] = {
            {kInvIsInWeaponSet, kItemImageHasMark},       {kInvIsMarked, kItemImageHasLargeMark},
            {kInvShowsQuantity, kItemImageShowsQuantity}, {kInvIsLit, kItemImageIsHovered},
            {kInvHasTipAtLeft, kItemImageHasTipAtLeft},
        };
        uint32_t flags = m_wouldAccept ? uint32_t(kItemImageIsHovered) : 0;
        for (const auto& [state, flag] : kFlags)
            if (m_facts.state & state) flags |= flag;
        if (IsAway())
            flags |= kItemImageIsRefused;  // only for its red background
        else if (m_facts.state & kInvIsUnusable)
            flags |= kItemImageFloats | kItemImageIsDropTarget;  // only for their look: no background, another border
        else if (HasOwnBackground())
            flags |= kItemImageHasNoBackground | kItemImageFloats;
        else if (!m_facts.item && m_picture != kInvPictureNone)
            flags |= kItemImageHasNoBackground;
        ItemImageMsgSetFlags(Frame(), flags);
        FrameContentClear(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerFace) || IsAway() || m_facts.state & kInvIsUnusable) return;
        if (HasOwnBackground() || m_picture == kInvPictureNone || !m_facts.item)
            s_pictures->Draw(Frame(), paint.Client(), m_picture, kFrLayerFace);
    }

    // Dragging the cell's item.

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton) return;
        if (mouse.isDoubleClick) {
            if (m_facts.item && m_facts.item == m_clicked) NotifyOf(kInvSlotDoubleClicked, mouse);
            return;
        }
        m_clicked = m_facts.item;
        m_dragDetector.Press(mouse);
    }
    void OnMouseOver(bool) override { m_clicked = 0; }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        if (m_facts.state & kInvHoldsFast || IsAway()) return;
        const bool hasBegun = m_dragDetector.BeginDragIfMoved(Frame(), mouse, m_facts.item);
        if (!hasBegun) return;
        m_isDragged = true;
        UpdateLook();
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton && m_dragDetector.Release()) NotifyOf(kInvSlotClicked, mouse);
    }
    void NotifyOf(InvSlotNotify code, const FrameMouseMsg& mouse) const {
        Vec2 point = FrameMapPoint(Frame(), {mouse.x, mouse.y}, FrameGetParent(Frame()));
        FrameNotifyParent(Frame(), code, &point);
    }

    void Aim(const InvAim& aim) {
        if (IsAway()) return;
        FrameDragBegin(Frame(), kEvtLeftButton, kFrDragUntilPress, aim.kind, &m_facts.item, sizeof m_facts.item);
        m_cursor.Reset(aim.cursor ? HandleDuplicate(aim.cursor) : nullptr);
        m_isDragged = true;
        UpdateLook();
    }
    void OnOwnDragMove(const FrameDragMsg& drag) override {
        if (drag.value == kGmDragItem || drag.value == kGmDragBag) return GmDragShowAnswer(Frame(), drag);
        uint32_t picture = kArtCursorAim;
        if (drag.value == kGmDragSalvageKit)
            picture = *drag.result == kGmDropOpenBag          ? kArtCursorOpenBag
                      : *drag.result == kGmDropSalvageUpgrade ? kArtCursorSalvageUpgrade
                                                              : kArtCursorSalvageMaterials;
        FrameSetCursorImage(Frame(), FileIdToName(picture), {});
        if (m_cursor) FrameAddCursorTexture(Frame(), m_cursor);
        if (!*drag.result) FrameAddCursorImage(Frame(), FileIdToName(kArtCursorRefuses));
    }
    void OnOwnDragEnd(const FrameDragMsg&) override {
        m_isDragged = false;
        m_cursor.Reset();
        UpdateLook();
        InvShowHand(Frame(), m_facts.item);
        FrameNotifyParent(Frame(), kInvSlotDragEnded);
    }

    // Things that are dragged over the cell.

    GmDropAnswer Answer(const FrameDragMsg& drag) const {
        if (m_facts.item && !ItCliItemExists(m_facts.item)) return kGmDropRefused;
        return InvSlotAnswer(m_facts, drag.value, GmDragGetItem(drag));
    }
    void SetWouldAccept(bool wouldAccept) {
        if (Assign(m_wouldAccept, wouldAccept)) UpdateLook();
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        *drag.result = Answer(drag);
        SetWouldAccept(*drag.result);
        // A bag refuses the page of a book, but opens for it.
        m_reportsRest = m_wouldAccept || (drag.value == kGmDragPage && InvSlotHoldsUsualBag(m_facts));
        return true;
    }
    void OnDropOver(bool isOver) override {
        FrameKillTimer(Frame(), kHoverTimer);
        if (isOver)
            FrameSetTimer(Frame(), kHoverTimer, 0.5f);
        else
            SetWouldAccept(false);
    }
    void OnTimer(const FrTimer&) override {
        if (m_reportsRest) CtlNotify(Frame(), kInvSlotHovered, m_facts.item);
    }
    void OnDrop(const FrameDragMsg& drag) override {
        InvDropped dropped = InvGetDropped(drag);
        const GmDropAnswer answer = Answer(drag);
        OnDropOver(false);  // removes the highlight
        switch (answer) {
            case kGmDropPut:
                if (const GmBookPageDrag* taken = GmDragAs<GmBookPageDrag>(drag)) {
                    GmBookPageDrag page = *taken;  // a copy, because notifications can't carry const data
                    return FrameNotifyParent(Frame(), kInvSlotGotPage, &page);
                }
                return FrameNotifyParent(Frame(), kInvSlotGotItem, &dropped);
            case kGmDropEquip:
                return FrameNotifyParent(Frame(), kInvSlotGotEquipment, FrameDataFromValue(dropped.item));
            case kGmDropUpgrade: return ApplyUpgrade(m_facts.item, dropped.item);
            case kGmDropDye: return ApplyDye(m_facts.item, dropped.item);
            case kGmDropIdentify: return Identify(m_facts.item, dropped.item);
            case kGmDropSalvageUpgrade:
            case kGmDropSalvageMaterials: return Salvage(m_facts.item, dropped.item);
            default: return;
        }
    }

    InvSlotFacts m_facts;
    InvPicture m_picture = kInvPictureNone;
    InvDragDetector m_dragDetector;
    // The item that got the first click of a double click. If that click used a tool on the item, or closed a window in
    // front of it, the second one must not use the item up. Reset when the pointer enters or leaves, which it doesn't
    // do during a double click.
    uint32_t m_clicked = 0;
    Owned<HGrTexture> m_cursor;
    bool m_isDragged = false;
    bool m_wouldAccept = false;
    bool m_reportsRest = false;  // true: if the drag rests here, the owner is notified, and may open the bag
};

}  // namespace

UserWord InvSlotProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<InvSlot>(msg, data, result); }

UiImages InvSlotImagesForOwnSex() {
    constexpr uint32_t kFemalePictures = 157726, kMalePictures = 157728;
    CpsOutfit own;
    CpsGetEquipmentInfo(nullptr, own);
    const bool isFemale = CharDataUnpackField(kAppearanceBodyType, own.appearance);
    return {isFemale ? kFemalePictures : kMalePictures, {52, 64}, {260, 256}, kInvPictures};
}

bool InvDragDetector::BeginDragIfMoved(HFrame cell, const FrameMouseMsg& mouse, uint32_t item) {
    constexpr float kSlack = 3;
    if (!m_pressedAt || !ItCliItemExists(item)) return false;
    const Vec2 way = Vec2{mouse.x, mouse.y} - *m_pressedAt;
    if (Vec2Dot(way, way) < kSlack * kSlack) return false;

    m_pressedAt.reset();
    const ItemImageCreate image = {kItemImageFloats | kItemImageIsDragged | kItemImageShowsQuantity, {item}};
    FrameCursorAttach(0, GmCtlItemImageProc, UserWord(&image), kInvSlotSize, kInvSlotSize * 0.5f);
    if (ItCliItemGetInfo(item).type == kItemTypeBag)
        GmDragBegin(cell, GmBagDrag{item});
    else
        GmDragBegin(cell, GmItemDrag{item});
    return true;
}

void InvShowHand(HFrame cell, bool hasItem) {
    if (hasItem)
        FrameSetCursorImage(cell, FileIdToName(kArtCursorHand), {7, 14});
    else
        FrameClearCursor(cell);
}
