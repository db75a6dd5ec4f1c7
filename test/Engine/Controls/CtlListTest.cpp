#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlRowWindow.h"
#include "Engine/Controls/CtlScroll.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

TEST(RowWindow, ShowsWhatThereIsRoomFor) {
    const struct {
        std::vector<float> heights;
        bool hasHeader;
        float gap, room;
        uint32_t page, lastFirst, end;
    } cases[] = {
        {std::vector<float>(10, 16.f), false, 2, 96, 5, 5, 5},
        {std::vector<float>(5, 16.f), false, 2, 96, 5, 0, 5},
        {std::vector<float>(8, 30.f), false, 0, 200, 6, 2, 6},
        {std::vector<float>(8, 30.f), true, 0, 200, 5, 2, 6},
        {{10, 10, 50, 50}, false, 0, 100, 2, 2, 3},
        {{200, 200}, false, 0, 100, 1, 1, 1},
        {{}, false, 2, 100, 1, 0, 0},
        {{16}, true, 2, 100, 1, 0, 1},
    };
    for (const auto& c : cases) {
        const CtlRowWindow window(c.heights, c.hasHeader, c.gap, c.room);
        EXPECT_EQ(window.LastPageRowCount(), c.page) << c.heights.size();
        EXPECT_EQ(window.LastFirst(), c.lastFirst) << c.heights.size();
        EXPECT_EQ(window.SeenEnd(0), c.end) << c.heights.size();
    }
    const CtlRowWindow window(std::vector<float>(20, 10.f), false, 0, 50);
    EXPECT_EQ(window.FirstToShow(10, 3), 3u);
    EXPECT_EQ(window.FirstToShow(10, 14), 10u);
    EXPECT_EQ(window.FirstToShow(10, 15), 11u);
}

UserWord BarSkinProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == CtlScrollGetSize) CtlScrollGetSize.Answer(result) = {16, 16};
    return FrameDefaultProc(msg, data, result);
}

