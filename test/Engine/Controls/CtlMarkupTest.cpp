#include <gtest/gtest.h>

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Frame/FrLines.h"

namespace {

// Writes down what is placed, as "text@left,bottom"; every letter is 10 wide, a line 16 high.
class CtlMarkup : public ::testing::Test {
protected:
    CtlMarkup() {
        s_messages.clear();
        LogAddCallback(Note);
    }
    ~CtlMarkup() override {
        LogRemoveCallback(Note);
        HandleClose(material);
    }

    std::string Walk(const char16_t* text, FrRect rect = {0, 0, 200, 100}) {
        placed.clear();
        const HGrMaterial images[] = {material, material};
        bounds = CtlTextMlLayOut(text, {.style = {},
                                        .rect = rect,
                                        .frameFontHeight = 16,
                                        .images = std::span(images).first(imageCount),
                                        .onRun = [&](const CtlTextMlRun& run) { return PlaceRun(run); },
                                        .onImage = [&](const CtlTextMlImage& image) { Add("*", image.place); }});
        return placed;
    }
    // Returns the style of the last run.
    CtlTextMlStyle StyleOf(const char16_t* text) {
        Walk(text);
        return styles.back();
    }

    HGrMaterial material = HandleCreate<HGrMaterial>(new HandleObject, "HGrMaterial", 0);
    uint32_t imageCount = 0;
    std::string placed;
    FrRect bounds;
    std::vector<CtlTextMlStyle> styles;
    static inline std::string s_messages;

private:
    static void Note(int, const char16_t* message) {
        char text[2000];
        StrToAnsi(text, message, sizeof text);
        s_messages += text;
        s_messages += '\n';
    }

