#include "Engine/Frame/FrContent.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrRef.h"
#include "test/Engine/Frame/FrameTest.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

using FrFrame = FrameTest;

TEST_F(FrFrame, GetTheMessagesOfTheirLifeInOrder) {
    Log({kFrCreate, kFrCreated, kFrDetached, kFrChildNotify, kFrNotify});
    HFrame parent = Make(1);
    Make(2, parent);
    Make(3, parent);
    EXPECT_EQ(TakeLog(), "1:9 1:41=2 1:10=0 2:9 2:41=2 1:40=2 2:10=0 3:9 3:41=2 1:40=2 3:10=0");
    FrameDestroy(parent);
    EXPECT_EQ(TakeLog(), "1:41=3 3:41=3 1:40=3 3:11=0 2:41=3 1:40=3 2:11=0 1:11=0");
    FrameDestroy(parent);
    EXPECT_EQ(TakeLog(), "");
}

TEST_F(FrFrame, CloseUnlessSomebodyRefuses) {
    auto refuse = [](void*, void* result) { FrameData<uint32_t>(result) = 1; };
    auto refuseAsParent = [](void* data, void*) {
        auto& notify = FrameData<FrNotify>(data);
        if (notify.code == kFrNotifyClose) FrameData<uint32_t>(notify.answer) = 1;
    };
    const struct {
        int32_t who;
        uint32_t code;
        Answer answer;
        bool closes;
    } cases[] = {{2, kFrQueryClose, refuse, false},
                 {2, kFrNotify, refuseAsParent, false},
                 {1, kFrChildNotify, refuseAsParent, false},
                 {2, kFrNotify, refuse, true}};  // the parent isn't asked
    for (const auto& c : cases) {
        HFrame parent = Make(1), child = Make(2, parent);
        On(c.who, c.code, c.answer);
        EXPECT_EQ(FrameClose(child), c.closes) << c.who << ' ' << c.code;
        EXPECT_EQ(FrameIsValid(child), !c.closes);
        On(c.who, c.code, [](void*, void*) {});
        FrameDestroy(parent);
    }
}

// During any message, the procedure may destroy any frame.
TEST_F(FrFrame, CanBeDestroyedDuringAnyMessage) {
    static HFrame frames[4];  // a window with a child, the child's child, and another window
    const struct {
        const char* name;
        std::function<void()> act;
    } acts[] = {
        {"close", [] { FrameClose(frames[1]); }},
        {"destroy", [] { FrameDestroy(frames[1]); }},
        {"disable", [] { FrameEnable(frames[1], false); }},
        {"hide", [] { FrameShow(frames[0], false); }},
        {"activate", [] { FrameActivate(frames[1]); }},
        {"focus", [] { FrameSetFocus(frames[1]); }},
        {"invalidate", [] { FrameInvalidate(frames[2]); }},
        {"fade", [] { FrameSetAlpha(frames[0], 0); }},
        {"broadcast", [] { FrameBroadcastCode(100); }},
        {"create", [] { FrameDestroy(Make(5, frames[2])); }},
        {"step", [] {}},
    };
    for (const auto& act : acts)
        for (uint32_t code : {kFrDrawElement, kFrActivated, kFrQueryClose, kFrPaint, kFrCreated, kFrEnabledChanged,
                              kFrQueryInsets, kFrFocusChanged, kFrChildNotify, kFrNotify, kFrPlaced, kFrShownChanged,
                              kFrArrange, kFrMeasure, FrameCode(100)}) {
            for (int32_t who = 1; who <= 4; ++who)
                for (int victim = 0; victim < 4; ++victim) {
                    frames[0] = Make(1, 0, kFrTopLevel);
                    frames[1] = Make(2, frames[0], kFrSizesParent | kFrArrangedByParent);
                    frames[2] = Make(3, frames[1], kFrSizesParent);
                    frames[3] = Make(4, 0, kFrTopLevel);
                    for (HFrame frame : frames) FrameSubscribe(frame, 100);
                    FrameSetFocus(frames[2]);
                    bool isHit = false;
                    On(who, code, [&](void*, void*) {
                        if (!std::exchange(isHit, true)) FrameDestroy(frames[victim]);
                    });
                    act.act();
                    if (isHit || !std::strcmp(act.name, "step")) Step();
                    EXPECT_TRUE(!isHit || !FrameIsValid(frames[victim])) << act.name << ' ' << code << ' ' << who;
                    On(who, code, nullptr);
                    for (HFrame frame : frames) FrameDestroy(frame);
                }
        }
}

