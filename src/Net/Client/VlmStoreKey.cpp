// The public half of the store's key. Before you open a store, replace it with the key of your own: the private half of
// this one is public, too, because it is in the tests.
#include "Net/Client/Vlm.h"

namespace {

consteval VlmNumber Number(const char (&hex)[2 * kVlmSealedSize + 1]) {
    auto digit = [](char c) { return c <= '9' ? c - '0' : c - 'a' + 10; };
    VlmNumber bytes{};
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = uint8_t(digit(hex[2 * i]) << 4 | digit(hex[2 * i + 1]));
    return bytes;
}

constexpr VlmPublicKey kStoreKey = {
    .modulus = Number("9c6a8203b13194ce0088c39d06db476e0f777bd31839f0e37929c24569acca9f94a91f4266ceda8a22921a0827f2f0d6"
                      "cf6bcd7559b57f85cecc804b9cfa2a8cd151fcc429d83c8c12f34f5784377cc25ba0633c0da2fe0ec1470ffd98e1f8a2"
                      "a7975a1d9ae52160bf86836f43b6339a74baf9de2220faf9fd77ea81bc0ce2df08bd6902ea6a71088e268a610e6f7089"
                      "434e12377f21694b8b9cab49435ab7aa23bba0c4f33a8ddf6611fc6feb0d06e57ac5aeb2862b2a2f83f6eeeee7ed7aa5"
                      "1dfb92aa719ccd9f178c21362a332e89a1947cbbeba39eed7289dd9afe1985c5fa4c323867ba1d2d17d6c768b765d1a3"
                      "9e69662ab044bd6b64555fec134d36e3"),
    .exponent = 65537,
};

}  // namespace

const VlmPublicKey& VlmGetStoreEncryptionKey() { return kStoreKey; }
