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

using namespace GameMessages;

TEST(Flood, EndsWhereAListIsFull) {
    constexpr uint32_t kRoom = 0x10000, kItem = 200;
    InMap world;
    const auto flood = [&](const Bytes& message) {
        Bytes all;
        for (uint32_t i = 0; i < kRoom + 2; ++i) all.Add(message);
        EXPECT_TRUE(world.Tell(all));
    };

    Heard offered(kMarketListChanged);
    flood(Message(kMarketOffer, {kItem, 1, 2, 3}));
    world.Say(kMarketList, {0, 0});
    EXPECT_EQ(offered.records.back().count, kRoom);

    world.Tell(ItemSpec{kItem}.Whole());
    world.Say(kTradeOpened, {2});
    flood(Message(kPartnerItem, {kItem, 1}));
    EXPECT_EQ(TrdCliGetPartnerOffer().items.size(), kRoom);

    flood(Message(kMatch, {7}));
    world.Say(kMatchesComplete);
    EXPECT_EQ(MsCliObserveCount(), kRoom);

    Heard markers(kChCliMapMarkerChanged);
    for (uint32_t id = 1; id < kRoom + 2; ++id) world.Say(kMapMarker, {id});
    EXPECT_EQ(markers.records.size(), kRoom);

    // A text that gets too long is dropped, not cut.
    std::u16string title = u"none";
    NoticeListener listener;
    listener.Listen(kMsBanner, [&](const MsBanner& banner) { title = banner.title; });
    flood(Message(kTextPiece, {u"\x0200"}));
    world.Say(kBannerShown, {1});
    EXPECT_EQ(title, u"");
}

}  // namespace
