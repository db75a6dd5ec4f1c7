// The help window: a search box, and links to articles about what the player is doing.
#include <set>

#include "Base/rtl/Log.h"
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Guild/GuCli.h"
#include "Const/ConstMission.h"
#include "Const/ConstSkill.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Controls/CtlView.h"
#include "Platform/OsUrl.h"
#include "Ui/Controls/UiCtlWebLink.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Widgets/UiCtlInput.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

TextId MapTypeText(uint32_t map, InstanceType instance) {
    constexpr struct {
        uint32_t first, last;  // map types; ConstMission.h names those that matter elsewhere
        TextId field, town;    // 0: none
    } kTypes[] = {{0, 0, 70143, 70144},   {1, 1, 70150, 70151}, {2, 2, 70145, 0},         {3, 3, 70146, 0},
                  {4, 4, 0, 70147},       {5, 9, 70148, 70149}, {10, 10, 0, 70152},       {11, 11, 70153, 70154},
                  {12, 12, 70150, 70151}, {13, 13, 0, 70155},   {15, 15, 0, 70142},       {16, 16, 70140, 70141},
                  {18, 18, 71286, 0},     {19, 19, 0, 77604},   {20, 20, kTextUnknown, 0}};
    const uint32_t type = ConstMissionGet(map).type;
    for (const auto& row : kTypes) {
        const TextId text = instance == kInstanceField ? row.field : row.town;
        if (text && type >= row.first && type <= row.last) return text;
    }
    // Type 20 has no text of its own. Its row in kTypes only keeps it out of the log.
    LogPrintf(kLogProblem,
              "CHelpEntryGroupFrame::CreateEntryForWikiMission() ERROR: There's no type string for missionId %u and "
              "missionMap (%u)",
              map, uint32_t(instance));
    return kTextUnknown;
}

std::vector<uint32_t> SkillsOnBar() {
    constexpr uint32_t kSlots = 8;
    const AgentId own = ChCliGetOwnAgentId();
    if (!own) return {};
    std::vector<uint32_t> skills;
    for (uint32_t slot = 0; slot < kSlots; ++slot)
        if (const uint32_t skill = ChCliGetSkillBarSkill(own, slot).skill) skills.push_back(skill);
    return skills;
}

enum Topic : uint32_t { kQuests, kGuilds, kRecentMaps, kSkillsSeen, kOwnSkills, kGeneral };

// The links of one topic. The group is hidden while there are none.
class Group : public UiStackWindow {
    enum Child { kHeader, kList };

    void OnCreate(UserWord topic) override {
        constexpr TextId kTitles[] = {69095, 70159, 70160, 70161, 70162};  // by Topic; kGeneral has no header
        m_topic = Topic(topic);
        if (m_topic != kGeneral)
            UiGroupHeaderSetOpen(
                FrameCreate(Frame(), kUiStacked, kHeader, UiCtlGroupHeaderProc, UserWord(TextEncodeId(kTitles[topic]))),
                true);
        m_list = FrameCreate(Frame(), kUiStacked, kList, CtlFrameListProc);
        if (IsSorted())
            CtlFrameListSetCompare(m_list, [](HFrame a, HFrame b) {
                return CtlTextSelectableCompareNumeric(UiWebLinkGetText(a).c_str(), UiWebLinkGetText(b).c_str());
            });
        auto refillOn = [this](auto... notices) { (Listen(notices, [this] { Fill(); }), ...); };
        if (topic == kQuests) refillOn(kChCliQuestAdded, kChCliQuestRemoved, kChCliObjectiveAdded);
        if (topic == kGuilds)
            refillOn(kAllianceGuildAdded, kAllianceGuildRemoved, kAllianceCleared, kGuildJoined, kGuildLeft,
                     kGuildAvailable, kGuildInvitationAdded, kGuildInvitationRemoved);
        if (topic == kRecentMaps) refillOn(kGmRecentMapsChanged);
        if (topic == kSkillsSeen) refillOn(kGmRecentSkillsChanged, kChCliSkillBarChanged);
        if (topic == kOwnSkills) refillOn(kChCliProfessionsChanged, kChCliSkillBarChanged);
        Fill();
    }
    bool IsSorted() const { return m_topic == kQuests || m_topic == kGuilds; }

