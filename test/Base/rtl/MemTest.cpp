#include <gtest/gtest.h>

#include <cstdio>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Mem.h"

namespace {

TEST(Mem, KeepsTheContentsOfAResizedBlock) {
    auto* block = static_cast<uint8_t*>(MemAlloc(100, kMemZero));
    EXPECT_EQ(block[99], 0);
    block[99] = 7;
    block = static_cast<uint8_t*>(MemRealloc(block, 100'000));
    EXPECT_EQ(block[99], 7);
    EXPECT_EQ(MemSize(block), 100'000u);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % alignof(std::max_align_t), 0u);
    MemFree(block);
}

TEST(Mem, ComparesUnsignedBytes) {
    EXPECT_EQ(MemCompare("\x80", "\x7F", 1), 1);
    EXPECT_EQ(MemCompare("ab", "ac", 2), -1);
    EXPECT_EQ(MemCompare("ab", "ac", 1), 0);
    EXPECT_EQ(MemCompare(nullptr, nullptr, 0), 0);
}

TEST(Mem, ReportsWhichLineRanOutOfMemory) {
    EXPECT_EXIT(MemOutOfMemory("Caller.cpp", 42), ::testing::ExitedWithCode(1), "Out of memory\nCaller.cpp\\(42\\)");
    EXPECT_EXIT(MemAlloc(0x7FFFFFFF, 0, "Caller.cpp", 42), ::testing::ExitedWithCode(1), "Caller.cpp\\(42\\)");
}

TEST(Mem, ReportThatRunsOutOfMemoryItselfEndsTheProgram) {
    EdSetReporter([](const char* expression, const char*, int) {
        std::fprintf(stderr, "<%s>", expression);
        MemOutOfMemory("Reporter.cpp", 1);
    });
    EXPECT_EXIT(MemOutOfMemory("Caller.cpp", 42), ::testing::ExitedWithCode(1), "^<Out of memory>$");
    EdSetReporter(nullptr);
}

}  // namespace
