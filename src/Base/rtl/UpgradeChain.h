// Brings stored data of an older version up to date, one version at a time.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// Step n turns data of version n into `out`, as version n + 1; false when it can't. `out` comes empty.
using UpgradeStep = bool (*)(std::span<const uint8_t> data, void* parameter, Array<uint8_t>& out);

// Runs the steps from `from` to before `to`. The result is the version reached; `out` holds the data in it, which is
// that of the last good step, or the input when the first one failed or there was none to run.
uint32_t UpgradeChainApply(std::span<const uint8_t> data, uint32_t from, uint32_t to,
                           std::span<const UpgradeStep> steps, void* parameter, Array<uint8_t>& out);
