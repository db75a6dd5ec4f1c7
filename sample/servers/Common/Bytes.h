// The bytes that the stand-in servers send. Every message is put together by hand here: with the client's own tables on
// both sides, nobody would notice a mistake in them.
//
//     connection.Send(Bytes().U8(sequence).U8(5).U16(20).U32(fileId));
#pragma once

#include <bit>
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class Bytes {
public:
    // Numbers are little-endian.
    Bytes& U8(uint32_t value) { return Number(value, 1); }
    Bytes& U16(uint32_t value) { return Number(value, 2); }
    Bytes& U32(uint32_t value) { return Number(value, 4); }
    Bytes& U64(uint64_t value) { return Number(value, 8); }
    Bytes& Float(float value) { return U32(std::bit_cast<uint32_t>(value)); }
    Bytes& Zeros(size_t count) {
        while (count--) U8(0);
        return *this;
    }
    Bytes& Add(std::span<const uint8_t> bytes) {
        for (uint8_t byte : bytes) U8(byte);
        return *this;
    }
    Bytes& Text(std::u16string_view text) {  // only the characters, without a count
        for (char16_t c : text) U16(c);
        return *this;
    }
    // These functions add the number of elements first, as in most messages to the game's clients.
    Bytes& CountedText(std::u16string_view text) { return U16(uint32_t(text.size())).Text(text); }
    Bytes& CountedBytes(std::span<const uint8_t> bytes) { return U16(uint32_t(bytes.size())).Add(bytes); }

    size_t Size() const { return m_bytes.size(); }
    std::string ToString() const { return {m_bytes.begin(), m_bytes.end()}; }
    operator std::span<const uint8_t>() const { return m_bytes; }

private:
    Bytes& Number(uint64_t value, int size) {
        for (; size--; value >>= 8) m_bytes.push_back(uint8_t(value));
        return *this;
    }

    std::vector<uint8_t> m_bytes;
};
