// A group of a skill list, which the player can open and close.
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Frame/Margins.h"
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

constexpr CtlMessage<std::pair<uint32_t, std::u16string>()> GetOrderAndTitle{69};

// Returns whether `a` comes after `b`.
bool SkListCompareEntryNames(HFrame a, HFrame b) { return SkEntryGetName(a) > SkEntryGetName(b); }

// Icons are arranged in as many columns as fit.
struct Grid {
    Grid(std::span<const HFrame> items, float width)
        : cell(items.empty() ? Vec2{} : FrameMeasure(items[0], {width, 0})),
          columns(cell.x > 0 ? std::max(1u, uint32_t(width / cell.x)) : 1) {}
    Vec2 cell;
    uint32_t columns;
};
Vec2 MeasureGrid(std::span<const HFrame> items, Vec2 available) {
    const Grid grid(items, available.x);
    return grid.cell * Vec2{float(grid.columns), float((items.size() + grid.columns - 1) / grid.columns)};
}
void ArrangeGrid(std::span<const HFrame> items, Vec2 size) {
    const Grid grid(items, size.x);
    const Vec2 first = {(size.x - float(grid.columns) * grid.cell.x) / 2, size.y - grid.cell.y};
    for (size_t i = 0; i < items.size(); ++i)
        FrameSetRect(items[i], first + grid.cell * Vec2{float(i % grid.columns), -float(i / grid.columns)}, grid.cell);
}

class Group : public UiWindow {
    enum Child { kHeader, kList };
    static constexpr float kIndent = 10;

    static int32_t EntryId(uint32_t skill, uint32_t copy) { return int32_t(copy << 16 | skill); }
    HFrame FindEntry(uint32_t skill, uint32_t copy) const { return FrameGetChild(Get(kList), EntryId(skill, copy)); }
    uint32_t CountSkill(uint32_t skill) const {
        uint32_t count = 0;
        while (FindEntry(skill, count)) ++count;
        return count;
    }
    SkListSkill GetSelection() const {
        const CtlListSelection selection = CtlFrameListGetSelection(Get(kList));
        return selection.isSome ? SkEntryGetSkill(FrameGetChild(Get(kList), selection.id)) : SkListSkill{};
    }

    void OnCreate(UserWord record) override {
        constexpr uint32_t kStyle = kFrArrangedByParent | kFrSizesParent;
        const SkGroupInfo& info = *reinterpret_cast<const SkGroupInfo*>(record);
        m_order = info.order;
        m_title = info.title ? info.title : u"";
        if (!m_title.empty()) UiGroupHeaderSetOpen(FrameCreate(Frame(), kStyle, kHeader, UiCtlGroupHeaderProc), false);
        const HFrame list =
            FrameCreate(Frame(), kStyle | kFrHidden | kCtlListMovesSelection, kList, CtlFrameListSelectProc);
        CtlFrameListSetCompare(list, SkListCompareEntryNames);
        SetCount(0);
    }
    void SetCount(uint32_t count) {
        constexpr TextId kTextTitleAndCount = 59833;
        m_count = count;
        if (Get(kHeader))
            UiGroupHeaderSetTitle(Get(kHeader),
                                  TextEncodeFormat(kTextTitleAndCount, {{kCoded1, m_title.c_str()}, {kNum1, count}}));
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        const HFrame list = Get(kList);
        switch (code) {
            case CtlListItemDeselect: CtlFrameListDeselect(list); break;
            case CtlListItemSelect:
                if (m_count && !GetSelection().skill)
                    CtlFrameListSelect(list, CtlFrameListEnumItem(list, {kCtlListFirst}).id);
                break;
            case SkGroupAdd: Add(SkGroupAdd.Read(data)); break;
            case SkGroupRemove: {
                const uint32_t skill = SkGroupRemove.Read(data), count = CountSkill(skill);
                EdCheck(count);
                SetCount(m_count - 1);
                CtlFrameListRemoveItem(list, EntryId(skill, count - 1));
                break;
            }
            case SkGroupIsEmpty: SkGroupIsEmpty.Answer(result) = !m_count; break;
            case GetOrderAndTitle:
                GetOrderAndTitle.Answer(result) = {m_order, Get(kHeader) ? UiGroupHeaderGetTitle(Get(kHeader)) : u""};
                break;
            case SkGroupGetSelection: SkGroupGetSelection.Answer(result) = GetSelection(); break;
            case SkGroupCountSkill: SkGroupCountSkill.Answer(result) = CountSkill(SkGroupCountSkill.Read(data)); break;
            case SkGroupGetSkills:
                for (const HFrame entry : UiGetChildren(list))
                    SkGroupGetSkills.Answer(result).push_back(SkEntryGetSkill(entry));
                break;
            case SkGroupSelectSkill:
                if (const HFrame entry = FindEntry(SkGroupSelectSkill.Read(data), 0))
                    CtlFrameListSelect(list, FrameGetId(entry));
                break;
            case SkPartSetAgent:
                m_agent = SkPartSetAgent.Read(data);
                for (const HFrame entry : UiGetChildren(list)) SkPartSetAgent(entry, m_agent);
                break;
            case SkPartSetEntryKind:
                m_kind = SkPartSetEntryKind.Read(data);
                if (FrameIsVisible(list)) BuildEntries();
                CtlFrameListSetArrange(list, m_kind == kSkRows ? nullptr : ArrangeGrid);
                CtlFrameListSetMeasure(list, m_kind == kSkRows ? nullptr : MeasureGrid);
                break;
            case SkGroupSetOpen: SetOpen(data); break;
            default: return false;
        }
        return true;
    }

