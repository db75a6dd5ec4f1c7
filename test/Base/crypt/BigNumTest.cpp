#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "Base/crypt/BigNum.h"

namespace {

BigNum FromHex(std::string_view text) {
    std::vector<uint8_t> bytes;
    for (size_t end = text.size(); end > 0; end -= std::min<size_t>(end, 2)) {
        size_t first = end < 2 ? 0 : end - 2;
        bytes.push_back(uint8_t(std::stoul(std::string(text.substr(first, end - first)), nullptr, 16)));
    }
    return BigNumInitBytes(bytes);
}

std::string ToHex(const BigNum& n) {
    std::string text;
    for (uint32_t i = n.digits.Count(); i-- > 0;) {
        char digit[9];
        snprintf(digit, sizeof digit, text.empty() ? "%x" : "%08x", n.digits[i]);
        text += digit;
    }
    return text.empty() ? "0" : text;
}

TEST(BigNum, KeepsItsDigitsTrimmed) {
    const uint8_t bytes[] = {1, 2, 3, 4, 5, 0, 0, 0, 0};
    BigNum n = BigNumInitBytes(bytes);
    EXPECT_EQ(ToHex(n), "504030201");
    EXPECT_EQ(BigNumGetBytes(n).Count(), 8u);
    EXPECT_EQ(BigNumGetBytes(BigNumInitBytes({bytes + 5, 4})).Count(), 0u);
    EXPECT_EQ(ToHex(BigNumSetBitRange(30, 4)), "3c0000000");
    EXPECT_EQ(ToHex(BigNumShiftLeft(n, 31)), "28201810080000000");
    EXPECT_EQ(ToHex(BigNumShiftRight(n, 31)), "a");
}

TEST(BigNum, Divides) {
    struct {
        const char *dividend, *divisor, *quotient, *remainder;
    } cases[] = {
        {"7", "7", "1", "0"},
        {"6", "7", "0", "6"},
        {"10000000000000000", "ffffffff", "100000001", "1"},
        {"ffffffffffffffffffffffff", "ffffffffffffffff", "100000000", "ffffffff"},
        // Here, the division's first estimate of a digit is too large.
        {"7fffffff800000010000000000000000", "800000008000000200000005", "fffffffd", "80000000800000010000000f"},
    };
    for (const auto& [dividend, divisor, quotient, remainder] : cases) {
        BigNumDivision result = BigNumDivMod(FromHex(dividend), FromHex(divisor));
        EXPECT_EQ(ToHex(result.quotient), quotient) << dividend;
        EXPECT_EQ(ToHex(result.remainder), remainder) << dividend;
    }
    EXPECT_EXIT(BigNumDivMod(FromHex("1"), {}), ::testing::ExitedWithCode(1), "");
}

TEST(BigNum, RaisesToAPower) {
    const char* base =
        "3fd4235992edcf451a1afe878b33e968617959ce3f1f65a8de5271007814e8a2"
        "5f2dd97f1cfb10f62827688de6a16a3b0d464138a62332553fc1ea36f17fd374";
    struct {
        const char *base, *exponent, *modulus, *expected;
    } cases[] = {
        {"4", "d", "1f1", "1bd"},
        {"4", "0", "1f1", "1"},
        {base,
         "9e30691c238642ea126a1e48cc11d357c30d8b7628dbd25e63b229f1c4069545"
         "de11cc9dea959c212e9c82b1478c281d687c966c377b9aa2bb2edb20035b7399",
         "c6a5387777330bdbd7210dff076ce2ef87b0b125ec1d7da0a6eb8c9ebd69fe29"
         "d76d4330f1446beab0c11fdecb91ce375bc8fbbcbde5c0994164d8399f767c45",
         "709fe2834ffa472c67a892f64184f8228a262ea5f22458fe3d5ad7cea434cec0"
         "6e9e3ca92b6a7d089cd1774a597d2fd579c59d9653aa933d15beb132f1b3a1c0"},
        {base, "10001",
         "ffffffffffffffffffffffffffffffffffffffffffffffffffffffff359eeefb"
         "015c33b2df1461aaf8eb18b90074513021da8978206f5c6671e0c07e9e115e4b",
         "65541ee955fac08c6a0345016e2aa586f892c1532cbaec685f40d8b3e3a8b7bb"
         "5a1441ad27be8e90a5cfdd295eebef21d14ab1d59f7594d0d06d7d31e036408c"},
    };
    for (const auto& [base, exponent, modulus, expected] : cases)
        EXPECT_EQ(ToHex(BigNumModExp(FromHex(base), FromHex(exponent), FromHex(modulus))), expected);
}

// Both ends of a connection begin with the same random state, and must draw the same numbers from it.
TEST(BigNum, DrawsTheSameNumbersAsPeers) {
    Array<uint32_t> state{1, 2, 3};
    EXPECT_EQ(ToHex(BigNumRandom(33, state)), "540dc13");
    EXPECT_EQ(ToHex(BigNumRandom(160, state)), "1eb55f4e2c1ade7adf120dd31f338d58b5055531");
    EXPECT_EQ(ToHex(BigNumRandom(64, state)), "3bab5a2f6f580118");
    Array<uint32_t> none;
    BigNumRandom(1, none);
    EXPECT_EQ(none.Count(), 1u);
}

}  // namespace
