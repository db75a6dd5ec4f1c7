#include <gtest/gtest.h>

#include "Net/Msg/MsgChannel.h"

namespace {

using List = std::vector<uint32_t>;
bool Accept(const uint8_t*, UserWord) { return true; }

TEST(MsgChannel, RecordHasRoomForAllThatAListAllows) {
    const struct {
        List fields;
        uint32_t size;
    } cases[] = {
        {{7}, 4},
        {{7, 0x404, 0x1417}, 48},
        {{7, 0x104, 0x10, 0x12, 0x3, 0x1005, 0x1409}, 4 + 4 + 4 + 8 + 12 + 16 + 20},
        {{7, 0x102b, 0x6, 0x404}, 4 + 4 + 64 + 4},
        {{7, 0x104, 0x400c, 0x404, 0x104}, 4 + 4 + 4 + 64 * 8},
        {{7, 0x80017}, 4 + 4096},
    };
    for (const auto& [fields, size] : cases) EXPECT_EQ(MsgDefUnpackedSize(MsgParseFields(fields, 4096)), size);
}

TEST(MsgChannel, ListThatBreaksARuleIsFatal) {
    const List cases[] = {
        {},
        {7, 0x4},            // a number of no bytes
        {7, 0x504},          // a number of five bytes
        {7, 0x5},            // an empty block
        {7, 0x20105},        // a block above the limit
        {7, 0x102b},         // a count without its list
        {7, 0x102b, 0x404},  //
        {7, 0x6},            // a list without its count
        {7, 0x812b, 0x6},    // a list above the limit
        {7, 0x1517},         // a text with an odd limit
        {7, 0x10217},        // a text above the limit
        {7, 0x1407},         // characters of one byte
        {7, 0x400c},         // a repetition without fields to repeat
        {7, 0xc, 0x404},     // zero repetitions
        {7, 0x810c, 0x404},  // too many repetitions
        {7, 0x40c, 0x404, 0x40c, 0x404},
        {7, 0xd},
    };
    for (const List& fields : cases)
        EXPECT_EXIT(MsgParseFields(fields, 512), ::testing::ExitedWithCode(1), "") << fields.back();
}

TEST(MsgChannel, ModulesShareAChannelButNoMessage) {
    static const List kText = {0, 0x80017}, kOne = {1}, kTwo = {2}, kNine = {9}, kLarge = {10, 0x100005, 0x100005, 0x5};
    MsgChannelRegister(5, std::array{MsgFieldList(kOne)}, std::array{MsgRecvDef{kText, Accept}});
    MsgChannelRegister(5, std::array{MsgFieldList(kNine)}, std::array{MsgRecvDef{kOne, Accept}});
    EXPECT_EXIT(MsgChannelRegister(5, std::array{MsgFieldList(kNine)}, {}), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(MsgChannelRegister(5, {}, std::array{MsgRecvDef{kOne, Accept}}), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(MsgChannelRegister(5, {}, std::array{MsgRecvDef{kTwo, nullptr}}), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(MsgChannelRegister(5, std::array{MsgFieldList(kText)}, {}), ::testing::ExitedWithCode(1), "");

    auto channel = MsgChannelOpen(5);
    EXPECT_EQ(channel->largestReceived, 4100u);
    EXPECT_EQ(MsgChannelGetRecvDef(*channel, 9), nullptr);
    EXPECT_EQ(MsgChannelGetRecvDef(*channel, 1)->list.size(), 1u);
    EXPECT_EXIT(MsgChannelGetSendDef(*channel, 2), ::testing::ExitedWithCode(1), "");
    EXPECT_EXIT(MsgChannelRegister(5, std::array{MsgFieldList(kTwo)}, {}), ::testing::ExitedWithCode(1), "");

    MsgChannelUnregister(5);
    EXPECT_EQ(MsgChannelOpen(5), nullptr);
    EXPECT_EQ(MsgChannelGetSendDef(*channel, 9).recordSize, 4u);  // the channel stays valid while it is open
    MsgChannelRegister(5, std::array{MsgFieldList(kNine)}, {});
    MsgChannelUnregister(5);
}

}  // namespace
