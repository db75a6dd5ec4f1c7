#include <gtest/gtest.h>

#include <atomic>

#include "Engine/Event/EvtInput.h"
#include "Host/HostWindow.h"
#include "Platform/ExeIo.h"
#include "test/Host/Screen.h"

namespace {

HostWindow* s_window;
std::atomic<bool> s_isReady;
std::string s_typed;

void Open(const EvtInfo&, const void*) {
    s_window = HostWindowCreate("Game", {100, 50, 400, 200}, 0);
    OsInputAttach(
        s_window, [](const HostInput&, UserWord) { return false; }, 0);
    OsInputPost({.kind = OsInputKind::kResized, .x = 400, .y = 200});
    EvtHandlerAdd(EvtType::kFocusGained, [](const EvtInfo&, const void*) { s_isReady = true; });
    EvtHandlerAdd(EvtType::kMouseDown, [](const EvtInfo&, const void* data) {
        auto& mouse = *static_cast<const EvtMouse*>(data);
        EXPECT_EQ(mouse.x, 0.25f);
        EXPECT_EQ(mouse.y, 0.75f);
    });
    EvtHandlerAdd(EvtType::kCharacter, [](const EvtInfo&, const void* data) {
        s_typed += char(static_cast<const EvtCharacter*>(data)->character);
    });
    EvtHandlerAdd(EvtType::kKeyUp, [](const EvtInfo&, const void* data) {
        if (static_cast<const EvtKey*>(data)->key == kKeyEscape) EvtQuitContext();
    });
    EvtHandlerAdd(EvtType::kQuit, [](const EvtInfo&, const void*) {
        OsInputDetach(s_window);
        HostWindowClose(s_window);
    });
}

TEST(EvtWindow, PassesInputToTheHandlers) {
    Screen screen;
    EvtRegister();
    EvtSetFrameRate(100);
    EvtRunMain(Open);
    for (int tries = 0; tries < 500 && !s_isReady; ++tries) ExeSleep(10);
    screen.Use("mousemove 200 100 click 1 key shift+h i Escape");
    ExeRunMain();
    EXPECT_EQ(s_typed, "Hi");
}

}  // namespace
