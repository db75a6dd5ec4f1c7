#include "Engine/Controls/CtlDropList.h"

#include <algorithm>
#include <memory>

#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Frame/FrKey.h"

namespace {

constexpr int32_t kPopup = 0;
constexpr uint32_t kSearchTimer = 0;
constexpr float kSearchSeconds = 1;
constexpr size_t kSearchLength = 32;
constexpr GrArgb kOpenColor = 0xFFFF8080;
constexpr float kArrowRoom = 16;  // what the text leaves free; the arrow itself is as wide as the control is high

class DropList {
public:
    DropList(HFrame frame, uint32_t style) : m_frame(frame), m_style(style) {}

    void Begin(CodedString texts);
    void Add(const CtlDropListNewItem& item, bool isEnabled = true);
    void Clear();
    uint32_t Count() const { return uint32_t(m_items.size()); }
    int32_t Selected() const { return m_selected; }
    std::u16string GetText(int32_t index) const { return At(index).text.Shown(); }
    uint32_t& Value(int32_t index) { return At(index == -1 ? int32_t(Count()) - 1 : index).value; }
    void Select(int32_t index);
    void SetCompare(CtlDropListCompareFn compare);
    void OnText(const FrTextReady& ready);
    void OnLanguage();

    void Open();
    void Close();
    void SetMaxHeight(float height);
    void Arrange(const FrRect& outer) const;
    Vec2 Measure(Vec2 available) const;
    void Draw(const FrPaint& paint) const;
    void DrawElement(const FrDrawElement& part) const;

    bool OnKey(uint32_t key);  // false: the list has no use for this key
    void OnMouseDown();
    void OnMouseMove(Vec2 place) const { SelectRowAt(place); }
    void OnMouseUp(Vec2 place);
    void OnNotify(const FrNotify& notify);
    void ForgetSearch() { m_search.clear(); }

private:
    struct Item {
        CtlTextStore text;
        uint32_t id;  // finds the item when its text arrives
        uint32_t value;
        bool isEnabled;
    };
    Item& At(int32_t index) const {
        EdCheck(index >= 0 && index < int32_t(Count()));
        return *m_items[size_t(index)];
    }
    HFrame GetPopup() const { return FrameGetChild(m_frame, kPopup); }
    void FillPopup(HFrame popup) const;
    void Sort();
    void Choose(int32_t index, bool evenTheSame = false);
    int32_t FindEnabled(int32_t from, int32_t step) const;  // returns `from` if no other item is enabled
    int32_t Search(uint32_t key);
    int32_t SelectRowAt(Vec2 place) const;