    HFrame Add(CodedString text) {
        const HFrame link = CtlFrameListAddItem(m_list, {kUiWebLinkIsSpaced, m_count++, UiCtlWebLinkProc});
        UiWebLinkSetText(link, text);
        return link;
    }
    void AddSkill(uint32_t skill) { UiWebLinkSetSkill(Add(TextEncodeId(ConstSkillGet(skill).name)), skill); }
    void AddMap(uint32_t map, InstanceType instance) {
        constexpr TextId kTextMapAndType = 70139;
        if (map >= kConstMaps) return;
        const CodedString text = TextEncodeFormat(
            kTextMapAndType,
            {{kCoded1, TextEncodeId(ConstMissionGet(map).name)}, {kCoded2, TextEncodeId(MapTypeText(map, instance))}});
        UiWebLinkSetMap(Add(text), {map, instance == kInstanceField});
    }

    void FillQuests() {
        for (uint32_t cursor = 0; const ChCliQuest* quest = ChCliQuestEnumNext(cursor);)
            UiWebLinkSetQuest(Add(quest->name.empty() ? TextEncodeId(kTextUnknown) : quest->name.c_str()), quest->id);
        uint32_t noteCursor = 0;
        const bool hasMapObjectives = ChCliNoteEnumNext(noteCursor);
        if (hasMapObjectives) AddMap(MsCliGetMapId(), MsCliGetInstanceType());
    }
    void FillGuilds() {
        std::set<std::u16string> names;
        for (auto* ally = GuCliAllianceNext(); ally; ally = GuCliAllianceNext(ally)) {
            const char16_t* name = ally->guild ? GuCliGuildGetName(ally->guild) : nullptr;
            if (name) names.insert(name);
        }
        for (uint32_t cursor = 0; auto* invitation = GuCliNextInvitation(cursor);) names.insert(invitation->guildName);
        names.erase(u"");
        for (const std::u16string& name : names) UiWebLinkSetGuild(Add(TextEncodePlain(name.c_str())), name.c_str());
    }
    void FillRecentMaps() {
        for (const GmRecentMap& recent : GmGetRecentMapsAndSkills().maps) AddMap(recent.map, recent.instanceType);
    }
    void FillSkillsSeen() {
        constexpr int32_t kMost = 10;
        const std::vector<uint32_t> onBar = SkillsOnBar();
        for (uint32_t skill : GmGetRecentMapsAndSkills().skills)
            if (m_count < kMost && !std::ranges::count(onBar, skill)) AddSkill(skill);
    }
    void FillOwnSkills() {
        constexpr TextId kTextSkillsOf = 70157;
        const AgentId own = ChCliGetOwnAgentId();
        if (!own) return;
        auto addProfession = [this](uint32_t profession) {
            if (!profession || profession >= kConstProfessions) return;
            const CodedString name = TextEncodeId(ConstCharGetProfessionName(profession));
            UiWebLinkSetProfession(Add(TextEncodeFormat(kTextSkillsOf, {{kCoded1, name}})), profession);
        };
        addProfession(ChCliGetPrimaryProfession(own));
        if (ChCliGetSecondaryProfession(own) != ChCliGetPrimaryProfession(own))
            addProfession(ChCliGetSecondaryProfession(own));
        for (uint32_t skill : SkillsOnBar()) AddSkill(skill);
    }
    void FillGeneral() {
        // The pages' numbers are those of OsUrl.h.
        constexpr std::pair<uint32_t, TextId> kPages[] = {{4, 69093}, {5, 69091}, {19, 70158}, {3, 69090}};
        for (const auto& [page, text] : kPages) UiWebLinkSetPage(Add(TextEncodeId(text)), page);
    }
    void Fill() {
        CtlFrameListClear(m_list);
        m_count = 0;
        switch (m_topic) {
            case kQuests: FillQuests(); break;
            case kGuilds: FillGuilds(); break;
            case kRecentMaps: FillRecentMaps(); break;
            case kSkillsSeen: FillSkillsSeen(); break;
            case kOwnSkills: FillOwnSkills(); break;
            case kGeneral: FillGeneral(); break;
        }
        FrameShow(Frame(), m_count);
        Rearrange();
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kHeader && notify.code == kUiHeaderToggled) {
            FrameShow(m_list, notify.data);
            Rearrange();
        } else if (notify.childId == kList && notify.code == kCtlListItemNotified && IsSorted()) {
            const auto& item = FrameData<FrNotify>(notify.data);
            if (item.code != kUiWebLinkTextArrived) return;
            const bool isPreview = item.data;  // the player has a short look at the texts in another language
            if (!isPreview) CtlFrameListSortItem(m_list, item.childId);
        }
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kHeader), kUiFullRow, {kMarginsFixedHeight, 0, 26});
        stack.Gap(kMarginsLeft, 24);
        stack.Place(m_list, kUiFullRow);
    }

    Topic m_topic = kGeneral;
    HFrame m_list = 0;
    int32_t m_count = 0;
};

