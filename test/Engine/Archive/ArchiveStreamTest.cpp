#include <gtest/gtest.h>

#include <string>

#include "Base/compress/CmpIo.h"
#include "Base/rtl/Random.h"
#include "Engine/Archive/ArchiveStream.h"

namespace {

std::string Unpacked(ExeFileBuffer& stored) {
    ExeFileRef<ExeFileBuffer> contents = ArchiveUnpackStream(stored);
    if (contents->hasFailed) return "corrupt";
    return {reinterpret_cast<char*>(contents->Data()), contents->length};
}

// A hundred bytes that pack to `size`.
std::string FindContents(uint32_t size) {
    RandomPm random;
    RandomSeed(random, 1);
    for (;;) {
        std::string contents(100, 0);
        uint32_t kinds = RandomNextRange(random, 2, 100);
        for (char& c : contents) c = char(RandomNext(random) % kinds);
        uint8_t packed[100];
        std::span<const uint8_t> bytes(reinterpret_cast<const uint8_t*>(contents.data()), contents.size());
        if (CmpCompress(packed, bytes) == size) return contents;
    }
}

}  // namespace

TEST(ArchiveStream, IsPackedWhenThatSavesSpace) {
    struct Case {
        uint32_t packed;
        uint32_t stored;
        uint32_t tail;
    };
    for (Case c : {Case{60, 68, 8}, Case{88, 96, 8}, Case{92, 100, 8}, Case{96, 100, 0}}) {
        std::string contents = FindContents(c.packed);
        ExeFileRef<ExeFileBuffer> stored = ArchivePackStream(contents.data(), 100);
        EXPECT_EQ(stored->length, c.stored);
        EXPECT_EQ(stored->tailLength, c.tail);
        EXPECT_EQ(Unpacked(*stored), contents);
    }
}
