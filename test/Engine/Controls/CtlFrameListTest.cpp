#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "test/Engine/Controls/ControlTest.h"

namespace {

class CtlLists : public ControlTest {
protected:
    HFrame MakeList(uint32_t style = 0, FrameProc proc = CtlFrameListProc) {
        return Make(proc, style, {100, 100, 200, 180});
    }
    // Adds an item that is 10 wide and as high as its number.
    void Add(HFrame list, int32_t id, UserWord number, uint32_t style = 0) {
        CtlFrameListAddItem(list, {style, id, Item, number});
    }
    static std::string Ids(HFrame list) {
        std::string ids;
        for (CtlListItem item = CtlFrameListEnumItem(list, {kCtlListFirst}); item.frame;
             item = CtlFrameListEnumItem(list, {kCtlListAfter, item.id}))
            ids += std::to_string(item.id) + ' ';
        return ids;
    }
    static bool IsAfter(HFrame a, HFrame b) { return FrameGetUserData(a) > FrameGetUserData(b); }

private:
    static UserWord Item(const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrCreate) FrameSetUserData(msg.frame, FrameData<UserWord>(data));
        if (msg.code == kFrMeasure) *FrameData<FrMeasure>(data).wanted = {10, float(FrameGetUserData(msg.frame))};
        return FrameDefaultProc(msg, data, result);
    }
};

TEST_F(CtlLists, StackTheirItems) {
    const struct {
        uint32_t style;
        bool hidesSecond;
        float y[3];
        Vec2 wanted;
    } cases[] = {{0, false, {70, 50, 20}, {200, 60}},
                 {kCtlListFitsWidth, true, {70, 0, 40}, {10, 40}},
                 {kCtlListKeepsHidden, true, {70, 50, 20}, {200, 60}}};
    for (const auto& c : cases) {
        HFrame list = MakeList(c.style);
        for (int i = 0; i < 3; ++i) Add(list, i, UserWord(10 * (i + 1)));
        if (c.hidesSecond) CtlFrameListShowItem(list, {1, false});
        Step();
        for (int i = 0; i < 3; ++i) {
            if (i == 1 && c.hidesSecond) continue;
            const FrRect rect = CtlFrameListGetItemRect(list, i);
            EXPECT_EQ(rect, (FrRect{100, 100 + c.y[i], 200, 110 + c.y[i] + 10.f * float(i)})) << c.style << i;
        }
        EXPECT_EQ(FrameMeasure(list, {200, 0}), c.wanted);
        FrameDestroy(list);
    }
}

TEST_F(CtlLists, KeepTheirItemsSorted) {
    HFrame list = MakeList();
    EXPECT_EQ(CtlFrameListEnumItem(list, {kCtlListFirst}).frame, 0u);
    CtlFrameListSetCompare(list, IsAfter);
    const UserWord numbers[] = {5, 3, 5, 1, 1};
    for (int i = 0; i < 5; ++i) Add(list, i, numbers[i]);
    EXPECT_EQ(Ids(list), "4 3 1 0 2 ");
    FrameSetUserData(CtlFrameListGetItem(list, 4), 4);
    CtlFrameListSortItem(list, 4);
    EXPECT_EQ(Ids(list), "3 1 4 0 2 ");
    FrameSetUserData(CtlFrameListGetItem(list, 2), 0);
    CtlFrameListSortItem(list, 2);
    EXPECT_EQ(Ids(list), "2 3 1 4 0 ");

    CtlFrameListSetCompare(list, nullptr);
    CtlFrameListMoveItem(list, {0, {kCtlListFirst}});
    CtlFrameListMoveItem(list, {2, {kCtlListLast}});
    CtlFrameListMoveItem(list, {3, {kCtlListAfter, 1}});
    CtlFrameListMoveItem(list, {4, {kCtlListBefore, 0}});
    EXPECT_EQ(Ids(list), "4 0 1 3 2 ");
    CtlFrameListSetCompare(list, IsAfter);
    EXPECT_EQ(Ids(list), "2 3 1 4 0 ");
}

TEST_F(CtlLists, SelectOneItem) {
    HFrame list = MakeList(kCtlListMovesSelection | kCtlListSelectsFirst, CtlFrameListSelectProc);
    for (int i = 0; i < 4; ++i) CtlFrameListAddItem(list, {0, i, CtlTextSelectableProc});
    CtlFrameListShowItem(list, {2, false});
    EXPECT_EQ(TakeNotices(), "7:8");
    CtlFrameListSelect(list, 1);
    CtlFrameListSelect(list, 1);
    EXPECT_EQ(TakeNotices(), "7:7 7:8=1");
    CtlFrameListRemoveItem(list, 1);
    EXPECT_EQ(TakeNotices(), "7:7=1 7:8=3");
    CtlFrameListShowItem(list, {3, false});
    EXPECT_EQ(TakeNotices(), "7:7=3 7:8");

    CtlFrameListShowItem(list, {3, true});
    FrameNotifyParent(CtlFrameListGetItem(list, 3), kCtlSelectableWantsSelect);
    EXPECT_EQ(TakeNotices(), "7:7 7:8=3");
    FrameNotifyParent(CtlFrameListGetItem(list, 3), kCtlSelectableActivated);
    EXPECT_EQ(TakeNotices(), "7:6");
    EXPECT_TRUE(CtlTextSelectableIsSelected(CtlFrameListGetItem(list, 3)));
    CtlFrameListClear(list);
    EXPECT_EQ(TakeNotices(), "7:7=3");
    EXPECT_FALSE(CtlFrameListGetSelection(list).isSome);
    EXPECT_TRUE(CtlFrameListIsEmpty(list));
}

TEST_F(CtlLists, LoseTheSelectionWithItsItem) {
    HFrame list = MakeList(0, CtlFrameListSelectProc);
    for (int i = 0; i < 2; ++i) CtlFrameListAddItem(list, {0, i, CtlTextSelectableProc});
    CtlFrameListSelect(list, 0);
    CtlFrameListRemoveItem(list, 0);
    EXPECT_EQ(TakeNotices(), "7:8 7:7");
}

}  // namespace