    void Add(const std::string& what, Vec2 place) {
        char text[40];
        StrPrintfA(text, sizeof text, "@%d,%d ", int(place.x), int(place.y));
        placed += what + text;
    }
    uint32_t PlaceRun(const CtlTextMlRun& run) {
        const FrLineFont font = {16, 1, [](std::u16string_view text, float width) {
                                     const auto count = uint32_t(std::clamp(width / 10, 0.0f, float(text.size())));
                                     return GrTextExtent{count, float(count) * 10};
                                 }};
        Array<FrTextLine> lines;
        uint32_t count;
        FrBreakAndPlaceLines({run.text, run.rect}, font, {.bounds = &run.bounds, .count = &count, .flow = &run.pen},
                             lines);
        for (const FrTextLine& line : lines) {
            char letters[100];
            StrToAnsi(letters, std::u16string(line.text, line.count).c_str(), sizeof letters);
            if (line.count) Add(letters, {line.rect.x0, line.rect.y0});
        }
        styles.push_back(run.style);
        return count;
    }
};

TEST_F(CtlMarkup, PlacesRunsAndBreaks) {
    const struct {
        const char16_t* text;
        const char* placed;
    } cases[] = {
        {u"ab<br>cd<brx>e<p>f", "ab@0,84 cd@0,68 e@0,44 f@0,12 "},
        {u"one <b>two</b> three, and four", "one @0,84 two@40,84  three, and@70,84 four@0,66 "},
        {u"a<indent>b<br>c</indent>d", "a@0,84 b@58,84 c@48,68 d@10,68 "},
        {u"<quote><b>x", "<b>x@0,84 "},
        {u"<quote=2><b<br>x", "<b@0,84 x@0,68 "},
        {u"i <3 u", "i @0,84 "},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(Walk(text), expected);
    EXPECT_EQ(Walk((CtlTextMlQuote(u"<a=1>x") + u"<br>y").c_str()), "<a=1>x@0,84 y@0,68 ");
}

TEST_F(CtlMarkup, TagsChangeTheStyleUntilTheyAreClosed) {
    EXPECT_EQ(StyleOf(u"<b><u>x").glyphFlags, 0x101u);
    EXPECT_EQ(StyleOf(u"<b>x</b>y").glyphFlags, 0u);
    EXPECT_EQ(StyleOf(u"</b><b><b></b>y").glyphFlags, 1u);
    EXPECT_EQ(StyleOf(u"<c>x").color, 0xFFFFFFFFu);
    EXPECT_EQ(StyleOf(u"<c=#32F00d>x").color, 0xFF32F00Du);
    EXPECT_EQ(StyleOf(u"<c=@Warning>x").color, 0xFFED0002u);
    const CtlTextMlStyle link = StyleOf(u"<a=7 color=0x102030>x");
    EXPECT_TRUE(link.isInLink);
    EXPECT_EQ(link.link, 7u);
    EXPECT_EQ(link.linkColor, 0xFF102030u);
    EXPECT_EQ(link.linkHoverColor, 0xFF2E3E4Eu);
    EXPECT_EQ(StyleOf(u"<a color=0xF0F0F0 hoverColor=#000001>x").linkHoverColor, 0xFF000001u);
    EXPECT_EQ(s_messages, "");
}

TEST_F(CtlMarkup, TextFlowsAroundImages) {
    imageCount = 1;
    const char16_t* beside = u"<img=0 size=(100,30)>aaaa bbbb cccc dddd eeee ffff gggg";
    EXPECT_EQ(Walk(beside), "*@0,70 aaaa bbbb@100,84 cccc dddd@100,66 eeee ffff gggg@0,48 ");
    EXPECT_EQ(Walk(u"<img=0 size=(100,30) consumeV=1>aaaa"), "*@0,70 aaaa@0,54 ");
    EXPECT_EQ(Walk(u"<img=0 size=(100,30) halign=center>aaaa"), "*@50,70 aaaa@0,54 ");
    EXPECT_EQ(Walk(u"<img=0 size=(200,30)>aaaa"), "*@0,70 aaaa@0,54 ");
    EXPECT_EQ(Walk(u"<img=0 size=(100,30) halign=right>aaaa"), "*@100,70 aaaa@0,84 ");
}

TEST_F(CtlMarkup, MistakesAreLoggedAndSkipped) {
    imageCount = 2;
    const struct {
        const char16_t* text;
        const char* message;
        uint32_t lines;
    } cases[] = {
        {u"<x>ok", "Markup() ERROR: Invalid tag name detected. Context: \"<x>", 1},
        {u"<c=#12345g>ok", "that should be a set of six hex digits", 2},
        {u"<a=1,234>ok", "An unexpected digit separator", 2},
        {u"<font=$None>ok", "Invalid unsigned integer detected. Context: \"=$None>", 1},
        {u"<c=@%s%n>ok", "Context: \"=@%s%n>", 1},
        {u"<img=9 size=(1,1)>ok",
         "image tag is 9, but only 2 image filenames have been specified (max image index = 1)", 1},
        {u"<img size=(1,1)>ok", "Either the image index or file ID", 1},
        {u"<img=0>ok", "The placement size of an image tag must be specified", 1},
        {u"<img=0 size=(0,1)>ok", "must have dimensions greater than zero", 1},
        {u"<img=0 size=(1 1)>ok", "A dimension delimeter was expected", 3},
        {u"<img=0 size=1,1>ok", "Coordinates must begin with a left parenthesis", 3},
        {u"<img=0 size=(1)>ok", "2 dimensions were expected, but only 1 dimension(s)", 3},
        {u"<img=0 size=(1,2,3)>ok", "end was not found after 2 dimensions", 3},
        {u"<img=0 halign=top size=(1,1)>ok", "Unknown alignment name detected", 1},
    };
    for (const auto& [text, message, lines] : cases) {
        s_messages.clear();
        EXPECT_NE(Walk(text).find("ok@"), std::string::npos) << s_messages;
        EXPECT_NE(s_messages.find(message), std::string::npos) << s_messages;
        EXPECT_EQ(std::ranges::count(s_messages, '\n'), lines) << s_messages;
    }
    Walk((u"<font=$" + std::u16string(5000, u'x')).c_str());
    EXPECT_EQ(Walk(u"ab<img=7 size=(8,8)>cd"), "ab@0,84 cd@0,66 ");  // the line ends even though the image is missing
}

TEST_F(CtlMarkup, KnowsTheWhiteColoursByName) {
    for (const char16_t* text : {u"<c=#102030><c=@ItemCommon>a", u"<c=#102030><c=@itembasic>a"})
        EXPECT_EQ(StyleOf(text).color, 0xFFFFFFFF);
    EXPECT_EQ(s_messages, "");
}

}  // namespace
