#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <string>

#include "Base/crypt/Cpt.h"

namespace {

std::span<const uint8_t> Bytes(std::string_view text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

TEST(Cpt, HashesAsPublished) {
    struct {
        std::string message;
        CptDigest digest;
    } cases[] = {
        {"", {0xDA39A3EE, 0x5E6B4B0D, 0x3255BFEF, 0x95601890, 0xAFD80709}},
        {"abc", {0xA9993E36, 0x4706816A, 0xBA3E2571, 0x7850C26C, 0x9CD0D89D}},
        {"abcdbcdecdefdefgefghfghighijhijkijkljklmklmnlmnomnopnopq",  // long enough to need a second block
         {0x84983E44, 0x1C3BD26E, 0xBAAE4AA1, 0xF95129E5, 0xE54670F1}},
        {std::string(1'000'000, 'a'), {0x34AA973C, 0xD4C4DAA4, 0xF61EEB2B, 0xDBAD2731, 0x6534016F}},
    };
    for (const auto& [message, digest] : cases) {
        EXPECT_EQ(CptHashBuffer(message.data(), message.size()), digest) << message.substr(0, 60);
        for (size_t cut : {size_t(1), size_t(55), size_t(64), message.size()}) {
            if (cut > message.size()) continue;
            EXPECT_EQ(CptHash({{message.data(), cut}, {message.data() + cut, message.size() - cut}}), digest) << cut;
        }
    }
}

TEST(Cpt, EnciphersAcrossCalls) {
    const uint8_t expected[] = {0xBB, 0xF3, 0x16, 0xE8, 0xD9, 0x40, 0xAF, 0x0A, 0xD3};
    HCryptKey key = CptKeyCreate(Bytes("Key"));
    Array<uint8_t> first, second;
    CptKeyProcess(key, first, Bytes("Plain"));
    CptKeyProcess(key, second, Bytes("text"));
    HandleClose(key);
    first.Append(second.Data(), second.Count());
    EXPECT_TRUE(std::ranges::equal(first, expected));
}

// Content is encrypted with derived keys, so the derivation must never change.
TEST(Cpt, DerivesTheSameKeysAsEver) {
    struct {
        std::string_view bytes;
        CptDigest expected;
    } cases[] = {
        {"12345678", {0x40E1C33E, 0xEC078B10, 0xD11BA80D, 0xC4346950, 0x813FFEBD}},
        {"12345678123456781234",
         // The key is the same, because a short text is repeated until it has 20 bytes.
         {0x40E1C33E, 0xEC078B10, 0xD11BA80D, 0xC4346950, 0x813FFEBD}},
        {"1234567812345678123456789", {0x278E6B11, 0x14ABB86C, 0xEFFB0871, 0x82BAF7E7, 0x37343332}},
    };
    for (const auto& [bytes, expected] : cases)
        EXPECT_EQ(std::bit_cast<CptDigest>(CptKeyDerive(Bytes(bytes))), expected) << bytes;
}

}  // namespace
