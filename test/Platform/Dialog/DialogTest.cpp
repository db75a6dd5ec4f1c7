#include <gtest/gtest.h>

#include <functional>

#include "Platform/Dialog/DnDialog.h"
#include "test/Host/Screen.h"

namespace {

class Dialog : public DnDialog {
public:
    Dialog() {
        DnDialogCreate(*this, "Test", 400, 300);
        OsWindowPumpStep();  // handles the events of the new window
    }
    void Command(uint32_t id) override { commands.push_back(id); }

    void Use(OsInputKind kind, int32_t value) { Input({.kind = kind, .value = value}); }
    void Type(OsKeyCode key) {
        Use(OsInputKind::kKeyDown, int32_t(key));
        Use(OsInputKind::kKeyUp, int32_t(key));
    }
    void Point(OsInputKind kind, int32_t x, int32_t y) { Input({.kind = kind, .x = x, .y = y}); }
    uint32_t Focused() {
        DnControl* focused = DnDialogFindFlags(*this, kDnIsFocused, kDnIsFocused);
        return focused ? focused->id : 0;
    }

    std::vector<uint32_t> commands;
};

class DialogTest : public ::testing::Test {
protected:
    DialogTest() { setenv("SDL_VIDEODRIVER", "dummy", 1); }
};

TEST_F(DialogTest, PassesOnTheFocusAndTheDefaultMark) {
    Dialog dialog;
    DnDialogAdd(dialog, {{.kind = DnKind::kText, .place = {0, 0, 400, 20}, .text = "?"},
                         {.kind = DnKind::kEdit, .place = {0, 20, 400, 50}, .id = 1},
                         {.kind = DnKind::kLink, .place = {0, 50, 400, 70}, .id = 2, .text = "Page"},
                         {.kind = DnKind::kButton, .place = {0, 70, 100, 100}, .id = 3, .flags = kDnDefault}});
    EXPECT_EQ(dialog.Focused(), 1u);
    dialog.Type(kKeyEnter);  // the box doesn't use Enter, so the default button gets it
    dialog.Type(kKeyTab);
    EXPECT_EQ(dialog.Focused(), 2u);
    EXPECT_FALSE(DnDialogFindId(dialog, 3)->flags & kDnIsDefault);
    dialog.Type(kKeyEnter);
    dialog.Type(kKeyUp);
    dialog.Type(kKeyTab);
    dialog.Type(kKeyDown);
    dialog.Type(kKeySpace);
    EXPECT_EQ(dialog.commands, (std::vector<uint32_t>{3, 2, 3}));
    dialog.Type(kKeyTab);
    EXPECT_EQ(dialog.Focused(), 1u);
}

TEST_F(DialogTest, TakesACommandWhereTheButtonIsPressedAndReleased) {
    Dialog dialog;
    DnDialogAdd(dialog, {{.kind = DnKind::kButton, .place = {0, 0, 100, 30}, .id = 1},
                         {.kind = DnKind::kButton, .place = {0, 40, 100, 70}, .id = 2}});
    dialog.Point(OsInputKind::kMouseDown, 99, 29);
    dialog.Point(OsInputKind::kMouseUp, 100, 29);
    dialog.Point(OsInputKind::kMouseUp, 99, 29);
    dialog.Point(OsInputKind::kMouseDown, 99, 29);
    dialog.Use(OsInputKind::kCaptureLost, 0);  // to another program
    dialog.Point(OsInputKind::kMouseUp, 99, 29);
    EXPECT_TRUE(dialog.commands.empty());
    dialog.Point(OsInputKind::kMouseDown, 5, 45);
    dialog.Point(OsInputKind::kMouseUp, 99, 69);
    EXPECT_EQ(dialog.commands, std::vector<uint32_t>{2});
}

// The first position comes from a pointer that rested where the dialog has opened.
TEST_F(DialogTest, GivesALinkTheFocusWhenThePointerHasMovedThere) {
    Dialog dialog;
    DnDialogAdd(dialog, {{.kind = DnKind::kButton, .place = {0, 0, 100, 30}, .id = 1},
                         {.kind = DnKind::kLink, .place = {0, 80, 100, 90}, .id = 2}});
    dialog.Point(OsInputKind::kMouseMove, 5, 85);
    dialog.Use(OsInputKind::kTimer, 0);
    EXPECT_EQ(dialog.Focused(), 1u);
    dialog.Point(OsInputKind::kMouseMove, 6, 85);
    while (dialog.Focused() != 2) OsWindowPumpStep(true);

    // Another window covers the dialog for a moment.
    DnDialogFocus(dialog, 1);
    dialog.Use(OsInputKind::kMouseLeave, 0);
    dialog.Point(OsInputKind::kMouseMove, 6, 85);
    dialog.Use(OsInputKind::kTimer, 0);
    EXPECT_EQ(dialog.Focused(), 1u);
}

TEST_F(DialogTest, ListTakesKeysBeforeAnythingIsSelected) {
    struct ListDialog : Dialog {
        void ToggleOpen(uint32_t, int32_t row) override { toggled.push_back(row); }
        std::vector<int32_t> toggled;
    } dialog;
    DnDialogAdd(dialog, {{.kind = DnKind::kList,
                          .place = {0, 0, 400, 200},
                          .id = 1,
                          .value = -1,
                          .rows = {{"home", 0, true, false}, {"/", 0, true, false}}}});
    dialog.Type(kKeyRight);
    EXPECT_EQ(dialog.toggled, std::vector<int32_t>{0});
    dialog.Type(kKeyLeft);
    EXPECT_EQ(DnDialogFindId(dialog, 1)->value, 0);
    dialog.Type(kKeyDown);
    EXPECT_EQ(DnDialogFindId(dialog, 1)->value, 1);
}

TEST_F(DialogTest, ListShowsTheRowThatAKeyCloses) {
    struct ListDialog : Dialog {
        void ToggleOpen(uint32_t id, int32_t) override { DnDialogFindId(*this, id)->rows = {{"home", 0, true, false}}; }
    } dialog;
    std::vector<DnListRow> rows(20, {"folder", 1, false, false});
    rows[0] = {"home", 0, true, true};
    DnDialogAdd(dialog, {{.kind = DnKind::kList, .place = {0, 0, 400, 200}, .id = 1, .rows = rows}});
    dialog.Input({.kind = OsInputKind::kMouseWheel, .x = 10, .y = 10, .value = -240});
    EXPECT_EQ(DnDialogFindId(dialog, 1)->scroll, 6);
    dialog.Type(kKeyLeft);
    EXPECT_EQ(DnDialogFindId(dialog, 1)->scroll, 0);
}

TEST_F(DialogTest, FillsItsBarsInProportion) {
    Dialog dialog;
    std::vector<uint32_t> pixels(400 * 300, 0xFF000000);
    HostSurface surface{pixels.data(), 400, 300, 400};
    DnDialogAdd(dialog, {{.kind = DnKind::kBar, .place = {38, 10, 362, 14}, .id = 1}});
    struct {
        int32_t value;
        int32_t filled;
    } cases[] = {{0, 0}, {2048, 162}, {4096, 324}, {5000, 324}};
    for (const auto& [value, filled] : cases) {
        DnDialogSetValue(dialog, 1, value);
        dialog.Draw(surface);
        EXPECT_EQ(std::count(surface.Row(12), surface.Row(13), kDnDim), filled);
    }
}

TEST_F(DialogTest, PlacesTextByItsFlags) {
    struct TextDialog : Dialog {
        void Draw(const HostSurface& surface) override {
            HostBlendRect(surface, {0, 0, surface.width, surface.height}, 0xFF000000);
            rest = OsWindowDrawText(*this, fonts[0], 0xFFFFFFFF, {100, 100, 200, 160}, flags, text);
            ink = {surface.width, surface.height, 0, 0};
            for (int32_t y = 0; y < surface.height; ++y) {
                for (int32_t x = 0; x < surface.width; ++x) {
                    if ((surface.Row(y)[x] & 0xFF) < 64) continue;
                    ink = {std::min(ink.left, x), std::min(ink.top, y), std::max(ink.right, x + 1),
                           std::max(ink.bottom, y + 1)};
                }
            }
        }
        void Show(std::string_view newText, uint32_t newFlags) {
            text = newText;
            flags = newFlags;
            OsWindowRepaint(*this);
        }
        std::string_view text, rest;
        uint32_t flags;
        OsRect ink;
    } dialog;

    dialog.Show("HH", 0);
    EXPECT_LE(dialog.ink.left, 103);
    EXPECT_LE(dialog.ink.top, 106);
    dialog.Show("HH", kTextCenter | kTextMiddle);
    EXPECT_NEAR(dialog.ink.left + dialog.ink.right, 300, 2);
    EXPECT_NEAR(dialog.ink.top + dialog.ink.bottom, 260, 2);
    dialog.Show("HH", kTextCenter | kTextRight | kTextMiddle | kTextBottom);
    EXPECT_GE(dialog.ink.right, 198);
    EXPECT_GE(dialog.ink.bottom, 154);
    dialog.Show("A text that is much too long for its place", 0);
    EXPECT_LE(dialog.ink.right, 200);
    EXPECT_EQ(dialog.rest, "");
    dialog.Show("A text that is much too long for its place", kTextWrap);
    EXPECT_EQ(dialog.rest, "much too long for its place");
}

TEST_F(DialogTest, ClosesOnlyWhereTheUserMay) {
    for (bool isClosable : {false, true}) {
        DnDialog dialog;
        ASSERT_TRUE(DnDialogCreate(dialog, "Test", 100, 100, isClosable));
        while (OsInputPumpOne()) continue;
        HostInputPost({.kind = HostInputKind::kClose});
        EXPECT_TRUE(OsWindowPumpStep());
        EXPECT_EQ(OsWindowPumpStep(), !isClosable);
        EXPECT_EQ(OsWindowClose(dialog), !isClosable);
    }
}

TEST_F(DialogTest, EditsTextWithRealKeys) {
    Screen screen;
    Dialog dialog;
    DnDialogAdd(dialog, {{.kind = DnKind::kEdit, .place = {0, 0, 400, 90}, .id = 1, .flags = kDnManyLines, .limit = 20},
                         {.kind = DnKind::kButton, .place = {0, 100, 100, 130}, .id = 2, .text = "OK"}});
    // The space bar presses the button. By then, all earlier keys have been handled.
    auto type = [&](const std::string& keys) {
        dialog.commands.clear();
        screen.Use("key --delay 2 " + keys + " Tab space Tab");
        while (dialog.commands.empty() || dialog.Focused() != 1) OsWindowPumpStep(true);
        return DnDialogFindId(dialog, 1)->text;
    };
    screen.Use("mousemove 450 220 click 1");
    EXPECT_EQ(type("a b Return c"), "ab\nc");
    EXPECT_EQ(type("Up BackSpace End x"), "bx\nc");
    EXPECT_EQ(type("ctrl+a ctrl+x ctrl+v ctrl+v"), "bx\ncbx\nc");
    EXPECT_EQ(type("shift+Left shift+Left d"), "bx\ncbxd");
    EXPECT_EQ(type("ctrl+Up ctrl+Left y"), "byx\ncbxd");
    EXPECT_EQ(type("BackSpace Down End"), "bx\ncbxd");
    for (char16_t unit : std::u16string_view(u"\U0001F600")) dialog.Use(OsInputKind::kCharacter, unit);
    EXPECT_EQ(DnDialogFindId(dialog, 1)->text, "bx\ncbxd\U0001F600");
    EXPECT_EQ(type("BackSpace BackSpace"), "bx\ncbx");
    // The box has room for 20 characters.
    EXPECT_EQ(type("1 2 3 4 5 6 7 8 9 1 2 3 4 5 6 7 8 9"), "bx\ncbx12345678912345");
}

TEST_F(DialogTest, ErasingInAReadOnlyBoxSelectsNothing) {
    Dialog dialog;
    DnDialogAdd(dialog,
                {{.kind = DnKind::kEdit, .place = {0, 0, 400, 30}, .id = 1, .text = "ab", .flags = kDnReadOnly}});
    dialog.Type(kKeyRight);
    for (OsKeyCode key : {kKeyBackspace, kKeyDelete}) {
        dialog.Type(key);
        const DnControl& edit = *DnDialogFindId(dialog, 1);
        EXPECT_EQ(edit.text, "ab");
        EXPECT_EQ(edit.anchor, edit.caret);
    }
}

}  // namespace
