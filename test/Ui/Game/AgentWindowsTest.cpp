#include "Client/Char/ChCliDialog.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Sound/Sound.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmAgentDoll.h"
#include "Ui/Game/Common/GmAgentStatus.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmCoreAction.h"
#include "Ui/Game/Common/GmSelfOrHeroPicker.h"
#include "Ui/Game/Heroes/GmCommander.h"
#include "Ui/Game/Looks/GmLooks.h"
#include "Ui/Game/Looks/GmLooksParts.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Widgets/UiDropMenu.h"
#include "sample/pack/Model.h"
#include "sample/pack/Sound.h"
#include "test/Ui/Game/Windows.h"

namespace {

constexpr AgentId kFoe = 20, kFriend = 21, kPet = 22;

class Agents : public Windows {
protected:
    void AddHero(uint32_t hero, bool isActive = true, uint32_t modelFile = 0) {
        Say(kHeroDescribed, {hero, 20, 3, 0, modelFile});
        world.AddNpc(100 + hero, home, InMap::kOwnSide, kCharHero);
        Say(kAttributeSheet, {100 + hero, 10, 10});
        Say(kProfessionChange, {100 + hero, 3, 0, 0});
        if (isActive) Say(kHeroActivated, {hero, 100 + hero, 0, 0});
        Say(kPartyHero, {1, InMap::kOwnPlayer, 100 + hero, hero, 20});
    }
    void Talk(const std::u16string& words) {
        Say(kSpeechPiece, {Literal(words).c_str()});
        Say(kSpeech, {kFriend});
    }
    std::vector<HFrame> Answers() const {
        std::vector<HFrame> parts = UiGetChildren(CtlViewGetContent(At({kGmNpcWindow, 2})));
        std::erase_if(parts, [](HFrame part) { return !FrameGetId(part); });
        return parts;
    }
};

TEST(AgentBars, ShowTheirMeters) {
    EXPECT_EQ(GmReadHealth({0.6f, 480, -0.01f, 0.9f, 0}), (GmBarReading{1229, 1843, 288, -2}));
    EXPECT_EQ(GmReadHealth({0.6f, 480, -0.01f, 0.9f, 0x20}), (GmBarReading{983, 1638, 288, -2}));
    EXPECT_EQ(GmReadEnergy({0.5f, 30, 0.033f, 1, 0}), (GmBarReading{1024, 2048, 15, 3}));
    EXPECT_EQ(GmReadHealth({0.0005f, 480, 0, 1, 0}).points, 1u);
    EXPECT_EQ(GmReadHealth({0, 480, 0, 1, kStatusDead}).points, 0u);
}

TEST_F(Agents, EachStripFollowsItsOwnAgent) {
    Enter(kField);
    world.AddNpc(kFoe, home, InMap::kFoes);
    world.AddPlayer(3, kFriend, home, InMap::kOwnSide);
    const HFrame foe = FrameCreate(view, kGmStatusHasHealth, 500, GmAgentStatusProc, kFoe);
    const HFrame member = FrameCreate(view, kGmStatusHasHealth | kGmStatusHasMenu, 501, GmAgentStatusProc);
    GmAgentStatusSetPlayer(member, 3);
    for (AgentId agent : {kFoe, kFriend}) Say(kComboState, {kOwn, agent, 2});
    Say(kComboState, {kOwn, kFoe, 4});
    Say(kEvent, {42, kOwn, 480});
    Say(kAmount, {34, kOwn, 0.6f});
    Live(1000);
    for (HFrame strip : {foe, member}) EXPECT_TRUE(FrameIsVisible(At(strip, {5, 0})));
    EXPECT_EQ(CtlProgressGetValue(At({kGmHealth, 3})), 1229u);

    static GrArgb s_tint;
    const auto noteTint = [](const FrameMsg& msg, void* data, void* result) {
        if (msg.code == UiCtlSetBodyColor) s_tint = UiCtlSetBodyColor.Read(data);
        return FrameDefaultProc(msg, data, result);
    };
    FrameHandlerPush(At({kGmTarget, 1}), noteTint, 0);
    Tap(member);
    EXPECT_NE(s_tint, 0u);
    EXPECT_EQ(AvSelectGetExplicitTarget(), kFriend);
    EXPECT_TRUE(FrameIsVisible(At({kGmTarget, 0})));
    EXPECT_TRUE(FrameIsVisible(GmViewGet(kGmTradeButton)));
    Push(At({kGmTarget, 2}));
    EXPECT_FALSE(FrameIsVisible(At({kGmTarget, 0})));

    Say(kAgentRemoved, {kFriend});
    Sent();
    FrameNotifyParent(At(member, {0, 0}), kUiMenuPicked, FrameDataFromValue(24 + kGmActionGoTo));
    EXPECT_EQ(Requests(), "");
}

TEST_F(Agents, TheActionsDependOnWhoItIs) {
    using Actions = std::vector<GmCoreAction>;
    EnterWithBags(kField);
    world.AddNpc(kFoe, home, InMap::kFoes);
    world.AddPlayer(3, kFriend, home, InMap::kOwnSide);
    Live(100);
    EXPECT_EQ(GmCoreActionList(kOwn), Actions{});
    EXPECT_EQ(GmCoreActionList(kFoe), Actions{kGmActionGoTo});
    EXPECT_EQ(GmCoreActionList(kFriend), (Actions{kGmActionGoTo, kGmActionTrade}));
    Wear({.id = 100, .flags = 0x2000000}, kEquipMainHand);
    EXPECT_EQ(GmCoreActionList(kFoe), (Actions{kGmActionAttack, kGmActionGoTo}));
}

TEST_F(Agents, ATalkTakesOneAnswer) {
    Enter(kTown);
    world.AddNpc(kFriend, home, InMap::kOwnSide);
    Talk(u"Go?<a=5>Y<b>es</b></a><a=128>No</a>");
    Say(kAnswerOffered, {27, Literal(u"no such skill").c_str(), 8, 3410});
    Say(kAnswerOffered, {28, Literal(u"no such page").c_str(), 8, 52});
    Say(kAnswerOffered, {11, Literal(u"Later").c_str(), 9, 0});
    ASSERT_EQ(Answers().size(), 3u);
    Live(250);
    Say(kAgentStatusChange, {kOwn, kStatusDead});
    Tap(Answers()[2]);  // the dead can't answer
    Say(kAgentStatusChange, {kOwn, 0});
    Sent();
    Tap(Answers()[0]);
    Tap(Answers()[2]);
    EXPECT_EQ(Requests(), Request(kAnswerCharacter, 5));
    Tap(Answers()[1]);
    EXPECT_FALSE(GmViewGet(kGmNpcWindow));

    Talk(u"Read this.");
    Say(kAnswerOffered, {28, Literal(u"Show me").c_str(), 9, 20});
    Live(250);
    Tap(Answers()[0]);
    EXPECT_EQ(Requests(), "");
    FrameBroadcast(kUiUrlDeclined, "");
    EXPECT_EQ(Requests(), Request(kAnswerCharacter, 9));
}

TEST_F(Agents, ADoubleClickOnAnAnswerDoesntAnswerTheNextQuestion) {
    Enter(kTown);
    world.AddNpc(kFriend, home, InMap::kOwnSide);
    Talk(u"Shall I go on?<a=5>Yes</a>");
    Live(250);
    Sent();
    Tap(Answers()[0]);
    Talk(u"Will you pay for it?<a=6>Yes</a><a=128>No</a>");
    Live(100);
    Tap(Answers()[1]);
    ASSERT_TRUE(GmViewGet(kGmNpcWindow));
    Tap(Answers()[0]);
    EXPECT_EQ(Requests(), Request(kAnswerCharacter, 5));
    Live(150);
    Tap(Answers()[0]);
    EXPECT_EQ(Requests(), Request(kAnswerCharacter, 6));
}

TEST_F(Agents, ALongSpeechGivesWayToTheNext) {
    Enter(kField);
    Heard lines(kChCliAgentLine);
    for (int i = 0; i < 2; ++i)
        Say(kLineWithPortrait, {kFriend, Literal(u"Bo").c_str(), 1, Literal(std::u16string(100, u'a')).c_str()});
    Live(3800);
    EXPECT_EQ(lines.records.size(), 1u);
    Live(400);
    EXPECT_EQ(lines.records.size(), 2u);
    Live(11'000);
    EXPECT_TRUE(UiGetChildren(GmViewGet(kGmNpcDialogue1)).empty());
}

TEST_F(Agents, SpeechesAreHeardAndSoAreNoticesThatAppear) {
    const std::string chime = SoundSynthesize("length 30\nnotes A4");
    FileSave(FileIdToName(kSoundNotice), chime.data(), uint32_t(chime.size()));
    SndSetDeviceType(SndDeviceType::kMute);
    SndStartup(1);
    Enter(kField);
    const auto hears = [&](uint32_t message, const std::vector<MessageValue>& values) {
        const int32_t before = SndGetStat(SndStat::kVoices);
        Say(message, values);
        Live(100);
        return SndGetStat(SndStat::kVoices) > before;
    };
    const std::u16string words = Literal(u"The gates are open.");
    EXPECT_TRUE(hears(kNoticeAdded, {words.c_str(), 0}));
    EXPECT_FALSE(hears(kNoticeAdded, {words.c_str(), 0}));
    EXPECT_TRUE(hears(kNoticeAdded, {words.c_str(), uint32_t(ChCliNotice::kBeginsList)}));
    Live(25'000);
    EXPECT_TRUE(hears(kNoticeAdded, {words.c_str(), 0})) << "the list had faded, and comes back";
    Say(kNoticesCleared);
    Live(1000);
    EXPECT_TRUE(hears(kLineWithPortrait, {kFriend, words.c_str(), 1, words.c_str()}));
    Leave();
    SndShutdown();
}

TEST_F(Agents, TheDamageMonitorCountsHitsAndReusesItsOldestRow) {
    Enter(kField);
    const HFrame monitor = GmViewGet(kGmDamageMonitor);
    FrameSetRect(monitor, {}, {200, 2 * (32 + FrameGetFontHeight(monitor) / 2)});
    auto count = [&](int32_t row) { return ReadCoded(CtlTextGetCodedText(At(monitor, {row, 2})).c_str()); };
    for (uint32_t skill : {1, 3, 3, 1, 1, 0}) {
        Live(100);
        FrameBroadcast(kAvDamageToOwnSide, {5, skill});
    }
    EXPECT_EQ(count(0) + count(1), "(55319 3)(55319 2)");
    FrameBroadcast(kAvDamageToOwnSide, {5, 4});
    EXPECT_EQ(count(0) + count(1), "(55319 3)(55319 1)");
    Live(5500);
    FrameBroadcast(kAvDamageToOwnSide, {5, 1});
    EXPECT_EQ(count(0), "(55319 1)");
    EXPECT_EQ(UiGetChildren(monitor).size(), 2u);
}

TEST_F(Agents, TheAnimationMonitorClosesWithItsLastAgent) {
    Enter(kField);
    const std::u16string text = Literal(u"run");
    for (AgentId agent : {kFoe, kFriend, kFoe})
        FrameBroadcast(kGmAnimStarted, {agent, text.c_str(), text.c_str(), text.c_str()});
    for (AgentId agent : {kFoe, kFriend}) {
        Live(kFrameMs);
        EXPECT_TRUE(FrameIsVisible(GmViewGet(kGmAnimMonitor)));
        FrameBroadcast(kGmAnimAgentGone, agent);
    }
    EXPECT_FALSE(FrameIsVisible(GmViewGet(kGmAnimMonitor)));
}

TEST_F(Agents, OnSmallScreensTheAnimationMonitorLeavesTheBarsWhereTheyAre) {
    Enter(kField);
    Event(EvtType::kWindowSize, EvtWindowSize{800, 600});
    Live(kFrameMs);
    const Vec2 place = FrameGetPlacement(GmViewGet(kGmSkillBar)).position;
    const std::u16string text = Literal(u"run");
    FrameBroadcast(kGmAnimStarted, {kFoe, text.c_str(), text.c_str(), text.c_str()});
    Live(kFrameMs);
    EXPECT_EQ(FrameGetPlacement(GmViewGet(kGmSkillBar)).position, place);
}

TEST_F(Agents, AHeroKeepsItsSlotAndANewOneTakesTheLowest) {
    Enter(kTown);
    for (uint32_t hero : {5, 9, 12}) AddHero(hero);
    const HFrame roster = FrameCreate(view, 0, 500, GmSelfOrHeroPickerProc),
                 other = FrameCreate(view, 0, 501, GmSelfOrHeroPickerProc);
    GmSelfOrHeroPickerSelect(roster, 109);
    EXPECT_EQ(GmSelfOrHeroPickerGetAgent(other), 109u);
    FrameBroadcast(kGmOpenHeroCommander, 9);
    ASSERT_TRUE(GmViewGet(GmNth(kGmHeroCommander, 1)));

    Heard renumbered(kGmHeroRenumbered);
    Say(kPartyHeroLeft, {1, InMap::kOwnPlayer, 109});
    EXPECT_FALSE(GmViewGet(GmNth(kGmHeroCommander, 1)));
    EXPECT_EQ(renumbered.records, Numbers{112});
    EXPECT_EQ(GmContextFindHero(12)->order, 1);
    EXPECT_EQ(GmContextFindHero(12)->slot, 2u);
    EXPECT_EQ(GmSelfOrHeroPickerGetAgent(other), kOwn);
    AddHero(3);
    EXPECT_EQ(GmContextFindHero(3)->slot, 1u);

    for (uint32_t hero : {13, 14, 15, 16, 17}) AddHero(hero);
    Say(kPartyHero, {1, InMap::kOwnPlayer, 300, 5, 20});
    EXPECT_FALSE(GmContextFindHero(17));
    EXPECT_EQ(UiGetChildren(roster).size(), 8u);
}

TEST_F(Agents, AHerosDollGetsItsFigureWhenTheFileArrives) {
    constexpr uint32_t kHero = 5, kFigure = 9990;
    static int s_requests;  // by the doll, for a new figure
    Enter(kTown);
    AddHero(kHero, true, kFigure);
    const HFrame doll = FrameCreate(view, 0, 500, GmAgentDollProc);
    FrameSetRect(doll, {300, 300}, {100, 150});
    GmAgentDollSetAgent(doll, 100 + kHero);
    FrameHandlerPush(
        doll,
        [](const FrameMsg& msg, void* data, void* result) {
            if (msg.code == kFrChildNotify) s_requests += FrameData<FrNotify>(data).code == kGmDollFilesArrived;
            return FrameDefaultProc(msg, data, result);
        },
        0);
    Live(100);
    EXPECT_EQ(s_requests, 0);
    const std::string figure = ModelCompile("material m 31\nuse m\nbox 0 0 0 9 9 72\nsequence 1 1");
    FileSave(FileIdToName(kFigure), figure.data(), uint32_t(figure.size()));
    Live(100);
    EXPECT_EQ(s_requests, 1);
}

TEST_F(Agents, ARosterFollowsTheCharacterToItsNewAgent) {
    constexpr AgentId kNew = 40;
    Enter(kField);
    const HFrame roster = FrameCreate(view, 0, 500, GmSelfOrHeroPickerProc);
    Say(kAbilitiesForgotten, {kOwn});
    Say(kAgentRemoved, {kOwn});
    Live(100);
    world.AddPlayer(InMap::kOwnPlayer, kNew, home, InMap::kOwnSide, u"Ada");
    Say(kAgentAnnounced, {kNew, 1});
    EXPECT_EQ(GmSelfOrHeroPickerGetAgent(roster), kNew);
}

TEST_F(Agents, ACommanderGetsAHeroWhoComesLateAndGivesItOrders) {
    Enter(kField);
    world.AddNpc(kFoe, home, InMap::kFoes);
    AddHero(5, false);
    FrameBroadcast(kGmOpenHeroCommander, 5);
    Say(kHeroActivated, {5, 105, 0, 0});
    Say(kAgentStatusChange, {kFoe, kStatusDead});  // the dead can be targets, because some skills revive them
    Live(100);
    AvSelectSetTarget(kFoe);
    Sent();
    Tap(At({kGmHeroCommander, 2}));
    Tap(At({kGmHeroCommander, 8}));
    Say(kHeroTarget, {105, kFoe});
    Tap(At({kGmHeroCommander, 8}));
    EXPECT_EQ(Requests(), Request(kSetCompanionBehaviour, 105, 2) + Request(kSetCompanionTarget, 105, kFoe) +
                              Request(kSetCompanionTarget, 105, 0));
    Say(kBuffAdded, {105, 9, 1, 1, 30.0f});
    EXPECT_EQ(UiGetChildren(At({kGmHeroCommander, 4})).size(), 1u);
    EXPECT_TRUE(UiGetChildren(At({kGmHeroCommander, 9})).empty()) << "this hero maintains no effect";
}

TEST_F(Agents, KeysUseTheSkillsOfHeroes) {
    Enter(kField);
    FrKeyBindings keys = FrameKeyGetBindings();
    keys['J'] = kCmdHeroSkill + 8 + 2;  // the second hero's third skill
    keys['K'] = kCmdHeroSkill + 8 + 3;
    keys['L'] = kCmdSelectOnly;
    FrameKeySetBindings(keys);
    world.AddNpc(kFoe, home, InMap::kFoes);
    Press('J');  // the hero isn't there yet
    for (uint32_t hero : {5, 9}) AddHero(hero);
    Say(kSkillBar, {109, Numbers{0, 0, 1, 0, 0, 0, 0, 0}, Numbers(8), 1});
    Live(100);
    AvSelectSetTarget(kFoe);
    Sent();
    Press('J');
    Press('K');
    KeyDown('L');
    Press('J');
    KeyUp('L');
    EXPECT_EQ(Requests(), Request(kUseHeroSkill, 109, 1, 0, kFoe) + Request(kToggleHeroSkill, 109, 2));
}

TEST_F(Agents, APetCanBeCalledOffAfterItsCommanderWasClosed) {
    constexpr uint32_t kUnknown = 3;
    for (uint32_t behaviour : {1u, kUnknown}) {
        Enter(kField);
        world.AddNpc(kFoe, home, InMap::kFoes);
        world.AddNpc(kPet, home, InMap::kOwnSide);
        Say(kPetAdded, {kPet, kOwn, Literal(u"Rex").c_str(), 0, 0, behaviour});
        Live(100);
        AvSelectSetTarget(kFoe);
        FrameBroadcast(kGmTogglePetCommander, kPet);
        Sent();
        Tap(At({kGmPetCommander, 0}));
        Say(kHeroTarget, {kPet, kFoe});
        for (int i = 0; i < 2; ++i) FrameBroadcast(kGmTogglePetCommander, kPet);
        if (behaviour != kUnknown) AvSelectSetTarget(kPet);  // a friend, whom the pet can't attack instead
        Tap(At({kGmPetCommander, 0}));
        const std::string calledOff = Request(kSetCompanionTarget, kPet, kFoe) +
                                      Request(kSetCompanionBehaviour, kPet, 0) + Request(kSetCompanionTarget, kPet, 0);
        EXPECT_EQ(Requests(), behaviour == kUnknown ? calledOff : calledOff + Request(kSetCompanionBehaviour, kPet, 1));
    }
}

TEST_F(Agents, AnUnknownLevelIsLeftOut) {
    Enter(kField);
    EXPECT_EQ(ReadCoded(GmAgentTextProfessions(999, true)), "(1)");
    EXPECT_TRUE(ReadCoded(GmTextProfessions(3, 0, 20)).starts_with("(825 20("));
}

using Looks = Windows;

TEST_F(Looks, DyesMixAndWarn) {
    EXPECT_EQ(GmDyeMix(Numbers{3, 5}), 0x35u);
    EXPECT_EQ(GmDyeMix(Numbers{0x21, 5}), 0x125u);
    EXPECT_EQ(GmDyeMix(Numbers{0xF3E}), 3u);
    EXPECT_EQ(GmDyeSignature(0x35), 0x440u);

    EnterWithBags(kTown);
    Give({100});
    Give({101, kItemTypeMaterial});
    Give({110, kItemTypeDye, 0, {Word(590, 0, 3)}, 2});
    Give({111, kItemTypeDye, 0, {Word(590, 0, 0x21)}});
    FrameBroadcast(kGmDyeItem, {101, 110});
    auto warning = [&] { return ReadCoded(CtlTextGetCodedText(At({kGmDye, 7})).c_str()); };
    EXPECT_EQ(warning(), "(56451)");
    EXPECT_FALSE(Drop(At({kGmDye, 6}), GmItemDrag{101}));
    Drop(At({kGmDye, 6}), GmItemDrag{100});
    for (int32_t slot : {3, 4}) Drop(At({kGmDye, slot}), GmItemDrag{110});
    EXPECT_EQ(ItemImageMsgGetItem(At({kGmDye, 3})), 0u);
    EXPECT_EQ(warning(), "(56453)");
    Say(kItemQuantity, {110, 1});
    EXPECT_EQ(ItemImageMsgGetItem(At({kGmDye, 4})), 0u) << "the stack has only one dye left";
    Drop(At({kGmDye, 3}), GmItemDrag{111});
    EXPECT_EQ(warning(), "(56400)");
    world.Tell(ItemSpec{100, kItemTypeMaterial}.Whole());
    Say(kItemTakenOut, {kInventory, 110});
    EXPECT_EQ(warning(), "(56451)") << "the item can't be dyed any more";
    Give({102});
    Drop(At({kGmDye, 6}), GmItemDrag{102});
    Sent();
    Push(At({kGmDye, 0}));
    EXPECT_EQ(SentIds(), Numbers{kDyeItem});
    EXPECT_FALSE(GmViewGet(kGmDye));
}

TEST_F(Looks, AMakeoverIsSentOnlyIfTheAccountCanPayForIt) {
    enum : int32_t { kApply = 0, kOtherSex = 12, kQuestion = 19 };
    Enter(kTown);
    Say(kAccountFeature, {101, 1, 0});
    Say(kWindowOpened, {kOwn, 3, 0});
    EXPECT_FALSE(FrameIsEnabled(At({kGmHairStyle, kApply})));
    Push(At({kGmHairStyle, kOtherSex}));
    Push(At({kGmHairStyle, kApply}));
    EXPECT_FALSE(FrameGetStyle(At({kGmHairStyle, kQuestion}), kDlgMsgHasYesNo));
    Say(kAccountFeature, {102, 1, 0});
    Push(At({kGmHairStyle, kApply}));
    FrameNotifyParent(At({kGmHairStyle, kQuestion}), kDlgMsgYes);
    EXPECT_EQ(Requests(), Request(kBuyLooks, 0x00100001 ^ CharDataPackField(kAppearanceBodyType, 1)));
}

TEST_F(Looks, ADollIsSeenFromTheSameSideWhileItsLookChanges) {
    enum : int32_t { kPreview = 4, kHairColor = 15, kSize = 18 };
    static int s_resets;
    Enter(kTown);
    Say(kWindowOpened, {kOwn, 3, 0});
    const auto count = [](const FrameMsg& msg, void* data, void* result) {
        s_resets += msg.code == GmDollSetComposite || msg.code == GmDollSetPreset;
        return FrameDefaultProc(msg, data, result);
    };
    FrameHandlerPush(At({kGmHairStyle, kPreview}), count, 0);
    FrameNotifyParent(At({kGmHairStyle, kHairColor}), kGmLookPicked, FrameDataFromValue(1));
    FrameNotifyParent(At({kGmHairStyle, kSize}), kCtlSliderChanged, FrameDataFromValue(12));
    EXPECT_TRUE(FrameIsEnabled(At({kGmHairStyle, 0})));
    EXPECT_EQ(s_resets, 0);
}

TEST_F(Looks, AMercenaryIsEnlistedOnceAndDismissedByName) {
    enum : int32_t { kDismiss = 0, kEnlist = 2, kQuestion = 8 };
    Enter(kTown);
    Say(kWindowOpened, {kOwn, 4, 0});
    for (int32_t button : {kDismiss, kEnlist}) EXPECT_FALSE(FrameIsEnabled(At({kGmMercenaries, button})));
    GmViewCloseWindow(kGmMercenaries);

    Say(kAccountFeature, {119, 2, 0});
    Say(kMercenaryDescribed, {28, 20, 1, 0, 0, 0, 0, 0, 0x00100001, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, u"Bo Lind"});
    Say(kWindowOpened, {kOwn, 4, 0});
    Push(At({kGmMercenaries, kDismiss}));
    for (const char16_t* typed : {u"Bo", u" bo  lind"}) {
        Type(At({kGmMercenaries, kQuestion, 1}), typed);
        Push(At({kGmMercenaries, kQuestion, 2}));
    }
    Push(At({kGmMercenaries, kEnlist}));
    EXPECT_EQ(Requests(), Request(kKickHero, 28) + Request(kSetHeroLooks, 28, 0) + Request(kKickHero, 28) +
                              Request(kSetHeroLooks, 28, 1));
    EXPECT_FALSE(FrameIsEnabled(At({kGmMercenaries, kEnlist})));
}

}  // namespace
