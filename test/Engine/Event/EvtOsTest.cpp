#include <gtest/gtest.h>
#include <stdlib.h>

#include "Base/rtl/Str.h"
#include "Engine/Event/EvtContext.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Event/EvtOs.h"
#include "Host/HostWindow.h"

namespace {

constexpr uint32_t kLeft = 0;
constexpr uint32_t kRight = 2;

// Turns input into events, and returns the events as "type:word,word ...".
class EvtOs : public ::testing::Test {
protected:
    EvtOs() {
        setenv("SDL_VIDEODRIVER", "dummy", 1);
        EvtRegister();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        PropContextSetCurrent(m_context->prop);
        Events({.kind = OsInputKind::kResized, .x = 640, .y = 480});
    }
    ~EvtOs() override { EvtContextEnd(*m_context); }

    std::string Events(const OsInputRecord& record) {
        EvtOsInputToEvents(record, m_context->events);
        return Read();
    }
    std::string Read() {
        std::string text;
        EvtQueueIter events(m_context->events);
        for (EvtRecord event; events.Next(event);) {
            EvtOsTrack(event);
            text += std::to_string(uint32_t(event.type)) + ':';
            if (event.size == sizeof(EvtMouse)) {
                auto& mouse = *static_cast<const EvtMouse*>(event.data);
                char numbers[80];
                StrPrintfA(numbers, sizeof numbers, "%d,%u,%.3f,%.3f,%u,%u ", mouse.button, mouse.flags, mouse.x,
                           mouse.y, mouse.heldButtons, mouse.modifiers);
                text += numbers;
                continue;
            }
            auto words = static_cast<const uint32_t*>(event.data);
            for (uint32_t i = 0; i < event.size / sizeof *words; ++i) text += (i ? "," : "") + std::to_string(words[i]);
            text += ' ';
        }
        return text;
    }
    std::string Key(OsInputKind kind, uint32_t key, uint32_t flags = 0) {
        return Events({.kind = kind, .value = int32_t(key), .flags = flags});
    }
    // Presses a button in a window.
    std::string Press(uint32_t button) {
        OsInputRecord record;
        static HostWindow* const window = HostWindowCreate("Test", {0, 0, 640, 480}, 0);
        OsInputTranslate({.kind = HostInputKind::kMouseDown, .window = window, .value = int32_t(button)}, record);
        return Events(record);
    }
    std::string Look(uint32_t button) {
        EvtOsCaptureMouse(button);
        return Read();
    }
    std::string Mouse(OsInputKind kind, int32_t x, int32_t y, int32_t value = 0) {
        return Events({.kind = kind, .x = x, .y = y, .value = value});
    }

