#include "Base/rtl/Array.h"

uint32_t ArrayGrowCapacity(uint32_t needed, uint32_t capacity, uint32_t& step) {
    // The first elements, or many at once, get exactly the room that they need.
    if (capacity == 0 || needed >= std::max(2 * capacity, step)) return needed;
    // Short arrays double.
    if (needed < step) return std::max(2 * capacity, needed);
    // Long arrays grow by one step. If that isn't enough, they grow to the next multiple of a step.
    if (needed >= capacity + step) return (needed + step - 1) / step * step;
    if (needed >= 16 * step) step *= 2;  // so that the steps keep up with the length
    return capacity + step;
}
