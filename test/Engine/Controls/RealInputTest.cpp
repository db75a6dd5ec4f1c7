// Real input in a real window: what the controls make of the screen's keys and mouse.
#include <SDL2/SDL_events.h>
#include <SDL2/SDL_keyboard.h>

#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Host/HostWindow.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Engine/Controls/OtherProgram.h"
#include "test/Host/Screen.h"

namespace {

class CtlRealInput : public ControlTest {
protected:
    CtlRealInput() {
        m_desktop = HostWindowCreate("Test", {0, 0, 1024, 768}, 0);
        OsInputAttach(
            m_desktop, [](const HostInput&, UserWord) { return false; }, 0);
        OsInputPost({.kind = OsInputKind::kResized, .x = 1024, .y = 768});  // a graphics device would send this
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
        ADD_FAILURE() << "gave up waiting in line " << line;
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

TEST_F(CtlRealInput, ScrollsWithTheWheel) {
    const CtlViewChild content = {0, CtlTextProc};
    HFrame view = Make(CtlViewProc, kCtlViewHasBarRight, {100, 100, 300, 200}, 1, UserWord(&content));
    std::u16string lines;
    for (int i = 0; i < 50; ++i) lines += u"Line\n";
    CtlTextSetBaseText(view, lines.c_str());
    Step();
    auto scroll = [&](const char* actions, int32_t position) {
        screen.Use(actions);
        Await([&] { return CtlViewGetVertScrollState(view).position == position; });
    };
    scroll("mousemove 200 618 click 5", 32);
    scroll("click 5", 64);
    scroll("click 4", 32);
}

TEST_F(CtlRealInput, CopiesToOtherProgramsAndPastesFromThem) {
    HFrame box = Make(CtlEditProc, 0, {100, 600, 400, 630});
    OtherProgram other;
    other.Copy("Gr\u00FC\u00DFe, \uAE40");
    screen.Use("mousemove 120 150 click 1 key ctrl+v");
    Await([&] { return CtlEditGetText(box) == u"Gr\u00FC\u00DFe, \uAE40"; });
    screen.Use("key BackSpace ctrl+a ctrl+x");
    Await([&] { return CtlEditGetText(box).empty(); });
    other.Paste();
    Await([&] { return other.HasPasted(); });
    EXPECT_EQ(other.TakePasted(), "Gr\u00FC\u00DFe, ");
}

// A Korean syllable changes in its place until it is finished. The events are those that the desktop's input method
// sends.
TEST_F(CtlRealInput, ShowsWhatAnInputMethodComposes) {
    setenv("LC_ALL", "ko_KR.UTF-8", 1);
    HFrame box = Make(CtlEditProc, kCtlEditComposes, {100, 600, 400, 630});
    screen.Use("mousemove 120 150 click 1 type a");
    Await([&] { return CtlEditGetText(box) == u"a"; });
    auto send = [](uint32_t type, const char* text) {
        SDL_Event event = {.type = type};
        event.edit.windowID = SDL_GetWindowID(SDL_GetKeyboardFocus());
        SDL_strlcpy(type == SDL_TEXTINPUT ? event.text.text : event.edit.text, text, sizeof event.text.text);
        event.edit.start = type == SDL_TEXTINPUT ? event.edit.start : 1;
        SDL_PushEvent(&event);
    };
    for (const char* syllable : {"\u1100", "\uAE30", "\uAE40"}) send(SDL_TEXTEDITING, syllable);
    Await([&] { return CtlEditGetText(box) == u"a\uAE40"; });
    EXPECT_TRUE(CtlEditIsComposing(box));
    send(SDL_TEXTINPUT, "\uAE40");
    send(SDL_TEXTEDITING, "");
    Await([&] { return !CtlEditIsComposing(box); });
    screen.Use("type b");
    Await([&] { return CtlEditGetText(box) == u"a\uAE40b"; });
}

}  // namespace
