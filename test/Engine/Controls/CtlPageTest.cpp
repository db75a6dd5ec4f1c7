#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlPage.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

class CtlPages : public ControlTest {
protected:
    // Makes pages whose tabs have these widths.
    HFrame MakePages(uint32_t style, float width, const CtlPageMetrics& metrics, std::vector<float> widths) {
        s_metrics = metrics;
        s_metrics.tabSkin = TabOfSize;
        s_widths = std::move(widths);
        HFrame pages = Make(
            [](const FrameMsg& msg, void* data, void* result) {
                if (msg.code == kFrQueryBase) *FrameData<FrBaseQuery>(data).base = CtlPageProc;
                if (msg.code != CtlPageGetMetrics) return FrameDefaultProc(msg, data, result);
                CtlPageGetMetrics.Answer(result) = s_metrics;
                return UserWord(0);
            },
            style, {100, 100, 100 + width, 300});
        for (size_t i = 0; i < s_widths.size(); ++i) CtlPageAddPage(pages, {nullptr, 0, int32_t(i), PageOfSize});
        Step();
        return pages;
    }
    static std::string TabPlaces(HFrame pages) {
        std::string places;
        for (int32_t id = 0; HFrame tab = FrameGetChild(pages, ~id); ++id) {
            const FramePlace place = FrameGetPlacement(tab);
            for (float number : {place.position.x, place.position.y, place.size.x})
                places += std::to_string(int(number)) + ' ';
            places.back() = '|';
        }
        return places;
    }

private:
    static UserWord TabOfSize(const FrameMsg& msg, void* data, void* result) {
        if (msg.code != kFrMeasure) return FrameDefaultProc(msg, data, result);
        // Asks for 8 less than the tab's width, because the tab's insets add 8.
        *FrameData<FrMeasure>(data).wanted = {s_widths[size_t(~FrameGetId(msg.frame))] - 8, 12};
        return 0;
    }
    static UserWord PageOfSize(const FrameMsg& msg, void* data, void* result) {
        if (msg.code != kFrMeasure) return FrameDefaultProc(msg, data, result);
        *FrameData<FrMeasure>(data).wanted = {100, 50};
        return 0;
    }
    static inline CtlPageMetrics s_metrics;
    static inline std::vector<float> s_widths;
};

TEST_F(CtlPages, MakeTabsFit) {
    const CtlPageMetrics skin = {.left = 8, .spacing = 0, .gap = -2, .tabHeight = 26};
    const struct {
        uint32_t style;
        float width;
        CtlPageMetrics metrics;
        std::vector<float> widths;
        const char* tabs;
        float pageHeight;
    } cases[] = {{0, 200, skin, {60, 90, 80}, "8 174 60|68 174 64|132 174 64|", 176},
                 {0, 120, {}, {60, 50, 40}, "0 180 40|41 180 40|82 180 40|", 180},
                 {0, 200, {}, {60, 50, 40}, "0 180 60|61 180 50|112 180 40|", 180},
                 {kCtlPageWrapsTabs, 130, {}, {60, 60, 60}, "0 180 60|61 180 60|0 160 60|", 160}};
    for (const auto& c : cases) {
        HFrame pages = MakePages(c.style, c.width, c.metrics, c.widths);
        EXPECT_EQ(TabPlaces(pages), c.tabs);
        EXPECT_EQ(FrameGetPlacement(CtlPageGetPage(pages, 0)).size, (Vec2{c.width, c.pageHeight}));
        FrameDestroy(pages);
    }
    MakePages(0, 1, {.left = 8}, {60, 50});  // no room at all
}

TEST_F(CtlPages, AreAsHighAsTheirRowsOfTabsNeed) {
    HFrame pages = MakePages(kCtlPageWrapsTabs, 0, {}, {60, 60, 60});
    FrameSetRect(pages, {100, 100}, {0, 0});
    Step();
    Step();
    EXPECT_EQ(FrameGetPlacement(pages).size, (Vec2{100, 110}));
}

TEST_F(CtlPages, ShowTheOneThatIsPicked) {
    HFrame pages = MakePages(0, 200, {}, {50, 50, 50});
    auto shown = [&] {
        std::string ids;
        for (int32_t id = 0; id < 3; ++id)
            if (HFrame page = CtlPageGetPage(pages, id); page && FrameIsVisible(page)) ids += char('0' + id);
        return ids;
    };
    EXPECT_EQ(shown(), "0");
    Click(FrameGetChild(pages, ~1), {10, 5});
    CtlPageShow(pages, 1);
    EXPECT_EQ(shown(), "1");
    EXPECT_EQ(TakeNotices(), "7:6=1");
    EXPECT_TRUE(CtlBtnIsChecked(FrameGetChild(pages, ~1)));

    FrameDestroy(CtlPageGetPage(pages, 1));
    FrameDestroy(FrameGetChild(pages, ~1));
    CtlPageShow(pages, 2);
    EXPECT_EQ(shown(), "2");
    EXPECT_EQ(CtlPageGetCurrent(pages), 2);
    CtlPageDisable(pages, 0);
    EXPECT_FALSE(CtlPageIsPageEnabled(pages, 0));
    Click(FrameGetChild(pages, ~0), {10, 5});
    EXPECT_EQ(TakeNotices(), "");
    FrameNotifyParent(CtlPageGetPage(pages, 2), 9);
    EXPECT_EQ(TakeNotices(), "7:7");
}

TEST_F(CtlPages, HideASingleTab) {
    HFrame pages = MakePages(kCtlPageHidesSingleTab, 200, {}, {50});
    EXPECT_FALSE(FrameIsVisible(FrameGetChild(pages, ~0)));
    EXPECT_EQ(FrameGetPlacement(CtlPageGetPage(pages, 0)).size.y, 200);
    FrameDestroy(pages);
    pages = MakePages(kCtlPageHidesSingleTab, 200, {}, {50, 50});
    EXPECT_TRUE(FrameIsVisible(FrameGetChild(pages, ~0)));
    EXPECT_EQ(FrameGetPlacement(CtlPageGetPage(pages, 0)).size.y, 180);
}

}  // namespace
