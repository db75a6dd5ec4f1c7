#include <gtest/gtest.h>

#include "Ui/Game/Overhead/AtRules.h"

namespace {

TEST(OverheadRules, FramesStackUpInsteadOfCoveringEachOther) {
    const FrRect a = {0, 0, 10, 10}, c = {5, 12, 15, 20}, beside = {10, 0, 20, 10};
    EXPECT_EQ(AtStack({{c, a, a}}), (std::vector<float>{8, 0, 10}));
    EXPECT_EQ(AtStack({{a, beside}}), (std::vector<float>{0, 0}));
    EXPECT_EQ(AtStack({{a, a, a, a}}), (std::vector<float>{0, 10, 20, 30}));
}

TEST(OverheadRules, FramesStayBetweenTheSides) {
    EXPECT_EQ(AtCenterInView({790, -50}, {100, 20}, 800), (FrRect{699, -60, 799, -40}));
    EXPECT_EQ(AtCenterInView({10, 0}, {100, 20}, 800).x0, 1);
    EXPECT_EQ(AtCenterInView({400, 0}, {900, 20}, 800).x1, 799);
}

TEST(OverheadRules, AFloatStepsPastAllThatAreInItsWay) {
    const FrRect rect = {0, 0, 10, 10};
    const FrRect others[] = {{12, 0, 22, 10}, rect};
    EXPECT_EQ(AtStepAside(rect, others, -1, 4), -14);
    EXPECT_EQ(AtStepAside(rect, others, 1, 4), 10 + 8 + 16 + 4);
    EXPECT_EQ(AtStepAside({0, 10, 10, 20}, others, 1, 4), 0);
}

TEST(OverheadRules, FloatsFollowTheirCurves) {
    EXPECT_NEAR(AtFloatPoseAt(AtFloatStyle::kGain, 0.3f).alpha, 0.66736, 1e-4);
    EXPECT_NEAR(AtFloatPoseAt(AtFloatStyle::kLoss, 0.1f).scale, 1.22372, 1e-4);
    EXPECT_GT(AtFloatPoseAt(AtFloatStyle::kGain, 0).alpha, 0);  // at 0, the number would be removed
    EXPECT_EQ(AtFloatPoseAt(AtFloatStyle::kLoss, 0.5f).alpha, 1);
    EXPECT_EQ(AtFloatPoseAt(AtFloatStyle::kText, 2).alpha, 0);
}

TEST(OverheadRules, NumbersAreSpelt) {
    const std::pair<int32_t, std::vector<uint32_t>> cases[] = {{0, {0}},
                                                               {7, {11, 7}},
                                                               {-1234, {10, 1, 2, 3, 4}},
                                                               {100005, {11, 0, 0, 0, 0, 5}},
                                                               {INT32_MIN, {10, 8, 3, 6, 4, 8}}};
    for (const auto& [value, glyphs] : cases) EXPECT_EQ(AtSpellNumber(value), glyphs);
}

TEST(OverheadRules, SpeechIsCleanedAndShortened) {
    const std::pair<std::u16string, std::u16string> cases[] = {
        {u"a [Sword;12] b [Axe;3]", u"a [Sword] b [Axe]"},
        {u"[a][b;c]", u"[a][b]"},
        {u"[;x] [a;b]", u"[;x] [a;b]"},
        {u"[a;] [a;b]", u"[a;] [a;b]"},
        {u"[a;b", u"[a;b"},
        {u"<p><p>a<p><b><p>", u"a<b><p>"},
        {u"a<", u"a<"},
        {std::u16string(31, u'x'), std::u16string(31, u'x')},
        {std::u16string(32, u'x'), std::u16string(28, u'x') + u"..."},
    };
    for (auto [text, shown] : cases) {
        AtRemoveSpeechMarkup(text);
        AtShortenSpeech(text);
        EXPECT_EQ(text, shown);
    }
}

}  // namespace
