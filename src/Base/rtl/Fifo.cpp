#include "Base/rtl/Fifo.h"

#include <algorithm>

uint32_t FifoGrowCapacity(uint32_t needed, uint32_t capacity, uint32_t& step) {
    // The first elements, or many at once, get exactly the room that they need.
    if (capacity == 0 || needed >= std::max(2 * capacity, step)) return needed;
    if (step == 0) {
        if (needed < 32) return 2 * capacity;
        step = 32;
    }
    if (needed <= capacity + step) return capacity + step;
    return (needed + step - 1) / step * step;  // the next multiple of a step
}