    HFrame m_frame;
    uint32_t m_style;
    // Pointers, because an item has to stay where it is while its text is requested: the text may arrive immediately,
    // and the list is then sorted.
    std::vector<std::unique_ptr<Item>> m_items;
    uint32_t m_lastId = 0;
    int32_t m_selected = -1;
    CtlDropListCompareFn m_compare = nullptr;
    std::u16string m_search;
    float m_maxHeight = 2000;
};

void DropList::Begin(CodedString texts) {
    FrameSubscribe(m_frame, kFrLanguageChanged);
    for (; texts && *texts; texts += StrLenW(texts) + 1) Add({texts, 0});
    if (Count()) m_selected = 0;
}

void DropList::Add(const CtlDropListNewItem& item, bool isEnabled) {
    EdCheck(item.text);
    m_items.push_back(std::make_unique<Item>(Item{{}, ++m_lastId, item.value, isEnabled}));
    m_items.back()->text.Set(m_frame, item.text, m_lastId);
}

void DropList::Clear() {
    Close();
    if (!FrameIsValid(m_frame)) return;
    m_items.clear();
    m_selected = -1;
    CtlRefresh(m_frame);
}

void DropList::Select(int32_t index) {
    if (index == -1) index = int32_t(Count()) - 1;
    EdCheck(index < int32_t(Count()));
    if (!Assign(m_selected, index)) return;
    FrameContentClear(m_frame);
    if (const HFrame popup = GetPopup()) CtlListSelectRow(popup, index);
}

void DropList::Choose(int32_t index, bool evenTheSame) {
    if (!At(index).isEnabled || (index == m_selected && !evenTheSame)) return;
    Select(index);
    CtlNotify(m_frame, kCtlDropListChosen, UserWord(index));
}

void DropList::SetCompare(CtlDropListCompareFn compare) {
    if (Assign(m_compare, compare) && compare) Sort();
}

// Sorts the items. Those without a text come last. The selected item stays selected.
void DropList::Sort() {
    std::vector<Item*> before;
    for (const auto& item : m_items) before.push_back(item.get());
    const Item* selected = m_selected == -1 ? nullptr : before[size_t(m_selected)];
    const auto end =
        std::stable_partition(m_items.begin(), m_items.end(), [](const auto& item) { return item->text.IsReady(); });
    std::stable_sort(m_items.begin(), end, [this](const auto& a, const auto& b) {  // whether b comes after a
        return m_compare(b->text.Shown().c_str(), b->value, a->text.Shown().c_str(), a->value);
    });
    auto isSame = [](const auto& item, const Item* other) { return item.get() == other; };
    if (std::ranges::equal(m_items, before, isSame)) return;
    for (size_t i = 0; i < m_items.size(); ++i)
        if (m_items[i].get() == selected) m_selected = int32_t(i);
    if (const HFrame popup = GetPopup()) FillPopup(popup);
}

void DropList::OnText(const FrTextReady& ready) {
    const auto item = std::ranges::find_if(m_items, [&](const auto& other) { return other->id == ready.item; });
    if (item == m_items.end() || !(*item)->text.OnReady(ready)) return;
    if (m_compare) Sort();
    CtlRefresh(m_frame);
}

void DropList::OnLanguage() {
    std::vector<Item*> items;  // a copy, because a text that arrives immediately sorts m_items
    for (const auto& item : m_items) items.push_back(item.get());
    for (Item* item : items) item->text.DecodeAgain(m_frame, item->id);
}

// The open list.

// Highlights the item under the pointer. If the button is still held after a press on the control, SelectRowAt does so.
UserWord FollowMouseProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrMouseMove && !FrameData<FrameMouseMsg>(data).heldButtons) {
        const auto& mouse = FrameData<FrameMouseMsg>(data);
        const CtlListSpot spot = CtlListHitTest(msg.frame, {mouse.x, mouse.y});
        if (spot.row != -1) CtlListSelectRow(msg.frame, spot.row);
    }
    return FrameDefaultProc(msg, data, result);
}

void DropList::Open() {
    EdCheck(!GetPopup());
    const FrameProc proc = CtlDropListGetPopup(m_frame).proc;
    const HFrame popup =
        FrameCreate(m_frame, kFrArrangedByParent | kFrTopLevel | kFrPopup, kPopup, proc ? proc : CtlDropListPopupProc);
    FrameHandlerPush(popup, FollowMouseProc, 0);
    FillPopup(popup);
}

void DropList::FillPopup(HFrame popup) const {
    CtlListClear(popup);
    for (const auto& item : m_items) {
        uint32_t flags = 0;
        if (m_style & kCtlDropListIsOneLine) flags |= kCtlListCellIsOneLine;
        if (!item->isEnabled) flags |= kCtlListCellDisabled;
        const CtlListCellInfo cell[] = {{.text = item->text.Source().c_str(), .flags = flags}};
        CtlListAddRow(popup, {cell});
    }
    if (m_selected != -1) CtlListSelectRow(popup, m_selected);
}

void DropList::Close() {
    if (m_style & kCtlTakesFocus) FrameKeyHookRemove(m_frame);
    if (const HFrame popup = GetPopup()) FrameDestroy(popup);
}

void DropList::SetMaxHeight(float height) {
    m_maxHeight = height;
    if (GetPopup()) FrameInvalidateLayout(m_frame);
}

void DropList::Arrange(const FrRect& outer) const {
    const HFrame popup = GetPopup();
    if (!popup) return;
    const CtlDropListPopupParams params = CtlDropListGetPopup(m_frame);
    const float height = FrameMeasure(popup, {outer.Width(), m_maxHeight}).y, x = outer.x0 + params.left;
    Vec2 place = {x, outer.y0 - height + params.yOffsetWhenBelow};
    if (FrameMapPoint(m_frame, place, kFrRoot).y < 0) place.y = outer.y1 + params.yOffsetWhenAbove;  // no room below
    FrameSetRect(popup, place, {outer.Width() - params.left + params.right, height});
}

// The control without its list.

Vec2 DropList::Measure(Vec2 available) const {
    const float line = FrameGetFontHeight(m_frame);
    float width = line;
    for (const auto& item : m_items)
        if (!item->text.Shown().empty())
            width = std::max(
                width,
                FrameMeasureText(m_frame, {.text = item->text.Shown(), .rect = {0, 0, available.x, available.y}}).x);
    return {width, line};
}

