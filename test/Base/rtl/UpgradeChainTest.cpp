#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/UpgradeChain.h"

namespace {

// Appends `kLetter`. Fails if `parameter` points to the same letter.
template <char kLetter>
bool Step(std::span<const uint8_t> data, void* parameter, Array<uint8_t>& out) {
    out.Append(data);
    out.Add(uint8_t(kLetter));
    return !parameter || kLetter != *static_cast<char*>(parameter);
}

TEST(UpgradeChain, StopsAtTheLastGoodStep) {
    const UpgradeStep steps[] = {nullptr, Step<'b'>, Step<'c'>, Step<'d'>, nullptr};
    struct {
        uint32_t from, to;
        char refused;
        uint32_t reached;
        const char* result;
    } cases[] = {
        {1, 4, 0, 4, "abcd"}, {1, 3, 0, 3, "abc"},   {2, 9, 0, 4, "acd"},
        {1, 4, 'b', 1, "a"},  {1, 4, 'd', 3, "abc"}, {0, 4, 0, 0, "a"},
    };
    for (auto [from, to, refused, reached, result] : cases) {
        const uint8_t data[] = {'a'};
        Array<uint8_t> out = {1, 2, 3};
        EXPECT_EQ(UpgradeChainApply(data, from, to, steps, refused ? &refused : nullptr, out), reached);
        EXPECT_EQ(std::string(out.begin(), out.end()), result);
    }
}

}  // namespace
