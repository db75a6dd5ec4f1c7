// Brings stored data of an older version up to date, one version at a time.
#pragma once

#include <span>

#include "Base/rtl/Array.h"

// Step n converts data of version n to version n + 1, and writes it to `out`, which is empty at first. Returns false if
// the data can't be converted.
using UpgradeStep = bool (*)(std::span<const uint8_t> data, void* parameter, Array<uint8_t>& out);

// Runs the steps from `from` up to, but not including, `to`, and stops early if one fails or is null. All get
// `parameter`. Returns the version reached; `out` gets the data in that version.
uint32_t UpgradeChainApply(std::span<const uint8_t> data, uint32_t from, uint32_t to,
                           std::span<const UpgradeStep> steps, void* parameter, Array<uint8_t>& out);
