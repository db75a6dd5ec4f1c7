#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlView.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

class CtlViews : public ControlTest {
protected:
    // A view of 200 x 100; bars are 16 thick.
    HFrame MakeView(uint32_t style, Vec2 contentSize) {
        s_contentSize = contentSize;
        HFrame view = Make(CtlViewProc, style, {100, 100, 300, 200});
        FrameHandlerPush(
            view,
            [](const FrameMsg& msg, void* data, void* result) {
                if (msg.code != CtlViewGetBarSkin) return FrameDefaultProc(msg, data, result);
                CtlViewGetBarSkin.Answer(result) = ThickBar;
                return UserWord(0);
            },
            0);
        CtlViewSetContent(view, {0, Content});
        Step();
        return view;
    }
    static std::string Place(HFrame frame) {
        if (!frame) return "none";
        const FramePlace place = FrameGetPlacement(frame);
        char text[80];
        StrPrintfA(text, sizeof text, "%d,%d %dx%d", int(place.position.x), int(place.position.y), int(place.size.x),
                   int(place.size.y));
        return text;
    }
    void RunFor(float seconds) {
        for (float time = 0; time < seconds; time += 0.016f) Step();
    }

    static inline Vec2 s_contentSize;

private:
    static UserWord ThickBar(const FrameMsg& msg, void* data, void* result) {
        if (msg.code != CtlScrollGetSize) return FrameDefaultProc(msg, data, result);
        CtlScrollGetSize.Answer(result) = {16, 16};
        return 0;
    }
    static UserWord Content(const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrMeasure) {
            auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = {s_contentSize.x ? s_contentSize.x : measure.width, s_contentSize.y};
        }
        if (msg.code == 64) FrameNotifyParent(msg.frame, 9, data);
        if (msg.code == 65) FrameData<int>(result) = 17;
        if (msg.code == kFrFocusChanged) FrameNotifyParent(msg.frame, 10, data);
        return FrameDefaultProc(msg, data, result);
    }
};

TEST_F(CtlViews, ShowContentThatIsLarger) {
    HFrame view = MakeView(kCtlViewHasBarRight, {0, 300});
    const HFrame viewport = FrameGetChild(view, 0), content = CtlViewGetContent(view), bar = FrameGetChild(view, 3);
    EXPECT_EQ(Place(bar), "184,0 16x100");
    EXPECT_EQ(Place(viewport), "0,0 180x100");
    EXPECT_EQ(Place(content), "0,-200 180x300");

    TakeNotices();
    CtlViewSetVertPos(view, 50);
    CtlViewEnsureVisible(view, {0, 20, 180, 40});
    Step();
    EXPECT_EQ(CtlViewGetVertScrollState(view).position, 180);
    EXPECT_EQ(Place(content), "0,-20 180x300");
    CtlViewSetVertPos(view, 1000);
    Step();
    EXPECT_EQ(Place(content), "0,1 180x300");
    EXPECT_EQ(TakeNotices(), "");

    s_contentSize.y = 200;
    FrameInvalidate(content);
    Step();
    EXPECT_EQ(CtlViewGetVertScrollState(view).position, 101);
    EXPECT_EQ(TakeNotices(), "7:2147483647");
}

