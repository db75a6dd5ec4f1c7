#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlScroll.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

constexpr char16_t kText[] = u"mmm mmm mmmmm\n\nm";  // lines start at 0, 4, 8, 14 and 15 if five letters fit

class MultiLineEdits : public ControlTest {
protected:
    HFrame MakeBox(float width, float height, const char16_t* text, uint32_t style = 0) {
        HFrame box = Make(CtlEditProc, kCtlEditHasLines | style, {100, 100, 108 + width, 108 + height});
        FrameSetFocus(box);
        CtlEditSetText(box, text);
        Step();
        return box;
    }
    float WidthOf(std::u16string_view text) {
        return FrameMeasureText(window, {.text = text, .rect = {0, 0, 1000, 100}, .flags = kFrTextOneLine}).x;
    }
    // Types a letter to find out where the caret is, and returns its index.
    size_t CaretOf(HFrame box) {
        Type(u"|");
        return CtlEditGetText(box).find(u'|');
    }
    int32_t FirstLine(HFrame box) {
        Step();
        return CtlScrollGetPosition(FrameGetChild(box, 0));
    }
};

TEST_F(MultiLineEdits, MoveOnTheirLines) {
    const struct {
        uint32_t from;
        std::vector<uint32_t> keys;
        size_t to;
    } cases[] = {
        {0, {kKeyEnd}, 3},
        {5, {kKeyEnd}, 7},
        {9, {kKeyEnd}, 13},
        {14, {kKeyEnd}, 14},
        {15, {kKeyEnd}, 16},
        {10, {kKeyDown}, 14},
        {10, {kKeyDown, kKeyDown}, 16},
        {10, {kKeyDown, kKeyDown, kKeyDown}, 16},
        {10, {kKeyDown, kKeyUp}, 10},
        {13, {kKeyUp}, 7},
        {13, {kKeyUp, kKeyUp}, 3},
        {13, {kKeyUp, kKeyUp, kKeyUp}, 3},
        {13, {kKeyUp, kKeyUp, kKeyDown, kKeyDown}, 13},
        {2, {kKeyHome, kKeyDown, kKeyDown}, 8},
        {0, {kKeyEnd, kKeyDown, kKeyDown}, 13},
        {10, {kKeyHome}, 8},
    };
    const float width = WidthOf(u"mmmmm") + 1;
    for (const auto& c : cases) {
        HFrame box = MakeBox(width, 200, kText, kCtlEditHidesScrollBar);
        CtlEditSetSelection(box, {c.from, c.from});
        for (uint32_t key : c.keys) Key(key);
        EXPECT_EQ(CaretOf(box), c.to) << "from " << c.from << " by " << c.keys.size();
        FrameDestroy(box);
    }
}

TEST_F(MultiLineEdits, TakeTheCaretToThePointer) {
    HFrame box = MakeBox(WidthOf(u"mmmmm") + 1, 200, kText, kCtlEditHidesScrollBar | kCtlEditKeepsSelection);
    const float m = WidthOf(u"m"), line = FrameGetFontHeight(box) + 2;
    const struct {
        float x, line;
        size_t to;
    } cases[] = {{2.2f, 0, 2}, {1.8f, 2, 10}, {4.9f, 0, 3}, {3, 3, 14}, {3, 4, 16}};
    for (const auto& c : cases) {
        CtlEditSetText(box, kText);
        Click(box, {c.x * m, 200 - (c.line + 0.5f) * line});
        EXPECT_EQ(CaretOf(box), c.to) << c.x << ' ' << c.line;
    }
    CtlEditSetText(box, u"m\nmmm");
    Key(kKeyEnd);
    Click(box, {m, 200 - line / 2});  // where the caret is already
    Key(kKeyDown);
    EXPECT_EQ(CaretOf(box), 3u);
}

TEST_F(MultiLineEdits, ScrollByLines) {
    HFrame box = MakeBox(200, 4 * 18, u"0\n1\n2\n3\n4\n5\n6\n7\n8\n9");
    const HFrame bar = FrameGetChild(box, 0);
    EXPECT_EQ(CtlScrollGetRange(bar).last, 6);
    EXPECT_EQ(FirstLine(box), 0);
    auto wheel = [&](int32_t notches) {
        MoveTo(box, {10, 10});
        const Vec2 place = FrameMapPoint(box, {10, 10}, FrameGetParent(window));
        Event(EvtType::kMouseWheel, EvtMouse{120 * notches, 0, place.x / 1024, place.y / 768, 0, 0});
        return FirstLine(box);
    };
    EXPECT_EQ(wheel(-1), 1);
    EXPECT_EQ(wheel(1), 0);
    EXPECT_EQ(wheel(1), 0);
    CtlScrollShow(bar, {5, 6});  // moves the thumb
    EXPECT_EQ(FirstLine(box), 5);
    Key(kKeyPageDown);
    EXPECT_EQ(FirstLine(box), 6);
    Key(kKeyPageUp);
    EXPECT_EQ(FirstLine(box), 2);
    EXPECT_EQ(CaretOf(box), 4u);
    Key(kKeyEnd, kEvtCtrl);
    EXPECT_EQ(FirstLine(box), 6);
    Key(kKeyEnter);
    EXPECT_EQ(FirstLine(box), 7);
    Key(kKeyHome, kEvtCtrl);
    EXPECT_EQ(FirstLine(box), 0);
}

TEST_F(MultiLineEdits, HaveALineForTheNextLetter) {
    HFrame box = MakeBox(200, 5, u"");  // lower than any line
    EXPECT_EQ(CtlScrollGetRange(FrameGetChild(box, 0)).last, 0);
    TakeNotices();
    Type(u"a");
    Key(kKeyEnter);
    Key(kKeyHome);
    EXPECT_EQ(FirstLine(box), 1);
    EXPECT_EQ(CaretOf(box), 2u);
    EXPECT_EQ(TakeNotices(), "7:6 7:6 7:9 7:6");

    box = MakeBox(200, 100, u"a", kCtlEditRefusesLineFeeds);
    TakeNotices();
    Key(kKeyEnter);
    EXPECT_EQ(CtlEditGetText(box), u"a");
    EXPECT_EQ(TakeNotices(), "7:9");
}

}  // namespace
