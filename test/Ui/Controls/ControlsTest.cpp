#include <cmath>

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Controls/GmCtlColorPick.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Controls/Skill/GmClock.h"
#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"
#include "Ui/Controls/Skill/GmCtlSkListParts.h"
#include "Ui/Controls/Skill/GmCtlTextureCache.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Controls/UiTabard.h"
#include "test/Engine/Graphics/Recorder.h"
#include "test/Ui/CodedText.h"
#include "test/Ui/Controls/GameKit.h"

namespace {

// Skills and an attribute of the sample.
constexpr uint32_t kSecondWind = 1, kHelpingHand = 2, kHeavySwing = 3, kDeepCut = 4, kSteadyShot = 7;
constexpr uint32_t kSwordsmanship = 20;

class GameKit : public GameKitOn<RecorderTest> {
protected:
    static std::vector<int32_t> Shown(HFrame frame) {
        std::vector<int32_t> ids;
        for (const HFrame child : UiGetChildren(frame))
            if (FrameIsVisible(child)) ids.push_back(FrameGetId(child));
        std::ranges::sort(ids);
        return ids;
    }
    HFrame PutList(std::initializer_list<uint32_t> skills, SkListMode mode = kSkListByAttribute) {
        SkListCtxClearAll();
        PrefSetValue(kPrefSkillListSortMethod, mode);
        const HFrame list = Put(GmCtlSkListProc, {0, 0}, {400, 700});
        for (const uint32_t skill : skills) SkListMsgAddSkill(list, {skill});
        return list;
    }
    static HFrame Groups(HFrame list) { return CtlViewGetContent(FrameGetChild(list, 0)); }
    static HFrame Entries(HFrame list, int32_t group) { return FrameGetChild(FrameGetChild(Groups(list), group), 1); }
    static HFrame Header(HFrame list, int32_t group) { return FrameGetChild(FrameGetChild(Groups(list), group), 0); }
};
using Ids = std::vector<int32_t>;

TEST(Clock, SweepsClockwiseFromTheTop) {
    const struct {
        float turn;
        size_t points;
        Vec2 first;
    } kCases[] = {{0, 6, {0.5f, 1}}, {0.125f, 5, {1, 1}}, {0.25f, 5, {1, 0.5f}}, {0.875f, 2, {0, 1}}};
    for (const auto& test : kCases) {
        const std::vector<Vec2> outline = GmClockGetRemainingWedge({0, 0, 1, 1}, test.turn);
        ASSERT_EQ(outline.size(), test.points) << test.turn;
        EXPECT_NEAR(outline[0].x, test.first.x, 1e-5f);
        EXPECT_NEAR(outline[0].y, test.first.y, 1e-5f);
        EXPECT_EQ(outline.back(), (Vec2{0.5f, 1}));
    }
    EXPECT_TRUE(GmClockGetRemainingWedge({0, 0, 1, 1}, 1).empty());
}

TEST(KeyGlyph, IsThereForDigitsAndFunctionKeys) {
    const std::pair<uint32_t, int> kCases[] = {{49, 0},  {57, 8},  {48, 9},  {95, 9},  {96, 0},   {104, 8},
                                               {32, 10}, {43, 21}, {44, -1}, {60, -1}, {117, -1}, {0, -1}};
    for (const auto& [key, glyph] : kCases) EXPECT_EQ(int(GmKeyGetGlyph(key).value_or(~0u)), glyph) << key;
}

TEST_F(GameKit, TheTextureCacheDropsTheOldestIdleTextures) {
    GmCtlTextureCache cache;
    for (uint32_t file = 1; file <= 4; ++file) cache.Acquire(file);
    cache.Get(2);
    for (uint32_t file = 2; file <= 4; ++file) cache.Release(file);
    cache.Preload(3);
    cache.Trim(3);
    EXPECT_TRUE(cache.Has(1) && cache.Has(2) && !cache.Has(3) && cache.Has(4));
    cache.Trim(0);
    EXPECT_EQ(cache.Count(), 1u);
    cache.Release(1);
}

// There is no game view, as on the pages where the player makes a character.
TEST_F(GameKit, AnItemThatChangesLosesItsOldPicture) {
    uint32_t changed = 0;
    NoticeListener listener;
    listener.Listen(kUiItemIconChanged, [&](uint32_t item) { changed = item; });
    for (int time = 0; time < 2; ++time) world.Tell(ItemSpec{.id = 50}.Whole());
    EXPECT_EQ(changed, 50u);
}

TEST_F(GameKit, AnUnusableSkillsImageShowsOnlyThat) {
    const HFrame image = Put(GmCtlSkImageProc, {0, 0}, {52, 52});
    SkImageMsgSetHighlight(image, true);
    EXPECT_EQ(Shown(image), Ids{kSkOverlayHighlight});
    SkImageMsgSetAdrenaline(image, {25, 100});
    SkImageMsgSetRecharge(image, {1, 4});
    EXPECT_EQ(Shown(image), (Ids{kSkOverlayAdrenaline, kSkOverlayRecharge}));
    SkImageMsgShowPending(image, true);
    SkImageMsgShowUnusable(image, true);
    EXPECT_EQ(Shown(image), Ids{kSkOverlayUnusable});
    SkImageMsgShowUnusable(image, false);
    Live(800);
    EXPECT_EQ(Shown(image), (Ids{kSkOverlayAdrenaline, kSkOverlayRecharge}));
    Live(500);
    EXPECT_EQ(Shown(image), Ids{kSkOverlayPending});
    SkImageMsgShowPending(image, false);
    SkImageMsgSetAdrenaline(image, {100, 100});
    EXPECT_EQ(Shown(image), Ids{kSkOverlayHighlight});

    SkImageMsgSetRecharge(image, {INFINITY, INFINITY});
    SkImageMsgPlayCapture(image);
    SkImageMsgPlayCapture(image);
    Live(3500);
    EXPECT_EQ(Shown(image), Ids{kSkOverlayRecharge});
}

TEST_F(GameKit, ALiveImageAsksForTheRightWeaponEvenBeforeThereIsAnInventory) {
    const HFrame image = Put(GmCtlSkImageProc, {0, 0}, {52, 52}, kSkImageMarksUnmet);
    SkImageMsgSetOwner(image, kOwn);
    SkImageMsgSetHighlight(image, true);
    SkImageMsgSetSkill(image, kDeepCut);
    EXPECT_EQ(Shown(image), Ids{kSkOverlayNeeds});
    EXPECT_EQ(SkGetTargetAndWeaponNeeds(kSteadyShot, kOwn, true), (SkNeeds{.weapon = SkNeeds::kBow, .isUnmet = true}));
    EXPECT_EQ(SkGetTargetAndWeaponNeeds(kSteadyShot, kOwn, false), SkNeeds{});

    Say(kInventoryCreated, {kInventory, 0});
    Say(kBagAdded, {kInventory, 2, 16, kEquipment, 9, 0});
    world.Tell(ItemSpec{50}.Whole());
    Say(kItemPlaced, {kInventory, 50, kEquipment, 0});
    EXPECT_EQ(Shown(image), Ids{kSkOverlayHighlight});
    SkImageMsgSetSkill(image, kSteadyShot);
    EXPECT_EQ(Shown(image), Ids{kSkOverlayNeeds});
}

TEST_F(GameKit, SecondsAreShownInQuarters) {
    const std::pair<float, const char*> kCases[] = {{0.1f, "(1)(8 \xBC)"},
                                                    {0.375f, "(1)(8 \xBD)"},
                                                    {0.625f, "(1)(8 \xBD)"},
                                                    {1.125f, "(4 1)"},
                                                    {2.75f, "(4 2)(8 \xBE)"}};
    for (const auto& [seconds, text] : kCases) EXPECT_EQ(ReadCoded(GmSkFormatSeconds(seconds)), text);
}

TEST_F(GameKit, SkillsAreGroupedAndCaptionedByTheirRows) {
    ASSERT_TRUE(ConstLoadTable(ConstFile::kSkills,
                               "id\ttype\tflags\tweapons\tcombo\tprofession\ttitle\tenergy\tadrenaline\n"
                               "1\t16\t0\t0\t0\t0\t-\t0\t100\n"
                               "2\t6\t0x800004\t0\t0\t0\t-\t0\t101\n"
                               "3\t14\t0\t0x10\t2\t0\t-\t5\t0\n"
                               "4\t14\t0x4\t0xB9\t3\t0\t3\t0\t0\n"
                               "5\t22\t0\t0\t0\t3\t-\t0\t0\n"
                               "6\t5\t0x6\t0\t0\t0\t-\t0\t0\n"));
    const struct {
        SkListMode mode;
        uint32_t skill, key;
    } kCases[] = {{kSkListByType, 1, 0x40000A0B}, {kSkListByType, 2, 0x4010060B}, {kSkListByType, 3, 0x21000E0B},
                  {kSkListByType, 4, 0x3B900E0B}, {kSkListByType, 5, 0x40001603}, {kSkListByCost, 1, 0x10004},
                  {kSkListByCost, 2, 0x10005},    {kSkListByCost, 3, 0x20005},    {kSkListByAttribute, 4, 55}};
    for (const auto& test : kCases) EXPECT_EQ(SkListGetGroupInfo(test.mode, test.skill, 0).key, test.key) << test.skill;

    PrefSetFlag(kPrefConciseText, true);
    const TextId kCaptions[] = {942, 92312, 3, 920, 3, 64886};
    for (uint32_t skill = 1; skill <= 6; ++skill) EXPECT_EQ(GmSkGetTypeCaptionId(skill, false), kCaptions[skill - 1]);
    EXPECT_EQ(GmSkGetTypeCaptionId(6, true), 946u);
    PrefSetFlag(kPrefConciseText, false);
    EXPECT_EQ(GmSkGetTypeCaptionId(6, false), 947u);
}

TEST_F(GameKit, ADescriptionHasTheNumbersOfTheRank) {
    auto describe = [](AgentId agent) { return ReadCoded(GmSkGetDescriptionTextFor(kHeavySwing, agent)); };
    Say(kAttributeRank, {kOwn, kSwordsmanship, 4, 5});
    EXPECT_NE(describe(kOwn).find("(8 <c=#8fff8f>)(4 20)(8 </c>)"), std::string::npos) << describe(kOwn);
    EXPECT_NE(describe(0).find("(859 10)"), std::string::npos) << describe(0);
}

TEST_F(GameKit, AListKeepsItsSelectionWhileSkillsComeAndGo) {
    uint32_t told = 0;
    onNotify = [&](const FrNotify& notify) {
        if (notify.code == kSkListSelected) told = FrameData<SkListSkill>(notify.data).skill;
    };
    const HFrame list = PutList({kHelpingHand, kHeavySwing, kDeepCut, kDeepCut});
    EXPECT_EQ(told, kHelpingHand);
    EXPECT_EQ(FrameGetId(UiGetChildren(Groups(list)).back()), 51);
    EXPECT_EQ(SkListMsgCountSkill(list, kDeepCut), 2u);

    Click(FrameGetChild(Entries(list, kSwordsmanship), kDeepCut));
    EXPECT_EQ(told, kDeepCut);
    PrefSetValue(kPrefSkillListSortMethod, kSkListByCost);
    EXPECT_EQ(Shown(Groups(list)), (Ids{0, 0x10004, 0x20005}));
    EXPECT_EQ(told, kDeepCut);

    SkListMsgRemoveSkill(list, kDeepCut);
    EXPECT_EQ(SkListMsgGetSelection(list).skill, kDeepCut);
    SkListMsgRemoveSkill(list, kDeepCut);
    EXPECT_EQ(Shown(Groups(list)), (Ids{0, 0x20005}));
    EXPECT_EQ(told, kHeavySwing);
    SkListMsgClear(list);
    EXPECT_EQ(told, 0u);
}

TEST_F(GameKit, GroupsFoldByAClickAndOpenWithTheFirstPoint) {
    const HFrame list = PutList({kSecondWind, kHeavySwing});
    auto isOpen = [&] { return FrameIsVisible(Entries(list, kSwordsmanship)); };
    auto click = [&] { Click(FrameGetChild(Header(list, kSwordsmanship), 0)); };
    click();
    EXPECT_FALSE(isOpen()) << "a click folds the group even without a character";

    SkListMsgSetAgent(list, kOwn);
    EXPECT_TRUE(isOpen());
    SkListMsgSetListKind(list, kSkListDeck);
    EXPECT_FALSE(isOpen());
    Say(kAttributeRank, {kOwn, kSwordsmanship, 0, 1});
    GmSkListCtxSyncAgent(kOwn);
    EXPECT_FALSE(isOpen()) << "a bonus opens no group";
    Say(kAttributeRank, {kOwn, kSwordsmanship, 1, 2});
    GmSkListCtxSyncAgent(kOwn);
    GmSkListCtxSyncAgent(77);
    EXPECT_TRUE(isOpen());
    click();
    GmSkListCtxSyncAgent(kOwn);
    EXPECT_FALSE(isOpen());
    EXPECT_FALSE(GmSkListCtxGetState(kOwn, {kSkListDeck, kSkListByAttribute, kSwordsmanship}));
    EXPECT_TRUE(GmSkListCtxGetState(kOwn, {kSkListTome, kSkListByAttribute, kSwordsmanship}));
}

TEST_F(GameKit, AGroupOpensInTheViewThatWasChosenMeanwhile) {
    constexpr int32_t kImage = 1;
    const HFrame list = PutList({kHeavySwing}), group = FrameGetChild(Groups(list), kSwordsmanship);
    const HFrame entry = FrameGetChild(Entries(list, kSwordsmanship), kHeavySwing);
    for (const auto& [kind, size] : {std::pair{kSkLargeIcons, Vec2{84, 84}}, {kSkRows, Vec2{400, 26}}}) {
        SkGroupSetOpen(group, false);
        PrefSetValue(kPrefSkillListViewMode, kind);
        SkGroupSetOpen(group, true);
        EXPECT_TRUE(FrameGetChild(entry, kImage));
        EXPECT_EQ(FrameMeasure(entry, {400, 0}), size);
    }
}

TEST_F(GameKit, AnActivationRunsForItsTimeWhateverTheServerSays) {
    const HFrame progress = Put(GmCtlSkProgressProc, {0, 0}, {120, 40}), bar = FrameGetChild(progress, 4);
    const std::pair<float, uint32_t> kCases[] = {{NAN, 1}, {-3.0f, 1}, {1e30f, 4'294'967'000}, {2.5f, 2500}};
    for (const auto& [seconds, ms] : kCases) {
        SkProgressMsgStart(progress, seconds);
        EXPECT_EQ(CtlProgressGetMaximum(bar), ms);
    }
    bool isDone = false;
    onNotify = [&](const FrNotify& notify) { isDone = notify.code == kSkProgressDone; };
    Live(2300);
    EXPECT_FALSE(isDone);
    Live(500);
    EXPECT_TRUE(isDone);
}

TEST_F(GameKit, APickerReportsOnlyThePlayersChoices) {
    std::vector<UserWord> picked;
    onNotify = [&](const FrNotify& notify) { picked.push_back(FrameValue(notify.data)); };
    const uint32_t colors[] = {2, 3, 4, 5};
    const ColorPickCreate create = {{colors, 0}, 2};
    const HFrame picker = Put(GmCtlColorPickProc, {0, 0}, {60, 60}, 0, UserWord(&create));
    ColorPickSelect(picker, 1);
    Click(FrameGetChild(picker, 2));
    EXPECT_EQ(picked, std::vector<UserWord>{2});
    EXPECT_EQ(ColorPickGetSelection(picker), 2);
    for (int32_t i = 0; i < 4; ++i) EXPECT_EQ(CtlBtnIsChecked(FrameGetChild(picker, i)), i == 2);
    EXPECT_EQ(FrameGetPlacement(FrameGetChild(picker, 2)).position, (Vec2{0, 0}));
}

TEST_F(GameKit, MissingItemsAndImagesAreShownAsNothing) {
    world.Tell(ItemSpec{.id = 50, .quantity = 7}.Whole());
    const ItemImageCreate create = {kItemImageShowsQuantity, {50}};
    const HFrame image = Put(GmCtlItemImageProc, {0, 0}, {39, 48}, 0, UserWord(&create));
    EXPECT_EQ(ItemImageMsgGetQuantity(image), 7u);
    ItemImageMsgSetQuantity(image, 255);
    EXPECT_EQ(ItemImageMsgGetQuantity(image), 255u);
    ItemImageMsgSetQuantity(image, kItemImageOwnQuantity);
    ItemImageMsgSetItem(image, {51});
    Put(UiTabardProc, {100, 0}, {40, 80});
    Put(UiMissionImageProc, {200, 0}, {80, 80}, 0, 877);
    Live(50);
    EXPECT_EQ(ItemImageMsgGetQuantity(image), 0u);
    ItemImageMsgSetItem(image, {3, ItemSource::kPvpItem});
    EXPECT_EQ(ItemImageMsgGetItem(image), 0u);
}

}  // namespace