    EvtContext* m_context;
};

TEST_F(EvtOs, KeepsTheKeysInStep) {
    EXPECT_EQ(Key(OsInputKind::kKeyUp, 'A'), "");  // ignored: the key went down before the window had the focus
    EXPECT_EQ(Key(OsInputKind::kKeyUp, kKeyPrintScreen), "20:16,0,0 21:16,0,0 ");
    EXPECT_EQ(Key(OsInputKind::kKeyDown, kKeyCtrl), "20:1,0,2 ");
    EXPECT_EQ(Key(OsInputKind::kKeyDown, 'A'), "20:65,0,2 ");
    EXPECT_EQ(Key(OsInputKind::kKeyDown, 'A', kOsInputRepeat), "20:65,16384,2 ");
    EXPECT_EQ(Key(OsInputKind::kCharacter, u'a'), "3:97,0,2 ");
    EXPECT_TRUE(EvtOsIsKeyDown(OsKeyCode('A')));
    EXPECT_EQ(Key(OsInputKind::kFocusLost, 0), "21:1,0,0 21:65,0,0 0:0 22: ");
    EXPECT_FALSE(EvtOsIsKeyDown(OsKeyCode('A')));
    EXPECT_EQ(Key(OsInputKind::kFocusGained, 0), "0:1 31: ");
    EXPECT_EQ(Key(OsInputKind::kKeyDown, 'B'), "20:66,0,0 ");
    EXPECT_EXIT(EvtOsIsKeyDown(kKeyCount), ::testing::ExitedWithCode(1), "");
}

TEST_F(EvtOs, MeasuresTheMouseFromTheLowerLeft) {
    EXPECT_EQ(Mouse(OsInputKind::kMouseMove, 320, 120), "26:5,0,0.500,0.750,0,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseMove, 320, 120), "");
    EXPECT_EQ(Mouse(OsInputKind::kMouseDown, 160, 480, kRight), "24:2,0,0.250,0.000,4,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseDown, 160, 480, kRight), "");
    EXPECT_TRUE(EvtOsIsButtonDown(kRight));
    EXPECT_EQ(Mouse(OsInputKind::kMouseWheel, 0, 0, -120), "28:-120,0,0.000,1.000,4,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseUp, 640, 480, kRight), "27:2,0,1.000,0.000,0,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseUp, 640, 480, kRight), "");
    EXPECT_EQ(Events({.kind = OsInputKind::kResized}), "32:0,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseMove, 320, 120), "26:5,0,0.000,0.000,0,0 ");
}

TEST_F(EvtOs, LooksAroundWhileAButtonIsHeld) {
    Press(kRight);
    EXPECT_EQ(Look(kRight), "5:0 ");
    EXPECT_EQ(Look(kRight), "");
    EXPECT_EQ(Mouse(OsInputKind::kMouseMove, 64, 48), "23:5,0,0.100,-0.100,4,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseWheel, 0, 0, 120), "");
    EXPECT_EQ(Press(kLeft), "24:0,0,inf,1.000,5,0 ");
    EXPECT_EQ(Look(kLeft), "5:0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseUp, 0, 0, kRight), "5:1 27:2,0,inf,1.000,1,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseMove, 64, 48), "23:5,0,0.100,-0.100,1,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseUp, 0, 0, kLeft), "5:1 27:0,0,inf,1.000,0,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseMove, 64, 48), "26:5,0,0.100,0.900,0,0 ");
    EXPECT_EXIT(EvtOsCaptureMouse(kLeft), ::testing::ExitedWithCode(1), "");
}

TEST_F(EvtOs, LetsGoOfEveryButtonWhenTheMouseIsTakenAway) {
    for (uint32_t button : {kLeft, kRight}) {
        Press(button);
        Look(button);
    }
    EXPECT_EQ(Mouse(OsInputKind::kCaptureLost, 0, 0), "5:1 5:1 27:0,0,inf,1.000,0,0 27:2,0,inf,1.000,0,0 ");
    EXPECT_EQ(Mouse(OsInputKind::kMouseUp, 0, 0, kLeft), "");
}

TEST_F(EvtOs, SendsTheTextThatIsBeingComposed) {
    setenv("LC_ALL", "ja_JP.UTF-8", 1);
    ImeEnable();
    ImeSetText(u"ab");
    ImeSetSelection(1, 1, 1);
    ImeCompose(u"xyz", 0, 0);
    EvtOsInputToEvents({.kind = OsInputKind::kComposition}, m_context->events);
    EvtQueueIter events(m_context->events);
    EvtRecord event;
    ASSERT_TRUE(events.Next(event));
    auto& composition = *static_cast<const EvtComposition*>(event.data);
    EXPECT_EQ(std::u16string(composition.Text()), u"axyzb");
    ASSERT_EQ(composition.runCount, 1u);
    EXPECT_EQ(composition.Runs()->start, 1u);
    EXPECT_EQ(composition.Runs()->end, 4u);
    EXPECT_EQ(event.size, sizeof composition + composition.size);
}

TEST_F(EvtOs, SendsNoCompositionWhoseTextHasGrownTooLong) {
    setenv("LC_ALL", "ja_JP.UTF-8", 1);
    ImeEnable();
    ImeCompose(u"xyz", 0, 0);
    ImeCompleteComposition();
    ImeSetText(std::u16string(40'000, u'a'));  // pasted before the end of the composition is read
    EXPECT_EQ(Events({.kind = OsInputKind::kComposition}), "");
}

}  // namespace
