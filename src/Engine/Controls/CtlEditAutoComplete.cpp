#include "Engine/Controls/CtlEditAutoComplete.h"

#include <algorithm>

#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrKey.h"

namespace {

constexpr int32_t kList = 0;
constexpr float kListHeight = 100;
// Items are hidden until OnItem or Filter finds that they match.
constexpr uint32_t kItemStyle =
    kFrHidden | uint32_t(kCtlSelectableActsOnRelease | kCtlSelectableIsOneLine | kCtlSelectableFollowsMouse);

class Completion {
public:
    Completion(HFrame frame, uint32_t style) : m_frame(frame), m_listsAll(style & kCtlEditListsAllWords) {}

    void SetWords(std::span<const char16_t> words);
    void OnTyped();
    void OnFocus(bool hasFocus);
    void OnItem(const FrNotify& notify) const;
    void Walk(bool isForward) const;
    void Arrange(const FrRect& outer) const;

private:
    struct Word {
        std::u16string text;
        int32_t id;
    };
    HFrame GetList() const { return FrameGetChild(m_frame, kList); }
    void Open() const;
    void Close() const;
    void AddItem(HFrame list, const Word& word) const;
    void Filter(HFrame list) const;
    void SetTextAndSelect(const std::u16string& text, uint32_t anchor) const;

