#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlSlider.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

class CtlBars : public ControlTest {
protected:
    HFrame MakeBar(uint32_t style, uint32_t page, CtlScrollSpan range, int32_t position) {
        HFrame bar = Make(CtlScrollProc, style, {100, 100, 116, 300});
        CtlScrollSetRange(bar, range);
        CtlScrollSetPage(bar, page);
        CtlScrollSetPosition(bar, position);
        Step();
        return bar;
    }
    // Makes a bar that moves wherever it asks to go. Usually, the parent decides that.
    HFrame MakeFreeBar() {
        HFrame bar = MakeBar(0, 10, {0, 1000}, 100);
        FrameHandlerPush(
            bar,
            [](const FrameMsg& msg, void* data, void* result) {
                if (msg.frame && msg.code == kFrNotify && FrameData<FrNotify>(data).code == kCtlScrollMoved)
                    CtlScrollSetPosition(msg.frame, int32_t(FrameValue(FrameData<FrNotify>(data).data)));
                return FrameDefaultProc(msg, data, result);
            },
            0);
        return bar;
    }
    void Pass(HFrame bar, float seconds, float frame) {
        const FrUpdate update = {frame, frame};
        for (float time = 0; time < seconds; time += frame) IFrameMsgSend(IFrameGetRecord(bar), kFrTick, &update);
    }
};

TEST_F(CtlBars, KeepAPageInSight) {
    const struct {
        uint32_t page;
        int32_t position, kept;
        CtlScrollSpan shown;
        const char* moved;
    } cases[] = {
        {10, 95, 91, {95, 97}, ""},     {200, 95, 0, {5, 8}, ""},          {0, 100, 100, {100, 100}, ""},
        {10, 10, 10, {5, 8}, "7:10=5"}, {10, 10, 10, {25, 30}, "7:10=20"}, {10, 10, 10, {12, 40}, "7:10=12"},
        {10, 10, 10, {5, 30}, ""},      {10, 10, 10, {15, 18}, ""},
    };
    for (const auto& c : cases) {
        HFrame bar = MakeBar(0, c.page, {0, 100}, c.position);
        EXPECT_EQ(CtlScrollGetPosition(bar), c.kept);
        CtlScrollShow(bar, c.shown);
        EXPECT_EQ(TakeNotices(), c.moved) << c.position << ' ' << c.shown.first;
        FrameDestroy(bar);
    }
    HFrame bar = Make(CtlScrollProc);
    EXPECT_FALSE(CtlScrollCanScroll(bar));  // the bar has no page size yet
}

TEST_F(CtlBars, ScrollByThePartThatIsPressed) {
    const struct {
        float y;
        uint32_t part;
        const char* notices;
        const char* reversed;
    } cases[] = {{190, kCtlScrollBackArrow, "7:7", "7:6"},
                 {170, kCtlScrollBackTrack, "7:9", "7:8"},
                 {120, kCtlScrollThumb, "", nullptr},
                 {50, kCtlScrollForwardTrack, "7:8", nullptr},
                 {10, kCtlScrollForwardArrow, "7:6", "7:7"}};
    for (uint32_t style : {0u, uint32_t(kCtlScrollIsReversed)})
        for (const auto& c : cases) {
            if (style && !c.reversed) continue;
            HFrame bar = MakeBar(style, 100, {0, 300}, 50);
            Press(bar, {8, c.y});
            EXPECT_EQ(CtlScrollGetPressedPart(bar), c.part) << c.y;
            EXPECT_EQ(TakeNotices(), style ? c.reversed : c.notices) << c.y;
            Release(bar, {8, c.y});
            FrameDestroy(bar);
        }
    HFrame bar = MakeBar(0, 100, {0, 300}, 50);
    Press(bar, {8, 120});
    MoveTo(bar, {8, 100});
    MoveTo(bar, {8, 0});
    EXPECT_EQ(TakeNotices(), "7:10=86 7:10=201");
}

TEST_F(CtlBars, RepeatWhileTheyAreHeld) {
    HFrame bar = MakeBar(0, 100, {0, 300}, 50);
    Press(bar, {8, 10});
    for (int i = 0; i < 4; ++i) Step(100);
    EXPECT_EQ(TakeNotices(), "7:6");
    for (int i = 0; i < 8; ++i) Step(100);
    EXPECT_GE(TakeNotices().size(), 11u);
    MoveTo(bar, {8, 100});
    for (int i = 0; i < 8; ++i) Step(100);
    TakeNotices();
    Release(bar, {8, 100});
    for (int i = 0; i < 8; ++i) Step(100);
    EXPECT_EQ(TakeNotices(), "");
}

TEST_F(CtlBars, ScrollSmoothlyByTheWholeAmount) {
    for (float frame : {0.001f, 0.006f, 0.05f, 0.1f, 1.0f}) {
        HFrame bar = MakeFreeBar();
        CtlScrollBy(bar, 32);
        Pass(bar, 0.3f, frame);
        EXPECT_EQ(CtlScrollGetPosition(bar), 132) << frame;
        FrameDestroy(bar);
    }
}

