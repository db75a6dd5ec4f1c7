#include "Ui/Game/Skills/GmDeckPanel.h"

#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMatch.h"
#include "Const/ConstMission.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/Margins.h"
#include "Settings/Pref.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Game/Common/GmContext.h"
#include "Ui/Game/Skills/GmSkills.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

uint32_t GetFormForMap(uint32_t skill) {
    const bool isPvp = MsCliGetMapFlags() & kMapIsPvp || MsCliGetMapType() == kMapTypeGuildHall;
    return isPvp ? GmSkGetPvpForm(skill) : skill;
}

bool IsOfProfessions(AgentId agent, const SkillRecord& skill) {
    return !skill.profession || skill.profession == ChCliGetPrimaryProfession(agent) ||
           skill.profession == ChCliGetSecondaryProfession(agent);
}

bool HeroMayUse(AgentId hero, uint32_t id) {
    const SkillRecord& skill = ConstSkillGet(id);
    return IsOfProfessions(hero, skill) && skill.title == kTitleNone && !(skill.flags & kSkillRestricted);
}

std::vector<uint32_t> GetSealedPool(AgentId agent, const SkSealedDeck& deck) {
    constexpr size_t kMostShown = 1000;
    std::vector<uint32_t> skills = ConstSealedDeckBuild(deck.seed, deck.size, kConstProfessions);
    // Removes the number 0, which is in each deck but isn't a skill, and skills that this version of the game doesn't
    // have.
    std::erase_if(skills, [](uint32_t id) { return !ConstSkillGet(id).IsForPlayers(); });
    if (deck.showsAllProfessions && skills.size() <= kMostShown) return skills;
    std::erase_if(skills, [=](uint32_t id) {
        const SkillRecord& skill = ConstSkillGet(id);
        const bool isOfSecond = skill.profession && skill.profession == ChCliGetSecondaryProfession(agent);
        return !IsOfProfessions(agent, skill) || (isOfSecond && skill.flags & kSkillElite);
    });
    return skills;
}

// Returns where GmContext remembers the skill that is selected for this agent.
uint32_t* FindChosenSkill(AgentId agent) {
    auto& chosen = GmContextGet().selectedInDeckBuilder;
    if (agent && agent == ChCliGetOwnAgentId()) return &chosen[0];
    uint32_t cursor = 0;
    for (size_t place = 1; place < chosen.size(); ++place)
        if (const HeroEntry* hero = ChCliHeroEnumNext(cursor); hero && hero->agent == agent) return &chosen[place];
    return nullptr;
}

UiImages s_toggles(277152, {64, 16}, {64, 64}, 4, kUiTintedLook);

