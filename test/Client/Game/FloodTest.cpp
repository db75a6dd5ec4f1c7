// Lists that the server fills entry by entry, without ever stopping.
#include <gtest/gtest.h>

#include "Client/Char/ChCliProgress.h"
#include "Client/Item/ItCliNotices.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Client/Trade/TrdCli.h"
#include "test/Client/InMap.h"
#include "test/Client/Item/ItemMessages.h"

namespace {

TEST(Flood, EndsWhereAListIsFull) {
    constexpr uint32_t kRoom = 0x10000, kItem = 200;
    InMap world;
    const auto flood = [&](const Bytes& message) {
        Bytes all;
        for (uint32_t i = 0; i < kRoom + 2; ++i) all.Add(message);
        EXPECT_TRUE(world.Tell(all));
    };

    Heard offered(kMarketListChanged);
    flood(Message(345, {kItem, 1, 2, 3}));
    world.Say(346, {0, 0});
    EXPECT_EQ(offered.records.back().count, kRoom);

    world.Tell(ItemSpec{kItem}.Whole());
    world.Say(5, {2});
    flood(Message(4, {kItem, 1}));
    EXPECT_EQ(TrdCliGetPartnerOffer().items.size(), kRoom);

    flood(Message(411, {7}));
    world.Say(412);
    EXPECT_EQ(MsCliObserveCount(), kRoom);

    Heard markers(kChCliMapMarkerChanged);
    for (uint32_t id = 1; id < kRoom + 2; ++id) world.Say(141, {id});
    EXPECT_EQ(markers.records.size(), kRoom);

    // A text that gets too long is dropped, not cut.
    std::u16string title = u"none";
    NoticeListener listener;
    listener.Listen(kMsBanner, [&](const MsBanner& banner) { title = banner.title; });
    flood(Message(429, {u"\x0200"}));
    world.Say(381, {1});
    EXPECT_EQ(title, u"");
}

}  // namespace
