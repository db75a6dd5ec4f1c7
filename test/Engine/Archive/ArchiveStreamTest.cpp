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

// Returns a hundred bytes that can be packed into `size` bytes.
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
        EXPECT_EQ(stored->tailRecordsLength, c.tail);
        EXPECT_EQ(Unpacked(*stored), contents);
    }
}

TEST(ArchiveStream, ReadsTheRecordsBehindTheContents) {
    struct {
        const char* what;
        std::string tail;
        std::string contents;
    } cases[] = {
        {"no records", "", "body"},
        {"an unknown record that may be skipped", {"\x06\0\x34\x12??", 6}, "body"},
        {"not packed", {"\x08\0\x01\x80\0\0\0\0", 8}, "body"},
        {"packed to the same size", {"\x08\0\x01\x80\x04\0\0\0", 8}, "body"},
        {"packed to more", {"\x08\0\x01\x80\x02\0\0\0", 8}, "corrupt"},
        {"an unknown record that must not be skipped", {"\x08\0\x02\x80\0\0\0\0", 8}, "corrupt"},
        {"the wrong size for its type", {"\x0C\0\x01\x80\0\0\0\0\0\0\0\0", 12}, "corrupt"},
        {"past the end", {"\x0A\0\x34\x12??", 6}, "corrupt"},
        {"too short", {"\0\0\x34\x12", 4}, "corrupt"},
        {"cut", {"\x08\0", 2}, "corrupt"},
    };
    for (const auto& [what, tail, contents] : cases) {
        std::string bytes = "body" + tail;
        ExeFileRef<ExeFileBuffer> stored = ExeFileBuffer::CreateCopy(bytes.data(), uint32_t(bytes.size()));
        stored->tailRecordsLength = uint32_t(tail.size());
        EXPECT_EQ(Unpacked(*stored), contents) << what;
    }
}
