#include <gtest/gtest.h>

#include <string>

#include "Host/HostWindow.h"
#include "Platform/OsClipboard.h"

namespace {

TEST(OsClipboard, GivesBackWhatWasCopied) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    auto get = [](uint32_t capacity) {
        Array<char16_t> text;
        uint32_t count = OsClipboardGetText(capacity, text);
        EXPECT_EQ(count, text.Count());
        return std::u16string(text.begin(), text.end());
    };
    EXPECT_FALSE(OsClipboardSetText(u"text"));  // not before there is a window
    EXPECT_EQ(get(10), std::u16string(1, 0));

    HostWindow* window = HostWindowCreate("Test", {0, 0, 10, 10}, kHostWindowHidden);
    EXPECT_TRUE(OsClipboardSetText(u"Gr\u00FC\u00DFe \U0001F600"));
    EXPECT_EQ(get(100), std::u16string(u"Gr\u00FC\u00DFe \U0001F600\0", 9));
    EXPECT_EQ(get(4), std::u16string(u"Gr\u00FC\0", 4));
    EXPECT_EQ(get(1), std::u16string(1, 0));
    HostWindowClose(window);
}

}  // namespace
