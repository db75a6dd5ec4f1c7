#include "Client/Char/ChCliSkills.h"
#include "Const/ConstChar.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrIntern.h"
#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Skills/GmCellGrid.h"
#include "Ui/Game/Skills/GmDeckPanel.h"
#include "Ui/Game/Skills/GmEffect.h"
#include "Ui/Game/Skills/GmSkBarSlot.h"
#include "Ui/Kit/UiWindow.h"
#include "test/Client/Item/ItemMessages.h"
#include "test/Ui/CodedText.h"
#include "test/Ui/Game/InGame.h"

namespace {

// Skills of the sample.
constexpr uint32_t kSecondWind = 1, kHeavySwing = 3, kHoldTheLine = 5, kEliteBlade = 6, kMend = 9, kWard = 10,
                   kEliteTide = 11, kDraught = 12, kLullaby = 13, kSpark = 14;
constexpr AgentId kFoe = 30;

class Skills : public InGame {
protected:
    void EnterWith(uint32_t instanceType, const Numbers& bar) {
        Arrive(instanceType);
        Say(kSkillsOwned, {Numbers{0xFFFE}});
        Say(kSkillBar, {kOwn, bar, Numbers(bar.size()), 1});
        ShowView();
    }
    static Numbers Bar() {
        Numbers skills;
        for (uint32_t slot = 0; slot < 4; ++slot) skills.push_back(ChCliGetSkillBarSkill(kOwn, slot).skill);
        return skills;
    }
    static HFrame Find(HFrame frame, std::initializer_list<int32_t> path) {
        for (const int32_t id : path) frame = frame ? FrameGetChild(frame, id) : 0;
        return frame;
    }
    static Numbers Ids(HFrame parent) {
        Numbers ids;
        for (const HFrame child : UiGetChildren(parent)) ids.push_back(uint32_t(FrameGetId(child)));
        return ids;
    }
    static Vec2 Middle(HFrame frame) {
        const FramePlace place = FrameGetPlacement(frame);
        return UiGetMiddleInScreenFractions(frame, {place.position.x, place.position.y, place.size.x, place.size.y});
    }
    void Carry(HFrame from, Vec2 to) {
        PointAt(Middle(from));
        Hold(kLeft);
        PointAt(to);
        Live(40);
        Release(kLeft);
        Live(40);
    }
    Numbers SentOnce(uint32_t id) {
        Numbers fields;
        for (const ClientMessage& message : Sent())
            for (const auto& field : message.fields)
                if (message.id == id) fields.push_back(field.number);
        return fields;
    }
};

TEST(CellGrid, SuitsTheShapeOfABar) {
    const struct {
        uint32_t count;
        Vec2 room;
        uint32_t columns;
        float cell;
    } kCases[] = {{8, {416, 52}, 8, 52}, {8, {208, 104}, 4, 52}, {8, {100, 100}, 2, 25},     {8, {52, 416}, 1, 52},
                  {8, {300, 0}, 8, 0},   {4, {169, 52}, 4, 52},  {4, {130, 130}, 2, 74.286f}};
    for (const auto& test : kCases) {
        const GmCellGrid grid(test.count, test.room, test.count == 8 ? 1 : 0.75f, false);
        EXPECT_EQ(grid.Columns(), test.columns);
        EXPECT_NEAR(grid.Cell().x, test.cell, 0.001f);
    }
}

TEST_F(Skills, InTheFieldAClickOrAKeyUsesASkillOnAFittingTarget) {
    EnterWith(kField, {kSecondWind, kMend, kSpark});
    world.AddNpc(kFoe, home + Vec2{200, 0}, InMap::kFoes);
    Live(100);
    AvSelectSetTarget(kFoe);
    Sent();
    Click(Middle(Find(view, {kGmSkillBar, 0})));
    EXPECT_EQ(SentOnce(kUseSkill), (Numbers{kSecondWind, 0, 0, 0}));
    EXPECT_FALSE(GmViewGet(kGmDeckBuilder));
    Press('2');
    EXPECT_EQ(SentOnce(kUseSkill), (Numbers{kMend, 0, kOwn, 0}));
    Press('3');
    EXPECT_EQ(SentOnce(kUseSkill), (Numbers{kSpark, 0, kFoe, 0}));

    Say(kSkillRecharge, {kOwn, kMend, 0, 2});
    EXPECT_TRUE(Find(view, {kGmSkillBar, 1, 2, kSkOverlayRecharge}));
    EXPECT_FALSE(Find(view, {kGmSkillBar, 0, 2, kSkOverlayRecharge}));
}

TEST_F(Skills, APlacedSkillPushesOutWhatCannotStandBesideIt) {
    EnterWith(kTown, {kSecondWind, kEliteBlade});
    GmSkBarSlotPlaceSkill(kOwn, 2, kSecondWind);
    EXPECT_EQ(Bar(), (Numbers{0, kEliteBlade, kSecondWind, 0}));
    GmSkBarSlotPlaceSkill(kOwn, 3, kEliteTide);
    EXPECT_EQ(Bar(), (Numbers{0, 0, kSecondWind, kEliteTide}));
    GmSkBarSlotPlaceSkill(kOwn, 0, 16);
    EXPECT_EQ(Bar()[0], 0u) << "the character doesn't have this skill";
}

TEST_F(Skills, InATownSkillsAreDraggedOntoTheBarAlongItAndOffIt) {
    PrefSetFlag(kPrefDeckShowsPool, true);
    PrefSetFlag(kPrefDeckShowsAttributes, false);
    PrefSetValue(kPrefSkillListSortMethod, 3);
    EnterWith(kTown, {kSecondWind, kHeavySwing});
    Click(Middle(Find(view, {kGmSkillBar, 0})));
    const HFrame panel = Find(view, {kGmDeckBuilder, 5});
    ASSERT_TRUE(panel);
    EXPECT_TRUE(Find(view, {kGmSkillBar, 0, 0})) << "the shade";
    auto slot = [&](int32_t index) { return Find(panel, {2, index}); };

    Carry(Find(CtlViewGetContent(Find(panel, {3, 0})), {0, 1, kEliteBlade}), Middle(slot(2)));
    EXPECT_EQ(SentOnce(kSetSkillSlot), (Numbers{kOwn, 2, kEliteBlade, 0}));
    Carry(slot(0), Middle(slot(1)));
    EXPECT_EQ(Bar(), (Numbers{kHeavySwing, kSecondWind, kEliteBlade, 0}));
    Carry(slot(0), {0.7f, 0.6f});
    Carry(slot(1), Middle(Find(panel, {3})));
    EXPECT_EQ(Bar(), (Numbers{0, 0, kEliteBlade, 0}));

    PointAt(Middle(slot(2)));
    Hold(kLeft);
    Say(kSkillBar, {kOwn, Numbers{0, 0, kMend}, Numbers(3), 1});
    PointAt(Middle(Find(panel, {3})));
    Live(40);
    Release(kLeft);
    EXPECT_EQ(Bar(), (Numbers{0, 0, kMend, 0})) << "the server has replaced the skill during the drag";

    const GmItemDrag item = {5};
    uint32_t answer = kGmDropPut;
    const FrameDragMsg drag = {.value = item.kKind, .payload = &item, .result = &answer};
    IFrameMsgSend(IFrameGetRecord(slot(3)), kFrQueryDrop, &drag);
    EXPECT_EQ(answer, kGmDropRefused);

    Press('K');
    EXPECT_FALSE(Find(view, {kGmSkillBar, 0, 0}));
    Press('K');
    EXPECT_EQ(SkListMsgGetSelection(Find(view, {kGmDeckBuilder, 5, 3})).skill, kEliteBlade);
}

TEST_F(Skills, ADragEndsWithTheDeckBuilder) {
    for (bool leaves : {false, true}) {
        EnterWith(kTown, {kSecondWind, kHeavySwing});
        Press('K');
        PointAt(Middle(Find(view, {kGmDeckBuilder, 5, 2, 1})));
        Hold(kLeft);
        Live(40);
        if (leaves)
            Leave();
        else
            Press('K');
        EXPECT_FALSE(view && GmViewGet(kGmDeckBuilder));
        Release(kLeft);
    }
}

TEST_F(Skills, ThePoolHasEachCopyAndNothingOfStrangers) {
    Enter(kTown);
    Say(kSkillGained, {kMend, 2});
    Say(kSkillGained, {kSpark, 1});
    EXPECT_EQ(GmDeckGetSkillsForBar(kOwn, {}), (Numbers{kMend, kMend, kSpark}));
    EXPECT_TRUE(GmDeckGetSkillsForBar(kFoe, {}).empty());

    Press('K');
    const auto listed = [&] { return SkListMsgCountSkill(Find(view, {kGmDeckBuilder, 5, 3}), kMend); };
    Say(kSkillGained, {kMend, 2});  // the player knows this skill already
    EXPECT_EQ(listed(), 2u);
    Say(kSkillGained, {kMend, 4});
    EXPECT_EQ(listed(), 4u);
}

TEST_F(Skills, AnAttributeCanBeRaisedAgainWhenItsProfessionComesBack) {
    constexpr uint32_t kProfession = 2, kOther = 3;
    constexpr int32_t kIncrease = 1;
    uint32_t cursor = 0, attribute = 0;
    do attribute = ConstAttribNextOfProfession(kProfession, cursor);
    while (ConstAttribIsPrimary(attribute));
    EnterWith(kTown, {});
    Say(kAttributePoints, {kOwn, 100});
    Say(kProfessionChange, {kOwn, 1, kProfession, 0});
    Say(kAttributeRank, {kOwn, attribute, 3, 3});
    const HFrame list = FrameCreate(view, 0, 500, AttribListProc);
    AttribListSetAgent(list, kOwn);
    for (const uint32_t second : {kOther, kProfession}) {
        Say(kProfessionChange, {kOwn, 1, second, 0});
        Live(40);
        const HFrame row = CtlFrameListGetItem(Find(list, {0}), int32_t(attribute));
        EXPECT_EQ(FrameIsVisible(Find(row, {kIncrease})), second == kProfession) << second;
    }
}

TEST_F(Skills, TheWeaponBarWaitsForTheServerAndSkipsHiddenSets) {
    for (uint32_t set = 0; set < 4; ++set) PrefSetFlag(kPrefShowWeaponSet0 + set, set % 2 == 0);
    Enter(kField);
    auto cycle = [&] {
        GmViewSend(kGmWeaponBar, WeaponBarCycle, true);
        return SentOnce(kChooseWeaponSet);
    };
    EXPECT_EQ(Ids(GmViewGet(kGmWeaponBar)), (Numbers{0, 2}));
    EXPECT_EQ(cycle(), Numbers{2});
    EXPECT_EQ(cycle(), Numbers{});
    Say(kItemRequestRefused, {3, 2});
    EXPECT_EQ(cycle(), Numbers{2});
    Say(kWeaponSetChosen, {1, 2});
    EXPECT_EQ(cycle(), Numbers{0});
    Live(5000);
    EXPECT_EQ(cycle(), Numbers{0}) << "no answer has come";
}

TEST_F(Skills, EffectsAreGroupedAndDisappearWithTheirLastInstance) {
    constexpr uint32_t kMoraleIcon = 3, kSkill = 4;
    Enter(kField);
    const HFrame strip = GmViewGet(kGmEffects);
    EXPECT_EQ(Ids(strip), Numbers{});
    for (uint32_t buff = 1; const uint32_t skill : {kWard, kDraught, kHoldTheLine, kLullaby})
        Say(kBuffAdded, {kOwn, skill, 1, buff++, 30.0f});
    Say(kMorale, {kOwn, 85});
    EXPECT_EQ(Ids(strip),
              (Numbers{kMoraleIcon, kSkill + kDraught, kSkill + kLullaby, kSkill + kHoldTheLine, kSkill + kWard}));
    Live(600);
    Say(kBuffAdded, {kOwn, kDraught, 5, 9, 30.0f});
    Say(kBuffAdded, {kOwn, kWard, 5, 10, 30.0f});
    EXPECT_TRUE(Find(strip, {kSkill + kDraught, 1})) << "it has moved, and pops again";
    EXPECT_FALSE(Find(strip, {kSkill + kWard, 1}));
    for (const uint32_t buff : {1, 2, 3, 10}) Say(kBuffRemoved, {kOwn, buff});
    Say(kMorale, {kOwn, 100});
    EXPECT_EQ(Ids(strip), (Numbers{kSkill + kLullaby, kSkill + kDraught}));
}

TEST_F(Skills, AnEffectsTooltipHasTheHighestRankEvenAfterAChange) {
    constexpr int32_t kFirstSkill = 4, kDescription = 11;
    Enter(kField);
    const auto tip = [&](HFrame strip) {
        Live(40);
        PointAt(Middle(Find(strip, {kFirstSkill + int32_t(kWard)})));
        Live(1000);
        return ReadCoded(
            CtlTextMlGetTextBeforeMark(Find(FrameGetChild(kFrRoot, kFrTooltipId), {kDescription})).c_str());
    };
    for (const uint32_t buff : {1, 2}) Say(kBuffAdded, {kOwn, kWard, 3 + buff, buff, 30.0f});
    Say(kBuffExtended, {kOwn, 8, 1, 30.0f});
    const std::string expected = ReadCoded(GmSkGetDescriptionTextAtRank(kWard, 8));
    EXPECT_EQ(tip(GmViewGet(kGmEffects)), expected);

    const HFrame later = FrameCreate(view, 0, 999, GmEffectProc);
    FrameSetRect(later, {800, 100}, {160, 104});
    EffectsWatch(later, kOwn);
    EXPECT_EQ(tip(later), expected);
}

TEST_F(Skills, ThePlayersCharacterMayComeBackAsAnotherAgent) {
    constexpr AgentId kNew = 40;
    Enter(kField);
    Say(kBuffAdded, {kOwn, kDraught, 1, 1, 30.0f});
    for (auto [before, now] : {std::pair(kOwn, kOwn), {kOwn, kNew}}) {
        Say(kAbilitiesForgotten, {before});
        Say(kAgentRemoved, {before});
        Live(100);
        world.AddPlayer(InMap::kOwnPlayer, now, home, InMap::kOwnSide, u"Ada");
        Say(kAgentAnnounced, {now, 1});
        Say(kBuffAdded, {now, kWard, 1, 1, 30.0f});
        EXPECT_EQ(Ids(GmViewGet(kGmEffects)).size(), 1u) << now;
    }
}

TEST_F(Skills, AStripFillsFromItsCornerAndEffectsBlinkBeforeTheirEnd) {
    Enter(kField);
    for (uint32_t skill = 1; skill <= 5; ++skill) Say(kBuffAdded, {kOwn, skill, 1, skill, 10.0f});
    const HFrame strip = FrameCreate(view, 0, 999, GmEffectProc);
    FrameSetRect(strip, {800, 100}, {160, 104});
    EffectsWatch(strip, kOwn);
    Live(7800);
    const std::vector<HFrame> icons = UiGetChildren(strip);
    const Vec2 kPlaces[] = {{108, 0}, {56, 0}, {4, 0}, {108, 52}, {56, 52}};
    for (size_t i = 0; i < 5; ++i) EXPECT_EQ(FrameGetPlacement(icons.at(i)).position, kPlaces[i]);
    EXPECT_EQ(FrameMeasure(strip, {300, 104}), (Vec2{156, 104}));

    const HFrame picture = FrameGetChild(icons[0], 0);
    EXPECT_EQ(FrameGetAlpha(picture), 1);
    Live(320);
    EXPECT_NEAR(FrameGetAlpha(picture), 0.25f, 0.01f);
    Live(240);
    EXPECT_EQ(FrameGetAlpha(picture), 1);
}

TEST_F(Skills, ALateEndOfAnActivationAffectsNoOther) {
    Enter(kField);
    FrameBroadcast(kAvSkillStarted, {kOwn, kMend, 2});
    Live(5000);
    // The skill's bar has closed by itself, and new frames may have got its handles. The late notice mustn't close
    // them.
    std::vector<HFrame> others;
    for (int32_t id = 1000; id < 1100; ++id) others.push_back(FrameCreate(view, 0, id, FrameDefaultProc));
    FrameBroadcast(kAvSkillFinished, {kOwn, kMend});
    Live(1500);
    EXPECT_EQ(std::ranges::count_if(others, FrameIsValid), 100);
}

TEST_F(Skills, OnlyTheTargetsActivationsAndThePlayersLongOnesAreSeen) {
    Enter(kField);
    world.AddNpc(kFoe, home + Vec2{2000, 2000}, InMap::kFoes);
    Live(100);
    FrameBroadcast(kAvSkillStarted, {kOwn, kMend, 1});
    EXPECT_EQ(Ids(GmViewGet(kGmSkillWarmup)).size(), 0u);
    FrameBroadcast(kAvSkillStarted, {kOwn, kSecondWind, 2});
    EXPECT_EQ(Ids(GmViewGet(kGmSkillWarmup)).size(), 1u);

    FrameBroadcast(kAvSkillStarted, {kFoe, kSpark, 1});
    const HFrame monitor = Find(view, {kGmSkillMonitor, kFoe});
    EXPECT_EQ(FrameGetAlpha(monitor), 0);
    AvSelectSetTarget(kFoe);
    Live(200);
    EXPECT_EQ(FrameGetAlpha(monitor), 1);
    EXPECT_EQ(Ids(monitor).size(), 1u);
    FrameBroadcast(kChCliInstantSkillUsed, {kFoe, kMend});
    FrameBroadcast(kAvSkillInterrupted, {kFoe, kSpark});
    EXPECT_TRUE(Find(monitor, {1, 2})) << "the cast's bar flashes";
    Live(7500);
    EXPECT_EQ(Ids(monitor).size() + Ids(GmViewGet(kGmSkillWarmup)).size(), 0u);
}

TEST_F(Skills, EnterEndsAChatLineWithoutReplacingASkill) {
    EnterWith(kField, {kSecondWind});
    Press(kKeyEnter);
    const HFrame chat = FrameGetFocus();
    Say(kSkillToPlace, {0, kMend});
    Live(40);
    Click(Middle(Find(view, {kGmSkillPlace, 9 + 4})));
    EXPECT_TRUE(chat && FrameGetFocus() == chat);
    Press(kKeyEnter);
    EXPECT_EQ(SentIds(), Numbers{});
    EXPECT_TRUE(GmViewGet(kGmSkillPlace));
}

TEST_F(Skills, TheDialogsForLearningAnswerTheServerOnce) {
    EnterWith(kField, {kSecondWind});
    auto clickIn = [&](GmChild window, int32_t child) {
        Live(40);
        Click(Middle(Find(view, {window, child})));
    };
    Say(kSkillToPlace, {0, kMend});
    clickIn(kGmSkillPlace, 9 + 4);
    Say(kAgentStatusChange, {kOwn, kStatusDead});
    clickIn(kGmSkillPlace, 5);
    Say(kAgentStatusChange, {kOwn, 0});
    clickIn(kGmSkillPlace, 5);
    EXPECT_EQ(SentOnce(kPlaceSkill), Numbers{4});
    Say(kSkillToPlace, {0, kMend});
    clickIn(kGmSkillPlace, 6);
    EXPECT_EQ(SentIds(), Numbers{kPlaceSkill});
    EXPECT_FALSE(GmViewGet(kGmSkillPlace));

    Say(kFoesWithSkills, {Numbers{kFoe}});
    Say(kSkillsToCapture, {Numbers{kMend, 16}});
    Say(kSkillCaptureOffered);
    const HFrame capture = Find(view, {kGmSkillCapture, 0});
    EXPECT_FALSE(FrameIsEnabled(capture)) << "the player knows this skill";
    SkListMsgSelectSkill(Find(view, {kGmSkillCapture, 2}), 16);
    EXPECT_TRUE(FrameIsEnabled(capture));
    clickIn(kGmSkillCapture, 0);
    EXPECT_EQ(SentIds(), Numbers{kCaptureSkill});

    world.Tell(ItemSpec{50}.Whole());
    Say(kSkillsUnlocked, {Numbers{1 << 16}});
    Say(kTomeChoice, {50, 9, 0});
    EXPECT_EQ(SkListMsgGetSelection(Find(view, {kGmSkillTome, 2})).skill, 16u);
    Say(kProfessionChange, {kOwn, 1, 2, 0});
    EXPECT_FALSE(GmViewGet(kGmSkillTome));
}

TEST_F(Skills, ADoubleClickEndsNoEffectThatHasJustMovedUnderThePointer) {
    constexpr uint32_t kEndBuff = 45, kExpired = 7, kLasting = 8;
    Enter(kField);
    for (uint32_t buff : {kExpired, kLasting}) Say(kCausedBuffAdded, {kOwn, kOwn, kWard, 1, buff});
    Live(40);
    const auto secondClick = [this] {
        Hold(kLeft, kOsInputDoubleClick);
        Release(kLeft);
        return SentOnce(kEndBuff);
    };
    Click(Middle(UiGetChildren(GmViewGet(kGmSkillUpkeep))[0]));
    Say(kCausedBuffRemoved, {kOwn, kExpired});
    Live(40);
    EXPECT_EQ(secondClick(), Numbers());
    Click(Middle(UiGetChildren(GmViewGet(kGmSkillUpkeep))[0]));
    EXPECT_EQ(secondClick(), Numbers{kLasting});
}

TEST_F(Skills, MessagesThatBreakARuleOpenNothing) {
    Enter(kField);
    world.Tell(ItemSpec{50}.Whole());
    Say(kTomeChoice, {50, 11, 0});
    Say(kTomeChoice, {51, 1, 0});
    Say(kSkillsToCapture, {Numbers{kMend}});
    Say(kSkillCaptureOffered);
    Say(kFoesWithSkills, {Numbers{kFoe}});
    Say(kSkillsToCapture, {Numbers{3410}});
    Say(kSkillCaptureOffered);
    Say(kBuffAdded, {kOwn, 0, 1, 1, 5.0f});
    Say(kCausedBuffAdded, {kOwn, kOwn, kWard, 1, 0x7FFFFFFF});
    EXPECT_FALSE(GmViewGet(kGmSkillTome) || GmViewGet(kGmSkillCapture));
    EXPECT_EQ(Ids(GmViewGet(kGmEffects)).size() + Ids(GmViewGet(kGmSkillUpkeep)).size(), 0u);
    Say(kCausedBuffAdded, {kOwn, kOwn, kWard, 1, 7});
    EXPECT_EQ(Ids(GmViewGet(kGmSkillUpkeep)).size(), 1u);
}

}  // namespace
