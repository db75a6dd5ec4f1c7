#include "Base/rtl/Array.h"

uint32_t ArrayGrowCapacity(uint32_t needed, uint32_t capacity, uint32_t& step) {
    if (capacity == 0 || needed >= std::max(2 * capacity, step)) return needed;
    if (needed < step) return std::max(2 * capacity, needed);
    if (needed >= capacity + step) return (needed + step - 1) / step * step;
    if (needed >= 16 * step) step *= 2;
    return capacity + step;
}
