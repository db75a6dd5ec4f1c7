#include <gtest/gtest.h>

#include "test/Net/Msg/EchoChannel.h"
#include "test/Net/Msg/MsgPeer.h"

namespace {

using namespace MsgTable;

class MsgConnTest : public ::testing::Test {
protected:
    static void SetUpTestSuite() { RegisterEchoChannel(kPeerChannel); }
    static void TearDownTestSuite() { MsgChannelUnregister(kPeerChannel); }

    MsgPeer peer;
};

TEST_F(MsgConnTest, AgreesOnAKeyAsServersDo) {
    ASSERT_EQ(peer.packets.size(), 1u);
    EXPECT_EQ(
        ToHex(peer.packets[0]),
        "0042f37bef025307c329dd315300804991e0fbba2194ee6fb3d15bd4cab6f6d8722b43b3d9d023c8c366d2b6668ff7a856d87f855"
        "517801c8a68d5e69fc89b91d808");
    peer.Connect();
    EXPECT_EQ(peer.results, std::vector<uint32_t>{0});

    // With a record full of zeros, the packet shows the keystream.
    alignas(4) uint8_t record[4 + 4 + 40] = {7};
    MsgConnSend(peer.conn, record);
    MsgConnFlushPending(peer.conn);
    EXPECT_EQ(ToHex(peer.packets.at(0)), "dd872e5b05ea9497");
}

TEST_F(MsgConnTest, ReadsEveryKindOfFieldHoweverTheBytesArrive) {
    const std::vector<uint8_t> stream = FromHex(
        "0700 05000000 0300 610062006300"
        "0100"
        "0700 ffffffff 0000"
        "0800 34 7856 0102030405060708 000102030405060708090a0b0c0d0e0f10111213"
        "0900 0200 0100000002000000 0400 09080706 0000 05"
        "0900 0000 0000 0200 11112222 05"
        "0a00 01 02 0900 0300 610062006300 0a00 0000"
        "0a00 02 00"
        "0b00 0102030405060708 0102030405060708090a0b0c 01020304"
        "0100");
    peer.Connect();
    for (size_t chunk = 1; chunk <= stream.size(); ++chunk) {
        std::vector<uint8_t> bytes = peer.Encipher(stream);
        for (std::span<const uint8_t> rest = bytes; !rest.empty(); rest = rest.subspan(std::min(chunk, rest.size())))
            ASSERT_TRUE(peer.Deliver(rest.first(std::min(chunk, rest.size()))));
        ASSERT_EQ(ToHex(peer.Read()), ToHex(stream)) << "in chunks of " << chunk;
    }
}

TEST_F(MsgConnTest, HandlesAMessageAsSoonAsItsLastByteIsThere) {
    peer.Connect();
    peer.Deliver(peer.Encipher(FromHex("0700 05000000 0000")));
    EXPECT_EQ(ToHex(peer.Read()), "0700050000000000");
}

TEST_F(MsgConnTest, TakesTheKeyReplyInPieces) {
    std::vector<uint8_t> bytes = FromHex(kPeerKeyReply);
    std::vector<uint8_t> message = peer.Encipher(FromHex("0100"));
    bytes.insert(bytes.end(), message.begin(), message.end());
    peer.packets.clear();
    for (size_t size : {1, 10, 13}) {
        ASSERT_TRUE(peer.Deliver(std::span(bytes).first(size)));
        bytes.erase(bytes.begin(), bytes.begin() + size);
    }
    EXPECT_EQ(ToHex(peer.Read()), "0100");
    EXPECT_EQ(peer.results, std::vector<uint32_t>{0});
}

TEST_F(MsgConnTest, TurnsDownAnythingButAKeyReply) {
    const struct {
        const char* answer;
        std::vector<uint32_t> told;
    } cases[] = {
        {"0006 01000000", {}},  // what only clients send
        {"0306 01000000", {}},
        {"0115 404142434445464748494a4b4c4d4e4f505152", {}},
        {"0117 404142434445464748494a4b4c4d4e4f5051525354", {}},
        {"0205 070000", {}},
        {"0206 07000000", {7}},
        {"0208 07000000 ffff", {7}},
        {"0206 00000000", {}},  // invalid: the result 0 means success, not a refusal
    };
    for (const auto& [answer, told] : cases) {
        MsgPeer refused;
        EXPECT_FALSE(refused.Deliver(FromHex(answer))) << answer;
        EXPECT_FALSE(refused.Deliver(FromHex(kPeerKeyReply))) << answer;
        EXPECT_EQ(refused.results, told) << answer;
    }
    peer.accepts = false;
    EXPECT_FALSE(peer.Deliver(FromHex(kPeerKeyReply)));
}

TEST_F(MsgConnTest, SendsNothingWithoutAKeyToTrust) {
    peer.packets.clear();
    MsgKeyParams newer = MsgServerKeyParams(), keyless = newer;
    newer.version = 2;
    keyless.serverPublic = {};
    auto callback = [](UserWord, uint32_t) { return true; };
    for (const MsgKeyParams& key : {newer, keyless})
        EXPECT_EQ(MsgConnOpen(reinterpret_cast<ExeSocket*>(this), kPeerChannel, callback, kPeerSeed, key), nullptr);
    EXPECT_EQ(MsgConnOpen(reinterpret_cast<ExeSocket*>(this), 77, callback, kPeerSeed), nullptr);  // no such channel
    EXPECT_TRUE(peer.packets.empty());
}

TEST_F(MsgConnTest, BrokenMessageEndsReceiving) {
    const char* const cases[] = {
        "0200",                // there is no such message
        "6000",                // an id beyond the table
        "0700 05000000 1400",  // 20 characters and no room for the terminator
        "0900 1100",           // more elements than the list holds
        "0a00 01 41",          // more repeats than allowed
        "1400",                // the handler returns false
    };
    for (const char* message : cases) {
        MsgPeer another;
        another.Connect();
        EXPECT_FALSE(another.Deliver(another.Encipher(FromHex(message)))) << message;
        EXPECT_FALSE(another.Deliver(another.Encipher(FromHex("0100")))) << message;
        EXPECT_EQ(ToHex(another.Read()), "") << message;
    }
}

TEST(MsgTable, LimitsHoldAlsoInsideGroupsAndRecords) {
    struct Pair {
        uint32_t first, second;
    };
    using Small = Below<3, U8>;
    static uint32_t s_heard;
    static constexpr MsgRecvDef kRow =
        R<1, [](const Pair&, const auto&) { ++s_heard; }, Struct<Pair, U8, Small>, Repeat<3, U8, Small>>;
    const struct {
        uint32_t record[10];  // the id, the pair, the number of groups, the groups
        uint32_t heard;
    } cases[] = {
        {{1, 9, 2, 2, 9, 2, 9, 2, 9, 9}, 1},
        {{1, 9, 3, 0}, 0},
        {{1, 0, 0, 2, 9, 2, 9, 3}, 0},
    };
    for (const auto& [record, heard] : cases) {
        s_heard = 0;
        EXPECT_TRUE(kRow.handler(reinterpret_cast<const uint8_t*>(record), 0));
        EXPECT_EQ(s_heard, heard) << record[2];
    }
}

using Sends =
    SendTable<S<1>, S<7, U32, Str<20>>, S<8, U8, U16, FixedBytes<8>, Digest>, S<9, U32s<16>, Bytes<4>, U16s<2>, U8>>;

TEST_F(MsgConnTest, SendsWhatTheTableSays) {
    MsgSend<Sends, 1>(peer.conn);  // too early: dropped
    peer.Connect();
    uint8_t bytes[20] = {1, 2, 3, 4, 5, 6, 7, 8};
    uint32_t numbers[] = {1, 2};
    MsgSend<Sends, 1>(peer.conn);
    MsgSend<Sends, 7>(peer.conn, 5, u"a name of 24 characters.");
    MsgSend<Sends, 8>(peer.conn, 0x1234, 0x5678, std::span(bytes).first<8>(), bytes);
    MsgSend<Sends, 9>(peer.conn, numbers, std::span(bytes).first(1), std::span<uint16_t>(), 0);
    EXPECT_EQ(ToHex(peer.Read()),
              ToHex(FromHex("0100"
                            "0700 05000000 1300 61002000 6e0061006d006500 2000 6f006600 2000 32003400 "
                            "2000 630068006100720061006300"
                            "0800 34 7856 0102030405060708 0102030405060708000000000000000000000000"
                            "0900 0200 0100000002000000 0100 01 0000 00")));
    EXPECT_EXIT((MsgSend<Sends, 9>(peer.conn, std::vector<uint32_t>(17), bytes, std::span<uint16_t>(), 0)),
                ::testing::ExitedWithCode(1), "");
}

TEST_F(MsgConnTest, RecordOfAnotherSizeIsFatal) {
    peer.Connect();
    alignas(4) uint8_t record[4 + 4 + 40 + 4] = {7};
    EXPECT_EXIT(MsgConnSend(peer.conn, record), ::testing::ExitedWithCode(1), "MsgDefErr: 7");
    record[0] = 2;  // there is no such message
    EXPECT_EXIT(MsgConnSend(peer.conn, record), ::testing::ExitedWithCode(1), "");
}

TEST_F(MsgConnTest, FullPacketLeavesAtOnce) {
    peer.Connect();
    for (int i = 0; i < 729; ++i) MsgSend<Sends, 1>(peer.conn);
    EXPECT_TRUE(peer.packets.empty());
    MsgSend<Sends, 1>(peer.conn);
    ASSERT_EQ(peer.packets.size(), 1u);
    EXPECT_EQ(peer.packets[0].size(), 1460u);
    MsgSend<Sends, 1>(peer.conn);
    EXPECT_EQ(peer.Read().size(), 1462u);
}

}  // namespace
