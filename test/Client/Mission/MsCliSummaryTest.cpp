#include <gtest/gtest.h>

#include "Client/Mission/MsCliSummary.h"
#include "test/Net/Msg/MsgPeer.h"

namespace {

const std::string kVersion3 = "030037000500000000007000adde00000102030405060708090a0b0c0d0e0f100164000200";
const std::string kVersion6 = "0600370005000000000070000102030405060708090a0b0c0d0e0f100240000001000000006400020000";

TEST(MsCliSummary, OldSummariesReadLikeNewOnes) {
    bool isOutdated;
    const auto old = MsCliSummaryRead(FromHex(kVersion3), &isOutdated);
    ASSERT_TRUE(old && isOutdated);
    EXPECT_EQ(std::tuple(old->map, old->campaign, old->showsHeadgear, old->items.at(0).dye),
              std::tuple(55u, 2u, true, 2));
    EXPECT_EQ(ToHex(MsCliSummaryWrite(*old)), kVersion6);
    EXPECT_TRUE(MsCliSummaryRead(FromHex(kVersion6), &isOutdated) == old && !isOutdated);
}

TEST(MsCliSummary, FieldsStayWithinTheirBits) {
    const auto bytes = MsCliSummaryWrite({.campaign = 0x13, .level = 33, .isForArena = true, .secondProfession = 10});
    EXPECT_EQ(ToHex(std::span(bytes).subspan(28, 4)), "132a0000");
}

TEST(MsCliSummary, DamagedOrUnknownSummariesAreRefused) {
    for (const std::string& whole : {kVersion3, kVersion6})
        for (size_t size = 0; size < whole.size(); size += 2)
            EXPECT_FALSE(MsCliSummaryRead(FromHex(whole.substr(0, size)))) << size;
    for (auto [at, value] : {std::pair(0, 2), {0, 7}, {32, 6}}) {
        std::vector<uint8_t> bytes = FromHex(kVersion6);
        bytes.resize(80);
        bytes[size_t(at)] = uint8_t(value);
        EXPECT_FALSE(MsCliSummaryRead(bytes)) << at;
    }
}

}  // namespace