class Content : public UiStackWindow {
    static constexpr int32_t kGeneralLinks = 1;  // the second child; a wider gap divides it from the articles

    void OnCreate(UserWord) override {
        constexpr TextId kTextGeneral = 69096, kTextArticles = 70163;
        int32_t id = 0;
        auto add = [&](FrameProc proc, UserWord param) { FrameCreate(Frame(), kUiStacked, id++, proc, param); };
        add(UiCtlHeadingTextProc, UserWord(TextEncodeId(kTextGeneral)));
        add(UiWindowProc<Group>, kGeneral);
        add(UiCtlHeadingTextProc, UserWord(TextEncodeId(kTextArticles)));
        for (Topic topic : {kQuests, kOwnSkills, kSkillsSeen, kRecentMaps, kGuilds}) add(UiWindowProc<Group>, topic);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kFrNotifySize) Rearrange();
    }
    void OnGetInsets(FrInsets& insets) override { insets = {6, 4, 6, 4}; }
    void StackChildren(UiStack& stack) const override {
        for (HFrame child : UiGetChildren(Frame())) {
            stack.Place(child, kUiFullRow);
            if (FrameIsVisible(child)) stack.Gap(kMarginsTop, FrameGetId(child) == kGeneralLinks ? 12 : 4);
        }
    }
};

class HelpGuide : public UiWindow {
    enum Child { kSearch, kWords, kLine, kView };

    void OnCreate(UserWord) override {
        constexpr TextId kTextSearch = 70138;
        const HFrame button = FrameCreate(Frame(), kFrArrangedByParent | kUiBtnHasFace, kSearch, UiCtlBtnProc,
                                          UserWord(TextEncodeId(kTextSearch)));
        FrameHandlerSetFlags(button, UiCtlBtnProc, kUiBtnIsCompact, 0);  // a flag of the procedure, not a style
        FrameCreate(Frame(), kFrArrangedByParent, kWords, UiCtlEditLoseFocusProc);
        FrameCreate(Frame(), kFrArrangedByParent | kUiSeparatorIsThick, kLine, UiCtlSeparatorProc);
        const CtlViewChild content = {0, UiWindowProc<Content>};
        FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, kView, UiViewProc, UserWord(&content));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kWords && notify.code == kCtlEditEnter) CtlBtnActivate(Get(kSearch));
        if (notify.childId != kSearch || notify.code != kCtlBtnActivated) return;
        const std::u16string words = CtlEditGetText(Get(kWords));
        UiOpenUrl(words.empty() ? OsUrlBuild(kOsUrlWikiPage) : OsUrlOpenSearch(words.c_str()));
    }
    void OnArrange(const FrArrange& area) override {
        UiStack stack(area);
        const FrRect button =
            stack.Place(Get(kSearch), kMarginsBottom | kMarginsRight | kMarginsSubtractHeight, {kMarginsMinWidth, 100});
        const float height = FrameMeasure(Get(kWords), area.ClientSize()).y;
        FrameSetRect(Get(kWords), {0, (button.Height() - height) / 2}, {std::max(button.x0 - 3, 0.0f), height});
        stack.Place(Get(kLine), kUiLastRow);
        stack.Place(Get(kView), kMarginsFill);
    }
};

}  // namespace

UserWord GmHelpGuideProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<HelpGuide>(msg, data, result);
}
