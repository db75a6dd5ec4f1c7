#include "Ui/Controls/Skill/GmCtlSkList.h"

#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMatch.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/Margins.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

class SkillList : public UiWindow {
    enum Child { kView, kSealedDeck, kMode, kEntryKind, kCard, kCaption };

    void OnCreate(UserWord) override {
        constexpr int32_t kScrollStep = 64;
        constexpr uint32_t kOwnProfessions = 0;  // the first choice for a sealed deck: see SkSealedDeck
        const CtlViewChild groups = {kCtlListMovesSelection, CtlFrameListSelectProc};
        const HFrame view = FrameCreate(Frame(), kCtlViewHasBarRight, kView, UiViewProc, UserWord(&groups));
        CtlViewSetStep(view, kScrollStep);
        CtlFrameListSetCompare(view, SkListCompareGroups);
        FrameHandlerPush(view, UiCtlImageBorderProc, kUiBorderIsPlain);
        if (ConstSealedDeckIsMap(MsCliGetMapId())) AddOption(kSealedDeck, kSkOptionSealedDeck, kOwnProfessions);
        AddOption(kMode, kSkOptionMode, m_mode);
        AddOption(kEntryKind, kSkOptionEntryKind, m_entryKind);
        if (!FrameGetStyle(Frame(), kSkListHasNoCard)) FrameCreate(Frame(), 0, kCard, GmCtlSkCardProc);
        FrameCreate(Frame(), kFrArrangedByParent | kCtlTextIsOneLine, kCaption, UiCtlHeadingTextProc);

        Listen(kPrefValueChanged, &SkillList::OnPreference);
        Listen(kChCliProfessionsChanged, [this](const ChCliProfessions& professions) {
            if (professions.agent == m_agent && m_mode == kSkListByProfession) Regroup();
        });
        Listen(kSkListGroupOpenChanged, [this](const GmSkListGroupChange& change) {
            const HFrame group = FindGroup(change.key.group);
            if (group && change.agent == m_agent && change.key == KeyOf(group)) SkGroupSetOpen(group, change.isOpen);
        });
    }
    void AddOption(Child id, SkOptionKind kind, uint32_t value) const {
        SkOptionShow(FrameCreate(Frame(), kFrArrangedByParent, id, GmCtlSkListOptionProc, kind), value);
    }
    void OnPreference(const PrefChange& change) {
        if (change.index == kPrefSkillListSortMethod && Assign(m_mode, SkListMode(PrefGetValue(change.index)))) {
            SkOptionShow(Get(kMode), m_mode);
            Regroup();
        }
        if (change.index == kPrefSkillListViewMode && Assign(m_entryKind, SkEntryKind(PrefGetValue(change.index)))) {
            SkOptionShow(Get(kEntryKind), m_entryKind);
            for (const HFrame group : Groups()) SkPartSetEntryKind(group, m_entryKind);
        }
    }

