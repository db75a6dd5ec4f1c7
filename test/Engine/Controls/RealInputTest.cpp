// A player's hands on a real window: from the keys and the mouse of the screen to what the controls make of them.
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlScroll.h"
#include "Host/HostWindow.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Host/Screen.h"

namespace {

class CtlRealInput : public ControlTest {
protected:
    CtlRealInput() {
        m_desktop = HostWindowCreate("Test", {0, 0, 1024, 768}, 0);
        OsInputAttach(
            m_desktop, [](const HostInput&, UserWord) { return false; }, 0);
        OsInputPost({.kind = OsInputKind::kResized, .x = 1024, .y = 768});  // as a device does
        Await([&] { return HostWindowHasFocus(m_desktop); });
    }
    ~CtlRealInput() override {
        OsInputDetach(m_desktop);
        HostWindowClose(m_desktop);
    }
    template <class Condition>
    void Await(Condition isTrue, int line = __builtin_LINE()) {
        for (int tries = 0; tries < 100; ++tries) {
            if (isTrue()) return;
            HostInputWait(20);
            TakeInput();
            Step();
        }
        ADD_FAILURE() << "what line " << line << " waits for never happened";
    }

    Screen screen;

private:
    HostWindow* m_desktop;
};

TEST_F(CtlRealInput, TypesSelectsCopiesPastesAndDrags) {
    FrameHandlerPush(window, CtlDefGroupProc, 0);
    HFrame first = Make(CtlEditProc, 0, {100, 600, 400, 630}, 1),
           second = Make(CtlEditProc, 0, {100, 500, 400, 530}, 2);
    screen.Use("mousemove 120 150 click 1 type --delay 1 Hello!");
    Await([&] { return CtlEditGetText(first) == u"Hello!"; });
    screen.Use("key BackSpace Home shift+End ctrl+c Tab ctrl+v ctrl+v");
    Await([&] { return CtlEditGetText(second) == u"HelloHello"; });
    EXPECT_EQ(FrameGetFocus(), second);
    EXPECT_EQ(CtlEditGetText(first), u"Hello");

    HFrame bar = Make(CtlScrollProc, 0, {500, 500, 516, 700}, 3);
    CtlScrollSetRange(bar, {0, 300});
    CtlScrollSetPage(bar, 100);
    CtlScrollSetPosition(bar, 50);
    Step();
    TakeNotices();
    screen.Use("mousemove 508 148 mousedown 1");
    Await([&] { return CtlScrollGetPressedPart(bar) == kCtlScrollThumb; });
    screen.Use("mousemove 508 168");
    Await([&] { return TakeNotices() == "3:10=86"; });
    screen.Use("mouseup 1");
    Await([&] { return CtlScrollGetPressedPart(bar) == kCtlScrollNone; });
}

}  // namespace
