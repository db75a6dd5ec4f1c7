// GmDeckBuilderProc (GmSkills.h): the window for choosing skills, attributes and the second profession.
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlText.h"
#include "Settings/Pref.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmSelfOrHeroPicker.h"
#include "Ui/Game/Skills/GmDeckPanel.h"
#include "Ui/Game/Skills/GmSkills.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

class AttributePanel : public UiStackWindow {
    enum Child { kList, kHeader };

    void OnCreate(UserWord) override {
        FrameCreate(Frame(), kUiStacked | kAttribListHasNoBorder, kList, AttribListProc);
        FrameCreate(Frame(), kUiStacked, kHeader, UiCtlGroupHeaderProc);
        ShowOrHideList();
        ShowPoints();
        Listen(kChCliAttribPointsChanged, [this] { ShowPoints(); });
        Listen(kChCliAttribPointTotalChanged, [this] { ShowPoints(); });
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefDeckShowsAttributes) ShowOrHideList();
        });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != DeckSetAgent) return false;
        m_agent = DeckSetAgent.Read(data);
        AttribListSetAgent(Get(kList), m_agent);
        ShowPoints();
        return true;
    }
    void ShowPoints() const {
        constexpr TextId kTextPoints = 57737;
        UiGroupHeaderSetTitle(Get(kHeader),
                              m_agent ? TextEncodeFormat(kTextPoints, {{kNum1, ChCliAttribGetPoints(m_agent)},
                                                                       {kNum2, ChCliAttribGetPointTotal(m_agent)}})
                                      : TextEncodeId(kTextUnknown));
    }
    void ShowOrHideList() const {
        const bool isOpen = PrefGetFlag(kPrefDeckShowsAttributes);
        UiGroupHeaderSetOpen(Get(kHeader), isOpen);
        FrameShow(Get(kList), isOpen);
        Rearrange();
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kHeader && notify.code == kUiHeaderToggled)
            PrefSetFlag(kPrefDeckShowsAttributes, notify.data != nullptr);
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kHeader), kUiFullRow);
        stack.Place(Get(kList), kUiFullRow);
    }

    AgentId m_agent = 0;
};

class DeckBuilder : public UiWindow {
    enum Child { kAttributes, kProfessions, kSeparator, kLabel, kRoster, kPanel, kTemplates };

    void OnCreate(UserWord firstAgent) override {
        constexpr TextId kTextProfession = 44161;
        // Hides the attributes, the profession and the templates on maps that provide the skills.
        const uint32_t style = kUiStacked | (MsCliMapGivesSkills() ? kFrHidden : 0u);
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameCreate(Frame(), style, kAttributes, UiWindowProc<AttributePanel>);
        FrameCreate(Frame(), style, kProfessions, UiCtlDropListProc);
        FrameCreate(Frame(), style, kTemplates, GmBlankProc);  // a placeholder for the menu of templates
        FrameCreate(Frame(), style, kSeparator, UiCtlSeparatorProc);
        const HFrame label = FrameCreate(Frame(), style | kCtlTextIsOneLine, kLabel, CtlTextProc,
                                         UserWord(TextEncodeId(kTextProfession)));
        FrameSetFont(label, kStyleLabel);
        CtlTextSetColor(label, kUiLabelText);
        FrameCreate(Frame(), kFrArrangedByParent, kPanel, GmDeckPanelProc);
        const HFrame roster = FrameCreate(Frame(), style, kRoster, GmSelfOrHeroPickerProc);
        if (firstAgent) GmSelfOrHeroPickerSelect(roster, *reinterpret_cast<const AgentId*>(firstAgent));
        SetAgent(GmSelfOrHeroPickerGetAgent(roster));
        // The reminder of unspent attribute points isn't needed here, where the player can spend them.
        if (FrameIsVisible(Get(kAttributes))) PrefSetFlag(kPrefShowLevelPoints, false);

        Listen(kChCliSecondaryBitsChanged, [this] { ListProfessions(); });
        Listen(kChCliProfessionsChanged, [this] { ListProfessions(); });
        Listen(kGmQueryDeckBuilderAgent, [this](AgentId& shown) { shown = m_agent; });
    }
    void OnDestroy() override {
        m_agent = 0;  // also the answer to kGmQueryDeckBuilderAgent from now on
        FrameBroadcast(kGmDeckBuilderShows, m_agent);
    }

