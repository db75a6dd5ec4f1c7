#include "Base/rtl/Fifo.h"

#include <algorithm>

uint32_t FifoGrowCapacity(uint32_t needed, uint32_t capacity, uint32_t& step) {
    if (capacity == 0 || needed >= std::max(2 * capacity, step)) return needed;
    if (needed < 32 && step == 0) return std::max(2 * capacity, needed);
    if (step == 0) step = 32;
    return needed <= capacity + step ? capacity + step : (needed + step - 1) / step * step;
}
