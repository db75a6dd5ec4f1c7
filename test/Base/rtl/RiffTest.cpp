#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "Base/rtl/Riff.h"

namespace {

using Bytes = std::basic_string<uint8_t>;

Bytes FromText(const std::string& text) { return {text.begin(), text.end()}; }

Bytes Written(HRiff riff) {
    Array<uint8_t> out;
    RiffWrite(riff, out);
    return {out.begin(), out.end()};
}

std::string Chunk(HRiff riff, uint32_t id) {
    auto data = RiffGetChunk(riff, id);
    if (!data.empty()) RiffReleaseChunk(riff, id);
    return {data.begin(), data.end()};
}

void PutChunk(HRiff riff, uint32_t id, const std::string& text) {
    auto& data = RiffBeginChunk(riff, id);
    for (char c : text) data.Add(uint8_t(c));
    RiffEndChunk(riff, id);
}

const Bytes kTwoChunks =
    FromText(std::string("ffvt\x02"
                         "\x01\0\0\0\x03\0\0\0abc"
                         "\x02\0\0\0\x02\0\0\0de",
                         26));

TEST(Riff, WritesWhatItReads) {
    HRiff made = RiffCreate(2);
    PutChunk(made, 1, "abc");
    PutChunk(made, 3, "");
    PutChunk(made, 2, "de");
    EXPECT_EQ(Written(made), kTwoChunks);
    HandleClose(made);

    HRiff read = RiffOpen(kRiffInPlace | kRiffWritable, kTwoChunks);
    EXPECT_EQ(Written(read), kTwoChunks);
    PutChunk(read, 1, "longer");  // the chunk keeps its position
    EXPECT_EQ(Written(read).substr(5, 14), FromText(std::string("\x01\0\0\0\x06\0\0\0longer", 14)));
    PutChunk(read, 1, "");
    EXPECT_EQ(Chunk(read, 1), "");
    EXPECT_EQ(Chunk(read, 2), "de");
    EXPECT_EQ(Written(read).size(), 15u);
    HandleClose(read);
}

TEST(Riff, DropsChunksThatDontFit) {
    for (uint32_t size : {3u, 0x100u, 0xFFFFFFF8u, 0xFFFFFFFCu, 0xFFFFFFFFu}) {
        Bytes bytes = kTwoChunks;
        std::memcpy(&bytes[20], &size, 4);
        HRiff riff = RiffOpen(0, bytes);
        EXPECT_EQ(Chunk(riff, 1), "abc") << size;
        EXPECT_EQ(Chunk(riff, 2), "") << size;
        HandleClose(riff);
    }
}

TEST(Riff, KnowsItsFilesByTheirHeader) {
    EXPECT_EQ(RiffGetType(FromText("ffvt\x08")), 8u);
    for (const char* text : {"ffvt", "ffvt\x09", "ffvt\xFF", "ffvx\x01", ""})
        EXPECT_EQ(RiffGetType(FromText(text)), 0u);
}

TEST(Riff, ChunkThatIsReadCantBeRewritten) {
    HRiff riff = RiffOpen(kRiffWritable, kTwoChunks);
    RiffGetChunk(riff, 1);
    EXPECT_EXIT(RiffBeginChunk(riff, 1), ::testing::ExitedWithCode(1), "");
    RiffReleaseChunk(riff, 1);
    HandleClose(riff);
}

}  // namespace
