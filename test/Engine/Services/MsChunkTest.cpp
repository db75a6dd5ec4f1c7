#include <gtest/gtest.h>

#include "Engine/Services/MsChunk.h"

namespace {

TEST(MsChunk, RecordsHaveALengthInAllFormsButTheStrippedOne) {
    const struct {
        MsForm form;
        std::vector<uint8_t> bytes;
    } kCases[] = {
        {MsForm::kStripped, {7, 0x34, 0x12, 255}},
        {MsForm::kBloated, {7, 2, 0, 0, 0, 0x34, 0x12, 255, 0, 0, 0, 0}},
    };
    for (const auto& wanted : kCases) {
        Array<uint8_t> bytes;
        MsWriter out(bytes, wanted.form);
        out.Record(7, [&] { out.U16(0x1234); }).EmptyRecord(kMsTagEnd);
        EXPECT_TRUE(std::ranges::equal(bytes, wanted.bytes));

        MsReader in(bytes, wanted.form);
        EXPECT_TRUE(in.ExpectTag(7) && in.U16() == 0x1234 && in.ExpectTag(kMsTagEnd) && in.Rest().empty());
    }
}

TEST(MsChunk, LengthsAndCountsAreComparedWithTheRest) {
    const uint8_t bytes[] = {7, 0xFF, 0xFF, 0xFF, 0xFF, 1, 2, 3};
    ByteCursor cursor = bytes;
    EXPECT_FALSE(MsChunkSkip(MsForm::kBloated, cursor));
    EXPECT_EQ(cursor.size(), 3u);

    MsReader in(bytes);
    EXPECT_TRUE(in.Many<Vec2>(1ull << 61).empty());  // its size in bytes would wrap around to 0
    EXPECT_EQ(in.U8(), 0);
    EXPECT_FALSE(in.Ok());

    MsReader notANumber(ByteCursor{bytes}.subspan(1));
    EXPECT_EQ(notANumber.F32(), 0);
    EXPECT_FALSE(notANumber.Ok());
}

}  // namespace
