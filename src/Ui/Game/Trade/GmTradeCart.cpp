// GmTradeCartProc (GmTrade.h): the items of one side.
#include <cmath>

#include "Client/Item/ItCli.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Common/GmSplit.h"
#include "Ui/Game/Trade/GmTrade.h"
#include "Ui/Game/Trade/GmTradeRules.h"

namespace {

constexpr Vec2 kSlotSize = {52, 64}, kDraggedSize = {39, 48};

// The slots show the items in the order in which they were added.
class Cart : public GmStackedWindow {
public:
    bool IsEditable() const { return !m_isLocked && !m_isFrozen; }  // the player can change the cart
    bool Takes(uint32_t item) const {
        if (!IsEditable() || m_items.size() >= GmTradeRules::kMostItems || !ItCliItemExists(item)) return false;
        const bool isTradable = !(ItCliItemGetInfo(item).flags & kItemUntradable);
        const bool isBagInUse = ItCliItemGetBagInfo(item).position != kBagPositions;
        return isTradable && !isBagInUse && IsCarriedBag(ItCliItemGetBagIndex(item)) && !Holds(item);
    }
    void Offer(uint32_t item) {
        constexpr GmSplitTexts kHowMany = {.prompt = 1098, .ok = 1097};
        if (ItCliItemGetQuantity(item) > 1)
            GmItemSplitCreate(Frame(), kSplit, item, kHowMany);
        else
            AddForPlayer({item, 1});
    }
    void TakeOut(uint32_t item) {
        const auto found = std::ranges::find(m_items, item, &TrdOffer::Item::id);
        if (found == m_items.end() || m_isFrozen) return;
        const TrdOffer::Item taken = *found;
        m_items.erase(found);
        Show();
        Notify(kGmCartRemoved, UserWord(&taken));
    }

private:
    enum Child : int32_t { kSummary = 0, kSplit = 2, kFirstSlot };  // 1 is free

    void OnCreate(UserWord) override;
    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case GmCartAdd: Add(GmCartAdd.Read(data)); break;
            case GmCartConfirm: m_pending = 0; return true;
            case GmCartClear:
                while (IsAlive() && !m_items.empty() && !m_isFrozen) TakeOut(m_items.back().id);
                return true;
            case GmCartReject:
                std::erase_if(m_items, [&](const TrdOffer::Item& item) { return item.id == m_pending; });
                break;
            case GmCartSetLocked: m_isLocked = GmCartSetLocked.Read(data); break;
            case GmCartSetFrozen: m_isFrozen = GmCartSetFrozen.Read(data); break;
            case GmCartSetItems:
                m_items.clear();
                for (const TrdOffer::Item& item : GmCartSetItems.Read(data)) Add(item);
                break;
            default: return false;
        }
        Show();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kSplit || notify.code != kGmSplitChosen) return;
        const auto chosen = FrameData<GmItemCount>(notify.data);
        if (Takes(chosen.item)) AddForPlayer({chosen.item, chosen.count});
    }

    bool Holds(uint32_t item) const { return std::ranges::count(m_items, item, &TrdOffer::Item::id); }
    void Add(TrdOffer::Item item) {
        if (m_items.size() < GmTradeRules::kMostItems && ItCliItemExists(item.id)) m_items.push_back(item);
    }
    void AddForPlayer(TrdOffer::Item item) {
        m_pending = item.id;
        Add(item);
        Show();
        Notify(kGmCartAdded, UserWord(&item));
    }
    // If one of the player's items changes, it leaves the cart: the partner must get exactly what was offered.
    void OnItemChanged(uint32_t item) {
        if (!Holds(item)) return;
        const bool leavesCart = !HasStyle(kGmCartIsPartners) && ItCliItemExists(item) && ItCliItemIsInBag(item);
        if (leavesCart)
            TakeOut(item);
        else
            Show();
    }

    void Show() const {
        for (size_t i = 0; i < GmTradeRules::kMostItems; ++i) {
            const HFrame slot = Get(kFirstSlot + int32_t(i));
            const bool isTaken = i < m_items.size();
            ItemImageMsgSetItem(slot, {isTaken ? m_items[i].id : 0});
            ItemImageMsgSetQuantity(slot, isTaken ? int32_t(m_items[i].count) : kItemImageOwnQuantity);
        }
        CtlTextMlSetText(Get(kSummary), GetSummary());
        FrameContentClear(Frame());
    }
    CodedString GetSummary() const {
        constexpr TextId kTextSingle = 75295;
        CodedString summary = TextEncodeId(kTextEmpty);
        CodedString separator = summary;  // none before the first item
        for (const TrdOffer::Item& item : m_items) {
            const CodedString name =
                ItCliItemExists(item.id) ? ItCliItemGetTextsDefault(item.id, kItTextsAll, item.count).name : nullptr;
            if (!name) continue;
            summary = TextConcat(summary, separator);
            separator = TextEncodePlain(u". ");
            summary = TextConcat(summary, item.count == 1 ? TextEncodeFormat(kTextSingle, {{kCoded1, name}}) : name);
        }
        return summary;
    }

    void OnMeasure(const FrMeasure& measure) override {
        const float width = kSlotSize.x * GmTradeRules::kMostItems + LineHeight();
        GmStackedWindow::OnMeasure({width, measure.height, measure.wanted});
    }
    void StackChildren(UiStack& stack) const override {
        stack.Gap(kUiAllSides, LineHeight() / 2);
        stack.Place(Get(kSummary), kUiFullRow, {kMarginsMinHeight, 0, LineHeight()});
        stack.Gap(kMarginsTop, LineHeight() / 2);
        for (int32_t i = 0; i < int32_t(GmTradeRules::kMostItems); ++i)
            stack.Place(Get(kFirstSlot + i), kMarginsLeft | kMarginsTop | kMarginsSubtractWidth,
                        UiFixed(kSlotSize.x, kSlotSize.y));
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kLayerVeil = 8;  // above everything but kFrLayerTop
        const float margin = LineHeight() / 2;
        if (m_isLocked && paint.Wants(kLayerVeil))
            CtlAddSolid(Frame(), {margin, margin, paint.width - margin, margin + kSlotSize.y}, 0x80FFFFFF, kLayerVeil);
    }

    std::vector<TrdOffer::Item> m_items;
    uint32_t m_pending = 0;  // the item that waits for the parent's answer
    bool m_isLocked = false, m_isFrozen = false;
};