    void Add(const SkListSkill& skill) {
        const HFrame entry = CtlFrameListAddItem(
            Get(kList), {FrameGetStyle(Frame(), kSkListHasNoCard), EntryId(skill.skill, CountSkill(skill.skill)),
                         GmCtlSkListEntryProc, UserWord(&skill)});
        SkPartSetAgent(entry, m_agent);
        if (FrameIsVisible(Get(kList))) SkPartSetEntryKind(entry, m_kind);
        SetCount(m_count + 1);
    }
    // Entries are built only when their group opens, since there may be hundreds.
    void BuildEntries() const {
        for (const HFrame entry : UiGetChildren(Get(kList))) SkPartSetEntryKind(entry, m_kind);
        CtlFrameListSort(Get(kList));
    }
    void SetOpen(bool isOpen) const {
        if (isOpen == FrameIsVisible(Get(kList))) return;
        if (Get(kHeader)) UiGroupHeaderSetOpen(Get(kHeader), isOpen);
        if (isOpen) BuildEntries();
        FrameShow(Get(kList), isOpen);
        Rearrange();
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kHeader) {
            if (notify.code == kUiHeaderToggled) FrameNotifyParent(Frame(), kSkGroupToggled, notify.data);
            if (notify.code == kUiHeaderTitleArrived) {
                const bool isPreview = notify.data;  // of another language
                // An empty group isn't sorted: it is still being filled, or about to be removed.
                if (!isPreview && m_count) FrameNotifyParent(Frame(), kSkPartRenamed);
            }
        } else if (notify.code == kCtlListItemNotified) {
            const auto& told = FrameData<FrNotify>(notify.data);
            if (told.code == kSkPartRenamed) return CtlFrameListSortItem(Get(kList), told.childId);
            FrameNotifyParent(Frame(), told.code, told.data, told.answer);
        } else if (notify.code == kCtlListDeselected) {
            TellSelection();
        } else if (notify.code == kCtlListSelected) {
            CtlNotify(Frame(), kCtlListItemWantsSelect);
            if (IsAlive()) TellSelection();
        }
    }
    void TellSelection() const {
        SkListSkill selection = GetSelection();
        FrameNotifyParent(Frame(), kSkGroupSelected, &selection);
    }

    void OnMeasure(const FrMeasure& measure) override {
        float height = Get(kHeader) ? FrameMeasure(Get(kHeader), {measure.width, 0}).y : 0;
        const float indent = Get(kHeader) ? kIndent : 0;
        if (FrameIsVisible(Get(kList)))
            height += FrameMeasure(Get(kList), {std::max(0.0f, measure.width - indent), 0}).y;
        *measure.wanted = {measure.width, height};
    }
    void OnArrange(const FrArrange& arrange) override {
        if (!arrange.width || !arrange.height) return;
        FrRect rect = {0, 0, arrange.width, arrange.height};
        if (const HFrame header = Get(kHeader)) {
            MarginsPlaceFrame(header, kMarginsTop | kMarginsFillWidth | kMarginsSubtractHeight, rect,
                              {kMarginsFixedHeight, 0, FrameMeasure(header, {arrange.width, 0}).y});
            MarginsInsetRect(kMarginsLeft, rect, kIndent);
        }
        if (FrameIsVisible(Get(kList))) MarginsPlaceFrame(Get(kList), kMarginsFill, rect);
    }

    uint32_t m_order = 0, m_count = 0;
    std::u16string m_title;  // coded
    AgentId m_agent = 0;
    SkEntryKind m_kind = kSkRows;
};

}  // namespace

UserWord GmCtlSkListGroupProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Group>(msg, data, result);
}

bool SkListCompareGroups(HFrame a, HFrame b) { return GetOrderAndTitle(a) > GetOrderAndTitle(b); }
