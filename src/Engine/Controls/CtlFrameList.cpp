#include "Engine/Controls/CtlFrameList.h"

#include <algorithm>
#include <vector>

#include "Engine/Controls/CtlInstance.h"

namespace {

// The order of the items is that of the frame's children.
HFrame Next(HFrame item) { return FrameEnumChild(FrameGetParent(item), FrEnum::kNext, item); }
HFrame Previous(HFrame item) { return FrameEnumChild(FrameGetParent(item), FrEnum::kPrevious, item); }

HFrame GetItem(HFrame list, int32_t id) {
    const HFrame item = FrameGetChild(list, id);
    EdCheck(item);
    return item;
}

CtlListItem Find(HFrame list, const CtlListPlace& place, bool skipsHidden) {
    const bool isForward = place.side == kCtlListAfter || place.side == kCtlListFirst;
    auto step = isForward ? Next : Previous;
    HFrame item = 0;
    switch (place.side) {
        case kCtlListAfter:
        case kCtlListBefore: item = step(GetItem(list, place.id)); break;
        case kCtlListFirst: item = FrameEnumChild(list, FrEnum::kFirst); break;
        case kCtlListLast: item = FrameEnumChild(list, FrEnum::kLast); break;
        default: EdAssert("Unknown place in a list.");
    }
    while (item && skipsHidden && !FrameIsVisible(item)) item = step(item);
    return {item, item ? FrameGetId(item) : 0};
}

class ItemList {
public:
    ItemList(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}

    HFrame Add(const CtlListNewItem& item);
    void Move(const CtlListMove& move) const;
    void Show(const CtlListShow& show) const;
    void SetCompare(CtlFrameListCompareFn function);
    void Sort() const;
    void SortItem(HFrame item) const;
    FrRect GetRect(HFrame item) const;

    void Arrange(Vec2 size) const;
    Vec2 Measure(Vec2 available) const;

    CtlFrameListArrangeFn arrange = nullptr;
    CtlFrameListMeasureFn measure = nullptr;

private:
    std::vector<HFrame> ListItems(bool withHidden) const;
    void Insert(HFrame item) const;
    bool ComesAfter(HFrame a, HFrame b) const { return m_compare(a, b); }