void DropList::Draw(const FrPaint& paint) const {
    if (m_selected == -1 || !paint.Wants(kFrLayerText)) return;
    const std::u16string& text = At(m_selected).text.Shown();
    if (!text.empty()) CtlDropListDrawText(m_frame, {.text = text, .rect = paint.Client()});
}

void DropList::DrawElement(const FrDrawElement& part) const {
    FrDrawElement field = part, arrow = part;
    arrow.rect.x0 = field.rect.x1 = std::max(part.rect.x0, part.rect.x1 - part.rect.Height());
    CtlDrawSolid(m_frame, field, CtlGrey(0x20));
    CtlDrawSolid(m_frame, arrow, GetPopup() ? kOpenColor : CtlGrey(0x40));
}

// Input.

int32_t DropList::FindEnabled(int32_t from, int32_t step) const {
    for (int32_t index = from + step; index >= 0 && index < int32_t(Count()); index += step)
        if (At(index).isEnabled) return index;
    return from;
}

// Finds the first item that begins with the typed letters. After a second without typing, a new search begins.
int32_t DropList::Search(uint32_t key) {
    const char16_t letter = CtlShortcutLetter(key);
    const bool isText = (letter >= u'0' && letter <= u'9') || (letter >= u'A' && letter <= u'Z');
    if (!isText && key != kKeySpace) return m_selected;
    if (m_search.size() < kSearchLength) m_search += isText ? letter : u' ';
    FrameKillTimer(m_frame, kSearchTimer);
    FrameSetTimer(m_frame, kSearchTimer, kSearchSeconds);
    for (int32_t index = 0; index < int32_t(Count()); ++index)
        if (At(index).isEnabled && !StrCmpIW(GetText(index).c_str(), m_search.c_str(), m_search.size())) return index;
    return m_selected;
}

bool DropList::OnKey(uint32_t key) {
    const bool isOpen = GetPopup();
    int32_t index = m_selected;
    switch (key) {
        case kKeyEscape:
        case kKeyEnter:
        case kKeyPadEnter:
            if (isOpen) Close();
            return isOpen;
        case kKeyDown:
        case kKeyRight:
            if (!isOpen) {
                Open();
                CtlNotify(m_frame, kCtlDropListOpened);
                return true;
            }
            index = FindEnabled(m_selected, 1);
            break;
        case kKeyUp:
        case kKeyLeft:
            if (!isOpen) return false;
            index = FindEnabled(m_selected == -1 ? int32_t(Count()) : m_selected, -1);
            break;
        default:
            if (!isOpen || !(m_style & kCtlTakesFocus)) return false;  // only a list with the focus can be searched
            index = Search(key);
    }
    // Out of range: nothing was selected, and no item was found.
    if (index >= 0 && index < int32_t(Count())) Choose(index);
    return true;
}

void DropList::OnMouseDown() {
    if (GetPopup()) return Close();
    Open();
    CtlNotify(m_frame, kCtlDropListOpened);
}

// Highlights the item under the pointer in the open list, and returns its index, or -1. The mouse button may be pressed
// on the closed control and released on an item.
int32_t DropList::SelectRowAt(Vec2 place) const {
    const HFrame popup = GetPopup();
    if (!popup) return -1;
    const int32_t row = CtlListHitTest(popup, FrameMapPoint(m_frame, place, popup)).row;
    if (row != -1) CtlListSelectRow(popup, row);
    return row;
}

void DropList::OnMouseUp(Vec2 place) {
    const int32_t row = SelectRowAt(place);
    if (row == -1) return;
    Choose(row, true);  // notifies the parent even if the item was selected already
    if (FrameIsValid(m_frame)) Close();
}

void DropList::OnNotify(const FrNotify& notify) {
    if (notify.childId != kPopup) return;
    switch (notify.code) {
        case kFrNotifyDestroyed:
            CtlNotify(m_frame, kCtlDropListClosed);
            if (!FrameIsValid(m_frame)) return;
            [[fallthrough]];
        case kFrNotifyCreated:
            FrameContentClear(m_frame);
            FrameInvalidateLayout(m_frame);
            return;
        case kCtlListReleased:
        case kCtlListRightReleased: {
            const int32_t row = FrameData<CtlListEvent>(notify.data).spot.row;
            Choose(row);  // unlike OnMouseUp, notifies the parent only if the item has changed
            if (FrameIsValid(m_frame)) Close();
        }
    }
}

}  // namespace

bool CtlDropListFindValue(HFrame list, uint32_t value) {
    // Backwards: if several items have this value, the last one is selected.
    for (auto index = int32_t(CtlDropListGetCount(list)); index-- > 0;)
        if (CtlDropListGetItemValue(list, index) == value) {
            CtlDropListSelect(list, index);
            return true;
        }
    return false;
}