// One slot of a cart. Creation parameter: the Cart.
class Slot : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = GmCtlItemImageProc;
        *query.baseParam = 0;  // the picture's procedure mustn't get the Cart as its parameter
    }

private:
    void OnCreate(UserWord cart) override {
        m_cart = reinterpret_cast<Cart*>(cart);
        FrameSetMouseFlags(Frame(), kFrTakesLeft | kFrTakesHover | kFrTakesDrops, 0);
        SetLook(0);
    }
    void SetLook(uint32_t flags) const { ItemImageMsgSetFlags(Frame(), kItemImageShowsQuantity | flags); }

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton || !m_cart->IsEditable()) return;
        if (mouse.isDoubleClick) return m_cart->TakeOut(ItemImageMsgGetItem(Frame()));
        m_pressedAt = Vec2{mouse.x, mouse.y};
    }
    void OnMouseUp(const FrameMouseMsg&) override { m_pressedAt.reset(); }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        constexpr float kDragDistance = 3;
        const uint32_t item = ItemImageMsgGetItem(Frame());
        if (!m_pressedAt || !item || std::hypot(mouse.x - m_pressedAt->x, mouse.y - m_pressedAt->y) < kDragDistance)
            return;
        m_pressedAt.reset();
        const ItemImageCreate image = {kItemImageFloats | kItemImageIsDragged | kItemImageShowsQuantity, {item}};
        const HFrame dragged =
            FrameCursorAttach(0, GmCtlItemImageProc, UserWord(&image), kDraggedSize, kDraggedSize * 0.5f);
        ItemImageMsgSetQuantity(dragged, int32_t(ItemImageMsgGetQuantity(Frame())));
        SetLook(kItemImageIsRefused);  // marks where the item comes from
        GmDragBegin(Frame(), GmCartItemDrag{item});
    }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg& drag) override {
        FrameClearCursor(Frame());
        SetLook(0);
        if (*drag.result == kGmDropTakeOut && m_cart->IsEditable())
            m_cart->TakeOut(GmDragAs<GmCartItemDrag>(drag)->item);
    }

    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        const bool takes =
            (drag.value == kGmDragItem || drag.value == kGmDragBag) && m_cart->Takes(GmDragGetItem(drag));
        if (takes) {
            *drag.result = kGmDropPut;
            SetLook(kItemImageIsHovered);
        }
        return true;
    }
    void OnDropOver(bool isOver) override {
        if (!isOver) SetLook(0);
    }
    void OnDrop(const FrameDragMsg& drag) override { m_cart->Offer(GmDragGetItem(drag)); }

    Cart* m_cart = nullptr;
    std::optional<Vec2> m_pressedAt;
};

void Cart::OnCreate(UserWord) {
    m_isLocked = HasStyle(kGmCartIsPartners);
    AddMarkup(kSummary, kUiStacked);
    for (int32_t i = 0; i < int32_t(GmTradeRules::kMostItems); ++i)
        FrameCreate(Frame(), 0, kFirstSlot + i, UiWindowProc<Slot>, UserWord(this));
    Show();
    Listen(kItemChanged, &Cart::OnItemChanged);
    Listen(kUiItemIconChanged, [this](uint32_t item) {
        if (Holds(item)) Show();
    });
    if (!HasStyle(kGmCartIsPartners)) Listen(kItemRemoved, [this](const ItSlot& slot) { TakeOut(slot.item); });
}

}  // namespace

UserWord GmTradeCartProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Cart>(msg, data, result);
}
