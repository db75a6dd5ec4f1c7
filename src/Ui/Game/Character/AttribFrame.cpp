// CharacterProgressProc (Attrib.h): the window about the player's character, with its general page.
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstChar.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Game/Common/GmAgentDoll.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiCtlProgress.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"
#include "View/Agent/AvApi.h"

namespace {

bool IsProfession(uint32_t profession) { return profession && profession < kConstProfessions; }

uint32_t GetExperience() { return uint32_t(std::max(ChCliGetPointBalance(kBalanceExperience), 0)); }

CodedString BalanceTip(uint32_t balance) {
    constexpr TextId kTextLevel = 769, kTextSkillPoints = 773, kTextToNextLevel = 774, kTextToNextPoint = 775;
    constexpr int32_t kHighestLevel = 20;
    if (balance == kBalanceLevel) return TextEncodeId(kTextLevel);
    if (balance == kBalanceSkillPoints) {
        const auto earned = uint32_t(ChCliGetPointBalance(kBalanceSkillPointsEarned));
        const uint32_t spent = earned - uint32_t(ChCliGetPointBalance(balance));
        return TextEncodeFormat(kTextSkillPoints, {{kNum1, spent}, {kNum2, earned}});
    }
    return TextEncodeFormat(ChCliGetPointBalance(kBalanceLevel) < kHighestLevel ? kTextToNextLevel : kTextToNextPoint,
                            {{kNum1, ExperienceLevelBounds(GetExperience()).next - GetExperience()}});
}

// Experience, level and skill points. The id of each child is its ChCliBalance.
class AttribStats : public UiStackWindow {
    void OnCreate(UserWord) override {
        constexpr TextId kTextLevel = 768, kTextSkillPoints = 772;
        UiStatSetLabel(Add(kBalanceLevel, UiCtlStatProc), TextEncodeId(kTextLevel));
        UiStatSetLabel(Add(kBalanceSkillPoints, UiCtlStatProc), TextEncodeId(kTextSkillPoints));
        const HFrame bar = Add(kBalanceExperience, UiCtlProgressStatusProc);
        UiProgressStatusSetFill(bar, UiStatusFill::kExperience);
        FrameSetTooltipPlacement(bar, kFrTipTop, kFrTipBottom);
        Listen(kChCliBalanceChanged, [this] { Refresh(); });
        Refresh();
    }
    HFrame Add(ChCliBalance balance, FrameProc proc) const {
        const HFrame child = FrameCreate(Frame(), kUiStacked, int32_t(balance), proc);
        FrameSetMouseFlags(child, kFrTakesLeft | kFrTakesHover, 0);
        UiSetLiveTip(child, BalanceTip, balance, kChCliBalanceChanged.code);
        return child;
    }
    void Refresh() const {
        constexpr TextId kTextExperience = 776;
        for (ChCliBalance balance : {kBalanceLevel, kBalanceSkillPoints})
            UiStatSetNumber(Get(int32_t(balance)), ChCliGetPointBalance(balance));
        const HFrame bar = Get(kBalanceExperience);
        const ExperienceBounds level = ExperienceLevelBounds(GetExperience());
        CtlProgressSetMaximum(bar, level.next - level.start);
        CtlProgressSetValue(bar, GetExperience() - level.start);
        CtlProgressSetText(bar, TextEncodeFormat(kTextExperience, {{kNum1, GetExperience()}}));
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kBalanceExperience), kUiLastRow);
        stack.Gap(kMarginsBottom, 2);
        UiStack right = stack;  // a copy, so that the level is placed in the same line
        right.Place(Get(kBalanceSkillPoints), kMarginsBottom | kMarginsRight);
        stack.Place(Get(kBalanceLevel), kMarginsBottom | kMarginsLeft | kMarginsSubtractHeight);
    }
};

// Some of the server's statistics about the character, under a title. Creation parameter: the group, 0 or 1. The
// general page shows only group 1. Nothing shows group 0, or the first row of GetStat's table.
class StatGroup : public UiStackWindow {
    struct Stat {
        TextId label, tip;
        uint32_t value;           // index in ChCliStatsRecord::values
        TextId zero = kTextNone;  // shown instead of 0
    };
    static constexpr int32_t kTitle = -1;

