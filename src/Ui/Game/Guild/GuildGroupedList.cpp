// GuildGroupedList (GuildParts.h): a list of rows in groups.
#include <cmath>

#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

enum GroupChild : int32_t { kHeader, kBox, kRows, kHint };
constexpr CtlMessage<void()> GroupRefresh{69};

HFrame RowsOf(HFrame group) { return FrameGetChild(group, kRows); }

// A group. The frame's id is the group's number. The creation parameter points to the GuildGrouping.
class Group : public GmStackedWindow {
    void OnCreate(UserWord grouping) override {
        m_grouping = reinterpret_cast<const GuildGrouping*>(grouping);
        FrameIgnoreMouse(Frame());
        const HFrame header =
            FrameCreate(Frame(), kUiStacked, kHeader, UiCtlGroupHeaderProc, UserWord(TextEncodeId(kTextEmpty)));
        UiGroupHeaderSetOpen(header, IsOpen());
        CtlTextMlSetColor(AddMarkup(kHint, kUiStacked), kUiQuietText);
        CtlTextMlSetGlyphFlags(Get(kHint), kGrTextShadow);
        CtlFrameListSetCompare(FrameIgnoreMouse(FrameCreate(Frame(), kUiStacked, kRows, CtlFrameListProc)),
                               m_grouping->rowComesAfter);
    }
    bool OnMessage(uint32_t code, void*, void*) override {
        if (code == GroupRefresh) Refresh();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kRows && notify.code == kCtlListItemNotified) {
            const auto& fromRow = FrameData<FrNotify>(notify.data);
            Notify(fromRow.code, UserWord(fromRow.childId));
        } else if (notify.childId == kHeader && notify.code == kUiHeaderToggled) {
            const bool isCreating = !Get(kRows);  // OnCreate opens the header before it adds the rows
            if (isCreating) return;
            uint32_t& collapsed = GuildContextGet().*m_grouping->collapsed;
            const bool isOpen = notify.data;
            if (isOpen)
                collapsed &= ~Bit();
            else
                collapsed |= Bit();
            Refresh();
        }
    }

    void Refresh() const {
        UiGroupHeaderSetTitle(Get(kHeader), m_grouping->getTitle(Number(), UiGetChildren(Get(kRows))));
        const GuildInviteBoxDesc inviteBox = m_grouping->getInviteBox(Number());
        if (!inviteBox.kind)
            DestroyChild(kBox);
        else if (!Get(kBox))
            FrameCreate(Frame(), kUiStacked, kBox, GuildInviteEditProc, UserWord(*inviteBox.kind));
        if (inviteBox.kind) FrameShow(Get(kBox), IsOpen());
        if (inviteBox.hint != kTextNone) CtlTextMlSetText(Get(kHint), TextEncodeId(inviteBox.hint));
        FrameShow(Get(kHint), IsOpen() && inviteBox.hint != kTextNone);
        FrameShow(Get(kRows), IsOpen());
        Rearrange();
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kHeader), kUiFullRow);
        stack.Gap(kMarginsLeft, 16);
        const float line = LineHeight(), halfLine = std::floor(line / 2);
        stack.Gap(kMarginsTop, halfLine);
        const FrRect hint = stack.Place(Get(kHint), kUiFullRow);
        if (hint.Height() > 0) stack.Gap(kMarginsTop, Get(kBox) ? halfLine : line);  // the hint belongs to the box
        for (GroupChild id : {kBox, kRows}) {
            const FrRect part = stack.Place(Get(id), kUiFullRow);
            if (part.Height() > 0) stack.Gap(kMarginsTop, halfLine);
        }
    }

    uint32_t Number() const { return uint32_t(FrameGetId(Frame())); }
    uint32_t Bit() const { return 1u << Number(); }
    bool IsOpen() const { return !(GuildContextGet().*m_grouping->collapsed & Bit()); }

    const GuildGrouping* m_grouping = nullptr;
};

}  // namespace

void GuildGroupedList::Create(HFrame page, int32_t id, const GuildGrouping& grouping, const char16_t* name) {
    const CtlViewChild groups = {0, CtlFrameListProc};
    m_grouping = &grouping;
    m_view = FrameCreate(page, kCtlViewHasBarRight, id, UiViewProc, UserWord(&groups), name);
    CtlFrameListSetCompare(m_view, grouping.groupComesAfter);
}

void GuildGroupedList::AddOrUpdate(uint32_t group, uint32_t row) {
    const HFrame rows = RowsOf(FindOrAddGroup(group));
    if (const HFrame known = CtlFrameListGetItem(rows, int32_t(row))) {
        GuildRowRefresh(known);
        return CtlFrameListSortItem(rows, int32_t(row));
    }
    RemoveRow(row);  // it may be in another group
    CtlFrameListAddItem(rows, {0, int32_t(row), m_grouping->rowProc, row});
}

void GuildGroupedList::RemoveRow(uint32_t row) {
    if (const HFrame known = Find(row)) FrameDestroy(known);
}

void GuildGroupedList::Clear() { CtlFrameListClear(m_view); }

void GuildGroupedList::SyncGroupsWithRows() {
    const uint32_t permanent = m_grouping->getPermanentGroups();
    const auto isPermanent = [permanent](auto group) { return permanent >> group & 1; };
    for (uint32_t group = 0; permanent >> group; ++group)
        if (isPermanent(group)) FindOrAddGroup(group);
    for (HFrame group : GetGroups()) {
        if (CtlFrameListIsEmpty(RowsOf(group)) && !isPermanent(FrameGetId(group)))
            FrameDestroy(group);
        else
            GroupRefresh(group);
    }
}

HFrame GuildGroupedList::Find(uint32_t row) const {
    for (HFrame group : GetGroups())
        if (const HFrame found = CtlFrameListGetItem(RowsOf(group), int32_t(row))) return found;
    return 0;
}

std::vector<HFrame> GuildGroupedList::GetRows() const {
    std::vector<HFrame> rows;
    for (HFrame group : GetGroups()) std::ranges::copy(UiGetChildren(RowsOf(group)), std::back_inserter(rows));
    return rows;
}

std::optional<GuildGroupedList::RowNotify> GuildGroupedList::ReadRowNotify(const FrNotify& notify) {
    if (notify.code != kCtlListItemNotified) return {};
    const auto& fromGroup = FrameData<FrNotify>(notify.data);
    return RowNotify{.code = fromGroup.code, .row = uint32_t(FrameValue(fromGroup.data))};
}

HFrame GuildGroupedList::FindOrAddGroup(uint32_t group) {
    if (const HFrame known = CtlFrameListGetItem(m_view, int32_t(group))) return known;
    return CtlFrameListAddItem(m_view, {0, int32_t(group), UiWindowProc<Group>, UserWord(m_grouping)});
}

std::vector<HFrame> GuildGroupedList::GetGroups() const { return UiGetChildren(CtlViewGetContent(m_view)); }
