#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "test/Engine/Frame/FrameTest.h"

namespace {

class FrInput : public FrameTest {
protected:
    static constexpr FrRect kRect = {0, 0, 100, 100};

    HFrame MakeAt(int32_t id, const FrRect& rect, HFrame parent = 0, uint32_t style = 0) {
        HFrame frame = Make(id, parent, style);
        FrameSetRect(frame, {rect.x0, rect.y0}, {rect.Width(), rect.Height()});
        return frame;
    }
    // `x` and `y` are in pixels from the lower left. A button that went down counts as held until it goes up.
    void Mouse(EvtType type, float x, float y, int32_t button = kEvtNoButton, uint32_t flags = 0) {
        if (type == EvtType::kMouseDown) m_held |= 1u << button;
        if (type == EvtType::kMouseUp) m_held &= ~(1u << button);
        Event(type, EvtMouse{button, flags, x / 1024, y / 768, m_held, 0});
    }
    void Move(float x, float y) { Mouse(EvtType::kMouseMove, x, y); }
    void Press(float x, float y, int32_t button = 0) { Mouse(EvtType::kMouseDown, x, y, button); }
    void Lift(float x, float y, int32_t button = 0) { Mouse(EvtType::kMouseUp, x, y, button); }
    void Click(float x, float y) {
        Move(x, y);
        Press(x, y);
        Lift(x, y);
    }
    void Key(uint32_t key, uint32_t modifiers = 0, uint32_t flags = 0) {
        Event(EvtType::kKeyDown, EvtKey{OsKeyCode(key), flags, modifiers});
    }
    void LiftKey(uint32_t key) { Event(EvtType::kKeyUp, EvtKey{OsKeyCode(key), 0, 0}); }
    std::string Type(uint32_t key, uint32_t modifiers = 0) {
        Key(key, modifiers);
        LiftKey(key);
        return TakeLog();
    }

private:
    uint32_t m_held = 0;
};

TEST_F(FrInput, ReachesTheHighestPixelsOfTheScreenAndNoneBeyond) {
    HFrame frame = MakeAt(1, {0, 0, 1024, 768});
    Step();
    Move(500, 768);
    EXPECT_EQ(FrameGetMouseOver(), frame);
    Move(500, 769);
    EXPECT_EQ(FrameGetMouseOver(), 0u);
}

TEST_F(FrInput, HoversOverTheTopmostFrameThatTakesTheMouse) {
    HFrame below = MakeAt(1, {0, 0, 200, 200}), above = MakeAt(2, {100, 0, 300, 200});
    FrameSetSortKey(above, 1);
    FrameSubscribe(below, kFrMouseOverChanged);
    Step();
    Log({kFrMouseOver, kFrMouseMove});
    Move(150, 50);
    EXPECT_EQ(TakeLog(), "2:29=1 2:36");
    EXPECT_EQ(FrameGetMouseOver(), above);
    FrameIgnoreMouse(above);
    Step();
    EXPECT_EQ(TakeLog(), "2:29=0 1:29=1 1:36");
    FrameSetMouseFlags(above, kFrTakesHover, 0);
    On(2, kFrHitTest, [](void* data, void*) {  // only its right half is solid
        auto& test = FrameData<FrHitTest>(data);
        if (test.x < test.width / 2) *test.hit = kFrPartNone;
    });
    Move(150, 51);
    EXPECT_EQ(TakeLog(), "1:36");
    Move(250, 51);
    EXPECT_EQ(TakeLog(), "1:29=0 2:29=1 2:36");
    FrameEnable(above, false);
    EXPECT_EQ(TakeLog(), "2:29=0");
    Event(EvtType::kMouseLeave, EvtNumber{});
    Move(50, 50);
    EXPECT_EQ(TakeLog(), "1:29=1 1:36");
    Event(EvtType::kMouseLeave, EvtNumber{});
    FrameSetMouseFlags(above, 0, 0);
    Step();
    EXPECT_EQ(TakeLog(), "1:29=0");  // the mouse is still outside
}

TEST_F(FrInput, AModalFrameKeepsTheMouseToItself) {
    MakeAt(1, {0, 0, 200, 200});
    HFrame box = MakeAt(2, {0, 0, 100, 100}, 0, kFrModal | kFrTopLevel);
    Step();
    Log({kFrMouseOver, kFrMouseDown});
    Click(10, 10);
    EXPECT_EQ(TakeLog(), "");
    Click(512, 384);  // a modal frame is in the middle of the screen
    EXPECT_EQ(TakeLog(), "2:29=1 2:28");
    FrameDestroy(box);
    Click(10, 10);
    EXPECT_EQ(TakeLog(), "1:29=1 1:28");
}

TEST_F(FrInput, AMouseButtonBelongsToTheFrameWhereItWentDown) {
    HFrame window = MakeAt(1, {0, 0, 500, 500}), button = MakeAt(2, {100, 100, 200, 200}, window);
    FrameSetMouseFlags(button, kFrTakesRight, 0);
    std::string seen;
    for (uint32_t code : {kFrMouseDown, kFrMouseMove, kFrMouseUp})
        On(2, code, [&, code](void* data, void*) {
            auto& msg = FrameData<FrameMouseMsg>(data);
            char text[64];
            StrPrintfA(text, sizeof text, "%u:%d,%g,%g,%d,%u ", code, msg.button, double(msg.x), double(msg.y),
                       msg.isInside, msg.heldButtons);
            seen += text;
        });
    Step();
    Log({kFrChildNotify, kFrMouseMove, kFrMouseUp});
    Move(110, 120);
    Press(110, 120);
    Press(110, 120, 2);
    EXPECT_EQ(seen, "36:5,10,20,1,0 28:0,10,20,1,1 28:2,10,20,1,5 ");
    EXPECT_EQ(TakeLog(), "2:36 1:40=5 1:40=5");
    HFrame above = MakeAt(3, {0, 0, 500, 500});  // a frame that opens above the button doesn't take the mouse from it
    FrameSetSortKey(above, 1);
    Step();
    EXPECT_EQ(FrameGetMouseOver(), button);
    Lift(110, 120, 2);
    Lift(110, 120);
    FrameSetSortKey(above, 2);
    Step();
    EXPECT_EQ(FrameGetMouseOver(), above);
    FrameDestroy(above);
    Step();
    Press(110, 120);
    Press(110, 120, 2);
    TakeLog();
    seen.clear();
    Move(300, 300);
    Lift(300, 300);
    Lift(110, 120, 2);
    EXPECT_EQ(TakeLog(), "2:36 2:38 2:38");
    EXPECT_EQ(seen, "36:5,200,200,0,5 38:0,200,200,0,4 38:2,10,20,1,0 ");
    Move(110, 120);
    Press(110, 120);
    TakeLog();
    FrameEnable(button, false);  // a disabled button lets go of the mouse
    Lift(110, 120);
    EXPECT_EQ(TakeLog(), "2:38");
}

TEST_F(FrInput, AClickBesideAPopupClosesIt) {
    HFrame window = MakeAt(1, {0, 0, 500, 500});
    auto open = [&](HFrame parent) { return MakeAt(2, {100, 100, 200, 200}, parent, kFrPopup | kFrTopLevel); };
    HFrame popup = open(window), inner = open(popup);
    Step();
    EXPECT_TRUE(FrameIsValid(popup));  // it stays open, because the second popup belongs to it
    FrameDestroy(inner);
    Click(150, 150);
    Click(50, 50);
    EXPECT_TRUE(FrameIsValid(popup));  // the click was on its parent
    Click(800, 600);
    EXPECT_FALSE(FrameIsValid(popup));
    popup = open(window);
    HFrame next = open(window);
    EXPECT_FALSE(FrameIsValid(popup));
    Log({kFrKeyDown});
    FrameSetFocus(window);
    EXPECT_EQ(Type(kKeyEscape), "");
    EXPECT_FALSE(FrameIsValid(next));
    EXPECT_EQ(Type(kKeyEscape), "1:24");
}

TEST_F(FrInput, DragsEndWithADropWhereItIsAccepted) {
    HFrame source = MakeAt(1, {0, 0, 100, 100}), target = MakeAt(2, {200, 0, 300, 100});
    FrameSetMouseFlags(target, kFrTakesDrops, 0);
    Step();
    const int payload = 77;
    std::string results;
    On(2, kFrQueryDrop, [](void* data, void*) {
        auto& drag = FrameData<FrameDragMsg>(data);
        if (drag.payload) *drag.result = *static_cast<const uint32_t*>(drag.payload) + drag.value;
    });
    On(1, kFrDragEnd,
       [&](void* data, void*) { results += std::to_string(*FrameData<FrameDragMsg>(data).result) + ' '; });
    const struct {
        uint32_t flags;
        float x;
        const char *atRelease, *atPress, *result;
    } cases[] = {
        {0, 250, "2:32 1:30 2:33=0", "", "78 "},
        {0, 150, "1:30", "", "0 "},
        {kFrDragUntilPress, 250, "", "2:32 1:30 2:33=0", "78 "},
    };
    for (const auto& c : cases) {
        results.clear();
        Move(50, 50);
        Press(50, 50);
        FrameDragBegin(source, 0, c.flags, 1, &payload, sizeof payload);
        Log({kFrDrop, kFrDropOver, kFrDragEnd, kFrMouseDown});
        Move(c.x, 50);
        EXPECT_EQ(TakeLog(), c.x == 250 ? "2:33=1" : "");
        Lift(c.x, 50);
        EXPECT_EQ(TakeLog(), c.atRelease);
        if (c.flags) {
            Press(c.x, 50);
            EXPECT_EQ(TakeLog(), c.atPress);
            Lift(c.x, 50);
        }
        EXPECT_EQ(results, c.result);
    }
    HFrame follower = FrameCursorAttach(0, Proc, 0, {20, 20}, {10, 10});
    FrameDragBegin(source, 0, kFrDragUntilPress, 1, nullptr, 0);
    Move(250, 50);
    Step();
    EXPECT_EQ(IFrameGetRecord(follower).outer, (FrRect{240, 40, 260, 60}));
    TakeLog();
    FrameDestroy(source);
    EXPECT_EQ(TakeLog(), "1:30 2:33=0");
    EXPECT_FALSE(FrameIsValid(follower));
}

TEST_F(FrInput, DropsDontGetPastAModalFrameThatHasJustOpened) {
    HFrame source = MakeAt(1, {0, 0, 100, 100}), target = MakeAt(2, {200, 0, 300, 100});
    FrameSetMouseFlags(target, kFrTakesDrops, 0);
    On(2, kFrQueryDrop, [](void* data, void*) { *FrameData<FrameDragMsg>(data).result = 1; });
    Step();
    Move(50, 50);
    Press(50, 50);
    FrameDragBegin(source, 0, 0, 1, nullptr, 0);
    Move(250, 50);
    MakeAt(3, {200, 200, 300, 300}, 0, kFrModal | kFrTopLevel);
    Log({kFrDrop});
    Lift(250, 50);
    EXPECT_EQ(TakeLog(), "");
}

// A slot with a picture, in a window. Destroying the slot ends its drag. The frame under the mouse is notified of this
// while the picture and the label still exist.
TEST_F(FrInput, DragsEndBeforeTheFramesBelowAreDestroyed) {
    for (bool isOverWindow : {false, true})
        for (bool goesWithWindow : {false, true}) {
            HFrame window = MakeAt(1, {0, 0, 300, 100}), slot = Make(2, window), picture = Make(3, slot);
            const HFrame label = Make(4, window), target = isOverWindow ? window : slot;
            FrameSetRect(slot, {0, 0}, {100, 100});
            FrameSetMouseFlags(picture, 0, kFrTakesLeft | kFrTakesHover);
            FrameSetMouseFlags(target, kFrTakesDrops, 0);
            Step();
            Move(50, 50);
            Press(50, 50);
            FrameDragBegin(slot, 0, 0, 1, nullptr, 0);
            Move(60, 50);
            uint32_t count = 0;
            On(isOverWindow ? 1 : 2, kFrDropOver, [&](void*, void*) {
                ++count;
                EXPECT_TRUE(FrameIsValid(picture) && FrameIsValid(label));
            });
            FrameDestroy(goesWithWindow ? window : slot);
            EXPECT_EQ(count, 1u) << isOverWindow << goesWithWindow;
            On(isOverWindow ? 1 : 2, kFrDropOver, nullptr);
            Lift(60, 50);
            if (!goesWithWindow) FrameDestroy(window);
            Step();
        }
}

TEST_F(FrInput, BordersMoveSizeAndCloseAFrame) {
    uint32_t part = 0;
    On(1, kFrHitTestOuter, [&](void* data, void*) {
        uint32_t* hit = FrameData<FrHitTest>(data).hit;
        if (*hit) *hit = part;
    });
    const struct {
        uint32_t part;
        Vec2 by;
        FrRect expected;
        const char* log;
    } cases[] = {
        {kFrPartCaption, {2.5f, 3}, {100, 100, 300, 200}, "1:35 1:35"},  // not far enough to begin a drag
        {kFrPartCaption, {3, 3.5f}, {103, 103.5f, 303, 203.5f}, "1:35 1:50=0 1:51=0 1:35"},
        {kFrPartRight, {50, 50}, {100, 100, 350, 200}, "1:35 1:52=0 1:53=0 1:35"},
        {kFrPartLeft, {500, 0}, {290, 100, 300, 200}, "1:35 1:52=0 1:53=0 1:35"},
        {kFrPartTopLeft, {-20, 30}, {80, 100, 300, 230}, "1:35 1:52=0 1:53=0 1:35"},
        {kFrPartBottom, {0, -100}, {100, 0, 300, 200}, "1:35 1:52=0 1:53=0 1:35"},
        {kFrPartBottomRight, {-500, 500}, {100, 190, 150, 200}, "1:35 1:52=0 1:53=0 1:35"},
    };
    for (const auto& c : cases) {
        part = c.part;
        HFrame frame = MakeAt(1, {100, 100, 300, 200}, 0, kFrTopLevel);
        Step();
        Move(150, 150);
        Log({kFrPartChanged, kFrMoveStart, kFrMoveEnd, kFrSizeStart, kFrSizeEnd, kFrMouseDown});
        Press(150, 150);
        Move(150 + c.by.x, 150 + c.by.y);
        Lift(150 + c.by.x, 150 + c.by.y);
        Step();
        const FrRect rect = IFrameGetRecord(frame).outer;
        for (float difference :
             {rect.x0 - c.expected.x0, rect.y0 - c.expected.y0, rect.x1 - c.expected.x1, rect.y1 - c.expected.y1})
            EXPECT_NEAR(difference, 0, 0.01f) << c.part;
        EXPECT_EQ(TakeLog(), c.log) << c.part;
        FrameDestroy(frame);
    }

    // A frame that measures its own width keeps it, whatever the minimum.
    On(1, kFrMeasure, [](void* data, void*) { *FrameData<FrMeasure>(data).wanted = {200, 100}; });
    HFrame frame = Make(1, 0, kFrTopLevel);
    FrameSetMinSize(frame, 100, 20);
    FrameMove(frame, {100, 100});
    Step();
    part = kFrPartBottom;
    Move(150, 150);
    Press(150, 150);
    Move(150, 130);
    Step();
    EXPECT_EQ(IFrameGetRecord(frame).outer, (FrRect{100, 80, 300, 200}));
    Lift(150, 130);

    part = kFrPartClose;
    Move(150, 150);
    Press(150, 150);
    Lift(900, 150);
    EXPECT_TRUE(FrameIsValid(frame));
    Click(150, 150);
    EXPECT_FALSE(FrameIsValid(frame));
}

TEST_F(FrInput, TooltipsAppearBesideTheirOwner) {
    HFrame owner = MakeAt(1, {100, 100, 200, 200}), other = MakeAt(2, {300, 100, 400, 200});
    Step();
    On(kFrTooltipId, kFrMeasure, [](void* data, void*) { *FrameData<FrMeasure>(data).wanted = {40, 20}; });
    auto tip = [] { return FrameGetChild(kFrRoot, kFrTooltipId); };
    FrameSetTooltipPlacement(owner, kFrTipLeft | kFrTipBottom, kFrTipRight | kFrTipTop, {-1, -2});
    Move(150, 150);
    EXPECT_EQ(tip(), 0u);

    // The old tooltip can read its data until it is destroyed.
    static int s_last = 0;
    const FrameProc proc = [](const FrameMsg& msg, void* data, void* result) -> UserWord {
        if (msg.code == kFrCreate) *msg.user = FrameData<UserWord>(data);
        if (msg.code == kFrDetached) s_last = *reinterpret_cast<const int*>(*msg.user);
        return Proc(msg, data, result);
    };
    int data[64] = {5};
    FrameSetTooltip(owner, 0, proc, data, sizeof(int));
    HFrame first = tip();
    ASSERT_TRUE(first);
    data[0] = 6;
    FrameSetTooltip(owner, 0, proc, data, sizeof data);
    EXPECT_EQ(s_last, 5);
    EXPECT_FALSE(FrameIsValid(first));
    Step();
    EXPECT_EQ(IFrameGetRecord(tip()).outer, (FrRect{59, 78, 99, 98}));
    Move(160, 150);
    EXPECT_TRUE(tip());
    Move(350, 150);
    EXPECT_EQ(s_last, 6);
    EXPECT_FALSE(tip());
    FrameSetTooltip(other, 0, Proc, nullptr, 0);
    EXPECT_TRUE(tip());
    for (const bool areSuspended : {true, false}) {
        FrameSuspendTooltips(areSuspended);
        Step();
        EXPECT_EQ(!tip(), areSuspended);
    }
    FrameDestroy(other);
    EXPECT_FALSE(tip());
}

TEST_F(FrInput, KeysGoToTheFocusOrToRegisteredFrames) {
    constexpr uint32_t kCommand = 200;
    HFrame focus = MakeAt(1, kRect), low = MakeAt(2, kRect), high = MakeAt(3, kRect);
    FrameSetSortKey(high, 1);
    FrKeyBindings bindings = FrameKeyGetBindings();
    struct Registration {
        HFrame frame;
        uint32_t code, flags;
    };
    const struct {
        bool hasFocus;
        std::vector<Registration> registrations;
        uint32_t key, modifiers;
        const char* log;
    } cases[] = {
        {false, {}, 'A', 0, ""},
        {true, {}, 'A', 0, "1:24 1:26"},
        {true, {{low, 'A', 0}}, 'A', 0, "1:24 1:26"},
        {true, {{low, 'A', kFrKeyFirst}}, 'A', 0, "2:24 2:26"},
        {true, {{low, kKeyF1, 0}}, kKeyF1, 0, "2:24 2:26"},
        {false, {{low, 'A', 0}, {high, 'A', 0}}, 'A', 0, "3:24 3:26"},
        {false, {{high, 'A', 0}, {low, 'A', 0}}, 'A', 0, "3:24 3:26"},
        {false, {{high, 'A', kFrKeyAnyModifiers}, {low, 'A', 0}}, 'A', 0, "2:24 2:26"},
        {false, {{low, 'A', kFrKeyShift}}, 'A', 0, ""},
        {false, {{low, 'A', kFrKeyShift}}, 'A', kEvtShift, "2:24 2:26"},
        {false, {{low, 'A', kFrKeyShift}}, 'A', kEvtShift | kEvtCtrl, ""},
        {false, {{low, 'A', kFrKeyAnyModifiers}}, 'A', kEvtShift | kEvtCtrl, "2:24 2:26"},
        {false, {{low, kKeyCtrl, 0}}, kKeyCtrl, kEvtCtrl, "2:24 2:26"},
        {false, {{low, kCommand, 0}}, 'B', 0, "2:24 2:26"},
        {true, {{low, kCommand, 0}}, 'B', 0, "1:24 1:26"},
    };
    bindings['B'] = kCommand;
    FrameKeySetBindings(bindings);
    Step();
    Log({kFrKeyDown, kFrKeyUp});
    for (const auto& c : cases) {
        FrameSetFocus(c.hasFocus ? focus : 0);
        for (const Registration& r : c.registrations) FrameKeyRegister(r.frame, r.code, r.flags);
        EXPECT_EQ(Type(c.key, c.modifiers), c.log) << &c - cases;
        for (const Registration& r : c.registrations) FrameKeyUnregister(r.frame, r.code, r.flags);
    }
    EXPECT_EQ(Type('A'), "1:24 1:26");  // no frame is registered for this key any more

    // Only the focus gets repeated keys. If a frame is disabled while it holds a key, the key counts as released.
    Key('A');
    Key('A', 0, kOsInputRepeat);
    FrameEnable(focus, false);
    LiftKey('A');
    EXPECT_EQ(TakeLog(), "1:24 1:24 1:26");
    FrameSetFocus(0);
    FrameKeyRegister(low, 'A');
    Key('A');
    Key('A', 0, kOsInputRepeat);
    LiftKey('A');
    EXPECT_EQ(TakeLog(), "2:24 2:26");

    uint32_t iterator = 0;
    OsKeyCode key;
    EXPECT_TRUE(FrameKeyFindBinding(kCommand, iterator, key));
    EXPECT_EQ(key, 'B');
    EXPECT_FALSE(FrameKeyFindBinding(kCommand, iterator, key));
}

TEST_F(FrInput, ClosingAModalFrameGivesTheFocusBack) {
    HFrame edit = MakeAt(1, kRect), other = MakeAt(2, kRect);
    auto open = [&] { return MakeAt(3, kRect, 0, kFrModal | kFrTopLevel); };
    EXPECT_TRUE(FrameSetFocus(edit));
    HFrame first = open(), second = open();
    Step();
    EXPECT_EQ(FrameGetFocus(), 0u);
    FrameKeyRegister(other, 'A');
    Log({kFrKeyDown});
    EXPECT_EQ(Type('A'), "");  // the frame is behind the modal ones
    FrameDestroy(first);
    EXPECT_EQ(FrameGetFocus(), 0u);
    FrameDestroy(second);
    EXPECT_EQ(FrameGetFocus(), edit);

    HFrame box = open();
    FrameSetFocus(box);
    FrameShow(edit, false);
    EXPECT_FALSE(FrameSetFocus(edit));
    FrameDestroy(box);
    EXPECT_EQ(FrameGetFocus(), 0u);
    FrameSetFocus(other);
    FrameShow(other, false);
    EXPECT_EQ(FrameGetFocus(), 0u);
}

TEST_F(FrInput, AScreenThatFadesInLeavesTheFocusToAModalFrame) {
    HFrame screen = MakeAt(1, kRect);
    FrameFade(screen, kFrFadeFromStart | kFrFadeTakesFocus, 0, 1, 0.1f);
    HFrame box = MakeAt(2, kRect, 0, kFrModal | kFrTopLevel);
    FrameSetFocus(box);
    for (int i = 0; i < 10; ++i) Step(100);
    EXPECT_EQ(FrameGetAlpha(screen), 1);
    EXPECT_EQ(FrameGetFocus(), box);
    FrameDestroy(box);
    EXPECT_EQ(FrameGetFocus(), screen);
}

TEST_F(FrInput, CharactersGoToTheFocusThatSawTheirKey) {
    HFrame edit = MakeAt(1, kRect), hook = MakeAt(2, kRect);
    FrameSetFocus(edit);
    Step();
    Log({kFrCharacter});
    auto type = [&](EvtType event) {
        Event(event, EvtCharacter{0xABCD0000u | 'a', 0, 0});
        return TakeLog();
    };
    std::string seen;
    EXPECT_EQ(type(EvtType::kCharacter), "");
    EXPECT_EQ(type(EvtType::kImeCharacter), "1:3");
    Key('A');
    On(1, kFrCharacter, [&](void* data, void*) { seen += char(FrameData<FrameKeyMsg>(data).code); });
    EXPECT_EQ(type(EvtType::kCharacter), "1:3");
    EXPECT_EQ(seen, "a");
    FrameKeyHookSet(hook);
    EXPECT_EQ(type(EvtType::kCharacter), "2:3");
    FrameKeyHookRemove(hook);
    EXPECT_EQ(type(EvtType::kCharacter), "1:3");
}

}  // namespace
