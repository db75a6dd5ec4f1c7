#include <gtest/gtest.h>

#include "Client/SlotTable.h"
#include "test/Client/GameWorld.h"

namespace {

TEST(Slots, FreedSlotsAreReused) {
    struct Record {
        uint32_t slot;
    };
    SlotTable<Record> table;
    for (uint32_t slot : {1, 2}) {
        EXPECT_TRUE(table.HasRoom(2));
        EXPECT_EQ(table.AddAndNumber({}, &Record::slot).slot, slot);
    }
    EXPECT_FALSE(table.HasRoom(2));
    table.EraseForReuse(1);
    EXPECT_TRUE(table.HasRoom(2));
    EXPECT_EQ(table.AddAndNumber({}, &Record::slot).slot, 1u);
    EXPECT_FALSE(table.HasRoom(2));
}

constexpr UiEventCode<int> kNumber{0x1FFFFFF0};

TEST(Notices, AListenerMayBeDestroyedDuringANotice) {
    auto first = std::make_unique<NoticeListener>(), second = std::make_unique<NoticeListener>();
    std::string calls;
    first->Listen(kNumber, [&, name = std::string(40, 'a')] {
        first.reset();
        second.reset();
        calls += name[0];
    });
    second->Listen(kNumber, [&] { calls += 'b'; });
    Heard third(kNumber);
    FrameBroadcast(kNumber, 7);
    FrameBroadcast(kNumber, 8);
    EXPECT_EQ(calls, "a");
    EXPECT_EQ(third.records, (std::vector{7, 8}));
}

TEST(Services, StartAndEndMoreThanOnceWithoutAWindow) {
    for (int round = 0; round < 2; ++round) {
        GameWorld world;
        const uint32_t start = TimeGetMs();
        EXPECT_TRUE(world.Tell(Message(GameMessages::kServerTime).U32(1000)));
        world.Pass(250);
        EXPECT_EQ(TimeGetMs() - start, 250u);
        ServiceResetMapState();
    }
}

}  // namespace