TEST_F(FrFrame, KeepTheirHandleForAStepAfterTheyAreDestroyed) {
    HFrame first = Make(1), second = Make(2);
    const FrameRef ref(second);
    EXPECT_EQ(ref.Get(), second);
    FrameDestroy(first);
    FrameDestroy(second);
    HFrame third = Make(3);
    EXPECT_TRUE(third != first && third != second);
    EXPECT_FALSE(FrameIsValid(first));
    EXPECT_FALSE(FrameIsValid(0));
    Step();
    EXPECT_EQ(Make(4), second);
    EXPECT_EQ(ref.Get(), 0u);
    EXPECT_EQ(Make(5), first);
    EXPECT_EXIT(FrameGetId(77), ::testing::ExitedWithCode(1), "");
}

TEST_F(FrFrame, AreDisabledAndHiddenWithAnyOfTheirParents) {
    HFrame window = Make(1, 0, kFrTopLevel), child = Make(2, window), inner = Make(3, child, kFrTopLevel);
    Log({kFrEnabledChanged, kFrShownChanged});
    EXPECT_EQ(FrameEnable(child, true), 1u);
    FrameEnable(child, false);
    FrameShow(child, false);
    EXPECT_EQ(TakeLog(), "2:12=0 2:44=0");
    EXPECT_TRUE(FrameIsEnabled(inner) && FrameIsEnabledInTree(inner) && FrameIsVisible(inner));
    EXPECT_FALSE(FrameIsShown(inner));
}

// Three procedures of the same frame, each on top of the next.
std::string s_chain;
template <int N>
UserWord Layer(const FrameMsg& msg, void* data, void* result) {
    s_chain += std::to_string(N) + ':' + std::to_string(msg.code) + ' ';
    if (msg.code == kFrQueryBase) {
        auto& query = FrameData<FrBaseQuery>(data);
        if constexpr (N < 3) {
            *query.base = Layer<N + 1>;
            *query.baseFlags = N;
            *query.baseParam = query.createParam + 1;
            *query.style |= kFrFirstOwnStyle << N;
        }
    }
    if (msg.code == kFrCreate) {
        *msg.user = FrameData<UserWord>(data);
        EXPECT_EQ(msg.style, kFrFirstOwnStyle << 1 | kFrFirstOwnStyle << 2);
    }
    if (msg.code == 64) {
        FrameData<UserWord>(result) = FrameData<UserWord>(result) * 100 + *msg.user * 10 + (msg.flags & 0xF);
        return FrameDefaultProc(msg, data, result) + 1;
    }
    return 0;
}

TEST_F(FrFrame, AreBuiltOnTheProceduresBelow) {
    s_chain.clear();
    HFrame frame = FrameCreate(kFrRoot, 0, 1, Layer<1>, 5);
    EXPECT_EQ(s_chain, "1:5 1:4 2:5 2:4 3:5 3:4 3:9 2:9 1:9 1:41 1:10 ");
    UserWord seen = 0;
    EXPECT_EQ(FrameSend(frame, 64, nullptr, &seen), 3u);
    EXPECT_EQ(seen, 506172u);  // each procedure's word and flags, from the top down

    // If a procedure is pushed during a message, the others keep their user words.
    for (int i = 0; i < 100; ++i) FrameHandlerPush(frame, Proc, 0);
    EXPECT_TRUE(FrameHasHandler(frame, Layer<3>));
    s_chain.clear();
    FrameShutdown();
    EXPECT_NE(s_chain.find("1:11 2:11 3:11 "), std::string::npos);
    EXPECT_NE(s_chain.find(":6 "), std::string::npos);
}

TEST_F(FrFrame, GetBroadcastsInTheOrderOfTheirSubscriptions) {
    HFrame frames[5];
    for (int32_t i = 0; i < 5; ++i) frames[i] = Make(i + 1);
    for (int i : {2, 0, 1, 3, 2}) FrameSubscribe(frames[i], 100);
    Log({100});
    FrameBroadcastCode(100);
    EXPECT_EQ(TakeLog(), "3:100=0 1:100=0 2:100=0 4:100=0");
    // During a broadcast, frames that are destroyed or unsubscribe are skipped. A new subscriber only gets later
    // broadcasts, including those that are sent during this broadcast.
    On(1, 100, [&](void* data, void*) {
        if (data) return;
        FrameDestroy(frames[1]);
        FrameUnsubscribe(frames[3], 100);
        FrameSubscribe(frames[4], 100);
        FrameBroadcastCode(100, FrameDataFromValue(1));
    });
    FrameBroadcastCode(100);
    EXPECT_EQ(TakeLog(), "3:100=0 1:100=0 3:100=1 1:100=1 5:100=1");
}

