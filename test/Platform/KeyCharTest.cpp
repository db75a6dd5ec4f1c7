#include <gtest/gtest.h>

#include "Platform/OsInput.h"
#include "test/Host/Screen.h"
// Included last, because this header defines very common names.
#define Screen XScreen
#include <X11/XKBlib.h>
#undef Screen

namespace {

TEST(KeyChar, FollowsTheLayoutInUse) {
    Screen screen;
    Display* display = XOpenDisplay(nullptr);
    ASSERT_TRUE(display);
    const struct {
        const char* layouts;
        uint32_t inUse;
        std::vector<std::pair<uint32_t, char16_t>> printed;
    } cases[] = {
        {"us,fr", 0, {{'Q', u'Q'}, {'2', u'2'}, {kKeyLeftBracket, u'['}}},
        {"us,fr", 1, {{'Q', u'A'}, {'2', u'2'}, {kKeyMinus, u')'}, {kKeyLeftBracket, u'^'}}},
        {"de", 0, {{'Y', u'Z'}, {kKeyEquals, u'\u00B4'}, {kKeySemicolon, u'\u00D6'}, {kKeyF1, 0}}},
        {"us,ru", 1, {{'Q', u'Q'}, {kKeySemicolon, u'\u0416'}}},
    };
    for (const auto& [layouts, inUse, printed] : cases) {
        screen.SetLayout(layouts);
        XkbLockGroup(display, XkbUseCoreKbd, inUse);
        XSync(display, false);
        for (const auto& [key, character] : printed)
            EXPECT_EQ(OsInputKeyChar(OsKeyCode(key)), character) << layouts << ' ' << key;
    }
    XCloseDisplay(display);
}

}  // namespace
