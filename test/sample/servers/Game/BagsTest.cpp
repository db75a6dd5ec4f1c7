#include <gtest/gtest.h>

#include "Client/Item/ItCli.h"
#include "sample/servers/Game/Bags.h"
#include "test/Client/LocalGame.h"

namespace {

TEST(Bags, FillAStackBeforeTheyStartAnother) {
    constexpr uint32_t kBackpack = 2, kIron = 4, kLastSlot = 19;  // there are 25 pieces of iron
    LocalGame game(2);
    game.Settle();
    Bags& bags = game.Own().Get<Bags>();
    const uint32_t free = bags.FreeSlots();
    const auto itemIn = [](uint32_t slot) { return ItCliInventoryBagQuery(0)[slot]; };
    game.Own().Ask(Bytes().U16(120).U32(itemIn(kIron)).U32(10).U16(kBackpack).U8(kLastSlot));
    game.Settle();
    EXPECT_EQ(bags.FreeSlots(), free - 1);
    game.Own().Ask(Bytes().U16(117).U32(itemIn(kLastSlot)).U16(kBackpack).U8(kIron));
    EXPECT_EQ(bags.FreeSlots(), free);
    bags.Give(Item::Make("iron", 225));
    EXPECT_EQ(bags.FreeSlots(), free);
    bags.Give(Item::Make("iron"));
    EXPECT_EQ(bags.FreeSlots(), free - 1) << "a stack holds 250";

    while (bags.FreeSlots()) bags.Give(Item::Make("staff"));
    game.Settle();
    game.Own().Ask(Bytes().U16(122).U16(0).U32(0).U32(itemIn(kLastSlot)));
    game.Own().Ask(Bytes().U16(125));
    EXPECT_EQ(bags.FreeSlots(), 1u) << "the staff's iron finds room in full bags";
}

}  // namespace
