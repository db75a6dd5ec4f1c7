#include "Base/crypt/BigNum.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "Base/crypt/CptShared.h"

namespace {

BigNum WithDigits(uint32_t count) {
    BigNum n;
    n.digits.SetCount(count);
    return n;
}

BigNum& Trim(BigNum& n) {
    uint32_t count = n.digits.Count();
    while (count && !n.digits[count - 1]) --count;
    n.digits.SetCount(count);
    return n;
}

}  // namespace

BigNum BigNumInitU32(uint32_t value) { return BigNumInitBytes({reinterpret_cast<uint8_t*>(&value), sizeof value}); }

BigNum BigNumInitBytes(std::span<const uint8_t> bytes) {
    BigNum n = WithDigits(uint32_t(bytes.size() + 3) / 4);
    if (!bytes.empty()) memcpy(n.digits.Data(), bytes.data(), bytes.size());
    return Trim(n);
}

BigNum BigNumSetBitRange(uint32_t first, uint32_t count) {
    BigNum n = WithDigits((first + count + 31) / 32);
    for (uint32_t bit = first; bit < first + count; ++bit) n.digits[bit / 32] |= 1u << bit % 32;
    return Trim(n);
}

Array<uint8_t> BigNumGetBytes(const BigNum& n) {
    Array<uint8_t> bytes;
    bytes.Append(reinterpret_cast<const uint8_t*>(n.digits.Data()), 4 * n.digits.Count());
    return bytes;
}

int BigNumCompare(const BigNum& a, const BigNum& b) {
    if (a.digits.Count() != b.digits.Count()) return a.digits.Count() < b.digits.Count() ? -1 : 1;
    for (uint32_t i = a.digits.Count(); i-- > 0;) {
        if (a.digits[i] != b.digits[i]) return a.digits[i] < b.digits[i] ? -1 : 1;
    }
    return 0;
}

BigNum BigNumShiftLeft(const BigNum& n, uint32_t shift) {
    EdCheck(shift < 32);
    BigNum result = WithDigits(n.digits.Count() + 1);
    uint64_t carry = 0;
    for (uint32_t i = 0; i < n.digits.Count(); ++i) {
        carry |= uint64_t(n.digits[i]) << shift;
        result.digits[i] = uint32_t(carry);
        carry >>= 32;
    }
    result.digits.Last() = uint32_t(carry);
    return Trim(result);
}

BigNum BigNumShiftRight(const BigNum& n, uint32_t shift) {
    EdCheck(shift < 32);
    BigNum result = n;
    for (uint32_t i = 0; i < n.digits.Count(); ++i) {
        uint64_t above = i + 1 < n.digits.Count() ? n.digits[i + 1] : 0;
        result.digits[i] = uint32_t((above << 32 | n.digits[i]) >> shift);
    }
    return Trim(result);
}

BigNum BigNumMul(const BigNum& a, const BigNum& b) {
    BigNum result = WithDigits(a.digits.Count() + b.digits.Count());
    uint32_t* row = result.digits.Data();
    for (uint32_t digit : a.digits) {
        uint64_t carry = 0;
        uint32_t* out = row++;
        for (uint32_t other : b.digits) {
            carry += uint64_t(digit) * other + *out;
            *out++ = uint32_t(carry);
            carry >>= 32;
        }
        *out = uint32_t(carry);
    }
    return Trim(result);
}

BigNumDivision BigNumDivMod(const BigNum& dividend, const BigNum& divisor) {
    EdCheck(!divisor.digits.IsEmpty());
    if (BigNumCompare(dividend, divisor) < 0) return {{}, dividend};

    // If the divisor's top bit is set, its highest digit gives a good estimate of each digit of the quotient: at most 2
    // too large.
    const uint32_t shift = std::countl_zero(divisor.digits.Last());
    const BigNum by = BigNumShiftLeft(divisor, shift);
    BigNum rest = BigNumShiftLeft(dividend, shift);
    const uint32_t count = by.digits.Count();
    const uint32_t steps = dividend.digits.Count() - count + 1;
    rest.digits.SetCount(dividend.digits.Count() + 1);  // restores the top digit if it was 0
    BigNum quotient = WithDigits(steps);
    for (uint32_t step = steps; step-- > 0;) {
        uint32_t* part = &rest.digits[step];  // one digit longer than the divisor
        uint64_t top = uint64_t(part[count]) << 32 | part[count - 1];
        uint64_t digit = std::min<uint64_t>(top / by.digits.Last(), 0xFFFFFFFF);

        // Subtracts `digit` times the divisor.
        int64_t borrow = 0;
        uint64_t carry = 0;
        for (uint32_t i = 0; i <= count; ++i) {
            if (i < count) carry += digit * by.digits[i];
            borrow += int64_t(part[i]) - int64_t(uint32_t(carry));
            part[i] = uint32_t(borrow);
            borrow >>= 32;
            carry >>= 32;
        }
        while (borrow < 0) {  // the digit was too large: adds the divisor back
            --digit;
            uint64_t sum = 0;
            for (uint32_t i = 0; i <= count; ++i) {
                sum += uint64_t(part[i]) + (i < count ? by.digits[i] : 0);
                part[i] = uint32_t(sum);
                sum >>= 32;
            }
            borrow += int64_t(sum);
        }
        quotient.digits[step] = uint32_t(digit);
    }
    return {Trim(quotient), BigNumShiftRight(Trim(rest), shift)};
}

BigNum BigNumMod(const BigNum& n, const BigNum& modulus) { return BigNumDivMod(n, modulus).remainder; }

BigNum BigNumModExp(const BigNum& base, const BigNum& exponent, const BigNum& modulus) {
    // Handles two bits of the exponent at a time.
    BigNum powers[4] = {{}, BigNumMod(base, modulus)};  // by exponent; the first one isn't used
    for (int i = 2; i < 4; ++i) powers[i] = BigNumMod(BigNumMul(powers[i - 1], powers[1]), modulus);
    BigNum result = BigNumMod(BigNumInitU32(1), modulus);
    for (uint32_t bit = 32 * exponent.digits.Count(); bit > 0; bit -= 2) {
        for (int i = 0; i < 2; ++i) result = BigNumMod(BigNumMul(result, result), modulus);
        uint32_t pair = exponent.digits[(bit - 2) / 32] >> (bit - 2) % 32 & 3;
        if (pair) result = BigNumMod(BigNumMul(result, powers[pair]), modulus);
    }
    return result;
}

BigNum BigNumRandom(uint32_t bits, Array<uint32_t>& state) {
    if (state.IsEmpty()) state.Add(0u);
    BigNum n = WithDigits((bits + 31) / 32);
    for (uint32_t i = 0; i < n.digits.Count(); ++i) {
        uint32_t& word = state[i % state.Count()];
        // Each call changes a word before its first use, because a word of 0 would stay 0.
        if (i < state.Count()) word ^= kBigNumRandomStart;
        uint32_t halves[2];
        // The formula of RandomNext (Random.h), except that 0 isn't replaced.
        for (uint32_t& half : halves) half = word = (word * 48271 + word / 44488) & 0x7FFFFFFF;
        n.digits[i] = (halves[0] & 0xFFFF) | halves[1] << 16;
    }
    // The next call goes on with the next word.
    std::rotate(state.begin(), state.begin() + n.digits.Count() % state.Count(), state.end());
    if (bits % 32) n.digits.Last() &= (1u << bits % 32) - 1;
    return Trim(n);
}