// A list whose skin gives it margins, and gaps between the items.
UserWord SkinProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) CtlSetBase(data, CtlListProc);
    if (msg.code == CtlListGetMetrics) {
        CtlListGetMetrics.Answer(result) = {BarSkinProc, 4, 2, 4, 2, 2, 2};
        return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

class RowLists : public ControlTest {
protected:
    RowLists() { ExpectTexts(); }
    HFrame MakeList(uint32_t count, uint32_t style = 0, int32_t disabled = -1) {
        HFrame list = Make(SkinProc, style, {100, 100, 300, 200});
        for (uint32_t i = 0; i < count; ++i) {
            const CtlListCellInfo cell[] = {{.text = TextEncodeId(i), .flags = int32_t(i) == disabled, .data = i}};
            CtlListAddRow(list, {cell});
            DeliverText(list, i + 1, u"Row");
        }
        Step();
        TakeNotices();
        return list;
    }
    static bool HasBar(HFrame list) { return FrameIsVisible(FrameGetChild(list, 0)); }
    static int32_t BarPosition(HFrame list) { return CtlScrollGetPosition(FrameGetChild(list, 0)); }
    static int32_t RowAt(HFrame list, Vec2 place) { return CtlListHitTest(list, place).row; }
};

TEST_F(RowLists, PlaceTheirRows) {
    HFrame list = MakeList(10);
    EXPECT_TRUE(HasBar(list));
    EXPECT_EQ(RowAt(list, {50, 82}), 0);
    EXPECT_EQ(RowAt(list, {50, 81}), 1);
    EXPECT_EQ(RowAt(list, {173, 90}), 0);
    EXPECT_EQ(RowAt(list, {174, 90}), -1);
    CtlListSetFirstRow(list, 9);
    EXPECT_EQ(CtlListGetFirstRow(list), 5u);
    EXPECT_EQ(RowAt(list, {50, 82}), 5);

    list = MakeList(5);
    EXPECT_FALSE(HasBar(list));
    EXPECT_EQ(RowAt(list, {193, 90}), 0);
    EXPECT_EQ(RowAt(list, {194, 90}), -1);
    EXPECT_EQ(RowAt(list, {50, 1}), -1);

    list = MakeList(20, kCtlListIsReversed);
    EXPECT_EQ(BarPosition(list), 15);
    EXPECT_EQ(RowAt(list, {50, 10}), 0);
    EXPECT_EQ(RowAt(list, {50, 90}), 4);
    CtlScrollShow(FrameGetChild(list, 0), {12, 13});
    EXPECT_EQ(CtlListGetFirstRow(list), 3u);
}

TEST_F(RowLists, KeepTheirSelectionWhenRowsMove) {
    const CtlListCellInfo cell[] = {{.data = 99}};
    HFrame list = MakeList(5);
    CtlListSelectRow(list, 3);
    CtlListAddRow(list, {cell, 2});
    EXPECT_EQ(CtlListFindRow(list, {0, {.data = 99}}), 2);
    EXPECT_EQ(CtlListGetSelectedRow(list), 4);
    const CtlListRowMove moves[] = {{4, 0}, {3, 0}, {5, 1}, {0, 5}, {1, 5}, {2, 3}};
    for (const CtlListRowMove& move : moves) {
        CtlListMoveRow(list, move);
        EXPECT_EQ(CtlListGetCell(list, {}).data, 3u) << move.from << ' ' << move.to;
    }
    EXPECT_EQ(TakeNotices(), "");

    const struct {
        int32_t disabled, deleted, selected;
        const char* notices;
    } deletions[] = {{4, 5, 3, "7:7=5 7:17=3"}, {-1, 2, 2, "7:7=2 7:17=2"}, {3, 2, 1, "7:7=2 7:17=1"}};
    for (const auto& c : deletions) {
        list = MakeList(6, 0, c.disabled);
        CtlListSelectRow(list, c.deleted);
        CtlListDeleteRow(list, -1);
        EXPECT_EQ(CtlListGetSelectedRow(list), c.selected);
        EXPECT_EQ(TakeNotices(), c.notices);
    }
    FrameDestroy(MakeList(2));
    EXPECT_EQ(TakeNotices(), "7:7=1 7:7");
}

TEST_F(RowLists, FollowKeysMouseAndBar) {
    HFrame list = MakeList(30, kCtlTakesFocus, 0);
    FrameSetFocus(list);
    Key(kKeyDown);
    EXPECT_EQ(CtlListGetSelectedRow(list), 1);
    Key(kKeyUp);
    EXPECT_EQ(CtlListGetSelectedRow(list), 1);
    for (int i = 0; i < 5; ++i) Key(kKeyDown);  // before anything is drawn
    EXPECT_EQ(CtlListGetSelectedRow(list), 6);
    EXPECT_EQ(CtlListGetFirstRow(list), 2u);
    CtlListSetFirstRow(list, 10);
    const HFrame bar = FrameGetChild(list, 0);
    FrameNotifyParent(bar, kCtlScrollPageForward);
    EXPECT_EQ(CtlListGetFirstRow(list), 14u);
    FrameNotifyParent(bar, kCtlScrollPageBack);
    FrameNotifyParent(bar, kCtlScrollPageBack);
    EXPECT_EQ(CtlListGetFirstRow(list), 6u);
    TakeNotices();
    Click(list, {50, 90});
    EXPECT_EQ(TakeNotices(), "7:18 7:17=6 7:8 7:10");

    list = MakeList(3, kCtlListSelectsNothing);
    CtlListSelectRow(list, 1);
    EXPECT_EQ(CtlListGetSelectedRow(list), -1);
}

class DropLists : public RowLists {
protected:
    HFrame MakeFruits(const FrRect& rect = {100, 300, 300, 320}) {
        HFrame list = Make(CtlDropListProc, kCtlTakesFocus, rect);
        uint32_t count = 0;
        for (const char16_t* fruit : {u"Banana", u"Cherry", u"Apple", u"Fig"}) {
            const CtlDropListNewItem item = {TextEncodeId(count), 10 * count};
            if (count == 1)
                CtlDropListAddDisabledItem(list, item);
            else
                CtlDropListAddItem(list, item);
            DeliverText(list, ++count, fruit);
        }
        Step();
        return list;
    }
    // Opens the list, and delivers the texts of its items.
    HFrame Open(HFrame list) {
        Click(list, {10, 10});
        const HFrame popup = FrameGetChild(list, 0);
        for (uint32_t item = 1; popup && item <= CtlDropListGetCount(list); ++item) DeliverText(popup, item, u"Text");
        Step();
        TakeNotices();
        return popup;
    }
};

TEST_F(DropLists, LetThePlayerChoose) {
    HFrame list = MakeFruits();
    EXPECT_EQ(CtlDropListGetSelection(list), -1);
    Click(list, {10, 10});
    EXPECT_EQ(TakeNotices(), "7:8");
    Click(list, {10, 10});
    EXPECT_EQ(TakeNotices(), "7:7");

    HFrame popup = Open(list);
    ASSERT_TRUE(popup);
    EXPECT_EQ(FrameMapPoint(popup, {0, 64}, list).y, 0);  // the popup is right below the list
    Click(popup, {10, 40});                               // a disabled item
    EXPECT_EQ(CtlDropListGetSelection(list), -1);
    popup = Open(list);
    if (!popup) popup = Open(list);
    Click(popup, {10, 24});
    EXPECT_EQ(TakeNotices(), "7:6=2 7:7");
    EXPECT_EQ(CtlDropListGetItemValue(list, 2), 20u);
    EXPECT_FALSE(FrameGetChild(list, 0));

    list = MakeFruits({100, 30, 300, 50});
    EXPECT_EQ(FrameMapPoint(Open(list), {0, 0}, list).y, 20);  // there is no room below
}

TEST_F(DropLists, FindWhatIsTyped) {
    HFrame list = MakeFruits();
    FrameSetFocus(list);
    Key(kKeyDown);
    EXPECT_EQ(CtlDropListGetSelection(list), -1);
    const struct {
        std::vector<uint32_t> keys;
        int32_t selected;
    } cases[] = {{{kKeyUp}, 3},   {{kKeyDown}, 3}, {{kKeyUp, kKeyUp}, 0},   {{kKeyUp}, 0},  {{'A'}, 2},
                 {{'B', 'A'}, 0}, {{'F', 'X'}, 3}, {{kKeyF1, 'A', 'P'}, 2}, {{'C', 'H'}, 2}};
    for (const auto& c : cases) {
        for (uint32_t key : c.keys) Key(key);
        EXPECT_EQ(CtlDropListGetSelection(list), c.selected) << char(c.keys[0]);
        const FrTimer searchEnds = {};
        IFrameMsgSend(IFrameGetRecord(list), kFrTimer, &searchEnds);
    }
    Key(kKeyEnter);
    EXPECT_FALSE(FrameGetChild(list, 0));
}

TEST_F(DropLists, KeepTheChosenItemWhenTheyAreSorted) {
    HFrame list = MakeFruits();
    CtlDropListFindValue(list, 30);
    CtlDropListSetCompare(list,
                          [](const char16_t* a, uint32_t, const char16_t* b, uint32_t) { return StrCmpIW(a, b) > 0; });
    EXPECT_EQ(CtlDropListGetItemText(list, 0), u"Apple");
    EXPECT_EQ(CtlDropListGetItemValue(list, CtlDropListGetSelection(list)), 30u);
    Open(list);
    FrLanguage language = {};
    IFrameMsgSend(IFrameGetRecord(list), kFrLanguageChanged, &language);
    for (auto [item, text] : {std::pair(4u, u"Aigle"), {1u, u"Xylophone"}, {3u, u"Pomme"}, {2u, u"Cerise"}})
        DeliverText(list, item, text);
    EXPECT_EQ(CtlDropListGetItemText(list, 0), u"Aigle");
    EXPECT_EQ(CtlDropListGetItemValue(list, CtlDropListGetSelection(list)), 30u);
    EXPECT_EQ(CtlListGetSelectedRow(FrameGetChild(list, 0)), CtlDropListGetSelection(list));
}

TEST_F(DropLists, OpenWhereTheChosenItemIs) {
    HFrame list = Make(CtlDropListProc, 0, {100, 300, 300, 320});
    for (uint32_t i = 0; i < 200; ++i) CtlDropListAddItem(list, {TextEncodeId(i), i});
    CtlDropListSetMaxHeight(list, 100);
    CtlDropListSelect(list, 150);
    const HFrame popup = Open(list);
    const uint32_t first = CtlListGetFirstRow(popup);
    EXPECT_LE(first, 150u);
    EXPECT_GT(first, 140u);
}

}  // namespace
