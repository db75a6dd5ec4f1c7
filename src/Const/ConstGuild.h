// What guilds can buy, and what their capes are made of.
#pragma once

#include <optional>

#include "Base/rtl/Types.h"

constexpr uint32_t kConstGuildServices = 15;
uint32_t ConstGuildGetCost(uint32_t service);

// The files that a cape is made of. Any index that a server sends is accepted: past the end, the result is the first
// file, which is plain.
struct ConstCapeShape {
    uint32_t background, trim;
};
ConstCapeShape ConstGuildGetCapeShape(uint32_t shape);
uint32_t ConstGuildGetCapePattern(uint32_t pattern);
uint32_t ConstGuildGetCapeEmblem(uint32_t emblem);
constexpr uint32_t ConstGuildGetCapeShapeCount() { return 9; }
constexpr uint32_t ConstGuildGetCapePatternCount() { return 32; }
constexpr uint32_t ConstGuildGetCapeEmblemCount() { return 174; }

std::optional<uint32_t> ConstGuildGetCapeValue(uint32_t index);  // a dye for a new cape; nothing past the end
