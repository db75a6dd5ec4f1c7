#include <gtest/gtest.h>

#include "Net/Msg/MsgTable.h"
#include "test/Base/rtl/TestClock.h"
#include "test/Net/Msg/MsgPeer.h"

namespace {

using namespace MsgTable;
using Sends = SendTable<S<1>>;

TEST(MsgFlush, ListSendsWhatWaitsButNotTooOften) {
    TestClock clock;
    MsgChannelRegister(kPeerChannel, Sends::kRows, {});
    MsgFlushList* list = MsgFlushListCreate(0);
    {
        MsgPeer peer;
        peer.Connect();
        MsgConnSetFlushList(peer.conn, list);
        MsgConnSetFlushLimit(peer.conn, 3000, 12);
        EXPECT_GT(MsgFlushListTimeLeft(list), 1e9f);
        for (int i = 0; i < 12; ++i) {
            MsgSend<Sends, 1>(peer.conn);
            MsgSend<Sends, 1>(peer.conn);
            EXPECT_LE(MsgFlushListTimeLeft(list), 0);
            MsgFlushListRun(list);
            TimeOverrideAdvance(100);
        }
        EXPECT_EQ(peer.packets.size(), 12u);

        MsgSend<Sends, 1>(peer.conn);
        MsgFlushListRun(list);
        EXPECT_EQ(peer.packets.size(), 12u);
        TimeOverrideAdvance(3000 - 12 * 100);
        MsgFlushListRun(list);
        EXPECT_EQ(peer.packets.size(), 13u);

        MsgSend<Sends, 1>(peer.conn);
        MsgFlushListRun(list);
        EXPECT_EQ(peer.packets.size(), 13u);
        MsgFlushListRun(list, true);  // as at the end of the program
        EXPECT_EQ(peer.packets.size(), 14u);
        MsgSend<Sends, 1>(peer.conn);
    }
    MsgFlushListRun(list);  // the destroyed connection has left the list
    MsgFlushListDestroy(list);
    MsgChannelUnregister(kPeerChannel);
}

TEST(MsgRate, CoversTheLastFourSeconds) {
    MsgRate rate;
    EXPECT_EQ(rate.Get(100), 0u);
    rate.Add(0xFFFFFFF0, 123'456);  // just before the milliseconds wrap around
    EXPECT_EQ(rate.Get(1024), 0u);  // nothing to compare with
    rate.Add(5120, 500);
    rate.Add(7168, 4'000);
    rate.Add(7600, 6'000);
    EXPECT_EQ(rate.Get(7168), 4882u);
    EXPECT_EQ(rate.Get(11264), 0u);
}

}  // namespace