    std::vector<HFrame> Groups() const { return UiGetChildren(CtlViewGetContent(Get(kView))); }
    HFrame FindGroup(uint32_t key) const { return CtlFrameListGetItem(Get(kView), int32_t(key)); }
    HFrame GroupOf(uint32_t skill) const { return FindGroup(SkListGetGroupInfo(m_mode, skill, m_agent).key); }
    GmSkListGroupKey KeyOf(HFrame group) const { return {m_kind, m_mode, uint32_t(FrameGetId(group))}; }
    SkListSkill GetSelection() const {
        const CtlListSelection selection = CtlFrameListGetSelection(Get(kView));
        return selection.isSome ? SkGroupGetSelection(FindGroup(uint32_t(selection.id))) : SkListSkill{};
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case SkListMsgClear: CtlFrameListClear(Get(kView)); break;
            case SkListMsgAddSkill: Add(SkListMsgAddSkill.Read(data)); break;
            case SkListMsgRemoveSkill: Remove(SkListMsgRemoveSkill.Read(data)); break;
            case SkListMsgIsEmpty: SkListMsgIsEmpty.Answer(result) = CtlFrameListIsEmpty(Get(kView)); break;
            case SkListMsgGetSelection: SkListMsgGetSelection.Answer(result) = GetSelection(); break;
            case SkListMsgCountSkill: {
                const uint32_t skill = SkListMsgCountSkill.Read(data);
                const HFrame group = GroupOf(skill);
                SkListMsgCountSkill.Answer(result) = group ? SkGroupCountSkill(group, skill) : 0;
                break;
            }
            case SkListMsgSelectSkill: Select(SkListMsgSelectSkill.Read(data)); break;
            case SkListMsgSetAgent: SetAgent(SkListMsgSetAgent.Read(data)); break;
            case SkListMsgSetListKind:
                if (Assign(m_kind, SkListMsgSetListKind.Read(data))) OpenAsRemembered();
                break;
            case SkListMsgSetCaption: CtlTextSetText(Get(kCaption), SkListMsgSetCaption.Read(data)); break;
            default: return false;
        }
        return true;
    }

    void Add(const SkListSkill& skill) const {
        EdCheck(skill.skill);
        const SkGroupInfo info = SkListGetGroupInfo(m_mode, skill.skill, m_agent);
        const HFrame view = Get(kView);
        const bool isFirst = CtlFrameListIsEmpty(view);
        HFrame group = FindGroup(info.key);
        if (!group) {
            group = CtlFrameListAddItem(view, {FrameGetStyle(Frame(), kSkListHasNoCard), int32_t(info.key),
                                               GmCtlSkListGroupProc, UserWord(&info)});
            SkPartSetAgent(group, m_agent);
            SkPartSetEntryKind(group, m_entryKind);
            SkGroupSetOpen(group, GmSkListCtxGetState(m_agent, KeyOf(group)));
        }
        SkGroupAdd(group, skill);
        if (isFirst) CtlFrameListSelect(view, int32_t(info.key));  // the group then selects this skill
    }
    void Remove(uint32_t skill) const {
        const HFrame group = GroupOf(skill);
        EdCheck(group);
        SkGroupRemove(group, skill);
        if (FrameIsValid(group) && SkGroupIsEmpty(group)) CtlFrameListRemoveItem(Get(kView), FrameGetId(group));
    }
    void Select(uint32_t skill) const {
        if (const HFrame group = skill ? GroupOf(skill) : 0) SkGroupSelectSkill(group, skill);
    }
    void Regroup() const {
        const SkListSkill selection = GetSelection();
        std::vector<SkListSkill> skills;
        for (const HFrame group : Groups())
            for (const SkListSkill& skill : SkGroupGetSkills(group)) skills.push_back(skill);
        CtlFrameListClear(Get(kView));
        for (const SkListSkill& skill : skills) Add(skill);
        Select(selection.skill);
    }
    void SetAgent(AgentId agent) {
        if (!Assign(m_agent, agent)) return;
        if (Get(kCard)) SkCardMsgSetAgent(Get(kCard), agent);
        for (const HFrame group : Groups()) SkPartSetAgent(group, agent);
        if (m_mode == kSkListByProfession)
            Regroup();  // opens the new groups, too
        else
            OpenAsRemembered();
    }
    void OpenAsRemembered() const {
        for (const HFrame group : Groups()) SkGroupSetOpen(group, GmSkListCtxGetState(m_agent, KeyOf(group)));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kView) {
            if (notify.code == kCtlListItemNotified) OnGroup(FrameData<FrNotify>(notify.data));
        } else if (notify.childId == kCard) {
            if (notify.code >= kFrFirstOwnNotify) FrameNotifyParent(Frame(), notify.code, notify.data, notify.answer);
        } else if (notify.code == kSkOptionChosen) {
            OnOption(notify.childId, uint32_t(FrameValue(notify.data)));
        }
    }
    static void OnOption(int32_t option, uint32_t value) {
        if (option != kSealedDeck)
            return PrefSetValue(option == kMode ? kPrefSkillListSortMethod : kPrefSkillListViewMode, value);
        FrameBroadcast(kSkListSealedDeckChosen, {.seed = PrefGetValue(kPrefSealedSeed),
                                                 .size = PrefGetValue(kPrefSealedCount),
                                                 .showsAllProfessions = value != 0});
    }
    void OnGroup(const FrNotify& told) const {
        switch (told.code) {
            case kSkPartAsksDragSize: return FrameNotifyParent(Frame(), kSkAsksDragSize, told.data, told.answer);
            case kSkPartAsksMayDrag: return FrameNotifyParent(Frame(), kSkAsksMayDrag, told.data, told.answer);
            case kSkPartRenamed: return CtlFrameListSortItem(Get(kView), told.childId);
            case kSkGroupToggled: {
                const bool isRemembered = GmSkListCtxToggleState(m_agent, KeyOf(told.child));
                if (!isRemembered)
                    SkGroupSetOpen(told.child, told.data);  // otherwise kSkListGroupOpenChanged does this
                return;
            }
            case kSkGroupSelected:
                if (const HFrame card = Get(kCard)) {
                    SkCardMsgSetSkill(card, FrameData<SkListSkill>(told.data).skill);
                    SkCardMsgSetFlags(card, FrameData<SkListSkill>(told.data).flags);
                }
                return FrameNotifyParent(Frame(), kSkListSelected, told.data);
        }
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = measure.Available(); }
    void OnArrange(const FrArrange& arrange) override {
        constexpr float kCardHeight = 145, kCardGap = 3, kLeastForGroups = 60;
        if (!arrange.width || !arrange.height) return;
        FrRect top = {0, 0, arrange.width, arrange.height}, rest = top;
        float topHeight = 0;
        for (const Child option : {kEntryKind, kMode, kSealedDeck})
            if (Get(option)) {
                const FrRect place =
                    MarginsPlaceFrame(Get(option), kMarginsTop | kMarginsRight | kMarginsSubtractWidth, top);
                topHeight = std::max(topHeight, place.Height());
            }
        MarginsInsetRect(kMarginsTop, top, 4);
        MarginsPlaceFrame(Get(kCaption), kMarginsTop | kMarginsLeft, top);
        MarginsInsetRect(kMarginsTop, rest, topHeight + 2);
        if (const HFrame card = Get(kCard)) {
            const bool hasRoom = rest.Height() >= kCardHeight + kCardGap + kLeastForGroups;
            FrameShow(card, hasRoom);
            FrameSetRect(card, {0, 0}, {arrange.width, kCardHeight});
            if (hasRoom) rest.y0 += kCardHeight + kCardGap;
        }
        MarginsPlaceFrame(Get(kView), kMarginsFill, rest);
    }

    AgentId m_agent = 0;
    SkListKind m_kind = kSkListForgetful;
    SkListMode m_mode = SkListMode(PrefGetValue(kPrefSkillListSortMethod));
    SkEntryKind m_entryKind = SkEntryKind(PrefGetValue(kPrefSkillListViewMode));
};

}  // namespace

UserWord GmCtlSkListProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<SkillList>(msg, data, result);
}
