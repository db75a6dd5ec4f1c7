#include "Base/rtl/Crc.h"

#include <array>

#include "Base/rtl/EdAssert.h"

namespace {

using Table = std::array<uint32_t, 256>;

constexpr uint32_t kPolynomial = 0xEDB88320;  // the usual one, with its bits reversed

// Table n gives the effect of a byte that is followed by n more, so that eight bytes can be handled in one step.
constexpr std::array<Table, 8> kTables = [] {
    std::array<Table, 8> tables{};
    for (uint32_t i = 0; i < 256; ++i) {
        uint32_t value = i;
        for (int bit = 0; bit < 8; ++bit) value = value >> 1 ^ (value & 1 ? kPolynomial : 0);
        tables[0][i] = value;
    }
    for (int n = 1; n < 8; ++n)
        for (uint32_t i = 0; i < 256; ++i) {
            uint32_t value = tables[n - 1][i];
            tables[n][i] = value >> 8 ^ tables[0][value & 0xFF];
        }
    return tables;
}();

}  // namespace

uint32_t CrcCompute(uint32_t previous, const void* data, size_t size) {
    EdCheck(data || size == 0);
    auto* bytes = static_cast<const uint8_t*>(data);
    uint32_t value = ~previous;
    for (; size >= 8; size -= 8, bytes += 8) {
        uint32_t next = 0;
        // The previous value has four bytes, which affect the first four bytes of the data.
        for (int i = 0; i < 4; ++i) next ^= kTables[7 - i][bytes[i] ^ (value >> 8 * i & 0xFF)];
        for (int i = 4; i < 8; ++i) next ^= kTables[7 - i][bytes[i]];
        value = next;
    }
    for (; size; --size) value = value >> 8 ^ kTables[0][(value ^ *bytes++) & 0xFF];
    return ~value;
}
