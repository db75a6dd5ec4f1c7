#include <gtest/gtest.h>

#include "Platform/OsSystemInfo.h"

namespace {

TEST(OsSystemInfo, FillsTheRecordForTheServer) {
    OsSystemInfoSetSound("A device with a very long name", "AL", 3, 2, 1);
    OsSystemInfoSetDisplay({.vendor = 0x10DE, .device = 0x1234, .videoMemory = 512 << 20, .graphicsLevel = 0x9020});
    OsSystemInfoRecord record;
    OsSystemInfoFill(record);
    EXPECT_EQ(record.version, 3);
    EXPECT_EQ(record.size, 92);
    EXPECT_GT(record.cpuCount, 0);
    EXPECT_GT(record.cpuMhz, 100);
    EXPECT_GT(record.memoryMiB, 100);
    // Every 64-bit processor has these features.
    constexpr uint16_t kAlways = kCpuCmov | kCpuMmx | kCpuSse | kCpuSse2 | kCpuTimeStamp;
    EXPECT_EQ(record.cpuFeatures & kAlways, kAlways);
    EXPECT_STREQ(record.soundName, "A device with a very lo");
    EXPECT_EQ(record.soundNumbers, 0x20031u);
    EXPECT_EQ(record.displayVendor, 0x10DEu);
    EXPECT_EQ(record.videoMemoryMiB, 512);
    EXPECT_EQ(record.graphicsLevel, 0x9020);
}

}  // namespace
