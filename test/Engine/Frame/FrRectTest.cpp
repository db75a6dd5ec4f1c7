#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/Margins.h"
#include "test/Engine/Frame/FrameTest.h"

namespace {

class FrRects : public FrameTest {
protected:
    static FrRect Outer(HFrame frame) { return IFrameGetRecord(frame).outer; }
    static FrRect Client(HFrame frame) { return IFrameGetRecord(frame).client; }
    static void ExpectRect(const FrRect& seen, const FrRect& expected, const char* name = "") {
        EXPECT_NEAR(seen.x0, expected.x0, 1e-3f) << name;
        EXPECT_NEAR(seen.y0, expected.y0, 1e-3f) << name;
        EXPECT_NEAR(seen.x1, expected.x1, 1e-3f) << name;
        EXPECT_NEAR(seen.y1, expected.y1, 1e-3f) << name;
    }
    // Frames with this id ask for `size`.
    static void Want(int32_t id, Vec2 size) {
        On(id, kFrMeasure, [=](void* data, void*) { *FrameData<FrMeasure>(data).wanted = size; });
    }
};

TEST_F(FrRects, KeepTheirDistanceToTheSidesTheyAreAnchoredTo) {
    On(1, kFrQueryInsets, [](void*, void* result) { FrameData<FrInsets>(result) = {14, 16, 14, 30}; });
    HFrame window = Make(1);
    FrameSetRect(window, {100, 50}, {400, 300});
    Step();
    ExpectRect(Client(window), {114, 66, 486, 320});
    const struct {
        Vec2 position, size;
        uint32_t anchors;
        FrRect before, after;
    } cases[] = {
        {{262, 220}, {100, 24}, kFrAnchorRight | kFrAnchorTop, {376, 286, 476, 310}, {476, 346, 576, 370}},
        {{136, 100}, {100, 24}, 0, {250, 166, 350, 190}, {300, 196, 400, 220}},
        {{10, 10}, {352, 20}, kFrAnchorLeft | kFrAnchorRight | kFrAnchorBottom, {124, 76, 476, 96}, {124, 76, 576, 96}},
    };
    HFrame children[3];
    for (int i = 0; i < 3; ++i) {
        children[i] = Make(10 + i, window);
        FrameSetRectAnchored(children[i], cases[i].position, cases[i].size, cases[i].anchors);
    }
    Step();
    for (int i = 0; i < 3; ++i) ExpectRect(Outer(children[i]), cases[i].before);
    FrameSetWidth(children[2], 5);  // has no effect, because the parent's width decides
    FrameSetSize(window, {500, 360});
    Step();
    for (int i = 0; i < 3; ++i) ExpectRect(Outer(children[i]), cases[i].after);
    FrameSetSize(window, {30, 360});
    Step();
    ExpectRect(Outer(children[2]), {124, 76, 124, 96});  // no room is left between the frame's margins
}

TEST_F(FrRects, FollowTheirStyle) {
    const struct {
        const char* name;
        uint32_t style;
        Vec2 position, size;
        FrRect expected;
    } cases[] = {
        {"in its parent", 0, {900, 700}, {300, 200}, {1000, 750, 1300, 950}},
        {"on the screen", kFrTopLevel, {900, 700}, {300, 200}, {724, 568, 1024, 768}},
        {"larger than the screen", kFrTopLevel, {-500, 0}, {2000, 100}, {0, 50, 1024, 150}},
        {"in the middle", kFrTopLevel | kFrModal, {900, 700}, {300, 200}, {362, 284, 662, 484}},
        {"all of its parent", kFrFillsParent, {900, 700}, {300, 200}, {100, 50, 500, 350}},
    };
    HFrame parent = Make(1);
    FrameSetRect(parent, {100, 50}, {400, 300});
    for (const auto& c : cases) {
        HFrame frame = Make(2, parent, c.style);
        FrameSetRect(frame, c.position, c.size);
        Step();
        ExpectRect(Outer(frame), c.expected, c.name);
        FrameDestroy(frame);
    }
}

TEST_F(FrRects, HaveTheMeasuredSizeUnlessOneIsSet) {
    Want(2, {200, 30});
    HFrame parent = Make(1), child = Make(2, parent, kFrSizesParent);
    On(1, kFrMeasure, [&](void* data, void*) {
        auto& measure = FrameData<FrMeasure>(data);
        *measure.wanted = FrameMeasure(child, {measure.width, measure.height}) + Vec2{10, 10};
    });
    Step();
    ExpectRect(Outer(parent), {0, 0, 210, 40});
    Want(2, {300, 20});
    FrameInvalidate(child);
    Step();
    ExpectRect(Outer(parent), {0, 0, 310, 30});
    ExpectRect(Outer(child), {0, 0, 300, 20});
    FrameSetMinSize(child, 50, 60);
    FrameSetRectAnchored(child, {5, 25}, {0, 0}, kFrAnchorLeft | kFrAnchorTop);  // the frame grows downwards
    Step();
    ExpectRect(Outer(child), {5, -35, 305, 25});
}

TEST_F(FrRects, ScrollAndAreClipped) {
    HFrame view = Make(1), child = Make(2, view), inner = Make(3, child), window = Make(4, view, kFrTopLevel | kFrView);
    FrameSetRect(view, {100, 100}, {200, 200});
    for (HFrame frame : {child, inner, window}) FrameSetRect(frame, {50, 50}, {200, 100});
    Step();
    ExpectRect(FrameGetClipRect(inner), {0, 0, 1024, 768});
    FrameSetScrollOffset(view, {0.4f, 60.6f});
    Step();
    ExpectRect(Outer(inner), {200, 261, 400, 361});
    ExpectRect(FrameGetClipRect(inner), {100, 100, 300, 300});
    ExpectRect(FrameGetClipRect(window), Outer(window));  // a top-level frame isn't clipped by its parent
    EXPECT_FALSE(IFrameGetRecord(inner).state & kFrIsClippedOut);
    FrameSetScrollOffset(view, {0, 40000});
    Step();
    ExpectRect(Outer(child), {150, 40150, 350, 40250});
    EXPECT_TRUE(IFrameGetRecord(child).state & kFrIsClippedOut);
}

TEST_F(FrRects, FollowAListThatScrollsEvenOutOfSight) {
    constexpr int kRows = 10;
    constexpr float kHeight = 100;
    HFrame view = Make(1), list = Make(2, view), rows[kRows], inner[kRows];
    FrameSetRect(view, {100, 100}, {200, 2 * kHeight});
    FrameSetRect(list, {0, 0}, {200, kRows * kHeight});
    FrameSetScrollOffset(view, {0, 0});
    for (int i = 0; i < kRows; ++i) {
        rows[i] = Make(10 + i, list);
        inner[i] = Make(1, rows[i]);
        FrameSetRect(rows[i], {0, i * kHeight}, {200, kHeight});
        FrameSetRect(inner[i], {5, 5}, {50, 50});
    }
    HFrame window = Make(2, rows[9], kFrTopLevel);
    FrameSetRect(window, {0, -600}, {50, 50});
    Step();

    auto scrollTo = [&](int first) {
        FrameSetScrollOffset(view, {0, -first * kHeight});
        Step();
        for (int i = 0; i < kRows; ++i) {
            const float bottom = 100 + float(i - first) * kHeight;
            EXPECT_EQ(FrameMapPoint(rows[i], {1, 2}, kFrRoot), (Vec2{101, bottom + 2}));
            EXPECT_EQ(FrameGetPlacement(rows[i]).position, (Vec2{0, i * kHeight}));
            EXPECT_EQ(IFrameIsSeen(IFrameGetRecord(inner[i])), i == first || i == first + 1) << i;
        }
        for (int i : {first, first + 1}) EXPECT_EQ(Outer(inner[i]).y0, 105 + float(i - first) * kHeight);
    };
    scrollTo(2);
    EXPECT_EQ(Outer(window).y0, 200);  // the window moves with its row, which is out of sight
    scrollTo(6);
    scrollTo(1);
    std::swap(rows[0], rows[8]);
    std::swap(inner[0], inner[8]);
    for (int i : {0, 8}) FrameMove(rows[i], {0, i * kHeight});
    scrollTo(7);
    FrameDestroy(rows[0]);
    rows[0] = Make(30, list);
    inner[0] = Make(1, rows[0]);
    FrameSetRect(rows[0], {0, 0}, {200, kHeight});
    FrameSetRect(inner[0], {5, 5}, {50, 50});
    scrollTo(0);
}

// In a list of lists that grows downwards, the rows above a new one stay where they are.
TEST_F(FrRects, StayInPlaceWhenTheirParentsMoveInOppositeDirections) {
    const HFrame list = Make(1), group = Make(2, list), rows = Make(3, group), row = Make(4, rows);
    FrameSetRect(list, {100, 100}, {200, 200});
    FrameSetRect(group, {0, 50}, {200, 100});
    for (HFrame frame : {rows, row}) FrameSetRect(frame, {}, {200, 20});
    Step();
    FrameMove(list, {100, 80});
    FrameMove(row, {});
    FrameMove(group, {0, 70});
    Step();
    ExpectRect(Outer(row), {100, 150, 300, 170});
}

TEST_F(FrRects, AreReportedOnlyWhenTheyChange) {
    HFrame parent = Make(1), child = Make(2, parent);
    FrameSetRect(parent, {10, 10}, {100, 100});
    FrameSetRect(child, {10, 10}, {50, 50});
    Log({kFrPlaced, kFrArrange});
    Step();
    EXPECT_EQ(TakeLog(), "1:45 1:42 2:45 2:42");
    FrameSetRect(parent, {10.05f, 10}, {100, 100});
    Step();
    EXPECT_EQ(TakeLog(), "");
    FrameMove(parent, {20, 10});
    Step();
    EXPECT_EQ(TakeLog(), "1:42 2:42");
    FrameInvalidateLayout(parent);
    Step();
    EXPECT_EQ(TakeLog(), "1:45");
}

TEST_F(FrRects, FollowTheSizeOfTheWindow) {
    const struct {
        uint32_t width, height;
        Vec2 size;
        float pixel;
    } cases[] = {{640, 480, {792, 594}, 1},
                 {800, 600, {888.889f, 666.667f}, 1.11111f},
                 {792, 536, {880, 595.556f}, 1.11111f},
                 {1280, 720, {1280, 720}, 1}};
    HFrame frame = Make(1);
    FrameSetRectAnchored(frame, {0, 0}, {1024, 768}, 30);
    FrameSubscribe(frame, kFrScreenChanged);
    for (const auto& c : cases) {
        Log({kFrScreenChanged});
        Event(EvtType::kWindowSize, EvtWindowSize{c.width, c.height});
        EXPECT_EQ(TakeLog(), "1:63=0");
        Step();
        ExpectRect(Outer(frame), {0, 0, c.size.x, c.size.y});
        EXPECT_NEAR(FrameGetPixelSize(), c.pixel, 1e-5f);
    }
}

TEST_F(FrRects, MapPointsIntoOneAnother) {
    HFrame a = Make(1), b = Make(2, a);
    FrameSetRect(a, {100, 50}, {400, 300});
    FrameSetRect(b, {10, 20}, {40, 60});
    Step();
    EXPECT_EQ(FrameMapPoint(b, {1, 2}, kFrRoot), (Vec2{111, 72}));
    EXPECT_EQ(FrameMapPoint(kFrRoot, {111, 72}, b), (Vec2{1, 2}));
    EXPECT_EQ(FrameMapNormalized(b, {0, 1}), (Vec2{20, 60}));
}

TEST_F(FrRects, AreStackedInMargins) {
    Want(1, {30, 20});
    HFrame frame = Make(1);
    const struct {
        uint32_t flags;
        MarginsSize size;
        FrRect place, left;
        Vec2 extent;
    } cases[] = {
        {kMarginsLeft | kMarginsBottom, {}, {10, 10, 40, 30}, {10, 10, 110, 60}, {30, 20}},
        {kMarginsLeft | kMarginsTop | kMarginsSubtractWidth, {}, {10, 40, 40, 60}, {40, 10, 110, 60}, {35, 20}},
        {kMarginsRight | kMarginsBottom | kMarginsSubtractHeight, {}, {80, 10, 110, 30}, {10, 30, 110, 60}, {30, 27}},
        {kMarginsCenter, {}, {45, 25, 75, 45}, {10, 10, 110, 60}, {30, 20}},
        {kMarginsFillWidth | kMarginsSubtractWidth | kMarginsTop, {}, {10, 40, 110, 60}, {60, 10, 60, 60}, {105, 20}},
        {kMarginsFill, {}, {10, 10, 110, 60}, {10, 10, 110, 60}, {100, 50}},
        {kMarginsLeft | kMarginsTop,
         {kMarginsMaxWidth | kMarginsMinHeight, 25, 45},
         {10, 15, 35, 60},
         {10, 10, 110, 60},
         {25, 45}},
        {kMarginsLeft | kMarginsTop,
         {kMarginsFixedWidth | kMarginsMaxHeight, 50, 45},
         {10, 40, 60, 60},
         {10, 10, 110, 60},
         {50, 20}},
    };
    for (const auto& c : cases) {
        FrRect left = {10, 10, 110, 60}, again = left;
        Vec2 extent = {5, 7};
        if (!(c.flags & kMarginsSubtractWidth)) extent.x = 0;
        ExpectRect(MarginsMeasureFrame(frame, c.flags, left, extent, c.size), c.place);
        ExpectRect(left, c.left);
        EXPECT_EQ(extent, c.extent);
        MarginsPlaceFrame(frame, c.flags, again, c.size);
        ExpectRect(again, c.left);
        Step();
        ExpectRect(Outer(frame), c.place);
    }
    FrRect rect = {10, 10, 110, 10};
    MarginsPlaceFrame(frame, kMarginsFill, rect);
    Step();
    EXPECT_LT(Outer(frame).Height(), 1);

    rect = {10, 10, 110, 60};
    Vec2 extent = {1, 1};
    MarginsInsetRectAccumulate(kMarginsLeft | kMarginsTop, rect, 70, extent);
    ExpectRect(rect, {80, 10, 110, 10});
    EXPECT_EQ(extent, (Vec2{71, 51}));
    EXPECT_EXIT(MarginsPlaceFrame(frame, kMarginsTop, rect), ::testing::ExitedWithCode(1), "horizontal");
}

}  // namespace
