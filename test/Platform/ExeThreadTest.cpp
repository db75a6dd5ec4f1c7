#include <gtest/gtest.h>

#include <string>

#include "Base/rtl/Prop.h"
#include "Platform/ExeThread.h"

namespace {

std::u16string LiveThreads() {
    std::u16string names;
    ExeThreadVisit([](ExeThreadRecord& thread, void* out) { *static_cast<std::u16string*>(out) += thread.name; },
                   &names);
    return names;
}

TEST(ExeThread, IsListedUnderItsNameWhileItRuns) {
    HostEvent* mayEnd = HostEventCreate(true);
    HostThread* thread = ThreadCreate(
        [](ExeThreadRecord& self) {
            HostEventWait(reinterpret_cast<HostEvent*>(self.data), kHostNoLimit);
            return PropContextCurrent() ? 1u : 7u;
        },
        reinterpret_cast<UserWord>(mayEnd), u"ANameOfSixteen__");
    EXPECT_EQ(LiveThreads(), u"ANameOfSixteen_");
    EXPECT_FALSE(HostThreadWait(thread, 0));

    HostEventSet(mayEnd);
    uint32_t exitCode = 0;
    EXPECT_TRUE(HostThreadWait(thread, kHostNoLimit, &exitCode));
    EXPECT_EQ(exitCode, 7u);
    EXPECT_EQ(LiveThreads(), u"");
    HostThreadClose(thread);
    HostEventClose(mayEnd);
}

}  // namespace