UserWord GmDeckToggleProc(const FrameMsg& msg, void* data, void* result) {
    constexpr float kHeight = 12, kPictureHeight = 16;  // the lower edge of the pictures lies outside the button
    UiKeepImages(msg.code, s_toggles);
    switch (msg.code) {
        case kFrQueryBase:
            *FrameData<FrBaseQuery>(data).style |= kCtlBtnIsCheckBox | kCtlBtnActsOnPress;
            CtlSetBase(data, CtlBtnProc);
            break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {}; return 0;
        case kFrMeasure: *FrameData<FrMeasure>(data).wanted = {64, kHeight}; return 0;
        case kFrDrawElement:
            if (const auto& part = FrameData<FrDrawElement>(data); part.kind == kCtlBtnFace) {
                uint32_t image = CtlBtnIsChecked(msg.frame) ? 2 : 0;
                if (FrameIsMouseOver(msg.frame)) ++image;  // each picture is followed by its lit version
                s_toggles.Draw(msg.frame, UiGrow(part.rect, {0, kPictureHeight - kHeight, 0, 0}), image, part.layer);
            }
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

class DeckPanel : public UiWindow {
    enum Child { kToggle, kDescriptions, kBar, kPool, kEmptyNotice, kFieldNotice };

    bool IsOwn() const { return m_agent == ChCliGetOwnAgentId(); }
    static bool IsInField() { return MsCliGetInstanceType() == kInstanceField; }

    void OnCreate(UserWord) override {
        constexpr TextId kTextSealed = 82871, kTextNoSkills = 43670, kTextOnlyInTowns = 43669, kTextGiven = 78941;
        const CtlViewChild descriptions = {0, GmDeckDescPanelProc};
        FrameSetSortKey(FrameCreate(Frame(), kFrArrangedByParent, kToggle, GmDeckToggleProc), 1);
        FrameCreate(Frame(), kCtlViewHasBarRight, kDescriptions, UiViewProc, UserWord(&descriptions));
        FrameCreate(Frame(), kFrArrangedByParent | kSkBarAlwaysHasTips | kSkBarIsOneRow, kBar, GmSkBarProc);
        SkListMsgSetListKind(FrameCreate(Frame(), kFrArrangedByParent | kSkListHasNoCard, kPool, GmCtlSkListProc),
                             kSkListDeck);
        AddNotice(kEmptyNotice, CtlTextProc, kTextNoSkills);
        if (IsInField()) {
            const TextId reason = MsCliMapGivesSkills() ? kTextGiven : kTextOnlyInTowns;
            const HFrame notice = AddNotice(kFieldNotice, UiCtlTextShyProc, reason);
            UiTextShyWatch(notice, kBar);
        }

        m_deck = {GmSkGetSealedSeed(), PrefGetValue(kPrefSealedCount)};
        if (m_deck.seed) CommCliShowCodedText(kChatSystem, TextEncodeId(kTextSealed));
        ShowView();
        ListenForPool();
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefDeckShowsPool) ShowView();
        });
    }
    HFrame AddNotice(Child id, FrameProc proc, TextId text) const {
        const HFrame notice = FrameCreate(Frame(), kFrArrangedByParent | kCtlTextIsCentered | kCtlTextIsMiddle, id,
                                          proc, UserWord(TextEncodeId(text)));
        FrameHandlerPush(notice, UiCtlTipProc, 0);
        FrameSetSortKey(notice, 1);
        return notice;
    }
    void ListenForPool() {
        auto refillIf = [this](bool isDue) {
            if (isDue) Refill();
        };
        Listen(kChCliSkillGained, [this](const SkillCopy& gained) {
            const uint32_t skill = GetFormForMap(gained.skill);
            if (IsOwn()) {
                // If the server repeats a message, the list has this copy of the skill already, and doesn't change.
                const uint32_t listed = SkListMsgCountSkill(Get(kPool), skill);
                for (uint32_t copy = listed; copy <= gained.copy; ++copy) SkListMsgAddSkill(Get(kPool), {skill});
            }
            ShowView();
        });
        Listen(kChCliSkillLost, [this](const SkillCopy& lost) {
            const uint32_t skill = GetFormForMap(lost.skill);
            if (IsOwn() && SkListMsgCountSkill(Get(kPool), skill)) SkListMsgRemoveSkill(Get(kPool), skill);
            ShowView();
        });
        Listen(kChCliSkillsOwnedSet, [=, this] { refillIf(IsOwn()); });
        // Heroes can use all skills that the account has unlocked.
        Listen(kAccountSkillUnlocked, [=, this] { refillIf(!IsOwn()); });
        Listen(kAccountSkillsTold, [=, this] { refillIf(!IsOwn()); });
        // Without a sealed deck, the player's character can see the skills of all professions.
        Listen(kChCliProfessionsChanged,
               [=, this](const ChCliProfessions& now) { refillIf(now.agent == m_agent && (!IsOwn() || m_deck.seed)); });
        Listen(kChCliSkillBarChanged,
               [=, this](AgentId agent) { refillIf(agent == m_agent && MsCliMapGivesSkills()); });
        Listen(kChCliSealedDeckSeeded, [this](uint32_t seed) {
            SetDeck({seed, kSealedDeckUsualSize, m_deck.showsAllProfessions});
        });
        Listen(kSkListSealedDeckChosen, &DeckPanel::SetDeck);
    }
    void SetDeck(const SkSealedDeck& deck) {
        m_deck = deck;
        Refill();
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        constexpr TextId kTextSkillsOf = 44160;
        if (code != DeckSetAgent) return false;
        SkListMsgClear(Get(kPool));  // without this, the list would describe the old skills for the new agent
        m_agent = DeckSetAgent.Read(data);
        DeckSetAgent(Get(kDescriptions), m_agent);
        SkBarSetAgent(Get(kBar), m_agent);
        SkListMsgSetAgent(Get(kPool), m_agent);
        SkListMsgSetCaption(Get(kPool), TextEncodeFormat(kTextSkillsOf, {{kCoded1, GmDeckGetNameOrUnknown(m_agent)}}));
        Refill();
        return true;
    }
    void Refill() const {
        const uint32_t* remembered = FindChosenSkill(m_agent);
        // Copies the remembered skill, because filling the list changes it.
        const uint32_t chosen = remembered ? *remembered : 0;
        SkListMsgClear(Get(kPool));
        for (const uint32_t skill : GmDeckGetSkillsForBar(m_agent, m_deck)) SkListMsgAddSkill(Get(kPool), {skill});
        SkListMsgSelectSkill(Get(kPool), chosen);
        ShowView();
    }
    void ShowView() const {
        const bool showsPool = PrefGetFlag(kPrefDeckShowsPool), isEmpty = SkListMsgIsEmpty(Get(kPool));
        CtlBtnSetChecked(Get(kToggle), !showsPool);
        FrameShow(Get(kDescriptions), !showsPool);
        FrameShow(Get(kBar), showsPool);
        FrameShow(Get(kPool), showsPool && !isEmpty);
        FrameShow(Get(kEmptyNotice), showsPool && isEmpty);
        if (Get(kFieldNotice)) FrameShow(Get(kFieldNotice), showsPool);
        FrameInvalidateLayout(Frame());
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kToggle && notify.code == kCtlBtnActivated)
            PrefSetFlag(kPrefDeckShowsPool, !PrefGetFlag(kPrefDeckShowsPool));
        if (notify.childId != kPool) return;
        if (notify.code == kSkAsksDragSize) FrameData<Vec2>(notify.answer) = SkBarGetCellSize(Get(kBar));
        if (notify.code == kSkAsksMayDrag) FrameData<bool>(notify.answer) = !IsInField();
        if (notify.code == kSkListSelected) {
            const uint32_t selected = FrameData<SkListSkill>(notify.data).skill;
            uint32_t* remembered = FindChosenSkill(m_agent);
            if (selected && remembered) *remembered = selected;
        }
    }

    void OnArrange(const FrArrange& arrange) override {
        constexpr uint32_t kAtTop = kMarginsTop | kMarginsCenter | kMarginsSubtractHeight;
        FrRect rest = {0, 0, arrange.width, arrange.height};
        if (!PrefGetFlag(kPrefDeckShowsPool)) {
            MarginsPlaceFrame(Get(kToggle), kAtTop, rest);
            MarginsInsetRect(kMarginsTop, rest, 4);
            MarginsPlaceFrame(Get(kDescriptions), kMarginsFill, rest);
            return;
        }
        // The bar is at the lower edge, and takes half the height at most.
        FrRect lowerHalf = {0, 0, arrange.width, arrange.height / 2};
        FrRect bar = MarginsPlaceFrame(Get(kBar), kMarginsBottom | kMarginsCenter, lowerHalf);
        if (Get(kFieldNotice)) MarginsPlaceFrame(Get(kFieldNotice), kMarginsFill, bar);
        rest.y0 = std::min(bar.y1, rest.y1);
        MarginsPlaceFrame(Get(kToggle), kMarginsBottom | kMarginsCenter | kMarginsSubtractHeight, rest);
        MarginsInsetRect(kMarginsBottom, rest, 2);
        MarginsPlaceFrame(Get(kPool), kMarginsFill, rest);
        MarginsPlaceFrame(Get(kEmptyNotice), kMarginsFill, rest);
    }

    AgentId m_agent = 0;
    SkSealedDeck m_deck;
};

}  // namespace

