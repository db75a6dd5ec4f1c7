#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlTextMl.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

class CtlMarkedTexts : public ControlTest {
protected:
    HFrame MakeText(TextId id, uint32_t style = 0, float width = 100) {
        HFrame text = Make(CtlTextMlProc, style, {100, 100, 100 + width, 200}, 7, UserWord(TextEncodeId(id)));
        files.Wait([&] { return !CtlTextMlGetTextAfterMark(text).empty(); });
        Step();
        return text;
    }
    static std::vector<HFrame> Children(HFrame frame) {
        std::vector<HFrame> children;
        for (HFrame child = FrameEnumChild(frame, FrEnum::kFirst); child;
             child = FrameEnumChild(frame, FrEnum::kNext, child))
            children.push_back(child);
        return children;
    }

    TextFiles files;
};

TEST_F(CtlMarkedTexts, HaveAButtonForEachLineOfALink) {
    files.Put(0, {{5, u"<a=1>Sir Lancelot</a>"}, {6, u"<a=2>two</a><br><a=3>three</a><a=2> too</a>"}});
    const HFrame text = MakeText(5, 0, 60);
    const std::vector<HFrame> lines = Children(text);
    ASSERT_EQ(lines.size(), 2u);
    EXPECT_EQ(CtlTextBtnGetText(lines[0]), u"Sir");
    EXPECT_EQ(CtlTextBtnGetText(lines[1]), u"Lancelot");
    EXPECT_EQ(FrameGetPlacement(lines[0]).position, (Vec2{0, 84}));
    EXPECT_EQ(FrameGetPlacement(lines[1]).position, (Vec2{0, 66}));
    TakeNotices();
    Click(lines[1], {5, 5});
    EXPECT_EQ(TakeNotices(), "7:7=1");
    for (float width : {60, 100, 200}) {
        FrameSetSize(text, {width, 100});
        Step();
        EXPECT_EQ(CtlTextMlGetLinkText(text, 1), u"Sir Lancelot") << width;
    }
    EXPECT_EQ(CtlTextMlGetLinkText(MakeText(6), 2), u"two too");
}

TEST_F(CtlMarkedTexts, MeasureWhatTheyShow) {
    files.Put(0, {{5, u"one<br>two"}, {6, u"one<a=1> and a link</a>"}, {7, u"one"}});
    EXPECT_EQ(FrameMeasure(MakeText(5), {200, 200}).y, 32);
    const HFrame plain = MakeText(7), linked = MakeText(6, kCtlTextMlTakesOutLinks, 200);
    EXPECT_EQ(FrameMeasure(linked, {200, 200}), FrameMeasure(plain, {200, 200}));
    EXPECT_TRUE(Children(linked).empty());
    EXPECT_EQ(FrameMeasure(Make(CtlTextMlProc), {200, 200}), Vec2{});
}

TEST_F(CtlMarkedTexts, NotifyTheirParentWhenTextArrives) {
    static std::u16string s_links;
    static bool s_setsAnother;
    s_links.clear();
    s_setsAnother = false;
    files.Put(0, {{5, u"a <a=1>link</a> and <a=2>another</a>"}, {6, u"other"}});
    FrameHandlerPush(
        window,
        [](const FrameMsg& msg, void* data, void* result) {
            if (msg.code != kFrChildNotify) return FrameDefaultProc(msg, data, result);
            const auto& notify = FrameData<FrNotify>(data);
            if (notify.code == kCtlTextMlArriving) {
                if (std::exchange(s_setsAnother, false)) CtlTextMlSetText(notify.child, TextEncodeId(6));
                FrameData<std::u16string>(notify.answer) += u"!";
            }
            if (notify.code == kCtlTextMlLinks)
                for (const auto& link : FrameData<std::vector<CtlTextMlLink>>(notify.data)) s_links += link.text + u'|';
            return FrameDefaultProc(msg, data, result);
        },
        0);
    const HFrame text = MakeText(5, kCtlTextMlTakesOutLinks);
    EXPECT_EQ(s_links, u"link|another|");
    TakeNotices();
    CtlTextMlArriveAgain(text);
    EXPECT_EQ(TakeNotices(), "");
    CtlTextMlSetAsksParent(text, true);
    CtlTextMlArriveAgain(text);
    EXPECT_EQ(CtlTextMlGetTextAfterMark(text), u"a <a=1>link</a> and <a=2>another</a>!");
    EXPECT_EQ(TakeNotices(), "7:8 7:9 7:6");
    s_setsAnother = true;
    CtlTextMlArriveAgain(text);
    EXPECT_EQ(CtlTextMlGetTextAfterMark(text), u"other!");
}

}  // namespace
