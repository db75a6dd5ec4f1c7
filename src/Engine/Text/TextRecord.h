// The records of string files. Each begins with this header. Its text is either UTF-16 (`bits` is 16, `base` 0), or
// packed into symbols of `bits` bits, lowest bit first, ending with symbol 0. Symbols 1 to 31 stand for the characters
// of kTextSymbols, those from 32 on for the characters from `base` on. The text of a secret record is encrypted.
#pragma once

#include <span>
#include <string>

#include "Base/rtl/Types.h"

struct TextRecordHeader {
    uint16_t size;  // the size of the whole record
    uint16_t base;
    uint8_t bits;
    uint8_t reserved;
};
static_assert(sizeof(TextRecordHeader) == 6);

constexpr char16_t kTextSymbols[] = u" \n!\"#%&'()+,-./0123456789:;<=>?";
constexpr uint32_t kTextFirstBaseSymbol = 32;
static_assert(std::size(kTextSymbols) == kTextFirstBaseSymbol);  // 31 symbols, and the 0 that ends the string

std::u16string TextRecordDecode(std::span<const uint8_t> record, uint64_t key);
