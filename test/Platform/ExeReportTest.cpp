#include <gtest/gtest.h>

#include <string>

#include "Platform/ExeReport.h"
#include "Platform/Path.h"

namespace {

TEST(ExeReport, KeepsToTheFolderOfTheFirstReport) {
    char16_t program[kPathSize];
    char16_t folder[kPathSize];
    PathGetModuleDir(program, kPathSize);
    ExeGetReportFolder(folder, kPathSize);
    EXPECT_EQ(std::u16string(folder), program);
    ExeSetReportFolder(u"/elsewhere");
    ExeGetReportFolder(folder, kPathSize);
    EXPECT_EQ(std::u16string(folder), program);
}

}  // namespace