    HFrame m_frame;
    bool m_listsAll;
    std::vector<Word> m_words;
    int32_t m_nextId = 1024;  // the ids could begin at any number
    std::u16string m_typed;
};

std::u16string GetItemText(HFrame item) { return CtlTextSelectableGetText(item); }

bool Begins(HFrame item, const std::u16string& typed) {
    const std::u16string text = GetItemText(item);
    return !text.empty() && !StrCmpIW(text.c_str(), typed.c_str(), typed.size());
}

// Words that were in the list before keep their items.
void Completion::SetWords(std::span<const char16_t> words) {
    const HFrame list = GetList();
    std::vector<Word> before = std::exchange(m_words, {});
    auto find = [](std::vector<Word>& in, const std::u16string& text) {
        return std::ranges::find_if(in, [&](const Word& word) { return !StrCmpIW(word.text.c_str(), text.c_str()); });
    };
    while (!words.empty()) {
        const std::u16string text(words.begin(), std::ranges::find(words, u'\0'));
        words = words.subspan(std::min(text.size() + 1, words.size()));
        if (text.empty() || find(m_words, text) != m_words.end()) continue;
        const auto known = find(before, text);
        if (known != before.end()) {
            m_words.push_back(std::move(*known));
            before.erase(known);
        } else {
            m_words.push_back({text, m_nextId++});
            if (list) AddItem(list, m_words.back());
        }
    }
    if (list)
        for (const Word& gone : before) CtlFrameListRemoveItem(list, gone.id);
}

void Completion::AddItem(HFrame list, const Word& word) const {
    const FrameProc proc = CtlEditGetWordList(m_frame).item;
    CtlFrameListAddItem(list, {kItemStyle, word.id, proc ? proc : CtlTextSelectableProc, UserWord(word.text.c_str())});
}

void Completion::Open() const {
    const FrameProc proc = CtlEditGetWordList(m_frame).list;
    const CtlViewChild content = {0, CtlFrameListSelectProc};
    const HFrame list =
        FrameCreate(m_frame, kFrPopup | kFrTopLevel | kFrArrangedByParent | uint32_t(kCtlViewHasBarRight), kList,
                    proc ? proc : CtlViewProc, UserWord(&content));
    FrameSetSortKey(list, -1);  // below the box's other windows, such as those of input methods
    CtlFrameListSetCompare(list, CtlTextSelectableCompare);
    for (const Word& word : m_words) AddItem(list, word);
}

void Completion::Close() const {
    if (const HFrame list = GetList()) FrameDestroy(list);
}

void Completion::Filter(HFrame list) const {
    const std::u16string typed = CtlEditGetText(m_frame);
    for (const Word& word : m_words) {
        const HFrame item = CtlFrameListGetItem(list, word.id);
        if (!GetItemText(item).empty())  // OnItem shows an item whose text arrives later
            CtlFrameListShowItem(list, {word.id, Begins(item, typed)});
    }
    FrameInvalidateLayout(m_frame);
}

// Selects the text from `anchor` on. The box may have shortened it, and so is asked for its length.
void Completion::SetTextAndSelect(const std::u16string& text, uint32_t anchor) const {
    CtlEditSetText(m_frame, text.c_str());
    const uint32_t length = CtlEditGetTextLength(m_frame);
    CtlEditSetSelection(m_frame, {length, std::min(anchor, length)});
}

void Completion::OnTyped() {
    const std::u16string typed = CtlEditGetText(m_frame);
    const bool hasGrown = typed.size() > m_typed.size();
    m_typed = typed;
    if ((typed.empty() && !m_listsAll) || !FrameHasFocus(m_frame)) return Close();
    if (!GetList()) Open();
    const HFrame list = GetList();
    Filter(list);
    if (!hasGrown) return CtlFrameListDeselect(list);  // completing the word would undo what the player has deleted
    if (CtlEditIsComposing(m_frame)) return;           // a new text would end the composition
    const CtlListItem first = CtlFrameListEnumVisibleItem(list, {kCtlListFirst});
    if (first.frame) SetTextAndSelect(GetItemText(first.frame), uint32_t(typed.size()));
}

void Completion::OnFocus(bool hasFocus) {
    if (!hasFocus) return Close();
    if (m_listsAll && !GetList()) Open();
}

void Completion::Walk(bool isForward) const {
    const HFrame list = GetList();
    if (!list) return;
    const CtlListSelection selected = CtlFrameListGetSelection(list);
    CtlListPlace place = {isForward ? kCtlListFirst : kCtlListLast};
    if (selected.isSome) place = {isForward ? kCtlListAfter : kCtlListBefore, selected.id};
    const CtlListItem item = CtlFrameListEnumVisibleItem(list, place);
    if (!item.frame) {
        if (!selected.isSome) return;
        // Past the end of the list, the box shows again what the player has typed.
        CtlFrameListDeselect(list);
        return CtlEditSetText(m_frame, m_typed.c_str());
    }
    CtlFrameListSelect(list, item.id);
    CtlEditSetText(m_frame, GetItemText(item.frame).c_str());
    const FramePlace at = FrameGetPlacement(item.frame);
    CtlViewEnsureVisible(list, {at.position.x, at.position.y, at.position.x + at.size.x, at.position.y + at.size.y});
}

void Completion::OnItem(const FrNotify& notify) const {
    const HFrame list = GetList();
    if (notify.code == kCtlSelectableActivated) {
        SetTextAndSelect(GetItemText(notify.child), 0);
        Close();
    } else if (notify.code == kCtlSelectableArrived && !notify.data) {  // not for the preview of a language
        CtlFrameListSortItem(list, notify.childId);
        CtlFrameListShowItem(list, {notify.childId, Begins(notify.child, CtlEditGetText(m_frame))});
        FrameInvalidateLayout(m_frame);
    }
}

void Completion::Arrange(const FrRect& outer) const {
    const HFrame list = GetList();
    if (!list) return;
    const CtlEditWordList params = CtlEditGetWordList(m_frame);
    const float width = std::max(outer.Width() - params.left + params.right, 0.0f);
    const float height = FrameMeasure(list, {width, params.height ? params.height : kListHeight}).y;
    Vec2 place = {outer.x0 + params.left, outer.y0 + params.yOffsetWhenBelow - height};
    if (FrameMapPoint(m_frame, place, kFrRoot).y < 0) place.y = outer.y1 + params.yOffsetWhenAbove;  // no room below
    FrameSetRect(list, place, {width, height});
}

}  // namespace

UserWord CtlEditAutoCompleteProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Completion& { return CtlInstance<Completion>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlEditProc); break;
        case kFrCreate: CtlInstanceCreate<Completion>(msg, msg.frame, msg.style); break;
        case kFrDetached: CtlInstanceDelete<Completion>(msg); break;
        case kFrKeyDown: {
            const uint32_t key = FrameData<FrameKeyMsg>(data).code;
            if (key != kKeyDown && key != kKeyUp) break;
            self().Walk(key == kKeyDown);
            return 0;
        }
        case kFrFocusChanged: self().OnFocus(data); break;
        case kFrChildNotify: {
            const auto& notify = FrameData<FrNotify>(data);
            if (notify.childId == kList && notify.code == kCtlListItemNotified)
                self().OnItem(FrameData<FrNotify>(notify.data));
            break;
        }
        case kFrNotify:  // what the box itself tells its parent
            if (FrameData<FrNotify>(data).code == kCtlEditChanged) self().OnTyped();
            break;
        case kFrArrange: self().Arrange(FrameData<FrArrange>(data).outer); break;

        case CtlEditSetWords: self().SetWords(CtlEditSetWords.Read(data)); break;
    }
    return FrameDefaultProc(msg, data, result);
}
