// Unsigned integers of any size, for the key agreement and for encrypting texts with a public key.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

struct BigNum {
    Array<uint32_t> digits = Array<uint32_t>(64);  // none at first; from the lowest up; the highest is never 0
};

BigNum BigNumInitU32(uint32_t value);
BigNum BigNumInitBytes(std::span<const uint8_t> bytes);    // little-endian, like all numbers here
BigNum BigNumSetBitRange(uint32_t first, uint32_t count);  // the number that has these bits set
Array<uint8_t> BigNumGetBytes(const BigNum& n);            // four bytes for each digit

int BigNumCompare(const BigNum& a, const BigNum& b);  // -1, 0 or 1

BigNum BigNumShiftLeft(const BigNum& n, uint32_t shift);  // by up to 31 bits
BigNum BigNumShiftRight(const BigNum& n, uint32_t shift);
BigNum BigNumMul(const BigNum& a, const BigNum& b);
struct BigNumDivision {
    BigNum quotient;
    BigNum remainder;
};
BigNumDivision BigNumDivMod(const BigNum& dividend, const BigNum& divisor);
BigNum BigNumMod(const BigNum& n, const BigNum& modulus);
BigNum BigNumModExp(const BigNum& base, const BigNum& exponent, const BigNum& modulus);

// Returns a random number of up to `bits` bits, and changes `state`. The number depends only on `state`, so anyone who
// knows the state can compute it.
BigNum BigNumRandom(uint32_t bits, Array<uint32_t>& state);