TEST_F(FrFrame, AreSortedInTwoWays) {
    HFrame parent = Make(1), children[4];
    for (int32_t i = 0; i < 4; ++i) children[i] = Make(10 + i, parent, 0, i < 3 ? u"Same" : u"other");
    auto list = [&](FrEnum first, FrEnum next) {
        std::string ids;
        for (HFrame child = FrameEnumChild(parent, first); child; child = FrameEnumChild(parent, next, child))
            ids += std::to_string(FrameGetId(child) - 10);
        return ids;
    };
    FrameSetSortKey(children[0], 5);
    FrameSetSortKey(children[3], -1);
    FrameSetSortKey(children[2], 5);
    EXPECT_EQ(list(FrEnum::kFirst, FrEnum::kNext), "0123");
    EXPECT_EQ(list(FrEnum::kFirstBySortKey, FrEnum::kNextBySortKey), "3102");
    EXPECT_EQ(list(FrEnum::kLastBySortKey, FrEnum::kPreviousBySortKey), "2013");
    FrameReorder(children[0], kFrBefore, 0);
    FrameReorder(children[2], kFrAfter, 0);
    FrameReorder(children[1], kFrBefore, children[0]);
    EXPECT_EQ(list(FrEnum::kFirst, FrEnum::kNext), "2310");
    EXPECT_EQ(list(FrEnum::kFirstBySortKey, FrEnum::kNextBySortKey), "3102");

    EXPECT_EQ(FrFindChildByName(parent, StrHashIW(u"OTHER")), children[3]);
    EXPECT_EQ(FrFindChildByName(parent, StrHashIW(u"same")), children[0]);
    FrameDestroy(children[0]);
    EXPECT_EQ(FrFindChildByName(parent, StrHashIW(u"same")), 0u);  // only the first child was registered under the name
    HFrame twin = Make(11, parent);
    EXPECT_EQ(FrameGetChild(parent, 11), children[1]);
    FrameDestroy(children[1]);
    EXPECT_EQ(FrameGetChild(parent, 11), twin);
    EXPECT_TRUE(FrameContains(parent, twin) && FrameContains(twin, twin) && !FrameContains(twin, parent));
}

TEST_F(FrFrame, ComeToTheFrontBelowTheTooltip) {
    auto order = [] {
        std::string ids;
        for (FrameRecord* frame : IFrameListTopLevelsBackToFront()) ids += std::to_string(frame->childId) + ' ';
        return ids;
    };
    HFrame windows[3];
    Log({kFrActivated});
    for (int32_t i = 0; i < 3; ++i) windows[i] = Make(i + 1, 0, kFrTopLevel);
    HFrame button = Make(9, windows[0]);
    Make(kFrTooltipId, 0, kFrTopLevel);
    EXPECT_EQ(order(), "1 2 3 -1 ");
    TakeLog();
    FrameActivate(button);
    EXPECT_EQ(order(), "2 3 1 -1 ");
    EXPECT_EQ(TakeLog(), "-1:2=0 1:2=1");
    Make(kFrFollowerId, 0, kFrTopLevel);
    EXPECT_EQ(order(), "2 3 1 -2 -1 ");
    FrameDestroy(FrameGetChild(kFrRoot, kFrTooltipId));
    FrameDestroy(FrameGetChild(kFrRoot, kFrFollowerId));
    TakeLog();
    FrameDestroy(windows[0]);
    EXPECT_EQ(TakeLog(), "1:2=0 3:2=1");

    // FrameActivate tells frame 3 that it is no longer in front. At this moment, frame 3 destroys the frame that
    // replaces it.
    On(3, kFrActivated, [&](void*, void*) { FrameDestroy(windows[1]); });
    FrameActivate(windows[1]);
    EXPECT_EQ(order(), "3 ");
}