TEST_F(CtlBars, ScrollByEachNotchOfAQuickWheel) {
    HFrame bar = MakeFreeBar();
    for (int i = 0; i < 20; ++i) {
        CtlScrollBy(bar, 32);
        Pass(bar, 0.03f, 0.01f);
    }
    const int32_t turned = CtlScrollGetPosition(bar);
    CtlScrollBy(bar, -32);
    Pass(bar, 0.3f, 0.01f);
    EXPECT_EQ(CtlScrollGetPosition(bar), turned - 32);  // the bar turns back at once

    for (int i = 0; i < 20; ++i) CtlScrollBy(bar, -16);
    Pass(bar, 0.3f, 0.01f);
    EXPECT_EQ(CtlScrollGetPosition(bar), turned - 32 - 20 * 16);
}

TEST_F(CtlBars, SlidersGiveWholeValues) {
    CtlSliderRange range = {0, 10};
    HFrame slider = Make(CtlSliderProc, 0, {100, 100, 208, 116}, 7, UserWord(&range));  // the thumb can go 100 units
    EXPECT_EQ(FrameMeasure(slider, {500, 500}), (Vec2{80, 16}));
    CtlSliderSetValue(slider, 5);
    EXPECT_EQ(TakeNotices(), "");
    Press(slider, {54, 8});
    MoveTo(slider, {56, 8});
    MoveTo(slider, {77, 8});
    Release(slider, {77, 8});
    EXPECT_EQ(TakeNotices(), "7:6 7:7=7 7:8=7");

    Press(slider, {40, 8});  // beside the thumb: one step at once, more while the button is held
    EXPECT_EQ(TakeNotices(), "7:6 7:7=6");
    for (int i = 0; i < 20; ++i) Step(100);
    EXPECT_EQ(CtlSliderGetValue(slider), 4);
    Release(slider, {40, 8});
    TakeNotices();
    FrameSetFocus(slider);
    Key(kKeyRight);
    Key(kKeyDown);
    Key(kKeyUp);
    EXPECT_EQ(TakeNotices(), "7:7=5 7:7=6 7:7=5");
}

TEST_F(CtlBars, SlidersWithoutARangeDontMove) {
    HFrame slider = Make(CtlSliderProc);
    CtlSliderSetValue(slider, 0);
    FrameSetFocus(slider);
    Key(kKeyRight);
    Click(slider, {90, 20});
    Click(slider, {2, 20});
    CtlSliderSetRange(slider, {0, 10});
    EXPECT_EQ(CtlSliderGetValue(slider), 0);
}

TEST_F(CtlBars, ShowProgressUpToTheirEnd) {
    HFrame bar = Make(CtlProgressProc);
    auto run = [&](float seconds) {
        const FrUpdate update = {0.1f, 0.1f};
        for (float time = 0; time < seconds; time += 0.1f) IFrameMsgSend(IFrameGetRecord(bar), kFrTick, &update);
    };
    CtlProgressSetSpeed(bar, 50);
    run(1);
    EXPECT_NEAR(CtlProgressGetValue(bar), 50, 6);
    EXPECT_EQ(TakeNotices(), "");
    run(2);
    EXPECT_EQ(CtlProgressGetValue(bar), 100u);
    EXPECT_EQ(TakeNotices(), "7:6");
    CtlProgressSetSpeed(bar, -1000);
    run(1);
    EXPECT_EQ(CtlProgressGetValue(bar), 0u);
    EXPECT_EQ(TakeNotices(), "7:6");
}

TEST_F(CtlBars, ShowProgressInPercentAtAnySize) {
    static std::u16string s_text;
    const struct {
        uint32_t style, value, maximum;
        const char16_t* text;
    } cases[] = {{kCtlProgressShowsPercent, 5, 20, u"25%"},
                 {kCtlProgressShowsPercent, 50'000'000, 100'000'000, u"50%"},
                 {kCtlProgressShowsPercent, 5, 0, u"0%"},
                 {kCtlProgressShowsValue, 5, 20, u"5 / 20"}};
    for (const auto& c : cases) {
        HFrame bar = Make(CtlProgressProc, c.style);
        FrameHandlerPush(
            bar,
            [](const FrameMsg& msg, void* data, void* result) {
                if (msg.frame && msg.code == CtlProgressDrawText) s_text = CtlProgressDrawText.Read(data).text;
                return FrameDefaultProc(msg, data, result);
            },
            0);
        CtlProgressSetMaximum(bar, c.maximum);
        CtlProgressSetValue(bar, c.value);
        Step();
        EXPECT_EQ(s_text, c.text);
        FrameDestroy(bar);
    }
}

}  // namespace
