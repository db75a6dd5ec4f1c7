#include <gtest/gtest.h>

#include "Net/Client/CharMsg.h"
#include "test/Net/Msg/MsgPeer.h"

namespace {

class GameMsg : public ::testing::Test {
protected:
    static void SetUpTestSuite() { GameMsgRegister(); }
    static void TearDownTestSuite() { MsgChannelUnregister(kGameChannel); }
    GameMsg() {
        server.Connect();
        GcSetGameConn(server.conn);
    }
    ~GameMsg() override { GcSetGameConn(nullptr); }

    void ExpectSent(const char* bytes) { EXPECT_EQ(ToHex(server.Read()), ToHex(FromHex(bytes))); }

    MsgPeer server{kGameChannel};
};

TEST_F(GameMsg, ListsAreCutWhereTheServerExpectsIt) {
    std::vector<uint32_t> numbers(12, 1);
    CharMsgSend<96>(5, numbers);
    ExpectSent("6000 05000000 0800 01000000 01000000 01000000 01000000 01000000 01000000 01000000 01000000");
    EXPECT_EXIT(CharMsgSend<56>(5, 0, numbers), ::testing::ExitedWithCode(1), "");
}

TEST_F(GameMsg, CompassPointsTravelAsHalfWords) {
    CharMsgPoint points[] = {{-1, 2}, {0x1234, -32768}};
    CharMsgSend47(3, points);
    ExpectSent("2f00 03000000 0200 ffff0200 34120080");
}

TEST_F(GameMsg, DealNamesCountsOnlyWhenItHasSome) {
    uint32_t items[] = {7, 8}, counts[] = {5, 0x101};
    CharMsgSend78(1, {.money = 100, .items = items}, {.items = std::span(items).first(1)});
    ExpectSent("4e00 01 64000000 0200 07000000 08000000 00000000 0100 07000000");
    CharMsgSend78(1, {.money = 100, .items = items, .counts = counts}, {.items = items});
    ExpectSent("5100 01 64000000 0200 07000000 08000000 0200 0501 00000000 0200 07000000 08000000 0200 0101");
}

TEST_F(GameMsg, NumbersThatWouldSwellATableAreIgnored) {
    g_gameMsgDropped = 0;
    EXPECT_TRUE(server.Deliver(server.Encipher(FromHex("5800 ffffff7f 0000  5a00 00000100  5a00 ffff0000"))));
    EXPECT_EQ(g_gameMsgDropped, 1u);
    EXPECT_TRUE(
        server.Deliver(server.Encipher(FromHex("3b00 05000000 0300 32000000 ff000000 ff000000"
                                               "3b00 05000000 0300 33000000 01000000 01000000"))));
    EXPECT_EQ(g_gameMsgDropped, 2u);
}

}  // namespace