UserWord CtlDropListPopupProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlListProc);
    if (msg.code == kFrDrawElement && !FrameData<FrDrawElement>(data).kind) {
        CtlDrawSolid(msg.frame, FrameData<FrDrawElement>(data), CtlGrey(0));
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord CtlDropListProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> DropList& { return CtlInstance<DropList>(msg); };
    switch (msg.code) {
        case kFrDrawElement:
            if (FrameData<FrDrawElement>(data).kind) break;
            self().DrawElement(FrameData<FrDrawElement>(data));
            return 0;
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate:
            CtlInstanceCreate<DropList>(msg, msg.frame, msg.style);
            self().Begin(CtlCreateParam<CodedString>(data));
            break;
        case kFrDetached: CtlInstanceDelete<DropList>(msg); break;
        case kFrPaint: self().Draw(FrameData<FrPaint>(data)); break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {0, 0, kArrowRoom, 0}; return 0;
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).outer); break;
        case kFrMeasure: CtlMeasure(data, self()); break;
        case kFrFontChanged: CtlRefresh(msg.frame); break;
        case kFrTextReady: self().OnText(FrameData<FrTextReady>(data)); break;
        case kFrLanguageChanged: self().OnLanguage(); break;
        case kFrChildNotify: self().OnNotify(FrameData<FrNotify>(data)); break;
        case kFrTimer: self().ForgetSearch(); break;

        case kFrKeyDown:
            if (self().OnKey(FrameData<FrameKeyMsg>(data).code)) return 0;
            break;
        case kFrFocusChanged:
            FrameContentClear(msg.frame);
            if (!data) self().Close();
            break;
        case kFrShownChanged:
            if (!data) self().Close();
            break;
        case kFrMouseDown:
            if (FrameData<FrameMouseMsg>(data).button == kEvtLeftButton) self().OnMouseDown();
            break;
        case kFrMouseMove: {
            const auto& mouse = FrameData<FrameMouseMsg>(data);
            if (mouse.heldButtons & kEvtLeftHeld) self().OnMouseMove({mouse.x, mouse.y});
            break;
        }
        case kFrMouseUp: {
            const auto& mouse = FrameData<FrameMouseMsg>(data);
            if (mouse.button == kEvtLeftButton) self().OnMouseUp({mouse.x, mouse.y});
            break;
        }

        case CtlDropListAddItem: self().Add(CtlDropListAddItem.Read(data)); break;
        case CtlDropListAddDisabledItem: self().Add(CtlDropListAddDisabledItem.Read(data), false); break;
        case CtlDropListClear: self().Clear(); break;
        case CtlDropListClose: self().Close(); break;
        case CtlDropListGetCount: CtlDropListGetCount.Answer(result) = self().Count(); break;
        case CtlDropListGetSelection: CtlDropListGetSelection.Answer(result) = self().Selected(); break;
        case CtlDropListGetItemText:
            CtlDropListGetItemText.Answer(result) = self().GetText(CtlDropListGetItemText.Read(data));
            break;
        case CtlDropListGetItemValue: {
            const int32_t index = CtlDropListGetItemValue.Read(data);
            EdCheck(index >= 0);  // Value takes -1 for the last item, which is only allowed in CtlDropListSetItemValue
            CtlDropListGetItemValue.Answer(result) = self().Value(index);
            break;
        }
        case CtlDropListOpen:
            if (FrameGetChild(msg.frame, kPopup)) break;
            self().Open();
            if (!(msg.style & kCtlTakesFocus)) break;
            FrameKeyHookSet(msg.frame, kFrKeyFirst);  // no other frame gets what is typed to search the list
            FrameSetFocus(msg.frame);
            break;
        case CtlDropListSetMaxHeight: self().SetMaxHeight(CtlDropListSetMaxHeight.Read(data)); break;
        case CtlDropListSelect: self().Select(CtlDropListSelect.Read(data)); break;
        case CtlDropListSetCompare: self().SetCompare(CtlDropListSetCompare.Read(data)); break;
        case CtlDropListSetItemValue: {
            const CtlDropListValue& change = CtlDropListSetItemValue.Read(data);
            self().Value(change.index) = change.value;
            break;
        }
        case CtlDropListDrawText: FrameContentAddText(msg.frame, CtlDropListDrawText.Read(data)); break;
    }
    return FrameDefaultProc(msg, data, result);
}
