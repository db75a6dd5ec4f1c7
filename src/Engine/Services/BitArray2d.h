// A table of 32-bit words, for a few bits about each pair of things. Its rows are called levels. The column stands for
// one thing of the pair, and the level for several others, which share the bits of its words. Levels and columns can be
// added, and are 0 at first.
#pragma once

#include <span>
#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

struct BitArray2d {
    std::vector<std::vector<uint32_t>> levels{1};  // there is always a level 0
};

inline void BitArray2dEnsureColumn(BitArray2d& array, uint32_t column) {
    for (std::vector<uint32_t>& level : array.levels)
        if (level.size() <= column) level.resize(size_t(column) + 1);
}
inline void BitArray2dEnsureLevel(BitArray2d& array, uint32_t level) {
    while (array.levels.size() <= level) array.levels.emplace_back(array.levels[0].size());
}
inline std::span<uint32_t> BitArray2dGetLevel(BitArray2d& array, uint32_t level) {
    EdCheck(level < array.levels.size());
    return array.levels[level];
}
