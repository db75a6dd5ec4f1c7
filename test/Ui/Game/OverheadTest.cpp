// What is shown over the agents' heads, in the game view.
#include "Client/Char/ChCliDialog.h"
#include "Client/ChatLine.h"
#include "Engine/Frame/FrContent.h"
#include "Engine/Graphics/GrTrans.h"
#include "Ui/Game/GmViewParts.h"
#include "test/Ui/Game/InGame.h"

namespace {

class Overhead : public InGame {
protected:
    static constexpr AgentId kGuard = 20, kSmith = 21;

    Overhead() {
        Enter(kTown);
        AvSetNearNameMask(0);
        for (AgentId agent : {kGuard, kSmith}) world.AddNpc(agent, home + Vec2{200, 100}, InMap::kOwnSide);
        Live(100);
    }

    static HFrame Over(GmChild kind, AgentId agent) { return GmViewGet(GmChild(kind + agent)); }
    static AvNamePlate PlateOf(AgentId agent) { return {agent, true, true, TextEncodeId(1)}; }
    static FramePlace PlaceOfName(AgentId agent) { return FrameGetPlacement(Over(kGmNamePlates, agent)); }
    Vec2 MiddleOfName(AgentId agent) {
        FrameSetMinSize(Over(kGmNamePlates, agent), 60, 20);  // the test has no texts, so the names would be empty
        Live(60);
        const FramePlace place = PlaceOfName(agent);
        const Vec2 middle = place.position + place.size * 0.5f;
        return {middle.x / place.parentSize.x, middle.y / place.parentSize.y};
    }
};

TEST_F(Overhead, NamesInOnePlaceStackUpAndHideBehindTheCamera) {
    for (AgentId agent : {kGuard, kSmith}) FrameBroadcast(kAvNameShown, PlateOf(agent));
    Live(60);
    EXPECT_TRUE(FrameIsVisible(Over(kGmNamePlates, kGuard)));
    EXPECT_EQ(PlaceOfName(kSmith).position.x, PlaceOfName(kGuard).position.x);
    EXPECT_GE(PlaceOfName(kSmith).position.y, PlaceOfName(kGuard).position.y + PlaceOfName(kGuard).size.y - 1);

    Say(kAgentMoves, {kGuard, home.x - 2400, home.y + 100, 0, 0});
    Live(9000);
    EXPECT_FALSE(FrameIsVisible(Over(kGmNamePlates, kGuard)));
    EXPECT_NEAR(FrameGetAlpha(Over(kGmNamePlates, kGuard)), 0.83, 0.02);  // the guard is 2000 away from the eye
    PrefSetFlag(kPrefKeepFarNameTags, true);
    EXPECT_EQ(FrameGetAlpha(Over(kGmNamePlates, kGuard)), 1);
    PrefSetFlag(kPrefKeepFarNameTags, false);
}

TEST_F(Overhead, ANameStandsOnTheHeadWhateverItsHeight) {
    auto gapAfter = [&](UiEventCode<AvNamePlate> notice, const AvNamePlate& plate) {
        FrameBroadcast(notice, plate);
        Live(60);
        Vec3 head = AvGetAgentPosition(kGuard);
        head.z -= AvGetAgentHeight(kGuard);
        GmViewLoadCameraMatrices();
        const Vec3 seen = GrTransForwardPoint(GrTransGetCurrent(kGrStackProjection),
                                              GrTransForwardPoint(GrTransGetCurrent(kGrStackView), head));
        return PlaceOfName(kGuard).position.y - FrameMapNormalized(view, {seen.x / seen.z, seen.y / seen.z}).y;
    };
    AvNamePlate plate = PlateOf(kGuard);
    const float gap = gapAfter(kAvNameShown, plate);
    EXPECT_GT(gap, 0);
    EXPECT_LT(gap, 40);
    plate.description = TextEncodeId(1);
    EXPECT_NEAR(gapAfter(kAvNameChanged, plate), gap, 1);
}

TEST_F(Overhead, AFoeWhoWasThereBeforeTheViewHasAName) {
    PrefSetFlag(kPrefTargetInFront, true);
    Arrive(kField);
    world.AddNpc(kGuard, home + Vec2{200, 0}, InMap::kFoes);
    AgWorldAdvance(0);
    ShowView();
    EXPECT_TRUE(Over(kGmNamePlates, kGuard));
    PrefSetFlag(kPrefTargetInFront, false);
}

TEST_F(Overhead, AClickOnANameSelectsItsAgentUnlessItIsOnlyShownNearby) {
    Heard chosen(kGmSelectAgent);
    // The characters are invisible, so a click can only hit a name.
    for (AgentId agent : {kGuard, kSmith}) AvSetAgentAlphaLimit(agent, 0);
    AvSetNearNameMask(kAvCharacters);
    Click(MiddleOfName(kSmith));
    EXPECT_TRUE(chosen.records.empty());

    AvSetAlwaysNameMask(kAvCharacters);
    Click(MiddleOfName(kSmith));
    ASSERT_EQ(chosen.records.size(), 1u);
    EXPECT_EQ(chosen.records[0].id, kSmith);
    EXPECT_EQ(AvSelectGetHighlight(), kSmith);
}

TEST_F(Overhead, ANameThatDisappearsUnderThePointerLosesItsHighlight) {
    AvSetAlwaysNameMask(kAvCharacters);
    Heard forced(kGmForceHighlight);
    PointAt(MiddleOfName(kSmith));
    Live(60);
    AvHideAgents();
    EXPECT_EQ(forced.records, (std::vector<AgentId>{kSmith, 0}));
}

TEST_F(Overhead, NumbersRiseBesideEachOtherAndDisappear) {
    std::vector<HFrame> numbers;
    for (int i = 0; i < 3; ++i) {
        FrameBroadcast(kAvFloatingNumber, {.agent = kGuard, .value = -48});
        numbers.push_back(FrameEnumChild(view, FrEnum::kLast));
    }
    Live(100);
    auto offset = [&](size_t i) {
        return FrameGetPlacement(numbers[i]).position.x - FrameGetPlacement(numbers[0]).position.x;
    };
    EXPECT_LT(offset(1) * offset(2), 0);
    EXPECT_GT(std::abs(offset(1)), FrameGetPlacement(numbers[0]).size.x);
    const float height = FrameGetPlacement(numbers[0]).position.y;
    Live(1000);
    EXPECT_GT(FrameGetPlacement(numbers[0]).position.y, height + 40);
    Live(300);
    EXPECT_FALSE(Over(kGmFloaters, kGuard));
}

TEST_F(Overhead, TheSecondOfTwoNumbersStepsRightAndLeftInTurn) {
    auto stepOfSecond = [&] {
        HFrame numbers[2];
        for (HFrame& number : numbers) {
            FrameBroadcast(kAvFloatingNumber, {.agent = kGuard, .value = -48});
            number = FrameEnumChild(view, FrEnum::kLast);
        }
        Live(100);
        const float step = FrameGetPlacement(numbers[1]).position.x - FrameGetPlacement(numbers[0]).position.x;
        Live(1400);  // until both numbers are gone
        return step;
    };
    const float first = stepOfSecond();
    EXPECT_LT(first * stepOfSecond(), 0);
}

TEST_F(Overhead, TheMapCanBeLeftWhileTextsAreFloating) {
    FrameBroadcast(kAvFloatingNumber, {.agent = kGuard, .skill = 1, .iconMode = kAvFloatIcon, .value = 5});
    FrameBroadcast(kAvFloatingNumber,
                   {.agent = kGuard, .text = TextEncodeId(1), .skill = 1, .iconMode = kAvFloatIconAndName});
    FrameBroadcast(kAvFloatingMessage, {.agent = kGuard, .text = TextEncodeId(1)});
    FrameBroadcast(kAvFloatingText, {kGuard, 0, TextEncodeId(1), 0xFFFFFFFF, 0, true});
    FrameBroadcast(kChCliSpeechBubble, {kGuard, TextEncodeId(1)});
    Live(100);
    Say(kAgentRemoved, {kGuard});
    Live(200);
    Enter(kField);
    EXPECT_FALSE(Over(kGmFloaters, kGuard));
}

TEST_F(Overhead, ChatShowsInABubbleForThreeSecondsAndFades) {
    FrameBroadcast(kChCliPlayerLine, {kChatGuild, TextEncodeId(1), InMap::kOwnPlayer});
    EXPECT_FALSE(Over(kGmBubbles, kOwn));
    FrameBroadcast(kChCliPlayerLine, {kChatNearby, TextEncodeId(1), InMap::kOwnPlayer});
    Live(2900);
    EXPECT_TRUE(Over(kGmBubbles, kOwn));
    Live(1300);
    EXPECT_FALSE(Over(kGmBubbles, kOwn));
}

}  // namespace
