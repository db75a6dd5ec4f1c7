#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Graphics/GrCommand.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

class ImeWindows : public ControlTest {
protected:
    ImeWindows() : box(Make(CtlEditProc, kCtlEditComposes, {100, 300, 500, 330})) { FrameSetFocus(box); }

    // Sends an event, followed by its texts.
    template <class T>
    void Send(EvtType type, T event, const std::u16string& texts) {
        struct {
            T event;
            char16_t texts[64];
        } sent = {event, {}};
        texts.copy(sent.texts, std::size(sent.texts));
        sent.event.size = uint32_t(2 * texts.size());
        Event(type, sent);
        Step();
    }
    static std::u16string Texts(uint32_t count) {
        std::u16string texts;
        for (uint32_t i = 0; i < count; ++i) texts += {char16_t(u'a' + i), u'\0'};
        return texts;
    }

    HFrame box;
};

TEST_F(ImeWindows, OfferCandidates) {
    Send(EvtType::kCandidatesOpened, EvtCandidates{0, 25, 1, 22, 20, 10, 5}, Texts(5));
    const HFrame window = FrameGetChild(box, 1);
    auto child = [&](int32_t id) { return FrameGetChild(window, id); };
    EXPECT_EQ(CtlTextGetText(child(kCtlImeCounter)), u"23/25");
    EXPECT_FALSE(FrameIsEnabled(child(kCtlImeNextPage)));
    EXPECT_TRUE(FrameIsEnabled(child(kCtlImePreviousPage)));
    EXPECT_TRUE(CtlTextSelectableIsSelected(child(4)));
    EXPECT_EQ(CtlTextSelectableGetText(child(6)), u"e");
    EXPECT_EQ(CtlTextSelectableGetNumber(child(11)).number, 0);

    Forget();
    Click(child(3), {5, 5});
    const auto commands = Recorded<GrCmdIme>();
    ASSERT_EQ(commands.size(), 2u);
    EXPECT_EQ(commands[0]->operation, 3u);
    EXPECT_EQ(commands[0]->second, 21u);
    EXPECT_EQ(commands[1]->operation, 2u);

    Send(EvtType::kCandidatesChanged, EvtCandidates{1, 25, 1, 3, 0, 10, 10}, Texts(10));
    EXPECT_TRUE(CtlTextSelectableIsSelected(child(5)));
    EXPECT_FALSE(CtlTextSelectableIsSelected(child(4)));
    EXPECT_TRUE(FrameIsVisible(child(kCtlImeScrollBar)));
    Send(EvtType::kCandidatesChanged, EvtCandidates{0, 25, 1, -1, 0, 0, 0}, {});
    EXPECT_EQ(CtlTextGetText(child(kCtlImeCounter)), u"1/1");
    Event(EvtType::kCandidatesClosed, EvtNumber{});
    EXPECT_FALSE(FrameGetChild(box, 1));
}

TEST_F(ImeWindows, ShowHowTextIsRead) {
    const float line = FrameGetFontHeight(box);
    Send(EvtType::kReadingChanged, EvtReading{0, 1, 0}, Texts(1));
    const HFrame window = FrameGetChild(box, 2);
    EXPECT_EQ(FrameMeasure(window, {500, 500}).y, 4 * line + 3 * 2 + 4);
    Send(EvtType::kReadingChanged, EvtReading{0, 25, -1}, Texts(25));
    EXPECT_EQ(FrameMeasure(window, {500, 500}).y, 20 * line + 19 * 2 + 4);
    Send(EvtType::kReadingChanged, EvtReading{1, 2, -1}, Texts(2));
    EXPECT_EQ(FrameMeasure(window, {500, 500}).y, line + 4);
}

}  // namespace
