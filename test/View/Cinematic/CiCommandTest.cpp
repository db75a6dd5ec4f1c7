#include <gtest/gtest.h>

#include "View/Cinematic/CiCommand.h"

namespace {

TEST(CiCommandFormat, OpcodesWithoutACommandAreNull) {
    for (uint32_t opcode : {0u, 7u, 35u, 88u, 94u, 95u, 255u, 0xFFFFFFFFu}) EXPECT_EQ(CiCommandGet(opcode), nullptr);
    EXPECT_EQ(CiCommandGet(90)->opcode, CiOpcode::kRepeatGroup);
}

}  // namespace
