// Builds files with pointers. A pointer is a 32-bit word that holds the distance from itself to other data.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

class Blob {
public:
    uint32_t Size() const { return uint32_t(bytes.size()); }
    uint32_t Add(uint32_t word) {  // returns where the word is
        for (int shift = 0; shift < 32; shift += 8) bytes += char(word >> shift);
        return Size() - 4;
    }
    void Add(const std::vector<uint32_t>& words) {
        for (uint32_t word : words) Add(word);
    }
    void AddText(const std::string& text) { bytes.append(text.c_str(), text.size() + 1); }  // with the final 0
    void Set(uint32_t at, uint32_t word) {
        for (int i = 0; i < 4; ++i) bytes[at + i] = char(word >> 8 * i);
    }
    // Lets the word at `from` point to what is added next.
    void PointHere(uint32_t from) { Set(from, Size() - from); }
    // Adds a table of pointers to `count` records, which `add` appends. The word at `from` points to the table.
    void PointToNewTable(uint32_t from, size_t count, const std::function<void(size_t)>& add) {
        PointHere(from);
        const uint32_t table = Size();
        bytes.append(4 * count, '\0');
        for (size_t i = 0; i < count; ++i) {
            PointHere(table + 4 * uint32_t(i));
            add(i);
        }
    }

    std::string bytes;
};