UserWord GmDeckPanelProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<DeckPanel>(msg, data, result);
}

std::vector<uint32_t> GmDeckGetSkillsForBar(AgentId agent, const SkSealedDeck& sealedDeckOrNone) {
    std::vector<uint32_t> skills;
    if (!agent) return skills;
    if (MsCliMapGivesSkills()) {
        for (uint32_t slot = kSkillBarSlots; slot--;)
            if (const uint32_t skill = ChCliGetSkillBarSkill(agent, slot).skill) skills.push_back(skill);
        return skills;
    }
    if (ChCliHeroFindByAgent(agent)) {
        for (uint32_t skill = 1; (skill = AcctCliSkillUnlockBits().FindNext(skill)) < kConstSkills; ++skill)
            if (HeroMayUse(agent, skill)) skills.push_back(skill);
    } else if (agent == ChCliGetOwnAgentId() && sealedDeckOrNone.seed) {
        skills = GetSealedPool(agent, sealedDeckOrNone);
    } else if (agent == ChCliGetOwnAgentId()) {
        for (uint32_t cursor = 0; const auto owned = ChCliSkillOwnedEnumNext(cursor);)
            if (owned->skill) skills.insert(skills.end(), owned->count, owned->skill);
    }
    for (uint32_t& skill : skills) skill = GetFormForMap(skill);
    return skills;
}

CodedString GmDeckGetNameOrUnknown(AgentId agent) {
    const CodedString name = agent ? ChCliAgentGetNameText(agent) : nullptr;
    return name ? name : TextEncodeId(kTextUnknown);
}