    void SetAgent(AgentId agent) {
        constexpr TextId kTextSkills = 78942, kTextSkillsAndAttributes = 35886, kTextTitleAndName = 51772;
        if (!Assign(m_agent, agent)) return;
        DeckSetAgent(Get(kAttributes), agent);
        DeckSetAgent(Get(kPanel), agent);
        ListProfessions();
        const CodedString title = TextEncodeId(MsCliMapGivesSkills() ? kTextSkills : kTextSkillsAndAttributes);
        const bool hasName = agent && FrameIsVisible(Get(kRoster));
        FrameSetTitle(Frame(), hasName ? TextEncodeFormat(kTextTitleAndName,
                                                          {{kCoded1, title}, {kCoded2, GmDeckGetNameOrUnknown(agent)}})
                                       : title);
        FrameBroadcast(kGmDeckBuilderShows, agent);
    }

    void ListProfessions() const {
        constexpr TextId kTextBoth = 44162;
        const HFrame list = Get(kProfessions);
        CtlDropListClear(list);
        if (!m_agent) return;
        // The remainder turns kConstProfessions, which stands for an unknown profession, into 0.
        const uint32_t first = ChCliGetPrimaryProfession(m_agent) % kConstProfessions;
        const uint32_t reported = ChCliGetSecondaryProfession(m_agent) % kConstProfessions;
        const uint32_t second = reported == first ? 0 : reported;
        const HeroEntry* hero = ChCliHeroFindByAgent(m_agent);
        const HeroData* heroData = hero ? ChCliHeroDataFind(hero->hero) : nullptr;
        const uint32_t allowed = hero ? ~0u : ChCliGetSecondaryProfessionBits(m_agent);
        auto name = [](uint32_t profession) {
            return TextEncodeId(profession ? ConstCharGetProfessionName(profession) : kTextUnknown);
        };
        for (uint32_t profession = 0; profession < kConstProfessions; ++profession) {
            const bool isAllowed = profession && profession != first && allowed >> profession & 1;
            if (!isAllowed && profession != second) continue;
            CodedString text = profession
                                   ? TextEncodeFormat(kTextBoth, {{kCoded1, name(first)}, {kCoded2, name(profession)}})
                                   : name(first);
            // In some languages, the names of professions depend on the hero's sex.
            if (heroData) text = TextAppendId(text, heroData->isFemale ? kTextFemale : kTextMale);
            CtlDropListAddItem(list, {text, profession});
        }
        CtlDropListFindValue(list, second);
        FrameEnable(list, MsCliGetInstanceType() == kInstanceTown && CtlDropListGetCount(list) > 1);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kRoster && notify.code == kGmSelfOrHeroPicked) SetAgent(AgentId(FrameValue(notify.data)));
        if (notify.childId == kProfessions && notify.code == kCtlDropListChosen)
            ChCliSetSecondaryProfession(m_agent,
                                        CtlDropListGetItemValue(notify.child, int32_t(FrameValue(notify.data))));
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        *drag.result = GmSkAnswerDropOffBar(drag);
        return true;
    }

    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        if (FrameIsVisible(Get(kAttributes))) {
            stack.Place(Get(kRoster), kUiFullRow);
            stack.Gap(kMarginsTop, 3);
            stack.Place(Get(kSeparator), kUiFullRow);

            float height = 0;
            for (const Child child : {kTemplates, kLabel, kProfessions})
                height = std::max(height, FrameMeasure(Get(child), arrange.ClientSize()).y);
            UiStack row = stack;
            stack.Gap(kMarginsTop, height);
            row.rect.y0 = stack.rect.y1;  // the row fills this gap
            row.Gap(kMarginsLeft, 1);
            row.Place(Get(kTemplates), kUiFromLeft);
            row.Gap(kMarginsLeft, 10);
            row.Place(Get(kLabel), kUiFromLeft);
            row.Gap(kMarginsLeft, 5);
            row.Place(Get(kProfessions), kMarginsCenter | kMarginsFillWidth);

            stack.Place(Get(kAttributes), kUiFullRow);
            stack.Gap(kMarginsTop, 6);
        }
        stack.Place(Get(kPanel), kMarginsFill);
    }

    AgentId m_agent = 0;
};

}  // namespace

UserWord GmDeckBuilderProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<DeckBuilder>(msg, data, result);
}
