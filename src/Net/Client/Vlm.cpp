#include "Net/Client/Vlm.h"

#include <algorithm>

#include "Base/crypt/BigNum.h"
#include "Base/crypt/Cpt.h"
#include "Base/rtl/Str.h"
#include "Net/Msg/MsgEntropy.h"

namespace {

constexpr size_t kHashSize = 20;
constexpr size_t kOverhead = 2 + 2 * kHashSize;  // a 0, the seed, the label's hash, and a 1 before the message

BigNum FromBytes(std::span<const uint8_t> highestFirst) {
    Array<uint8_t> bytes;
    bytes.Append(highestFirst);
    std::ranges::reverse(bytes);
    return BigNumInitBytes({bytes.Data(), bytes.Count()});
}

}  // namespace

std::array<uint8_t, 20> VlmSha1(std::span<const uint8_t> data) {
    std::array<uint8_t, 20> bytes;
    uint8_t* to = bytes.data();
    for (uint32_t word : CptHashBuffer(data.data(), data.size()))
        for (int shift = 24; shift >= 0; shift -= 8) *to++ = uint8_t(word >> shift);
    return bytes;
}

void VlmMgf1(std::span<const uint8_t> seed, std::span<uint8_t> target) {
    Array<uint8_t> input;
    input.Append(seed);
    input.SetCount(input.Count() + 4);
    for (uint32_t counter = 0; !target.empty(); ++counter) {
        for (uint32_t i = 0; i < 4; ++i) input[input.Count() - 1 - i] = uint8_t(counter >> 8 * i);  // big-endian
        auto mask = VlmSha1({input.Data(), input.Count()});
        auto block = target.first(std::min(target.size(), mask.size()));
        for (size_t i = 0; i < block.size(); ++i) block[i] ^= mask[i];
        target = target.subspan(block.size());
    }
}

void VlmOaepEncode(std::span<uint8_t> out, std::span<const uint8_t> message) {
    EdCheck(message.size() + kOverhead <= out.size());
    std::ranges::fill(out, 0);
    std::span<uint8_t> seed = out.subspan(1, kHashSize), block = out.subspan(1 + kHashSize);
    MsgEntropyGather(seed);
    std::ranges::copy(VlmSha1({}), block.begin());  // the hash of the label, which is empty
    std::span<uint8_t> end = block.last(message.size() + 1);
    end[0] = 1;
    std::ranges::copy(message, end.begin() + 1);
    VlmMgf1(seed, block);
    VlmMgf1(block, seed);
}

VlmNumber VlmEncryptText(const char16_t* text1, const char16_t* text2, const VlmPublicKey& key) {
    char16_t text[kVlmSealedSize];
    StrPrintfW(text, std::size(text), u"%s:%s", text1, text2);
    char narrow[3 * kVlmSealedSize];
    size_t size = StrToUtf8(narrow, text, sizeof narrow);

    VlmNumber padded;
    VlmOaepEncode(padded, {reinterpret_cast<const uint8_t*>(narrow), size});
    BigNum sealed = BigNumModExp(FromBytes(padded), BigNumInitU32(key.exponent), FromBytes(key.modulus));
    Array<uint8_t> bytes = BigNumGetBytes(sealed);
    VlmNumber out{};
    std::ranges::copy(bytes, out.rbegin());  // `bytes` has the lowest byte first
    return out;
}