TEST_F(CtlViews, ScrollContentOfAnyHeight) {
    HFrame view = MakeView(kCtlViewHasBarRight, {0, 3e9f});
    EXPECT_EQ(CtlViewGetVertScrollState(view).last, 2'000'000'000);
}

TEST_F(CtlViews, HaveBarsOnlyWhereTheyAreNeeded) {
    const struct {
        uint32_t style;
        Vec2 size;
        const char *horz, *vert, *content;
    } cases[] = {
        {kCtlViewHasBarRight, {180, 100.05f}, "none", "none", "0,0 180x100"},
        {kCtlViewHasBarRight | kCtlViewKeepsBars, {180, 100.05f}, "none", "184,0 16x100", "0,0 180x100"},
        {kCtlViewHasBarRight, {180, 40}, "none", "none", "0,60 180x40"},
        {kCtlViewHasBarRight | kCtlViewAlignsToBottom | kCtlViewAlignsToRight,
         {180, 40},
         "none",
         "none",
         "20,0 180x40"},
        {kCtlViewHasBarLeft | kCtlViewHasBarBelow, {300, 300}, "20,0 180x16", "0,0 16x100", "0,-220 300x300"},
        {kCtlViewHasBarAbove, {300, 50}, "0,84 200x16", "none", "0,30 300x50"},
    };
    for (const auto& c : cases) {
        HFrame view = MakeView(c.style, c.size);
        EXPECT_EQ(Place(FrameGetChild(view, 2)), c.horz) << c.style;
        EXPECT_EQ(Place(FrameGetChild(view, 3)), c.vert) << c.style;
        EXPECT_EQ(Place(CtlViewGetContent(view)), c.content) << c.style;
        FrameDestroy(view);
    }
}

TEST_F(CtlViews, ScrollByWheelArrowsAndPages) {
    HFrame view = MakeView(kCtlViewHasBarRight | kCtlViewHasBarBelow, {400, 1000});
    const HFrame bar = FrameGetChild(view, 3);
    auto position = [&] { return CtlViewGetVertScrollState(view).position; };
    const auto page = CtlViewGetVertScrollState(view).page;
    EXPECT_EQ(page, 80);
    MoveTo(view, {50, 50});
    Event(EvtType::kMouseWheel, EvtMouse{-120, 0, 0.15f, 0.2f, 0, 0});
    RunFor(0.3f);
    EXPECT_EQ(position(), 32);
    EXPECT_EQ(CtlViewGetHorzScrollState(view).position, 0);
    auto press = [&](uint32_t code) {
        FrameNotifyParent(bar, code);
        RunFor(0.3f);
    };
    press(kCtlScrollPageForward);
    EXPECT_EQ(position(), 32 + page - 32);
    press(kCtlScrollStepBack);
    EXPECT_EQ(position(), page - 32);
    CtlViewSetStep(view, 100);  // more than a page
    press(kCtlScrollPageForward);
    EXPECT_EQ(position(), 2 * page - 32);
}

TEST_F(CtlViews, ScrollLongListsWithoutAskingAllItems) {
    static int s_messages, s_clicked;
    const FrameProc item = [](const FrameMsg& msg, void* data, void*) {
        ++s_messages;
        if (msg.code == kFrMeasure) *FrameData<FrMeasure>(data).wanted = {10, 20};
        if (msg.code == kFrMouseDown) s_clicked = FrameGetId(msg.frame);
        return UserWord(0);
    };
    const CtlViewChild list = {0, CtlFrameListProc};
    HFrame view = Make(CtlViewProc, kCtlViewHasBarRight, {100, 100, 300, 200}, 7, UserWord(&list));
    for (int32_t id = 0; id < 500; ++id) CtlFrameListAddItem(view, {0, id, item});
    Step();
    s_messages = 0;
    for (int32_t position : {30, 5000, 5010, 4000}) {
        CtlViewSetVertPos(view, position);
        Step();
        for (int32_t id : {0, 200, 499})
            EXPECT_EQ(CtlFrameListGetItemRect(view, id).y1, float(200 + position - 20 * id)) << position;
    }
    EXPECT_LT(s_messages, 200);
    Click(view, {50, 90});
    EXPECT_EQ(s_clicked, 200);
}

TEST_F(CtlViews, PassMessagesToAndFromTheirContent) {
    HFrame view = MakeView(kCtlViewHasBarRight, {0, 50});
    TakeNotices();
    FrameSend(view, 64, FrameDataFromValue(5));
    int answer = 0;
    FrameSend(view, 65, nullptr, &answer);
    EXPECT_EQ(answer, 17);
    CtlViewSetHeader(view, {0, FrameDecorationProc});
    FrameNotifyParent(CtlViewGetHeader(view), 9);
    EXPECT_EQ(TakeNotices(), "7:9=5");
    FrameSetFocus(view);
    EXPECT_EQ(TakeNotices(), "7:10=1");
}

}  // namespace
