#include "Engine/Text/TextRecord.h"

#include <cstring>
#include <vector>

#include "Base/crypt/Cpt.h"
#include "Base/rtl/BitStream.h"
#include "Base/rtl/ByteCursor.h"

std::u16string TextRecordDecode(std::span<const uint8_t> record, uint64_t key) {
    TextRecordHeader header;
    EdCheck(ByteCursorTake(record, header));
    if (record.empty()) return {};
    std::vector<uint8_t> deciphered;
    if (key) {
        uint8_t keyBytes[sizeof key];
        memcpy(keyBytes, &key, sizeof key);
        deciphered.resize(record.size());
        CptRc4(CptKeyDerive(keyBytes)).Apply(record, deciphered.data());
        record = deciphered;
    }

    std::u16string text;
    if (header.base == 0 && header.bits == 16 && record.size() % 2 == 0) {
        text.resize(record.size() / 2);
        memcpy(text.data(), record.data(), record.size());
        return text.substr(0, text.find(u'\0'));
    }
    BitReader reader;
    BitReaderInit(reader, record);
    for (size_t left = record.size() * 8 / header.bits; left--;) {
        uint32_t symbol = BitReaderRead(reader, header.bits);
        if (symbol == 0) break;
        text += symbol < kTextFirstBaseSymbol ? kTextSymbols[symbol - 1]
                                              : char16_t(header.base + symbol - kTextFirstBaseSymbol);
    }
    return text;
}