    HFrame m_frame;
    uint32_t m_style;
    CtlFrameListCompareFn m_compare = nullptr;
};

std::vector<HFrame> ItemList::ListItems(bool withHidden) const {
    std::vector<HFrame> items;
    for (HFrame item = FrameEnumChild(m_frame, FrEnum::kFirst); item; item = Next(item))
        if (withHidden || FrameIsVisible(item)) items.push_back(item);
    return items;
}

HFrame ItemList::Add(const CtlListNewItem& item) {
    const HFrame list = m_frame;
    const HFrame frame =
        FrameCreate(list, item.style | kFrArrangedByParent | kFrSizesParent, item.id, item.proc, item.createParam);
    const bool stillExists = FrameIsValid(list) && FrameIsValid(frame);  // the item's procedure may destroy either
    if (stillExists && m_compare) Insert(frame);
    return frame;
}

// Tries the first and the last place before it searches, because most new items belong there. So an item goes before a
// first item that is equal, but after any other equal item.
void ItemList::Insert(HFrame item) const {
    const HFrame first = FrameEnumChild(m_frame, FrEnum::kFirst), last = FrameEnumChild(m_frame, FrEnum::kLast);
    if (first != item && !ComesAfter(item, first))
        FrameReorder(item, kFrBefore, first);
    else if (last != item && !ComesAfter(last, item))
        FrameReorder(item, kFrAfter, last);
    else
        return SortItem(item);
    FrameInvalidateLayout(m_frame);
}

void ItemList::SortItem(HFrame item) const {
    if (!m_compare) return;
    HFrame passed = 0;  // the last item that `item` has to move past
    for (HFrame at = Next(item); at && ComesAfter(item, at); at = Next(at)) passed = at;
    const bool isForward = passed;
    if (!isForward)
        for (HFrame at = Previous(item); at && ComesAfter(at, item); at = Previous(at)) passed = at;
    if (!passed) return;
    FrameReorder(item, isForward ? kFrAfter : kFrBefore, passed);
    FrameInvalidateLayout(m_frame);
}

void ItemList::Sort() const {
    if (!m_compare) return;
    constexpr bool kWithHidden = true;
    const std::vector<HFrame> before = ListItems(kWithHidden);
    std::vector<HFrame> items = before;
    std::ranges::stable_sort(items, [this](HFrame a, HFrame b) { return ComesAfter(b, a); });
    if (items == before) return;
    for (HFrame item : items) FrameReorder(item, kFrBefore, 0);  // before nothing: to the end
    FrameInvalidateLayout(m_frame);
}

void ItemList::SetCompare(CtlFrameListCompareFn function) {
    if (Assign(m_compare, function)) Sort();
}

void ItemList::Move(const CtlListMove& move) const {
    const HFrame item = GetItem(m_frame, move.id);
    const auto [side, otherId] = move.place;
    EdCheck(side <= kCtlListLast);
    const bool isBeside = side == kCtlListAfter || side == kCtlListBefore;
    const HFrame other = isBeside ? GetItem(m_frame, otherId) : 0;
    // If there is no other item, FrameReorder takes "before" to mean the last place, and "after" the first.
    const bool isBefore = side == kCtlListBefore || side == kCtlListLast;
    FrameReorder(item, isBefore, other);
    FrameInvalidateLayout(m_frame);
}

void ItemList::Show(const CtlListShow& show) const {
    const HFrame list = m_frame, item = GetItem(list, show.id);
    const bool changesLayout = FrameIsVisible(item) != show.isShown && !(m_style & kCtlListKeepsHidden);
    FrameShow(item, show.isShown);
    if (!changesLayout || !FrameIsValid(list)) return;
    FrameInvalidate(list);  // notifies the parent, which may destroy the list
    if (FrameIsValid(list)) FrameInvalidateLayout(list);
}

FrRect ItemList::GetRect(HFrame item) const {
    const FramePlace place = FrameGetPlacement(item);
    const Vec2 corner = FrameMapPoint(m_frame, place.position, kFrRoot);
    return {corner.x, corner.y, corner.x + place.size.x, corner.y + place.size.y};
}

void ItemList::Arrange(Vec2 size) const {
    const std::vector<HFrame> items = ListItems(m_style & kCtlListKeepsHidden);
    if (arrange) return arrange(items, size);
    float y = size.y;
    for (HFrame item : items) {
        const float height = FrameMeasure(item, {size.x, 0}).y;
        y -= height;
        FrameSetRect(item, {0, y}, {size.x, height});
    }
}

Vec2 ItemList::Measure(Vec2 available) const {
    const std::vector<HFrame> items = ListItems(m_style & kCtlListKeepsHidden);
    if (measure) return measure(items, available);
    Vec2 wanted{};
    for (HFrame item : items) {
        const Vec2 size = FrameMeasure(item, {available.x, 0});
        wanted = {std::max(wanted.x, size.x), wanted.y + size.y};
    }
    return {m_style & kCtlListFitsWidth ? wanted.x : available.x, wanted.y};
}

class Selection {
public:
    Selection(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}

    bool IsSelected(int32_t id) const { return m_state.isSome && m_state.id == id; }
    const CtlListSelection& Get() const { return m_state; }
    void Select(int32_t id);
    void Deselect();
    // Call this before the selected item is hidden or removed. With kCtlListMovesSelection, it selects a neighbour.
    void MoveOrDeselect();
    void OnAdded();

private:
    HFrame m_frame;
    uint32_t m_style;
    CtlListSelection m_state{};
};

void Selection::Deselect() {
    if (!std::exchange(m_state.isSome, false)) return;
    const HFrame list = m_frame;
    const int32_t id = m_state.id;
    CtlListItemDeselect(GetItem(list, id));
    CtlNotify(list, kCtlListDeselected, UserWord(id));
}

void Selection::Select(int32_t id) {
    if (IsSelected(id)) return;
    const HFrame list = m_frame;
    Deselect();
    if (!FrameIsValid(list) || m_state.isSome) return;  // the parent has destroyed the list, or selected another item
    const HFrame item = GetItem(list, id);
    EdCheck(FrameIsVisible(item));
    m_state = {true, id};
    CtlListItemSelect(item);
    CtlNotify(list, kCtlListSelected, UserWord(id));
}

void Selection::MoveOrDeselect() {
    constexpr bool kSkipsHidden = true;
    if (!m_state.isSome) return;
    if (m_style & kCtlListMovesSelection)
        for (CtlListSide side : {kCtlListAfter, kCtlListBefore})
            if (const CtlListItem neighbour = Find(m_frame, {side, m_state.id}, kSkipsHidden); neighbour.frame)
                return Select(neighbour.id);
    Deselect();
}

void Selection::OnAdded() {
    const HFrame first = FrameEnumChild(m_frame, FrEnum::kFirst);
    const bool isOnlyItem = first && first == FrameEnumChild(m_frame, FrEnum::kLast);
    if (isOnlyItem && FrameIsVisible(first) && m_style & kCtlListSelectsFirst) Select(FrameGetId(first));
}

}  // namespace

