#include <gtest/gtest.h>

#include "Base/crypt/BigNum.h"
#include "Net/Client/District.h"
#include "Net/Client/GcCredentials.h"
#include "Net/Client/GcTravel.h"
#include "Net/Client/Vlm.h"
#include "test/Net/Msg/MsgPeer.h"

namespace {

TEST(GcCredentials, ProveThePasswordAsServersExpect) {
    GcDigest digest = GcPasswordDigest(u"PlayerOne", u"abc");
    EXPECT_EQ(ToHex(digest), "7b0e8d91077944fe50355f48b3927d2b7c2a2995");
    EXPECT_EQ(ToHex(GcLoginProof(0x11223344, 0x55667788, digest)), "b711587067bdb139c9a34d785c11173ac37bc3e0");

    std::u16string account(63, 'a'), password(100, 'p');
    EXPECT_EQ(GcPasswordDigest((account + u"tail").c_str(), (password + u"tail").c_str()),
              GcPasswordDigest(account.c_str(), password.c_str()));
}

// A store's key pair: the sample one, even if the program has a publisher's key.
constexpr const char* kModulus =
    "9c6a8203b13194ce0088c39d06db476e0f777bd31839f0e37929c24569acca9f94a91f4266ceda8a22921a0827f2f0d6cf6b"
    "cd7559b57f85cecc804b9cfa2a8cd151fcc429d83c8c12f34f5784377cc25ba0633c0da2fe0ec1470ffd98e1f8a2a7975a1d"
    "9ae52160bf86836f43b6339a74baf9de2220faf9fd77ea81bc0ce2df08bd6902ea6a71088e268a610e6f7089434e12377f21"
    "694b8b9cab49435ab7aa23bba0c4f33a8ddf6611fc6feb0d06e57ac5aeb2862b2a2f83f6eeeee7ed7aa51dfb92aa719ccd9f"
    "178c21362a332e89a1947cbbeba39eed7289dd9afe1985c5fa4c323867ba1d2d17d6c768b765d1a39e69662ab044bd6b6455"
    "5fec134d36e3";
constexpr const char* kPrivateExponent =
    "173c9b640106e49c55e7fb67708552ef3eccf9503ae120b02a67d1bc8e1e655b9fb2203ab51b35cc1fa6a4c76167edef7b91"
    "004cd6aee7eaf0f5e0795b30aef18c87298ddac98cf5223b9325e536790a46a2651b9ecb000321237574af29a2ce47276cf3"
    "c8f71126564d9d69021e273c62eb0403c3fe324ac124f7699e8e2b85cb1eede136ffbf110c4b472585d7d09b2a18f616be49"
    "ef4ec95f6dc44f8756d2278c3cae769050b4c1aa126d633e12f1141d388434f171e2dd80d6658af15fff088df81ebd500b86"
    "7e8b4f8112cdb2b070c66df2a9ee6dd59d04d013e9157c4f5aa9549573f3a84b3920250ec3dcce971b0badc65dfcd5d67082"
    "4839ff92cb01";

std::vector<uint8_t> Unseal(const VlmNumber& sealed) {
    auto number = [](std::span<const uint8_t> bytes) {
        return BigNumInitBytes(std::vector<uint8_t>(bytes.rbegin(), bytes.rend()));
    };
    Array<uint8_t> bytes =
        BigNumGetBytes(BigNumModExp(number(sealed), number(FromHex(kPrivateExponent)), number(FromHex(kModulus))));
    std::vector<uint8_t> block(kVlmSealedSize);
    std::ranges::copy(bytes, block.rbegin());
    std::span<uint8_t> seed = std::span(block).subspan(1, 20), data = std::span(block).subspan(21);
    VlmMgf1(data, seed);
    VlmMgf1(seed, data);
    return block;
}

TEST(Vlm, OnlyTheStoreCanReadTheCard) {
    VlmPublicKey key{.modulus = {}, .exponent = 65537};
    std::ranges::copy(FromHex(kModulus), key.modulus.begin());
    VlmNumber sealed = VlmEncryptText(u"1234567812345678", u"12\u00e9", key);
    EXPECT_NE(sealed, VlmEncryptText(u"1234567812345678", u"12\u00e9", key));
    std::vector<uint8_t> block = Unseal(sealed);
    std::string text =
        "\1"
        "1234567812345678:12\xC3\xA9";
    EXPECT_EQ(block[0], 0);
    // The hash of the label, which is empty.
    EXPECT_EQ(ToHex(std::span(block).subspan(21, 20)), "da39a3ee5e6b4b0d3255bfef95601890afd80709");
    EXPECT_EQ(std::string(block.end() - ptrdiff_t(text.size()), block.end()), text);

    std::vector<uint8_t> message(215);
    VlmOaepEncode(block, std::span(message).first(214));
    EXPECT_EXIT(VlmOaepEncode(block, message), ::testing::ExitedWithCode(1), "");
}

TEST(District, RegionsDecideWhoMeetsWhom) {
    struct Case {
        int32_t a, b;
        bool isCompatible;
    };
    for (auto [a, b, isCompatible] : {Case{3, kGcAnyRegion, true}, Case{5, kGcAnyRegion, false}, Case{5, 5, true},
                                      Case{4, 0, true}, Case{4, 5, false}, Case{7, 0, false}, Case{0, 7, false}})
        EXPECT_EQ(DistrictRegionsCompatible(a, b), isCompatible) << a << " " << b;
    EXPECT_EQ(DistrictLanguageForRegion(2, OsLanguage::kPolish), OsLanguage::kPolish);
    EXPECT_EQ(DistrictLanguageForRegion(2, OsLanguage::kKorean), OsLanguage::kEnglish);
    EXPECT_EQ(DistrictLanguageForRegion(3, OsLanguage::kFrench), OsLanguage::kEnglish);
}

}  // namespace
