// The server's messages about items, for tests and benchmarks.
#pragma once

#include "Client/Item/ItCli.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/GameMessages.h"

constexpr uint32_t kSword = 27, kShield = 24, kItemName = 40000;

constexpr uint32_t Word(uint32_t id, uint32_t argument, uint32_t low = 0) { return id << 20 | argument << 8 | low; }
constexpr uint32_t Line(uint32_t id, uint32_t argument, uint32_t low = 0) { return Word(id, argument, low) | 1 << 19; }

struct ItemSpec {
    Bytes Basics(uint32_t message = GameMessages::kItemBasics) const {
        return Bytes().U16(message).U32(id).U32(file).U8(type).U8(0).U16(0).U16(recipe).U8(0).U32(flags).U32(value);
    }
    Bytes Details() const { return AddDetails(Message(GameMessages::kItemDetails).U32(id)); }
    Bytes Whole(uint32_t message = GameMessages::kItemDescribed) const { return AddDetails(Basics(message)); }

    Bytes AddDetails(Bytes bytes) const {
        // The item is named by the text kItemName.
        bytes.U32(key).U32(quantity).CountedText(u"\x8101\x1E40").U8(uint32_t(modifiers.size()));
        for (uint32_t modifier : modifiers) bytes.U32(modifier);
        return bytes;
    }

    uint32_t id;
    uint32_t type = kSword;
    uint32_t flags = 0;
    std::vector<uint32_t> modifiers;
    uint32_t quantity = 1, value = 0, key = 0, recipe = 0, file = 700;
};
