#include "Base/rtl/UpgradeChain.h"

uint32_t UpgradeChainApply(std::span<const uint8_t> data, uint32_t from, uint32_t to,
                           std::span<const UpgradeStep> steps, void* parameter, Array<uint8_t>& out) {
    Array<uint8_t> current(256), next(256);
    current.Append(data);
    uint32_t version = from;
    for (; version < to && version < steps.size() && steps[version]; ++version) {
        next.Clear();
        if (!steps[version](current, parameter, next)) break;
        current.Swap(next);
    }
    out = std::move(current);
    return version;
}
