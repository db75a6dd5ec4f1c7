#include <gtest/gtest.h>

#include "Base/rtl/Crc.h"

namespace {

TEST(Crc, ContinuesOverSeveralCalls) {
    const char* digits = "123456789";
    EXPECT_EQ(CrcCompute(0, digits, 9), 0xCBF43926u);
    EXPECT_EQ(CrcCompute(0, digits, 4), 0x9BE3E0A3u);
    EXPECT_EQ(CrcCompute(0x9BE3E0A3, digits + 4, 5), 0xCBF43926u);
    EXPECT_EQ(CrcCompute(0x9BE3E0A3, nullptr, 0), 0x9BE3E0A3u);
}

}  // namespace