    static const Stat& GetStat(int32_t kind) {
        static constexpr Stat kStats[] = {{68595, 68596, 4},        {61663, 63127, 1}, {68598, 68599, 5},
                                          {59949, 63129, 3, 63456}, {59950, 63130, 2}, {61664, 63131, 0}};
        return kStats[kind];
    }

    void OnCreate(UserWord group) override {
        constexpr TextId kTitles[] = {68597, 68600};
        m_kinds = group ? std::vector{2} : std::vector{3, 4, 5, 1};  // in the order of display
        FrameSetFont(FrameCreate(Frame(), kUiStacked | kCtlTextIsCentered, kTitle, CtlTextProc,
                                 UserWord(TextEncodeId(kTitles[group]))),
                     kStyleLabel);
        for (int32_t kind : m_kinds) {
            const HFrame item = FrameCreate(Frame(), kUiStacked, kind, UiCtlStatProc);
            UiStatSetLabel(item, TextEncodeId(GetStat(kind).label));
            FrameSetMouseFlags(item, kFrTakesHover, 0);
            UiSetTip(item, TextEncodeId(GetStat(kind).tip), kUiTipIsNarrow);
        }
        Listen(kChCliStatsCreated, &StatGroup::Show);
        Listen(kChCliStatsChanged, &StatGroup::Show);
        Show(ChCliGetStatsRecord() ? *ChCliGetStatsRecord() : ChCliStatsRecord{});
    }
    void Show(const ChCliStatsRecord& record) {
        for (int32_t kind : m_kinds) {
            const Stat& stat = GetStat(kind);
            if (record.values[stat.value] || stat.zero == kTextNone)
                UiStatSetNumber(Get(kind), record.values[stat.value]);
            else
                UiStatSetText(Get(kind), TextEncodeId(stat.zero));
        }
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kTitle), kUiFullRow);
        for (int32_t kind : m_kinds) stack.Place(Get(kind), kUiFullRow);
    }

    std::vector<int32_t> m_kinds;  // rows of GetStat's table; also the ids of the frames
};

class GeneralPage : public UiStackWindow {
    enum Child { kCharacter, kNotice, kGroup };
    static constexpr TextId kTextNotice = 59946;

    void OnCreate(UserWord) override {
        constexpr uint32_t kMapOfNotice = 549;
        FrameCreate(Frame(), kUiStacked | kFrHidden, kNotice, CtlTextMlProc, UserWord(TextEncodeId(kTextNotice)));
        FrameCreate(Frame(), kUiStacked | kFrHidden, kCharacter, CtlTextMlProc);
        FrameCreate(Frame(), kUiStacked, kGroup, UiWindowProc<StatGroup>, 1);
        Listen(kChCliStatsCreated, &GeneralPage::ShowName);
        Listen(kChCliStatsRenamed, &GeneralPage::ShowName);
        if (const ChCliStatsRecord* record = ChCliGetStatsRecord()) ShowName(*record);
        Listen(kChCliHeroDataAdded, [this] { AskForNotice(); });
        Listen(kChCliMapBitsChanged, [this] { AskForNotice(); });
        Listen(kChCliMapUnlocked, [this](const ChCliMapUnlock& unlocked) {
            if (unlocked.map == kMapOfNotice) AskForNotice();
        });
        AskForNotice();
    }
    // OnTextReady hides the notice in languages that have no text for it.
    void AskForNotice() const { FrameRequestText(Frame(), TextEncodeId(kTextNotice)); }
    void OnTextReady(const FrTextReady& notice) override {
        FrameShow(Get(kNotice), *notice.text);
        Rearrange();
    }
    void ShowName(const ChCliStatsRecord& record) {
        constexpr TextId kTextCharacter = 59947;
        FrameShow(Get(kCharacter), !record.name.empty());
        if (!record.name.empty())
            CtlTextMlSetText(Get(kCharacter),
                             TextEncodeFormat(kTextCharacter, {{kStr1, CtlTextMlQuote(record.name).c_str()}}));
        Rearrange();
    }
    void StackChildren(UiStack& stack) const override {
        for (Child text : {kCharacter, kNotice})
            if (stack.Place(Get(text), kUiFullRow).Height() > 0) stack.Gap(kMarginsTop, LineHeight());
        stack.Place(Get(kGroup), kUiLeftLine, {kMarginsFixedWidth, 120});
        stack.Gap(kMarginsTop, LineHeight());
    }
};