TEST_F(FrFrame, HaveTimersThatRunOutOnce) {
    HFrame frame = Make(1), other = Make(2);
    Log({kFrTimer});
    std::string ids;
    On(1, kFrTimer, [&](void* data, void*) {
        const auto& timer = FrameData<FrTimer>(data);
        ids += std::to_string(timer.id) + '@' + std::to_string(std::lround(timer.seconds * 1000)) + ' ';
        if (timer.id == 3) FrameSetTimer(frame, 3, 0);
        if (timer.id == 4) FrameKillTimer(frame, 1);
        if (timer.id == 5) FrameSetTimer(other, 1, 0);  // this timer was about to run out
    });
    FrameSetTimer(frame, 1, 0.1f);
    FrameSetTimer(frame, 1, 0.1f);
    FrameSetTimer(frame, 2, 0.15f);
    auto step = [&](uint32_t ms) {
        ids.clear();
        Step(ms);
        return ids;
    };
    EXPECT_EQ(step(99), "");
    EXPECT_EQ(step(50), "1@149 1@149 ");
    EXPECT_EQ(step(1), "2@150 ");
    FrameSetTimer(frame, 3, 0);
    EXPECT_EQ(step(10), "3@10 ");  // set again during its message, the timer waits for the next step
    FrameSetTimer(frame, 1, 0);
    FrameSetTimer(frame, 4, 0);
    EXPECT_EQ(step(20), "4@20 3@20 ");
    TakeLog();
    FrameKillAllTimers(frame);
    FrameSetTimer(other, 1, 0);
    FrameSetTimer(frame, 5, 0);
    EXPECT_EQ(step(10), "5@10 ");
    EXPECT_EQ(TakeLog(), "1:49");
    step(10);
    EXPECT_EQ(TakeLog(), "2:49 2:49");
    EXPECT_EXIT(FrameSetTimer(frame, 1, -1), ::testing::ExitedWithCode(1), "");
}

TEST_F(FrFrame, GetSmoothedFrameTimes) {
    Make(1);
    FrameSubscribe(FrameGetChild(kFrRoot, 1), kFrTick);
    float time = 0;
    On(1, kFrTick, [&](void* data, void*) { time = FrameData<FrUpdate>(data).smoothedTime; });
    const struct {
        uint32_t ms;
        float expected;
    } steps[] = {{16, 0.0251875f}, {16, 0.0226992f}, {300, 0.2718633f}, {16, 0.0242065f}, {0, 0.0201549f}};
    for (const auto& step : steps) {
        Step(step.ms);
        EXPECT_NEAR(time, step.expected, 1e-6f) << step.ms;
    }
}

TEST_F(FrFrame, KnowHowLongNothingWasDrawn) {
    HFrame frame = Make(1);
    FrameSubscribe(frame, kFrPreDraw);
    float seconds = 0;
    int draws = 0;
    On(1, kFrPreDraw, [&](void* data, void*) {
        seconds = FrameData<float>(data);
        ++draws;
    });
    Event(EvtType::kWindowSize, EvtWindowSize{0, 0});
    for (int i = 0; i < 200; ++i) Step(500);
    EXPECT_EQ(draws, 0);
    Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
    Forget();
    Step();
    EXPECT_EQ(seconds, 60);
    EXPECT_EQ(Recorded<GrCmdClear>().size(), 1u);
    Step();
    EXPECT_LT(seconds, 1);
}

TEST_F(FrFrame, HaveTitlesInThePlayersLanguage) {
    TextFiles files;
    files.Put(0, {{5, u"Inventory"}, {6, u"Key I"}});
    files.Put(1, {{kTextsPerFile + 5, u"Inventar"}, {kTextsPerFile + 6, u"Taste I"}});
    constexpr uint32_t kGerman = 3;
    TextCacheSetFiles(kGerman, TextFiles::kFirstFile + 1, 1);
    constexpr uint32_t kTitleLayer = 3;
    Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
    HFrame window = Make(1);
    FrameSetRect(window, {0, 0}, {100, 100});
    std::u16string drawn;
    On(1, kFrPaint, [&](void* data, void*) {
        if (FrameData<FrPaint>(data).Wants(kTitleLayer)) drawn = FrameGetTitle(window);
    });
    auto wait = [&](const char16_t* title) {
        files.Wait([&] { return !StrCmpW(FrameGetTitle(window), title); });
        Step();
        return drawn;
    };
    FrameSetTitle(window, TextEncodeId(6));  // the second title replaces this one, even if its own text arrives first
    FrameSetTitle(window, TextEncodeId(5));
    FrameSetShortcutText(window, TextEncodeId(6));
    EXPECT_EQ(wait(u"Inventory"), u"Inventory");
    TextSetLanguage(kGerman);
    FrameSetLanguage(kGerman, kFrLanguageKeepsFonts);
    EXPECT_EQ(wait(u"Inventar"), u"Inventar");
    EXPECT_EQ(std::u16string(FrameGetShortcutText(window)), u"Key I");
    FrameSetTitle(window, TextEncodeId(2000));
    FrameDestroy(window);  // while its title is being loaded
}

}  // namespace