UserWord CtlFrameListProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> ItemList& { return CtlInstance<ItemList>(msg); };
    auto item = [&](auto message) { return GetItem(msg.frame, message.Read(data)); };
    switch (msg.code) {
        case kFrCreate: CtlInstanceCreate<ItemList>(msg, msg.frame, msg.style); break;
        case kFrDetached: CtlInstanceDelete<ItemList>(msg); break;
        case kFrChildNotify: {
            FrNotify notify = FrameData<FrNotify>(data);
            if (notify.code >= kFrFirstOwnNotify) FrameNotifyParent(msg.frame, kCtlListItemNotified, &notify);
            break;
        }
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).ClientSize()); break;
        case kFrMeasure: CtlMeasure(data, self()); break;

        case CtlFrameListClear: FrameDestroyChildren(msg.frame); break;
        case CtlFrameListAddItem: {
            const HFrame added = self().Add(CtlFrameListAddItem.Read(data));
            if (result) CtlFrameListAddItem.Answer(result) = added;
            break;
        }
        case CtlFrameListRemoveItem: FrameDestroy(item(CtlFrameListRemoveItem)); break;
        case CtlFrameListEnumItem:
        case CtlFrameListEnumVisibleItem:
            CtlFrameListEnumItem.Answer(result) =
                Find(msg.frame, CtlFrameListEnumItem.Read(data), msg.code == CtlFrameListEnumVisibleItem);
            break;
        case CtlFrameListGetItem:
            CtlFrameListGetItem.Answer(result) = FrameGetChild(msg.frame, CtlFrameListGetItem.Read(data));
            break;
        case CtlFrameListGetItemRect:
            CtlFrameListGetItemRect.Answer(result) = self().GetRect(item(CtlFrameListGetItemRect));
            break;
        case CtlFrameListIsEmpty:
            CtlFrameListIsEmpty.Answer(result) = !FrameEnumChild(msg.frame, FrEnum::kFirst);
            break;
        case CtlFrameListIsItemVisible:
            CtlFrameListIsItemVisible.Answer(result) = FrameIsVisible(item(CtlFrameListIsItemVisible));
            break;
        case CtlFrameListMoveItem: self().Move(CtlFrameListMoveItem.Read(data)); break;
        case CtlFrameListSort: self().Sort(); break;
        case CtlFrameListSortItem: self().SortItem(item(CtlFrameListSortItem)); break;
        case CtlFrameListSetArrange:
            if (Assign(self().arrange, CtlFrameListSetArrange.Read(data))) FrameInvalidateLayout(msg.frame);
            break;
        case CtlFrameListSetMeasure:
            if (Assign(self().measure, CtlFrameListSetMeasure.Read(data))) FrameInvalidate(msg.frame);
            break;
        case CtlFrameListSetCompare: self().SetCompare(CtlFrameListSetCompare.Read(data)); break;
        case CtlFrameListShowItem: self().Show(CtlFrameListShowItem.Read(data)); break;
    }
    return 0;  // there is no procedure below
}

UserWord CtlFrameListSelectProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Selection& { return CtlInstance<Selection>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlFrameListProc); break;
        case kFrCreate: CtlInstanceCreate<Selection>(msg, msg.frame, msg.style); break;
        case kFrDetached: CtlInstanceDelete<Selection>(msg); break;
        case kFrChildNotify: {
            const auto& notify = FrameData<FrNotify>(data);
            if (notify.code == kCtlListItemWantsSelect) {
                // Ignore hidden items. An item that is hidden while it is pressed still gets mouse messages, and may
                // ask to be selected.
                if (FrameIsVisible(notify.child)) self().Select(notify.childId);
                return 0;
            }
            if (notify.code == kCtlListItemMustDeselect) {
                if (self().IsSelected(notify.childId)) self().MoveOrDeselect();
                return 0;
            }
            break;
        }

        case CtlFrameListClear: self().Deselect(); break;
        case CtlFrameListAddItem: {
            const UserWord answer = FrameDefaultProc(msg, data, result);
            if (FrameIsValid(msg.frame)) self().OnAdded();
            return answer;
        }
        case CtlFrameListRemoveItem:
            if (self().IsSelected(CtlFrameListRemoveItem.Read(data))) self().MoveOrDeselect();
            break;
        case CtlFrameListShowItem: {
            const CtlListShow& show = CtlFrameListShowItem.Read(data);
            if (!show.isShown && self().IsSelected(show.id)) self().MoveOrDeselect();
            break;
        }
        case CtlFrameListDeselect: self().Deselect(); return 0;
        case CtlFrameListGetSelection: CtlFrameListGetSelection.Answer(result) = self().Get(); return 0;
        case CtlFrameListSelect: self().Select(CtlFrameListSelect.Read(data)); return 0;
    }
    return FrameDefaultProc(msg, data, result);
}