class AttribFrame : public UiStackWindow {
    enum Child { kStats, kDoll, kPages, kName, kProfessions };
    enum Page { kGeneral, kStandings, kTitles };
    static inline int32_t s_page = kGeneral;

    void OnCreate(UserWord) override {
        constexpr TextId kTextStandings = 27539, kTextTitles = 27540, kTextGeneral = 61659;
        FrameSetMinSize(Frame(), 300, 300);
        FrameCreate(Frame(), kFrArrangedByParent, kStats, UiWindowProc<AttribStats>);
        const HFrame doll = FrameCreate(Frame(), kFrArrangedByParent | kGmAgentDollHasBorder, kDoll, GmAgentDollProc);
        GmAgentDollSetAgent(doll, ChCliGetOwnAgentId());
        GmAgentDollSetPreset(doll, {.preset = kGmDollPortrait, .isAtOnce = true});
        GmAgentDollSetInteraction(doll, {});

        const HFrame pages = FrameCreate(Frame(), kFrArrangedByParent, kPages, UiCtlPageProc);
        const CtlViewChild general = {0, UiWindowProc<GeneralPage>};
        CtlPageAddPage(pages, {TextEncodeId(kTextStandings), 0, kStandings, AttribStandingsProc});
        CtlPageAddPage(pages, {TextEncodeId(kTextTitles), 0, kTitles, AttribTitlesProc});
        CtlPageAddPage(pages,
                       {TextEncodeId(kTextGeneral), kCtlViewHasBarRight, kGeneral, UiViewProc, UserWord(&general)});
        CtlPageShow(pages, s_page);

        const uint32_t line = kFrArrangedByParent | kCtlTextIsOneLine;
        FrameSetFont(FrameCreate(Frame(), line, kProfessions, CtlTextProc), kStyleList);
        FrameSetFont(FrameCreate(Frame(), line, kName, CtlTextProc, UserWord(GmTextPlayerName(MsCliGetPlayerNumber()))),
                     kStyleLabel);
        Listen(kAvProfessionsChanged, [this](const AvProfessions& changed) {
            if (changed.agent == ChCliGetOwnAgentId()) ShowProfessions();
        });
        ShowProfessions();
    }
    void ShowProfessions() const {
        constexpr TextId kTextBoth = 767;
        const auto name = [](uint32_t profession) {
            return TextEncodeId(IsProfession(profession) ? ConstCharGetProfessionName(profession) : kTextEmpty);
        };
        const AvProfessions own = AvGetAgentProfessions(ChCliGetOwnAgentId());
        CtlTextSetText(Get(kProfessions),
                       IsProfession(own.secondary)
                           ? TextEncodeFormat(kTextBoth, {{kCoded1, name(own.primary)}, {kCoded2, name(own.secondary)}})
                           : name(own.primary));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kPages && notify.code == kCtlPagePicked) s_page = CtlPageGetCurrent(Get(kPages));
    }
    void StackChildren(UiStack& stack) const override {
        stack.PlaceBeside(Get(kDoll), UiFixed(52, 52), 10, [this](UiStack& beside) {
            beside.Gap(kMarginsTop, 8);
            beside.Place(Get(kName), kUiLeftLine);
            beside.Gap(kMarginsTop, 6);
            beside.Place(Get(kProfessions), kUiLeftLine);
        });
        stack.Gap(kMarginsTop, 2);
        stack.Place(Get(kStats), kUiFullRow);
        stack.Gap(kMarginsTop, 4);
        stack.Place(Get(kPages), kMarginsFill);
    }
};

}  // namespace

UserWord CharacterProgressProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AttribFrame>(msg, data, result);
}
