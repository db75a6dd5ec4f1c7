#include <gtest/gtest.h>

#include <algorithm>
#include <string_view>
#include <vector>

#include "Base/compress/CmpHuff.h"
#include "Base/compress/CmpIo.h"
#include "Base/rtl/Crc.h"
#include "Base/rtl/Random.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes FromHex(std::string_view text) {
    Bytes data;
    for (size_t i = 0; i < text.size(); i += 2)
        data.push_back(uint8_t(std::stoul(std::string(text.substr(i, 2)), 0, 16)));
    return data;
}

Bytes Pack(const Bytes& data, const Bytes& reference = {}) {
    Bytes packed(data.size());
    packed.resize(CmpCompress(packed, data, reference));
    return packed;
}

// Data as in typical files: a few new bytes, and many repetitions of earlier ones, near or far.
Bytes MakeData(uint32_t size, uint32_t seed) {
    RandomPm random;
    RandomSeed(random, seed);
    Bytes data;
    while (data.size() < size) {
        data.push_back(uint8_t(RandomNextRange(random, 0, 40)));
        if (RandomNextRange(random, 0, 3) == 0) continue;
        uint32_t distance = RandomNextRange(random, 1, std::min(uint32_t(data.size()), 60'000u));
        for (uint32_t left = RandomNextRange(random, 1, 30); left; --left) data.push_back(data[data.size() - distance]);
    }
    data.resize(size);
    return data;
}

// A later version of the same file: bytes changed, inserted and removed.
Bytes Edit(Bytes data) {
    for (size_t at = 1000; at + 2000 < data.size(); at += 5000) {
        data[at] ^= 1;
        data.insert(data.begin() + at + 500, 20, 'x');
        data.erase(data.begin() + at + 900, data.begin() + at + 930);
    }
    return data;
}

TEST(Cmp, UnpacksWhatItHasPacked) {
    Bytes large = MakeData(300'000, 1);
    Bytes random(5000);
    for (uint8_t& byte : random) byte = uint8_t(RandomGetU32());
    struct {
        const char* name;
        Bytes data;
        Bytes reference;
        size_t packedSize;  // the upper limit
    } cases[] = {
        {"nothing", {}, {}, 0},
        {"too short to shrink", Bytes(7, 'a'), {}, 7},
        {"a run", Bytes(1000, 'a'), {}, 36},
        {"noise", random, {}, 5000},
        {"several blocks", large, {}, 120'000},
        {"a new version", Edit(large), large, 3000},
        {"a reference of another size", Bytes(1000, 'a'), Bytes(2001, 'a'), 36},
    };
    for (const auto& [name, data, reference, packedSize] : cases) {
        Bytes packed = Pack(data, reference);
        EXPECT_LE(packed.size(), packedSize) << name;
        Bytes result(data.size());
        EXPECT_TRUE(CmpDecompress(result, packed, reference)) << name;
        EXPECT_EQ(result, data) << name;
    }
}

// Detects any change in how the encoder chooses matches, ends blocks and assigns codes.
TEST(Cmp, PacksTheSameBytesAsEver) {
    EXPECT_EQ(Pack(Bytes(1000, 'a')),
              FromHex("061d010210421ae44208218408218410218410428410d200104208210c0048840000cf83"));

    Bytes data = MakeData(300'000, 1);
    Bytes packed = Pack(data);
    EXPECT_EQ(CrcCompute(0, packed.data(), packed.size()), 3501773085);
    packed = Pack(Edit(data), data);
    EXPECT_EQ(CrcCompute(0, packed.data(), packed.size()), 2899992116);
}

TEST(Cmp, ReadsWhatOtherEncodersMayWrite) {
    Bytes pairs;
    for (int i = 0; i < 25; ++i) pairs.insert(pairs.end(), {'a', 'b'});
    struct {
        const char* name;
        const char* packed;
        Bytes expected;
    } cases[] = {
        {"matches from length 1", "06120100082184d021841042841042080ef00021104208a144082184091a0180000000e0", pairs},
        {"more codes than a table can have", "006400028410427f1042082100000089", Bytes(40, 0)},
        {"a match that reaches the first byte", "06010102082184d0218410428410420821b4c103841042080090082100000819",
         Bytes(40, 'a')},
    };
    for (const auto& [name, packed, expected] : cases) {
        Bytes result(expected.size());
        EXPECT_TRUE(CmpDecompress(result, FromHex(packed))) << name;
        EXPECT_EQ(result, expected) << name;
    }
}

TEST(Cmp, RefusesCorruptData) {
    Bytes data = MakeData(5000, 2);
    Bytes withReference = Pack(Edit(data), data);
    struct {
        const char* name;
        Bytes packed;
        size_t size;
    } cases[] = {
        {"larger than its contents", Bytes(20), 10},
        {"an unknown method", Bytes(20, 0x20), 40},
        {"a match before the first byte", FromHex("06010102082184d0218410428410420821b4c103841042080090082100004223"),
         40},
        {"the reference is missing", withReference, data.size()},
    };
    for (const auto& [name, packed, size] : cases) {
        Bytes result(size);
        EXPECT_FALSE(CmpDecompress(result, packed)) << name;
    }
}

TEST(Cmp, SurvivesDamagedData) {
    Bytes data = MakeData(6000, 3);
    Bytes versions[] = {Pack(data), Pack(Edit(data), data)};
    RandomPm random;
    RandomSeed(random, 4);
    for (int i = 0; i < 1000; ++i) {
        Bytes packed = versions[i % 2];
        uint32_t reach = uint32_t(i % 3 ? 60 : packed.size());  // most changes hit the code tables at the start
        for (int changes = i % 5; changes >= 0; --changes)
            packed[RandomNextRange(random, 0, reach - 1)] = uint8_t(RandomNext(random));
        if (i % 7 == 0) packed.resize(RandomNextRange(random, 0, uint32_t(packed.size())));
        Bytes result(data.size());
        CmpDecompress(result, packed, data);
    }
}

TEST(Cmp, KeepsCodesWithinThirtyOneBits) {
    std::vector<uint32_t> frequencies = {1, 1};  // Fibonacci numbers: each code is one bit longer than the next
    while (frequencies.size() < 40) frequencies.push_back(frequencies.end()[-1] + frequencies.end()[-2]);
    Bytes stream(1000);
    CmpWriter writer(stream);
    CmpEncoder encoder(frequencies, writer);
    for (uint32_t symbol = 0; symbol < frequencies.size(); ++symbol) encoder.Write(writer, symbol);
    writer.Finish();

    CmpReader reader(stream);
    CmpDecoder decoder(reader);
    for (uint32_t symbol = 0; symbol < frequencies.size(); ++symbol) EXPECT_EQ(decoder.Read(reader), symbol);
}

}  // namespace
