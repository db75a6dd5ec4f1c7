// The records of string files. Each begins with this header; its text is either UTF-16 (16 bits a symbol, base 0), or
// packed: symbols of so many bits each, the lowest bit first, ended by symbol 0. Symbols 1 to 31 stand for the
// characters below, those from 32 on for the characters from the base on. A secret record's text is enciphered.
#pragma once

#include <span>
#include <string>

#include "Base/rtl/Types.h"

struct TextRecordHeader {
    uint16_t size;  // of the whole record
    uint16_t base;
    uint8_t bits;
    uint8_t reserved;
};
static_assert(sizeof(TextRecordHeader) == 6);

constexpr char16_t kTextSymbols[] = u" \n!\"#%&'()+,-./0123456789:;<=>?";
constexpr uint32_t kTextFirstBaseSymbol = 32;
static_assert(std::size(kTextSymbols) == kTextFirstBaseSymbol);  // with its terminator, which takes the place of 0

std::u16string TextRecordDecode(std::span<const uint8_t> record, uint64_t key);
