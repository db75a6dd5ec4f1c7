#include "Engine/Frame/FrLines.h"
#include "Engine/Frame/FrText.h"
#include "test/Engine/Frame/Fonts.h"
#include "test/Engine/Frame/FrameTest.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

// Every letter is 10 wide.
const FrLineFont kFont = {16, 1, [](std::u16string_view text, float width) {
                              const uint32_t count =
                                  std::min(uint32_t(std::max(width, 0.0f) / 10), uint32_t(text.size()));
                              return GrTextExtent{count, float(count) * 10};
                          }};

std::string Lines(const FrText& text, const FrTextOutput& output = {}) {
    Array<FrTextLine> lines;
    FrBreakAndPlaceLines(text, kFont, output, lines);
    std::string result;
    for (const FrTextLine& line : lines) {
        if (!result.empty()) result += '|';
        char letters[64], place[64];
        StrToAnsi(letters, std::u16string(line.text, line.count).c_str(), sizeof letters);
        StrPrintfA(place, sizeof place, "@%d,%d", int(line.rect.x0), int(line.rect.y0));
        result += std::string(letters) + place;
    }
    return result;
}

TEST(FrLines, BreakWhereTheLanguageAllowsIt) {
    const struct {
        float width;
        const char16_t* text;
        const char* lines;
    } cases[] = {
        {95, u"one two three", "one two@0,84|three@0,66"},
        {70, u"one two three", "one two@0,84|three@0,66"},
        {200, u"one\ntwo\n\nfour\n", "one@0,84|two@0,66|@0,48|four@0,30"},
        {40, u"incredible", "incr@0,84|edib@0,66|le@0,48"},
        {50, u"a (bc) d", "a@0,84|(bc)@0,66|d@0,48"},
        {30, u"日本語、です", "日本@0,84|語、で@0,66|す@0,48"},  // no line begins with a comma
        {30, u"日本「語」", "日本@0,84|「語」@0,66"},            // no line ends with an opening bracket
        {5, u"narrow", "@0,84"},
    };
    for (const auto& [width, text, lines] : cases) EXPECT_EQ(Lines({text, {0, 0, width, 100}}), lines);
}

TEST(FrLines, AreAlignedByTheirFlags) {
    const FrRect rect = {100, 0, 200, 100};
    const struct {
        uint32_t flags;
        const char* lines;
    } cases[] = {
        {kFrTextRight, "one two@130,84|three@150,66"},  {kFrTextCenter, "one two@115,84|three@125,66"},
        {kFrTextMiddle, "one two@100,51|three@100,33"}, {kFrTextBottom, "one two@100,18|three@100,0"},
        {kFrTextOneLine, "one two th@100,84"},
    };
    for (const auto& [flags, lines] : cases) EXPECT_EQ(Lines({u"one two three", rect, flags}), lines) << flags;
}

TEST(FrLines, ContinueWhereTheLastTextEnded) {
    Vec2 flow = {};
    uint32_t count;
    FrRect bounds;
    const FrTextOutput output = {.bounds = &bounds, .count = &count, .flow = &flow};
    const FrRect rect = {0, 0, 100, 100};
    EXPECT_EQ(Lines({u"some words ", rect}, output), "some words@0,84");
    EXPECT_EQ(flow, (Vec2{100, 0}));
    EXPECT_EQ(count, 11u);
    EXPECT_EQ(Lines({u"and more", rect}, output), "@100,84|and more@0,66");
    EXPECT_EQ(flow, (Vec2{80, -18}));
    EXPECT_EQ(bounds, (FrRect{0, 66, 100, 100}));
    EXPECT_EQ(Lines({u"x", rect}, output), "x@80,66");
}

class FrTextTest : public FrameTest {
protected:
    TextFiles files;
};

TEST_F(FrTextTest, ReachesItsFrameOnceIfThatStillExists) {
    static std::u16string s_texts;
    s_texts.clear();
    for (int32_t id : {1, 2})
        On(id, kFrTextReady, [](void* data, void*) { s_texts += FrameData<FrTextReady>(data).text; });
    HFrame frame = Make(1), gone = Make(2);
    FrameRequestText(frame, TextEncodeId(5));
    FrameRequestText(frame, TextEncodeId(6));
    FrameRequestText(gone, TextEncodeId(5));
    FrameDestroy(gone);
    files.Put(0, {{5, u"old"}, {6, u"new"}});
    files.Wait([] { return !s_texts.empty(); });
    EXPECT_EQ(s_texts, u"new");
    FrameRequestText(frame, TextEncodeId(5));  // the text is in memory now
    EXPECT_EQ(s_texts, u"newold");
}

TEST_F(FrTextTest, TakesTheFontOfItsStyleAndOfTheSize) {
    DefineFonts();
    EXPECT_EQ(FrameTextStyleFind(u"title"), 1);
    EXPECT_EQ(FrameTextStyleFind(u"other"), -1);

    HFrame parent = Make(1);
    FrameSetFont(parent, 2);
    HFrame child = Make(2, parent);
    EXPECT_EQ(FrameGetFontHeight(child), 32);
    EXPECT_EQ(FrameFontGetHeight(1), 16);  // there is no font 2, so the next lower one is used
    const Vec2 size = FrameMeasureText(child, {u"Wide", {0, 0, 500, 500}});
    EXPECT_EQ(size.y, 32);
    EXPECT_EQ(FrameMeasureText(child, {u"Wide", {0, 0, 500, 500}, 0, 0}), (Vec2{size.x / 2, 16}));
    EXPECT_EQ(FrameMeasureText(child, {u"", {0, 0, 500, 500}}), Vec2{});

    EXPECT_EQ(FrameGetTextScale(), 1);
    FrameSetTextSize(1);
    EXPECT_EQ(FrameGetTextScale(), 1.5f);
    FrameSetTextSize(0);
}

}  // namespace
